/*
 * Takes the floating windows off the screen together and later brings back or closes those that
 * were showing. Each object's shown_before_hiding remembers what to restore, while palettes_hidden
 * says whether that memory is in force. Hiding writes the marks; the two ways out,
 * show_all_palettes and show_palettes_again, read them.
 */
#include "shell/events/hidden_palettes.h"

#include "foundation/dialogs/adjust_menus.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/events/window_object.h"

#include <algorithm>
#include <vector>

namespace canvora {

static bool palettes_hidden = false;

// In the order of the ring. A list of its own, since hiding and closing may reorder the ring.
static std::vector<WindowObject*> floating_objects()
{
    std::vector<WindowObject*> found;
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (window_object_is_class(&object, floating_class))
            found.push_back(&object);
    }
    return found;
}

static void set_visible(WindowObject* object, bool on)
{
    object->set_visible(object, on);
    // The default operation, set_floating_window_visible, changes only the window, so the record's
    // own flag is set here.
    object->visible = on;
}

void hide_all_palettes()
{
    // A second call would find the palettes invisible and overwrite their marks with false, and
    // nothing would come back.
    if (palettes_hidden)
        return;
    for (WindowObject* object : floating_objects()) {
        object->shown_before_hiding = object->visible;
        if (object->visible)
            set_visible(object, false);
    }
    palettes_hidden = true;
    adjust_menus();
}

void show_all_palettes()
{
    std::vector<WindowObject*> objects = floating_objects();
    std::ranges::reverse(objects);
    for (WindowObject* object : objects) {
        if (object->shown_before_hiding)
            set_visible(object, true);
    }
    palettes_hidden = false;
    adjust_menus();
}

void show_palettes_again()
{
    if (!palettes_hidden)
        return;
    // Cleared before the closes, so that a nested call returns at once.
    palettes_hidden = false;
    for (WindowObject* object : floating_objects()) {
        if (!object->shown_before_hiding || object->visible)
            continue;
        if (window_object_is_class(object, frame_stack_class))
            set_visible(object, true);          // closing it would close the movie
        else
            object->close(object);
    }
    adjust_menus();
}

void register_hidden_palettes()
{
    static constexpr Command commands[] = {
        {"Toggle Palettes", [](const CommandArgs&) { palettes_hidden ? show_all_palettes() : hide_all_palettes(); }}};
    register_commands(commands);
    add_condition_source([](Conditions& conditions) { conditions[Condition::palettes_shown] = !palettes_hidden; });
}

}  // namespace canvora
