#pragma once
#include "platform/windows/events.h"

#include <functional>
#include <string_view>

// What the lists of palettes share: floaters, masks and the steps of a script.

namespace canvora {

struct ListScroll;
struct PaletteObject;
struct PaletteRecord;

constexpr uint32_t chosen_row_color = 0xB0B0FF, row_line_color = 0x808080;

// `first_row` is brought into the range that the rows allow.
ListScroll scroll_of_list(std::string_view binding, int rows, int first_row);
// Tracks the scroll bar of a list, and keeps `first_row` in step. With `page_rows` 0 a short list has shorter pages.
bool track_list_scroll_bar(PaletteObject& bar, Event& event, int& first_row, int page_rows = 0);
void scroll_shown_list(const PaletteRecord& palette, int rows);     // for the wheel; positive: towards the end
bool is_double_click_on_row(const Event& event, int row);       // call once for every click

void draw_list_rows(PaletteObject& list, const ListScroll& scroll, uint32_t ground,
                    const std::function<void(int row, const Rect& rect)>& draw_row);
void draw_eye(const Rect& row, int left, bool open);            // 16 wide
void draw_row_name(const Rect& row, int left, std::string_view name, bool bold);

}  // namespace canvora
