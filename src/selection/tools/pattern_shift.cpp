#include "selection/tools/pattern_shift.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/tools/tools.h"

#include <numeric>
#include <utility>

namespace canvora {

constexpr int shift_pattern_step = 144;
constexpr int16_t across_label = 301, down_label = 302;

static int wrapped(int value, int size) { return (value % size + size) % size; }

// Moves the pixels of an area round in it. Each row takes the place of one that moves on in turn, until the round is
// back at its start.
static void roll_area(TiledBuffer& plane, const Rect& area, int dx, int dy, bool keeps_top_bytes)
{
    const int height = rect_height(area), width = rect_width(area);
    if (height <= 0 || width <= 0)
        return;
    dx = wrapped(dx, width);
    dy = wrapped(dy, height);
    std::vector<uint32_t> moving(static_cast<size_t>(width)), displaced(moving.size());
    for (int start = 0; start < std::gcd(dy, height); ++start) {
        read_tiled_row(plane, area.top + start, area.left, moving);
        int row = start;
        do {
            row = (row + dy) % height;
            read_tiled_row(plane, area.top + row, area.left, displaced);
            std::rotate(moving.begin(), moving.end() - dx, moving.end());
            (keeps_top_bytes ? write_tiled_row_keep_alpha : write_tiled_row)(plane, area.top + row, area.left, moving);
            moving.swap(displaced);
        } while (row != start);
    }
}

// What comes round an edge moves by the offset of the next row or column of copies.
static void shift_plane(const Picture& picture, TiledBuffer& plane, PixelPlace way, bool keeps_top_bytes)
{
    const PictureTiling& tiling = picture.tiling;
    roll_area(plane, whole_picture(picture), way.x, way.y, keeps_top_bytes);
    if (tiling.on && tiling.mode == TilingMode::shifted_rows)
        roll_area(plane, make_rect(0, 0, way.y, picture.width), -tiling.offset, 0, keeps_top_bytes);
    if (tiling.on && tiling.mode == TilingMode::shifted_columns)
        roll_area(plane, make_rect(0, 0, picture.height, way.x), 0, -tiling.offset, keeps_top_bytes);
}

// The shortest way that gives the same picture.
static PixelPlace way_of_shift(const Picture& picture, int dx, int dy)
{
    return picture.tiling.on ? tiled_place(picture, dx, dy)
                             : PixelPlace{wrapped(dx, picture.width), wrapped(dy, picture.height)};
}

void shift_pattern_by(Picture& picture, int dx, int dy)
{
    const PixelPlace way = way_of_shift(picture, dx, dy);
    shift_plane(picture, picture.image, way, true);
    if (WetLayer& wet = picture.wet; wet.plane.table && wet.holds_paint) {
        shift_plane(picture, wet.plane, way, false);
        wet.active_rect = whole_picture(picture);
    }
}

// False when the user cancelled.
static bool begin_shift(Picture& document)
{
    UndoRecord* record = save_undo_rect(document, whole_picture(document), shift_pattern_step);
    keep_wet_layer_in_undo(record, whole_picture(document));
    return !std::exchange(user_abort, false);
}

static void shift_and_redraw(Picture& document, int dx, int dy)
{
    shift_pattern_by(document, dx, dy);
    invalidate_picture_rect(document, whole_picture(document));
    document.changed = true;
    adjust_menus();
}

static void record_shift_pattern(const Picture& document, int dx, int dy)
{
    const PixelPlace way = way_of_shift(document, dx, dy);
    record_command("shift_pattern", {way.x, way.y});
}

static bool play_shift(const PlayedToken& token)
{
    if (!begin_shift(*current_picture))
        return false;
    const FixedPoint way = played_way(token.playback, {token.number(0) * fixed_one, token.number(1) * fixed_one});
    shift_and_redraw(*current_picture, round_fixed(way.x), round_fixed(way.y));
    record_shift_pattern(*current_picture, round_fixed(way.x), round_fixed(way.y));
    return true;
}

static struct {
    Picture* document = nullptr;        // null: the drag was given up
    Point start, last;                  // picture pixels
    bool begun = false;                 // its undo step
    uint32_t undo_serial = 0;
} drag;

static bool shift_pattern_drag(Event& event)
{
    const Point point = window_point_to_picture_point(current_picture->view, event.where);
    drag = {current_picture, point, point};
    return true;
}

static void follow_pointer(Event& event)
{
    if (drag.document != current_picture || (drag.begun && drag.undo_serial != undo_step_serial))
        drag = {};
    if (!drag.document)
        return;
    const Point point = window_point_to_picture_point(drag.document->view, event.where);
    if (point == drag.last)
        return;
    if (!std::exchange(drag.begun, true) && !begin_shift(*drag.document)) {
        drag = {};
        return;
    }
    drag.undo_serial = undo_step_serial;
    shift_and_redraw(*drag.document, point.h - drag.last.h, point.v - drag.last.v);
    drag.last = point;
}

static void end_shift(Event& event)
{
    follow_pointer(event);
    if (drag.begun)
        record_shift_pattern(*drag.document, drag.last.h - drag.start.h, drag.last.v - drag.start.v);
    drag = {};
}

void register_pattern_shift()
{
    static constexpr ScriptCommand commands[] = {
        {"shift_pattern", needs_document, "dx %d dy %d",
         {{FieldType::word, {-32767, 32767}, value_row(across_label)},
          {FieldType::word, {-32767, 32767}, value_row(down_label)}},
         play_shift},
    };
    register_script_commands(commands);
    shift_pattern_action = {.press = shift_pattern_drag, .drag = follow_pointer, .release = end_shift,
                            .draws_itself = false};
}

}  // namespace canvora
