#include "mixed/document_sums.h"
#include "shell/preferences/preferences.h"
#include "support/whole_program.h"

using namespace canvora;

// So that the next command works on the same objects.
using SelectedAfterUndo = WholeProgram;

static std::string who_is_selected()
{
    const std::string words = state_in_words();
    const size_t start = words.find(',');       // without the number of steps, and the marks of points
    return words.substr(start, words.find(" points") - start);
}

static void begin_with_three_objects(bool as_floaters, const std::string& path, bool grouped)
{
    WholeProgram::new_document(100, 100);
    ASSERT_TRUE(WholeProgram::play("make_shape type 101 top 10 left 10 bottom 50 right 50 flags 0\n"
                                   "make_shape type 102 top 30 left 30 bottom 70 right 90 flags 0\n"
                                   "make_shape type 101 top 60 left 10 bottom 90 right 50 flags 0\n"));
    WholeProgram::run("Select All Floaters");
    WholeProgram::run("Copy");
    if (as_floaters)
        WholeProgram::run("Convert To Floater");
    ASSERT_TRUE(WholeProgram::play("floating_select \"" + path + "\""));
    if (grouped)
        WholeProgram::run("Group Floaters");
}

TEST_F(SelectedAfterUndo, IsWhoWasSelectedBeforeTheStep)
{
    general_prefs.ask_before_committing = false;
    const char* const commands[] = {
        "Clear", "Collapse Floater Group", "Convert To Floater", "Convert To Selection", "Cut", "Delete Floater",
        "Drop All Floaters", "Drop Floater With Mask", "Drop Floaters", "Duplicate Shape", "Flip Horizontal", "Free Transform",
        "Group Floaters", "Make Compound", "Move Floater To Back", "New Floater", "Paste Normal", "Select All", "Trim Floater",
        "Ungroup Floaters", "resize_image scale 0.9"};
    for (const char* path : {"/0", "/1", "/0,2", "/0,1,2"}) {
        for (const int kind : {0, 1, 2, 3}) {
            for (const std::string command : commands) {
                SCOPED_TRACE(command + path + (kind & 1 ? " floaters" : "") + (kind & 2 ? " grouped" : ""));
                begin_with_three_objects(kind & 1, path, kind & 2);
                const bool is_line = command.find('_') != std::string::npos;
                if (!is_line && !is_enabled(command))
                    continue;
                const std::string before = who_is_selected();
                const size_t steps = current_picture->history.undo.size();
                is_line ? void(play(command)) : run(command);
                if (current_picture->history.undo.size() != steps + 1)        // Clear also commits a group
                    continue;
                const std::string after = who_is_selected();
                run("Undo");
                EXPECT_EQ(who_is_selected(), before);
                run("Redo");
                EXPECT_EQ(who_is_selected(), after);
            }
        }
    }
}
