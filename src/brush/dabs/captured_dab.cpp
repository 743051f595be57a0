/*
 * Makes a dab shape from the selected part of the picture, converts it to and from resource bytes,
 * and samples it between pixels. A capture composites the selection row by row into a local dab,
 * hands it to take_captured_dab, then switches the current brush to it, records the command and
 * has the dab set checked. Until that handover the previous dab stays in place, so a capture that
 * gives up changes nothing.
 */
#include "brush/dabs/captured_dab.h"

#include "brush/dabs/dab_set.h"
#include "brush/settings/brush_controls.h"
#include "floaters/transforms/final_pixels.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"
#include "picture/document/selection_state.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/commands.h"

#include <algorithm>

namespace canvora {

CapturedDab captured_dab;
uint32_t captured_dab_changes = 0;

// Rows and columns take the first four bytes; packing leaves the others 0.
static constexpr size_t head_size = 20;

CapturedDab unpack_captured_dab(std::span<const uint8_t> data)
{
    if (data.size() < head_size)
        return {};
    const int rows = get_field<int16_t>(data, 0), columns = get_field<int16_t>(data, 2);
    // The signs are tested first, since a negative count would turn into a huge size_t. The
    // subtraction can't wrap after the check above. Surplus bytes are ignored.
    if (rows <= 0 || columns <= 0 || data.size() - head_size < size_t(rows) * columns)
        return {};
    const auto coverage = data.subspan(head_size, size_t(rows) * columns);
    return {rows, columns, {coverage.begin(), coverage.end()}};
}

std::vector<uint8_t> pack_captured_dab(const CapturedDab& dab)
{
    std::vector<uint8_t> data(head_size + dab.data.size());
    set_field<int16_t>(data, 0, int16_t(dab.rows));
    set_field<int16_t>(data, 2, int16_t(dab.columns));
    std::ranges::copy(dab.data, data.begin() + head_size);
    return data;
}

uint8_t sample_captured_dab(int64_t x, int64_t y, const CapturedDab& dab)
{
    // Pixel centers lie at halves, so 0x8000 is taken off: the center of pixel 0 becomes 0. The
    // upper limit stays just short of the last center, so that a next pixel exists: size 4 gives
    // at most 0x2FFFF, between pixels 2 and 3. For size 1 that limit is -1, so the maximum with 0
    // must come last.
    const auto inside = [](int64_t place, int size) {
        return int(std::max<int64_t>(std::min(place - 0x8000, (int64_t(size) << 16) - 0x10001), 0));
    };
    const int u = inside(x, dab.columns), v = inside(y, dab.rows);
    const int left = u >> 16, right = std::min(left + 1, dab.columns - 1);
    const uint8_t* upper = &dab.data[size_t(v >> 16) * dab.columns];
    const uint8_t* lower = dab.rows > 1 ? upper + dab.columns : upper;
    // Halfway from 100 to 200 the fraction is 0x8000, which gives 150.
    const auto between = [](int a, int b, int place) { return a + ((b - a) * (place & 0xFFFE) >> 16); };
    return uint8_t(between(between(upper[left], lower[left], v), between(upper[right], lower[right], v), u));
}

void take_captured_dab(CapturedDab dab)
{
    captured_dab = std::move(dab);
    // Counts every replacement, even by an equal or empty dab.
    ++captured_dab_changes;
    dab_set.built_from.flags &= uint16_t(~dab_is_captured);     // stale, though no setting may have changed
}

// Dark pixels of the selected rectangle cover fully. Dabs are square, so the capture is padded to a square around it.
static void capture_dab()
{
    if (!query_selection(current_picture))
        return;
    const EffectTarget target = get_effect_target(*current_picture);
    const Rect& rect = target.rect;
    const int height = rect_height(rect), width = rect_width(rect), side = std::max(height, width);
    if (!target.unmasked || target.floating || height <= 0 || width <= 0)
        return;
    CapturedDab dab{side, side, {}};
    const FinalPixels final_pixels({current_picture});
    if (!final_pixels.complete)
        return;
    // Multiplied in 64 bits, and asked before the buffer grows.
    if (!make_room_for(int64_t(side) * side)) {
        show_message(not_enough_memory);
        return;
    }
    // The new bytes are 0, so the padding covers nothing.
    dab.data.resize(size_t(side) * side);
    std::vector<uint32_t> row(size_t(width), 0);
    for (int y = 0; y < height; ++y) {
        composite_picture_row(*current_picture, rect.top + y, rect.left, row);
        // Centers the rows: a selection 10 wide and 5 high gets 2 empty rows above and 3 below.
        // Coverage is 255 minus the mean of the three colors, so white gives 0, black 255 and pure
        // red 170.
        std::ranges::transform(row, &dab.data[size_t(y + (side - height) / 2) * side + (side - width) / 2], [](uint32_t pixel) {
            return uint8_t(255 - ((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) / 3);
        });
    }
    take_captured_dab(std::move(dab));
    uint16_t& flags = current_brush.dab.flags;
    // The captured shape excludes the pixel and bristle kinds, so their flags must go.
    flags = uint16_t((flags & ~(dab_is_pixel | dab_has_bristles)) | dab_is_captured);
    record_command("capture_brush", {});
    push_brush_to_controls();
    check_dab_set_built();           // may record that they were built, which must follow the capture
}

void register_capture_brush()
{
    static constexpr Command commands[] = {{"Capture Brush", [](const CommandArgs&) { capture_dab(); }}};
    register_commands(commands);
    static const ScriptCommand script_commands[] = {
        {"capture_brush", no_rule, "", {}, [](const PlayedToken&) {
             capture_dab();
             // Reports success even if nothing was captured.
             return true;
         }},
    };
    register_script_commands(script_commands);
}

}  // namespace canvora
