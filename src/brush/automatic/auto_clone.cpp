#include "brush/automatic/auto_painting.h"
#include "brush/cloning/clone_dabs.h"
#include "brush/cloning/clone_mapping.h"
#include "brush/strokes/readiness.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/view/scrolling.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/commands.h"

#include <cmath>
#include <numbers>

// "Auto Clone" lays dabs of the current brush at random until the user clicks. An area whose tiles
// don't fit in memory is painted cell by cell.

namespace canvora {

namespace {

constexpr int auto_clone_undo_name = 73;

bool auto_clone_rect_fits(const Rect& rect)
{
    constexpr int spare_tiles = 10;
    const Rect dab = dab_set_extent();
    Rect grown = make_rect(rect.top + dab.top - 1, rect.left + dab.left - 1, rect.bottom + dab.bottom + 1,
                           rect.right + dab.right + 1);
    int tiles = count_tiles_in_rect(*stroke.target, &grown);
    const DabPlace corner = place_for_cloning(clone_state.base_offset);
    offset_rect(grown, corner.column, corner.row);
    if (cloning_active() && rects_intersect(grown, whole_picture(*clone_source_picture)))
        tiles += count_tiles_in_rect(*clone_source_picture, &grown);
    return tiles <= std::max(tiles_in_pool, tile_pool_limit) - spare_tiles;
}

std::vector<Rect> cut_into_cells(const Rect& area, int rows, int columns)
{
    const int height = rect_height(area) / rows, width = rect_width(area) / columns;
    std::vector<Rect> cells;
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const int top = area.top + row * height, left = area.left + column * width;
            cells.push_back(make_rect(top, left, top + height, left + width));
        }
    }
    return cells;
}

// As few as fit, and as square as may be.
std::vector<Rect> cells_that_fit(const Rect& area)
{
    const TiledBuffer& tiles = stroke.target->image;
    for (int rows = 1, columns = 1;;) {
        std::vector<Rect> cells = cut_into_cells(area, rows, columns);
        if (std::ranges::all_of(cells, auto_clone_rect_fits) || (rows >= tiles.rows && columns >= tiles.columns))
            return cells;
        const bool wide = rect_height(area) / rows < rect_width(area) / columns;
        ++((wide && columns < tiles.columns) || rows >= tiles.rows ? columns : rows);
    }
}

double dabs_to_cover(const Rect& area)
{
    const BrushDabSettings& dab = current_brush.dab;
    const double radius = std::max((double(dab.min_size) + dab.max_size) / 2 / fixed_one, 0.5);
    return double(rect_width(area)) * rect_height(area) /
           (std::numbers::pi * radius * radius * std::max(fixed_to_real(dab.squeeze), 0.01));
}

void paint_random_dab(const Rect& area, int32_t number)
{
    const FixedPoint point = random_point_in(area);
    AutoDab dab = {.time = number};
    for (Fixed* value : {&dab.ranks[2], &dab.ranks[1], &dab.ranks[0], &dab.angle, &dab.size})
        *value = random_u16();
    paint_dab_at(point, dab);
}

// A script's count is shared out evenly among the cells. By hand the cells are painted in rounds, and the
// user may stop anywhere: a negative count stands for that many dabs in rounds.
// Returns the count that paints the same again.
int32_t auto_clone_paint(const Rect& area, std::optional<int32_t> count)
{
    const std::vector<Rect> cells = cells_that_fit(area);
    const bool split = cells.size() > 1, in_rounds = !count || *count < 0;
    const double to_cover = dabs_to_cover(cells[0]);
    const int32_t total = !count ? INT32_MAX : std::abs(std::max(*count, -INT32_MAX));
    const int32_t in_a_second = int32_t(std::clamp(to_cover / 2, 1.0, 1e9));
    const int32_t share = split && in_rounds ? in_a_second : total / int32_t(cells.size());
    int32_t laid = 0;
    for (size_t turn = 0; laid < total && (in_rounds || turn < cells.size()); ++turn) {
        const size_t cell = turn % cells.size();
        const int32_t dabs = std::min(share, total - laid);
        const Repetition how = !count && cell == 0 ? Repetition{{}, to_cover, dabs} : Repetition{dabs};
        if (repeat_painting(how, [&] { paint_random_dab(cells[cell], ++laid); }).interrupted)
            break;
    }
    return split && in_rounds ? -laid : laid;
}

void auto_clone(std::optional<int32_t> count)
{
    if (prepare_brush(Painter::automatic) != Readiness::ready || !clone_points_are_set())
        return;
    Picture& document = *current_picture;
    const EffectTarget target = get_effect_target(document);
    Rect area = frisket_draw_mode_value(&document) != MaskMode::off ? whole_picture(document) : target.rect;
    if (!begin_automatic_painting(auto_clone_undo_name))
        return;
    offset_rect(area, -(stroke.origin.x >> 16), -(stroke.origin.y >> 16));
    const int32_t dabs = auto_clone_paint(area, count);
    end_automatic_painting();
    record_command("auto_clone", {dabs});
    document.changed = true;
}

void run_auto_clone(const CommandArgs&) { auto_clone(std::nullopt); }

}  // namespace

void register_auto_clone()
{
    constexpr int16_t dabs_label = 96;
    static constexpr Command commands[] = {{"Auto Clone", run_auto_clone}};
    register_commands(commands);
    static constexpr ScriptCommand script_commands[] = {
        {"auto_clone", needs_document, "%d", {{FieldType::whole, {}, value_row(dabs_label, 1, 1e9)}},
         [](const PlayedToken& token) {
             auto_clone(token.number(0));
             return !user_abort;
         }},
    };
    register_script_commands(script_commands);
}

}  // namespace canvora
