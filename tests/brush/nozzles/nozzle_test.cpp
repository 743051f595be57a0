/*
 * Follows image nozzles from a group of floaters or a described picture, through a saved file, to
 * dabs on the canvas or in a mask. The link between these steps is the note of the picture, which
 * tells the grid of elements: it is written when the nozzle is made and parsed when the file is
 * loaded. Most expected values are single pixels or bounds that follow from the element sizes. The
 * last two tests scale a loaded nozzle and a floater group.
 */
#include "brush/nozzles/nozzle.h"

#include "brush/nozzles/nozzle_making.h"
#include "fileio/documents/open_document.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "selection/masks/mask_list.h"

#include "brush/brush_in_hand.h"
#include "picture/feature_hooks.h"

using namespace canvora;

namespace {

struct Nozzles : BrushInHand {
    // Floaters of 10 x 10, 12 x 10 and 14 x 10 in the colors 1, 2 and 3; the first column of each is clear.
    static Group& new_group()
    {
        Picture& document = new_document(100, 100);
        for (int i = 0; i < 3; ++i)
            fill(*new_image_floater(document, 20 * i + 10, 40, 10 + 2 * i, 10), [&](int x, int) {
                return x == 0 ? 0xFF000000 : i + 1u;
            });
        run("Select All Floaters");
        EXPECT_TRUE(group_selected_floaters());
        return *group_of(document.current_cruiser);
    }

    // Saves the current picture and loads it back as the nozzle, so its note must describe one
    // already. The rank expression then takes the elements in turn, which makes the dabs
    // predictable.
    static void spray_from_file()
    {
        FileSpec& file = current_picture->file.spec = path_to_spec(user_data_folder() + "Spray.rif");
        current_picture->file.on_disk = true;
        ASSERT_TRUE(file_hooks.save(*current_picture));
        ASSERT_TRUE(play("load_nozzle \"" + file_path(file) + '"'));
        BrushMethodSettings& method = use_brush(cover_soft_method, 20);
        method.stroke_type = nozzle_stroke;
        method.spacing = fixed_one;
        method.rank_expressions[0] = ExpressionSource::sequence;
    }
};

}  // namespace

TEST_F(Nozzles, AreDescribedInTheirNotes)
{
    const Owned<Picture> picture = new_picture(200, 120);
    // The picture has 200 x 120 = 24,000 pixels, just the area of twelve elements of 50 x 40; a
    // thirteenth is refused. The 1001 elements of one pixel would fit by area and are refused all
    // the same. With -3 by -2 the product is a harmless looking 6, so the signs need a check of
    // their own.
    const struct { const char* note; std::optional<NozzleGrid> grid; } cases[] = {
        {"IMAGE NOZZLE 12 ITEMS (HEIGHT 50, WIDTH 40)", NozzleGrid{1, {12, 1, 1}, 50, 40}},
        {"image nozzle 3 by 2 by 2 items ( height 50 , width 40 ) ", NozzleGrid{3, {3, 2, 2}, 50, 40}},
        {"image nozzle 13 items (height 50, width 40)", {}},
        {"image nozzle 1 items (height 0, width 40)", {}},
        {"image nozzle -3 by -2 items (height 50, width 40)", {}},
        {"image nozzle 1001 items (height 1, width 1)", {}},
        {"image nozzle 1 by 1 by 1 by 1 items (height 50, width 40)", {}},
        {"image nozzle 2 items (height 50, width 40) more", {}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(parse_nozzle_description(c.note, *picture), c.grid) << c.note;
        EXPECT_TRUE(!c.grid || parse_nozzle_description(nozzle_description(*c.grid), *picture) == c.grid);
    }
    // Seven elements get 2 x 4 = 8 cells, one of them left over; two fill theirs exactly.
    EXPECT_EQ(nozzle_layout_for(7), (NozzleLayout{2, 4}));
    EXPECT_EQ(nozzle_layout_for(2), (NozzleLayout{1, 2}));
}

TEST_F(Nozzles, GoFromAGroupThroughAFileOntoTheCanvas)
{
    new_group();
    run("Make Nozzle From Group");
    // The cells take the size of the largest floater, here the one 14 wide.
    EXPECT_EQ(current_picture->note, "IMAGE NOZZLE 3 ITEMS (HEIGHT 10, WIDTH 14)");
    spray_from_file();
    Picture& document = new_document(200, 60);
    document.selection.marquee_shown = true;        // as after reading a file
    const Pixels before = pixels();
    ASSERT_TRUE(play("add_to_mask checked\n" + line(80, 30, 125, 30)));
    // Dabs fall at 80, 100 and 120; the next would be at 140, past the end of the line. The
    // element at 100 is 14 wide and covers 93 to 106, but its first column is clear, so 93 stays
    // white and 94 has its color.
    EXPECT_EQ((Pixels{pixel(80, 30), pixel(100, 30), pixel(120, 30), pixel(93, 30), pixel(94, 30)}),
              (Pixels{2, 3, 1, 0xFFFFFF, 3}));
    // The whole pixel is compared, and its top byte has to be 0.
    EXPECT_EQ(get_picture_pixel(document, 100, 30), 3u) << "selected";
    EXPECT_TRUE(document.selection.pixel_selection && !query_selection(&document)) << "waits for Reselect";
    run("Undo");
    EXPECT_TRUE(pixels() == before);

    ASSERT_TRUE(play("use_brush_grid checked\n" + line(41, 19, 41, 19)));
    // With cells of 14 x 10, the point (41, 19) lies in the one from 28 to 42 across and 10 to 20
    // down. The element 12 wide is centered there from 29 to 41, and its clear first column moves
    // the left bound to 30.
    EXPECT_EQ(document.selection.selection_bounds, make_rect(10, 30, 20, 41));
}

TEST_F(Nozzles, AreNotMadeOfShapes)
{
    new_document(100, 100);
    ASSERT_TRUE(play("rectangle_selection top 10 left 10 bottom 30 right 30"));
    run("Convert Selection to Shape");
    run("Select All Floaters");
    ASSERT_TRUE(group_selected_floaters());
    run("Make Nozzle From Group");
    EXPECT_EQ(take_messages().size(), 1u);
}

TEST_F(Nozzles, WithoutASelectionAreOpaqueAndWithoutADescriptionRefused)
{
    Picture& picture = new_document(10, 10, 0x123456);
    describe_nozzle(picture, {.element_height = 10, .element_width = 10});
    spray_from_file();
    picture.note.clear();
    ASSERT_TRUE(file_hooks.save(picture));
    EXPECT_FALSE(play("load_nozzle \"" + file_path(picture.file.spec) + '"'));
    EXPECT_EQ(take_messages().at(0), "This picture holds no nozzle.");
    // The refused file has not replaced the nozzle loaded before it, as this dab shows.
    new_document(50, 50);
    ASSERT_TRUE(play(line(20, 20, 20, 20)));
    EXPECT_EQ(pixel(20, 20), 0x123456u);

    // A grid that the user told goes with the name.
    const std::string with_grid = "load_nozzle \"" + file_path(picture.file.spec) +
                                  "/image nozzle 2 items (height 10, width 5)\"\n";
    // Cleared, so that the record can be compared with the one command played next.
    take_recorded();
    ASSERT_TRUE(play(with_grid));
    EXPECT_EQ(nozzle.grid, (NozzleGrid{1, {2, 1, 1}, 10, 5}));
    EXPECT_EQ(take_recorded(), with_grid);
}

TEST_F(Nozzles, PaintTheirLuminanceIntoAStoredMask)
{
    describe_nozzle(new_document(10, 10, 0x00C800), {.element_height = 10, .element_width = 10});
    spray_from_file();
    current_brush.method.opacity_expression = ExpressionSource::none;
    Picture& document = new_document(600, 50);
    MaskPlane& plane = *new_mask_plane(document, document, "");
    load_object_settings();
    set_current_mask(document, find_mask_of_plane(document, plane));
    const auto level = [&](int x) { return sample_mask_plane(document, plane, x, 20); };
    const int before = level(480);
    ASSERT_TRUE(play(line(480, 20, 480, 20)));      // across the edge of two tiles
    // The element covers 475 to 484, so its neighbors keep their level. Green weighs about 0.59 in
    // luminance, and 0.59 * 200 is 118.
    EXPECT_EQ((std::array<int, 4>{level(474), level(475), level(484), level(485)}), (std::array{before, 118, 118, before}));
    EXPECT_EQ(get_picture_pixel(document, 480, 20), 0xFFFFFFFF);
    run("Undo");
    EXPECT_EQ(level(480), before);
}

// Black lies under the clear pixels, and the next element reaches up to the first.
TEST_F(Nozzles, ScaledElementsKeepTheirOwnColors)
{
    constexpr uint32_t red = 0xCC2211, green = 0x11AA44;
    // The height comes first here: the sheet is 40 wide and 20 high, with two elements side by
    // side.
    Owned<Picture> sheet = new_picture(20, 40);
    fill(*sheet, [](int x, int y) {
        const bool seen = x >= 20 || (x > 5 && x < 15 && y > 5);
        return !seen ? 0xFF000000 : x < 20 ? red : green;
    });
    use_nozzle(std::move(sheet), {.counts = {2, 1, 1}, .element_height = 20, .element_width = 20});
    for (const Fixed scale : {fixed_one / 3, fixed_one * 3 / 2, 4 * fixed_one}) {
        ASSERT_TRUE(scale_nozzle(scale));
        const int width = nozzle.grid.element_width;
        for (int y = 0; y < nozzle.picture->height; ++y) {
            for (int x = 0; x < nozzle.picture->width; ++x) {
                const uint32_t pixel = get_picture_pixel(*nozzle.picture, x, y), own = x < width ? red : green;
                const int seen = 255 - int(pixel >> 24);
                for (int shift = 0; shift < 24; shift += 8) {
                    const int difference = int(pixel >> shift & 255) - int(own >> shift & 255);
                    // The more a pixel is seen, the closer its color must be: an opaque one may be
                    // off by 2 in a channel, one with 127 of 255 by 4, and a clear one by any
                    // amount.
                    ASSERT_LE(std::abs(difference) * seen, 2 * 255) << width << " wide, at " << x << ", " << y;
                }
            }
        }
        EXPECT_EQ(get_picture_pixel(*nozzle.picture, width, 0), green) << "opaque up to its edge";
        // The column just left of the green element is wholly clear, so scaling has mixed nothing
        // across the border of the cells.
        EXPECT_EQ(get_picture_pixel(*nozzle.picture, width - 1, 0) >> 24, 255u);
    }
}

TEST_F(Nozzles, GroupsAreScaledAboutTheirCenter)
{
    Group& group = new_group();
    const Pixels before = pixels();
    for (const char* percent : {"0", "200"}) {
        // The percentage is captured by value because the dialog asks after this loop has ended.
        // The 0 is not accepted, so the dialog comes again and gets 200.
        answer_dialog([=](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 3, percent);
            return 1;
        });
    }
    ASSERT_EQ(scale_floater_group_dialog(group), 200);
    // The group spans 10 to 64 across and 40 to 50 down, so its center is (37, 45). Doubled to 108
    // x 20, it reaches from -17 to 91 and from 35 to 55.
    EXPECT_EQ(group.bounds, make_rect(35, -17, 55, 91));
    run("Undo");
    EXPECT_TRUE(pixels() == before);
    EXPECT_FALSE(scale_floater_group(group, 3'000'000));
    EXPECT_EQ(take_messages().size(), 1u);
    ASSERT_TRUE(scale_floater_group(group, 1));
    // One percent of this height is less than a pixel, but a group keeps at least one.
    EXPECT_EQ(rect_height(group.bounds), 1);
}
