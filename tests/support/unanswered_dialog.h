#pragma once
#include "platform/dialogs/dialogs.h"

#include <gtest/gtest.h>

namespace canvora {

// What `other_events` is in every test unless the test sets its own: an alert or a dialog that
// keeps waiting with no input left fails the test, and all loops end.
inline void fail_unanswered_dialog(Event& event, Dialog* dialog)
{
    constexpr int patience = 4;         // a filter may act in the first idle turns
    static int idle_turns = 0;
    idle_turns = event.kind == null_event ? idle_turns + 1 : 0;
    if (event.kind == update_event && event.window) {
        mtb_begin_update(event.window);
        mtb_end_update(event.window);
    }
    if (idle_turns < patience)
        return;
    std::string texts = dialog->title;
    for (const DialogItem& item : dialog->items)
        texts += item.text.empty() ? "" : " | " + item.text;
    ADD_FAILURE() << "Nobody answers the dialog: " << texts;
    quit_requested = true;
}

}  // namespace canvora
