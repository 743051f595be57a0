/*
 * Draws a document with one floater lying on it and compares single window pixels with colors
 * worked out beforehand. The fixture builds flat pictures, so the color at a point tells which
 * layers and adjustments took part in drawing it. The first test walks through a list of features
 * whose switches are mostly globals and stay on from case to case, so the order of the list
 * matters. The second test swaps in a painted picture and checks that reduced views show averages
 * when full tiles are asked for.
 */
#include "picture/document_window.h"
#include "picture/compositing/sampling.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/color_luts.h"

using namespace canvora;

namespace {

// What lies in, under and over the canvas besides its objects. Every picture has one color.
struct CanvasLooks : DocumentWindow {
    static constexpr uint32_t canvas = 0x804020, floater = 0x102030, other = 0x00C0E0;
    Owned<Picture> source;
    Picture* object = nullptr;

    // A flat color makes the probes independent of rounding: whichever neighbor a zoomed or turned
    // view picks, it has the same value unless an edge is near.
    static Owned<Picture> plain_picture(int rows, int columns, uint32_t color)
    {
        Owned<Picture> picture = new_picture(rows, columns);
        fill_all_tiles(*picture, color);
        return picture;
    }
    void SetUp() override
    {
        DocumentWindow::SetUp();
        document = plain_picture(height, width, canvas);
        current_picture = document.get();
        source = plain_picture(height, width, other);
        Owned<Picture> covering = plain_picture(60, 60, floater);
        // The floater covers rows and columns 0 to 59, so the probe at 40, 40 hits it and the one
        // at 70, 70 hits bare canvas.
        covering->bounds = make_rect(0, 0, 60, 60);
        // The plain pointer has to be taken before the move, which hands the picture over to the
        // document.
        object = covering.get();
        append_object(*document, std::move(covering));
    }
    void TearDown() override
    {
        // These switches and hooks are globals and would leak into the next test. The pointers to
        // pictures are cleared before source and the document go.
        reset_color_lookup_tables();
        tracing_paper_on = false;
        movie_hooks = {};
        plugin_hooks = {};
        clone_source_picture = nullptr;
        brush_look_preview = nullptr;
        source.reset();
        DocumentWindow::TearDown();
    }

    // Only red is inverted, so the canvas 0x804020 turns into 0x7F4020 (255 - 0x80 = 0x7F) and the
    // floater 0x102030 into 0xEF2030. The flag has to change with the table, since red is no
    // longer the identity.
    static void adjust_colors()
    {
        for (int i = 0; i < 256; ++i)
            red_lut[size_t(i)] = uint8_t(255 - i);
        luts_identity = false;
    }
    void show_mask(bool overlay)
    {
        MaskPlane& mask = document->masks.planes.emplace_back();
        // A column of the buffer holds four mask bytes, as the rows written below have width
        // bytes. Adding 3 rounds up, so a width of 10 gets 3 columns instead of 2.
        ASSERT_TRUE(new_tiled_buffer(mask.plane, (width + 3) / 4, height));
        // As an overlay, the value 0 lets the mask color show in full and the canvas reads
        // 0x00FF00. Alone, 0x33 appears as the gray 0x333333.
        const std::vector<uint8_t> row(width, overlay ? 0 : 0x33);
        for (int y = 0; y < height; ++y)
            write_plane_row(mask.plane, y, 0, row);
        mask.shown = true;
        mask.opacity = 0xFFFF;
        mask.color = 0xFF00FF00;
        document->look.show_mask = true;
        document->masks.overlay = overlay;
        document->masks.image_hidden = !overlay;
    }
    // Halves three channels in one shift. The mask drops the bit that each channel would push into
    // its lower neighbor: 0x804020 becomes 0x402010. With half of 0x00C0E0, which is 0x006070,
    // that adds up to the 0x408080 expected from the clone source.
    static uint32_t half_of(uint32_t color) { return color >> 1 & 0x7F7F7F; }
    static void cover_with_lines(const Rect& rect, int step, uint32_t* pixels, int row_width)
    {
        // The rectangle is in unreduced units while the buffer has one entry per step, so both
        // sides are divided. Everything turns black, which makes the result the same at each
        // probe.
        for (int y = 0; y < rect_height(rect) / step; ++y)
            std::fill_n(pixels + y * row_width, rect_width(rect) / step, 0);
    }
};

TEST_F(CanvasLooks, ShowWhatFeaturesSwitchOn)
{
    // The cases run from top to bottom and inherit what earlier ones set, so moving or removing
    // one changes those after it. A set_up undoes what would hide its own effect.
    const struct {
        const char* what;
        std::function<void()> set_up;
        uint32_t seen_canvas, seen_floater;
    } cases[] = {
        {"nothing", [] {}, canvas, floater},
        {"a color adjustment of the canvas", [] { adjust_colors(); }, 0x7F4020, floater},
        {"the same of the current floater", [&] { document->current_cruiser = object; }, canvas, 0xEF2030},
        {"... but not where a brush is designed", [&] { brush_look_preview = document.get(); }, canvas, floater},
        {"a grid", [&] {
             brush_look_preview = nullptr;
             reset_color_lookup_tables();
             canvas_grid_shown = true;
             ruler_hooks.draw_grid = cover_with_lines;
         }, 0, 0},
        {"a clone source that shines through", [&] {
             // The grid has to go first, because its black would cover the blend of canvas and
             // source.
             canvas_grid_shown = false;
             tracing_paper_on = true;
             clone_source_picture = source.get();
         }, 0x408080, floater},
        {"... with its objects", [&] {
             // In the source this object covers 60 to 89 and so lies under the canvas probe at 70,
             // 70. The expected sum is 0x402010 + 0x081018 = 0x483028.
             Owned<Picture> above = plain_picture(30, 30, floater);
             above->bounds = make_rect(60, 60, 90, 90);
             append_object(*source, std::move(above));
         }, half_of(canvas) + half_of(floater), floater},
        {"... but not a transformed one", [&] {
             clone_source_in_place = false;
             // The new picture replaces the one clone_source_picture pointed to, so the pointer is
             // set again. It also drops the object added in the case before.
             source = plain_picture(height, width, other);
             clone_source_picture = source.get();
         }, canvas, floater},
        {"other frames", [] {
             // The clone source is still not in place and left the canvas plain a case earlier, so
             // the blend seen now comes from this hook.
             movie_hooks.frames_to_trace = [](const Picture&, const Picture* frames[4]) {
                 frames[0] = frames[1] = clone_source_picture;
                 return 1;
             };
         }, 0x408080, floater},
        {"an output preview", [&] {
             tracing_paper_on = false;
             document->output_preview = true;
             plugin_hooks.output_preview_chosen = [] { return true; };
             plugin_hooks.preview_output = [](uint32_t* pixels, int columns, int rows, int row_width) {
                 // Rows are row_width entries apart, which may be more than columns. Flipping the
                 // low byte turns 0x804020 into 0x8040DF.
                 for (int y = 0; y < rows; ++y)
                     for (int x = 0; x < columns; ++x)
                         pixels[y * row_width + x] ^= 0xFF;
             };
         }, canvas ^ 0xFF, floater ^ 0xFF},
        {"masks over the canvas", [&] {
             plugin_hooks = {};
             show_mask(true);
         }, 0x00FF00, floater},
        {"one mask alone", [&] {
             // The overlay's plane is removed first, so that the new one is the only mask.
             document->masks.planes.clear();
             show_mask(false);
         }, 0x333333, 0x333333},
    };
    for (const auto& c : cases) {
        // Runs once per case and not once per view, as some cases append objects or planes.
        c.set_up();
        for (const double degrees : {0.0, 20.0}) {
            for (const int zoom_index : {-3, 0, 2}) {
                SCOPED_TRACE(testing::Message() << c.what << ", " << degrees << " degrees, zoom " << zoom_index);
                // The point 60, 60 lies between both probes.
                show(zoom_index, degrees, {60, 60});
                const Pixels shown = clean_redraw();
                const auto at = [&](int16_t y, int16_t x) {
                    const Point point = picture_to_window_point(document->view, {y, x});
                    return shown[size_t(point.v * window_width + point.h)];
                };
                EXPECT_EQ(at(70, 70), c.seen_canvas);
                EXPECT_EQ(at(40, 40), c.seen_floater);
            }
        }
    }
}

TEST_F(CanvasLooks, ReducedViewsCanShowTheAverageOfEachBlock)
{
    document = painted_picture(height, width);
    for (const int zoom_index : {-1, -2, -4, -8}) {
        show(zoom_index, 0, {height / 2, width / 2});
        // The switch is on only while the window is drawn. It is off again before the checks, so
        // none of them can leave it on.
        full_tiles_in_reduced_views = true;
        const Pixels shown = clean_redraw();
        full_tiles_in_reduced_views = false;
        const int n = get_zoom_factor(document->view);
        // Works out the rounded average of the block that starts at x, y and compares it with the
        // one window pixel standing for it. Red alone is compared.
        const auto expect_average = [&](int x, int y) {
            const Point at = picture_to_window_point(document->view, {int16_t(y), int16_t(x)});
            if (!mtb_point_in_rect(at, document->view.visible_picture))
                return;
            // Blocks at the right and bottom edge are cut to the picture. With n = 4 and two
            // columns left, 2 * 4 = 8 pixels count.
            const int columns = std::min(n, width - x), rows = std::min(n, height - y), count = columns * rows;
            // Starting at half the count makes the division round to the nearest: 16 pixels with
            // the sum 40 give (8 + 40) / 16 = 3.
            int red = count / 2;
            for (int i = 0; i < count; ++i)
                red += get_picture_pixel(*document, x + i % columns, y + i / columns) >> 16 & 255;
            ASSERT_EQ(int(shown[size_t(at.v * window_width + at.h)] >> 16), red / count) << "1/" << n << ", " << x << ", " << y;
        };
        for (int i = 0; i < height; i += n) {
            expect_average(i, i);
            // The rounding finds where the last block starts: a width of 10 with n = 4 gives 9 / 4
            // * 4 = 8.
            expect_average((width - 1) / n * n, i);         // what lies beyond the picture in its tiles doesn't count
            expect_average(i, (height - 1) / n * n);
        }
    }
}

}  // namespace
