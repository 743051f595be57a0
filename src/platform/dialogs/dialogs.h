#pragma once
#include "platform/controls/controls.h"
#include "platform/controls/text_edit.h"
#include "platform/controls/text_lines.h"
#include "platform/files/files.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Dialogs from 'DLOG' resources, alerts from 'ALRT', and the file dialogs.
// Items count from 1. All of them work by keyboard alone.

namespace canvora {

struct Dialog;

enum DialogItemType : uint8_t {
    item_user = 0, item_button = 4, item_check_box = 5, item_radio_button = 6, item_control = 7,
    item_static_text = 8, item_edit_text = 16, item_icon = 32, item_picture = 64, item_disabled = 0x80,
};

struct DialogItem {
    uint8_t type = item_user;
    Rect rect;                          // local; left + 16384 while hidden
    std::string text;                   // of texts and fields; the active field's text is in Dialog::edit
    Control* control = nullptr;         // of types 4 to 7
    std::unique_ptr<ListBox> list;      // user items that are lists; drawn, clicked and typed into by the dialog
    void (*draw)(Dialog* dialog, int item) = nullptr;   // user items
    // User items that work by keyboard, such as sliders. True for a hit.
    bool (*key)(Dialog* dialog, int item, const Event& event) = nullptr;
    // User items that follow a press themselves. True for a hit.
    bool (*click)(Dialog* dialog, int item, Point local) = nullptr;
    std::shared_ptr<void> owned;        // a user item's own record, freed with the dialog
    int16_t resource = 0;               // id of a picture or popup menu; for icons the AlertStyle
    TextAlign align = TextAlign::left;
    bool dimmed = false;                // texts, fields and lists that can't be used now
    bool is_group = false;              // an etched frame; the item after it is its title
    bool several_lines = false;         // fields: Return types a line
    size_t max_bytes = 255;             // fields
};

constexpr int16_t dialog_kind = 2;      // of a dialog's window

struct Dialog : Window {
    std::vector<DialogItem> items;
    std::vector<Rect> lines;            // etched, across the dialog
    std::unique_ptr<TextEdit> edit;     // the one text record, lent to the active field
    int edit_field = -1;                // index of the active field in `items`; -1 if none
    int default_item = 1, cancel_item = 2;
    int focus_item = 0;                 // control or list with the keyboard focus; 0 = the active field
};

// Consumes the event and sets `item` when it returns true.
using DialogFilter = bool (*)(Dialog* dialog, Event& event, int& item);

// Null when the resource is missing. Hidden unless it says visible.
Dialog* mtb_new_dialog_from_resource(int16_t id, Window* behind);
void mtb_dispose_dialog(Dialog* dialog);
void mtb_draw_dialog(Dialog* dialog);
// Returns at an enabled item, or with 0 when the program is to quit. Fields count as hit at each
// change, lists at each choice. Without a filter the standard one applies. Events that the
// dialog does not take go to `other_events`, so the rest of the program stays alive;
// while that is null, other windows only count as drawn.
void mtb_modal_dialog(DialogFilter filter, int& item);
extern void (*other_events)(Event& event, Dialog* dialog);
// For dialogs with their own loop.
bool mtb_is_dialog_event(const Event& event);
bool mtb_dialog_event(Event& event, Dialog*& dialog, int& item);
// Return and Enter press the focused or else the default button, Escape and Command-period the cancel item.
DialogFilter mtb_get_standard_filter();
bool press_dialog_button(Dialog* dialog, int item);     // shows it pressed; false when it is none or inactive
extern uint32_t press_ticks;                            // how long it is shown pressed

int dialog_item_count(const Dialog* dialog);
DialogItem& dialog_item(Dialog* dialog, int item);      // an empty item when there is none
std::string mtb_get_dialog_item_text(Dialog* dialog, int item);
void mtb_set_dialog_item_text(Dialog* dialog, int item, std::string_view text);
void select_dialog_text(Dialog* dialog, int item, int end = INT16_MAX);     // up to `end`; makes the field active
void hide_dialog_item(Dialog* dialog, int item);
void show_dialog_item(Dialog* dialog, int item);
bool dialog_item_hidden(Dialog* dialog, int item);
void enable_dialog_item(Dialog* dialog, int item, bool on);
int32_t dialog_item_value(Dialog* dialog, int item);    // of check boxes, radio buttons, popups; a list's row from 1
void set_dialog_item_value(Dialog* dialog, int item, int32_t value);
void invalidate_dialog_item(Dialog* dialog, int item);

// ^0 to ^3 in the texts of alerts and dialogs. Data, never formats; they stay until replaced.
void mtb_set_param_text(std::string_view p0, std::string_view p1 = {}, std::string_view p2 = {},
                        std::string_view p3 = {});
std::string replace_param_text(std::string_view text);

enum class AlertStyle : uint8_t { note, caution, stop };
// The item hit; -1 when the resource is missing. A quitting program gets item 2, or 1 when there is one only.
int mtb_alert(int16_t id, AlertStyle style, DialogFilter filter);
// Answers alerts without a user: tests and replays. Returns the item, or 0 to leave it to the screen.
extern int (*alert_answer)(int16_t id, const std::string& text);

// A native popup menu over a dialog item; values count from 1.
void mtb_build_popup_control(Dialog* dialog, int item, std::unique_ptr<Menu> menu, int value);
int mtb_get_popup_value(Dialog* dialog, int item);
void mtb_set_popup_value(Dialog* dialog, int item, int value);

struct FileReply {
    bool good = false;
    FileSpec file;              // its folder also holds when an extra button ended the dialog
    uint32_t type = 0;
    int button = 0;             // the extra button pressed, from 1; `good` tells whether a file was chosen
};

// What the open dialog shows at the moment, for its hooks.
struct FileChoice {
    FileSpec file;              // no name: none is chosen
    bool checked = false;       // the extra check box
    std::string note;           // a line under the list
    bool buttons_on = true;     // the extra buttons
};

struct FileDialogOptions {
    std::string prompt;
    std::vector<uint32_t> types;                // none: all files
    std::vector<std::string> extra_buttons;     // "New", "Browse"
    std::string check_box;                      // title of an extra check box; empty for none
    std::function<void(FileChoice& choice)> check_changed;
    // Runs when a file is opened; false keeps the dialog up.
    std::function<bool(FileChoice& choice)> accept;
    // Draws the preview of the chosen file into the rectangle of the current port.
    void (*preview)(const FileSpec& file, const Rect& rect) = nullptr;
};
FileReply mtb_get_file_dialog(const FileDialogOptions& options);
// Asks before it returns an existing name, and adds the extension of `type` when it is missing.
FileReply mtb_put_file_dialog(std::string_view prompt, std::string_view default_name, uint32_t type);

bool mtb_pick_color(std::string_view prompt, uint32_t in_rgb, uint32_t& out_rgb);

}  // namespace canvora
