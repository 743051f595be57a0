#pragma once
#include "palettes/register_palettes.h"
#include "picture/compositing/object_drawing.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/blenders.h"
#include "picture/pixels/color_math.h"
#include "platform/desktop.h"
#include "selection/state/marquee.h"
#include "selection/state/outline_marks.h"
#include "shapes/paths/shape.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

#include <cstring>
#include <fstream>
#include <string>
#include <vector>

namespace canvora {

// Announces all that palettes show, and draws every window anew. Returns what of the screen was out of date before, or
// nothing. With SCREENS set, both screens are written into that folder.
inline std::string stale_part_of_screen()
{
    bool varies = false;                // with the part that is drawn
    for (Picture& document : list_items<Picture>(picture_list)) {
        // Dissolve draws other points. Above the dithered colors of a mask, Luma Pick chooses anew between equally light pixels.
        const bool shows_mask = document.look.show_mask && document.masks.overlay;
        const auto method_varies = [=](int method) {
            return method == composite_dissolve || (shows_mask && method == composite_luma_pick);
        };
        for_each_cruiser_in(document, [&](Cruiser& object) {
            varies |= image_of(&object) && method_varies(image_of(&object)->look.method);
            for (const ShapePart part : {ShapePart::fill, ShapePart::stroke})
                varies |= shape_of(&object) && method_varies(composite_method_of(*shape_of(&object), part));
        });
    }
    if (varies || current_tool == crop_tool)        // the marquee of a crop is drawn only when it moves on
        return {};
    // Masks are dithered over the picture, and without fast blending each layer is.
    const int most = fast_blending ? 4 : 8;
    const auto differs = [=](uint32_t a, uint32_t b) {
        const auto far = [&](int shift) { return std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > most; };
        return far(0) || far(8) || far(16);
    };
    for (int i = 0; i < 2; ++i)
        WholeProgram::handle_events();
    // The marquee and the caret move on by the clock. They do so now, and then stand still.
    Desktop::ms += 1000;
    set_tick_source([] { return Desktop::ms * 60 / 1000; }, [](uint32_t) {});
    shape_hooks.blink_caret();
    selection_hooks.animate_marquee();
    // Whenever the marquee moves on, it comes to lie over the outlines of shapes.
    const auto draw_marquee = [] {
        if (current_picture) {
            draw_marquee_segments(*current_picture);
            draw_frisket_handles(*current_picture);
        }
        present_screen();
    };
    draw_marquee();
    const host::Image frame = host::frame();
    static std::vector<uint32_t> before;        // new memory for each would take most of the time
    before.resize(size_t(frame.width) * size_t(frame.height));
    for (int y = 0; y < frame.height; ++y)
        std::memcpy(&before[size_t(y) * size_t(frame.width)], frame.pixels + y * frame.row, size_t(frame.width) * 4);
    announce_program_state();
    for (Window* window : window_list())
        invalidate_window(window);
    WholeProgram::handle_events();
    draw_marquee();
    WholeProgram::start_clock();
    const host::Image now = host::frame();
    Rect stale;
    for (int y = 0; y < now.height; ++y) {
        const uint32_t *old_row = &before[size_t(y) * size_t(now.width)], *row = now.pixels + y * now.row;
        if (std::memcmp(old_row, row, size_t(now.width) * 4) == 0)
            continue;
        for (int x = 0; x < now.width; ++x) {
            if (differs(old_row[x], row[x]))
                mtb_union_rect(stale, make_rect(y, x, y + 1, x + 1), stale);
        }
    }
    if (mtb_empty_rect(stale))
        return {};
    if (const char* folder = getenv("SCREENS")) {
        const std::pair<const char*, host::Image> screens[] = {
            {"before", {before.data(), now.width, now.height, now.width}}, {"after", now}};
        for (const auto& [name, image] : screens) {
            std::ofstream out(std::string(folder) + '/' + name + ".ppm");
            out << "P6 " << image.width << ' ' << image.height << " 255\n";
            for (int y = 0; y < image.height; ++y) {
                for (const uint32_t* pixel = image.pixels + y * image.row; pixel < image.pixels + y * image.row + image.width; ++pixel)
                    out.put(char(*pixel >> 16)).put(char(*pixel >> 8)).put(char(*pixel));
            }
        }
    }
    Window* window = nullptr;
    mtb_find_window({stale.top, stale.left}, window);
    const Point origin = window ? window->origin : Point{};
    return (window && current_picture && window == current_picture->window ? "the document, " : "another window, ") +
           std::to_string(rect_width(stale)) + " x " + std::to_string(rect_height(stale)) + " at " +
           std::to_string(stale.left - origin.h) + ", " + std::to_string(stale.top - origin.v);
}

}  // namespace canvora
