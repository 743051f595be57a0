#include "shapes/objects/blend.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shapes/objects/blend_steps.h"
#include "shapes/paths/shape_changes.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

namespace canvora {

constexpr int blend_step = 209;
constexpr int16_t blend_dialog = 303, name_strings = 25, blend_name = 7, first_blend_label = 352;

static BlendSettings blend_settings;

// From front to back.
static void walk_selected_for_blend(Group& group, int depth, std::vector<Cruiser*>& found)
{
    for (ListLink* link = group.objects.prev; link != &group.objects; link = link->prev) {
        auto& object = static_cast<Cruiser&>(*link);
        object.depth = depth;
        if (object.selected)
            found.push_back(&object);
        else if (Group* inner = group_of(&object))
            walk_selected_for_blend(*inner, depth + 1, found);
    }
}

// The selected objects, or none if they can't be blended.
static std::vector<Cruiser*> test_blend_selection(bool same_point_counts)
{
    std::vector<Cruiser*> objects;
    if (current_picture)
        walk_selected_for_blend(*current_picture, 1, objects);
    bool good = objects.size() >= 2;
    for (size_t i = 1; good && i < objects.size(); ++i)
        good = objects[i - 1]->depth == objects[i]->depth &&
            same_blend_structure(*objects[i - 1], *objects[i], same_point_counts);
    return good ? objects : std::vector<Cruiser*>();
}

static void blend_selected_objects()
{
    Picture& document = *current_picture;
    const BlendSettings& settings = blend_settings;
    const std::vector<Cruiser*> objects = test_blend_selection(!settings.arc_length);
    std::vector<Owned<Group>> groups;
    for (size_t i = 1; i < objects.size(); ++i) {
        if (!groups.emplace_back(blend_two_objects(*objects[i], *objects[i - 1], settings)))
            return mtb_beep(1);
    }
    if (groups.empty())
        return;
    UndoRecord* record = begin_object_undo(document, blend_step);
    for (size_t i = 0; i < groups.size(); ++i) {
        Group& group = *groups[i].release();
        list_insert_after(*objects[i]->prev, group);
        note_cruiser_added(record, group);
        const std::string format = mtb_get_indexed_string(name_strings, blend_name);
        group.name = cut_text(fill_format(format, {std::to_string(++document.counters.blends)}), max_object_name);
        group.selected = true;
        redraw_floater(document, group);
    }
    finish_object_change(document);
    record_command("blend", {settings.perspective, settings.count, settings.ramp, settings.colors, settings.arc_length,
                             settings.align_starts});
}

static bool run_blend_dialog()
{
    enum { ok = 1, cancel, count_field = 4, perspective_field = 6, first_ramp, first_colors = 11, arc_length_box = 14,
          starts_box };
    Dialog* dialog = show_dialog(blend_dialog);
    if (!dialog)
        return false;
    BlendSettings chosen = blend_settings;
    set_item_text_int(dialog, count_field, chosen.count);
    set_item_text_real(dialog, perspective_field, chosen.perspective, chosen.perspective < 1 ? 2 : 1);
    set_dialog_item_value(dialog, arc_length_box, true);
    set_dialog_item_value(dialog, starts_box, true);
    select_dialog_text(dialog, count_field);
    int item = 0;
    int16_t count = 0;
    double perspective = 1;
    do {
        choose_dialog_radio(dialog, first_ramp, first_colors - 1, first_ramp + int(chosen.ramp) - 1);
        choose_dialog_radio(dialog, first_colors, arc_length_box - 1, first_colors + int(chosen.colors) - 1);
        chosen.arc_length = dialog_item_value(dialog, arc_length_box);
        chosen.align_starts = dialog_item_value(dialog, starts_box);
        enable_dialog_item(dialog, ok, !test_blend_selection(!chosen.arc_length).empty());
        item = next_dialog_hit();
        if (item >= arc_length_box)
            toggle_dialog_item(dialog, item);
        else if (item >= first_colors)
            chosen.colors = BlendColors(item - first_colors + 1);
        else if (item >= first_ramp)
            chosen.ramp = BlendRamp(item - first_ramp + 1);
    } while (item > cancel || (item == ok && !(get_item_short(dialog, count_field, count, 1, 100) &&
                                               get_item_real_in_range(dialog, perspective_field, perspective, 0.01, 100))));
    mtb_dispose_dialog(dialog);
    chosen.count = count;
    chosen.perspective = float(perspective);
    if (item == ok)
        blend_settings = chosen;
    return item == ok;
}

static bool play_blend(const PlayedToken& token)
{
    blend_settings = {std::clamp(token.number(1), 1, 100), float(std::clamp(token.real(0), 0.01, 100.0)),
                      BlendRamp(std::clamp(token.number(2), 1, 4)), BlendColors(std::clamp(token.number(3), 1, 3)),
                      token.number(4) != 0, token.number(5) != 0};
    blend_selected_objects();
    return true;
}

static constexpr ScriptField blend_field(int index, FieldType type, double min, double max)
{
    return {type, {min, max}, value_row(int16_t(first_blend_label + index), min, max)};
}

void register_blend()
{
    constexpr auto word = FieldType::word;
    static constexpr Command commands[] = {{"Blend", [](const CommandArgs&) {
        if (!test_blend_selection(false).empty() && run_blend_dialog())
            blend_selected_objects();
    }}};
    static constexpr ScriptCommand script_commands[] = {
        {"blend", needs_document, "perspective %8.5f count %d ramp_kind %d color_space %d arc_length %d align_starts %d",
         {blend_field(0, FieldType::float32, 0.01, 100), blend_field(1, word, 1, 100), blend_field(2, word, 1, 4),
          blend_field(3, word, 1, 3), blend_field(4, word, 0, 1), blend_field(5, word, 0, 1)},
         play_blend},
    };
    register_commands(commands);
    register_script_commands(script_commands);
    add_condition_source([](Conditions& conditions) { conditions[Condition::can_blend] = !test_blend_selection(false).empty(); });
}

}  // namespace canvora
