#pragma once
#include <cstdint>
#include <span>

// The colors of the interface. Grays are neutral, so that they don't tint the picture;
// ink is the one accent and means "chosen".

namespace canvora::look {

constexpr uint32_t field = 0xFFFFFF;        // edit fields, lists
constexpr uint32_t value = 0xF5F5F5;        // popups, check boxes, tips; text on title
constexpr uint32_t raised = 0xE6E6E6;       // button face, light line of etched frames
constexpr uint32_t thumb = 0xDDDDDD;        // scroll thumb
constexpr uint32_t panel = 0xCCCCCC;        // menus, dialogs, cells of the document frame
constexpr uint32_t palette = 0xB4B4B4;      // palette texture
constexpr uint32_t rule = 0x999999;         // separators, scroll track, disabled frames
constexpr uint32_t drawer = 0x989898;       // drawer texture
constexpr uint32_t dim = 0x777777;          // disabled text
constexpr uint32_t pressed = 0x666666;      // pressed button, under white text
constexpr uint32_t desk = 0x606060;         // around the picture
constexpr uint32_t edge = 0x555555;         // control frames
constexpr uint32_t workspace = 0x4A4A4A;    // behind the windows
constexpr uint32_t title = 0x333333;        // title bars
constexpr uint32_t title_inactive = 0x4F4F4F, title_inactive_text = 0xC4C4C4;
constexpr uint32_t line = 0x2B2B2B;         // outlines of windows and menus
constexpr uint32_t ink = 0x333366;          // default button, selected row, marks, focus
constexpr uint32_t ink_frame = 0x1C1C40;    // frame of the default button
constexpr uint32_t pale = 0xCCCCFF;         // selected text, open popup
constexpr uint32_t held = 0xAAAAAA;         // pressed check boxes and scroll thumbs
constexpr uint32_t black = 0x000000, white = 0xFFFFFF;

// Metrics in units.
constexpr int menu_bar_height = 20;
constexpr int title_bar_height = 22;
constexpr int palette_title_height = 16;
constexpr int scroll_bar_width = 16;

// Grays around `palette` and `drawer`, row by row; to be repeated in both directions.
constexpr int texture_side = 64;
std::span<const uint32_t> palette_texture();
std::span<const uint32_t> drawer_texture();

}  // namespace canvora::look
