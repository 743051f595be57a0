#include "materials/images/pattern_capture.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/sliders/dialog_sliders.h"
#include "materials/images/patterns.h"
#include "picture/compositing/sampling.h"
#include "picture/document/wet_paint.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/commands.h"
#include "shell/documents/committing.h"

namespace canvora {

namespace {

constexpr int16_t capture_dialog = 39, replace_alert = 131;
constexpr int sample_side = 48;
enum { ok = 1, cancel, preview_item, first_mode, last_mode = 6, offset_item, name_item };

struct CaptureSettings {
    TilingMode mode = TilingMode::plain;
    Fixed offset = fixed_one / 2;
} last_settings;

void set_tiling(Picture& picture, const CaptureSettings& settings)
{
    picture.tiling = {true, settings.mode, pattern_offset_for(settings.mode, picture.height, picture.width, settings.offset)};
}

// Returns null if there is nothing rectangular to take, or after a message.
Owned<Picture> copy_of_target(Picture& document, bool ask)
{
    const EffectTarget target = get_effect_target(document);
    // In a replay a shape has been committed by now, which has given it outlines.
    const bool is_rectangle = target.unmasked || (target.floating && !ask);
    if (!is_rectangle || (target.floating && group_of(document.current_cruiser)))
        return nullptr;
    if (target.floating && !(ask ? confirm_commit_before_edit : commit_to_image_floater)(*document.current_cruiser))
        return nullptr;
    const Picture& source = target.floating ? *image_of(document.current_cruiser) : document;
    Rect rect = whole_picture(source);
    if (!target.floating && !mtb_intersect_rect(target.rect, whole_picture(source), rect))
        return nullptr;
    Owned<Picture> copy = copy_with_wet_paint(source, rect);
    if (!copy) {
        show_message(not_enough_memory);
        return nullptr;
    }
    copy->bounds = whole_picture(*copy);
    copy->resolution = document.resolution;
    return copy;
}

void draw_preview(Dialog* dialog, int item)
{
    const Picture& sample = *static_cast<const Picture*>(dialog_item(dialog, item).owned.get());
    const Rect& rect = dialog_item(dialog, item).rect;
    const int height = rect_height(rect), width = rect_width(rect);
    std::vector<uint32_t> pixels;
    for (int i = 0; i < height * width; ++i)
        pixels.push_back(get_picture_pixel(sample, i % width, i / width) & 0xFFFFFF);
    PixMap map;
    set_pixmap_pixels(map, height, width, pixels.data());
    copy_bits_to_port(map, map.bounds, rect);
    mtb_frame_rect(rect);
}

bool ask_capture_settings(const Picture& source, std::string& name)
{
    const int longer = std::max(source.height, source.width);
    const auto side = [&](int length) { return std::max((sample_side * length + longer / 2) / longer, 1); };
    const std::shared_ptr<Picture> sample = resized_item(source, side(source.height), side(source.width), false);
    Dialog* dialog = sample ? open_dialog(capture_dialog) : nullptr;
    if (!dialog)
        return false;
    CaptureSettings settings = last_settings;
    const auto show_settings = [&] {
        set_tiling(*sample, settings);
        choose_dialog_radio(dialog, first_mode, last_mode, first_mode + int(settings.mode) - 1);
        enable_dialog_item(dialog, offset_item, settings.mode != TilingMode::plain);
        const PortScope port(dialog);
        draw_preview(dialog, preview_item);
    };
    dialog_item(dialog, preview_item).owned = sample;
    dialog_item(dialog, preview_item).draw = draw_preview;
    new_dialog_slider(dialog, offset_item,
                      {.value = &settings.offset, .step = fixed_one / 256, .readout = percent_readout, .changed = show_settings});
    mtb_set_dialog_item_text(dialog, name_item, name);
    select_dialog_text(dialog, name_item);
    show_settings();
    mtb_show_window(dialog);
    const auto takes_name = [&] { return name_is_accepted(name) && may_replace_item(pattern_library, name, replace_alert); };
    int item = 0;
    do {
        item = next_dialog_hit();
        name = mtb_get_dialog_item_text(dialog, name_item);
        enable_dialog_item(dialog, ok, !name.empty());
        if (item >= first_mode && item <= last_mode) {
            settings.mode = TilingMode(item - first_mode + 1);
            show_settings();
        }
    } while (item != 0 && item != cancel && (item != ok || !takes_name()));
    mtb_dispose_dialog(dialog);
    if (item == ok)
        last_settings = settings;
    return item == ok;
}

// Returns false if the library could not be written.
bool capture_pattern(bool ask)
{
    const Owned<Picture> copy =
        current_picture && library_is_writable(pattern_library) ? copy_of_target(*current_picture, ask) : nullptr;
    std::string name = untitled_name();
    if (!copy || (ask && !ask_capture_settings(*copy, name)))
        return true;
    set_tiling(*copy, last_settings);
    // The token has neither name nor settings, so the choice that follows it must have the last word.
    record_command("capture_pattern");
    if (!add_record_item(pattern_library, *copy, name))
        return false;
    set_fill_with(FillWith::clone_source);
    return true;
}

}  // namespace

void register_pattern_capture()
{
    static constexpr Command commands[] = {{"Capture Pattern", [](const CommandArgs&) { capture_pattern(true); }}};
    register_commands(commands);
    static constexpr ScriptCommand script_commands[] = {
        {"capture_pattern", needs_document | needs_selection, {}, {}, [](const PlayedToken&) { return capture_pattern(false); }}};
    register_script_commands(script_commands);
}

}  // namespace canvora
