/*
 * Registers the undo, redo and floater commands by name. The two lock commands change a flag on
 * the current object of the current picture and then have the object lists rebuilt; the others go
 * straight to functions elsewhere.
 */
#include "picture/picture_commands.h"

#include "picture/object_list.h"
#include "picture/object_selection.h"
#include "picture/picture.h"
#include "picture/undo.h"
#include "shell/commands.h"

namespace canvora {

// The members of a group follow it, whatever they were.
static void lock_object(Cruiser& object, bool lock)
{
    const auto apply = [&](Cruiser& o) { o.flags = lock ? o.flags | object_locked : o.flags & ~object_locked; };
    apply(object);
    if (object.kind == ObjectKind::group)
        for_each_cruiser_and_group_in(static_cast<Group&>(object), apply);
}

static void toggle_floater_lock()
{
    // With no picture or no current object the command ends here, and the lists aren't rebuilt.
    Cruiser* object = current_picture ? current_picture->current_cruiser : nullptr;
    if (!object)
        return;
    // The object's own flag decides, so an unlocked group locks its members even if some were
    // locked already.
    lock_object(*object, !(object->flags & object_locked));
    rebuild_object_lists();
}

static void unlock_floater()
{
    if (Cruiser* object = current_picture ? current_picture->current_cruiser : nullptr)
        object->flags &= ~object_locked;
    rebuild_object_lists();
}

void register_picture_commands()
{
    static constexpr Command commands[] = {
        {"Undo", [](const CommandArgs&) { perform_undo(); }},
        {"Redo", [](const CommandArgs&) { perform_redo(); }},
        {"New Floater", [](const CommandArgs&) { run_new_floater(); }},
        {"Toggle Floater Lock", [](const CommandArgs&) { toggle_floater_lock(); }},
        {"Unlock Floater", [](const CommandArgs&) { unlock_floater(); }},
    };
    register_commands(commands);
}

}  // namespace canvora
