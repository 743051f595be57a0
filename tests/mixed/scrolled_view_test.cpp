/*
 * Scrolls pictures at several zooms and angles and checks that nothing on the screen is out of
 * date afterwards. Each case prepares something that is drawn over or beside the picture; then the
 * view is set and scrolled twice, with stale_part_of_screen() comparing after each scroll.
 */
#include "picture/view/scrolling.h"

#include "mixed/screen_check.h"
#include "selection/selected_picture.h"
#include "shell/documents/zoom.h"

#include <cmath>

using namespace canvora;

namespace {

using ScrolledView = SelectedPicture;

// Sets the view's fields directly, so refresh_view_transform() has to follow. One quarter is
// acos(0), or pi / 2: cosine 0 and sine 1 make the matrix 0, 1, -1, 0, in units of fixed_one.
void turn_view(double quarters)
{
    PictureView& view = current_picture->view;
    const auto fixed = [](double value) { return Fixed(std::lround(value * fixed_one)); };
    const double angle = quarters * std::acos(0);
    view.angle = fixed(angle);
    view.rotated = view.angle != 0;
    view.rotation = {fixed(std::cos(angle)), fixed(std::sin(angle)), fixed(-std::sin(angle)), fixed(std::cos(angle))};
    refresh_view_transform(*current_picture);
}

}  // namespace

// Handles, labels, guides and the caret also lie beside the picture.
TEST_F(ScrolledView, LeavesNothingBehindAndShowsWhatIsThere)
{
    const struct { const char* what; std::function<void()> prepare; } cases[] = {
        {"a path", [] {
             EXPECT_TRUE(play("place_path \"Star\" x -30 y -30"));
             select_tool(path_adjuster_tool);
         }},
        {"a label and guides", [] {
             EXPECT_TRUE(play("annotation source x 10 y 10 dest x -60 y -40"));
             run("Toggle Annotations");
             current_picture->guides = {true, false, {{150 * fixed_one}, {-20 * fixed_one}}, {{70 * fixed_one, 0xFF0000}}};
         }},
        {"a selected shape", [] {
             EXPECT_TRUE(play("make_shape type 102 top 30 left 20 bottom 160 right 230 flags 0"));
             select_tool(floater_adjuster_tool);
         }},
        {"a selection", [] { run("Select All"); }},
        {"text", [] {
             select_tool(text_tool);
             click({190, 20});
             key(30, 'A');
         }},
    };
    for (const auto& c : cases) {
        new_colored_document(201, 151);
        c.prepare();
        for (const auto& [zoom, quarters] : {std::pair{0, 0.0}, {-2, 1.0}, {1, 0.4}, {3, 3.0}}) {
            set_document_zoom(zoom);
            turn_view(quarters);
            handle_events();
            // The second scroll goes on from the first, so together they ask for 7 - 30 = -23 and
            // -5 + 3 = -2.
            for (const auto& [dh, dv] : {std::pair{7, -5}, {-30, 3}}) {
                scroll_picture_by(*current_picture, dh, dv);
                EXPECT_EQ(stale_part_of_screen(), "") << c.what << ", zoom " << zoom << ", turned by " << quarters;
            }
        }
        run("Toggle Annotations");
    }
}
