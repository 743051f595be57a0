#include "materials/color_sets/color_set.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "selection/fills/region_fills.h"
#include "support/whole_program.h"

using namespace canvora;
using Annotations = WholeProgram;

TEST_F(Annotations, NameTheWetPaintThatOneSees)
{
    current_color_set->entries = {{0xFFFFFF, "White"}, {0xFF0000, "Red"}};
    Picture& document = new_document(40, 40);
    ASSERT_TRUE(new_tiled_buffer(document.wet.plane, 40, 40));
    write_tiled_row(document.wet.plane, 20, 0, std::vector<uint32_t>(40, 0xFFFF0000));
    document.wet.active_rect = {20, 0, 21, 40};
    document.wet.holds_paint = true;
    ASSERT_TRUE(play("annotation source x 10 y 20 dest x 30 y 30"));
    EXPECT_EQ(document.annotations.at(0).label.substr(0, 3), "Red");
}

TEST_F(Annotations, NameTheNearestColorAndFollowAFill)
{
    current_color_set->entries = {{0xFFFFFF, "White"}, {0x000010, std::string(40, 'n')}};
    Picture& document = new_document(200, 200);
    ASSERT_TRUE(play("color red 0 green 0 blue 0\nannotation source x 10 y 20 dest x 60 y 20"));
    EXPECT_EQ(document.annotations.at(0).label, "White");
    ASSERT_TRUE(fill_color_region({&document}, {150, 150}, make_rect(100, 100, 200, 200)));
    EXPECT_EQ(document.annotations.at(0).label, "White") << "not filled";
    ASSERT_TRUE(fill_color_region({&document}, {5, 5}, whole_picture(document)));
    EXPECT_EQ(document.annotations.at(0).label, std::string(30, 'n') + '*');

    run("Undo");
    EXPECT_EQ(document.annotations.at(0).label, "White");
    run("Redo");
    EXPECT_EQ(document.annotations.at(0).label, std::string(30, 'n') + '*');

    Picture& floater = *new_image_floater(document, 50, 100, 40, 40);
    take_recorded();
    const std::string line = "annotation source x 70 y 120 dest x 0 y 0\n";
    ASSERT_TRUE(play(line));
    EXPECT_EQ(floater.annotations.at(0).source, (Point{20, 20}));
    EXPECT_EQ(take_recorded(), line);

    run("Drop");
    ASSERT_EQ(document.annotations.size(), 2u);
    EXPECT_EQ(document.annotations.at(1).source, (Point{120, 70}));
    run("Undo");
    EXPECT_EQ(document.annotations.size(), 1u);
    EXPECT_EQ(image_of(document.current_cruiser)->annotations.size(), 1u);
    run("Redo");
    EXPECT_EQ(document.annotations.size(), 2u);

    run("Undo");
    new_image_floater(document, 40, 70, 10, 10);
    run("Select All Floaters");
    run("Group Floaters");
    run("Collapse Floater Group");
    const Picture& collapsed = *image_of(document.current_cruiser);
    ASSERT_EQ(collapsed.annotations.size(), 1u);
    EXPECT_EQ(collapsed.annotations.at(0).source, (Point{50, 30})) << "from its new corner";
}

// The Undo of a fill changes a label, but not which objects were selected since.
TEST_F(Annotations, LeaveTheSelectedObjectsToTheUser)
{
    Picture& document = new_document(100, 100);
    ASSERT_TRUE(play("annotation source x 90 y 10 dest x 60 y 20\ncolor red 0 green 0 blue 0\n"
                     "create_floater x 0 y 0 width 20 height 20\ncreate_floater x 50 y 50 width 20 height 20"));
    const std::string label = document.annotations.at(0).label;
    ASSERT_TRUE(fill_color_region({&document}, {5, 90}, whole_picture(document)));
    ASSERT_NE(document.annotations.at(0).label, label);
    ASSERT_TRUE(play("floating_select \"/0\""));
    const Cruiser* const chosen = document.current_cruiser;
    for (const char* command : {"Undo", "Redo"}) {
        run(command);
        EXPECT_TRUE(document.current_cruiser == chosen && chosen->selected);
    }
}
