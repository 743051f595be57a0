#include "floaters/canvas/resize.h"
#include "floaters/geometry/distortion.h"
#include "floaters/geometry/flip.h"
#include "floaters/geometry/rotate.h"
#include "floaters/transforms/transformed_floater.h"
#include "foundation/dialogs/messages.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_ring.h"
#include "platform/host/host.h"

#include "floaters/floated_picture.h"

using namespace canvora;

namespace {

using FloaterChanges = FloatedPicture;

const struct { const char* what; bool (*change)(); } changes[] = {
    {"flip", flip_image_vertically},
    {"rotate", [] { return rotate_selection(30); }},
    {"distort", [] { return apply_distort({{{50, 20}, {110, 20}, {260, 250}, {0, 150}}}, true); }},
    {"free transform", start_free_transform},
    {"resize", [] { return resize_document(1.5, 72); }},
};

TEST_F(FloaterChanges, ACancelChangesNothing)
{
    float_part();
    const std::vector<uint32_t> before = contents();
    const size_t steps = current_picture->history.undo.size();
    take_recorded();
    for (const auto& [what, change] : std::span(changes).first(3)) {        // the others can't be cancelled
        SCOPED_TRACE(what);
        Desktop::key(0, '.', host::control);
        EXPECT_FALSE(change());
        EXPECT_FALSE(user_abort);
        EXPECT_TRUE(contents() == before);
        EXPECT_EQ(current_picture->history.undo.size(), steps);
        EXPECT_EQ(take_recorded(), "");
        handle_events();
    }
}

TEST_F(FloaterChanges, APoolOfEightTilesGivesTheSamePixels)
{
    const auto results = [] {
        std::vector<std::vector<uint32_t>> all;
        float_part();
        for (const auto& [what, change] : changes) {
            EXPECT_TRUE(change()) << what;
            all.push_back(contents());
        }
        for (size_t i = all.size() - 1; i-- > 0;) {
            run("Undo");
            EXPECT_TRUE(contents() == all[i]) << changes[i + 1].what;
        }
        return all;
    };
    const auto with_room = results();
    new_colored_document(300, 260);
    open_swap_file();
    ASSERT_TRUE(swap_file_is_open());
    tile_pool_limit = 8;
    while (tiles_in_pool > tile_pool_limit)
        dispose_tile(*take_tile(false));
    EXPECT_TRUE(results() == with_room);
    EXPECT_LE(tiles_in_pool, 8);
}

}  // namespace
