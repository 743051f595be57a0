/*
 * Holds the chosen fill source and hands out its rows. A fill calls begin_fill_source once with
 * its area and gets a function that writes colors for any piece of a row. The sources sit in a
 * table indexed by FillWith, whose empty entries count as unavailable. A new choice is stored
 * first and then shown in the palettes and the Fill dialog.
 */
#include "selection/fills/fill_source.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/cloning/clone_rows.h"
#include "color/active_colors.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "selection/fills/fill_command.h"
#include "selection/fills/seed_fill.h"
#include "shell/commands/announcements.h"

#include <algorithm>

namespace canvora {

constexpr int16_t no_clone_source_alert = 52;
constexpr int fill_source_unknown = 730;

static FillWith fill_with = FillWith::color;

static FillRows color_rows(const FillArea&)
{
    // The color is read once, when the fill begins, so a change of the current color doesn't alter
    // rows already handed out. The top byte is cleared.
    return [color = current_color() & 0xFFFFFF](int, int, std::span<uint32_t> out) { std::ranges::fill(out, color); };
}

// A floater takes what lies at the same place of the picture. A pattern lies nowhere in it.
static FillRows clone_source_rows(const FillArea& area)
{
    if (!area.target || area.target == current_picture || clone_source_picture == clone_state.pattern)
        return read_clone_source_row;
    // Rows of a floater count from its own corner. With the floater at row 50, column 20, its row
    // 3 and column 5 read the clone source at row 53, column 25.
    return [corner = area.target->bounds](int row, int column, std::span<uint32_t> out) {
        read_clone_source_row(row + corner.top, column + corner.left, out);
    };
}

// The order must follow the numbers of FillWith, because the table is indexed by them.
FillRows (*fill_sources[fill_source_count])(const FillArea&) = {color_rows, nullptr, clone_source_rows, nullptr};

FillWith get_fill_with() { return fill_with; }

void set_fill_with(FillWith source)
{
    // Stored before the calls below, since show_fill_with_in_dialog reads it back. Availability
    // isn't tested here but in begin_fill_source.
    fill_with = source;
    announce_int("Fill With", int(source));
    redraw_fill_with_preview();
    show_fill_with_in_dialog();
}

bool set_fill_with_number(int number)
{
    if (number < 0 || number >= fill_source_count) {
        show_message(fill_source_unknown);
        return false;
    }
    set_fill_with(FillWith(number));
    return true;
}

void redraw_fill_with_preview() { announce_redraw("Fill Preview"); }

void redraw_clone_source_previews()
{
    announce_redraw("Pattern Preview");
    redraw_fill_with_preview();
}

void for_each_fill_run(const FillArea& area, const std::function<void(int row, int left, int right)>& visit)
{
    visit_tiles(area.rect, [&](int tile_column, int, const Rect& part) {
        // Bit 0 stands for the tile's left edge, not for part.left. The row below is therefore
        // read from `left` too, so that pixel i belongs to bit i, and bit 5 in tile column 2 is
        // column 2 * tile_side + 5.
        const int left = tile_column * tile_side;
        for (int y = part.top; y < part.bottom; ++y) {
            RowBits bits = column_bits(tile_column, part.left, part.right);
            if (area.marked)
                bits &= marked_bits(*area.marked, tile_column, y);
            if (area.selected_in) {
                visit_row(area.selected_in->image, y, left, part.right - left, [&](const uint32_t* pixels, int, int count) {
                    for (int i = 0; i < count; ++i)
                        if (pixels[i] >> 24 == 255)
                            bits &= ~(RowBits(1) << i);
                });
            }
            for_each_bit_run(bits, [&](int first, int count) { visit(y, left + first, left + first + count); });
        }
    });
}

bool fill_source_is_available(FillWith source)
{
    return fill_sources[int(source)] && (source != FillWith::clone_source || clone_source_picture);
}

FillRows begin_fill_source(const FillArea& area)
{
    if (fill_source_is_available(fill_with))
        return fill_sources[int(fill_with)](area);
    // A missing clone source gets its own alert, as the user can mend that by choosing one. Other
    // unavailable sources share the general message.
    if (fill_with == FillWith::clone_source && !clone_source_picture)
        show_stop_alert(no_clone_source_alert);
    else
        show_message(fill_source_unknown);
    return {};
}

}  // namespace canvora
