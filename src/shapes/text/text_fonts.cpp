#include "shapes/text/text_fonts.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/register_palettes.h"
#include "platform/files/resources.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <numeric>

namespace canvora {

constexpr int16_t font_dialog = 13, style_strings = 11, other_font_item = 293;
constexpr size_t longest_menu = 10, recent_count = 5;

int text_size = 36;
Fixed text_tracking = 0;

namespace {
struct NamedFont {
    std::string name;
    host::Font font;
};
}  // namespace

static std::vector<NamedFont> fonts;
static std::vector<size_t> menu_fonts;      // all of them; of many, those used last, the newest first
static size_t current_font = 0;

static bool is_abbreviated() { return fonts.size() > longest_menu; }

static void show_text_settings()
{
    refill_bound_popups("Text Font");
    announce_int("Text Font", is_abbreviated() ? 0 : int(current_font));
    announce_fixed("Text Point Size", text_size * fixed_one);
    announce_fixed("Text Tracking", text_tracking);
}

static void build_font_menus()
{
    for (const std::string& family : host::font_families()) {
        fonts.push_back({family, {.family = family}});
        for (int style = 1; style <= 3; ++style) {
            const bool bold = style & 1, italic = style & 2;
            if (host::has_font_style(family, bold, italic))
                fonts.push_back({family + mtb_get_indexed_string(style_strings, style),
                                 {.family = family, .weight = bold ? 700 : 400, .italic = italic}});
        }
    }
    menu_fonts.resize(is_abbreviated() ? recent_count : fonts.size());
    std::iota(menu_fonts.begin(), menu_fonts.end(), 0);
    show_text_settings();
}

const host::Font* text_font()
{
    if (fonts.empty())
        build_font_menus();
    return fonts.empty() ? nullptr : &fonts[current_font].font;
}

static void fill_font_popup(PaletteObject& popup)
{
    std::vector<MenuItem>& items = popup.menu->items;
    items.clear();
    for (const size_t font : menu_fonts)
        items.emplace_back().text = fonts[font].name;
    if (is_abbreviated()) {
        items.emplace_back().text.push_back('-');
        items.emplace_back().text = mtb_get_indexed_string(general_strings, other_font_item);
    }
}

static std::optional<size_t> run_font_dialog()
{
    enum { ok = 1, cancel = 2, list_item = 3 };
    Dialog* dialog = show_dialog(font_dialog);
    if (!dialog)
        return std::nullopt;
    ListBox& list = *dialog_item(dialog, list_item).list;
    for (const NamedFont& font : fonts)
        list.rows.push_back(font.name);
    list.selected = int(current_font);
    scroll_list_to_selection(list);
    int item = 0;
    do {
        enable_dialog_item(dialog, ok, list.selected >= 0);
        item = next_dialog_hit();
    } while (item > cancel && !list.double_clicked);
    const int row = item == ok || item == list_item ? list.selected : -1;
    mtb_dispose_dialog(dialog);
    return row >= 0 ? std::optional(size_t(row)) : std::nullopt;
}

static void choose_text_font(size_t item)
{
    if (!text_font())
        return;
    if (const std::optional<size_t> font = item < menu_fonts.size() ? menu_fonts[item] : run_font_dialog()) {
        current_font = *font;
        text_tracking = 0;
        if (is_abbreviated()) {
            std::erase(menu_fonts, current_font);
            menu_fonts.insert(menu_fonts.begin(), current_font);
            menu_fonts.resize(recent_count);
        }
    }
    show_text_settings();
}

void register_text_fonts()
{
    static constexpr Command commands[] = {
        {"Set Text Font", [](const CommandArgs& args) {
            if (command_arg_has_index(args.control))
                choose_text_font(size_t(command_arg_index(args.control)));
        }},
        {"Set Text Point Size", [](const CommandArgs& args) {
            if (command_arg_has_value(args.control))
                text_size = (std::clamp(command_arg_value(args.control), 4 * fixed_one, 400 * fixed_one) + 0x8000) >> 16;
            announce_fixed("Text Point Size", text_size * fixed_one);
        }},
        {"Set Text Tracking", [](const CommandArgs& args) {
            if (command_arg_has_value(args.control))
                text_tracking = std::clamp(command_arg_value(args.control), -fixed_one / 4, fixed_one);
            announce_fixed("Text Tracking", text_tracking);
        }},
    };
    static constexpr PopupFill popups[] = {{"Text Font", fill_font_popup}};
    register_commands(commands);
    register_popup_fills(popups);
    announce_when_palettes_open(show_text_settings);
}

}  // namespace canvora
