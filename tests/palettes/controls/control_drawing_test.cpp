/*
 * Draws palette controls into the pixel map of a palette window and compares the pixels that come
 * out. One test draws the pages of the program's palettes whole and then again in strips; others
 * put single controls on an emptied Controls palette over plain gray, so that the expected colors
 * can be worked out by hand. For those the order is empty_palette, add, draw_control, and then at
 * to read a pixel. The button test needs no palette and builds straight into a picture.
 */
#include "palettes/controls/control_drawing.h"

#include "palettes/appearance.h"
#include "palettes/controls/button_pieces.h"
#include "palettes/windows/palette_window.h"

#include "support/whole_program.h"

using namespace canvora;

namespace {

struct ControlDrawing : WholeProgram {
    static std::vector<uint32_t> pixels_of(const PaletteRecord& palette)
    {
        const PixMap& map = palette.window->content;
        std::vector<uint32_t> all;
        for (int y = 0; y < rect_height(map.bounds); ++y) {
            for (int x = 0; x < rect_width(map.bounds); ++x)
                all.push_back(at(palette, x, y));
        }
        return all;
    }
    // row_bytes counts bytes, so the row is found before the cast to 32-bit pixels. The mask drops
    // the top byte, which lets results be compared with plain six-digit colors.
    static uint32_t at(const PaletteRecord& palette, int x, int y)
    {
        const PixMap& map = palette.window->content;
        return reinterpret_cast<const uint32_t*>(map.pixels + y * map.row_bytes)[x] & 0xFFFFFF;
    }

    // The Controls palette without its page, on a plain gray.
    static PaletteRecord& empty_palette()
    {
        // This gray is the 0xC0C0C0 that the tests below expect wherever nothing is drawn.
        // Clearing the objects destroys the page's controls, so no pointer to one of them may be
        // kept across this call.
        appearance.palette = {true, 0, 0, 1, 1, {0xC0C0C0}};
        PaletteRecord& palette = *find_palette(controls_palette);
        palette.current_state->objects.clear();
        return palette;
    }
    static PaletteObject& add(PaletteRecord& palette, ControlKind kind, const Rect& bounds)
    {
        ControlDefinition definition;
        definition.kind = kind;
        definition.bounds = bounds;
        // The whole port is visible, so a control isn't clipped here and its outline or shadow may
        // reach beyond its bounds.
        definition.visible_bounds = palette.window->port_rect;
        return add_palette_object(palette, nullptr, std::make_unique<PaletteObject>(definition));
    }
};

}  // namespace

// Fails when the texture moves with the rectangle, smooth text is drawn twice, or a control draws
// outside its visible bounds.
TEST_F(ControlDrawing, EveryPageLooksTheSameWhenDrawnInPieces)
{
    for (PaletteRecord* palette : all_palettes()) {
        set_palette_visible(*palette, true);
        // The maximum with 1 gives a palette without states one round too, drawn as it stands.
        for (size_t page = 0; page < std::max<size_t>(palette->states.size(), 1); ++page) {
            if (!palette->states.empty()) {         // directly, since color pages depend on the layout
                palette->current_state = palette->states[page].get();
                palette->current_state_number = palette->current_state->state_number;
                // The window takes the page's size before port_rect is read below; otherwise the
                // strips would cover the area of the page before.
                mtb_size_window(palette->window, palette->current_state->width, palette->current_state->height, true);
            }
            const Rect all = palette->window->port_rect;
            draw_control(*palette, all);
            const std::vector<uint32_t> whole = pixels_of(*palette);
            // The strips go over the finished page, which isn't cleared first. Whatever blends
            // with the pixels below it would get darker or lighter with a second pass and show up
            // as a difference.
            for (int y = 0; y < all.bottom; ++y)
                draw_control(*palette, make_rect(y, 0, y + 1, all.right));
            for (int x = 0; x < all.right; ++x)
                draw_control(*palette, make_rect(0, x, all.bottom, x + 1));
            const std::vector<uint32_t> pieces = pixels_of(*palette);
            // With equal pictures the mismatch is at the end, so first equals the size. Otherwise
            // it is an index by rows: on a page 300 wide, 1000 means x 100, y 3. That holds while
            // the content map is as wide as port_rect.
            const int first = int(std::ranges::mismatch(whole, pieces).in1 - whole.begin());
            EXPECT_EQ(first, int(whole.size())) << palette->name << ", page " << palette->current_state_number << " at x "
                                                << first % all.right << ", y " << first / all.right;
        }
    }
}

TEST_F(ControlDrawing, DrawsTheKindsThatOnlyCustomPalettesHave)
{
    PaletteRecord& palette = empty_palette();
    PaletteObject& fill = add(palette, ControlKind::color_fill, {10, 10, 20, 30});
    // Columns 10 to 14 take second_color and 15 to 29 take color. The sunken outline stands
    // outside the bounds with a gap of one pixel: rows 8 and 21 are outline, row 9 is still
    // background.
    fill.color = 0x0000FF, fill.second_color = 0xFF0000, fill.split = 15, fill.flags = control_marked | control_sunken_outline;
    // A shade value of 0 makes the background black and 255 leaves it as it is.
    add(palette, ControlKind::shade_picture, {10, 40, 11, 42}).shade.reset(new GrayPic{{0, 0, 1, 2}, {0, 255}});
    add(palette, ControlKind::plain_picture_button, {10, 50, 11, 51})
        .pictures[main_picture].reset(new Pic{{0, 0, 1, 1}, {0x123456}});
    PaletteObject& choice = add(palette, ControlKind::choice_control, {4, 60, 48, 80});
    // Positions count from 0, so 2 is the last of three and its knob ends at the bottom of the
    // control, 48. The shadow is checked at y 50, below the bounds, where the gray 0xC0 is halved
    // to 0x60.
    choice.positions = 3, choice.chosen = 2;
    draw_control(palette, palette.window->port_rect);

    EXPECT_EQ(choice_knob_rect(choice, 2), Rect(34, 60, 48, 80));
    const struct { const char* what; int x, y; uint32_t color; } cases[] = {
        {"left of the split", 14, 12, 0xFF0000}, {"from the split on", 15, 12, 0x0000FF},
        {"outline, top", 15, 8, 0x555555}, {"outline, bottom", 15, 21, 0xE0E0E0}, {"inside the outline", 15, 9, 0xC0C0C0},
        {"full shade", 40, 10, 0}, {"no shade", 41, 10, 0xC0C0C0},
        {"picture", 50, 10, 0x123456},
        {"knob", 63, 37, 0xE6E6E6}, {"where the knob is not", 63, 7, 0xC0C0C0}, {"the knob's shadow", 70, 50, 0x606060},
    };
    for (const auto& c : cases)
        EXPECT_EQ(at(palette, c.x, c.y), c.color) << c.what;
}

TEST_F(ControlDrawing, ShadowsOfDrawersFadeFromHalfToNothing)
{
    PaletteRecord& palette = empty_palette();
    // The shadow is 19 rows high. Row 0 halves 0xC0 to 0x60, row 9 is midway at three quarters,
    // 0x90, and row 18 is one step from the background. Row 19 lies outside and must be untouched.
    add(palette, ControlKind::top_shadow, {0, 0, 19, 50});
    draw_control(palette, palette.window->port_rect);
    EXPECT_EQ(at(palette, 5, 0), 0x606060u);
    EXPECT_NEAR(at(palette, 5, 9) & 255, 0x90, 1);
    EXPECT_EQ(at(palette, 5, 18), 0xBFBFBFu);
    EXPECT_EQ(at(palette, 5, 19), 0xC0C0C0u);
}

TEST_F(ControlDrawing, AButtonIsMadeOfItsEndsAndAMiddleColumn)
{
    const std::unique_ptr<Pic> face = new_pic(20, 60);      // as high as the pieces
    build_standard_button(*face);
    EXPECT_GT(face->pixels[0] >> 24, 240u);         // round corners
    EXPECT_EQ(face->pixels[59], face->pixels[0]);
    // Pixels are indexed by row times width plus column, so 30 is the middle of the top row and 60
    // + 30 the middle of the row below. Their top byte is 0, unlike that of the corners.
    EXPECT_EQ(face->pixels[30], 0x2B2B2Bu);
    EXPECT_EQ(face->pixels[60 + 30], 0x8A8A8Au);

    // Ten rows don't match the height of the pieces. The call must report that and leave the
    // picture at zero instead of writing past its end.
    const std::unique_ptr<Pic> too_low = new_pic(10, 60);
    build_standard_button(*too_low);
    EXPECT_EQ(take_messages(), Texts{"mismatch in build standard button"});
    EXPECT_EQ(too_low->pixels[30], 0u);
}
