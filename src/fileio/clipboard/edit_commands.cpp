#include "fileio/clipboard/clipboard.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/save_scripts.h"
#include "floaters/transforms/final_pixels.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/document/picture_copy.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/floating/floating.h"
#include "selection/masks/mask_planes.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"
#include "shapes/points/point_deletion.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/documents/committing.h"
#include "shell/documents/document_edits.h"
#include "shell/documents/new_picture_dialog.h"
#include "shell/tools/tools.h"

#include <optional>
#include <utility>

// Cut, Copy, Clear and the two ways to paste, for the menu and for scripts.

namespace canvora {

namespace {

constexpr int cut_step = 37, paste_step = 39, clear_step = 41;      // names of undo steps
constexpr int16_t top_label = 82, left_label = 83;
constexpr FieldRange coordinates = {-32000, 32000};

// Takes a function that returns whether it did something, and records only the keyword for it.
template <class Edit>
bool run_recorded(TokenName name, Edit edit)
{
    if (const RecordingPause pause; !current_picture || !edit(*current_picture))
        return false;
    adjust_menus();
    record_command(name);
    return true;
}

bool cut_selection(Picture& document)
{
    if (!copy_selection(document))
        return false;
    if (query_selection(&document).floating) {      // other selected objects were not copied, so they stay
        clear_selected_flags(document);
        document.current_cruiser->selected = true;
    }
    return clear_document_selection(document, cut_step);
}

// With these tools, Clear deletes points of the selected shapes, which stay shapes.
bool clears_points()
{
    constexpr Tool tools[] = {point_selection_tool, shape_selection_tool, pen_tool, quick_curve_tool, lasso_tool};
    return std::ranges::find(tools, current_tool) != std::end(tools);
}

bool clear_points()
{
    if (collect_selected_points().count == 0)
        return false;
    if (current_tool == point_selection_tool || current_tool == shape_selection_tool || !delete_back_point())
        delete_selected_control_points(true);
    return true;
}

bool clear_floater(Picture& document, bool only_mask)
{
    Cruiser* object = document.current_cruiser;
    if ((shape_of(object) || group_of(object)) && clears_points())
        return clear_points();
    // The user agreed when the script was recorded.
    if (!object || !(token_is_being_played() ? commit_to_image_floater(*object) : confirm_commit_before_edit(*object)))
        return false;
    save_floater_undo(document, clear_step);
    if (std::exchange(user_abort, false))
        return false;
    if (only_mask)
        make_floater_opaque(document);
    else
        fill_floater_color(document, uint32_t(document.paper_color) & 0xFFFFFF);
    redraw_floater(document, *document.current_cruiser);
    document.changed = true;
    return true;
}

bool clear_stored_mask(Picture& document, const Mask& mask)
{
    Picture& owner = mask.floater ? *mask.floater : document;
    save_undo_plane(document, owner, *mask.plane, clear_step);
    if (std::exchange(user_abort, false))
        return false;
    clear_stored_mask_rect(mask, whole_picture(owner));
    invalidate_picture_rect(document, whole_picture(document));
    document.changed = true;
    return true;
}

bool clear_selection(Picture& document)
{
    const Mask* mask = get_current_mask(&document);
    if (mask && mask->plane)
        return clear_stored_mask(document, *mask);
    const Selection selection = query_selection(&document);
    if (selection.floating)
        return clear_floater(document, mask && mask->kind == MaskKind::floater);
    if (!selection || !fill_selection_with_paper(document, selection.unmasked, clear_step))
        return false;
    document.changed = true;
    return true;
}

Point centered_corner(const Picture& document, const Rect& bounds)
{
    const Rect& content = document.view.content;
    Point center = {int16_t(document.height / 2), int16_t(document.width / 2)};
    if (has_view(document))
        center = window_point_to_picture_point(document.view, {int16_t((content.top + content.bottom) / 2),
                                                               int16_t((content.left + content.right) / 2)});
    return {to_coordinate(center.v - rect_height(bounds) / 2), to_coordinate(center.h - rect_width(bounds) / 2)};
}

// Without a corner it goes to the middle of the view.
bool paste_as_floater(std::optional<Point> corner)
{
    if (!current_picture || !clipboard_picture)
        return false;
    Picture& document = *current_picture;
    Owned<Cruiser> owned = duplicate_cruiser(*clipboard_picture);
    if (!owned) {
        report_failed_copy(not_enough_memory);
        return false;
    }
    Cruiser& object = *owned;
    const Point to = corner.value_or(centered_corner(document, object.bounds));
    offset_floater(object, to.h - object.bounds.left, to.v - object.bounds.top);
    {
        const RecordingPause pause;
        UndoRecord* record = begin_undo(document, undo_object_added, paste_step);
        deselect_all_floaters(document);
        object.selected = true;
        append_object(document, std::move(owned));
        note_cruiser_added(record, object);
        redraw_floater(document, object);
        finish_object_change(document);
        select_tool(floater_adjuster_tool);
    }
    adjust_menus();
    ByteWriter body;
    write_i16(body, object.bounds.left);
    write_i16(body, object.bounds.top);
    const TokenName name = "paste";
    record_token({name.code, name.sub_code, body.bytes});
    return true;
}

// Command+Shift+V pastes where the picture was copied.
void run_paste(const CommandArgs& args)
{
    const bool in_place = !args.choice.menu && args.modifiers & shift_key;
    if (in_place && clipboard_picture)
        paste_as_floater(Point{clipboard_picture->bounds.top, clipboard_picture->bounds.left});
    else
        paste_as_floater({});
}

Owned<Picture> copy_to_new_document(const Picture& source)
{
    Owned<Picture> document = new_document_picture(source.height, source.width, untitled_file());
    if (!document)
        return nullptr;
    begin_progress(mtb_get_indexed_string(general_strings, pasting_title));
    const bool complete = copy_picture_rect(source, whole_picture(source), *document, {}, {.with_progress = true});
    end_progress();
    return complete ? std::move(document) : nullptr;
}

bool paste_in_new_image()
{
    Picture* source = image_of(clipboard_picture.get());
    if (!source)
        return false;
    Owned<Picture> owned;
    {
        const FinalPixels pixels({source});
        if (!pixels.complete)
            return false;
        owned = copy_to_new_document(*source);
    }
    if (!owned) {
        report_failed_copy(no_room_for_clipboard);
        return false;
    }
    Picture& document = *owned;
    const SelectionState& from = source->selection;
    if (!from.pixel_selection)
        clear_selection_rect(document, whole_picture(document));
    copy_resolution(*source, document);
    document.paper_color = int32_t(usual_paper_color());
    {
        const RecordingPause pause;
        if (!open_document_window(owned.release()))
            return false;
        document.selection.friskets = from.friskets;
        if (from.pixel_selection)
            retrace_selection_marquee(nullptr);
        else if (!from.friskets.empty())
            render_friskets_to_selection(document, document.selection.friskets);
        document.changed = true;
        ensure_wet_layer();
    }
    adjust_menus();
    record_command("paste_into_new_picture");
    record_next_free_name();
    return true;
}

// "paste" has its two fields, or none.

bool parse_paste(TextCursor& line, TokenName name, Recording& out)
{
    ByteWriter body;
    skip_blanks(line.rest);
    if (!line.rest.empty()) {
        int16_t left = 0, top = 0;
        if (!parse_short_param(line, "left", left, coordinates) || !parse_short_param(line, "top", top, coordinates))
            return false;
        write_i16(body, left);
        write_i16(body, top);
    }
    if (!parse_end_of_line(line))
        return false;
    put_token(out, {name.code, name.sub_code, body.bytes});
    return true;
}

bool write_paste(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines += token.body.empty() ? "paste\n"
                                : fill_format("paste left %d top %d\n",
                                              {std::to_string(read_i16(in)), std::to_string(read_i16(in))});
    return !in.failed;
}

bool describe_paste(const Token& token, DescribeRows& rows)
{
    const auto row = [&](int16_t label) {
        return describe_field(rows, FieldType::word, value_row(label, coordinates.min, coordinates.max));
    };
    return token.body.empty() || (row(left_label) && row(top_label));
}

bool play_paste(const PlayedToken& token)
{
    if (token.body.empty())
        return paste_as_floater({});
    ByteReader in{token.body};
    const int16_t left = read_i16(in), top = read_i16(in);
    return paste_as_floater(played_point(token.playback, {top, left}));
}

constexpr CommandRule needs_selected = needs_document | needs_selection;

constexpr ScriptCommand script_commands[] = {
    {"cut", needs_selected | leaves_object, "", {}, [](const PlayedToken&) { return run_recorded("cut", cut_selection); }},
    {"copy", needs_selected, "", {}, [](const PlayedToken&) { return run_recorded("copy", copy_selection); }},
    {"clear", needs_document, "", {}, [](const PlayedToken&) { run_recorded("clear", clear_selection); return true; }},
    {"paste", needs_document | leaves_object | needs_clipboard_picture, "", {}, play_paste,
     parse_paste, write_paste, describe_paste},
    {"paste_into_new_picture", needs_clipboard_picture | refused_on_movies, "", {},
     [](const PlayedToken&) { return !image_of(clipboard_picture.get()) || paste_in_new_image(); }},
};

constexpr Command commands[] = {
    {"Cut", [](const CommandArgs&) { run_recorded("cut", cut_selection); }},
    {"Copy", [](const CommandArgs&) { run_recorded("copy", copy_selection); }},
    {"Clear", [](const CommandArgs&) { run_recorded("clear", clear_selection); }},
    {"Paste Normal", run_paste},
    {"Paste In New Image", [](const CommandArgs&) { paste_in_new_image(); }},
};

}  // namespace

void register_clipboard_commands()
{
    register_commands(commands);
    register_script_commands(script_commands);
    file_hooks.check_system_clipboard = check_system_clipboard;
    file_hooks.clipboard_holds_picture = [] { return clipboard_picture != nullptr; };
    add_condition_source([](Conditions& conditions) {
        conditions[Condition::clipboard_full] = clipboard_picture != nullptr;
        conditions[Condition::clipboard_holds_picture] = image_of(clipboard_picture.get()) != nullptr;
    });
}

}  // namespace canvora
