/*
 * Checks how brushes and their variants are chosen, saved, found by scripts and brought back from
 * a recorded state. The fixture writes a small library file in which the spacing tells the
 * variants apart, so that one number shows which was loaded. Reopening the library shows what
 * reached the file and what was only in memory. What the program records is caught in a memory
 * recording, and messages and alert answers go through globals, so tests can compare the exact
 * lines and questions. Several tests play a recording back and compare the settings it leaves.
 */
#include "brush/settings/brush_choice.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/bristles.h"
#include "brush/dabs/captured_dab.h"
#include "brush/saving/library_commands.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/variant_saving.h"
#include "color/active_colors.h"
#include "foundation/basics/random.h"
#include "platform/base/bytes.h"
#include "shell/documents/document_scripts.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/tools.h"

#include "brush/brush_commands.h"
#include "brush/canvas.h"
#include "picture/compositing/wet_rows.h"
#include "picture/feature_hooks.h"
#include "script/play_lines.h"
#include "shell/menus.h"

#include <filesystem>
#include <fstream>

using namespace canvora;

namespace {

// A library with two brushes. Each variant has its own spacing.
struct Brushes : Canvas {
    FileSpec file = path_to_spec(user_data_folder() + "Mine.BRS");
    std::unique_ptr<Recording> heard = create_memory_recording();

    static void SetUpTestSuite()
    {
        register_brush_commands();
        register_document_scripts();
    }
    Brushes()
    {
        // A file left from another test would add its variants to these, as add() extends a file
        // that is there.
        std::filesystem::remove(file_path(file));
        add("Chalk", "Blunt", 0.1);
        add("Chalk", "Sharp", 0.2);
        add("Pen", "Fine", 0.3);
        EXPECT_TRUE(open_brush_library_file(file));
        EXPECT_TRUE(choose_brush_in_drawer("Pen"));
        // Turned on last, so that the choice made while setting up isn't recorded.
        heard->active = true;
    }
    ~Brushes() override
    {
        close_brush_library();
        // Choice and tool are globals and would otherwise reach the next test.
        brush_choice = {};
        set_current_tool(brush_tool);
    }

    // Numbers of variants go up, so that they stay in this order.
    void add(const char* brush, const char* name, double spacing, int flags = 0)
    {
        BrushVariant variant;
        variant.name = name;
        variant.flags = uint16_t(flags);
        variant.method.spacing = fixed(spacing);
        const std::string path = file_path(file);
        ASSERT_TRUE(mtb_create_res_file(path));
        const ResFile library = mtb_open_res_file(path, true);
        // Counted before adding, so ids run 1, 2, 3 in the order of the calls. The library in use
        // isn't told of the new variant; a test has to call reopen() to see it.
        const int count = mtb_count_resources(type_code("QVVG"));
        ASSERT_TRUE(mtb_add_resource(write_brush_variant(variant), type_code("QVVG"), int16_t(count + 1), brush));
        // A brush needs one picture however many variants it has, so it goes in with the first of
        // them.
        if (!mtb_get_named_resource(type_code("PICT"), brush))
            mtb_add_resource(make_stored_picture(std::vector<uint32_t>(4, 0x123456), 2, 2),
                             type_code("PICT"), int16_t(count), brush);
        ASSERT_TRUE(mtb_close_res_file(library));
    }
    void reopen()
    {
        // What is right after this came from the file, as the library is read from the start.
        close_brush_library();
        ASSERT_TRUE(open_brush_library_file(file));
    }
    std::string recorded()
    {
        // Also empties the recording, so the next call gives only what was recorded since. Tests
        // call it and drop the result for that reason.
        const std::string lines = recorded_lines(*heard);
        heard->tokens.clear();
        return lines;
    }
    // Rounded to hundredths, because a fixed-point number holds 0.1 only nearly and the tests
    // compare for equality.
    static double spacing() { return std::round(current_brush.method.spacing * 100.0 / fixed_one) / 100; }
};

}  // namespace

TEST_F(Brushes, EachRemembersItsVariant)
{
    EXPECT_EQ(brush_library.brushes, (std::vector<std::string>{"Chalk", "Pen"}));
    EXPECT_EQ(spacing(), 0.3);
    // Another tool is set first to show that choosing a brush turns to the brush tool.
    set_current_tool(dropper_tool);
    recorded();
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Blunt");
    EXPECT_EQ(current_tool, brush_tool);
    EXPECT_EQ(recorded(), "variant \"Mine.BRS\" \"Chalk\" \"Blunt\"\n");
    EXPECT_TRUE(switch_brush_variant(1));
    EXPECT_EQ(spacing(), 0.2);
    EXPECT_TRUE(choose_brush_in_drawer("Pen"));
    // The switch to “Sharp” has to be in the file by now, as memory is read anew.
    reopen();
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Sharp");

    // An index past the end fails without a word, a wrong name with a message. Neither changes
    // what is in use.
    EXPECT_FALSE(switch_brush_variant(2));
    EXPECT_FALSE(choose_brush_in_drawer("Feather"));
    EXPECT_EQ(Messages::told, std::vector<std::string>{"The library has no item “Feather”."});
    EXPECT_EQ(current_variant_name(), "Sharp");
}

TEST_F(Brushes, KeepWhatTheUserSaves)
{
    ASSERT_TRUE(choose_brush_in_drawer("Chalk") && switch_brush_variant(1));
    current_brush.method.spacing = fixed(0.5);
    set_color(ColorSide::current, 0x123456);
    // With true the color is saved too. It is set to 0 before reopening, so 0x123456 can only come
    // from the file.
    EXPECT_TRUE(save_brush_variant_resource("Red", true));
    EXPECT_TRUE(Messages::told.empty());
    set_color(ColorSide::current, 0);
    reopen();
    ASSERT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Red");
    EXPECT_EQ(spacing(), 0.5);
    EXPECT_EQ(current_color(), 0x123456u);
    set_color(ColorSide::current, 0);

    // A new name needs no question, and a taken one asks. The first answer agrees; answer 2, set
    // below, refuses.
    EXPECT_TRUE(may_replace_variant("Chalk", "New") && may_replace_variant("Chalk", "Blunt"));
    EXPECT_TRUE(save_brush_variant_resource("Blunt", false));
    EXPECT_EQ(Messages::told, std::vector<std::string>{"This brush has a saved variant of that name. Replace it?"});
    alert_answer = [](int16_t, const std::string&) { return 2; };
    EXPECT_FALSE(may_replace_variant("Chalk", "Sharp"));
    reopen();
    ASSERT_TRUE(choose_brush_in_drawer("Chalk"));
    // Still “Blunt”, “Sharp” and “Red”: replacing keeps the count and the place in the list.
    EXPECT_EQ(brush_choice.variants.size(), 3u);
    EXPECT_EQ(brush_choice.variant, 0) << "in the place of the old one";
    EXPECT_EQ(spacing(), 0.5);
    ASSERT_TRUE(switch_brush_variant(1));
    EXPECT_EQ(spacing(), 0.2);
}

TEST_F(Brushes, OfOthersMayBeMarkedInOddWays)
{
    add("Chalk", "Late", 0.4, variant_selected);
    add("Chalk", "Later", 0.5, variant_selected);
    // Three variants are marked as the selected one. The last marked one that isn't made for a
    // plug-in wins, which is “Later”. The plug-in one stays in the list at index 4, but switching
    // to it fails with a message.
    add("Chalk", "Made for a plug-in", 0.6, variant_selected | variant_has_brush_plugin);
    reopen();
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Later");
    EXPECT_TRUE(switch_brush_variant(0));
    EXPECT_FALSE(switch_brush_variant(4));
    EXPECT_EQ(Messages::told.size(), 1u);
    reopen();
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Blunt") << "only one is marked now";
}

TEST_F(Brushes, AreChosenFromMenus)
{
    add("Chalk", "Made for a plug-in", 0.4, variant_has_brush_plugin);
    // The name "-" would read as a dividing line in a menu, so it has to appear as a dash.
    // “Old|New…” must likewise stay one item.
    add("Chalk", "-", 0.5);
    add("Chalk", "Old|New…", 0.6);
    reopen();
    add_program_menus();
    EXPECT_TRUE(choose_brush_in_drawer("Pen"));
    // Checked items in [ ], disabled ones in ( ).
    const auto shown = [](int16_t id) {
        // Checks and enabling are brought up to date first, as the menus may lag behind the
        // choice.
        update_now();
        std::string texts;
        for (const MenuItem& item : mtb_get_menu_handle(id)->items)
            texts += item.checked ? '[' + item.text + "] " : item.enabled ? item.text + ' ' : '(' + item.text + ") ";
        return texts;
    };
    EXPECT_EQ(shown(brushes_menu), "Chalk [Pen] (-) Library… ");
    EXPECT_EQ(shown(variants_menu), "[Fine] ");

    recorded();
    do_menu_command({brushes_menu, 1}, 0);
    // Menu items count from 1, so item 5 is the variant with index 4. Going through the brush
    // first records two lines, one for the brush's own variant and one for the chosen.
    do_menu_command({variants_menu, 5}, 0);
    EXPECT_EQ(spacing(), 0.6);
    EXPECT_EQ(recorded(), "variant \"Mine.BRS\" \"Chalk\" \"Blunt\"\nvariant \"Mine.BRS\" \"Chalk\" \"Old|New…\"\n");
    EXPECT_EQ(shown(brushes_menu), "[Chalk] Pen (-) Library… ");
    EXPECT_EQ(shown(variants_menu), "Blunt Sharp (Made for a plug-in) – [Old|New…] ");

    play_lines("variant \"Mine.BRS\" \"Pen\" \"Fine\"\n");
    EXPECT_EQ(shown(variants_menu), "[Fine] ");

    BrushVariant sent;
    sent.name = "Broad";
    // Variants that arrive from elsewhere show up in the menus, but the brush and variant in use
    // stay the same.
    EXPECT_TRUE(add_brush_variant({file, "Pen", "Broad"}, write_brush_variant(sent)));
    EXPECT_TRUE(add_brush_variant({file, "Feather", "Broad"}, write_brush_variant(sent)));
    EXPECT_EQ(shown(brushes_menu), "Chalk [Pen] Feather (-) Library… ");
    EXPECT_EQ(shown(variants_menu), "[Fine] Broad ");

    // A function key can't keep which item was meant.
    capture_menu_choices([](MenuChoice) {});
    EXPECT_FALSE(mtb_is_menu_item_enabled(mtb_get_menu_handle(variants_menu), 1));
    // The hook is shared by later tests, so it has to be taken off again.
    capture_menu_choices(nullptr);
}

TEST_F(Brushes, LibrariesThatCannotBeReadStayAsTheyAre)
{
    const auto write = [](const char* name, const std::string& bytes) {
        std::ofstream(user_data_folder() + name, std::ios::binary) << bytes;
        return path_to_spec(user_data_folder() + name);
    };
    std::ifstream in(file_path(file), std::ios::binary);
    const std::string good{std::istreambuf_iterator<char>(in), {}};
    std::string without_brushes = good;
    // Changes the type of each variant, so the file is still a proper library but has no brushes
    // in it. Each hit loses its first letter, so the search moves on and ends.
    for (size_t at; (at = without_brushes.find("QVVG")) != std::string::npos;)
        without_brushes[at] = 'X';
    for (const std::string& bytes : {std::string(), std::string("text"), good.substr(0, good.size() / 2), without_brushes}) {
        SCOPED_TRACE(bytes.size());
        const FileSpec damaged = write("Damaged.BRS", bytes);
        Messages::told.clear();
        EXPECT_FALSE(open_brush_library_file(damaged));
        EXPECT_EQ(Messages::told.size(), 1u);
        // A failed opening has to leave the old library in use and working, and the damaged file
        // at its old size.
        EXPECT_EQ(brush_library.file, file);
        EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
        EXPECT_EQ(std::filesystem::file_size(file_path(damaged)), bytes.size());
    }
    EXPECT_FALSE(open_brush_library_file(path_to_spec(user_data_folder() + "Missing.BRS")));

    // Wild bytes in the records of a library that opens.
    for (int i = 0; i < 50; ++i) {
        std::string wild = good;
        // The first 200 bytes stay, so that many of these files get past opening. Refusal is fine
        // too; nothing is expected beyond living through it.
        for (int changes = 0; changes < 20; ++changes)
            wild[200 + random() % (wild.size() - 200)] = char(random());
        if (!open_brush_library_file(write("Wild.BRS", wild)))
            continue;
        // Goes over a copy of the names, as choosing a brush may change the list.
        for (const std::string& brush : std::vector(brush_library.brushes))
            choose_brush_in_drawer(brush);
        close_brush_library();
        brush_choice = {};
    }
}

TEST_F(Brushes, ComeFromTheProgramWhenTheUsersAreDamaged)
{
    const std::string path = user_data_folder() + "Canvora.BRS";
    std::ofstream(path) << "damaged";
    general_prefs.brush_library = "Canvora.BRS";
    open_default_brush_library();
    EXPECT_FALSE(Messages::told.empty());
    EXPECT_GE(brush_library.brushes.size(), 10u);
    EXPECT_EQ(brush_choice.brush, brush_library.brushes.front());
    EXPECT_EQ(current_brush, BrushSettings()) << "the first one is the brush that is there without a library";
    // The seven bytes of "damaged" are still there: falling back on the program's own library must
    // not write over the user's file.
    EXPECT_EQ(std::filesystem::file_size(path), 7u);
    for (const std::string& brush : std::vector(brush_library.brushes)) {
        EXPECT_TRUE(choose_brush_in_drawer(brush));
        for (int i = 0; i < int(brush_choice.variants.size()); ++i) {
            EXPECT_TRUE(switch_brush_variant(i));
            // Goes through the whole library that comes with the program, so a variant that can't
            // paint is named here.
            EXPECT_TRUE(brush_can_paint()) << current_variant_name();
        }
    }
    close_brush_library();
    std::filesystem::remove(path);
}

TEST_F(Brushes, AreFoundByScriptsOrMissed)
{
    recorded();
    EXPECT_EQ(play_lines("variant \"Mine.BRS\" \"Chalk\" \"Sharp\"\n"), "variant \"Mine.BRS\" \"Chalk\" \"Sharp\"\n");
    EXPECT_EQ(spacing(), 0.2);
    EXPECT_TRUE(Messages::told.empty());

    // The user answers that the script may go on without it.
    EXPECT_EQ(play_lines("variant \"Mine.BRS\" \"Feather\" \"Soft\"\n"), "");
    EXPECT_EQ(Messages::told.size(), 1u);
    EXPECT_EQ(spacing(), 0.2);
    alert_answer = [](int16_t, const std::string&) { return 2; };
    // Answer 2 stops the script, which is why this call passes false.
    EXPECT_EQ(play_lines("variant \"Other\" \"Chalk\" \"Sharp\"\n", false), "");
}

TEST_F(Brushes, WantedByNameMayBeMissing)
{
    add("Chalk", "Fine", 0.4);
    reopen();
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_TRUE(switch_brush_variant(1));
    const FileSpec gone = path_to_spec(user_data_folder() + "Gone.BRS");
    // The cases run on from each other. From “Sharp”, a missing brush leads to the variant of the
    // same name in the brush in use; a missing variant leads to the first one; a missing library
    // leaves “Blunt” from the case before, though “Chalk” has a “Fine” too.
    const struct { BrushName wanted; const char* taken; const char* told; } cases[] = {
        {{file, "Feather", "Fine"}, "Fine", "The library “Mine.BRS” has no brush “Feather”."},
        {{file, "Chalk", "Worn"}, "Blunt", "The brush “Chalk” in “Mine.BRS” has no variant “Worn”."},
        {{gone, "Pen", "Fine"}, "Blunt", "The script needs the brush “Pen” of the library “Gone.BRS”."},
    };
    for (const auto& c : cases) {
        for (const bool report : {false, true}) {
            SCOPED_TRACE(c.told);
            recorded();
            Messages::told.clear();
            EXPECT_FALSE(select_brush_variant_by_names(c.wanted, report));
            EXPECT_EQ(brush_choice.brush, "Chalk");
            EXPECT_EQ(current_variant_name(), c.taken);
            // `report` decides only whether the user is told; what is taken instead is the same,
            // and nothing is recorded.
            EXPECT_EQ(std::ranges::count(Messages::told, c.told), report ? 1 : 0);
            EXPECT_EQ(recorded(), "");
        }
    }
    EXPECT_TRUE(choose_brush_in_drawer("Chalk"));
    EXPECT_EQ(current_variant_name(), "Sharp") << "what the user chose";
}

TEST_F(Brushes, OfScriptsNeedWhatTheyPaintOn)
{
    open(10, 10);
    current_brush.method.method = 22;
    // The picture has no wet layer, but the brush left in use has the wet method 22. There are two
    // messages: the missing variant, then what the brush needs.
    play_lines("variant \"Mine\" \"Feather\" \"Soft\"\n", false);
    ASSERT_EQ(Messages::told.size(), 2u) << "the user goes on with the brush from before, a wet one";
    EXPECT_NE(Messages::told[1].find("Wet Paint"), std::string::npos);
}

TEST_F(Brushes, LibrariesOfScriptsAreOnlyNames)
{
    const auto script = create_memory_recording();
    TextCursor line;
    line.rest = "variant \"Canvora.BRS\" \"Pen\" \"Fine\"";
    // The name of the program's own library is turned into a common one in a script, so another
    // user's program can find its own copy.
    ASSERT_TRUE(put_script_line(line, *script));
    EXPECT_EQ(recorded_lines(*script), "variant \"Canvora Brushes\" \"Pen\" \"Fine\"\n") << "as every program knows it";

    const std::string outside = user_data_folder() + "../Outside.BRS", path = user_data_folder() + "body.txt";
    alert_answer = [](int16_t, const std::string&) { return 2; };
    // A script that carries a variant names the library to put it in. Neither a relative path nor
    // a whole one may make a file outside the user's folder, and playing it has to fail.
    for (const std::string& name : {std::string("../Outside"), outside}) {
        SCOPED_TRACE(name);
        std::string lines = "variant_body \"" + name + "\" \"Pen\" \"Fine\" size 516\n";
        write_hex_data_block(lines, write_brush_variant({}));
        std::ofstream(path) << lines;
        script->tokens.clear();
        ASSERT_TRUE(play_text_script(path_to_spec(path), *script));
        EXPECT_FALSE(play_now(open_memory_session(script->tokens), SessionKind::script));
        EXPECT_FALSE(std::filesystem::exists(outside));

        // Now such a library exists. The relative name is still refused, and the file is removed
        // again, as the next round checks that there is none.
        std::filesystem::copy_file(file_path(file), outside);
        play_lines("variant \"" + name + "\" \"Pen\" \"Fine\"\n", name == outside);      // a whole path may be read
        std::filesystem::remove(outside);
    }
}

// Played into an area twice as wide as the one that was recorded.
TEST_F(Brushes, GrowWithTheAreaOfAScript)
{
    PlaybackState playback;
    playback.maps_coordinates = true;
    // Only the scale across is set, so the sizes that follow are doubled by it.
    playback.mapping.scale_x = 2 * fixed_one;
    const auto play = [&](TokenName name, std::vector<FieldValue> values) {
        const Token token{name.code, name.sub_code, {}};
        EXPECT_TRUE(command_of(token)->execute({token, playback, values}));
    };
    play("variant", {"Mine.BRS", "Chalk", "Sharp"});
    EXPECT_NEAR(current_brush.dab.max_size, 2 * BrushDabSettings().max_size, 100);
    EXPECT_FALSE(dab_set_is_stale());
    play("size_slider", {fixed(1)});
    // The size slider runs on natural logarithms, so twice the size is ln 2 more: 1 becomes about
    // 1.693. Adding is thus right here where the other values are multiplied.
    EXPECT_NEAR(brush_size_sliders(current_brush.dab).size, fixed(1 + std::log(2)), 4);
    play("min_advance_slider", {fixed(3)});
    EXPECT_EQ(current_brush.method.min_spacing, fixed(6));
}

TEST_F(Brushes, TravelWithScripts)
{
    // What a painter elsewhere sends of a brush that isn't here.
    BrushVariant variant;
    // Quotes inside a name are doubled in the script's text, and have to come out single in the
    // library.
    variant.name = "Soft \"down\"";
    variant.method.spacing = fixed(0.7);
    std::vector<uint8_t> stored = write_brush_variant(variant);
    resource_byte_order(type_code("QVVG"), 0, stored, true);
    std::string lines = "variant_body \"Mine\" \"Feather\" \"Soft \"\"down\"\"\" size 516\n";
    write_hex_data_block(lines, stored);
    const auto script = create_memory_recording();
    const std::string path = user_data_folder() + "body.txt";
    std::ofstream(path) << lines << "variant \"Mine\" \"Feather\" \"Soft \"\"down\"\"\"\n";
    ASSERT_TRUE(play_text_script(path_to_spec(path), *script));
    EXPECT_TRUE(play_now(open_memory_session(script->tokens), SessionKind::script));
    // “Feather” joins “Chalk” and “Pen”, and the variant line at the end of the script picks it.
    EXPECT_EQ(brush_library.brushes.size(), 3u);
    EXPECT_EQ(spacing(), 0.7);

    const ResFile library = mtb_open_res_file(file_path(file), true);
    const int before = mtb_count_resources(type_code("QVVG"));
    EXPECT_TRUE(play_now(open_memory_session(script->tokens), SessionKind::script));
    // Playing may have made another resource file the current one, and the count has to be of this
    // one, as before.
    mtb_use_res_file(library);
    EXPECT_EQ(mtb_count_resources(type_code("QVVG")), before) << "once is enough";
    mtb_close_res_file(library);
    EXPECT_TRUE(Messages::told.empty());
}

TEST_F(Brushes, StateTellsWhatTheUserChanged)
{
    const auto state = [] {
        const auto recording = create_memory_recording();
        put_brush_state(*recording);
        std::string lines = recorded_lines(*recording);
        // Cuts off the first line, which names the variant, and leaves what is told on top of it.
        return lines.substr(lines.find('\n') + 1);      // after the variant
    };
    const std::string unchanged = state();
    EXPECT_EQ(unchanged, "use_brush_grid unchecked\nadd_to_mask unchecked\nnew_tool 4\n");
    current_brush.method.opacity = fixed_one / 2;
    // Settings that equal the stored variant aren't written, so only the opacity adds a line.
    EXPECT_EQ(state(), "concentration_slider 50 percent\n" + unchanged);
    set_brush_sizes(current_brush.dab, {fixed(1.25), fixed(0.5)});
    EXPECT_EQ(state(), "size_slider    1.25000\nplus_or_minus_size_slider    0.50000\nbuild\n"
                       "concentration_slider 50 percent\n" + unchanged);

    // The sliders stand where they stood, but the sizes are now those of their rounded values.
    ASSERT_TRUE(switch_brush_variant(0));
    // Sizes go to sliders and back, and the rounding makes them differ a little from the stored
    // ones. The state has to tell them, or playing it would give slightly different sizes.
    set_brush_sizes(current_brush.dab, brush_size_sliders(current_brush.dab));
    EXPECT_EQ(state(), "size_slider    1.70059\nplus_or_minus_size_slider    0.60199\nbuild\n" + unchanged);
}

TEST_F(Brushes, StateOfARunKeepsTheFringeOfItsLastWetBrush)
{
    ASSERT_TRUE(choose_brush_in_drawer("Pen"));
    wet_fringe_value = fixed(0.25);
    const auto recording = create_memory_recording();
    recording->of_run = true;
    put_brush_state(*recording);
    // Changed after recording, so that 0.25 can only come back from the recording.
    wet_fringe_value = fixed_one;
    EXPECT_TRUE(play_now(open_memory_session(recording->tokens), SessionKind::script));
    EXPECT_EQ(wet_fringe_value, fixed(0.25));
}

TEST_F(Brushes, StateBringsTheBrushBackWhicheverIsCurrent)
{
    // Moves about one slider in `one_in`: 3 changes a third of them, 1 changes them all. The brush
    // size is kept to 1 at most.
    const auto change_settings = [&](int one_in) {
        for (const BrushSlider& slider : brush_sliders()) {
            const FieldRange range = slider.row.range;
            const double most = slider.command == "Set Brush Size" ? 1 : range.max;
            if (random() % one_in == 0)
                move_brush_slider(slider, fixed(std::uniform_real_distribution(range.min, most)(random)));
        }
        current_brush.dab.angle_range = 0;      // quick to build
        current_brush.dab.tip_profile = int16_t(1 + random() % 6);
        current_brush.dab.flags = random() % 2 ? dab_is_pixel : 0;
        current_brush.method.method = int16_t(1 + random() % 10);
        current_brush.method.flags = random() % 2 ? method_random_grain : method_soft_bristle_edge;
        current_brush.method.stroke_type = StrokeType(random() % 3);
        current_brush.method.spread_bristles = random() % 2;
    };
    for (int round = 0; round < 20; ++round) {
        const bool has_variant = round % 2;
        SCOPED_TRACE(round);
        ASSERT_TRUE(choose_brush_in_drawer("Pen"));
        change_settings(3);
        if (!has_variant) {
            // Even rounds have no variant to name, so the state has to describe the brush without
            // one to start from.
            brush_choice = {};
            set_brush_sizes(current_brush.dab, {fixed(0.1), fixed(0.9)});
        }
        const BrushSettings before = current_brush;
        const auto recording = create_memory_recording();
        put_brush_state(*recording);

        ASSERT_TRUE(choose_brush_in_drawer("Chalk"));
        // With each slider moved, a setting that the state leaves out keeps a foreign value and
        // fails the comparison.
        change_settings(1);
        EXPECT_TRUE(play_now(open_memory_session(recording->tokens), SessionKind::script));
        // The dryout isn't compared while it is turned off, so its value is taken over from
        // before.
        if (!before.method.dryout_enabled)
            current_brush.method.dryout = before.method.dryout;
        EXPECT_EQ(current_brush, before);
        EXPECT_FALSE(dab_set_is_stale());
    }
}

TEST_F(Brushes, EachEndOfThePenHasItsOwn)
{
    // A default library that isn't there. The eraser end still needs a brush, and gets one with
    // method 15.
    general_prefs.brush_library = "Gone.BRS";
    brush_hooks.switch_tablet_end(true);
    EXPECT_EQ(current_brush.method.method, 15) << "this library has no eraser, the program's own has";
    EXPECT_TRUE(select_brush_variant_by_names({file, "Chalk", "Blunt"}, true));
    // From here brush, changed opacity and clone source belong to the eraser end. Turning the pen
    // puts them aside with it and brings them back on the next turn, though the tool was changed
    // in between.
    current_brush.method.opacity = 7;
    use_clone_type(clone_scale);
    add_clone_source_point({7, 5});
    brush_hooks.switch_tablet_end(false);
    EXPECT_EQ(clone_state.type, clone_normal);
    EXPECT_EQ(spacing(), 0.3);
    set_current_tool(dropper_tool);
    brush_hooks.switch_tablet_end(true);
    EXPECT_EQ(spacing(), 0.1);
    EXPECT_EQ(current_brush.method.opacity, 7) << "with what was changed";
    EXPECT_EQ(clone_state.type, clone_scale);
    EXPECT_EQ(clone_state.source[0].whole, Point(7, 5));
    EXPECT_EQ(clone_state.source_entered, 1);
    EXPECT_EQ(current_tool, brush_tool);
    brush_hooks.switch_tablet_end(false);
    // Turning back restores the tool from before the turn; the brush tool was needed for the
    // eraser end only.
    EXPECT_EQ(current_tool, dropper_tool);
    EXPECT_EQ(spacing(), 0.3) << "for when the brush tool is chosen again";

    set_current_tool(oval_selection_tool);
    brush_hooks.switch_tablet_end(true);
    brush_hooks.switch_tablet_end(false);
    EXPECT_EQ(current_tool, oval_selection_tool) << "not another one of its group";
}

TEST_F(Brushes, CapturedDabsGoWithSavedAndCopiedVariants)
{
    captured_dab = {1, 3, {10, 200, 30}};
    // A dab of 1 by 3 sampled at 1.5 and 0.5, the middle of its second pixel, gives that pixel's
    // level unmixed.
    EXPECT_EQ(sample_captured_dab(0x18000, 0x8000), 200);
    current_brush.dab.flags = dab_is_captured;
    ASSERT_TRUE(save_brush_variant_resource("Stamp", false) && choose_brush_in_drawer("Pen"));
    ASSERT_TRUE(copy_variant_to_brush("Chalk"));
    // Emptied before reopening, so the levels found later come from the variant copied into
    // “Chalk”. It went there from “Pen” only after “Stamp” was saved with its dab.
    captured_dab = {};
    reopen();
    ASSERT_TRUE(select_brush_variant_by_names({file, "Chalk", "Stamp"}, true));
    EXPECT_EQ(captured_dab.data, (std::vector<uint8_t>{10, 200, 30}));

    std::vector<uint8_t> cut = pack_captured_dab(captured_dab);
    // One byte short of what the dab's size calls for. Such data has to give an empty dab, not one
    // whose size goes past its levels.
    cut.pop_back();
    captured_dab = unpack_captured_dab(cut);
    EXPECT_TRUE(captured_dab.data.empty());
}

TEST_F(Brushes, BristlesAreAlwaysTheSameAndDrawNoSharedRandomNumber)
{
    const int32_t seed = random_seed();
    const CoverageGrid grid = point_set_grid({}, 20 * fixed_one, 0, 0, 1);
    // Building the hairs must leave the shared random numbers where they were; otherwise a stroke
    // played back would depend on when its dab was built.
    EXPECT_EQ(random_seed(), seed);
    EXPECT_EQ(point_set_grid({}, 20 * fixed_one, 0, 0, 1).bytes, grid.bytes);
    // Some 50 hairs of about five pixels.
    const auto covered = std::ranges::count_if(grid.bytes, [](uint8_t coverage) { return coverage > 0; });
    // 50 hairs of five pixels make 250. The wide bounds allow for hairs that overlap or cover
    // more.
    EXPECT_TRUE(covered > 150 && covered < 400) << covered;

    // However far apart they stand, a small dab has one.
    const BrushDabSettings thin = {.bristle_thickness = fixed_one / 5, .bristle_hair_scale = 7 * fixed_one};
    for (int size = 1; size < 10; ++size)
        EXPECT_GT(std::ranges::max(point_set_grid(thin, size * fixed_one, 0, 0, 1).bytes), 30) << size;
}
