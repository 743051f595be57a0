#pragma once
#include "platform/dialogs/dialogs.h"

// What the open and the save dialog share: places at the left, the way up in a popup, and
// the list of a folder, which opens folders itself.

namespace canvora {

enum FilePanelItem {
    panel_confirm = 1, panel_cancel = 2, panel_places = 3, panel_path = 4, panel_files = 5,
};

struct FilePanel {
    Dialog* dialog = nullptr;
    std::string folder;                 // ends in '/'
    std::vector<FileInfo> entries;      // as listed: folders first
    std::vector<std::string> places;    // folders that `panel_places` names
    bool just_opened = false;           // the folder, by the user's last step
    bool (*shows)(const FilePanel& panel, const FileInfo& file) = nullptr;
    void* ref_value = nullptr;
};

// Takes the dialog over and lists the folder in which the last one ended, unless the
// program has set another default folder since.
void start_file_panel(FilePanel& panel, Dialog* dialog);
void open_panel_folder(FilePanel& panel, const std::string& path);
const FileInfo* chosen_entry(const FilePanel& panel);       // null when none is
// True when the panel took the item: a place, the way up, or a folder that was opened.
bool panel_item_hit(FilePanel& panel, int item);
bool panel_filter(Dialog* dialog, Event& event, int& item);     // Backspace in a list goes up
void finish_file_panel(FilePanel& panel);       // remembers the folder and closes the dialog
// Returns the absolute path that the user means by a name, a relative or absolute path, or one from "~".
std::string typed_path(const FilePanel& panel, const std::string& typed);
bool open_if_folder(FilePanel& panel, const std::string& path);     // false if there is no such folder
bool may_read(const std::string& path);         // false after an alert
FileSpec panel_file(const FilePanel& panel, const std::string& name);

// mtb_put_file_dialog with a popup of several types. The first is preset; the reply tells the chosen one.
FileReply put_file_dialog_with_types(std::string_view prompt, std::string_view default_name, const std::vector<uint32_t>& types);

}  // namespace canvora
