/*
 * Drives gradations through the whole program: script lines are played, menu commands run and
 * dialogs answered, and then pixels, recorded text, the current gradation and the library are
 * checked. Answers are queued before the command that opens the dialog and are used up in that
 * order. The current gradation and the library are shared state, so the steps within a test build
 * on each other. The last two tests work closer to the files, with gradations carried inside a
 * script and with items in a second library.
 */
#include "color/active_colors.h"
#include "materials/gradations/gradation_library.h"
#include "picture/feature_hooks.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/tokens/text_line.h"
#include "selection/fills/fill_source.h"

#include "support/whole_program.h"

#include <filesystem>

using namespace canvora;

struct Gradations : WholeProgram {
    // The answer runs later, when the dialog opens, so it holds its own copy of the name.
    // Returning 1 ends the dialog with that button.
    static void answer_name(std::string name)
    {
        answer_dialog([name](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 3, name);
            return 1;
        });
    }
};

TEST_F(Gradations, FillUprightAndLeaveTheFillSourceAloneAtTheStart)
{
    EXPECT_EQ(get_fill_with(), FillWith::color);
    EXPECT_EQ(current_gradation_name, "Two Colors");
    new_document(20, 2000);
    // Choosing a gradation also switches the fill source, which was still the plain color above.
    // The next test depends on this effect.
    ASSERT_TRUE(play("gradation \"Canvora Settings\" \"Clear Sky\"\n"));
    EXPECT_EQ(get_fill_with(), FillWith::gradation);
    EXPECT_FALSE(is_enabled("Save Grad"));
    ASSERT_TRUE(play("fill_3 with 1\n"));
    EXPECT_EQ(pixel(3, 0), 0x3B7CC9u);
    // Rows 0 and 1999 are the first and last of the picture, so they show the two ends of the ramp
    // and prove that it runs from top to bottom.
    EXPECT_EQ(pixel(3, 1999), 0xEAF4FBu);

    checkpoint_wanted = false;
    ASSERT_TRUE(play("gradation_options type 1 order 1 angle 45 spirality 2\nfill_3 with 1\n"));
    EXPECT_FALSE(checkpoint_wanted) << "a replay knows these";
    // Changes the gradation behind the recorder's back. The options played above were in the
    // script, but this change is not, so the next fill has to ask for a checkpoint.
    current_gradation.kind = GradationKind::two_colors;
    ASSERT_TRUE(play("fill_3 with 1\n"));
    EXPECT_TRUE(checkpoint_wanted);
}

TEST_F(Gradations, AtTheBeginningOfAScriptLeaveTheFillSourceAlone)
{
    const auto state = create_memory_recording();
    // Writes the state as a script would hold it at its start. Playing it back must restore the
    // gradation without the switch of fill source that choosing one brings.
    brush_hooks.put_state(*state);
    ASSERT_TRUE(play_tokens(state->tokens));
    EXPECT_EQ(get_fill_with(), FillWith::color);
}

TEST_F(Gradations, OptionsComeBackFromTheirTextAndAreCaptured)
{
    new_document(40, 30, 0x123456);
    // Drops what was recorded so far, so that the text checked below begins with the options.
    take_recorded();
    const std::string options = "gradation_options type 3 order 2 angle  135.00 spirality 12.500\n";
    ASSERT_TRUE(play(options + "rectangle_selection top 2 left 3 bottom 22 right 4\n"));
    EXPECT_TRUE(take_recorded().starts_with(options));
    EXPECT_TRUE(is_enabled("Save Grad"));
    answer_name("Strip");
    run("Capture Grad");
    EXPECT_EQ(take_recorded(), "capture_gradation \"Strip\"\n");
    const Gradation stored = *read_gradation(*read_library_item(gradation_library.items(), "Strip"));
    // The selection is one pixel wide and runs from row 2 to row 22, so the capture holds 20
    // colors, all of them the color of the paper.
    EXPECT_EQ(stored.colors, std::vector<uint32_t>(20, 0x123456));
    EXPECT_EQ(stored.type, GradationType::spiral);
    EXPECT_EQ(gradation_library.names.back(), "Strip");
}

TEST_F(Gradations, ExpressInImageMapsLuminanceInsideTheSelection)
{
    new_document(40, 30);
    ASSERT_TRUE(play("gradation \"Canvora Settings\" \"Sepia\"\n"
                     "rectangle_selection top 0 left 0 bottom 30 right 20\nexpress_in_image\n"));
    // Column 19 is the last one inside the selection and 20 the first outside. White paper takes
    // the light end of the ramp inside and stays white outside.
    EXPECT_EQ(pixel(19, 5), 0xFAF1DFu);
    EXPECT_EQ(pixel(20, 5), 0xFFFFFFu);
    run("Undo");
    EXPECT_EQ(pixel(19, 5), 0xFFFFFFu);
}

TEST_F(Gradations, EditorAddsAndRecolorsAPointAndCancelRestores)
{
    ASSERT_TRUE(play("gradation \"Canvora Settings\" \"Clear Sky\"\n"));
    const Gradation before = current_gradation;
    // Cancel comes first, so the gradation is still the one kept in before when the second turn
    // changes it.
    for (const int button : {2, 1}) {
        answer_dialog(3);               // the middle of the strip
        answer_dialog([button](Dialog*) {
            set_active_color(0xFF0000);
            // The new point stands third, halfway along the ramp, and takes the active color while
            // the dialog is still open.
            EXPECT_EQ(current_gradation.points.at(2), (RampPoint{fixed_one / 2, 0xFF0000, 0}));
            return button;
        });
        run("Edit Grad");
        EXPECT_EQ(current_gradation == before, button == 2);
    }
    const Gradation edited = current_gradation;
    // Adds a point again and cancels. This must go back to the gradation as it was when this
    // dialog opened, not to the one before the first edit.
    answer_dialog(3);
    answer_dialog(2);
    run("Edit Grad");                   // a second look takes nothing back
    EXPECT_EQ(current_gradation, edited);
    answer_name("Sunset");
    answer_dialog([](Dialog* dialog) {  // the question whether to replace it is cancelled
        EXPECT_EQ(mtb_get_dialog_item_text(dialog, 3), "Sunset") << "to go on from";
        return 2;
    });
    run("Save Grad");
    EXPECT_EQ(take_messages().size(), 1u);
    answer_name("Sunset");
    answer_alert(1);
    run("Save Grad");
    take_messages();
    // Four points show that the edited gradation was stored. Its name is still in the third place,
    // so replacing an item doesn't move it.
    EXPECT_EQ(read_gradation(*read_library_item(gradation_library.items(), "Sunset"))->points.size(), 4u);
    EXPECT_EQ(gradation_library.names[2], "Sunset");
}

TEST_F(Gradations, BodyCreatesItsLibraryAndKeepsANamesake)
{
    // Builds the script text for one captured color. The size is written after the cut, so the
    // text agrees with its data and only the gradation record is too short.
    const auto body = [](uint32_t color, size_t cut = 0) {
        Gradation gradation;
        gradation.kind = GradationKind::captured;
        gradation.colors = {color};
        std::vector<uint8_t> data = write_gradation(gradation);
        data.resize(data.size() - cut);
        std::string lines = "gradation_body \"Mine\" \"One\" size " + std::to_string(data.size()) + '\n';
        write_hex_data_block(lines, data);
        return lines;
    };
    EXPECT_FALSE(play(body(5, 2)));
    // A record that can't be read must be refused before a library is made for it.
    EXPECT_FALSE(std::filesystem::exists(user_data_folder() + "Mine.GRD"));
    take_messages();
    ASSERT_TRUE(play(body(7) + body(8) + "gradation \"Mine.GRD\" \"One\"\n"));
    // Both bodies have the same name. The first one, with color 7, is kept and the second leaves
    // it alone.
    EXPECT_EQ(current_gradation.colors, std::vector<uint32_t>{7});

    answer_alert(1);                    // go on without it
    EXPECT_TRUE(play("gradation \"Mine\" \"Sunset\"\n"));
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_EQ(current_gradation_name, "One");
}

TEST_F(Gradations, ItemsAreCopiedRenamedAndDeletedWithTheirIcons)
{
    const std::string folder = user_data_folder() + "folder/";
    std::filesystem::create_directory(folder);
    ASSERT_TRUE(mtb_create_res_file(folder + "Other.GRD"));
    const ItemFile other{gradation_format, mtb_open_res_file(folder + "Other.GRD", true)};
    for (const char* name : {"Sea", "Fire", "Gold"})
        ASSERT_TRUE(copy_library_item(gradation_library.items(), name, other.file));
    EXPECT_FALSE(has_library_item(other, "Sunset"));        // it lies only in a file below
    // Fire is taken, so the rename is refused. Lake is free, and the renamed item keeps its place
    // in the list.
    EXPECT_FALSE(rename_library_item(other, "Sea", "Fire"));
    EXPECT_TRUE(rename_library_item(other, "Sea", "Lake"));
    EXPECT_TRUE(delete_library_item(other, "Fire"));
    EXPECT_EQ(library_item_names(other), (Texts{"Lake", "Gold"}));
    // The mask keeps the two high bits of each channel, so any light color passes.
    EXPECT_EQ(library_item_icon(other, "Lake")->pixels.back() & 0xC0C0C0, 0xC0C0C0u);      // foam at the bottom
    mtb_use_res_file(other.file);
    // Three items were copied and one was deleted. Two icons are left, so the rename neither lost
    // nor doubled one.
    EXPECT_EQ(mtb_count_resources(type_code("QVRI")), 2);

    // The file can't be replaced any more.
    std::filesystem::remove_all(folder);
    // Read before the failing calls, to show below that they left the contents as they were.
    const auto lake = read_library_item(other, "Lake");
    EXPECT_FALSE(store_library_item(other, "Lake", *read_library_item(other, "Gold")));
    EXPECT_FALSE(delete_library_item(other, "Gold"));
    EXPECT_EQ(read_library_item(other, "Lake"), lake);
    EXPECT_EQ(library_item_names(other), (Texts{"Lake", "Gold"}));
    // As many as the calls refused above: one rename, one store and one delete.
    EXPECT_EQ(take_messages().size(), 3u);
}
