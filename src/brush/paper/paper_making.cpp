/*
 * Two menu commands that produce a paper and put it in the open library: one computes a screen of
 * cells, the other takes the luminance of part of the picture. Each asks for its settings and a
 * name in a dialog, builds the grain once that is accepted, and hands it to add_and_choose.
 * Accepted settings stay in statics, from which the command builds the grain and the next dialog
 * starts.
 */
#include "brush/paper/paper_library.h"
#include "brush/paper/paper_patterns.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/sliders/dialog_sliders.h"
#include "foundation/sliders/readouts.h"
#include "picture/document/picture.h"
#include "picture/document/selection_state.h"
#include "picture/document/wet_paint.h"
#include "picture/pixels/luminance.h"
#include "platform/files/resources.h"
#include "shell/commands/commands.h"

#include <cmath>

namespace canvora {

// The added paper is looked up by name, as choose_paper_item wants its index and
// add_paper_to_library doesn't return one. If adding fails, its message has been shown and the
// choice stays as it was.
static void add_and_choose(const PaperGrainBytes& grain, const std::string& name)
{
    constexpr int new_paper_not_found = 299;
    if (!add_paper_to_library(grain, name))
        return;
    if (const auto found = std::ranges::find(paper_names(), name); found != paper_names().end())
        choose_paper_item(int(found - paper_names().begin()));
    else
        show_message_with(new_paper_not_found, name);
}

// Make Paper Texture

static PaperPattern kept_pattern, shown_pattern;

// Reads shown_pattern because a draw function is given just the dialog and the item. The grain is
// made in the size of the item, so it is copied without scaling.
static void draw_pattern_preview(Dialog* dialog, int item)
{
    const Rect rect = dialog_item(dialog, item).rect;
    PaperGrainBytes grain = preview_paper_pattern(shown_pattern, rect.right - rect.left, rect.bottom - rect.top);
    const std::unique_ptr<PixMap> map = new_gray_pixmap();
    set_gray_pixmap_pixels(*map, grain.height, grain.width, grain.bytes.data());
    copy_bits_to_port(*map, map->bounds, rect);
    mtb_frame_rect(rect);
}

static bool ask_make_paper_texture(std::string& name)
{
    enum { spacing_slider = 4, angle_slider = 5, pattern_popup = 7, preview = 8 };
    constexpr int16_t make_paper_dialog = 108;
    // Radians in 16.16 fixed point: pi * 65536 is about 205,887.4 and a degree about 1143.8, so
    // the slider runs from 0 to 180 degrees.
    constexpr Fixed half_turn = 205'888, degree = 1143;
    constexpr int degrees_format = 1;
    Dialog* dialog = open_dialog(make_paper_dialog);
    if (!dialog)
        return false;
    // Changes are tried on a copy, so that a cancelled dialog leaves kept_pattern alone.
    shown_pattern = kept_pattern;
    Fixed spacing = Fixed(std::lround(kept_pattern.spacing * fixed_one)),
          angle = Fixed(std::lround(kept_pattern.angle * fixed_one));
    // The sliders hold pointers to spacing and angle, and this reads both by reference, so they
    // must outlive the dialog.
    const auto take_values = [&] {
        shown_pattern = {fixed_to_real(spacing), fixed_to_real(angle), mtb_get_popup_value(dialog, pattern_popup)};
        const PortScope scope(dialog);
        draw_pattern_preview(dialog, preview);
    };
    new_dialog_slider(dialog, spacing_slider, {&spacing, fixed_one, 100 * fixed_one, fixed_one, integer_readout, take_values});
    new_dialog_slider(dialog, angle_slider, {&angle, 0, half_turn, degree, readout_formatter(degrees_format), take_values});
    mtb_set_popup_value(dialog, pattern_popup, kept_pattern.pattern);
    dialog_item(dialog, preview).draw = draw_pattern_preview;
    const bool accepted = run_name_dialog(dialog, name, [&](int) { take_values(); }, {any_name_bytes, may_replace_paper});
    mtb_dispose_dialog(dialog);
    if (accepted)
        kept_pattern = shown_pattern;
    return accepted;
}

static void run_make_paper_texture()
{
    std::string name = untitled_name();
    // The library is tested before the dialog opens, so that nobody fills it in for nothing.
    // Accepting sets kept_pattern, from which the paper is then made.
    if (paper_library_takes_papers() && ask_make_paper_texture(name))
        add_and_choose(make_paper_pattern(kept_pattern), name);
}

// Capture Texture

static int kept_cross_fade = 16;        // pixels

static bool ask_capture_texture(std::string& name)
{
    constexpr int16_t capture_dialog = 98;
    constexpr int fade_slider = 4;
    Dialog* dialog = open_dialog(capture_dialog);
    if (!dialog)
        return false;
    Fixed fade = kept_cross_fade * fixed_one;
    new_dialog_slider(dialog, fade_slider, {&fade, 0, 100 * fixed_one, fixed_one, integer_readout});
    const bool accepted = run_name_dialog(dialog, name, {}, {any_name_bytes, may_replace_paper});
    mtb_dispose_dialog(dialog);
    // Rounds to whole pixels: a slider at 16.6 keeps 17.
    if (accepted)
        kept_cross_fade = (fade + fixed_one / 2) >> 16;
    return accepted;
}

static std::optional<PaperGrainBytes> capture_paper_texture(const Picture& picture, const Rect& rect, int cross_fade)
{
    PaperGrainBytes grain{rect.right - rect.left, rect.bottom - rect.top, {}};
    const Owned<Picture> seen = copy_with_wet_paint(picture, rect);
    // Three bytes a pixel allow for the grain, which may be reallocated as it grows, and for the
    // second copy that the cross fade makes: 200 by 100 pixels ask for 60,000.
    if (!seen || !make_room_for(3 * int64_t(grain.width) * grain.height))
        return {};
    std::vector<uint32_t> row(size_t(grain.width), 0);
    for (int y = 0; y < grain.height; ++y) {
        read_tiled_row(seen->image, y, 0, row);
        for (const uint32_t pixel : row)
            grain.bytes.push_back(uint8_t(luminance_of(pixel)));
    }
    return cross_fade_grain(std::move(grain), cross_fade);
}

static void run_capture_texture()
{
    if (!current_picture)
        return;
    const EffectTarget target = get_effect_target(*current_picture);
    const bool empty = target.rect.right <= target.rect.left || target.rect.bottom <= target.rect.top;
    std::string name = untitled_name();
    // The order matters: a masked or floating selection or an empty area ends the command
    // silently, then the library may give its message, and only then does the dialog open.
    if (!target.unmasked || target.floating || empty || !paper_library_takes_papers() || !ask_capture_texture(name))
        return;
    if (const std::optional<PaperGrainBytes> grain = capture_paper_texture(*current_picture, target.rect, kept_cross_fade))
        add_and_choose(*grain, name);
    else
        show_message(not_enough_memory);
}

void register_paper_making()
{
    static constexpr Command commands[] = {
        {"Make Paper Texture", [](const CommandArgs&) { run_make_paper_texture(); }},
        {"Capture Texture", [](const CommandArgs&) { run_capture_texture(); }},
    };
    register_commands(commands);
}

}  // namespace canvora
