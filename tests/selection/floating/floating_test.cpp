#include "palettes/drawers/drawer.h"
#include "palettes/kit/palette.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/windows/windows.h"
#include "selection/floating/dropping.h"
#include "selection/floating/object_picking.h"
#include "selection/floating/selection_paths.h"
#include "selection/tools/rectangle_selection.h"
#include "shapes/paths/shape.h"
#include "shapes/points/point_marks.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include "picture/feature_hooks.h"
#include "selection/selected_picture.h"

namespace canvora {

struct Floating : SelectedPicture {
    // An opaque floater of 20 x 20 pixels, copied from the image.
    static Picture& add_floater(int x, int y)
    {
        const auto n = [](int value) { return std::to_string(value); };
        EXPECT_TRUE(play("deselect\nfloat_selection top " + n(y) + " left " + n(x) + " bottom " + n(y + 20) + " right " +
                         n(x + 20) + " rectangular option"));
        return *image_of(current_picture->current_cruiser);
    }
    static int object_count() { return list_count(current_picture->objects); }
};

TEST_F(Floating, ASelectionIsDraggedCopiedAndDropped)
{
    Picture& document = new_colored_document();
    finish_oval_selection({20, 20, 80, 100}, CombineMode::replace);
    const auto selected = contents();
    select_tool(oval_selection_tool);
    drag({{60, 50}, {70, 60}, {140, 110}});
    const Cruiser& floater = *document.current_cruiser;
    EXPECT_EQ(floater.name, "Floater 1");
    EXPECT_EQ(pixel(60, 50), 0xFFFFFFu);
    EXPECT_EQ(pixel(140, 110), color_at(60, 50));
    EXPECT_EQ(pixel(102, 82), color_at(102, 82)) << "outside the oval";

    select_tool(floater_adjuster_tool);
    expect_one_step([] { drag({{140, 110}, {140, 40}}, host::alt); });
    EXPECT_EQ(object_count(), 2);
    EXPECT_EQ(pixel(140, 40), color_at(60, 50));
    expect_one_step([] { run("Drop"); });
    EXPECT_EQ(object_count(), 1);
    EXPECT_EQ(stored(document, 140, 40), 0xFF000000 | color_at(60, 50));
    EXPECT_FALSE(query_selection(&document));
    expect_same_replay();

    for (int i = 0; i < 4; ++i)
        run("Undo");
    EXPECT_TRUE(contents() == selected);
    EXPECT_TRUE(frisket_draw_mode_value(current_picture) == MaskMode::inside) << "the selection is back";
}

TEST_F(Floating, AnOptionDragFloatsOneCopy)
{
    new_colored_document();
    finish_rectangle_selection({20, 20, 60, 60}, CombineMode::replace);
    select_tool(floater_adjuster_tool);
    expect_one_step([] { drag({{30, 30}, {130, 30}}, host::alt); });
    EXPECT_EQ(object_count(), 1);
    EXPECT_EQ(pixel(30, 30), color_at(30, 30));
    EXPECT_EQ(pixel(130, 30), color_at(30, 30));
    expect_same_replay();
}

TEST_F(Floating, AScriptsRectangleIsSlidIntoThePicture)
{
    Picture& document = new_colored_document();
    document.paper_color = -1;
    EXPECT_TRUE(play("float_selection top 9 left 9 bottom 9 right 20"));
    EXPECT_EQ(object_count(), 0);
    expect_one_step([] { EXPECT_TRUE(play("float_selection top 140 left -5 bottom 170 right 30 rectangular")); });
    const Picture& floater = *image_of(document.current_cruiser);
    EXPECT_EQ(floater.bounds, (Rect{120, 0, 150, 30}));
    EXPECT_EQ(stored(floater, 29, 29), color_at(29, 149));
    EXPECT_EQ(stored(document, 29, 149), 0xFFFFFFFF);

    EXPECT_TRUE(play("float_move top -10 left 190 bottom 0 right 0"));
    expect_one_step([] { EXPECT_TRUE(play("drop_floating_selection")); });
    EXPECT_EQ(stored(document, 199, 0), 0xFF000000 | color_at(9, 130));
    expect_one_step([] { EXPECT_TRUE(play("floating_duplicate_selection")); });
    expect_one_step([] { EXPECT_TRUE(play("delete_floating_selection")); });
    EXPECT_EQ(object_count(), 1);
}

TEST_F(Floating, AFeatheredOutlineGoesWithItsFloater)
{
    Picture& document = new_colored_document();
    finish_rectangle_selection({2, 50, 60, 100}, CombineMode::replace);
    document.selection.feather = 5 * fixed_one;
    set_feather(document.selection.friskets, 5 * fixed_one);
    run("Float");
    const Picture& floater = *image_of(document.current_cruiser);
    EXPECT_EQ(floater.bounds, (Rect{0, 34, 76, 116}));
    EXPECT_EQ(floater.selection.feather, 5 * fixed_one);
    EXPECT_EQ(floater.selection.feather_margin, 5 * fixed_one);
    EXPECT_EQ(floater.selection.friskets.front().bounds.min, (FixedPoint{16 * fixed_one, 2 * fixed_one}));
}

TEST_F(Floating, DroppingWithMaskReplacesTheSelection)
{
    Picture& document = new_colored_document(300, 150);
    add_floater(10, 10);
    add_floater(50, 10).flags |= object_hidden;
    EXPECT_TRUE(play("float_move_delta x 5 y 0\ndeselect"));
    finish_rectangle_selection({100, 250, 140, 290}, CombineMode::replace);
    drop_with_mask = true;
    expect_one_step([&] { drop_all_objects(document); });
    EXPECT_EQ(object_count(), 0);
    EXPECT_EQ(stored(document, 15, 15), color_at(15, 15));
    EXPECT_EQ(stored(document, 60, 15), 0xFF000000 | color_at(60, 15));
    EXPECT_EQ(top_byte(document, 260, 120), 255);
    EXPECT_TRUE(document.selection.pixel_selection && query_selection(&document));
}

TEST_F(Floating, AnInvertedMaskCountsAsItShows)
{
    const std::vector<uint32_t> clear(10, 0xFF000000);
    for (const bool clears_mask : {false, true}) {
        SCOPED_TRACE(clears_mask);
        Picture& document = new_colored_document(300, 150);
        Picture& floater = add_floater(10, 10);
        for (int y = 0; y < 20; ++y)
            write_tiled_row(floater.image, y, 0, clear);        // the left half
        floater.look.floater_mask_on = floater.look.floater_mask_inverted = true;
        EXPECT_TRUE(!clears_mask || play("select_mask mask_type 1 index 1\nclear_the_mask"));
        drop_with_mask = true;
        drop_all_objects(document);
        EXPECT_EQ(top_byte(document, 15, 15), 0);
        EXPECT_EQ(top_byte(document, 25, 15), clears_mask ? 0 : 255);
    }
}

TEST_F(Floating, ShapesAreSelectedWithTheirPointsAndDropped)
{
    Picture& document = new_colored_document();
    select_tool(rectangle_shape_tool);
    drag({{20, 20}, {80, 60}});
    const Shape* shape = shape_of(document.current_cruiser);
    ASSERT_TRUE(shape);
    add_floater(100, 100);
    select_tool(point_selection_tool);
    deselect_all_floaters(document);
    run("Select All Floaters");
    EXPECT_EQ(find_selected_objects().count, 1) << "the tools for points take only shapes";
    EXPECT_TRUE(std::ranges::all_of(shape->points, [](const ControlPoint& point) { return point.flags & point_selected; }));

    const uint32_t edge = pixel(50, 20);
    EXPECT_NE(edge, color_at(50, 20));
    run("Drop");
    EXPECT_EQ(list_count(document.objects), 1);
    EXPECT_EQ(stored(document, 50, 20) & 0xFFFFFF, edge);
    run("Undo");
    EXPECT_EQ(list_count(document.objects), 2);
    EXPECT_EQ(stored(document, 50, 20) & 0xFFFFFF, color_at(50, 20));
}

TEST_F(Floating, ClicksAndBandsPickObjects)
{
    Picture& document = new_colored_document();
    Picture &a = add_floater(10, 10), &b = add_floater(60, 10);
    select_tool(floater_adjuster_tool);
    click({15, 15});
    drag({{65, 15}, {70, 20}});
    EXPECT_EQ(b.bounds.left, 60) << "five pixels are no drag";
    drag({{65, 15}, {71, 15}});
    EXPECT_EQ(a.bounds.left, 10);
    EXPECT_EQ(b.bounds.left, 66);
    click({70, 15}, host::shift);
    EXPECT_EQ(document.current_cruiser, nullptr);
    drag({{100, 100}, {20, 20}});
    EXPECT_TRUE(a.selected && b.selected);
    drag({{15, 15}, {15, 55}});
    drag({{5, 100}, {12, 60}}, host::shift);
    EXPECT_TRUE(!a.selected && b.selected);

    // A held arrow key is one step, also in the replay.
    key(key_right, char_right);
    mtb_post_event(auto_key, char_right);
    handle_events();
    EXPECT_EQ(b.bounds, (Rect{50, 68, 70, 88}));
    run("Undo");
    EXPECT_EQ(b.bounds.left, 66);
    click({150, 120});
    EXPECT_FALSE(query_selection(&document));
    expect_same_replay();
}

TEST_F(Floating, OnlyWhatShowsIsHit)
{
    Picture& document = new_colored_document();
    Picture &below = add_floater(10, 10), &above = add_floater(10, 10);
    const auto hit = [&] { return hit_test_floaters(document, {15, 15}); };
    EXPECT_EQ(hit(), &above);
    fill_all_tiles(above, 0xFF000000);
    EXPECT_EQ(hit(), &below);
    above.look.floater_mask_on = false;
    EXPECT_EQ(hit(), &above);
    above.look.opacity = 0;
    below.flags |= object_locked;
    EXPECT_EQ(hit(), nullptr);
    below.selected = true;
    group_selected_floaters();
    EXPECT_EQ(hit(), document.current_cruiser) << "the closed group, which is not locked";
}

TEST_F(Floating, ADragIntoAnotherDocumentCopies)
{
    Picture& other = new_document(200, 150);
    other.file.spec.name = "Other";
    Picture& document = new_colored_document();
    mtb_move_window(other.window, document.window->origin.h + 400, document.window->origin.v, false);
    Picture& floater = add_floater(10, 10);
    select_tool(floater_adjuster_tool);
    drag({{15, 15}, {100, 100}, {450, 50}});
    EXPECT_EQ(floater.bounds, (Rect{10, 10, 30, 30}));
    EXPECT_EQ(document.history.undo.size(), 1u);
    const std::string script = take_recorded();
    activate_document(other);
    EXPECT_EQ(pixel(12, 12), color_at(12, 12));
    EXPECT_TRUE(other.changed && query_selection(&other).floating);

    const auto by_hand = contents();
    run("Undo");
    new_colored_document();
    EXPECT_TRUE(play(script)) << script;
    EXPECT_TRUE(contents(other) == by_hand) << script;
    EXPECT_FALSE(play("floating_duplicate_selection into \"Other\" skip 1"));
    EXPECT_EQ(take_messages().size(), 2u);
    EXPECT_EQ(object_count(), 1);
}

TEST_F(Floating, ACopiedShapeTakesOverTheSelectedPoints)
{
    Picture& document = new_colored_document();
    select_tool(rectangle_shape_tool);
    drag({{20, 20}, {80, 60}});
    const Shape& first = *shape_of(document.current_cruiser);
    select_tool(floater_adjuster_tool);
    drag({{40, 35}, {140, 100}}, host::alt);
    ASSERT_EQ(object_count(), 2);
    EXPECT_FALSE(has_point_marks(first));
    EXPECT_TRUE(all_points_selected(*shape_of(document.current_cruiser)));
}

TEST_F(Floating, TheLibraryTakesAFloaterOrItsCopy)
{
    Picture& document = new_colored_document();
    add_floater(10, 10);
    static int stored_count = 0;
    material_hooks.floater_library_is_open = [] { return true; };
    material_hooks.has_floater = [](std::string_view) { return false; };
    material_hooks.store_floater = [](Cruiser&, std::string_view) { return ++stored_count > 0; };
    run("Show Floaters Palette");
    const PaletteObject& drawer = *find_library_drawer("Floater")->toggle;
    const Point palette = drawer.palette->window->origin, window = document.window->origin;
    const At on_drawer = {double(palette.h + drawer.bounds.left - window.h), double(palette.v + drawer.bounds.top - window.v)};
    select_tool(floater_adjuster_tool);
    const auto before = contents();
    answer_dialog(1);
    drag({{15, 15}, {100, 100}, on_drawer}, host::alt);
    EXPECT_TRUE(contents() == before);
    EXPECT_EQ(document.history.undo.size(), 1u);
    answer_dialog(1);
    expect_one_step([&] { drag({{15, 15}, {100, 100}, on_drawer}); });
    EXPECT_EQ(stored_count, 2);
    EXPECT_EQ(object_count(), 0);
    expect_same_replay();
}

TEST_F(Floating, ADragSurvivesAnUndoAndAClosedDocument)
{
    Picture& document = new_colored_document();
    Picture& floater = add_floater(10, 10);
    EXPECT_TRUE(play("float_move_delta x 7 y 0"));
    const ToolActions& tool = tool_actions[floater_adjuster_tool];
    const auto act = [&](auto action, Point point, uint32_t when = 0) {
        Event event;
        event.where = picture_to_window_point(document.view, point);
        event.when = when;
        PortScope port(document.window);
        action(event);
    };
    act(tool.press, {15, 20}, 1000);
    act(tool.drag, {65, 20});
    EXPECT_EQ(floater.bounds.top, 60);
    run("Undo");
    act(tool.release, {95, 20});
    EXPECT_EQ(floater.bounds, (Rect{10, 10, 30, 30}));

    act(tool.press, {15, 20}, 2000);
    act(tool.drag, {65, 20});
    document.changed = false;
    EXPECT_TRUE(close_document());
    new_colored_document();
    select_tool(floater_adjuster_tool);
    click({15, 20});
}

TEST_F(Floating, PathsNameObjectsByTheirPlaces)
{
    Picture& document = new_colored_document();
    Picture &a = add_floater(0, 0), &b = add_floater(30, 0), &c = add_floater(60, 0);
    b.selected = true;
    group_selected_floaters();
    Group& group = *group_of(document.current_cruiser);
    EXPECT_EQ(item_selection_path(), "(1#)~~");
    EXPECT_FALSE(play("drop_floating_selection masked"));
    EXPECT_EQ(take_messages().front(), "The script drops a floater that isn't an image.");

    group.open = true;
    take_recorded();
    EXPECT_TRUE(play("item_selection_path size 12\n string_data (0, 1*(1\n string_data #))~~"));
    EXPECT_EQ(take_recorded(), "item_selection_path size 12\n  string_data  (0,1*(1#))~~\n");
    EXPECT_TRUE(a.selected && !group.selected && !b.selected && c.selected);
    EXPECT_EQ(document.current_cruiser, &c);
    EXPECT_EQ(full_selection_path(), "(0,1*(1))~");
    EXPECT_EQ(make_selection_path(b), "(1*(0))~");
    EXPECT_EQ(find_object_by_path("(1*(0))~"), &b);
    EXPECT_EQ(find_object_by_path(make_selection_path(document)), &document);

    for (const char* path : {"", "(2)~", "(0", "(0)", "(0(0))~", "(1*(99999999999))~", "(0#)~"}) {
        EXPECT_FALSE(apply_full_selection_path(path)) << path;
        EXPECT_EQ(take_messages().size(), 1u);
        EXPECT_EQ(item_selection_path(), "(0,1*(1#))~~");
    }
    EXPECT_EQ(find_object_by_path("(0,1)~"), nullptr);
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_TRUE(apply_full_selection_path("~~"));
    EXPECT_EQ(full_selection_path(), "~~");
    EXPECT_FALSE(query_selection(&document));
}

}  // namespace canvora
