#include "selection/masks/mask_commands.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"
#include "selection/masks/mask_dialogs.h"
#include "selection/masks/mask_edits.h"
#include "selection/masks/mask_list.h"
#include "selection/masks/stored_masks.h"
#include "selection/state/selection_changes.h"
#include "shell/commands/commands.h"

namespace canvora {

namespace {

constexpr int no_such_mask = 781, unknown_mask_setting = 782;       // messages
constexpr int16_t inverted_label = 103, feather_label = 104, kind_label = 428, index_label = 429,
                  first_operation_label = 430, source_menu = 127;
constexpr double largest_feather = 127;

bool fail_with(int message)
{
    show_message(message);
    return false;
}

// The mask that two fields of the token name, or null after a message.
Mask* played_mask(const PlayedToken& token, size_t field)
{
    Mask* mask = find_mask_by_kind_index(*current_picture, MaskKind(token.number(field)), token.number(field + 1));
    if (mask && mask->kind != MaskKind::image_selection)
        return mask;
    show_message(no_such_mask);
    return nullptr;
}

bool make_played_mask_current(const PlayedToken& token)
{
    Mask* mask = played_mask(token, 0);
    if (mask && mask != get_current_mask(current_picture))
        set_current_mask(*current_picture, mask);
    return mask != nullptr;
}

bool has_known_operation(const PlayedToken& token)
{
    return (token.number(2) >= 0 && token.number(2) <= int(MaskOperation::intersect)) || fail_with(unknown_mask_setting);
}

bool play_save_selection(const PlayedToken& token)
{
    const bool is_new = token.number(1) == 0;
    const Mask* mask = is_new ? nullptr : played_mask(token, 0);
    return (is_new || mask) && has_known_operation(token) &&
           save_selection_to_mask(*current_picture, mask, MaskOperation(token.number(2)));
}

bool play_load_selection(const PlayedToken& token)
{
    const Mask* mask = played_mask(token, 0);
    return mask && has_known_operation(token) &&
           load_selection_from_mask(*current_picture, *mask, MaskOperation(token.number(2)));
}

// The commands after it name the new mask by its place, so that must be the recorded one.
bool play_new_mask(const PlayedToken& token)
{
    if (!new_stored_mask())
        return false;
    const Mask& mask = *get_current_mask(current_picture);
    return (int(mask.kind) == token.number(0) && mask_kind_index(*current_picture, mask) == token.number(1)) ||
           fail_with(no_such_mask);
}

bool play_copy_mask(const PlayedToken& token)
{
    const bool names_target = token.number(3) != 0;
    const Mask* target = names_target ? played_mask(token, 2) : nullptr;
    if ((names_target && !target) || !make_played_mask_current(token))
        return false;
    const bool to_floater = !names_target && MaskKind(token.number(2)) == MaskKind::floater;
    if (to_floater ? copy_mask_to_floater() : copy_current_mask(target))
        return true;
    record_command("select_mask", {token.number(0), token.number(1)});      // that much was done
    return false;
}

bool is_for_selection(const Token& token) { return (token.sub_code & 1) == 0; }

bool play_generate(const PlayedToken& token)
{
    const auto source = MaskSource(token.number(0));
    if (source < MaskSource::paper || source > MaskSource::current_color)
        return fail_with(unknown_mask_setting);
    mask_settings.source = source;
    mask_settings.inverted = token.number(1) != 0;
    return generate_auto_mask(false, is_for_selection(token));
}

bool parse_generate(TextCursor& line, TokenName name, Recording& out)
{
    int16_t source = 0;
    if (!parse_short_param(line, {}, source, {int(MaskSource::paper), int(MaskSource::current_color)}))
        return false;
    const bool inverted = parse_optional_keyword(line, "inverted");
    if (!parse_end_of_line(line))
        return false;
    put_command(out, name, {source, inverted});
    return true;
}

bool write_generate(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines += std::string(keyword_of(token)) + ' ' + std::to_string(read_i16(in));
    lines += read_i16(in) ? " inverted\n" : "\n";
    return !in.failed;
}

bool play_feather(const PlayedToken& token)
{
    mask_settings.feather = std::clamp(token.number(0), 0, Fixed(largest_feather * fixed_one));
    return run_feather_mask(false, is_for_selection(token));
}

bool parse_ignoring_rest(TextCursor&, TokenName name, Recording& out)
{
    put_command(out, name);
    return true;
}

constexpr ScriptField kind_field{FieldType::word, {2, 3}, value_row(kind_label, 2, 3)};
constexpr ScriptField copied_kind_field{FieldType::word, {1, 3}, value_row(kind_label, 1, 3)};
constexpr ScriptField index_field{FieldType::word, {0, max_mask_planes}, value_row(index_label, 0, max_mask_planes)};
constexpr ScriptField operation_field{FieldType::word, {0, 3}, label_choice_row(first_operation_label, 4)};

constexpr ScriptCommand script_commands[] = {
    {"save_selection", needs_document, "mask_type %d index %d op %d", {kind_field, index_field, operation_field},
     play_save_selection},
    {"load_selection", needs_document | leaves_object, "mask_type %d index %d op %d", {kind_field, index_field, operation_field},
     play_load_selection},
    {"new_mask", needs_document, "mask_type %d index %d", {kind_field, index_field}, play_new_mask},
    {"delete_mask", needs_document, "mask_type %d index %d", {kind_field, index_field},
     [](const PlayedToken& token) { return make_played_mask_current(token) && delete_current_mask(); }},
    {"proc_copy_mask", needs_document, "src_mask_type %d index %d dest_mask_type %d index %d",
     {copied_kind_field, index_field, copied_kind_field, index_field}, play_copy_mask},
    {"generate_selection", needs_document, "",
     {{FieldType::word, {}, menu_choice_row(source_menu)}, {FieldType::word, {}, on_off_row(inverted_label)}},
     play_generate, parse_generate, write_generate},
    {"feather_selection", needs_document, "feather %7.3f",
     {{FieldType::fixed, {}, value_row(feather_label, 0, largest_feather, 2)}}, play_feather},
    {"clear_the_mask", needs_document, "", {}, [](const PlayedToken&) { return clear_mask(); }, parse_ignoring_rest},
    {"invert_the_mask", needs_document, "", {}, [](const PlayedToken&) { return invert_mask(); }, parse_ignoring_rest},
};

// Commands can also be run by keys and buttons, so each checks for a document itself.
template <auto command, auto... arguments>
void in_document(const CommandArgs&)
{
    if (current_picture)
        command(arguments...);
}

template <auto command, auto... arguments>
void on_canvas(const CommandArgs& args)
{
    if (query_selection(current_picture).floating)
        deselect_floaters_and_record(*current_picture);
    in_document<command, arguments...>(args);
}

constexpr Command commands[] = {
    {"Load Selection", on_canvas<run_load_selection_dialog>},
    {"Save Selection", in_document<run_save_selection_dialog>},
    {"New Mask", in_document<new_stored_mask>},
    {"Delete Mask", in_document<delete_current_mask>},
    {"Duplicate Mask", in_document<run_duplicate_mask_dialog>},
    {"Copy To Floater Mask", in_document<copy_mask_to_floater>},
    {"Calculate Mask", [](const CommandArgs&) { run_calculate_mask_dialog(); }},
    {"Auto Mask", in_document<generate_auto_mask, true, false>},
    {"Auto Select", on_canvas<generate_auto_mask, true, true>},
    {"Feather Mask", in_document<run_feather_mask, true, false>},
    {"Feather Select", in_document<run_feather_mask, true, true>},
    {"Invert Mask", in_document<invert_mask>},
    {"Clear Mask", in_document<clear_mask>},
};

}  // namespace

void register_mask_commands()
{
    register_script_commands(script_commands);
    register_commands(commands);
}

}  // namespace canvora
