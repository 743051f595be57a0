/*
 * Tests the preferences file as a whole: values survive a restart, damaged records fall back to
 * usable values, a damaged file is set aside, and a full disk costs nothing. A restart is end
 * followed by start, which closes the file, opens it again and loads all the groups. Since end
 * saves nothing, whatever comes back was written by an explicit save or store. put_record and
 * record reach under the loaders to the raw bytes.
 */
#include "shell/preferences/preferences.h"

#include "foundation/files/byte_order.h"
#include "foundation/files/program_files.h"
#include "platform/base/does_nothing.h"
#include "shell/menus.h"
#include "picture/undo/undo.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"
#include "shapes/shape_preferences.h"
#include "shell/preferences/frame_place.h"
#include "shell/preferences/preferences_file.h"
#include "shell/preferences/saved_folders.h"
#include "shell/tools/brush_cursors.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <sys/resource.h>

using namespace canvora;

namespace {

int alerts = 0;

struct Preferences : testing::Test {
    void SetUp() override
    {
        open_menus();
        resource_byte_order = swap_resource_bytes;
        alerts = 0;
        alert_answer = [](int16_t, const std::string&) { return ++alerts; };
        // Without the folder, each test begins as the first run of the program does.
        std::filesystem::remove_all(user_data_folder());
        start();
    }
    void TearDown() override
    {
        end();
        alert_answer = nullptr;
        resource_byte_order = does_nothing;
        host::close();
    }

    std::string kept_as;
    PreferencesState state = PreferencesState::unusable;

    void start()
    {
        state = open_preferences(kept_as);
        load_all();
    }
    static void end()
    {
        mtb_close_res_file(prefs_res_file);
        prefs_res_file = no_res_file;
    }
    static void load_all()
    {
        load_general_prefs();
        load_undo_levels();
        load_internet_prefs();
        load_saved_folders();
        load_shape_prefs();
    }
};

std::string path_of_preferences() { return user_data_folder() + preferences_name(); }

std::string bytes_of(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Tests call this repeatedly for the same number, and the newest data is what loading then sees.
void put_record(uint32_t type, int16_t id, std::vector<uint8_t> data)
{
    ResFileScope preferences(prefs_res_file);
    ASSERT_TRUE(mtb_add_resource(std::move(data), type, id, ""));
}

// Gives a copy of the bytes. A record that doesn't exist and one without data both come back
// empty.
std::vector<uint8_t> record(uint32_t type, int16_t id)
{
    ResFileScope preferences(prefs_res_file);
    const Resource* found = mtb_get_resource(type, id);
    return found ? found->data : std::vector<uint8_t>();
}

constexpr uint32_t general = type_code("PTRP");

}  // namespace

TEST_F(Preferences, AreKeptBetweenRuns)
{
    EXPECT_EQ(state, PreferencesState::good);
    EXPECT_EQ(undo_levels, 32);                 // as the program comes
    EXPECT_EQ(general_prefs.brush_library, "Canvora.BRS");
    EXPECT_TRUE(general_prefs.full_detail_when_reduced);

    general_prefs.brush_library = "Meine Bürsten.BRS";
    // Names are kept up to 63 characters, so this one comes back shorter.
    general_prefs.color_set = std::string(70, 'x');
    general_prefs.brush_cursor = 33;
    general_prefs.marker_follows_clone_source = general_prefs.full_detail_when_reduced = false;
    general_prefs.warn_when_stroke_misses = general_prefs.half_memory_for_tiles = true;
    general_prefs.color_layout = ColorLayout::rgb;
    // Multiplying first keeps the fraction and gives 2.5.
    general_prefs.floater_margin = 5 * fixed_one / 2;
    general_prefs.size_unit = unit_picas;
    general_prefs.session_keep_days = 10;
    general_prefs.ask_before_committing = general_prefs.tooltips = general_prefs.fast_blending = false;
    general_prefs.swap_volume = "Scratch";
    EXPECT_TRUE(save_general_prefs());
    set_undo_levels(7);
    store_undo_levels();
    library_address = "https://example.org/";
    EXPECT_TRUE(save_internet_prefs());
    shape_prefs.stroke_width = fixed_one;
    shape_prefs.fill_opacity = 100;
    EXPECT_TRUE(save_shape_prefs());
    // Compared again after the restart, to show that opening and loading leave the record as it
    // was written.
    const std::vector<uint8_t> stored = record(general, 2);
    end();
    start();

    EXPECT_EQ(record(general, 2), stored);
    EXPECT_EQ(stored.size(), 431u);
    EXPECT_EQ(stored[1], 0x50);                 // warning, RGB colors
    EXPECT_EQ(general_prefs.brush_library, "Meine Bürsten.BRS");
    EXPECT_EQ(general_prefs.color_set, std::string(63, 'x'));
    EXPECT_EQ(general_prefs.brush_cursor, 33);
    EXPECT_EQ(general_prefs.floater_margin, 5 * fixed_one / 2);
    EXPECT_EQ(general_prefs.size_unit, unit_picas);
    EXPECT_EQ(general_prefs.swap_volume, "Scratch");
    EXPECT_FALSE(general_prefs.ask_before_committing || general_prefs.tooltips || general_prefs.fast_blending);
    EXPECT_EQ(undo_levels, 7);
    EXPECT_EQ(library_address, "https://example.org/");
    EXPECT_EQ(shape_prefs.stroke_width, fixed_one);
    EXPECT_EQ(shape_prefs.fill_opacity, 100);
    EXPECT_EQ(alerts, 0);
}

TEST_F(Preferences, TakeOnlyWholeGeneralRecordsOfTheirVersion)
{
    general_prefs.session_keep_days = 9;
    ASSERT_TRUE(save_general_prefs());
    const std::vector<uint8_t> good = record(general, 2);
    // Stores the good record with one byte and perhaps its length changed, loads it, and returns
    // the days: 9 if the record was taken, 1 if the defaults were used. Number 2 is emptied first,
    // so that it can't hide a record stored under number 1.
    const auto days_with = [&](int16_t id, size_t size, size_t place, uint8_t value) {
        std::vector<uint8_t> data = good;
        data.resize(size);
        data[place] = value;
        put_record(general, 2, {});
        put_record(general, id, data);
        load_general_prefs();
        return general_prefs.session_keep_days;
    };
    // A later version is taken as long as the length is right. One byte more or less, or an
    // earlier version, brings the defaults.
    EXPECT_EQ(days_with(2, 431, 0, 6), 9);
    EXPECT_EQ(days_with(2, 430, 0, 5), 1);
    EXPECT_EQ(days_with(2, 432, 0, 5), 1);
    EXPECT_EQ(days_with(2, 431, 0, 4), 1) << "older than version 5";
    EXPECT_EQ(days_with(2, 431, 1, 4), 1) << "marked as not to be used";
    EXPECT_EQ(days_with(2, 431, 426, 0), 1) << "no days at all";
    // A record under the old number 1 is loaded, moved to number 2 and removed from its old place.
    EXPECT_EQ(days_with(1, 431, 0, 5), 9) << "from its old place";
    EXPECT_EQ(record(general, 2), good);
    EXPECT_TRUE(record(general, 1).empty());
}

TEST_F(Preferences, SurviveDamagedRecords)
{
    // Each kind of record has to exist before it can be damaged, so all of them are stored once.
    set_saved_folder(SavedFolder::documents, path_to_spec(user_data_folder()));
    store_saved_folders();
    store_undo_levels();
    {
        ResFileScope preferences(prefs_res_file);
        mtb_add_resource(new_layout_record(0), layout_type, palette_layout_id(), {});
    }
    ASSERT_TRUE(save_general_prefs() && save_internet_prefs() && save_shape_prefs());

    // Random bytes have no right result, so this checks only that the loaded values stay in the
    // ranges the program can work with. A folder must either exist or be empty.
    const auto load_and_check = [] {
        load_all();
        const host::Area place = load_frame_place();
        EXPECT_LE(place.left, 32767);
        EXPECT_TRUE(undo_levels >= 1 && undo_levels <= max_undo_levels) << undo_levels;
        EXPECT_TRUE(general_prefs.brush_cursor >= 1 && general_prefs.brush_cursor <= 33) << general_prefs.brush_cursor;
        EXPECT_TRUE(general_prefs.size_unit >= unit_pixels && general_prefs.size_unit <= unit_columns);
        EXPECT_TRUE(general_prefs.session_keep_days >= 1 && general_prefs.session_keep_days <= 10);
        EXPECT_TRUE(general_prefs.floater_margin >= 0 && general_prefs.floater_margin <= 50 * fixed_one);
        EXPECT_LE(int(general_prefs.color_layout), 2);
        EXPECT_FALSE(general_prefs.paper_library.empty());
        const FileSpec documents = saved_folder(SavedFolder::documents);
        EXPECT_TRUE(documents == FileSpec{} || std::filesystem::is_directory(folder_path(documents.volume, documents.folder)));
    };
    // The fixed seed makes a failure come back in the next run.
    std::mt19937 random(1);
    const struct { uint32_t type; int16_t id; } records[] = {
        {general, 2}, {type_code("UNPR"), 0}, {type_code("INET"), 1}, {type_code("SVSF"), 0},
        {type_code("SHPF"), 1}, {type_code("PLOC"), palette_layout_id()}};
    for (const auto& row : records) {
        SCOPED_TRACE(type_code_text(row.type));
        const std::vector<uint8_t> good = record(row.type, row.id);
        ASSERT_FALSE(good.empty());
        // Cuts the record at each length from nothing to one byte short, which covers an end in
        // the middle of a field.
        for (size_t size = 0; size < good.size(); ++size) {
            put_record(row.type, row.id, {good.begin(), good.begin() + ptrdiff_t(size)});
            load_and_check();
        }
        for (int round = 0; round < 200; ++round) {
            std::vector<uint8_t> data = good;
            // The start is kept so that loaders don't reject the record at once but go on to the
            // random fields.
            const size_t kept = round % 2 ? 2 : 4;      // version or stamp
            // At least one byte is changed, even in a record no longer than the part to keep: with
            // 2 bytes and 4 to keep, it starts at min(4, 1) = 1.
            for (size_t i = std::min(kept, data.size() - 1); i < data.size(); ++i)
                data[i] = uint8_t(random());
            put_record(row.type, row.id, data);
            load_and_check();
        }
        // Puts the good record back, so that the next kind is tested with all the others whole.
        put_record(row.type, row.id, good);
    }
}

TEST_F(Preferences, ADamagedFileIsPutAside)
{
    // The second round finds .damaged already taken and has to use .damaged2, so the file kept
    // first isn't overwritten. The text ends with the suffix to tell the two apart.
    for (const std::string kept : {".damaged", ".damaged2"}) {
        end();
        std::ofstream(path_of_preferences()) << "a letter to a friend" << kept;
        // Differs from the 32 of the defaults, so the check shows that starting has set it again.
        undo_levels = 3;
        start();
        EXPECT_EQ(state, PreferencesState::replaced);
        EXPECT_EQ(kept_as, preferences_name() + kept);
        EXPECT_EQ(bytes_of(user_data_folder() + kept_as), "a letter to a friend" + kept);
        EXPECT_EQ(undo_levels, 32);
    }
}

TEST_F(Preferences, AFullDiskKeepsTheOldFileAndIsTold)
{
    general_prefs.session_keep_days = 3;
    ASSERT_TRUE(save_general_prefs());
    const std::string before = bytes_of(path_of_preferences());

    // No file may grow beyond 300 bytes.
    rlimit old_limit;
    getrlimit(RLIMIT_FSIZE, &old_limit);
    // Going over the limit raises this signal, which ends the process by default. When it is
    // ignored, the write just fails, as on a full disk.
    const auto old_handler = signal(SIGXFSZ, SIG_IGN);
    // The hard limit stays as it was, because an ordinary process can't raise it again.
    const rlimit small{300, old_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    general_prefs.session_keep_days = 4;
    EXPECT_FALSE(save_general_prefs());
    // The limit holds for the whole process, so it is lifted before anything else is written.
    setrlimit(RLIMIT_FSIZE, &old_limit);
    signal(SIGXFSZ, old_handler);

    EXPECT_EQ(alerts, 1);
    // The old file is unchanged to the byte, so the failed save can't have written over it in
    // place. The new value waits in memory until write_preferences succeeds.
    EXPECT_EQ(bytes_of(path_of_preferences()), before);
    EXPECT_TRUE(write_preferences()) << "with room again, nothing is lost";
    end();
    start();
    EXPECT_EQ(general_prefs.session_keep_days, 4);
}

TEST_F(Preferences, RememberFoldersThatAreStillThere)
{
    // With its final slash this path has 127 bytes, the longest that is remembered. The last case
    // has 128 and is dropped, since a shortened path would name another folder. The cache folder's
    // own path must be shorter than 126, or the subtraction would wrap around.
    const std::string home = user_cache_folder(), longest = home + std::string(126 - home.size(), 'a') + '/';
    const struct { std::string folder; bool remains, remembered; } cases[] = {
        {home + "Bilder für Ä/", true, true},
        {home + "gone/", false, false},
        {longest, true, true},
        {home + std::string(127 - home.size(), 'b') + '/', true, false},    // part of it would be another folder
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.folder);
        std::filesystem::create_directories(c.folder);
        set_saved_folder(SavedFolder::documents, path_to_spec(c.folder + "picture.RIF"));
        store_saved_folders();
        // Removed after it was stored, so it is loading that has to notice that the folder is
        // gone.
        if (!c.remains)
            std::filesystem::remove(c.folder);
        load_saved_folders();
        const FileSpec found = saved_folder(SavedFolder::documents);
        EXPECT_EQ(found == FileSpec{} ? "" : folder_path(found.volume, found.folder), c.remembered ? c.folder : "");
        // No folder was ever set for plug-ins, so they follow the one for documents.
        EXPECT_EQ(saved_folder(SavedFolder::plugin_files), found);
    }
    const FileSpec libraries = saved_folder(SavedFolder::libraries);
    EXPECT_EQ(folder_path(libraries.volume, libraries.folder), user_data_folder());

    const std::string with_libraries = home + "libraries/";
    // There is no call to store_saved_folders here: setting the libraries folder must write the
    // file by itself.
    set_saved_folder(SavedFolder::libraries, path_to_spec(with_libraries));
    EXPECT_NE(bytes_of(path_of_preferences()).find(with_libraries), std::string::npos) << "scripts need it after a crash";
}

TEST(BrushCursors, AreNumberedByShapeAndDirection)
{
    // The number is 1 + 4 * direction + shape, and one more from direction 1 on, so that 5 is left
    // out. For {2, 4} that gives 1 + 16 + 2 + 1 = 20, and for {3, 7} the highest, 33.
    const struct { BrushCursorLook look; int number; int16_t cursor; } cases[] = {
        {{0, 0}, 1, 228}, {{3, 0}, 4, 128}, {{0, 1}, 6, 232}, {{2, 4}, 20, 245}, {{3, 7}, 33, 133}};
    for (const auto& c : cases) {
        EXPECT_EQ(brush_cursor_number(c.look), c.number);
        EXPECT_EQ(brush_cursor_look(c.number), c.look);
        EXPECT_EQ(brush_cursor_id(c.number), c.cursor);
    }
    EXPECT_EQ(brush_cursor_id(plain_brush_cursor), 213);
}
