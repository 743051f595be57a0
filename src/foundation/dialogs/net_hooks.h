#pragma once

// What the program asks of painting over a network, which doesn't exist yet. Its functions stand in the
// lowest folder that asks, since even an alert lets it go on.

namespace canvora {

// Takes the keys that go into a text: the chat line, or what the text tool types.
struct TypedText {
    bool (*active)() = [] { return false; };
    void (*add)(char32_t character) = [](char32_t) {};
    void (*delete_back)() = [] {};
    void (*end_line)() = [] {};
};

struct NetHooks {
    bool (*editing_allowed)() = [] { return true; };
    // Only the painter who has the floor records, and sends the tokens to the others.
    enum class Floor { nobody, ours, others };
    Floor (*floor)() = [] { return Floor::nobody; };
    TypedText chat;
};
inline NetHooks net_hooks;

// False while another painter has the floor; a refused action shows the message below.
inline bool net_editing_allowed() { return net_hooks.editing_allowed(); }
constexpr int another_has_the_floor = 521;

}  // namespace canvora
