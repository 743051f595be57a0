#include "palettes/kit/control_procs.h"

#include "palettes/drawers/drawer.h"

#include <algorithm>
#include <deque>

namespace canvora {

// Rows stay where they are when more are added.
template <class Row> static std::deque<Row> table;

template <class Row> static void add_rows(std::span<const Row> rows)
{
    table<Row>.insert(table<Row>.end(), rows.begin(), rows.end());
}

template <class Row> static const Row* find_row(std::string_view name)
{
    const auto found = std::ranges::find(table<Row>, name, &Row::name);
    return found == table<Row>.end() ? nullptr : &*found;
}

template <class Row, class Procedure> static Procedure find_procedure(std::string_view name, Procedure Row::*procedure)
{
    const Row* row = find_row<Row>(name);
    return row ? row->*procedure : nullptr;
}

void register_area_contents(std::span<const AreaContent> rows) { add_rows(rows); }
void register_area_clicks(std::span<const AreaClick> rows) { add_rows(rows); }
void register_pickers(std::span<const PickerProcs> rows) { add_rows(rows); }
void register_lists(std::span<const ListProcs> rows) { add_rows(rows); }
void register_sliders(std::span<const SliderProcs> rows) { add_rows(rows); }
void register_popup_fills(std::span<const PopupFill> rows) { add_rows(rows); }
void register_group_clicks(std::span<const GroupClick> rows) { add_rows(rows); }

const AreaContent* picture_area_draw_proc(const PaletteObject& area) { return find_row<AreaContent>(area.content_name); }
ControlClick picture_area_click_proc(const PaletteObject& area) { return find_procedure(area.click_name, &AreaClick::click); }

ControlClick color_picker_click_proc(const PaletteObject& picker)
{
    return find_procedure(picker.click_name, &PickerProcs::click);
}

ControlProcedure color_picker_update_proc(const PaletteObject& picker)
{
    return find_procedure(picker.content_name, &PickerProcs::place_marker);
}

ControlProcedure color_picker_draw_proc(const PaletteObject& picker)
{
    return find_procedure(picker.click_name, &PickerProcs::build_picture);
}

ControlProcedure list_draw_proc(const PaletteObject& list) { return find_procedure(list.content_name, &ListProcs::draw); }
ControlClick list_click_proc(const PaletteObject& list) { return find_procedure(list.click_name, &ListProcs::click); }
const ListProcs* find_list_procs(std::string_view name) { return find_row<ListProcs>(name); }

ControlClick scroll_bar_click_proc(const PaletteObject& bar)
{
    return find_drawer_kind(bar.click_name) ? drawer_scroll_click : find_procedure(bar.click_name, &ListProcs::scroll_bar_click);
}

const SliderProcs* slider_procs(const PaletteObject& slider) { return find_row<SliderProcs>(slider.command); }

ControlProcedure popup_fill_proc(const PaletteObject& popup)
{
    return drawer_kind_of_popup(popup) ? fill_name_popup : find_procedure(popup.binding, &PopupFill::fill);
}

const GroupClick* group_click_proc(const RadioButtonGroup& group) { return find_row<GroupClick>(group.group_name); }

}  // namespace canvora
