/*
 * Turns a press in the rulers into a drag and carries it through to the release. ruler_click
 * decides what the press means and fills the shared drag record, follow_pointer checks that record
 * and moves the guide or the origin, and release makes one last move, finishes and empties the
 * record. The moves write straight into the document and invalidate both the old and the new
 * place.
 */
#include "palettes/rulers/ruler_clicks.h"

#include "foundation/dialogs/adjust_menus.h"
#include "palettes/rulers/guide_lines.h"
#include "palettes/rulers/ruler_dialogs.h"
#include "palettes/rulers/snapping.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/time.h"
#include "platform/windows/cursors.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"
#include "shell/tools/tools.h"

#include <array>
#include <utility>

// Guides and the origin really move while they are dragged, and the window's updates show them.

namespace canvora {

namespace {

constexpr int16_t origin_cursor = 2, vertical_guide_cursor = 136, horizontal_guide_cursor = 137;

struct Drag {
    Picture* document = nullptr;        // null: nothing is dragged
    std::optional<Ruler> ruler = {};    // of the guide; none: the origin
    // An index rather than a pointer, because the list is resorted while the guide moves.
    size_t guide = 0;
    Point pointer = {};
    uint32_t pressed_at = 0;
    // Becomes true at the first real move of the origin; the inverted cross is drawn from then on.
    bool origin_follows = false;
} drag;

bool is_double_click(const Event& event)
{
    static std::optional<Event> last;
    // The press is remembered even if it completes a double click, so a quick third press counts
    // as double again.
    const std::optional<Event> before = std::exchange(last, event);
    return before && event.when - before->when <= mtb_get_double_click_time() && std::abs(event.where.h - before->where.h) < 3 &&
           std::abs(event.where.v - before->where.v) < 3;
}

// The origin

std::array<Rect, 2> origin_cross(const Picture& document)
{
    const Place origin = ruler_origin_in_window(document);
    const int h = window_pixel(origin.x), v = window_pixel(origin.y);
    const Rect area = picture_area(document);
    // One pixel wide lines through the origin. They are cut to the picture area because the origin
    // may lie far outside the window.
    std::array lines = {make_rect(area.top, h, area.bottom, h + 1), make_rect(v, area.left, v + 1, area.right)};
    for (Rect& line : lines)
        mtb_intersect_rect(line, area, line);
    return lines;
}

void invalidate_origin(const Picture& document)
{
    for (const Rect& line : origin_cross(document))
        mtb_invalidate_rect(line);
    // Ticks and labels count from the origin, so both strips change over their whole length.
    for (const Ruler ruler : both_rulers)
        mtb_invalidate_rect(ruler_rect(document, ruler));
}

void set_ruler_origin(Picture& document, FixedPoint origin)
{
    RulerRecord& rulers = document.rulers;
    // Invalidated before and after the change: the first call covers the old cross, the second the
    // new one.
    invalidate_origin(document);
    document.changed |= origin != FixedPoint{rulers.origin_x, rulers.origin_y};
    rulers.origin_x = origin.x;
    rulers.origin_y = origin.y;
    invalidate_origin(document);
}

// A press that is shorter than this leaves the origin alone: it may be half of a double click.
void drag_origin(Picture& document, Point where)
{
    constexpr uint32_t holding_ticks = 30;
    // The release comes through here too, so a press of up to 30 ticks ends without having moved
    // the origin.
    if (mtb_tick_count() - drag.pressed_at <= holding_ticks)
        return;
    mtb_set_cursor(get_cursor(origin_cursor));
    // The pointer starts as the place of the press, so holding still moves nothing, however long
    // it lasts.
    if (std::exchange(drag.pointer, where) == where)
        return;
    drag.origin_follows = true;
    set_ruler_origin(document, window_point_to_picture_fixed(document.view, where));
}

// Guides

Fixed guide_position_at(const Picture& document, Ruler ruler, Point where)
{
    // Both coordinates are needed for the conversion, as the view may be rotated; the ruler then
    // picks the one it measures.
    const FixedPoint place = snap_to_ruler_ticks(window_point_to_picture_fixed(document.view, where));
    return ruler == Ruler::top ? place.x : place.y;
}

std::optional<size_t> marker_at(const Picture& document, Ruler ruler, Point where)
{
    constexpr int reach = 6;
    const Rect corner = ruler_corner_rect(document);
    const int from_edge = ruler == Ruler::top ? corner.bottom - where.v : corner.right - where.h;
    const std::vector<Guide>& guides = guides_of(document, ruler);
    // Markers are caught 4 to 14 pixels from the ruler's inner edge, and not at all while guides
    // are hidden.
    if (!document.guides.shown || from_edge > 14 || from_edge <= 3)
        return std::nullopt;
    // Searched from the end, so of two overlapping markers the later one in the list is taken. A
    // marker at 100 is hit from 94 to 105.
    for (size_t i = guides.size(); i-- > 0;) {
        const std::optional<int> marker = guide_marker_position(document, ruler, guides[i]);
        if (marker && along(ruler, where) >= *marker - reach && along(ruler, where) < *marker + reach)
            return i;
    }
    return std::nullopt;
}

void move_guide_to_point(Picture& document, Ruler ruler, Point where)
{
    mtb_set_cursor(get_cursor(ruler == Ruler::top ? vertical_guide_cursor : horizontal_guide_cursor));
    const Point before = std::exchange(drag.pointer, where);
    // In a rotated view a move in either direction changes the guide's position. Otherwise only
    // the movement along the ruler counts, and the rest needs no redraw.
    if (document.view.rotated ? before == where : along(ruler, before) == along(ruler, where))
        return;
    Guide& guide = guides_of(document, ruler)[drag.guide];
    invalidate_guide(document, ruler, guide);
    guide.position = guide_position_at(document, ruler, where);
    invalidate_guide(document, ruler, guide);
    // The guide may have passed another one, so the drag must go on with its new index. The
    // reference above may then name a different guide.
    drag.guide = resort_guide(document, ruler, drag.guide);
}

void drop_guide(Picture& document, Ruler ruler)
{
    std::vector<Guide>& guides = guides_of(document, ruler);
    const Guide& guide = guides[drag.guide];
    invalidate_guide(document, ruler, guide);
    // A guide dropped beyond either end of the picture is deleted; one exactly at 0 or at the
    // limit stays. It was invalidated first, while its position was still known.
    if (guide.position < 0 || guide.position > guide_limit(document, ruler) * fixed_one)
        guides.erase(guides.begin() + ptrdiff_t(drag.guide));
    document.changed = true;
}

bool press_ruler(Picture& document, Ruler ruler, Point where, bool twice)
{
    std::optional<size_t> index = marker_at(document, ruler, where);
    if (index && twice)
        guide_options(ruler, *index);
    // The test of twice must come first: the dialog may have deleted the guides, and then the
    // index points at nothing.
    if (index && (twice || guides_of(document, ruler)[*index].locked))
        return false;
    GuideRecord& record = document.guides;
    // The first guide of a document switches the guides on. If there are guides but they are
    // hidden, no new one can be pulled out.
    record.shown |= record.vertical_guides.empty() && record.horizontal_guides.empty();
    if (!record.shown)
        return false;
    if (!index)
        index = add_guide(document, ruler, {.position = guide_position_at(document, ruler, where)});
    invalidate_guide(document, ruler, guides_of(document, ruler)[*index]);
    drag = {&document, ruler, *index, where};
    return true;
}

// The press

bool ruler_click(Event& event)
{
    drag = {};
    if (!current_picture || !current_picture->rulers.shown)
        return false;
    Picture& document = *current_picture;
    const bool twice = is_double_click(event);
    for (const Ruler ruler : both_rulers) {
        if (!mtb_point_in_rect(event.where, ruler_rect(document, ruler)))
            continue;
        if (!(event.modifiers & option_key))
            return press_ruler(document, ruler, event.where, twice);
        // The loop simply runs on after the dialog. The strips and the corner don't overlap, so
        // the press ends with false and starts no drag.
        ruler_options();
    }
    if (!mtb_point_in_rect(event.where, ruler_corner_rect(document)))
        return false;
    // A double click in the corner puts the origin back to zero. Its first press had started an
    // ordinary drag of the origin.
    if (twice)
        set_ruler_origin(document, {});
    else
        drag = {.document = &document, .pointer = event.where, .pressed_at = event.when};
    return !twice;
}

// A key may close or revert the document in the middle of a drag.
bool drag_goes_on()
{
    // The pointers are compared before the document is touched, because it may be gone. The index
    // is tested as well, since a reverted document may have fewer guides.
    if (drag.document != current_picture || (drag.ruler && drag.guide >= guides_of(*drag.document, *drag.ruler).size()))
        drag = {};
    return drag.document != nullptr;
}

void follow_pointer(Event& event)
{
    if (!drag_goes_on())
        return;
    if (drag.ruler)
        move_guide_to_point(*drag.document, *drag.ruler, event.where);
    else
        drag_origin(*drag.document, event.where);
}

void release(Event& event)
{
    // This takes in the final position, and it also empties the record if the document is gone, so
    // the branches below need no check of their own.
    follow_pointer(event);
    if (drag.ruler)
        drop_guide(*drag.document, *drag.ruler);
    else if (drag.document)
        invalidate_origin(*drag.document);
    drag = {};
    mtb_init_cursor();
    adjust_menus();
}

}  // namespace

const ToolActions ruler_actions = {ruler_click, follow_pointer, release, false};

void xor_ruler_origin(const Picture& document)
{
    if (drag.document == &document && drag.origin_follows) {
        // Both lines invert the pixel where they cross, so that one keeps its color.
        for (const Rect& line : origin_cross(document))
            mtb_invert_rect(line);
    }
}

}  // namespace canvora
