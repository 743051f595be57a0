#include "foundation/basics/rects.h"
#include "foundation/sliders/palette_font.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/palette.h"
#include "palettes/kit/readout_text.h"
#include "platform/controls/menus.h"
#include "support/whole_program.h"

// What holds for every page that the program is shipped with.

using namespace canvora;
using PaletteDefinitions = WholeProgram;
using Kind = ControlKind;

static void for_each_control(const std::function<void(const PageContent&, const PaletteObject&)>& check)
{
    const auto check_page = [&](const PaletteRecord& palette, const PageContent& page) {
        PortScope port(palette.window);
        set_palette_font();
        for (const auto& control : page.objects) {
            SCOPED_TRACE(palette.name + ":" + page.name + " \"" + control->label + "\" [" + control->binding + "]");
            check(page, *control);
        }
    };
    ASSERT_FALSE(palette_ring.empty());
    for (const auto& palette : palette_ring) {
        check_page(*palette, *palette);
        for (const auto& page : palette->states)
            check_page(*palette, *page);
    }
}

// Where its own text lies, in the real font. A number may have five digits.
static Rect text_rect(const PaletteObject& control)
{
    const Rect& r = control.bounds;
    const int width = mtb_string_width(control.format.empty() ? control.label : readout_text(control.format, 20480));
    switch (control.kind) {
    case Kind::slider: case Kind::popup: case Kind::numeric_field:
        return make_rect(r.top, r.left - 4 - width, r.bottom, r.left - 4);
    case Kind::check_box: case Kind::radio_button: return make_rect(r.top, r.left, r.bottom, r.left + 13 + width);
    case Kind::text_readout: return make_rect(r.top, r.left, r.bottom, r.left + width);
    case Kind::push_button: return make_rect(r.top, r.left, r.bottom, r.left + width + 6);
    default: return {};
    }
}

static Rect all_of(const PaletteObject& control)
{
    Rect all = control.bounds;
    mtb_union_rect(all, text_rect(control), all);
    if (control.kind == Kind::slider)
        mtb_union_rect(all, control.hit_bounds, all);
    return all;
}

static bool contains(const Rect& outer, const Rect& inner)
{
    Rect shared;
    return mtb_intersect_rect(outer, inner, shared) && shared == inner;
}

TEST_F(PaletteDefinitions, CutNoTextAndLetNoControlsOverlap)
{
    for_each_control([](const PageContent& page, const PaletteObject& control) {
        EXPECT_TRUE(contains(make_rect(0, 0, page.height, page.width), all_of(control)));
        EXPECT_TRUE(contains(control.visible_bounds, all_of(control)));
        EXPECT_LE(text_rect(control).right, control.bounds.right);
        for (const auto& other : page.objects) {
            const bool may_share = other.get() == &control || (control.stack && control.stack == other->stack) ||
                                   control.kind == Kind::color_picker || other->kind == Kind::color_picker;
            EXPECT_TRUE(may_share || !rects_intersect(all_of(control), all_of(*other))) << other->label << other->binding;
        }
        if (control.kind == Kind::menu_strip) {
            EXPECT_LE(strip_title_rect(control, int(control.menu_ids.size()) - 1).right, control.bounds.right);
        }
        if (control.kind == Kind::popup && control.menu_source != MenuSource::filled) {
            for (const MenuItem& item : control.menu->items)
                EXPECT_LE(mtb_string_width(item.text), rect_width(control.bounds) - 8) << item.text;
        }
    });
}
