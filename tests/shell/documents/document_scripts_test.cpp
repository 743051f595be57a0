/*
 * Tests the script commands for documents, tools, waiting and wet paint. play() runs a line and
 * returns what was recorded meanwhile, so a test compares that text as well as the state of the
 * program. The recorded line is often fuller than the played one, because defaults are written
 * out, and it is empty when nothing changed. The test with a stored script instead steps through
 * it token by token, to let the user act in between.
 */
#include "shell/document_fixture.h"
#include "foundation/files/program_files.h"
#include "picture/undo/undo.h"
#include "script/play_lines.h"
#include "script/recorder/register_scripts.h"
#include "script/sessions/script_library.h"

using namespace canvora;

namespace {

struct DocumentScripts : DocumentTest {
    static std::string play(std::string_view line, bool succeeds = true) { return play_lines(line, succeeds); }
};

}  // namespace

TEST_F(DocumentScripts, MakeNameAndCloseDocuments)
{
    // The old form is recorded as new_3. The first 16 characters end just before the number in the
    // title, which depends on how many documents were made before.
    EXPECT_EQ(play("new width 30 height 20 resolution 150 width_unit 2 height_unit 3 resolution_unit 1 "
                   "paper_color red 255 green 128 blue 0").substr(0, 16), "new_3 \"Untitled-");
    ASSERT_TRUE(current_picture);
    EXPECT_EQ(current_picture->width, 30);
    EXPECT_EQ(current_picture->height_unit, 3);
    // The colour is packed as red, green, blue: 255, 128, 0 is 0xFF8000.
    EXPECT_EQ(current_picture->paper_color, 0xFF8000);
    Picture* first = current_picture;

    // Written exactly as the recorder writes it, down to the two blanks before 150.00000, so
    // playing it must give the same text back.
    const std::string second = "new_3 \"Sea\" width 30 height 20 resolution  150.00000 width_unit 2 height_unit 3 "
                               "resolution_unit 1 paper_color red 255 green 128 blue 0 movie 0 frames 1\n";
    EXPECT_EQ(play(second), second);
    EXPECT_EQ(current_picture->window->title, "Sea @ 100%");
    first->file.spec.name = "Land";
    EXPECT_EQ(play("change_file \"Land\""), "change_file \"Land\"\n");
    EXPECT_EQ(current_picture, first);
    // An unknown name makes the line fail, and the current document stays as it was.
    EXPECT_EQ(play("change_file \"Nobody\"", false), "");
    EXPECT_EQ(current_picture, first);
    first->changed = true;
    EXPECT_EQ(play("close"), "close\n");                    // a script is not asked
    EXPECT_EQ(current_picture->file.spec.name, "Sea");

    // A width of 0 is refused, so the list still holds just the document named Sea.
    play("new_3 \"\" width 0 height 20 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
         "paper_color red 0 green 0 blue 0 movie 0 frames 0", false);
    EXPECT_EQ(list_count(picture_list), 1);
}

TEST_F(DocumentScripts, CloseUnsavedWorkOfTheUserOnlyIfHeAgrees)
{
    ASSERT_TRUE(open_script_library_file(path_to_spec(user_data_folder() + "Closing.SSD")));
    auto recording = create_recording_stream(SessionKind::script);
    // A delay of zero gives playback a token to stop at, so that the user can try to close the
    // document before the script does.
    put_command(*recording, "delay", {0});
    put_command(*recording, "close");
    const int script = store_recorded_session(std::move(recording), "Close");

    Picture& document = open(100, 100);
    document.changed = true;
    answer = 2;                                             // Cancel
    EXPECT_TRUE(play_script(script));
    play_next_token();
    // Cancel keeps the document open, and the alert is the first of two. The next token is the
    // script's own close, which asks again because this work is the user's.
    EXPECT_FALSE(close_document()) << "by the user, while the script waits";
    EXPECT_EQ(alerts, std::vector{900});
    play_next_token();
    EXPECT_EQ(alerts, (std::vector{900, 900}));
    EXPECT_EQ(current_picture, &document);
    // A refused close ends the playback as well.
    EXPECT_FALSE(current_playback());
    document.changed = false;
    script_library = {};
}

TEST_F(DocumentScripts, ChooseToolsAndWait)
{
    EXPECT_EQ(play("new_tool 14"), "new_tool 14\n");
    // Nothing is recorded for a choice that changes nothing.
    EXPECT_EQ(play("new_tool 14"), "");                     // it is the current one already
    TextCursor line;
    // Subindices count from 0, so a tool with two variants takes 0 and 1. The line fails while it
    // is being read, before anything is played, and the tool stays the same.
    line.rest = "sub_tool tool 14 subindex 2";              // there are two
    EXPECT_FALSE(put_script_line(line, *create_memory_recording()));
    EXPECT_EQ(line.error, TextError::too_large);
    EXPECT_EQ(current_tool, rectangle_shape_tool);
    // Recorded as the tool that results, 15, and not as the pair of tool and subindex.
    EXPECT_EQ(play("sub_tool tool 14 subindex 1"), "new_tool 15\n");
    play("new_tool 0");
    EXPECT_EQ(current_tool, oval_shape_tool);

    // A negative delay does not wait, but it is recorded unchanged.
    EXPECT_EQ(play("delay -30000"), "delay -30000\n");      // at once
}

TEST_F(DocumentScripts, TurnWetPaintOnAndOff)
{
    Picture& document = open(300, 200);
    // Without a word after it the command means on, and that is what gets recorded.
    EXPECT_EQ(play("wet_paint"), "wet_paint on\n");
    EXPECT_TRUE(document.wet.plane.table);
    EXPECT_EQ(document.history.undo.size(), 1u);
    // It is on already: the line is recorded again, but no undo step is added.
    EXPECT_EQ(play("wet_paint on"), "wet_paint on\n");
    EXPECT_EQ(document.history.undo.size(), 1u);
    EXPECT_EQ(play("wet_paint off"), "wet_paint off\n");
    EXPECT_FALSE(document.wet.plane.table);
    // Two steps were made, on and then off. The first undo brings the wet layer back and the
    // second removes it; the redos below go through the same states in reverse.
    for (const bool on : {true, false}) {
        perform_undo();
        EXPECT_EQ(document.wet.plane.table != nullptr, on);
    }
    perform_redo();
    EXPECT_TRUE(document.wet.plane.table);
    perform_redo();
    EXPECT_FALSE(document.wet.plane.table);
}
