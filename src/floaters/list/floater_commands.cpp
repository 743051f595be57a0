#include "floaters/list/floater_commands.h"

#include "floaters/list/object_tree.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/floating/dropping.h"
#include "selection/outlines/frisket_tree.h"
#include "selection/state/frisket_rendering.h"
#include "shapes/painting/conversions.h"
#include "shell/commands/announcements.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"

namespace canvora {

namespace {

constexpr int floater_has_no_outline = 359;
constexpr int16_t drop_with_mask_label = 117;

// The codes of tokens also name their undo steps.
constexpr TokenName to_front = "floating_bring_to_front", to_back = "floating_send_to_back";
constexpr TokenName forward_one = "floating_forward_one", backward_one = "floating_backward_one";
constexpr TokenName group_items = "floating_group_items", ungroup_items = "floating_ungroup_items";
constexpr TokenName collapse = "collapse", restore_frisket = "floating_restore_frisket";

Cruiser* current_object() { return current_picture ? current_picture->current_cruiser : nullptr; }

void restack(Cruiser& object, TokenName token, bool forwards, bool one_layer)
{
    Picture& document = *current_picture;
    Group* group = containing_group_of(document, &object);
    if (!group)
        return;
    const auto overlaps = [&](ListLink* link) {
        Rect shared;
        return mtb_intersect_rect(static_cast<Cruiser*>(link)->bounds, object.bounds, shared);
    };
    ListLink* const head = &group->objects;
    ListLink* passed = !one_layer ? head : forwards ? object.next : object.prev;
    while (passed != head && !overlaps(passed))
        passed = forwards ? passed->next : passed->prev;

    ListLink* const behind = forwards == (passed == head) ? passed->prev : passed;
    // Also a step when it lies there already: scripts count on that for their Undo.
    note_cruiser_moved(begin_undo(document, undo_object_restacked, token.code), object);
    if (behind != &object) {
        list_unlink(object);
        list_insert_after(*behind, object);
    }
    redraw_floater(document, object);
    finish_object_change(document);
    record_command(token);
}

template <void (*move)(Cruiser&)> void move_current_object(const CommandArgs& = {})
{
    if (Cruiser* object = current_object())
        move(*object);
}

// The new group takes the place of the front-most selected object.
bool group_would_be_too_deep(Picture& document)
{
    const Cruiser* front = find_selected_objects().first;
    bool fits = true;
    for_each_selected_object([&](Cruiser& object) { fits = fits && fits_in_depth(document, object, *front, 1); });
    return !fits;
}

bool group_floaters()
{
    if (current_picture && group_would_be_too_deep(*current_picture)) {
        show_message(groups_too_deep);
        return false;
    }
    if (group_selected_floaters())
        record_command(group_items);
    return true;
}

void ungroup_floaters()
{
    ungroup_selected_floaters();
    record_command(ungroup_items);
}

void drop_floater_with_mask()
{
    set_drop_with_mask(true);
    drop_selected_floaters();
    set_drop_with_mask(false);
}

bool drop_every_floater()
{
    if (!current_picture || !drop_all_objects(*current_picture))
        return false;
    record_command("drop_all");
    return true;
}

void delete_floater()
{
    if (query_selection(current_picture).floating && clear_document_selection(*current_picture))
        record_command("delete");
}

// Returns false when it failed or was cancelled.
bool collapse_floater_group(bool ask)
{
    Group* group = group_of(current_object());
    if (!group || !query_selection(current_picture).floating)
        return true;
    if (ask && has_shape_or_plugin_floater(*group) && !confirm_collapse_group(group))
        return false;
    UndoRecord* record = begin_object_undo(*current_picture, collapse.code);
    if (!convert_group_to_floater(*group, record)) {
        if (record)
            drop_undo_record(*record);
        return false;
    }
    record_command(collapse);
    return true;
}

// Makes the floater's transparency anew from its outlines.
bool restore_floater_frisket(Picture& document, Picture& floater)
{
    const auto usable = [](Frisket& outline) {
        return outline.flags & (frisket_selected | frisket_active) && !(outline.flags & frisket_excluded);
    };
    if (!walk_path_tree(floater.selection.friskets, usable)) {
        show_message(floater_has_no_outline);
        return true;
    }
    UndoRecord* record = save_floater_undo(document, restore_frisket.code);
    if (user_abort)
        return false;
    keep_selection_in_undo(record);
    remove_excluded_friskets(floater.selection.friskets);
    clear_selection_rect(floater, whole_picture(floater));
    activate_selected_friskets(floater);
    render_friskets_to_selection(floater, floater.selection.friskets);
    floater.selection.pixel_selection = false;
    redraw_floater(document, floater);
    finish_object_change(document);
    record_command(restore_frisket);
    return true;
}

constexpr CommandRule needs_floater = needs_document | needs_floating_selection;

// Of each pair of keywords the first has sub-code 1.
constexpr ScriptCommand script_commands[] = {
    {to_front, needs_floater, "", {}, [](const PlayedToken& token) {
         token.sub_code & 1 ? move_current_object<bring_floater_to_front>() : move_current_object<send_floater_to_back>();
         return true;
     }},
    {forward_one, needs_floater, "", {}, [](const PlayedToken& token) {
         token.sub_code & 1 ? move_current_object<move_floater_forward_one>() : move_current_object<move_floater_backward_one>();
         return true;
     }},
    {group_items, needs_floater, "", {}, [](const PlayedToken& token) {
         if (token.sub_code & 1)
             return group_floaters();
         ungroup_floaters();
         return true;
     }},
    {"drop_all", needs_document | leaves_object, "", {}, [](const PlayedToken&) { return drop_every_floater(); }},
    {collapse, needs_floater | leaves_object, "", {}, [](const PlayedToken&) { return collapse_floater_group(false); }},
    {restore_frisket, needs_floater, "", {}, [](const PlayedToken&) {
         Picture* floater = image_of(current_object());
         return !floater || restore_floater_frisket(*current_picture, *floater);
     }},
    {"drop_with_mask", no_rule, "%s", {{FieldType::word, {0, 1}, on_off_row(drop_with_mask_label)}},
     [](const PlayedToken& token) {
         set_drop_with_mask(token.number(0) != 0);
         return true;
     }},
};

constexpr Command commands[] = {
    {"Move Floater To Front", move_current_object<bring_floater_to_front>},
    {"Move Floater To Back", move_current_object<send_floater_to_back>},
    {"Move Floater Forwards One Layer", move_current_object<move_floater_forward_one>},
    {"Move Floater Back One Layer", move_current_object<move_floater_backward_one>},
    {"Group Floaters", [](const CommandArgs&) { group_floaters(); }},
    {"Ungroup Floaters", [](const CommandArgs&) { ungroup_floaters(); }},
    {"Drop Floater With Mask", [](const CommandArgs&) { drop_floater_with_mask(); }},
    {"Drop All Floaters", [](const CommandArgs&) { drop_every_floater(); }},
    {"Delete Floater", [](const CommandArgs&) { delete_floater(); }},
    {"Collapse Floater Group", [](const CommandArgs&) { collapse_floater_group(true); }},
};

}  // namespace

void bring_floater_to_front(Cruiser& object) { restack(object, to_front, true, false); }
void send_floater_to_back(Cruiser& object) { restack(object, to_back, false, false); }
void move_floater_forward_one(Cruiser& object) { restack(object, forward_one, true, true); }
void move_floater_backward_one(Cruiser& object) { restack(object, backward_one, false, true); }

void set_drop_with_mask(bool on)
{
    drop_with_mask = on;
    announce_state("Floater Drop With Mask", on);
    record_command("drop_with_mask", {on});
}

void register_floater_commands()
{
    register_commands(commands);
    register_script_commands(script_commands);
}

}  // namespace canvora
