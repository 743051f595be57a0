#include "picture/document/picture.h"

#include "shell/tools/tools.h"
#include "shell/tools/view_tools.h"
#include "support/document_view.h"

#include <numbers>

using namespace canvora;

using TurnedEdges = WholeProgram;

// White stripes are lost on white paper, so each part of an edge needs black ones.
TEST_F(TurnedEdges, ShowBlackStripesAllAlong)
{
    const Rect edges = make_rect(70, 60, 90, 140);       // two of its sides can't both be black in one color each
    for (const char* const what : {"rectangle_selection top 70 left 60 bottom 90 right 140 style 0",
                                   "make_shape type 102 top 70 left 60 bottom 90 right 140 flags 0"}) {
        for (const double eighths : {1, 3, 5, 7}) {
            SCOPED_TRACE(what + std::to_string(eighths));
            new_document(200, 160);
            ASSERT_TRUE(play(what));
            select_tool(floater_adjuster_tool);
            rotate_view(*current_picture, eighths * std::numbers::pi / 4);
            const std::vector<uint32_t> shown = shown_in_window();
            const Rect content = current_picture->view.content;
            const auto black_near = [&](int x, int y) {
                const Point at = picture_to_window_point(current_picture->view, {int16_t(y), int16_t(x)});
                for (int v = at.v - 3; v <= at.v + 3; ++v) {
                    for (int h = at.h - 3; h <= at.h + 3; ++h) {
                        if ((shown[size_t(v - content.top) * size_t(rect_width(content)) + size_t(h - content.left)] & 0xFFFFFF) == 0)
                            return true;
                    }
                }
                return false;
            };
            int without = 0;
            for (int x = edges.left; x <= edges.right; ++x)
                without += !black_near(x, edges.top) + !black_near(x, edges.bottom);
            for (int y = edges.top; y <= edges.bottom; ++y)
                without += !black_near(edges.left, y) + !black_near(edges.right, y);
            EXPECT_EQ(without, 0);
            current_picture->changed = false;
            run("Close");
        }
    }
}
