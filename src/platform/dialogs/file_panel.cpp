/*
 * Keeps a list of places, a popup with the path and the list of a folder's entries in step for the
 * file dialogs. Changes of folder go through open_panel_folder, which reads and filters the
 * entries, rebuilds the rows and then updates the marked place and the popup. Row numbers index
 * `entries` and `places` directly, so rows and records must keep the same order. start_file_panel
 * ties panel and dialog together and comes first; finish_file_panel remembers the folder and frees
 * the dialog.
 */
#include "platform/dialogs/file_panel.h"

#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace canvora {

namespace {

constexpr int16_t panel_strings = 1600;
enum PanelString { all_readable_files = 1, home_place = 2, libraries_place = 3 };

// With an error code nothing is thrown; a path that can't be examined counts as no folder.
bool is_folder(const std::string& path)
{
    std::error_code error;
    return std::filesystem::is_directory(path, error);
}

std::string home_folder()
{
    // Without HOME this gives "/".
    const char* home = std::getenv("HOME");
    return std::string(home ? home : "") + "/";
}

std::string name_of_folder(const std::string& path)
{
    // The path ends in a slash, so its own filename would be empty: "/home/a/" first becomes
    // "/home/a", then "a". The root has no name and is shown as "/".
    const std::string name = std::filesystem::path(path).parent_path().filename();
    return name.empty() ? "/" : name;
}

// The desktop keeps the names of its folders in lines like XDG_PICTURES_DIR="$HOME/Pictures".
std::vector<std::string> desktop_folders(const std::string& home)
{
    const char* config = std::getenv("XDG_CONFIG_HOME");
    // An empty variable counts as unset. If the file can't be opened, the loop below doesn't run
    // and the list stays empty.
    std::ifstream in((config && *config ? std::string(config) : home + ".config") + "/user-dirs.dirs");
    std::vector<std::string> folders;
    for (std::string line; std::getline(in, line);) {
        const size_t start = line.find("=\"$HOME/"), end = line.rfind('"');
        const bool wanted = line.starts_with("XDG_DESKTOP") || line.starts_with("XDG_DOCUMENTS")
                         || line.starts_with("XDG_PICTURES") || line.starts_with("XDG_DOWNLOAD");
        // The text sought is 8 characters long. In the example above it starts at 16 and the last
        // quote is at 32, so 8 characters from 24 on are taken: "Pictures". A line that names just
        // the home folder has nothing between and is skipped.
        if (wanted && start != line.npos && end > start + 8)
            folders.push_back(home + line.substr(start + 8, end - start - 8) + "/");
    }
    return folders;
}

void list_places(FilePanel& panel)
{
    ListBox& list = *dialog_item(panel.dialog, panel_places).list;
    const auto add = [&](const std::string& path, const std::string& name) {
        // Paths are compared as text; of two equal ones the first keeps its name.
        if (!is_folder(path) || std::find(panel.places.begin(), panel.places.end(), path) != panel.places.end())
            return;
        panel.places.push_back(path);
        list.rows.push_back(name);
    };
    const std::string home = home_folder();
    add(home, mtb_get_indexed_string(panel_strings, home_place));
    for (const std::string& folder : desktop_folders(home))
        add(folder, name_of_folder(folder));
    add(user_data_folder(), mtb_get_indexed_string(panel_strings, libraries_place));
    for (const Volume& volume : writable_volumes())
        add(volume.path, volume.name.empty() ? name_of_folder(volume.path) : volume.name);
}

// This folder and all above it.
void list_path(FilePanel& panel)
{
    auto menu = std::make_unique<Menu>();
    // The search starts before the closing slash: "/home/a/" leads to "/home/", then to "/", where
    // the loop ends. So value 1 is the open folder and each further value is one level higher.
    for (std::string path = panel.folder;; path = path.substr(0, path.rfind('/', path.size() - 2) + 1)) {
        append_menu_item(menu.get(), {.text = name_of_folder(path)});
        if (path.size() <= 1)
            break;
    }
    Control* popup = dialog_item(panel.dialog, panel_path).control;
    popup->menu = std::move(menu);
    popup->value = 1;
    // Before the window is shown there is nothing to draw over.
    if (panel.dialog->visible)
        mtb_draw_one_control(popup);
}

// "/home/a/" and one level give "/home/". More levels than there are stop at the root.
std::string folder_above(const std::string& path, int levels)
{
    std::string above = path;
    for (; levels > 0 && above.size() > 1; --levels)
        above.resize(above.rfind('/', above.size() - 2) + 1);
    return above;
}

void draw_folder_sign(int v, int h, uint32_t rgb)
{
    fill_rect(make_rect(v, h, v + 2, h + 6), rgb);
    fill_rect(make_rect(v + 2, h, v + 10, h + 13), rgb);
}

// Names often differ only at their ends, so the middle is left out.
std::string shorten_name(std::string_view name, int width)
{
    if (mtb_string_width(name) <= width)
        return std::string(name);
    // The end of the name grows by whole characters up to half the width; the beginning gets what
    // the end leaves.
    size_t end = name.size();
    while (end > 0 && mtb_string_width(name.substr(previous_character(name, end))) <= width / 2)
        end = previous_character(name, end);
    return shorten_text(name, width - mtb_string_width(name.substr(end))).append(name.substr(end));
}

void draw_entry(const ListBox& list, int row, const Rect& rect, bool selected)
{
    const FilePanel& panel = *static_cast<const FilePanel*>(list.ref_value);
    // Relies on the rows having the order of the entries.
    const FileInfo& entry = panel.entries[size_t(row)];
    if (selected)
        fill_rect(rect, look::ink);
    const uint32_t text = selected ? look::white : look::black;
    if (entry.is_folder)
        draw_folder_sign(rect.top + 4, rect.left + 6, selected ? look::white : look::dim);
    // The text starts 26 from the left, and the 32 taken off its width leave 6 free at the right.
    draw_menu_text(shorten_name(entry.name, rect_width(rect) - 32), rect.left + 26, rect.top + text_baseline, text);
}

}  // namespace

// Going up, the folder that was left is chosen.
static int row_left_behind(const FilePanel& panel, const std::string& old_folder)
{
    // Also -1 at the first opening, when the old folder is still empty, and when the same folder
    // is opened again.
    if (!old_folder.starts_with(panel.folder) || old_folder == panel.folder)
        return -1;
    const size_t start = panel.folder.size();
    // The direct child counts, not the deepest folder: from "/home/a/b/" up to "/home/" this is
    // "a".
    const std::string name = old_folder.substr(start, old_folder.find('/', start) - start);
    const auto found = std::find_if(panel.entries.begin(), panel.entries.end(),
                                    [&](const FileInfo& entry) { return entry.is_folder && entry.name == name; });
    return found == panel.entries.end() ? -1 : int(found - panel.entries.begin());
}

bool may_read(const std::string& path)
{
    constexpr int16_t not_readable_alert = 1605;
    // Only a denied permission is reported here. Other errors, such as a missing file, return true
    // and are left to the caller.
    if (access(path.c_str(), R_OK) == 0 || errno != EACCES)
        return true;
    const bool folder = path.ends_with('/');
    mtb_set_param_text(folder ? name_of_folder(path) : path.substr(path.rfind('/') + 1));
    mtb_alert(not_readable_alert, AlertStyle::stop, nullptr);
    return false;
}

// No place stays marked when another folder is open, or a click on it would change nothing.
static void mark_open_place(FilePanel& panel)
{
    ListBox& list = *dialog_item(panel.dialog, panel_places).list;
    const auto place = std::ranges::find(panel.places, panel.folder);
    list.selected = place == panel.places.end() ? -1 : int(place - panel.places.begin());
    scroll_list_to_selection(list);
    if (panel.dialog->visible)
        draw_dialog_item(panel.dialog, panel_places);
}

void open_panel_folder(FilePanel& panel, const std::string& path)
{
    // A click has already moved the mark in the list of places, so it is put back; the open folder
    // stays.
    if (panel.dialog->visible && !may_read(path))
        return mark_open_place(panel);
    // Copied first, to find the folder that was left. `path` may be panel.folder itself, when a
    // folder is read again.
    const std::string old_folder = panel.folder;
    // Must end in a slash: names are appended to it directly, and the way up relies on it.
    panel.folder = path;
    panel.just_opened = true;
    const FileSpec folder = path_to_spec(path);
    panel.entries = folder_entries(folder.volume, folder.folder);
    std::erase_if(panel.entries, [&](const FileInfo& entry) { return !entry.is_folder && !panel.shows(panel, entry); });
    // Folders come first, and both groups keep their order. The rows are built only after this, so
    // that they match.
    std::ranges::stable_partition(panel.entries, &FileInfo::is_folder);

    ListBox& list = *dialog_item(panel.dialog, panel_files).list;
    list.rows.clear();
    for (const FileInfo& entry : panel.entries)
        list.rows.push_back(entry.name);
    list.top_row = 0;
    list.selected = row_left_behind(panel, old_folder);
    scroll_list_to_selection(list);
    if (panel.dialog->visible)
        draw_dialog_item(panel.dialog, panel_files);
    mark_open_place(panel);
    list_path(panel);
}

void start_file_panel(FilePanel& panel, Dialog* dialog)
{
    panel.dialog = dialog;
    // The filters and the list's drawing reach the panel through these pointers, so it must stay
    // in place while the dialog lives.
    dialog->ref_value = &panel;
    ListBox& list = *dialog_item(dialog, panel_files).list;
    list.draw_row = draw_entry;
    list.ref_value = &panel;
    // Places come before the folder, because opening one marks its place.
    list_places(panel);
    // The remembered folder may have gone since.
    open_panel_folder(panel, is_folder(last_dialog_folder) ? last_dialog_folder : folder_path(0, 0));
}

// Null when no row is selected. The pointer holds until the next folder is opened, which replaces
// the entries.
const FileInfo* chosen_entry(const FilePanel& panel)
{
    const int row = dialog_item(panel.dialog, panel_files).list->selected;
    return row >= 0 && row < int(panel.entries.size()) ? &panel.entries[size_t(row)] : nullptr;
}

// True when the hit was spent on a folder; false leaves the item to the calling dialog.
bool panel_item_hit(FilePanel& panel, int item)
{
    const int value = dialog_item_value(panel.dialog, item);
    if (item == panel_places && value > 0) {
        open_panel_folder(panel, panel.places[size_t(value - 1)]);
        return true;
    }
    if (item == panel_path) {
        // Value 1 is the open folder, so value 3 goes up two levels.
        open_panel_folder(panel, folder_above(panel.folder, value - 1));
        return true;
    }
    const FileInfo* entry = chosen_entry(panel);
    // A single click only chooses; it takes a second one or the confirm button to enter a folder.
    const bool twice = item == panel_files && dialog_item(panel.dialog, item).list->double_clicked;
    const bool opens = item == panel_confirm || twice;
    if (!opens || !entry || !entry->is_folder)
        return false;
    open_panel_folder(panel, panel.folder + entry->name + "/");
    return true;
}

bool panel_filter(Dialog* dialog, Event& event, int& item)
{
    if (event.kind != key_down || event_character(event) != char_backspace || dialog->focus_item != panel_files)
        return false;
    FilePanel& panel = *static_cast<FilePanel*>(dialog->ref_value);
    open_panel_folder(panel, folder_above(panel.folder, 1));
    // The hit is reported as one on the list, where the folder just left is now selected. A double
    // click still noted there would open it again.
    dialog_item(dialog, panel_files).list->double_clicked = false;
    item = panel_files;
    return true;
}

// The dialog's texts and items must be read before this.
void finish_file_panel(FilePanel& panel)
{
    last_dialog_folder = panel.folder;
    mtb_dispose_dialog(panel.dialog);
    panel.dialog = nullptr;
}

std::string typed_path(const FilePanel& panel, const std::string& typed)
{
    // With the home folder "/home/a/", "~/b" gives "/home/a//b"; the doubled slash doesn't change
    // what it names. "~b" is taken as a plain name.
    if (typed == "~" || typed.starts_with("~/"))
        return home_folder() + typed.substr(1);
    return typed.starts_with('/') ? typed : panel.folder + typed;
}

bool open_if_folder(FilePanel& panel, const std::string& path)
{
    if (!is_folder(path))
        return false;
    // The added slash makes the last part a folder too, not a file name. The way through the
    // FileSpec gives the panel the path as folder_path writes it.
    const FileSpec folder = path_to_spec(path + "/");
    open_panel_folder(panel, folder_path(folder.volume, folder.folder));
    return true;
}

// An empty name stands for the folder alone.
FileSpec panel_file(const FilePanel& panel, const std::string& name)
{
    FileSpec spec = path_to_spec(panel.folder);
    spec.name = name;
    return spec;
}

}  // namespace canvora
