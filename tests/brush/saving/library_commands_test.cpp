/*
 * Checks what happens to brush libraries, papers and captured dabs when variants are saved,
 * copied, deleted or captured under bad conditions. The program keeps a list of variants in memory
 * while the file can change beneath it: replace_library() swaps in an edited copy, and
 * exchange_ids() makes remembered ids point at other variants. FullDisk lets writing fail. Answers
 * to alerts and dialogs are queued before the command that asks, and take_messages() then shows
 * what was asked or told.
 */
#include "brush/saving/library_commands.h"

#include "brush/dabs/captured_dab.h"
#include "brush/paper/paper_library.h"
#include "brush/saving/pen_pack.h"
#include "brush/saving/resource_changes.h"
#include "brush/settings/variant_saving.h"

#include "brush/brush_in_hand.h"
#include "materials/images/patterns.h"

#include <csignal>
#include <filesystem>
#include <sys/resource.h>

using namespace canvora;

namespace {

struct Libraries : BrushInHand {
    // The id as the program remembers it. After replace_library() the file may hold another
    // variant, or none, under this id, and the tests build on that difference.
    static int16_t variant_id() { return brush_choice.variants[size_t(brush_choice.variant)].id; }
};

// As a sync program does it that brings the library from another computer.
template <class Change> void replace_library(Change change)
{
    // The change is made in a copy, which is then renamed over the library. The path thus leads to
    // a different file afterwards, while a file opened before would still show the old contents.
    const std::string path = res_file_path(brush_library.resources), newer = path + ".newer";
    std::filesystem::copy_file(path, newer);
    // Makes the copy the current resource file, so that resource calls inside `change` reach the
    // copy and not the library in use.
    const ResFileScope scope(mtb_open_res_file(newer, true));
    change();
    // Closed before the rename, so that a finished file takes the library's place.
    ASSERT_TRUE(mtb_close_res_file(mtb_current_res_file()));
    std::filesystem::rename(newer, path);
}

// The resources that share a variant's id. The variant itself comes first, and tests use index 0
// for it.
constexpr uint32_t types_of_variants[] = {type_code("QVVG"), captured_dab_type, built_dabs_type};

void exchange_ids(int16_t a, int16_t b)
{
    for (const uint32_t type : types_of_variants) {
        const auto take = [&](int16_t id) {
            Resource* resource = mtb_get_resource(type, id);
            const std::vector<uint8_t> data = resource ? resource->data : std::vector<uint8_t>();
            mtb_remove_resource(resource);
            return data;
        };
        // Both are taken out before either is put back, so that no id is in use when it is added
        // again. A type that one variant lacks comes back as empty data and is then lacking under
        // the other id.
        const std::vector<uint8_t> of_a = take(a), of_b = take(b);
        for (const auto& [id, data] : {std::pair(a, of_b), std::pair(b, of_a)})
            if (!data.empty())
                mtb_add_resource(data, type, id, brush_choice.brush);
    }
}

// No file can grow beyond a few bytes while this lives.
struct FullDisk {
    rlimit before;
    FullDisk()
    {
        // Going over the limit raises SIGXFSZ, which would end the process. Ignored, it lets the
        // write fail with an error that the program can handle.
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &before);
        // Only the soft limit goes down, to 1000 bytes. Keeping the hard one allows the destructor
        // to raise it again.
        const rlimit small = {1000, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
};

}  // namespace

TEST_F(Libraries, LoseAVariantOnlyWhenTheUserAgrees)
{
    ASSERT_TRUE(choose_brush_in_drawer("Stamps") && switch_brush_variant(1));
    // No answer is queued, and the variant stays: the question alone must not delete anything.
    EXPECT_FALSE(delete_brush_variant());
    EXPECT_EQ(take_messages(), Texts{"Delete the saved variant “Splashes” of the brush “Stamps”?"});
    // Three variants shrink to two and then one, and after each deletion the first one left is
    // chosen.
    for (int left = 2; left >= 1; --left) {
        answer_alert(1);
        ASSERT_TRUE(delete_brush_variant());
        EXPECT_EQ(int(brush_choice.variants.size()), left);
        EXPECT_EQ(brush_choice.variant, 0);
    }
    EXPECT_EQ(current_variant_name(), "Leaves");
    EXPECT_FALSE(delete_brush_variant());
    EXPECT_EQ(take_messages().back(), "The only variant of a brush can't be deleted. The Brush Mover deletes whole brushes.");
}

TEST_F(Libraries, ChangeTheVariantInUseAfterAnotherProgramHasReplacedTheFile)
{
    const auto is_built = [](std::string_view name) {
        const std::vector<LibraryVariant> variants = variants_of_brush("Stamps");
        // Looks the id up in the file by name, since remembered ids are what this test makes
        // wrong. The name has to be there, as the result of the search is used directly.
        return !find_pen_pack(std::ranges::find(variants, name, &LibraryVariant::name)->id).empty();
    };
    const auto exchange = [] {
        // Swaps the variant in use with a neighbour in the file. A command that went by the
        // remembered id would now change “Leaves” instead of “Splashes”.
        replace_library([] { exchange_ids(variant_id(), brush_choice.variants[brush_choice.variant == 0 ? 1 : 0].id); });
    };
    const auto choose = [](const char* brush) {
        return select_brush_variant_by_names({brush_library.file, brush, "Splashes"}, false);
    };
    ASSERT_TRUE(choose("Stamps"));
    const int spacing = current_brush.method.spacing;
    const std::vector<uint8_t> tip = captured_dab.data;

    current_brush.method.spacing = 0x5000;
    exchange();
    ASSERT_TRUE(save_pen_pack());
    EXPECT_TRUE(is_built("Splashes"));
    EXPECT_FALSE(is_built("Leaves"));

    exchange();
    // Has to take the settings and the built dabs of the variant with this name: the spacing
    // returns to the stored one, and the pack saved a moment ago is gone.
    ASSERT_TRUE(restore_default_variant());
    EXPECT_FALSE(is_built("Splashes"));
    EXPECT_EQ(current_variant_name(), "Splashes");
    EXPECT_EQ(current_brush.method.spacing, spacing);

    exchange();
    ASSERT_TRUE(copy_variant_to_brush("Pens") && choose("Pens"));
    EXPECT_EQ(captured_dab.data, tip);

    ASSERT_TRUE(choose("Stamps"));
    exchange();
    answer_alert(1);
    ASSERT_TRUE(delete_brush_variant());
    // “Splashes” is gone and the two others are left. The failed choice below reports nothing, so
    // the single message is the question about deleting.
    EXPECT_EQ(brush_choice.variants.size(), 2u);
    EXPECT_FALSE(choose("Stamps"));
    EXPECT_EQ(take_messages().size(), 1u);

    ASSERT_TRUE(choose("Pens"));
    // The variant vanishes from the file while it is still in the list. The user agrees to delete
    // it, but the command has to notice that there is nothing to delete.
    replace_library([] { mtb_remove_resource(mtb_get_resource(types_of_variants[0], variant_id())); });
    answer_alert(1);
    EXPECT_FALSE(delete_brush_variant());
    EXPECT_EQ(take_messages().back(), "The brush “Pens” in “" + brush_library.file.name + "” has no variant “Splashes”.");
}

TEST_F(Libraries, KeepWhatIsSavedInABrushThatAnotherProgramHasRemoved)
{
    const auto remove_brush = [](std::string_view brush) {
        replace_library([&] {
            for (const uint32_t type : {types_of_variants[0], types_of_variants[1], type_code("PICT"), type_code("QVBI")})
                while (Resource* resource = mtb_get_named_resource(type, brush))
                    mtb_remove_resource(resource);
        });
    };
    ASSERT_TRUE(choose_brush_in_drawer("Pens"));
    remove_brush("Pens");
    EXPECT_FALSE(restore_default_variant());
    EXPECT_EQ(take_messages(), Texts{"The library “" + brush_library.file.name + "” has no brush “Pens”."});
    // Saving into a brush that is gone from the file makes it anew, so the user's settings aren't
    // lost. The list is read again before the brush is looked for.
    ASSERT_TRUE(save_brush_variant_resource("Mine", false));
    list_library_brushes();
    EXPECT_TRUE(choose_brush_in_drawer("Pens"));
    EXPECT_EQ(current_variant_name(), "Mine");

    remove_brush("Stamps");
    ASSERT_TRUE(copy_variant_to_brush("Stamps"));
    list_library_brushes();
    EXPECT_TRUE(choose_brush_in_drawer("Stamps"));
}

TEST_F(Libraries, LoseNoVariantForWhichNobodyWasAsked)
{
    constexpr uint32_t variant_type = types_of_variants[0];
    ASSERT_TRUE(choose_brush_in_drawer("Stamps") && switch_brush_variant(0));
    const std::vector<LibraryVariant> variants = brush_choice.variants;
    // Memory still lists several variants, but the file keeps only the first. The user agreed to
    // lose one of several, which is no longer true, so the rule about the only variant has to win.
    replace_library([&] {
        for (size_t i = 1; i < variants.size(); ++i)
            mtb_remove_resource(mtb_get_resource(variant_type, variants[i].id));
    });
    answer_alert(1);
    EXPECT_FALSE(delete_brush_variant());
    EXPECT_EQ(take_messages().back(), "The only variant of a brush can't be deleted. The Brush Mover deletes whole brushes.");

    replace_library([&] {
        const std::vector<uint8_t> data = mtb_get_resource(variant_type, variants[0].id)->data;
        // A variant of the same name appears in “Pens” behind the program's back. Nobody was asked
        // about replacing it, so the copy has to go beside it and two bear the name.
        mtb_add_resource(data, variant_type, mtb_unique_id(variant_type), "Pens");
    });
    ASSERT_TRUE(copy_variant_to_brush("Pens"));
    EXPECT_EQ(std::ranges::count(variants_of_brush("Pens"), variants[0].name, &LibraryVariant::name), 2);
}

TEST_F(Libraries, TakeTheSettingsInUseForABrushThatIsSavedAgain)
{
    new_document(40, 40);
    ASSERT_TRUE(choose_brush_in_drawer("Pens"));
    current_brush.method.spacing = 0x5000;
    // Answers are used in this order: the name “Oils”, no to replacing the brush, the dialog again
    // with the name kept, then yes. The two messages counted are the two questions.
    answer_dialog([](Dialog* dialog) {
        mtb_set_dialog_item_text(dialog, 3, "Oils");
        return 1;
    });
    answer_alert(2);
    answer_dialog([](Dialog* dialog) {
        EXPECT_EQ(mtb_get_dialog_item_text(dialog, 3), "Oils") << "the name is still there";
        return 1;
    });
    answer_alert(1);
    run("Save Brush");
    EXPECT_EQ(take_messages().size(), 2u);
    EXPECT_EQ(brush_choice.brush + current_variant_name(), "OilsOils");
    // The settings in use are saved over the old brush, not read back from it.
    EXPECT_EQ(current_brush.method.spacing, 0x5000);
}

TEST_F(Libraries, OfferToDiscardBuiltVariantsWhenTheyAreFull)
{
    ASSERT_TRUE(choose_brush_in_drawer("Pens"));
    const int16_t pen = variant_id();
    {
        ResourceChanges changes(brush_library.resources);
        // 0xE00000 bytes, 14 MB, of built dabs for one pen leave no room for another pack. Saving
        // first fails without an answer and changes nothing; once the user agrees, the old pack
        // goes and the new one is stored.
        changes.put(std::vector<uint8_t>(0xE00000), built_dabs_type, pen, "Pens");
        ASSERT_TRUE(changes.write());
    }
    ASSERT_TRUE(choose_brush_in_drawer("Oils"));
    EXPECT_FALSE(save_pen_pack());
    EXPECT_TRUE(find_pen_pack(variant_id()).empty());
    answer_alert(1);
    EXPECT_TRUE(save_pen_pack());
    EXPECT_EQ(take_messages().size(), 2u);
    EXPECT_TRUE(find_pen_pack(pen).empty());
    EXPECT_FALSE(find_pen_pack(variant_id()).empty());
}

TEST_F(Libraries, StayAsTheyWereWhenTheDiskIsFull)
{
    ASSERT_TRUE(choose_brush_in_drawer("Stamps") && switch_brush_variant(1));
    const BrushSettings stored = current_brush;
    const std::vector<uint8_t> dab = captured_dab.data, paper = read_library_paper(0)->bytes;
    // Differs from the stored settings, so a save that got through in part would show in the
    // comparison below.
    current_brush.dab.flags = 0;
    bool done[4];
    new_document(20, 20);
    {
        const FullDisk full;
        for (int i = 0; i < 5; ++i)
            answer_alert(1);
        done[0] = save_brush_variant_resource("Splashes", false);
        done[1] = delete_brush_variant();
        done[2] = add_paper_to_library({1, 1, {7}}, std::string(paper_names()[0]));
        done[3] = save_brush("New");
    }
    EXPECT_FALSE(done[0] || done[1] || done[2] || done[3]);
    EXPECT_EQ(take_messages().size(), 5u) << "a question, and a failure each";
    list_library_brushes();
    EXPECT_FALSE(std::ranges::count(brush_library.brushes, "New")) << "without its variant it is no brush";
    // Another brush is chosen in between, so that “Stamps” is loaded anew and doesn't just stay as
    // it is in memory.
    ASSERT_TRUE(choose_brush_in_drawer("Pens") && choose_brush_in_drawer("Stamps"));
    EXPECT_EQ(current_variant_name(), "Splashes");
    EXPECT_EQ(current_brush, stored);
    EXPECT_EQ(captured_dab.data, dab);
    ASSERT_EQ(paper_names()[0], paper_choice.name);
    EXPECT_EQ(read_library_paper(0)->bytes, paper);
}

TEST_F(Libraries, AScriptCapturesOnlyASelectedRectangle)
{
    fill(new_document(40, 40), [](int x, int) { return x < 12 ? 0xFF000000 : 0xFFFFFFFF; });
    ASSERT_TRUE(play("capture_brush"));
    EXPECT_TRUE(captured_dab.data.empty());
    ASSERT_TRUE(play("rectangle_selection top 5 left 10 bottom 6 right 14\ncapture_brush"));
    // The selection is one row of four pixels: columns 10 and 11 are black and give 255, 12 and 13
    // white and give 0. It is centered in a 4 by 4 square as its second row.
    EXPECT_EQ(captured_dab.data, (std::vector<uint8_t>{0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}))
        << "a square, since dabs are";

    ASSERT_TRUE(play("rectangle_selection top 20 left 20 bottom 30 right 30\nwet_paint on\ncolor red 0 green 0 blue 0"));
    use_brush(wet_paint_method, 3);
    // The stroke runs down column 25 through the selection. The image below stays white there, so
    // any level above 0 must come from the wet layer.
    ASSERT_TRUE(play(line(25, 10, 25, 39) + "capture_brush"));
    EXPECT_TRUE(std::ranges::any_of(captured_dab.data, [](uint8_t level) { return level > 0; })) << "wet paint is seen too";

    const struct { const char* command; int name_item; } captures[] = {{"Capture Texture", 3}, {"Capture Pattern", 8}};
    for (const auto& capture : captures) {
        // The two dialogs have the name in different items, 3 and 8. The number is copied into the
        // answer, which is called later from inside the command.
        answer_dialog([item = capture.name_item](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, item, "Wet");
            return 1;
        });
        run(capture.command);
    }
    const auto paper = std::ranges::find(paper_names(), "Wet") - paper_names().begin();
    EXPECT_TRUE(std::ranges::any_of(read_library_paper(int(paper))->bytes, [](uint8_t level) { return level < 250; }));
    // The selection starts at column 20, so pixel 5 of the pattern is column 25, under the stroke.
    EXPECT_NE(get_picture_pixel(*current_pattern.picture, 5, 5) & 0xFFFFFF, 0xFFFFFFu);
}
