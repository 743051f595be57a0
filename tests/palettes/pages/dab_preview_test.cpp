/*
 * Checks the brush dab preview by filling its picture directly and reading pixels relative to its
 * middle, then checks that dragging in the document resizes the dab. The fixture's dab refers to
 * the current brush, so a changed field shows at the next read without the event loop.
 */
#include "brush/settings/brush_settings.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "shell/documents/zoom.h"

#include "support/whole_program.h"

using namespace canvora;

namespace {

constexpr uint32_t white = 0xFFFFFF, gray = 0x808080, black = 0;

struct DabPreview : WholeProgram {
    PaletteObject& area = *bound_controls("Brush Dab Preview").front();
    BrushDabSettings& dab = current_brush.dab = {.min_size = 6 * fixed_one, .max_size = 18 * fixed_one};

    // From the middle.
    uint32_t shown(int x, int y)
    {
        Pic& picture = *area.pictures[main_picture];
        picture_area_draw_proc(area)->fill(area, picture);
        return picture.pixels[size_t((picture.bounds.bottom / 2 + y) * picture.bounds.right +
                                     picture.bounds.right / 2 + x)] & white;
    }
};

}  // namespace

TEST_F(DabPreview, OutlinesBothSizesAsTheDocumentShowsThem)
{
    const auto expect_row = [&](std::initializer_list<std::pair<int, uint32_t>> colors) {
        for (const auto& [x, color] : colors)
            EXPECT_EQ(shown(x, 0), color) << x;
    };
    // Sizes act as radii: black up to 6, gray up to 18. Pixel 18 is cut in half by the edge, hence
    // (128 + 255) / 2, about 192.
    expect_row({{5, black}, {7, gray}, {17, gray}, {19, white}});
    EXPECT_NEAR(shown(18, 0) & 255, 192, 3);

    new_document(300, 300);
    set_document_zoom(-2);                          // a third
    // The radii shrink to 2 and 6.
    expect_row({{1, black}, {3, gray}, {5, gray}, {7, white}});

    dab.flags = dab_is_pixel;
    expect_row({{-1, white}, {0, black}, {1, white}});
}

TEST_F(DabPreview, TheOutlineOfASqueezedDabLiesAsTheRealOne)
{
    dab.min_size = dab.max_size;
    dab.tip_profile = 6;
    // The short radius becomes 18 / 4 = 4.5. Both probes lie 14.1 from the middle, one along the
    // long axis, one across it.
    dab.squeeze = fixed_one / 4;
    dab.angle = 51472;                              // 45 degrees
    for (const char* mode : {"outline", "real dab"}) {
        SCOPED_TRACE(mode);
        EXPECT_EQ(shown(10, -10), black);
        EXPECT_EQ(shown(10, 10), white);
        Event click;
        // The click switches to the other way of drawing for the next pass.
        EXPECT_TRUE(picture_area_click_proc(area)(area, click));
    }
}

TEST_F(DabPreview, DraggingACircleSetsTheSize)
{
    new_document(300, 300);
    const std::vector<uint32_t> before = pixels();
    take_recorded();
    click({100, 100}, host::control | host::alt);
    EXPECT_EQ(take_recorded(), "");

    dab.min_size = dab.max_size;
    drag({{100, 100}, {110, 100}, {130, 140}}, host::control | host::alt);
    // The size is the distance from the press: 30 across and 40 down give 50. The slider records
    // its natural logarithm, 3.912.
    EXPECT_NEAR(double(current_brush.dab.max_size) / fixed_one, 50, 0.05);
    EXPECT_TRUE(take_recorded().starts_with("size_slider    3.912"));
    EXPECT_EQ(pixels(), before);
}
