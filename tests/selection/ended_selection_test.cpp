#include "picture/document/picture.h"
#include "platform/host/host.h"
#include "selection/selected_picture.h"
#include "selection/state/selection_changes.h"
#include "shell/tools/tools.h"

using namespace canvora;
using EndedSelection = SelectedPicture;

static ShownSelection shown_selection()
{
    ShownSelection shown = current_picture->selection;
    if (!shown.object_target)
        shown.target_rect = {};         // a place for notes of commands then
    return shown;
}

// Undo shows what was selected before, on the same side and as the same target, by hand and in a replay.
TEST_F(EndedSelection, ComesBackWithTheStepThatEndedIt)
{
    const struct { const char* what; void (*run)(); int steps = 1; } cases[] = {
        {"wand", [] { select_tool(magic_wand_tool); click({10, 10}); }},
        {"cut", [] { run("Cut"); }},
        {"delete", [] { key(key_backspace, char_backspace); }},
        {"paste", [] { run("Copy"); run("Paste Normal"); }},
        {"new mask", [] { run("New Mask"); }},
        {"new floater", [] { run("New Floater"); }},
        {"float", [] { run("Float"); }},
        {"auto mask", [] { answer_dialog(1); run("Auto Mask"); }},
        {"shape", [] { select_tool(rectangle_shape_tool); drag({{10, 10}, {60, 60}}); }},
        {"text", [] { select_tool(text_tool); click({10, 100}); key(0, 'l'); }},
        {"crop", [] { select_tool(crop_tool); drag({{20, 20}, {180, 130}}); click({100, 90}); }},
        {"pen", [] { select_tool(pen_tool); click({10, 100}); }},
        {"flip", [] { run("Flip Horizontal"); }, 2},
        {"resize", [] { ASSERT_TRUE(play("resize_image scale 0.5")); }},
    };
    const char* const selections[] = {
        "rectangle_selection top 50 left 60 bottom 100 right 150 style 0\n",
        "rectangle_selection top 50 left 60 bottom 100 right 150 style 0\nrectangle_selection top 60 left 70 bottom 120 right 190 style 1\n",
        "rectangle_selection top 50 left 60 bottom 100 right 150 style 0\ninvert_selection\n",
    };
    for (const auto& c : cases) {
        for (const char* const selection : selections) {
            SCOPED_TRACE(c.what);
            SCOPED_TRACE(selection);
            select_tool(rectangle_selection_tool);
            new_colored_document();
            ASSERT_TRUE(play(selection));
            set_and_record_frisket_draw_mode(MaskMode::outside);
            const std::vector<uint32_t> before = contents();
            const ShownSelection shown = shown_selection();
            c.run();
            const ShownSelection ended = shown_selection();
            EXPECT_FALSE(ended.marquee_shown && ended == shown);
            for (int i = 0; i < c.steps; ++i)
                run("Undo");
            EXPECT_TRUE(contents() == before && shown_selection() == shown);
            for (int i = 0; i < c.steps; ++i)
                run("Redo");
            EXPECT_EQ(current_picture->selection.marquee_shown, ended.marquee_shown);
            for (int i = 0; i < c.steps; ++i)
                run("Undo");
            const std::string script = take_recorded();
            new_colored_document();
            ASSERT_TRUE(play(script)) << script;
            EXPECT_TRUE(contents() == before && shown_selection() == shown) << script;
        }
    }
}
