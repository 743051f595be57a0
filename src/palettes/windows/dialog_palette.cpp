/*
 * Builds a palette's window from a dialog resource, giving the plan the palettes' window
 * procedure; the palette object is set up and attached only once the window exists, so a failure
 * leaves it untouched.
 */
#include "palettes/windows/dialog_palette.h"

#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"

#include <utility>

namespace canvora {

Dialog* make_dialog_palette(WindowObject& palette, WindowClass own_class, int16_t dialog)
{
    std::optional<DialogPlan> plan = get_dialog_plan(dialog);
    if (!plan)
        return nullptr;
    plan->proc = palette_proc;
    Dialog* window = new_dialog_from_plan(std::move(*plan), nullptr);
    if (!window)
        return nullptr;
    init_window_object(&palette, own_class);
    palette.attach(&palette, window);
    window->focus_item = 0;
    return window;
}

}  // namespace canvora
