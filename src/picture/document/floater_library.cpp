/*
 * Stores a floater in the open floater library under a name that the user confirms. The selection
 * is checked before the dialog appears, and the library is reached only through material_hooks.
 * Being turned down or cancelled gives `refused`, while `failed` means that storing itself didn't
 * work.
 */
#include "picture/document/floater_library.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"

namespace canvora {

constexpr int only_images_in_library = 540, commit_plugin_floaters_first = 570;
constexpr int16_t floater_name_dialog = 126, replace_item_alert = 131;
constexpr int keep_old_item = 2;        // the Cancel button of that alert

// False after a message. Libraries hold nothing but images and groups of them.
static bool selection_can_be_stored()
{
    bool others = false, plugin_floaters = false;
    const auto look_at = [&](Cruiser& object) {
        // A plug-in floater sets both flags, so `others` alone decides and the second only picks
        // the message.
        others |= object.kind != ObjectKind::image;
        plugin_floaters |= object.kind == ObjectKind::plugin_floater;
    };
    for_each_selected_object([&](Cruiser& object) {
        // A group is judged by what it contains, not by its own kind.
        if (Group* group = group_of(&object))
            for_each_cruiser_in(*group, look_at);
        else
            look_at(object);
    });
    if (others)
        show_message(plugin_floaters ? commit_plugin_floaters_first : only_images_in_library);
    return !others;
}

LibraryAnswer add_floater_to_library(Cruiser& floater)
{
    if (!material_hooks.floater_library_is_open() || !selection_can_be_stored())
        return LibraryAnswer::refused;
    std::string name = current_picture->current_cruiser ? current_picture->current_cruiser->name : floater.name;
    // Handed to the name dialog as its test: a name already in the library is accepted only if the
    // alert isn't cancelled.
    const auto may_take = [](const std::string& wanted) {
        return !material_hooks.has_floater(wanted) || show_caution_alert(replace_item_alert) != keep_old_item;
    };
    if (!ask_for_name(floater_name_dialog, name, {record_name_bytes, may_take}))
        return LibraryAnswer::refused;
    return material_hooks.store_floater(floater, name) ? LibraryAnswer::stored : LibraryAnswer::failed;
}

}  // namespace canvora
