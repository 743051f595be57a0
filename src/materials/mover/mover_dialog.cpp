/*
 * Runs a modal dialog that shows two libraries of one kind side by side, to copy items between
 * them by dragging and to rename or delete them. The state lies in a Mover on the stack of
 * library_mover_dialog, and `running` points to it for the callbacks that are given only the
 * dialog. A press in a list merely notes what is wanted; handle_item does the work once the modal
 * dialog has returned. After a change the affected side is read anew from its file.
 */
#include "materials/mover/mover_dialog.h"

#include "brush/saving/library_commands.h"
#include "foundation/basics/rects.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/sliders/palette_font.h"
#include "materials/mover/library_file.h"
#include "materials/mover/resource_groups.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/controls/text_lines.h"
#include "platform/dialogs/dialog_focus.h"
#include "shell/commands/commands.h"
#include "shell/preferences/saved_folders.h"

#include <map>

namespace canvora {

namespace {

constexpr int16_t mover_dialog = 45, rename_dialog = 46, icon_dialog = 48, no_rectangle_alert = 47;
constexpr int open_text = 121, close_text = 122, library_is_open = 148;
// The values are the numbers of items in the dialog, so they must keep step with it. Those after
// `done` count up from 2 to 10, then the row goes on at 13.
enum { done = 1, left_button, left_list, left_name, right_button, new_button, right_list, right_name, rename_button, icon_button,
       delete_button = 13, kind_label, item_name };
constexpr int list_columns = 4, cell_height = 55, icon_side = 30;

// By LibraryKind. The label is in the interface strings, the others are general ones.
constexpr struct KindTexts { int title, label, open_prompt, rename_prompt; } kind_texts[] = {
    {125, 75, 120, 149}, {126, 76, 127, 151}, {130, 81, 131, 150}, {200, 80, 202, 206}, {201, 84, 203, 207}, {235, 82, 236, 238},
    {320, 77, 315, 326}, {319, 79, 316, 325}, {318, 83, 317, 324}, {485, 78, 487, 491}, {486, 85, 488, 492}};

// `file` is null while the side shows no library, and its list is then empty and disabled.
struct Side {
    int button, list_item, name_item;
    std::unique_ptr<LibraryFile> file = nullptr;
    std::map<std::string, std::unique_ptr<Pic>> icons = {};     // read when they are first drawn
};

struct Mover {
    LibraryKind kind;
    Dialog* dialog;
    Side left = {left_button, left_list, left_name}, right = {right_button, right_list, right_name};
    enum { nothing, copy, rename } wanted = nothing;            // by the last press in a list

    // Kinds count from 1 and rows from 0: brush is 1 and takes row 0, nozzle is 11 and takes row
    // 10. A new kind needs its row at the same place.
    const KindTexts& texts() const { return kind_texts[size_t(kind) - 1]; }
    // Sides are told apart by address, so `side` must be one of the two members and not a copy.
    Side& other(const Side& side) { return &side == &left ? right : left; }
    ListBox& list(const Side& side) const { return *dialog_item(dialog, side.list_item).list; }
    // The left list is asked first, so this is right only while at most one list has a selection.
    // keep_selection_in sees to that.
    Side* selected_side() { return list(left).selected >= 0 ? &left : list(right).selected >= 0 ? &right : nullptr; }
    // Call this only for a side with a selection, as the row is used as an index unchecked.
    std::string selected_name(const Side& side) const { return list(side).rows[size_t(list(side).selected)]; }
};

Mover* running = nullptr;

std::string text_of(int item) { return mtb_get_indexed_string(general_strings, item); }

void draw_library_item_cell(const ListBox& list, int row, const Rect& cell, bool selected)
{
    Side& side = *static_cast<Side*>(list.ref_value);
    const std::string& name = list.rows[size_t(row)];
    // A new name enters the map with a null icon. If reading yields none, the null stays, and the
    // item isn't read again at each drawing.
    const auto [entry, is_new] = side.icons.try_emplace(name);
    std::unique_ptr<Pic>& icon = entry->second;
    // The pixels are handed on below as a square of this side, so an icon of any other size must
    // be resized first.
    if (is_new && (icon = mover_item_icon(*side.file, name)) && icon->bounds != make_rect(0, 0, icon_side, icon_side))
        icon = resize_pic(*icon, icon_side, icon_side);
    if (selected)
        fill_rect(cell, look::ink);
    // In a cell 80 wide the icon starts (80 - 30) / 2 = 25 from the left. It takes rows 5 to 35 of
    // the 55, which leaves 20 below for the name.
    const int left = cell.left + (rect_width(cell) - icon_side) / 2;
    Rect place = make_rect(cell.top + 5, left, cell.top + 5 + icon_side, left + icon_side), frame = place;
    mtb_inset_rect(frame, -1, -1);
    // The frame is one pixel larger on each side, so filling the inner square over it leaves a
    // thin border.
    fill_rect(frame, look::rule);
    fill_rect(place, look::panel);
    if (icon) {
        PixMap map;
        set_pixmap_pixels(map, icon_side, icon_side, icon->pixels.data());
        copy_bits_to_port(map, map.bounds, place);
    }
    set_palette_font();
    const std::string text = shorten_text(name, rect_width(cell) - 3);
    draw_menu_text(text, cell.left + (rect_width(cell) - mtb_string_width(text)) / 2, cell.bottom - 6,
                   selected ? look::white : look::black);
}

void update_mover_buttons(Mover& mover)
{
    const Side* side = mover.selected_side();
    for (const int item : {rename_button, icon_button, delete_button})
        enable_dialog_item(mover.dialog, item, side != nullptr);
    // A new library opens on the right, so that side must be empty first.
    enable_dialog_item(mover.dialog, new_button, !mover.right.file);
    mtb_set_dialog_item_text(mover.dialog, item_name, side ? mover.selected_name(*side) : "");
}

void show_side(Mover& mover, Side& side)
{
    ListBox& list = mover.list(side);
    // An item may have a new icon under its old name, so none of those read before can be kept.
    side.icons.clear();
    list.rows = side.file ? mover_item_names(*side.file) : std::vector<std::string>{};
    // The rows may have moved or gone, so an old number could point to another item.
    list.selected = -1;
    list.enabled = side.file != nullptr;
    scroll_list_to_selection(list);
    invalidate_dialog_item(mover.dialog, side.list_item);
    mtb_set_dialog_item_text(mover.dialog, side.name_item, side.file ? side.file->spec.name : "");
    set_control_title(dialog_item(mover.dialog, side.button).control, text_of(side.file ? close_text : open_text));
}

void keep_selection_in(Mover& mover, const Side& side)
{
    // The exchange clears the other selection and tells whether there was one; only then is a
    // redraw needed.
    if (std::exchange(mover.list(mover.other(side)).selected, -1) >= 0)
        invalidate_dialog_item(mover.dialog, mover.other(side).list_item);
}

// Returns where the button was released, in the dialog.
Point drag_cell(const Rect& cell, Point start)
{
    constexpr int least_drag = 4;
    Point where = start;
    for (bool moved = false; mtb_still_down(); mtb_yield()) {
        mtb_get_mouse(where);
        // Once the pointer has gone far enough, the outline stays, even on the way back. Both
        // directions add up: 3 across and 1 down make 4 and start the drag.
        moved = moved || std::abs(where.h - start.h) + std::abs(where.v - start.v) >= least_drag;
        Point way = {int16_t(where.v - start.v), int16_t(where.h - start.h)};
        // This turns the distance into global coordinates by adding the window's origin, so one
        // shift moves the cell and converts it. With the origin at 100 across and a drag of 10, a
        // cell at 20 goes to 130.
        mtb_local_to_global(way);
        Rect rect = cell;
        offset_rect(rect, way.h, way.v);
        Region outline;
        mtb_rect_region(outline, rect);
        if (moved)
            show_drag_outline(outline);
    }
    hide_drag_outline();
    // The button may have come up after the last turn of the loop, so the place is read once more.
    mtb_get_mouse(where);
    return where;
}

bool press_list(Dialog* dialog, int item, Point where)
{
    Mover& mover = *running;
    Side& side = item == left_list ? mover.left : mover.right;
    ListBox& list = mover.list(side);
    if (!side.file)
        return false;
    set_dialog_focus(dialog, item);
    const bool twice = mtb_list_click(where, 0, list);
    if (list.selected < 0)
        return false;
    const Rect cell = list_row_rect(list, list.selected);
    // A second click asks for a name and starts no drag. Otherwise the press must lie in the
    // selected cell itself, and the release in the other list; a release elsewhere leaves just the
    // selection.
    if (twice)
        mover.wanted = Mover::rename;
    else if (mtb_point_in_rect(where, cell) && mtb_point_in_rect(drag_cell(cell, where), mover.list(mover.other(side)).rect))
        mover.wanted = Mover::copy;
    return true;
}

bool filter_keys(Dialog* dialog, Event& event, int& item)
{
    const bool deletes =
        event.kind == key_down && (event_character(event) == char_backspace || event_character(event) == char_delete);
    // Without a selection there is nothing to delete, and the key goes the usual way. Otherwise it
    // acts as a press of the delete button.
    if (!deletes || !running->selected_side())
        return dialog_key_filter(dialog, event, item);
    item = delete_button;
    return true;
}

// Tells the user if it is.
bool is_shown(const Side& side, const FileSpec& spec)
{
    // This keeps one file from being shown on both sides.
    const bool shown = side.file && same_file(side.file->spec, spec);
    if (shown)
        show_message_with(library_is_open, spec.name);
    return shown;
}

void open_or_close(Mover& mover, Side& side)
{
    std::vector<uint32_t> types = {mover_file_type(mover.kind)};
    if (preferences_hold(mover.kind))
        types.push_back(type_code("QVST"));
    FileSpec spec = saved_folder(SavedFolder::libraries);
    mtb_pb_set_default_dir(spec.volume, spec.folder);
    if (side.file) {
        // Drawing a row reads its icon through the side's file, so the rows must go before the
        // file does.
        mover.list(side).rows.clear();
        side.file = nullptr;
    } else if (ask_open_file(text_of(mover.texts().open_prompt), types, spec)) {
        // The folder is remembered even if the library is then refused or can't be opened.
        set_saved_folder(SavedFolder::libraries, spec);
        if (!is_shown(mover.other(side), spec))
            side.file = open_library_file(mover.kind, spec);
    }
    show_side(mover, side);
}

void make_library(Mover& mover)
{
    const uint32_t type = mover_file_type(mover.kind);
    FileSpec spec;
    // Creating replaces a file of that name, so the library on the left must be ruled out before
    // it, not after.
    if (!ask_new_library_name(mover.kind, type, spec) || is_shown(mover.left, spec) || !create_library_file(spec, type))
        return;
    mover.right.file = open_library_file(mover.kind, spec);
    show_side(mover, mover.right);
}

void rename_item(Mover& mover, Side& side)
{
    const std::string old_name = mover.selected_name(side);
    std::string name = old_name;
    mtb_set_param_text(text_of(mover.texts().rename_prompt));
    // The file is renamed while ask_for_name runs, by this function that it is given. Once it
    // returns true, only the list is left to refresh.
    const auto takes_name = [&](const std::string& new_name) { return rename_mover_item(*side.file, old_name, new_name); };
    if (ask_for_name(rename_dialog, name, {longest_item_name(*side.file), takes_name}))
        show_side(mover, side);
}

void draw_brush_picture(Dialog* dialog, int item)
{
    const DialogItem& box = dialog_item(dialog, item);
    // The cast has no check, so whoever sets this drawing function must store a vector of bytes in
    // `owned`, as replace_brush_icon does.
    mtb_draw_picture(*static_cast<const std::vector<uint8_t>*>(box.owned.get()), box.rect);
    mtb_frame_rect(box.rect);
}

void replace_brush_icon(Mover& mover, Side& side)
{
    enum { ok = 1, cancel, old_picture, new_picture };
    if (!current_picture || !current_picture->selection.object_target) {
        show_stop_alert(no_rectangle_alert);
        return;
    }
    Dialog* dialog = open_dialog(icon_dialog);
    if (!dialog)
        return;
    const std::string brush = mover.selected_name(side);
    // The picture is made once, before the dialog, so what the user sees there is exactly what is
    // stored.
    const std::vector<uint8_t> picture = make_brush_icon_from_picture(*current_picture);
    for (const int item : {old_picture, new_picture}) {
        dialog_item(dialog, item).draw = draw_brush_picture;
        dialog_item(dialog, item).owned =
            std::make_shared<std::vector<uint8_t>>(item == new_picture ? picture : brush_picture(side.file->resources, brush));
    }
    mtb_show_window(dialog);
    int item = 0;
    // Hits on the two pictures, 3 and 4, are passed over; ok and cancel end the loop.
    while ((item = next_dialog_hit()) > cancel) {}
    mtb_dispose_dialog(dialog);
    // The icon button is hidden for all kinds but brushes, so the file here is one of resources.
    if (item == ok && store_brush_picture(side.file->resources, brush, picture)) {
        refresh_kind_drawer(*side.file);
        show_side(mover, side);
    }
}

void handle_item(Mover& mover, int item)
{
    // The other list must lose its selection before selected_side is asked, or a press on the
    // right would still act on the item at the left.
    if (Side& hit = item == left_list ? mover.left : mover.right; item == hit.list_item && mover.list(hit).selected >= 0)
        keep_selection_in(mover, hit);
    // The wish is taken and cleared at once, so that it can't be carried out again with a later
    // item.
    const auto wanted = std::exchange(mover.wanted, Mover::nothing);
    Side* side = mover.selected_side();
    // Opening, closing and creating come first because they need no selection. A deletion that
    // fails goes on to the last test, which finds no wish to copy and does nothing.
    if (item == left_button || item == right_button)
        open_or_close(mover, item == left_button ? mover.left : mover.right);
    else if (item == new_button)
        make_library(mover);
    else if (!side)
        return;
    else if (item == rename_button || wanted == Mover::rename)
        rename_item(mover, *side);
    else if (item == icon_button)
        replace_brush_icon(mover, *side);
    else if (item == delete_button && delete_mover_item(*side->file, mover.selected_name(*side)))
        show_side(mover, *side);
    else if (Side& to = mover.other(*side); wanted == Mover::copy && to.file &&
             copy_mover_item(*side->file, mover.selected_name(*side), *to.file))
        show_side(mover, to);
}

// A command is a function without room for a kind, so each kind gets its own.
template <LibraryKind kind> void run_mover(const CommandArgs&) { library_mover_dialog(kind); }

}  // namespace

void library_mover_dialog(LibraryKind kind)
{
    Mover mover{kind, open_dialog(mover_dialog)};
    if (!mover.dialog) {
        show_message(not_enough_memory);
        return;
    }
    running = &mover;
    mtb_set_window_title(mover.dialog, text_of(mover.texts().title));
    mtb_set_dialog_item_text(mover.dialog, kind_label, mtb_get_indexed_string(interface_strings, mover.texts().label));
    if (kind != LibraryKind::brush)
        hide_dialog_item(mover.dialog, icon_button);
    // The left side starts with the program's own library, opened a second time; the right one
    // starts empty.
    if (const std::optional<FileSpec> current = current_library_file(kind))
        mover.left.file = open_library_file(kind, *current);
    for (Side* side : {&mover.left, &mover.right}) {
        ListBox& list = mover.list(*side);
        list.columns = list_columns;
        list.row_height = cell_height;
        list.draw_row = draw_library_item_cell;
        // The list keeps a bare pointer into `mover`, which must stay in place until the dialog is
        // gone.
        list.ref_value = side;
        dialog_item(mover.dialog, side->list_item).click = press_list;
        show_side(mover, *side);
    }
    mtb_show_window(mover.dialog);
    // The step runs before the test, so handle_item also sees the item that ends the loop, but it
    // matches none of its buttons.
    for (int item = -1; item != 0 && item != done; handle_item(mover, item)) {
        update_mover_buttons(mover);
        mtb_modal_dialog(filter_keys, item);
    }
    // The dialog goes first, while its callbacks still have a Mover to work on. The libraries
    // close after that, when `mover` leaves scope.
    mtb_dispose_dialog(mover.dialog);
    running = nullptr;
}

void register_library_movers()
{
    using enum LibraryKind;
    static constexpr Command commands[] = {
        {"Brush Mover", run_mover<brush>},     {"Paper Mover", run_mover<paper>},       {"Path Mover", run_mover<path>},
        {"Script Mover", run_mover<script>},   {"Floater Mover", run_mover<floater>},   {"Grad Mover", run_mover<gradation>},
        {"Weave Mover", run_mover<weave>},     {"Pattern Mover", run_mover<pattern>},   {"Nozzle Mover", run_mover<nozzle>},
        {"Brush Look Mover", run_mover<brush_look>},
    };
    register_commands(commands);
    // Lightings have no command of their own here and are reached through this hook.
    material_hooks.show_lightings = [] { library_mover_dialog(lighting); };
}

}  // namespace canvora
