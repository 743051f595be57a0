#pragma once
#include "platform/base/does_nothing.h"

// What the program asks of painting over a network, which Canvora can't do, so nobody fills these in. They lie
// below all other hooks (picture/feature_hooks.h) because it goes on even while an alert waits.

namespace canvora {

// Takes the keys that go into a text: the chat line, or what the text tool types.
struct TypedText {
    bool (*active)() = does_nothing;
    void (*add)(char32_t character) = does_nothing;
    void (*delete_back)() = does_nothing;
    void (*end_line)() = does_nothing;
};

struct NetHooks {
    bool (*poll)() = does_nothing;                      // lets one event of it run; true while it is on
    bool (*editing_allowed)() = [] { return true; };
    // Only the painter who has the floor records, and sends the tokens to the others.
    enum class Floor { nobody, ours, others };
    Floor (*floor)() = does_nothing;
    TypedText chat;
};
inline NetHooks net_hooks;

// False while another painter has the floor; a refused action shows the message below.
inline bool net_editing_allowed() { return net_hooks.editing_allowed(); }
constexpr int another_has_the_floor = 521;

}  // namespace canvora
