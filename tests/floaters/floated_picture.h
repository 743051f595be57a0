#pragma once
#include "selection/selected_picture.h"
#include "shell/preferences/preferences.h"

#include <map>

namespace canvora {

// A colored picture of 300 x 260 from which the rectangle (20, 30) to (170, 160) can be floated.
// The floater spans four tiles.
struct FloatedPicture : SelectedPicture {
    FloatedPicture()
    {
        general_prefs.floater_margin = 0;
        new_colored_document(300, 260);
    }

    static Picture& floater() { return *image_of(current_picture->current_cruiser); }
    static void float_part()
    {
        ASSERT_TRUE(play("rectangle_selection top 30 left 20 bottom 160 right 170"));
        run("Float");
        ASSERT_TRUE(current_picture->current_cruiser);
    }
    static uint32_t floated_color(int x, int y) { return color_at(x + 20, y + 30); }

    // Gives the floater a note, a lock, an annotation and a stored mask with one selected pixel, all at (10, 5).
    static void decorate()
    {
        run("New Mask");
        const uint8_t selected[] = {0};
        write_plane_row(floater().masks.planes.front().plane, 5, 10, selected);
        current_picture->masks.current = &current_picture->masks.list.front();
        floater().note = "kept";
        floater().flags |= object_locked;
        floater().annotations = {{{5, 10}, {5, 10}, "here"}};
    }
    static void expect_decoration_at(int x, int y)
    {
        EXPECT_EQ(floater().note, "kept");
        EXPECT_TRUE(floater().flags & object_locked);
        EXPECT_EQ(floater().annotations.at(0).source, (Point{int16_t(y), int16_t(x)}));
        ASSERT_EQ(floater().masks.planes.size(), 1u);
        EXPECT_LT(byte_of(floater().masks.planes.front(), x, y), 8);
        EXPECT_EQ(byte_of(floater().masks.planes.front(), 60, 60), 255);
    }

    static void type_into_dialog(const std::map<int, std::string>& fields)
    {
        answer_dialog([fields](Dialog* dialog) {
            for (const auto& [item, text] : fields)
                mtb_set_dialog_item_text(dialog, item, text);
            return 1;
        });
    }

    // The script fails with one message of its own, and changes and records nothing.
    static void expect_refusal(const std::string& script)
    {
        SCOPED_TRACE(script);
        const std::vector<uint32_t> before = contents();
        const size_t steps = current_picture->history.undo.size();
        take_recorded();
        EXPECT_FALSE(play(script));
        EXPECT_EQ(take_messages().size(), 2u);      // the second is the fixture's "not played"
        EXPECT_EQ(take_recorded(), "");
        EXPECT_TRUE(contents() == before);
        EXPECT_EQ(current_picture->history.undo.size(), steps);
    }

    static void expect_replay()
    {
        const std::string script = take_recorded();
        const std::vector<uint32_t> by_hand = contents();
        new_colored_document(300, 260);
        EXPECT_TRUE(play(script)) << script;
        EXPECT_TRUE(contents() == by_hand) << script;
    }
};

}  // namespace canvora
