/*
 * Shows the pictures of a folder as a grid of cells in a modal dialog and hands back the chosen
 * file. The folder is listed and sorted first; size and type of a file are read when its cell is
 * first drawn, and its thumbnail in the pauses between events. Drawing, event filter and final
 * choice share one vector of entries, reached through the list's ref_value, and a cell's index in
 * the list is its index in that vector. So the vector must outlive the dialog and keep its order
 * while it is open.
 */
#include "fileio/documents/thumbnail_browser.h"

#include "fileio/documents/file_preview.h"
#include "fileio/documents/open_document.h"
#include "fileio/movies/frame_file.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/palette_font.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"

namespace canvora {

namespace {

constexpr int16_t browser_dialog = 61;
constexpr int size_and_type_text = 154;
enum Item { ok = 1, cancel = 2, list_item = 3 };
constexpr int cell_width = 127, cell_height = 151, caption_height = 13;

// Files are read only when their cell comes into sight.
struct BrowserEntry {
    FileSpec file;
    int type_text = 0;                  // first what its name tells
    std::string description;            // size and type; empty until it is read
    bool thumbnail_read = false;
    std::unique_ptr<Pic> thumbnail;
};
using BrowserEntries = std::vector<BrowserEntry>;

BrowserEntries& entries_of(const ListBox& list) { return *static_cast<BrowserEntries*>(list.ref_value); }

// Byte by byte, as signed characters.
bool compare_entry_names(const BrowserEntry& a, const BrowserEntry& b)
{
    // Bytes from 0x80 on are negative here and sort before ASCII: 0xE9 is -23 and comes before
    // 'A', which is 65.
    return std::ranges::lexicographical_compare(a.file.name, b.file.name, std::less<signed char>());
}

BrowserEntries list_pictures(const FileSpec& folder, bool native_only)
{
    BrowserEntries entries;
    for (const FileInfo& info : folder_entries(folder.volume, folder.folder)) {
        const FileFormat* format = format_of_type(info.type);
        // Frame stacks are not looked up as movies, so they are listed only if format_of_type
        // knows them.
        const MovieFormat* movie = info.type == frame_stack_type ? nullptr : movie_format_of_type(info.type);
        if (native_only ? !format || format->number != native_format : !format && !movie)
            continue;
        BrowserEntry& entry = entries.emplace_back();
        entry.file = {folder.volume, folder.folder, info.name};
        // The filter above lets nothing through for which both pointers are null, so movie is set
        // whenever format is not.
        entry.type_text = format ? format->type_text : movie->type_text;
    }
    std::ranges::sort(entries, compare_entry_names);
    return entries;
}

void read_browser_entry(BrowserEntry& entry)
{
    // The type found in the file itself replaces the one told by its name; 0 leaves the earlier
    // text.
    if (const int type_text = type_text_of_type(type_of_file(entry.file)))
        entry.type_text = type_text;
    // Set before the size is known, so a file whose size can't be read still shows its type and
    // isn't read again at each drawing.
    entry.description = mtb_get_indexed_string(general_strings, entry.type_text);
    if (const auto [height, width, frames] = read_picture_info(entry.file); height > 0) {
        entry.description = fill_format(mtb_get_indexed_string(general_strings, size_and_type_text),
                                        {std::to_string(height), std::to_string(width), entry.description});
    }
}

void draw_caption(std::string_view text, const Rect& cell, int baseline)
{
    // Leaves 4 pixels free on each side of the caption.
    const std::string shown = shorten_text(text, rect_width(cell) - 8);
    mtb_move_to((cell.left + cell.right - mtb_string_width(shown)) / 2, baseline);
    mtb_draw_string(shown);
}

void draw_browser_cell(const ListBox& list, int index, const Rect& rect, bool selected)
{
    BrowserEntry& entry = entries_of(list)[size_t(index)];
    if (entry.description.empty())
        read_browser_entry(entry);
    const Rect cell = make_rect(rect.top, rect.left, rect.bottom - 1, rect.right - 1);      // a white line parts the cells
    const int left = (cell.left + cell.right - thumbnail_side) / 2;
    const Rect box = make_rect(cell.top + 3, left, cell.top + 3 + thumbnail_side, left + thumbnail_side);
    fill_rect(cell, selected ? look::ink : look::panel);
    fill_rect(box, look::thumb);
    set_palette_font();
    // Until browser_filter has tried to read the thumbnail, the cell shows the bare box.
    if (entry.thumbnail_read)
        draw_thumbnail(entry.thumbnail.get(), box);
    set_fore_color(selected ? look::white : look::black);
    draw_caption(entry.file.name, cell, box.bottom + caption_height - 2);
    set_fore_color(selected ? look::pale : look::title);
    draw_caption(entry.description, cell, box.bottom + 2 * caption_height - 3);
}

// Between events, reads the thumbnails in sight until the user does something.
bool browser_filter(Dialog* dialog, Event& event, int&)
{
    // False passes the event on to the dialog's normal handling; thumbnails are read on null
    // events alone.
    if (event.kind != null_event)
        return false;
    const ListBox& list = *dialog_item(dialog, list_item).list;
    BrowserEntries& entries = entries_of(list);
    const size_t first = size_t(list.top_row * list.columns);
    // With 5 columns, top row 2 and room for 3 rows, first is 10 and end is 25, or the number of
    // entries if that is smaller.
    const size_t end = std::min(first + size_t(rect_height(list.rect) / cell_height * list.columns), entries.size());
    const auto show = [&] {
        const PortScope port(dialog);
        draw_list(list);
        present_screen();
    };
    bool unshown = false;
    Event waiting;
    // A waiting event ends the loop after the current file, so the dialog stays responsive.
    // Entries already tried are marked, and the next null event goes on with the rest.
    for (size_t i = first; i < end && !mtb_event_available(every_event, waiting); ++i) {
        if (entries[i].thumbnail_read)
            continue;
        entries[i].thumbnail = read_thumbnail(entries[i].file);
        entries[i].thumbnail_read = true;
        // Files without a thumbnail are not worth a redraw of their own: the next one found shows
        // them too, or else the redraw after the loop.
        unshown = !entries[i].thumbnail;        // that there is none is quickly found out
        if (!unshown)
            show();
    }
    if (unshown)
        show();
    return false;
}

// With as many cells as the screen has room for.
Dialog* new_browser_dialog(BrowserEntries& entries)
{
    constexpr int beside_list = 64, above_and_below_list = 140, list_frame = 2;
    std::optional<DialogPlan> plan = get_dialog_plan(browser_dialog);
    if (!plan)
        return nullptr;
    // A screen 1024 wide and 768 high gives 960 / 127 = 7 columns and 628 / 151 = 4 rows. A very
    // small screen still gets one cell.
    const int columns = std::max((rect_width(screen_rect()) - beside_list) / cell_width, 1);
    const int rows = std::max((rect_height(screen_rect()) - above_and_below_list) / cell_height, 1);
    DialogPart& part = *std::ranges::find(plan->parts, list_item, &DialogPart::item);
    part.width = int16_t(columns * cell_width + list_frame + look::scroll_bar_width);
    part.height = int16_t(rows * cell_height + list_frame);
    Dialog* dialog = new_dialog_from_plan(std::move(*plan), nullptr);
    if (!dialog)
        return nullptr;
    ListBox& list = *dialog_item(dialog, list_item).list;
    list.columns = columns;
    list.row_height = cell_height;
    list.draw_row = draw_browser_cell;
    list.ref_value = &entries;
    // The rows follow the order of the entries, since drawing and choosing use the row's index for
    // both.
    for (const BrowserEntry& entry : entries)
        list.rows.push_back(entry.file.name);
    set_dialog_focus(dialog, list_item);
    return dialog;
}

}  // namespace

bool browse_thumbnails(FileSpec& file, bool native_only)
{
    const PortScope port(mtb_get_port());
    BrowserEntries entries = list_pictures(file, native_only);
    Dialog* dialog = new_browser_dialog(entries);
    if (!dialog)
        return false;
    const ListBox& list = *dialog_item(dialog, list_item).list;
    mtb_show_window(dialog);
    int item = list_item;
    // A double click ends the loop with item still at list_item, which is why that value counts as
    // a choice below.
    while (item == list_item && !list.double_clicked) {
        enable_dialog_item(dialog, ok, list.selected >= 0);
        mtb_modal_dialog(browser_filter, item);
    }
    const bool chosen = (item == ok || item == list_item) && list.selected >= 0;
    // The selection is read before the dialog is disposed of, because the list belongs to it.
    if (chosen)
        file = entries[size_t(list.selected)].file;
    mtb_dispose_dialog(dialog);
    return chosen;
}

}  // namespace canvora
