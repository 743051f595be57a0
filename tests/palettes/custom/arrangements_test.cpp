/*
 * Saves, restores, replaces and removes palette layouts through the menu commands, and compares
 * the windows shown and the resources stored in the preferences file. The dialogs are answered by
 * a queue: answers must be given in the order of the dialogs, before the command that opens them
 * is run. A last test opens further palettes and checks that their windows find free room.
 */
#include "palettes/custom/arrangements.h"

#include "foundation/basics/rects.h"
#include "foundation/files/program_files.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/kit/palette_format.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "shell/commands/menu_commands.h"

#include "palettes/palette_hand.h"

using namespace canvora;

namespace {

struct Arrangements : PaletteHand {
    static constexpr int16_t layouts_menu = 201, own_items = 3;

    // A refused name brings the dialog back with the name still in it, so a second answer checks
    // the text and cancels with 2. Without that answer the dialog's second showing would have
    // none.
    static void save_as(std::string name, bool refused = false)
    {
        answer_dialog([name](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 3, name);
            return 1;
        });
        if (refused) {
            answer_dialog([name](Dialog* dialog) {
                EXPECT_EQ(mtb_get_dialog_item_text(dialog, 3), name) << "to go on from";
                return 2;
            });
        }
        run("Save Palette Layout");
    }
    // Menu items count from 1 and the third of the menu's own items is Default. So 0 picks Default
    // and 1 the first saved layout, which is also where saved_names starts.
    static void restore(int n) { do_menu_command({layouts_menu, int16_t(own_items + n)}, 0); }
    static Texts saved_names()
    {
        Texts names;
        for (const MenuItem& item : std::span(mtb_get_menu_handle(layouts_menu)->items).subspan(own_items))
            names.push_back(item.text);
        return names;
    }
    // A layout takes one resource, and a second one while there are custom palettes; the counts in
    // the tests below follow from that.
    static int stored_halves()
    {
        const ResFileScope scope(prefs_res_file);
        return mtb_count_resources(arrangement_type);
    }
    // The title is joined with the frame, so a window that is moved or resized also makes a
    // difference. Sorting takes the front-to-back order out of the comparison.
    static Texts shown_windows()
    {
        Texts shown;
        for (const Window* window : window_list()) {
            const Rect frame = window_frame(window);
            if (window->visible)
                shown.push_back(window->title +
                                testing::PrintToString(std::vector{frame.top, frame.left, frame.bottom, frame.right}));
        }
        std::ranges::sort(shown);
        return shown;
    }
    static PaletteRecord& new_palette(Point place) { return *build_custom_palette(place, *make_command_button("Undo", "Undo")); }
};

TEST_F(Arrangements, BringBackAllThatWasShown)
{
    PaletteRecord &first = new_palette({200, 300}), &hidden = new_palette({300, 300}), &last = new_palette({400, 300});
    toggle_palette(&hidden);
    tap(tab(paper_page));
    toggle_palette_collapsed(*find_palette(brushes_palette));
    run("Toggle Objects Palette");
    run("Show Spacing Palette");
    run("Toggle Color Set Palette");
    save_as("Mine");
    // This palette is part of the layout but is gone before the expected windows are listed.
    // Restoring must therefore cope with its absence and not bring it back.
    dispose_custom_palette(first);
    const Texts saved = shown_windows();

    restore(0);                         // Default
    toggle_palette(&hidden);
    mtb_move_window(last.window, 700, 700, false);
    run("Show Size Palette");
    run("Toggle Color Set Palette");
    // The torn off page has to return to its palette: after restore(1) its tab must be enabled
    // again.
    tear_off_palette_state(art_materials(), paper_page, make_rect(300, 500, 0, 0));
    restore(1);
    EXPECT_EQ(shown_windows(), saved);
    EXPECT_FALSE(tab(paper_page).disabled);
    // Two toggles must end at the same windows, so the palette hidden by hand may not turn up with
    // the others.
    run("Toggle Palettes");
    run("Toggle Palettes");
    EXPECT_EQ(shown_windows(), saved);
}

TEST_F(Arrangements, AreReplacedAndRemovedInBothHalves)
{
    PaletteRecord& palette = new_palette({200, 300});
    save_as("One");
    save_as("Two");
    save_as("One", true);               // the question is answered with Cancel
    // Both layouts were saved with a custom palette, two resources each; the cancelled save
    // changes nothing. Saved again without the palette, One shrinks to a single resource, which
    // makes 3 below.
    EXPECT_EQ(stored_halves(), 4);
    dispose_custom_palette(palette);
    answer_alert(1);
    save_as("One");
    EXPECT_EQ(stored_halves(), 3);
    save_as("Default", true);
    // Two questions about replacing One and the refusal of Default.
    EXPECT_EQ(take_messages().size(), 3u);

    const Texts before = saved_names();
    ASSERT_EQ(before.size(), 2u);
    answer_dialog([&](Dialog* dialog) {
        // The row is looked up because the order of the names isn't taken for granted. It is set
        // without a click, so the button is enabled by hand.
        set_dialog_item_value(dialog, 4, before[0] == "Two" ? 1 : 2);
        enable_dialog_item(dialog, 1, true);
        return 1;
    });
    run("Remove Palette Layout");
    EXPECT_EQ(saved_names(), Texts{"One"});
    EXPECT_EQ(stored_halves(), 1);

    // Fifteen more beside One make 16. The next save must stop with the message before its dialog
    // opens, as no answer is waiting for one.
    for (int i = 1; i < 16; ++i)
        save_as(std::to_string(i));
    run("Save Palette Layout");
    EXPECT_EQ(take_messages(), Texts{"There can be no more than 16 palette layouts. Remove one first."});
}

TEST_F(Arrangements, ThatAreDamagedLeaveThePalettesAlone)
{
    save_as("Mine");
    {
        const ResFileScope scope(prefs_res_file);
        // Three bytes are too few for a layout. Restoring it must give one message, move no window
        // and take the name off the menu.
        mtb_get_resource(arrangement_type, 10000)->data.resize(3);
    }
    const Texts before = shown_windows();
    restore(1);
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(shown_windows(), before);
    EXPECT_EQ(saved_names(), Texts{});
}

using NewPaletteWindows = PaletteHand;

TEST_F(NewPaletteWindows, CoverNoOthersWhileThereIsRoom)
{
    const std::vector<Window*> at_start = window_list();
    for (const char* command : {"Show Bristle Palette", "Show Sets Palette", "Toggle Color Set Palette", "Show Size Palette"})
        run(command);
    for (const Window* window : window_list()) {
        // Windows from the start may lie where they like; new ones are compared with both old and
        // new visible windows.
        if (std::ranges::find(at_start, window) != at_start.end())
            continue;
        EXPECT_LE(window_frame(window).bottom, 1000);
        for (const Window* other : window_list())
            EXPECT_FALSE(other != window && other->visible && rects_intersect(window_frame(window), window_frame(other)))
                << window->title << " covers " << other->title;
    }
}

}  // namespace
