/*
 * Supplies the papers of the library to a drawer and draws the grain of the current one in gray.
 * Papers are known by their place in paper_names(): the drawer counts from 1, with 0 for a current
 * paper that isn't listed, while reading and choosing count from 0.
 */
#include "palettes/pages/paper_page.h"

#include "brush/paper/paper.h"
#include "brush/paper/paper_library.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/control_procs.h"
#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

// The top left of the grain, unscaled. Null for a damaged paper.
static std::shared_ptr<Pic> paper_icon(int index)
{
    const std::optional<PaperGrainBytes> grain = read_library_paper(index);
    std::shared_ptr<Pic> icon = grain ? new_pic(drawer_icon_size, drawer_icon_size) : nullptr;
    for (int i = 0; icon && i < drawer_icon_size * drawer_icon_size; ++i) {
        // The remainders repeat a grain that is smaller than the icon: if it is 4 wide, column 5
        // shows column 1 again.
        const int row = i / drawer_icon_size % grain->height, column = i % drawer_icon_size % grain->width;
        // The product puts the byte into all three channels: 0x40 becomes 0x404040.
        icon->pixels[size_t(i)] = grain->bytes[size_t(row * grain->width + column)] * 0x010101u;
    }
    return icon;
}

static std::vector<LibraryEntry> build_paper_drawer()
{
    std::vector<LibraryEntry> entries;
    // The size before the push is the index of the name, so entries and names keep the same order.
    for (const std::string& name : paper_names())
        entries.push_back({name, paper_icon(int(entries.size()))});
    return entries;
}

static int current_paper_index()
{
    const auto found = std::ranges::find(paper_names(), paper_choice.name);
    return found == paper_names().end() ? 0 : int(found - paper_names().begin()) + 1;
}

static void draw_paper_preview(PaletteObject&, Pic& picture)
{
    std::vector<uint8_t> grain(size_t(picture.bounds.right));
    for (int y = 0; y < picture.bounds.bottom; ++y) {
        read_paper_grain_row(y, 0, grain);
        std::ranges::transform(grain, picture.pixels.begin() + y * picture.bounds.right,
                               [](uint8_t level) { return level * 0x010101u; });
    }
}

void refresh_paper_drawer() { refresh_library_drawer(find_library_drawer("Paper")); }

void register_paper_page()
{
    register_drawer_kind({"Paper", type_code("QVPG"), "Open Paper Library", build_paper_drawer, current_paper_index,
                          [](int id) { choose_paper_item(id - 1); }});
    static constexpr AreaContent areas[] = {{"Current Paper", draw_paper_preview}};
    register_area_contents(areas);
    const SliderProcs sliders[] = {{"Set Paper Scale", [] { return paper_choice.scale; }}};
    register_sliders(sliders);
}

}  // namespace canvora
