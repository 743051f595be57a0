#include "materials/images/floater_items.h"

#include "floaters/transforms/final_pixels.h"
#include "foundation/dialogs/messages.h"
#include "materials/libraries/item_library.h"
#include "materials/records/library_items.h"
#include "palettes/drawers/drawer.h"
#include "palettes/drawers/item_tools.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "platform/windows/windows.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/text_line.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

namespace canvora {

namespace {

constexpr int default_file = 27, open_prompt = 236, no_such_floater = 350;
constexpr int place_undo_name = 103;
constexpr int16_t library_label = 233, x_label = 234, y_label = 235, item_label = 236;

void record_portfolio_change() { record_in_each(put_portfolio_change); }

bool read_body(std::span<const int32_t> words, Picture& picture, NozzleSettings&)
{
    picture.look = {int16_t(words[7]), uint16_t(words[5]), words[2] != 0, words[3] != 0};
    picture.selection.feather = words[6];
    return true;
}

// Choosing an item reads nothing, and scripts name it only when it is placed.
constexpr RecordLibraryKind floater_kind = {
    LibraryKind::floater, "Floater", "Current Floater", default_file, open_prompt, no_such_floater,
    [](std::string_view) { return true; }, [] { return true; }, [] {}, 24, read_body};

// The drawer

Rect item_rect(const DrawerItem& item)
{
    const FloaterAttrs attrs = find_item_record(*portfolio.file, item.name).value_or(FloaterAttrs{});
    return make_rect(0, 0, attrs.height, attrs.width);
}

// The pointer holds the floater by its middle.
Rect drag_outline(const DrawerItem& item)
{
    const auto length =
        [](int pixels) { return current_picture ? picture_to_window_length(current_picture->view, pixels) : pixels; };
    const Rect rect = item_rect(item);
    const int height = length(rect.bottom), width = length(rect.right);
    return make_rect(-height / 2, -width / 2, height - height / 2, width - width / 2);
}

void floater_drop(const DrawerItem& item, Point where)
{
    const Picture* document = activate_document_at(where);
    if (!document)
        return;
    const Point at = window_point_to_picture_point(document->view, where);
    const Rect rect = item_rect(item);
    place_floater_item(at.v - rect.bottom / 2, at.h - rect.right / 2, std::string(item.name));
}

// Scripts

bool play_change(const PlayedToken& token)
{
    // Without the library the script goes on; it asks when it comes to an item that is missing.
    const std::shared_ptr<AttrFile> file = find_record_library_of_script(portfolio, token.text(0), {});
    if (file && file == portfolio.file)
        return true;
    if (file)
        open_record_library(portfolio, file->spec);
    record_portfolio_change();
    return true;
}

bool play_place(const PlayedToken& token)
{
    const Point at = played_point(token.playback, {int16_t(token.number(1)), int16_t(token.number(0))});
    if (library_has_item(portfolio, token.text(2))) {
        portfolio.current = token.text(2);
        announce_int(floater_kind.binding, current_item_index(portfolio));
    } else if (!ask_missing_library_item(LibraryKind::floater, token.text(2))) {
        user_abort = true;
        return false;
    }
    return !library_has_item(portfolio, portfolio.current) || place_floater_item(at.v, at.h, portfolio.current);
}

void choose_from_popup(const CommandArgs& args)
{
    const std::shared_ptr<AttrFile> before = portfolio.file;
    choose_record_item_by_index(portfolio, command_arg_index(args.control));
    if (portfolio.file != before)
        record_portfolio_change();
}

}  // namespace

RecordLibrary portfolio{floater_kind};

bool place_floater_item(int top, int left, std::string_view name)
{
    Owned<Cruiser> item = current_picture && portfolio.file ? read_floater_record(*portfolio.file, name) : nullptr;
    if (!item)
        return false;
    Picture& document = *current_picture;
    Cruiser& floater = *item;
    limit_offset(floater, left, top);
    offset_floater(floater, left, top);
    {
        const RecordingPause pause;
        UndoRecord* record = begin_undo(document, undo_object_added, place_undo_name);
        append_object(document, std::move(item));
        note_cruiser_added(record, floater);
        finish_undo_step();
        select_floater(document, floater, false);
        redraw_floater(document, floater);
        finish_object_change(document);
        select_tool(floater_adjuster_tool);
    }
    record_command("portfolio_place", {left, top, name});
    return true;
}

void put_portfolio_change(Recording& recording)
{
    if (portfolio.file)
        put_command(recording, "portfolio_change", {library_name_in(recording, portfolio.file->spec)});
}

void register_floater_items()
{
    static constexpr Command commands[] = {
        {"Open Floater Library", [](const CommandArgs&) {
             if (ask_for_record_library(portfolio))
                 record_portfolio_change();
         }},
        {"Set Floater", choose_from_popup},
    };
    register_commands(commands);
    constexpr FieldRange coordinates = {-32767, 32767};
    static constexpr ScriptCommand script_commands[] = {
        {"portfolio_change", no_rule, "\"%s\"", {{FieldType::text, {}, value_row(library_label)}}, play_change,
         parse_library_name},
        {"portfolio_place", needs_document | leaves_object, "\"%3$s\" x %1$d y %2$d",
         {{FieldType::word, coordinates, value_row(x_label)}, {FieldType::word, coordinates, value_row(y_label)},
          {FieldType::text, {}, value_row(item_label)}},
         play_place},
        {"floater_body", no_rule, {}, {}, [](const PlayedToken& token) { return play_item_body(portfolio, token); },
         parse_image_body, write_image_body, describe_image_body},
    };
    register_script_commands(script_commands);

    register_drawer_kind({"Floater", floater_tag, "Open Floater Library", [] { return list_record_items(portfolio); },
                          [] { return current_item_index(portfolio) + 1; },
                          [](int id) { choose_record_item_by_index(portfolio, id - 1); }, drag_outline, floater_drop});
    material_hooks.floater_library_is_open = [] { return portfolio.file != nullptr; };
    material_hooks.has_floater = [](std::string_view name) { return library_has_item(portfolio, name); };
    material_hooks.store_floater = [](Cruiser& floater, std::string_view name) {
        const FinalPixels pixels({&floater});
        return pixels.complete && add_record_item(portfolio, floater, name);
    };
}

}  // namespace canvora
