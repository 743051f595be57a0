#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "shapes/paths/shape_changes.h"
#include "shell/documents/documents.h"
#include "shell/events/window_object.h"
#include "shell/tools/tools.h"
#include "support/document_view.h"
#include "support/whole_program.h"

#include <random>

using namespace canvora;

namespace {

const std::string lines[] = {
    "set_shape_attr recordlist 1 0 1 0 0 1 0 0 0 1 0 0 0\n"
    "stroke 1\nstroke_width 9\njoin 1\nfill_opacity 0.5\nend_shape_attributes",
    "set_shape_attr recordlist 1 0 0 0 0 0 0 1 0 0 0 0 0\nstroke 1\nfill 0\nend_shape_attributes",
    "color red 200 green 20 blue 0\nshape_fill_color",
    "color red 0 green 20 blue 200\nshape_stroke_color",
    "align h_just 1 v_just 3",
    "align h_just 3 v_just 2",
    "blend perspective 2 count 2 ramp_kind 2 color_space 2 arc_length 1 align_starts 1",
    "blend perspective 1 count 1 ramp_kind 1 color_space 1 arc_length 0 align_starts 0",
    "resize_image scale 1.02",
};
const std::string lines_for_objects[] = {"scale_selection xfactor 80 yfactor 110", "rotate 30"};
constexpr const char* commands[] = {
    "Undo", "Undo", "Undo", "Redo", "Select All Floaters", "Select All Floaters", "Deselect All Floaters", "Group Floaters",
    "Ungroup Floaters", "Duplicate Shape", "Convert To Floater", "Convert To Selection", "Make Compound", "Flip Horizontal",
    "Move Floater To Back", "Invert Select"};

struct ShapeSessions : WholeProgram {
    // Keeps the event loop from sleeping between the steps of a drag.
    WindowObject busy;
    ShapeSessions()
    {
        busy.wants_idle = true;
        busy.idle = [](WindowObject*, Event&) { return 0; };
        list_insert_after(*window_ring.prev, busy);
    }
    ~ShapeSessions() override { list_unlink(busy); }

    // All objects with their places, and the points and attributes of shapes.
    static std::string objects(Picture& document = *current_picture)
    {
        std::string text;
        const auto add = [&](std::initializer_list<int64_t> numbers) {
            for (const int64_t number : numbers)
                text += std::to_string(number) + ' ';
        };
        for_each_cruiser_and_group_in(document, [&](Cruiser& object) {
            if (const Group* group = group_of(&object); group && list_is_empty(group->objects))
                return;
            add({int(object.kind), object.bounds.top, object.bounds.left, object.bounds.bottom, object.bounds.right});
            if (Shape* shape = shape_of(&object)) {
                add({shape->flags & ~drawn_as_pixels, shape->fill_color, shape->stroke_color, shape->stroke_width,
                     shape->fill_opacity});
                uint32_t sum = 0;
                for_each_shape_point(*shape, [&](FixedPoint& point) { sum = (sum * 31 + point.x) * 31 + point.y; });
                add({sum});
            }
            text += '\n';
        });
        return text;
    }

    static void take_random_step(std::mt19937& random)
    {
        const auto any = [&](const auto& choices) { return choices[random() % std::size(choices)]; };
        const auto place = [&] { return At{20.0 + double(random() % 100), 20.0 + double(random() % 100)}; };
        const auto kind = random() % 16;
        const Cruiser* current = query_selection(current_picture).floating ? current_picture->current_cruiser : nullptr;
        if (kind < 2) {
            select_tool(kind ? oval_shape_tool : rectangle_shape_tool);
            drag({place(), place(), place()}, random() % 2 ? host::shift : 0);
        } else if (kind < 3) {
            select_tool(text_tool);
            click(place());
            key(0, U'ö');
        } else if (kind < 4 && current_tool == text_tool) {
            key(0, any(U"8i \b"));
        } else if (kind < 6) {
            select_tool(floater_adjuster_tool);
            drag({place(), place()}, random() % 2 ? host::shift : 0);
        } else if (kind < 8 && current && group_is_all_shapes(*current)) {
            select_tool(floater_adjuster_tool);
            const Rect frame = current->bounds;
            const At handle = {random() % 2 ? frame.left : (frame.left + frame.right) / 2.0, double(frame.top)};
            if (handle.x > 10 && handle.x < 130 && handle.y > 10 && handle.y < 130)
                drag({handle, place(), {handle.x + 9, handle.y - 6}}, random() % 2 ? host::control : 0);
        } else if (kind < 10) {
            EXPECT_TRUE(play(any(lines)));
        } else if (kind < 11 && current && is_enabled("Scale")) {
            EXPECT_TRUE(play(any(lines_for_objects)));
        } else if (const char* command = any(commands); is_enabled(command)) {
            run(command);
        }
    }

    // The screen shows what a full redraw would, and a single undo step is taken back and redone exactly.
    static void check_random_step(std::mt19937& random)
    {
        const std::string before = objects();
        const bool had_redo = !current_picture->history.redo.empty();
        const uint32_t serial = undo_step_serial;
        take_random_step(random);
        const std::vector<uint32_t> shown = shown_in_window();
        invalidate_window(current_picture->window);
        ASSERT_TRUE(shown == shown_in_window()) << take_recorded();
        const std::string after = objects();
        if (after == before || current_picture->undo_off || had_redo || !current_picture->history.redo.empty() ||
            undo_step_serial != serial + 1 || random() % 2 == 0)
            return;
        run("Undo");
        ASSERT_EQ(objects(), before) << take_recorded();
        run("Redo");
        ASSERT_EQ(objects(), after) << take_recorded();
    }
};

}  // namespace

TEST_F(ShapeSessions, RandomStepsAreUndoneSavedAndReplayed)
{
    for (unsigned seed = 0; seed < 32; ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        const auto begin = [&] {
            new_document(300, 300);
            set_view(int(seed % 3) - 1, seed % 2, {70, 70});
            select_tool(brush_tool);
            ASSERT_TRUE(play("color red 0 green 0 blue 0"));
            take_recorded_tokens();
        };
        begin();
        current_picture->undo_off = seed % 8 == 3;
        for (int step = 0; step < 40; ++step)
            ASSERT_NO_FATAL_FAILURE(check_random_step(random)) << step;
        const std::string wanted = objects();
        const std::vector<uint8_t> tokens = take_recorded_tokens();
        const FileSpec file = path_to_spec(user_data_folder() + "Shapes.RIF");
        ASSERT_TRUE(save_document_to(*current_picture, file));
        const Owned<Picture> read = open_document_by_type(file);
        ASSERT_TRUE(read);
        EXPECT_EQ(objects(*read), wanted);
        if (!current_picture->undo_off) {
            begin();
            ASSERT_TRUE(play_tokens(tokens));
            EXPECT_EQ(objects(), wanted) << take_recorded();
        }
        while (current_picture) {
            current_picture->changed = false;
            close_document();
        }
    }
}
