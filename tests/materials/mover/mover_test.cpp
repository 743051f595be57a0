/*
 * Copies, renames and deletes items in library files through one set of calls and checks that the
 * program's own choices follow. Tests open the program's current library, a new empty one, or
 * both, and compare names, resource counts and the current brush, paper, path, look, gradation,
 * script or pattern. Alerts are answered in advance with answer_alert, and take_messages hands
 * over the messages shown since it was last called, so a test has to take them before it counts
 * the next ones.
 */
#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/patterns.h"
#include "materials/mover/library_file.h"
#include "palettes/scripts/scripts_page.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "selection/library/path_library.h"

#include "materials/item_files.h"

#include <fstream>

using namespace canvora;

namespace {

struct Mover : ItemFiles {
    using Names = std::vector<std::string>;

    static std::unique_ptr<LibraryFile> open_current(LibraryKind kind)
    {
        return open_library_file(kind, *current_library_file(kind));
    }
    static std::unique_ptr<LibraryFile> make_library(LibraryKind kind)
    {
        const FileSpec spec = spec_of("New." + extension_of_type(library_file_type(kind)));
        EXPECT_TRUE(create_library_file(spec, library_file_type(kind)));
        return open_library_file(kind, spec);
    }
    // Resource calls work on the file that is current, so the scope makes it this library's for as
    // long as the count takes.
    static int count(const LibraryFile& library, uint32_t type)
    {
        const ResFileScope scope(library.resources);
        return mtb_count_resources(type);
    }
};

}  // namespace

TEST_F(Mover, CopiesRenamesAndDeletesItemsOfEveryKind)
{
    using enum LibraryKind;
    for (const LibraryKind kind : {brush, paper, path, brush_look, floater, gradation, weave, pattern, nozzle}) {
        SCOPED_TRACE(int(kind));
        const std::unique_ptr<LibraryFile> from = open_current(kind);
        std::unique_ptr<LibraryFile> to = make_library(kind);
        const Names names = mover_item_names(*from);
        ASSERT_GE(names.size(), 3u);
        // Item 1 goes over twice, and the second copy must replace the one before: after item 1 is
        // renamed and item 2 deleted, "Mine" is the only name left.
        for (const size_t item : {1u, 2u, 1u})
            ASSERT_TRUE(copy_mover_item(*from, names[item], *to));
        const std::unique_ptr<Pic> before = mover_item_icon(*to, names[1]);
        // The new name is taken by another item, so nothing is renamed and one message says so.
        EXPECT_FALSE(rename_mover_item(*to, names[1], names[2]));
        EXPECT_EQ(take_messages().size(), 1u);
        EXPECT_TRUE(rename_mover_item(*to, names[1], "Mine") && delete_mover_item(*to, names[2]));

        const FileSpec spec = to->spec;
        // Closed first, because a plain assignment would open the file again while the old library
        // still had it open.
        to = nullptr;
        to = open_library_file(kind, spec);
        EXPECT_EQ(mover_item_names(*to), Names{"Mine"});
        const std::unique_ptr<Pic> icon = mover_item_icon(*to, "Mine");
        ASSERT_TRUE(icon && before);
        EXPECT_EQ(icon->pixels, before->pixels);
        EXPECT_FALSE(create_library_file(from->spec, library_file_type(kind)));
        EXPECT_EQ(take_messages().size(), 1u);
        EXPECT_EQ(mover_item_names(*from), names);

        // The library is closed before its file is overwritten, so what is opened next is the text
        // alone.
        to = nullptr;
        std::ofstream(file_path(spec)) << "no library";
        EXPECT_FALSE(open_library_file(kind, spec));
        const Texts messages = take_messages();
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_NE(messages[0].find("damaged"), std::string::npos) << messages[0];
    }
}

TEST_F(Mover, MovesABrushWholeAndTheProgramFollows)
{
    const std::unique_ptr<LibraryFile> own = open_current(LibraryKind::brush), other = make_library(LibraryKind::brush);
    // Kept as copies, since deleting the brush makes brush_choice describe another one.
    const std::string brush = brush_choice.brush;
    const int variants = int(brush_choice.variants.size()), all = count(*own, type_code("QVVG"));
    ASSERT_TRUE(copy_mover_item(*own, brush, *other));
    EXPECT_EQ(count(*other, type_code("QVVG")), variants);

    EXPECT_FALSE(delete_mover_item(*own, brush)) << "the question about a shipped brush is cancelled";
    // Only this answer lets the deletion through; the question was asked both times, hence two
    // messages.
    answer_alert(1);
    ASSERT_TRUE(delete_mover_item(*own, brush));
    EXPECT_EQ(take_messages().size(), 2u);
    EXPECT_EQ(count(*own, type_code("QVVG")), all - variants);
    // A deletion that took only one of these two would leave their counts unequal.
    EXPECT_EQ(count(*own, type_code("QVBI")), count(*own, type_code("PICT")));
    EXPECT_EQ(brush_choice.brush, brush_library.brushes.front());
    EXPECT_NE(brush_choice.brush, brush);

    ASSERT_TRUE(copy_mover_item(*other, brush, *own));
    ASSERT_TRUE(choose_brush_in_drawer(brush));
    EXPECT_EQ(int(brush_choice.variants.size()), variants);
}

TEST_F(Mover, DeletesADamagedBrushWhoseVariantsShareOneId)
{
    const std::unique_ptr<LibraryFile> library = make_library(LibraryKind::brush);
    {
        const ResFileScope scope(library->resources);
        for (const uint32_t type : {type_code("PICT"), type_code("QVVG"), type_code("PPIC")})
            mtb_add_resource(std::vector<uint8_t>(8), type, 100, "Twins");
        // Added as 101 and then renumbered, so that two QVVG resources stand under id 100 and
        // deletion has to remove both.
        mtb_add_resource(std::vector<uint8_t>(8), type_code("QVVG"), 101, "Twins")->id = 100;
    }
    EXPECT_TRUE(delete_mover_item(*library, "Twins"));
    EXPECT_EQ(count(*library, type_code("QVVG")), 0);
}

TEST_F(Mover, GivesALookIdsAboveAllOthersAndTakesItsChunksAlong)
{
    const std::unique_ptr<LibraryFile> from = open_current(LibraryKind::brush_look), to = make_library(LibraryKind::brush_look);
    const auto add = [](const LibraryFile& library, uint32_t type, int16_t id, const char* name) {
        const ResFileScope scope(library.resources);
        // The low byte of the old id fills the data, which tells a chunk apart once it has a new
        // id.
        mtb_add_resource(std::vector<uint8_t>(8, uint8_t(id)), type, id, name);
    };
    add(*from, type_code("BLKS"), 200, "Long");
    add(*from, type_code("BLKC"), 201, "");
    add(*from, type_code("BLKC"), 202, "");
    add(*to, type_code("BLKS"), 5, "Old");
    add(*to, type_code("BLKC"), 6, "");
    ASSERT_TRUE(copy_mover_item(*from, "Long", *to));
    {
        const ResFileScope scope(to->resources);
        // The highest id in the target is 6, held by a BLKC, so the look becomes 7 and its chunks
        // 201 and 202 become 8 and 9. Going by BLKS alone would give 6.
        EXPECT_EQ(mtb_get_resource(type_code("BLKS"), 7)->name, "Long");
        EXPECT_EQ(mtb_get_resource(type_code("BLKC"), 9)->data[0], 202);
    }
    ASSERT_TRUE(delete_mover_item(*to, "Long"));
    // Three chunks were there before; the one left belongs to "Old".
    EXPECT_EQ(count(*to, type_code("BLKC")), 1);
}

TEST_F(Mover, SparesTheDefaultGradationAndFollowsAPaperThatGoes)
{
    EXPECT_FALSE(delete_mover_item(*open_current(LibraryKind::gradation), "Two Colors"));
    // Read before the deletion, which changes the list of names.
    const std::string second = paper_names()[1];
    ASSERT_TRUE(delete_mover_item(*open_current(LibraryKind::paper), paper_choice.name));
    EXPECT_EQ(paper_choice.name, second);
    EXPECT_TRUE(read_library_paper(0));
}

TEST_F(Mover, MovesScriptsButNotTheOneBeingRecorded)
{
    const std::unique_ptr<LibraryFile> own = open_current(LibraryKind::script), other = make_library(LibraryKind::script);
    new_document(10, 10);
    const std::vector<uint8_t> tokens = take_recorded_tokens();
    const int slot = open_session_entry_for_writing(*own->sessions, "Steps");
    ASSERT_TRUE(write_session_data(*own->sessions, slot, tokens));
    // An entry isn't listed until end_session has closed it, even though its data is already
    // written.
    EXPECT_EQ(mover_item_names(*own), Names{});
    ASSERT_TRUE(end_session(*own->sessions, slot));
    ASSERT_TRUE(copy_mover_item(*own, "Steps", *other) && rename_mover_item(*other, "Steps", "Mine") &&
                delete_mover_item(*own, "Steps"));
    EXPECT_EQ(find_script("Steps"), -1);
    EXPECT_EQ(mover_item_names(*other), Names{"Mine"});
}

TEST_F(Mover, KeepsTheCurrentItemWhenItIsRenamedOrReplaced)
{
    ASSERT_TRUE(choose_library_item(gradation_library, "Sunset"));
    // Drops what choosing the gradation recorded, so that the empty text below speaks of the
    // renaming alone.
    take_recorded();
    ASSERT_TRUE(rename_mover_item(*open_current(LibraryKind::gradation), "Sunset", "Dusk"));
    EXPECT_EQ(current_item_index(gradation_library), 2);
    EXPECT_EQ(take_recorded(), "") << "a script that is being recorded leaves its player the brush";

    ASSERT_TRUE(select_brush_look_by_name("Rough Chalk"));
    ASSERT_TRUE(rename_mover_item(*open_current(LibraryKind::brush_look), "Rough Chalk", "Mine"));
    EXPECT_GE(current_brush_look_index(), 0);

    ASSERT_TRUE(choose_brush_in_drawer("Oils") && set_current_paper("Rough"));
    ASSERT_TRUE(rename_mover_item(*open_current(LibraryKind::paper), "Rough", "Coarse"));
    EXPECT_EQ(paper_choice.name, "Coarse");
    EXPECT_NE(take_recorded().find("\"Coarse\""), std::string::npos) << "for the strokes that follow";
    answer_alert(1);
    // Set by hand after the choice; if renaming loaded the brush anew, this value would be lost.
    current_brush.method.opacity = 0x1234;
    ASSERT_TRUE(rename_mover_item(*open_current(LibraryKind::brush), "Oils", "Greasy"));
    EXPECT_EQ(take_messages().size(), 1u) << "it came with the program";
    EXPECT_EQ(brush_choice.brush, "Greasy");
    EXPECT_NE(take_recorded().find("\"Greasy\""), std::string::npos) << "for the strokes that follow";
    EXPECT_EQ(current_brush.method.opacity, 0x1234) << "what was set since the brush was chosen";

    choose_path(2);
    ASSERT_TRUE(rename_mover_item(*open_current(LibraryKind::path), path_library.names[2], "Mine"));
    EXPECT_EQ(path_library.current, "Mine");

    const std::unique_ptr<LibraryFile> scripts = open_current(LibraryKind::script);
    for (const std::string name : {"First", "Second"})
        ASSERT_TRUE(end_session(*scripts->sessions, open_session_entry_for_writing(*scripts->sessions, name)));
    // The entries were written straight into the sessions, so the program's list is brought up to
    // date before one is selected by name.
    show_changed_script_library();
    ASSERT_TRUE(select_script_by_name("Second"));
    ASSERT_TRUE(rename_mover_item(*scripts, "Second", "Mine"));
    EXPECT_EQ(current_script_index(), 1);

    const std::unique_ptr<LibraryFile> other = make_library(LibraryKind::pattern);
    const std::string name = pattern_library.current;
    ASSERT_TRUE(write_floater_record(*other->records, *numbered_picture(8, 10), name));
    // The copy replaces the current pattern under its own name. The new picture is 8 high and 10
    // wide, so a width of 10 shows that the program took it up.
    ASSERT_TRUE(copy_mover_item(*other, name, *open_current(LibraryKind::pattern)));
    EXPECT_EQ(current_pattern.picture->width, 10);
}

TEST_F(Mover, MovesScriptsOfTheOlderForm)
{
    const FileSpec spec = spec_of("Old.SSK"), second = spec_of("New.SSK");
    // Opening the first file as the script library makes it the one that open_current returns
    // below.
    ASSERT_TRUE(create_library_file(spec, type_code("QVSE")) && create_library_file(second, type_code("QVSE")) &&
                open_script_library_file(spec));
    const std::unique_ptr<LibraryFile> own = open_current(LibraryKind::script);
    const std::unique_ptr<LibraryFile> other = open_library_file(LibraryKind::script, second);
    {
        const ResFileScope scope(own->resources);
        mtb_add_resource(std::vector<uint8_t>(8), type_code("RECS"), 7, "Steps");
        mtb_add_resource(std::vector<uint8_t>(8), type_code("RECC"), 8, "");
    }
    ASSERT_TRUE(copy_mover_item(*own, "Steps", *other) && rename_mover_item(*other, "Steps", "Mine") &&
                delete_mover_item(*own, "Steps") && copy_mover_item(*other, "Mine", *own));
    EXPECT_EQ(find_script("Steps"), -1);
    EXPECT_EQ(find_script("Mine"), 0);
    // The chunk left with "Steps" and came back with "Mine". One left behind would make two, and
    // one not copied would make none.
    EXPECT_EQ(count(*own, type_code("RECC")), 1);
}
