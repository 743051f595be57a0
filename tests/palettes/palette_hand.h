#pragma once
#include "palettes/kit/bindings.h"
#include "palettes/kit/palette.h"

#include "support/whole_program.h"

namespace canvora {

// The whole program, and a hand that works its palettes through the event loop.
struct PaletteHand : WholeProgram {
    static Point middle(const PaletteRecord& palette, const Rect& local)
    {
        const Point origin = palette.window->origin;
        return {int16_t(origin.v + (local.top + local.bottom) / 2), int16_t(origin.h + (local.left + local.right) / 2)};
    }
    static Point middle(const PaletteObject& control) { return middle(*control.palette, control.bounds); }

    // Long after the last click, so that it is no double click.
    static void drag_between(Point from, Point to)
    {
        Desktop::ms += 1000;
        Desktop::press(from.h, from.v);
        Desktop::release(to.h, to.v);
        handle_events();
    }
    static void tap(Point where) { drag_between(where, where); }
    static void tap(const PaletteObject& control) { tap(middle(control)); }

    // Time passes while the program follows the button, which is released after that many ticks.
    static void hold(const PaletteObject& control, uint32_t ticks, Point release_at)
    {
        static uint32_t release_ms = 0;
        static Point release;
        Desktop::ms += 1000;
        release_ms = Desktop::ms + ticks * 1000 / 60;
        release = release_at;
        Desktop::press(middle(control).h, middle(control).v);
        set_tick_source([] {
            if (release_ms && (Desktop::ms += 50) > release_ms) {
                release_ms = 0;
                Desktop::release(release.h, release.v);
            }
            return Desktop::ms * 60 / 1000;
        });
        handle_events();
    }

    static PaletteObject& bound(std::string_view binding, ControlKind kind)
    {
        for (PaletteObject* control : bound_controls(binding)) {
            if (control->kind == kind && control_is_shown(*control) && control->palette->window->visible)
                return *control;
        }
        throw std::runtime_error("No control shows " + std::string(binding));
    }
    static PaletteRecord& art_materials() { return *find_palette(art_materials_palette); }
    static PaletteObject& tab(int page) { return *find_page_tab(art_materials(), page); }
    static constexpr int paper_page = 2;
};

}  // namespace canvora
