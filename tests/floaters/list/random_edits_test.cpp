#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "floaters/list/object_tree.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "selection/floating/object_picking.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include "floaters/floated_picture.h"
#include "support/document_view.h"

#include <random>

using namespace canvora;

namespace {

struct RandomEdits : FloatedPicture {
    // Two floaters and two shapes; one of each lies in a group.
    static void begin()
    {
        new_colored_document(160, 140);
        invalidate_window(current_picture->window);
        select_tool(brush_tool);
        ASSERT_TRUE(play("rectangle_selection top 10 left 10 bottom 60 right 70"));
        run("Float");
        ASSERT_TRUE(play("make_shape type 102 top 40 left 50 bottom 90 right 100 flags 0"));
        run("Select All Floaters");
        run("Group Floaters");
        run("Deselect All Floaters");
        ASSERT_TRUE(play("rectangle_selection top 70 left 80 bottom 130 right 150"));
        run("Float");
        ASSERT_TRUE(play("make_shape type 101 top 80 left 20 bottom 120 right 60 flags 0"));
        select_tool(floater_adjuster_tool);
    }

    // With the places, sizes and nesting of all objects.
    static std::string outline_of_objects()
    {
        std::string text;
        for_each_cruiser_and_group_in(*current_picture, [&](Cruiser& object) {
            const Rect& r = object.bounds;
            text += std::to_string(int(object.kind)) + (has_pending_transform(object) ? "t" : "") +
                    (containing_group_of(*current_picture, &object) == current_picture ? ":" : " in:");
            for (const int edge : {r.top, r.left, r.bottom, r.right})
                text += group_of(&object) ? "" : ' ' + std::to_string(edge);
            text += '\n';
        });
        return text + std::to_string(std::hash<std::string_view>()(as_text(pixels())));
    }
    static std::string_view as_text(const std::vector<uint32_t>& all)
    {
        return {reinterpret_cast<const char*>(all.data()), all.size() * 4};
    }

    // No frame or handle stays behind, and none is missing.
    static void expect_complete_redraw(const std::string& log)
    {
        const std::vector<uint32_t> shown = shown_in_window();
        invalidate_window(current_picture->window);
        EXPECT_TRUE(shown == shown_in_window()) << log;
    }

    static std::string edit(std::mt19937& random)
    {
        static constexpr const char* commands[] = {
            "Group Floaters", "Ungroup Floaters", "Select All Floaters", "Deselect All Floaters", "Move Floater To Back",
            "Move Floater Forwards One Layer", "Flip Horizontal", "Flip Vertical", "Free Transform", "Free Transform",
            "Commit Transform",
            "Trim Floater", "Collapse Floater Group", "Delete Floater", "Drop Floaters", "Undo", "Undo", "Redo"};
        static constexpr const char* scripts[] = {
            "rotate 20", "resize_image scale 1.1", "crop cut_top 2 cut_left 3 cut_bottom 0 cut_right 1",
            "distort top 0 left 0 bottom 50 right 50\nquad1 p0X 9 p0Y 0 p1X 40 p1Y 3 p2X 55 p2Y 50 p3X 0 p3Y 45\n"
            "quad2 p01X 0 p01Y 0 p12X 0 p12Y 0 p23X 0 p23Y 0 p30X 0 p30Y 0",
            "set_transform 1 1 0 0 1.25 0.5\nsettransform2 0 1 0.8 -0.4\nsettransform3 0 1 30 20"};
        Picture& document = *current_picture;
        const std::vector<ObjectRow> rows = object_rows(document);
        const auto kind = random() % 10, choice = random();
        const bool extend = random() % 3 == 0;
        if (kind < 4 && !rows.empty()) {
            Cruiser& object = *rows[choice % rows.size()].object;
            if (const Group* group = group_of(&object); group && kind < 2)
                set_list_attributes(document, object, {.open = !group->open});
            pick_floater(document, object, true, extend);
            return "pick";
        }
        if (kind < 8) {
            const char* command = commands[choice % std::size(commands)];
            if (is_enabled(command))
                run(command);
            return command;
        }
        if (kind == 8) {
            const char* script = scripts[choice % std::size(scripts)];
            std::ignore = play(script);     // it may be refused
            return script;
        }
        const At from = {20 + 10.0 * double(choice % 11), 20 + 10.0 * double(choice / 11 % 10)};
        drag({from, {from.x + 9, from.y + 7}});
        return "drag";
    }
};

TEST_F(RandomEdits, AreUndoneSavedAndReplayed)
{
    general_prefs.ask_before_committing = false;
    const FileSpec file = path_to_spec(user_data_folder() + "Edited.RIF");
    for (unsigned seed = 0; seed < 3; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        begin();
        std::string log;
        for (int step = 0; step < 25; ++step) {
            const std::string before = outline_of_objects();
            const size_t steps = current_picture->history.undo.size();
            const std::string done = edit(random);
            log += done + "; ";
            take_messages();
            expect_complete_redraw(log);
            const size_t now = current_picture->history.undo.size(), added = now - steps;
            if (done == "Undo" || done == "Redo" || now >= size_t(undo_levels))
                continue;
            const std::string after = outline_of_objects();
            for (size_t i = 0; i < added; ++i)
                run("Undo");
            expect_complete_redraw(log + "undone");
            EXPECT_EQ(outline_of_objects(), before) << log;
            for (size_t i = 0; i < added; ++i)
                run("Redo");
            EXPECT_EQ(outline_of_objects(), after) << log;
        }
        const std::string wanted = outline_of_objects();
        const std::vector<uint8_t> tokens = take_recorded_tokens();
        ASSERT_TRUE(save_document_to(*current_picture, file));
        ASSERT_TRUE(close_document());
        ASSERT_EQ(open_document_file(file), Opening::opened);
        EXPECT_EQ(outline_of_objects(), wanted) << log;
        ASSERT_TRUE(close_document());
        new_colored_document(160, 140);
        select_tool(brush_tool);
        EXPECT_TRUE(play_tokens(tokens)) << log;
        EXPECT_EQ(outline_of_objects(), wanted) << log << take_recorded();
        current_picture->changed = false;
        close_document();
    }
}

}  // namespace
