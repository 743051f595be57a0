#include "palettes/scripts/script_hand.h"

#include "foundation/files/program_files.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/palette_window.h"
#include "script/sessions/session_file.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/documents.h"

using namespace canvora;

namespace {

struct ScriptsPage : ScriptHand {
    ScriptsPage()
    {
        new_document(100, 100);
        run("Show Scripts Palette");
        handle_events();
    }

    static PaletteObject& button(const std::string& name) { return bound("Script " + name, ControlKind::picture_toggle); }
    static void press(const std::string& name) { tap(button(name)); }
    static Texts buttons_down()
    {
        Texts down;
        for (const char* name : {"Stopping", "Playing", "Recording", "Paused", "Single Step"}) {
            if (button(name).on)
                down.push_back(name);
        }
        return down;
    }
    static Drawer& drawer() { return *find_library_drawer("Script"); }
    static Texts listed()
    {
        Texts names;
        for (const DrawerItem& item : drawer().items)
            names.push_back(item.name);
        return names;
    }
    static bool painted(int y) { return pixel(50, y) != 0xFFFFFF; }

    // Two strokes, after a header that is long enough for a click to arrive.
    static void store_two_strokes()
    {
        std::string text;
        for (int i = 0; i < 20; ++i)
            text += "start_random 1\n";
        store("Two", text + stroke(20) + stroke(70));
    }
};

}  // namespace

TEST_F(ScriptsPage, RecordsAndPlaysAgain)
{
    EXPECT_EQ(listed(), Texts()) << "the session of this run";
    for (const char* name : {"Playing", "Paused", "Single Step", "Stopping"}) {
        press(name);
        EXPECT_EQ(buttons_down(), Texts()) << name;
    }
    press("Recording");
    EXPECT_EQ(buttons_down(), Texts{"Recording"});
    drag({{10, 30}, {50, 40}, {90, 30}});
    const std::vector<uint32_t> painting = pixels();
    answer_with_text("Wave");
    press("Stopping");
    EXPECT_EQ(buttons_down(), Texts());
    EXPECT_EQ(listed(), Texts{"Wave"});

    run("Undo");
    ASSERT_NE(pixels(), painting);
    press("Playing");
    EXPECT_EQ(buttons_down(), Texts{"Playing"});
    EXPECT_TRUE(menus_modal());
    let_play();
    EXPECT_EQ(pixels(), painting);
    EXPECT_EQ(buttons_down(), Texts());
    EXPECT_FALSE(menus_modal());
}

TEST_F(ScriptsPage, UndoesNoStepsOfItsPlayer)
{
    new_document(100, 100);
    ASSERT_TRUE(play(stroke(20)));
    take_recorded();
    press("Recording");
    run("Undo");
    run("Redo");
    run("Undo");
    ASSERT_TRUE(play(stroke(50) + stroke(70)));
    run("Undo");
    run("Redo");
    run("Undo");
    answer_with_text("Undoes");
    press("Stopping");
    const std::string whole_run = take_recorded();
    int undone = 0;
    for (size_t at = 0; (at = whole_run.find("undo\n", at)) != whole_run.npos; ++at)
        ++undone;
    EXPECT_EQ(undone, 4) << "the session of the run has all";

    new_document(100, 100);
    ASSERT_TRUE(play(stroke(20)));
    press("Playing");
    let_play();
    EXPECT_TRUE(painted(20) && painted(50) && !painted(70));
}

TEST_F(ScriptsPage, StepsAndPausesOnlyBetweenStrokes)
{
    store_two_strokes();
    press("Single Step");
    let_play();
    EXPECT_EQ(buttons_down(), Texts{"Paused"});
    EXPECT_TRUE(painted(20) && !painted(70));
    press("Playing");
    let_play();
    EXPECT_TRUE(painted(70));

    // A setting inside a stroke would count as a step.
    std::string settings;
    for (int i = 0; i < 20; ++i)
        settings += "grain_inverted unchecked\n";
    new_document(100, 100);
    play_script(store("Long", "stroke_start\n" + settings + stroke(20).substr(13) + stroke(70)));
    play_next_token();
    press("Paused");
    EXPECT_EQ(buttons_down(), Texts{"Paused"});
    EXPECT_TRUE(menus_modal()) << "Undo would act beneath the stroke";
    let_play();
    EXPECT_TRUE(playback_control.paused && !menus_modal() && painted(20) && !painted(70));
    press("Stopping");
    EXPECT_EQ(buttons_down(), Texts());
    EXPECT_FALSE(current_playback());
}

TEST_F(ScriptsPage, TakesOnlyItsOwnClicksDuringPlayback)
{
    store_two_strokes();
    press("Playing");
    tap(*drawer().toggle);
    tap(tab(paper_page));
    EXPECT_FALSE(drawer().is_open);
    EXPECT_NE(art_materials().current_state_number, paper_page);
    ASSERT_TRUE(playback_control.playing);
    press("Stopping");
    EXPECT_FALSE(current_playback());
}

TEST_F(ScriptsPage, KeepsSlotsChoiceAndPlaybackWhenScriptsComeAndGo)
{
    for (const char* name : {"a", "b", "c", "d", "e", "f"})
        store(name, stroke(20) + stroke(70));
    ASSERT_TRUE(select_script_by_name("f"));
    const int slot = find_drawer_item_by_name(&drawer(), "f")->slot;
    press("Recording");
    press("Single Step");
    let_play();
    delete_script(find_script("b"));
    answer_with_text("g");
    press("Stopping");
    EXPECT_EQ(listed(), (Texts{"a", "c", "d", "e", "f", "g"}));
    EXPECT_EQ(current_script_index(), 4);
    EXPECT_EQ(find_drawer_item_by_name(&drawer(), "f")->slot, slot);
    EXPECT_EQ(buttons_down(), Texts{"Paused"});

    EXPECT_FALSE(select_script_by_name("b"));
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_TRUE(select_script_by_name("a"));
    EXPECT_FALSE(current_playback());
}

TEST_F(ScriptsPage, PlaysWhatWasJustRecorded)
{
    for (const char* name : {"b", "a"}) {
        press("Recording");
        answer_with_text(name);
        press("Recording");
        EXPECT_EQ(listed()[size_t(current_script_index())], name);
    }
}

TEST_F(ScriptsPage, NeverPlaysWhatIsBeingRecorded)
{
    const std::string name = get_session_entry(*live_recording->file, live_recording->slot)->name;
    EXPECT_FALSE(play_script(live_recording->slot));
    EXPECT_FALSE(play("playback_session \"" + name + '"'));
    EXPECT_EQ(take_messages(), (Texts{message(609), message(609), "not played: playback_session"}));

    store("Run", "");
    store("Run (2)", "");
    EXPECT_EQ(unused_script_name("Run"), "Run (3)");
    const std::unique_ptr<Recording> next_run = create_recording_stream(SessionKind::script);
    EXPECT_NE(get_session_entry(*next_run->file, next_run->slot)->name, name);
}

TEST_F(ScriptsPage, AsksBeforeClosingWhatWasPaintedDuringAPause)
{
    store("Closes", stroke(20) + "close\n");
    for (const bool user_paints : {true, false}) {
        const Picture* document = &new_document(100, 100);
        press("Single Step");
        let_play();
        if (user_paints)
            drag({{10, 50}, {90, 50}});
        press("Playing");
        let_play();
        EXPECT_EQ(take_messages().size(), size_t(user_paints));
        EXPECT_EQ(current_picture == document, user_paints);
    }
}

TEST_F(ScriptsPage, ShowsOlderLibrariesAndButtonsFindTheirWayBack)
{
    store("Line", stroke(20));
    const std::optional<LibraryRec> line = fill_library_rec(script_chunks.first, "Line");
    const std::string path = user_data_folder() + "Old.SSK";
    ASSERT_TRUE(mtb_create_res_file(path));
    ASSERT_TRUE(open_script_library_file(path_to_spec(path)));
    EXPECT_EQ(listed(), Texts());
    EXPECT_FALSE(is_enabled("New Script"));

    std::vector<uint8_t> thumbnail(8 + 2 * 4 * 4);
    set_field<int16_t>(thumbnail, 4, 4);
    set_field<int16_t>(thumbnail, 6, 4);
    for (size_t at = 8; at < thumbnail.size(); at += 2)
        set_field<uint16_t>(thumbnail, at, 31 << 10 | 16 << 5);
    {
        const ResFileScope scope(script_library.resources);
        mtb_add_resource(thumbnail, script_thumbnail_type, 0, "Old");
    }
    current_picture->changed = false;
    close_document();                   // or the script would get a thumbnail of the picture
    store("Old", stroke(70));
    ASSERT_EQ(listed(), Texts{"Old"});
    EXPECT_EQ(drawer().items[0].picture->pixels[100], 0xFF8400u);

    new_document(100, 100);
    open_library_item_button(*line);
    let_play();
    EXPECT_TRUE(painted(20));
    EXPECT_EQ(listed(), Texts{"Line"});
}
