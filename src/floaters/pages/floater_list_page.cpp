/*
 * Shows the objects of the current picture as an indented list in which they can be selected,
 * opened, hidden, locked and dragged to another place. The rows are built anew from the object
 * tree whenever they are needed, so an index holds only until the tree changes or a group opens or
 * closes. A click first changes an attribute if it hits an icon, then selects the object, and only
 * then may open a dialog or start a drag. The drag relinks the object for display alone, and puts
 * it back before the recorded move is made.
 */
#include "floaters/pages/floater_list_page.h"

#include "floaters/list/object_tree.h"
#include "foundation/dialogs/adjust_menus.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/controls/list_rows.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "platform/base/time.h"
#include "platform/controls/look.h"
#include "platform/drawing/drawing.h"
#include "selection/floating/object_picking.h"
#include "selection/state/selection_changes.h"
#include "shell/commands/announcements.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr std::string_view binding = "Floater List";
constexpr uint32_t row_color = 0xA4B9B9;
constexpr int column_width = 16;
// The values are used as numbers: a column starts (indent + column) * 16 pixels from the left.
// With indent 2 the lock starts at 64.
enum Column { kind_column, eye_column, lock_column, name_column };      // of a row, after its indent

std::vector<ObjectRow> rows() { return current_picture ? object_rows(*current_picture) : std::vector<ObjectRow>(); }

ListScroll floater_list_scroll()
{
    return current_picture ? scroll_of_list(binding, int(rows().size()), current_picture->list_scroll_row) : ListScroll{};
}

int row_of_object(const std::vector<ObjectRow>& all, const Cruiser* object)
{
    // An object without a row, such as one in a closed group, gives the number of rows, which
    // callers must test for.
    return int(std::ranges::find(all, object, &ObjectRow::object) - all.begin());
}

void scroll_to_current_object()
{
    const std::vector<ObjectRow> all = rows();
    const ListScroll scroll = floater_list_scroll();
    const int row = row_of_object(all, current_picture->current_cruiser);
    // Scrolls only if the object has a row and that row is out of view, and then asks for it in
    // the middle. With 10 visible rows, row 25 asks for first row 20.
    if (row < scroll.rows && (row < scroll.first_row || row >= scroll.first_row + scroll.visible_rows))
        current_picture->list_scroll_row = scroll_of_list(binding, scroll.rows, row - scroll.visible_rows / 2).first_row;
}

void paint_box(int top, int left, int height, int width) { mtb_paint_rect(make_rect(top, left, top + height, left + width)); }

// Around the point (x, y).
void draw_kind(Cruiser& object, int x, int y)
{
    set_fore_color(look::black);
    if (const Group* group = group_of(&object)) {
        // Five strips, 9, 7, 5, 3 and 1 pixels long, make the triangle.
        for (int i = 0; i < 5; ++i)         // a triangle that points down or right
            group->open ? paint_box(y - 2 + i, x - 4 + i, 1, 9 - 2 * i) : paint_box(y - 4 + i, x - 2 + i, 9 - 2 * i, 1);
    } else if (has_pending_transform(object)) {
        // The cells of a 3 by 3 grid without number 4, the middle one, leave a ring of eight small
        // squares. Cell 5 is in row 1, column 2, and so begins at y - 1, x + 3.
        for (const int i : {0, 1, 2, 3, 5, 6, 7, 8})
            paint_box(y - 5 + i / 3 * 4, x - 5 + i % 3 * 4, 2, 2);
    } else if (object.kind == ObjectKind::shape) {
        paint_smooth_oval(y - 5, x - 5, y + 5, x + 5, look::white, look::black);
    } else {
        paint_smooth_round_rect(make_rect(y - 4, x - 5, y + 5, x + 6), 1, look::white, look::black);
    }
}

void draw_lock(bool locked, int x, int y)
{
    set_fore_color(locked ? look::black : row_line_color);
    paint_box(y - 1, x - 4, 6, 8);
    paint_box(y - 5, x - 2, 1, 4);
    paint_box(y - 4, x + 2, 3, 1);
    // The left leg of the shackle reaches the body only when locked. Otherwise it is 1 pixel high
    // and leaves a gap of 2.
    paint_box(y - 4, x - 3, locked ? 3 : 1, 1);
}

void draw_floater_list(PaletteObject& list)
{
    const std::vector<ObjectRow> all = rows();
    draw_list_rows(list, floater_list_scroll(), row_color, [&](int index, const Rect& row) {
        Cruiser& object = *all[size_t(index)].object;
        const auto left = [&](Column column) { return row.left + (all[size_t(index)].indent + column) * column_width; };
        const int middle = (row.top + row.bottom) / 2;
        set_fore_color(object.selected ? chosen_row_color : row_color);
        mtb_paint_rect(row);
        // A deep indent can push the name past the right edge. Such a row shows just its
        // background: at indent 10 the name would start at 208, too far for a row 200 wide.
        if (left(name_column) > row.right)
            return;
        draw_kind(object, left(kind_column) + column_width / 2, middle);
        draw_eye(row, left(eye_column), !(object.flags & object_hidden));
        draw_lock(object.flags & object_locked, left(lock_column) + column_width / 2, middle);
        set_fore_color(look::black);
        draw_row_name(row, left(name_column), object.name, object.selected);
    });
}

// The list shows each place at once; the move is made, as one step, at the release.
void drag_row(PaletteObject& list, Cruiser& object)
{
    Picture& document = *current_picture;
    // The link before the object marks its old place, in whichever group that is, and is used to
    // put it back.
    ListLink* const home = object.prev;
    Cruiser* behind = nullptr;
    const auto relink = [&](ListLink& after) {
        list_unlink(object);
        list_insert_after(after, object);
    };
    for (uint32_t scrolled = 0; mtb_still_down();) {
        Point mouse;
        mtb_get_mouse(mouse);
        const int beyond = mouse.v >= list.bounds.bottom ? 1 : mouse.v < list.bounds.top ? -1 : 0;
        constexpr uint32_t scroll_ticks = 6;
        // While the mouse is above or below the list, it scrolls by one row each time 6 ticks have
        // passed, even if the mouse doesn't move.
        if (beyond && mtb_tick_count() - scrolled >= scroll_ticks) {
            scrolled = mtb_tick_count();
            document.list_scroll_row = floater_list_scroll().first_row + beyond;
            announce_redraw(binding);
        }
        // Read again on each pass, since scrolling and relinking below change which object is at
        // which row.
        const std::vector<ObjectRow> all = rows();
        const ListScroll scroll = floater_list_scroll();
        const int in_view = std::clamp((mouse.v - list.bounds.top) / palette_list_row_height, 0, scroll.visible_rows - 1);
        const int row = row_of_object(all, &object), target = std::min(scroll.first_row + in_view, scroll.rows - 1);
        // The object is put in front of its neighbor, which is the row above it. Going up, the
        // neighbor is the object at the target; going down, it is the one after the target, or the
        // document at the end. With rows A, B, C, D, dragging D to row 1 takes B and gives A, D,
        // B, C; dragging A to row 2 takes D and gives B, C, A, D.
        Cruiser* neighbor = target < row ? all[size_t(target)].object
                                         : target == scroll.rows - 1 ? &document : all[size_t(target) + 1].object;
        if (target != row && can_move_after(document, object, *neighbor)) {
            behind = neighbor;
            relink(link_of_neighbor(document, *neighbor));
            announce_redraw(binding);
        }
        repaint_palettes();
    }
    // Compared before the object is put back. If it was dragged away and returned to its old
    // place, no move is made or recorded. If it did move, `behind` has been set along with the
    // link.
    const bool moved = object.prev != home;
    // Put back in any case, so that move_floater_after finds the object at its old place for the
    // recorded path and the undo step.
    relink(*home);
    // After a refusal the list still shows the last dragged place and has to be drawn again.
    if (moved && !move_floater_after(document, object, *behind))
        announce_redraw(binding);
}

void select_row(Picture& document, Cruiser& object, bool extend)
{
    // Read before the tool changes, so that it tells the selection as it was at the click.
    const SelectedObjects before = find_selected_objects();
    select_tool(floater_adjuster_tool);
    // A plain click on the only selected object doesn't pick it again but shows its page.
    if (!extend && before.count == 1 && before.first == &object)
        return show_page_of_current_object(document);
    pick_floater(document, object, true, extend);
}

bool floater_list_click(PaletteObject& list, Event& event)
{
    if (!current_picture)
        return true;
    Picture& document = *current_picture;
    const std::vector<ObjectRow> all = rows();
    const size_t index = size_t(floater_list_scroll().first_row + (event.where.v - list.bounds.top) / palette_list_row_height);
    const bool extend = event.modifiers & shift_key, twice = is_double_click_on_row(event, int(index));
    // Below the last row a plain click deselects everything, while one with shift leaves the
    // selection alone.
    if (index >= all.size()) {
        if (extend)
            return true;
        if (find_selected_objects())
            deselect_floaters_and_record(document);
        announce_redraw(binding);
        return true;
    }
    Cruiser& object = *all[index].object;
    const Group* group = group_of(&object);
    // Counted from the object's own indent. At indent 1, a click 40 pixels in gives 40 / 16 - 1 =
    // 1, the eye. Left of the indent the result is negative, and the click just selects.
    const int column = (event.where.h - list.bounds.left) / column_width - all[index].indent;
    ListAttributes attributes = list_attributes_of(object);
    // Points into the local copy, so that one attribute is flipped and the others are passed on
    // unchanged. In the kind column only groups react.
    bool* const clicked = group && column == kind_column ? &attributes.open :
                          column == eye_column ? &attributes.visible : column == lock_column ? &attributes.locked : nullptr;
    if (clicked) {
        *clicked = !*clicked;
        set_list_attributes(document, object, attributes);
    }
    {
        const PortScope port(list.palette->window);
        select_row(document, object, extend);
    }
    announce_redraw(binding);
    adjust_menus();
    // A click on an icon ends here, and so does one that left the object unselected, as with shift
    // it may.
    if (clicked || !object.selected)
        return true;
    if (twice)
        run_command_by_name(object.kind == ObjectKind::shape ? "Set Shape Attributes" : "Floater Attributes");
    else if (!group || !group->open)
        drag_row(list, object);
    return true;
}

bool floater_list_scroll_click(PaletteObject& bar, Event& event)
{
    return current_picture && track_list_scroll_bar(bar, event, current_picture->list_scroll_row);
}

}  // namespace

void redraw_floater_list()
{
    static const void* shown = nullptr;     // only compared
    // Scrolls only if another object has become current since the last call. Other redraws leave
    // the list where the user scrolled it.
    if (current_picture && std::exchange(shown, current_picture->current_cruiser) != current_picture->current_cruiser)
        scroll_to_current_object();
    announce_redraw(binding);
}

void register_floater_list_page()
{
    static constexpr ListProcs lists[] = {
        {binding, draw_floater_list, floater_list_click, floater_list_scroll, floater_list_scroll_click,
         [](int row) { current_picture->list_scroll_row = row; }}};
    register_lists(lists);
    add_document_listener([](Picture*) { announce_redraw(binding); });
}

}  // namespace canvora
