/*
 * Turns the collected blocks of palettes and pages into palette resources. The compile functions
 * only store blocks; finish_palettes, which has to run after all of them, sorts the pages by
 * palette and builds one palette after the other. For each, make_palette reads the headline, lays
 * out the palette's own controls and then its pages. Home carries what the first layout finds,
 * such as where pages begin, on to the pages. Rows go down the page through add_rows and add_cell,
 * or into the fixed grid of a bar, and each step returns the height or the end it needed.
 */
#include "compilers.h"
#include "palette_parts.h"

#include "palettes/kit/palette_format.h"

#include <algorithm>
#include <numeric>

using namespace canvora;

// Palettes, their pages, and the blocks of rows that pages share. They may stand in any file and
// order, so they are only collected at first.

namespace {

// margin is also the space between two columns, cell_gap that between cells and between the parts
// of a cell.
constexpr int margin = 8, bottom_margin = 6, cell_gap = 6;
constexpr int bar_height = 62, bar_top = 9, bar_row_height = 24, bar_cell_width = 204, bar_cells = 4;

// What follows the kind in a headline, as a part.
Part read_headline(const Block& block) { return read_rows({block.headline}, {})[0][0][0]; }

// Holds just for a row of one cell with one part. The part may carry more words or texts of its
// own.
bool is_word(const Row& row, std::string_view word) { return row.size() == 1 && row[0].size() == 1 && row[0][0].kind == word; }

// Parts that share a cell get room by what they need. A swatch stays beside its text.
int add_cell(PageMaker& maker, const Cell& cell, Place place)
{
    const int needed = std::accumulate(cell.begin(), cell.end(), 0, [](int sum, const Part& part) {
        return sum + natural_width(part);
    });
    if (cell.size() > 1 && cell.back().kind == "area")
        place.right = std::min(place.right, place.left + needed + 2 * cell_gap);
    // One gap more than the place has, since a gap is taken off behind each part, the last
    // included. With natural widths of 50 and 100 in a place from 8 to 152, room is 150: the first
    // part gets 8 to 52, the second 58 to 152.
    const int room = place.right - place.left + cell_gap;
    int height = 0, used = 0, left = place.left;
    for (const Part& part : cell) {
        used += natural_width(part);
        // The last part ends exactly at the place's edge, whatever the division has rounded off.
        // The lower bound of 1 keeps parts without any natural width from dividing by zero.
        const int right = &part == &cell.back() ? place.right : place.left + room * used / std::max(needed, 1) - cell_gap;
        height = std::max(height, add_part(maker, part, {left, right, place.top}));
        left = right + cell_gap;
    }
    return height;
}

int add_row(PageMaker& maker, const Row& row, const Place& place)
{
    const int cells = int(row.size()), room = place.right - place.left + cell_gap;
    int height = 0;
    for (int i = 0; i < cells; ++i) {
        // Both edges come from the whole room, so rounding doesn't add up from cell to cell. Two
        // cells from 8 to 202 share a room of 200 and get 8 to 102 and 108 to 202.
        const Place cell = {place.left + room * i / cells, place.left + room * (i + 1) / cells - cell_gap, place.top};
        height = std::max(height, add_cell(maker, row[size_t(i)], cell));
    }
    return height;
}

int widest_part(std::span<const Row> rows)
{
    int widest = 0;
    for (const Row& row : rows) {
        if (is_word(row, "next") || is_word(row, "end"))
            break;
        // Only the first part of the first cell counts; what stands beside it has to fit into the
        // width found here.
        if (!row[0].empty())
            widest = std::max(widest, natural_width(row[0][0]));
    }
    return widest;
}

// Returns where the rows end. A column is as wide as its widest part; the last takes the rest.
int add_rows(PageMaker& maker, std::span<const Row> rows, int top)
{
    const int page_right = maker.page.width - margin;
    Place place = {margin, page_right, top};
    int columns_top = top, columns_bottom = top;
    for (size_t i = 0; i < rows.size(); ++i) {
        const Row& row = rows[i];
        const auto rest = rows.subspan(i + 1);
        // Looks ahead to the word that closes the column. Before `next` the column gets its widest
        // part, before `end` all that is left of the page. With a widest part of 100 the first
        // column goes from 8 to 108, and the next starts at 116.
        const auto column_right = [&](int left) {
            const auto end = std::ranges::find_if(rest, [](const Row& r) { return is_word(r, "next") || is_word(r, "end"); });
            if (end == rest.end())
                fail(row[0][0].line, "these columns have no end");
            return is_word(*end, "end") ? page_right : left + widest_part(rest);
        };
        if (is_word(row, "columns")) {
            columns_top = columns_bottom = place.top;
            place.right = column_right(margin);
        } else if (is_word(row, "next")) {
            // Remembers the lowest end of the columns so far, since the next one starts again at
            // their common top. `end` goes on below the longest.
            columns_bottom = std::max(columns_bottom, place.top);
            place = {place.right + margin, column_right(place.right + margin), columns_top};
        } else if (is_word(row, "end")) {
            place = {margin, page_right, std::max(columns_bottom, place.top)};
        } else if (is_word(row, "tools")) {
            // The tools take all rows that follow, so nothing written after them is laid out here.
            return place.top + add_tools(maker, row[0][0], {rest.begin(), rest.end()}, place.top);
        } else {
            place.top += add_row(maker, row, place);
        }
    }
    return place.top;
}

// Two rows of three cells, and a narrow fourth one behind a groove.
void add_bar_rows(PageMaker& maker, const std::vector<Row>& rows, const Line& headline)
{
    const int last_left = margin + (bar_cells - 1) * bar_cell_width;
    if (rows.size() > 2 || std::ranges::any_of(rows, [](const Row& row) { return row.size() > bar_cells; }))
        fail(headline, "a page of a bar has at most two rows of four cells");
    // Rows start at 9 and 33 whatever their cells need; a third would start at 57 and not fit into
    // the height of 62.
    int top = bar_top;
    for (const Row& row : rows) {
        for (int i = 0; i < int(row.size()); ++i) {
            const int left = margin + i * bar_cell_width;
            const bool is_last = i == bar_cells - 1;
            const Cell& cell = row[size_t(i)];
            // Sliders, popups and the first cell start at the cell's edge, others 8 further in.
            // The last cell has its own offset of 16, which leaves room for the groove.
            const int indent = cell.empty() || cell[0].kind == "slider" || cell[0].kind == "popup" || i == 0 ? 0 : margin;
            add_cell(maker, cell, is_last ? Place{left + 16, maker.page.width - 2, top}
                                          : Place{left + indent, left + bar_cell_width, top});
        }
        top += bar_row_height;
    }
    if (std::ranges::any_of(rows, [](const Row& row) { return row.size() == bar_cells; }))
        add_control(maker, {}, ControlKind::vertical_groove,
                    make_rect(margin, last_left + 7, bar_height - margin, last_left + 9)).flags = 0;
}

// What all pages of a palette have in common.
struct Home {
    int16_t width = 0;
    bool is_bar = false;
    // make_own_page moves this below the tabs, so it has to run before make_page.
    int pages_top = margin;
    std::map<int, std::string> page_names;
};

PageMaker new_maker(Compiled& out, PageDefinition& page, const Home& home)
{
    // The layout reads its right edge from the page, so the width must be set before any row is
    // added.
    page.width = home.width;
    return {out, page, home.is_bar, home.page_names, 0, drawer_popup_item + 1};
}

PageDefinition make_page(Compiled& out, const Block& block, Part head, const Home& home)
{
    PageDefinition empty;
    empty.state_number = int16_t(take_number(head, 1, first_drawer_page - 1));
    empty.name = take_text(head);
    if (const std::vector<int> menu = take_numbers_after(head, "menu", 1); !menu.empty())
        empty.menu_id = int16_t(menu[0]);
    const std::vector<int> high = take_numbers_after(head, "high", 1);
    expect_all_taken(head);

    const std::vector<Row> rows = read_rows(block.body, out.palette_blocks);
    // Each call starts from a fresh copy of the headline's values, so the controls of a first
    // layout don't turn up again in the second.
    const auto laid_out = [&](int rest_height) {
        PageDefinition page = empty;
        PageMaker maker = new_maker(out, page, home);
        maker.rest_height = rest_height;
        if (home.is_bar) {
            add_bar_rows(maker, rows, block.headline);
            page.height = page.collapsed_height = bar_height;
        } else {
            page.height = int16_t(add_rows(maker, rows, home.pages_top) + bottom_margin);
        }
        return page;
    };
    // The first layout finds the height the rows need by themselves. If that is 180 and the
    // headline says `high 200`, the second gets the 20 left over as rest_height.
    PageDefinition page = laid_out(0);
    if (!high.empty() && high[0] < page.height)
        fail(block.headline, "the page needs a height of " + std::to_string(page.height));
    if (!high.empty()) {
        page = laid_out(high[0] - page.height);
        page.height = int16_t(high[0]);
    }
    return page;
}

// An open drawer takes the palette's controls along by their numbers, which must be 1 to their count.
void close_numbering_gap(PageDefinition& own)
{
    // Taking the highest number leaves no hole behind: 2, 3, 4 becomes 2, 3, 1. The size check
    // also makes sure that there is a control to find.
    if (own.drawer && own.controls.size() > size_t(drawer_popup_item - 1))
        std::ranges::max_element(own.controls, {}, &ControlDefinition::item_number)->item_number = 1;
}

void make_own_page(Compiled& out, const Block& block, PaletteDefinition& palette, Home& home)
{
    const std::vector<Row> rows = read_rows(block.body, out.palette_blocks);
    const auto has = [&](std::string_view word) {
        return std::ranges::any_of(rows, [&](const Row& row) { return is_word(row, word); });
    };
    PageMaker maker = new_maker(out, palette.own, home);
    if (!rows.empty()) {
        const int bottom = add_rows(maker, rows, margin);
        palette.own.height = int16_t(has("tabs") ? bottom : bottom + bottom_margin);
    }
    // Pages start 4 below the tabs. With tabs the own part has no bottom margin, as the pages go
    // on beneath it.
    if (has("tabs"))
        home.pages_top = palette.own.height + 4;
    if (home.is_bar)
        palette.own.height = palette.own.collapsed_height = bar_height;
    // Has to follow the lines for a bar, whose collapsed height makes the frame wide too.
    palette.wide_frame = has("tabs") || palette.own.collapsed_height > 0;
    close_numbering_gap(palette.own);
}

struct WrittenPage {
    // Points into out.palette_pages, which must not grow while these are in use.
    const Block* block;
    Part head;          // from the page's number on
};

void make_palette(Compiled& out, const Block& block, std::map<int, std::vector<WrittenPage>>& all_pages)
{
    Part head = read_headline(block);
    PaletteDefinition palette;
    palette.palette_id = int16_t(take_number(head, 1, 8));
    palette.own.name = take_text(head);
    Home home;
    home.is_bar = take_option(head, "bar");
    // The options go first, because the width is the plain number that remains: of `2 "Brush"
    // folded 20 240`, 2 is the palette, 20 the folded height and 240 the width.
    if (const std::vector<int> folded = take_numbers_after(head, "folded", 1); !folded.empty())
        palette.own.collapsed_height = int16_t(folded[0]);
    home.width = int16_t(take_number(head, 1, largest_palette_side));
    expect_all_taken(head);

    const std::vector<WrittenPage> pages = std::move(all_pages[palette.palette_id]);
    // The lookup above makes an entry even for a palette without pages. Left in the map, it would
    // look to finish_palettes like pages without a palette, and it has no first page to report.
    all_pages.erase(palette.palette_id);
    // Works on copies, since make_page takes the number and the name off the same head again. All
    // names must be known before make_own_page hands them to its maker.
    for (WrittenPage page : pages) {
        const int number = take_number(page.head, 1, first_drawer_page - 1);
        if (!home.page_names.emplace(number, take_text(page.head)).second)
            fail(page.block->headline, "this page is written twice");
    }
    make_own_page(out, block, palette, home);
    for (const WrittenPage& page : pages)
        palette.pages.push_back(make_page(out, *page.block, page.head, home));
    std::ranges::sort(palette.pages, {}, &PageDefinition::state_number);
    if (palette.pages.empty() && home.pages_top != margin)
        return;         // tabs without a page

    std::vector<uint8_t> data = write_palette_definition(palette);
    // Reading the data back is the check: what the reader refuses becomes an error here, at the
    // palette's headline.
    if (!read_palette_definition(data))
        fail(block.headline, "a part of this palette or of its pages has no room, or a range that runs backwards");
    add_resource(out, palette_type, palette.palette_id, std::move(data), block.headline, palette.own.name);
}

}  // namespace

void compile_palette(const Block& block, Words&, Compiled& out) { out.palettes.push_back(block); }
void compile_page(const Block& block, Words&, Compiled& out) { out.palette_pages.push_back(block); }

void compile_palette_block(const Block& block, Words& headline, Compiled& out)
{
    const std::string name = next_word(headline);
    // emplace leaves an entry that is already there as it is, so `known` is the earlier block and
    // the message can tell where it stands.
    if (const auto [known, is_new] = out.palette_blocks.emplace(name, block); !is_new)
        fail(block.headline, "the block \"" + name + "\" stands already at " + place(known->second.headline));
}

void finish_palettes(Compiled& out)
{
    std::map<int, std::vector<WrittenPage>> pages;
    for (const Block& block : out.palette_pages) {
        Part head = read_headline(block);
        const int palette = take_number(head, 1, 8);
        pages[palette].push_back({&block, head});
    }
    for (const Block& block : out.palettes)
        make_palette(out, block, pages);
    // Each palette has removed its pages from the map, so what remains names a palette that no
    // block defines.
    if (!pages.empty())
        fail(pages.begin()->second[0].block->headline, "there is no such palette");
}
