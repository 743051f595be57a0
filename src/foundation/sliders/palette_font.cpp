/*
 * Chooses the fonts of small text and sets them in the current port. The palette font comes from a
 * string list and is kept after its first use; the others are fixed or given by the caller.
 */
#include "foundation/sliders/palette_font.h"

#include "platform/drawing/drawing.h"
#include "platform/files/resources.h"

#include <charconv>

namespace canvora {

FontPair lookup_palette_font()
{
    constexpr int16_t translated_list = 16031, plain_list = 31;
    constexpr int name_text = 1, size_text = 2;
    static constexpr struct { std::string_view name; int16_t font; } fonts[] = {
        {"applFont", 1}, {"systemFont", 0}, {"geneva", 3}, {"monaco", 4}, {"times", 20}, {"helvetica", 21}, {"symbol", 23},
    };
    // An empty first string in the translated list selects the plain list for both name and size.
    const int16_t list = mtb_get_indexed_string(translated_list, name_text).empty() ? plain_list : translated_list;
    const std::string name = mtb_get_indexed_string(list, name_text), size = mtb_get_indexed_string(list, size_text);
    FontPair found;
    for (const auto& row : fonts) {
        if (row.name == name)
            found.font = row.font;
    }
    // Text that isn't a number leaves the size at its default of 9, just as an unknown name leaves
    // font 3.
    std::from_chars(size.data(), size.data() + size.size(), found.size);
    return found;
}

static void set_font(FontPair pair)
{
    mtb_text_font(pair.font);
    mtb_text_size(pair.size);
    // Clears a bold style left by earlier drawing.
    text_bold(false);
}

void set_palette_font()
{
    // Looked up at the first call, so the string lists must be available by then.
    static const FontPair palette_font = lookup_palette_font();
    set_font(palette_font);
}

void set_readout_font() { set_font(readout_font_pair()); }

void set_dialog_label_font() { set_font({0, 12}); }

void set_control_font(int font, int size)
{
    constexpr int largest_size = 72;    // definitions may come from the user's files
    // The size is clamped before it is narrowed; 40000 would otherwise turn negative in 16 bits.
    const FontPair pair = {int16_t(font), int16_t(std::clamp(size, 0, largest_size))};
    if (font == -1 || pair == FontPair())
        set_palette_font();
    else
        set_font(pair);
}

}  // namespace canvora
