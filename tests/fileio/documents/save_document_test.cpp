#include "fileio/documents/save_document.h"

#include "fileio/described_document.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "fileio/native/native_writer.h"
#include "fileio/recovery/checkpoint_files.h"
#include "fileio/register_files.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/small_pool.h"
#include "picture/undo/undo.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/sessions.h"
#include "script/tokens/text_line.h"
#include "shell/commands/commands.h"
#include "shell/document_fixture.h"
#include "shell/preferences/saved_folders.h"

#include <chrono>
#include <filesystem>
#include <fstream>
#include <sys/wait.h>
#include <thread>

using namespace canvora;

namespace {

// Documents in windows, and a folder for their files.
struct DocumentFiles : DocumentTest {
    const std::string folder = user_data_folder() + "pictures/";

    DocumentFiles()
    {
        SmallPool::start_pool(400);
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        static const bool registered = (register_file_commands(), true);
        EXPECT_TRUE(registered);
        file_hooks.save = save_document;
    }

    FileSpec spec(const char* name) const { return path_to_spec(folder + name); }
    std::string bytes_of(const char* name) const
    {
        std::ifstream in(folder + name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(in), {});
    }
    std::vector<std::string> files() const
    {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            names.push_back(entry.path().filename());
        std::ranges::sort(names);
        return names;
    }
    static void paint(Picture& document, uint32_t color)
    {
        fill_picture_rect(document, {10, 20, 90, 70}, color, false, false);
        document.changed = true;
    }
    void press(std::u32string_view keys) const
    {
        for (char32_t character : keys) {
            desktop.ms += 20;
            desktop.key(character == '\r' ? key_return : 0, character);
        }
    }
};

TEST_F(DocumentFiles, SaveKeepsTheNameAndAsksOnlyWithoutOne)
{
    Picture& document = open(200, 100);
    paint(document, 0xFF0000);
    set_saved_folder(SavedFolder::documents, spec(""));
    press(U"sea\r");
    run_command_by_name("Save File");
    EXPECT_EQ(files(), std::vector<std::string>{"sea.rif"});
    EXPECT_FALSE(document.changed);
    EXPECT_EQ(document.window->title, "sea.rif @ 100%");

    const struct { const char* what; std::function<void(DocumentFile&)> change; bool asks; } cases[] = {
        {"saved before", [](DocumentFile&) {}, false},
        {"only in part", [](DocumentFile& file) { file.incomplete = true; }, true},
        {"of another format", [](DocumentFile& file) { file.format = 10; }, true},
        {"never saved", [](DocumentFile& file) { file.on_disk = false; }, true},
        {"changed by another program", [](DocumentFile& file) { file.time -= 3'600'000'000'000; }, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        paint(document, 0x00FF00);
        document.file = {spec("sea.rif"), true, file_time(folder + "sea.rif")};
        c.change(document.file);
        press(U"other\r");
        EXPECT_TRUE(save_document(document));
        EXPECT_EQ(document.file.spec.name, c.asks ? "other.rif" : "sea.rif");
        Desktop::take_all();
        alerts.clear();
    }

    press(U"\x1B");
    EXPECT_FALSE(save_document_as(document));

    // Two documents never share a file, and the one that lost it asks before it closes.
    std::filesystem::create_symlink(document.file.spec.name, folder + "link.rif");
    Picture& other = open(10, 10);
    ASSERT_TRUE(save_document_to(other, spec("link.rif")));
    EXPECT_FALSE(document.file.on_disk);
    EXPECT_TRUE(document.changed);
    EXPECT_TRUE(other.file.on_disk);
}

TEST_F(DocumentFiles, ASaveIsWholeOrDoesNotHappen)
{
    Picture& document = open(900, 700);
    ASSERT_TRUE(save_document_to(document, spec("sea.rif")));
    const std::string before = bytes_of("sea.rif");
    std::mt19937 noise;
    std::vector<uint32_t> row(900);
    for (int y = 0; y < document.height; ++y) {
        for (uint32_t& pixel : row)
            pixel = noise();
        write_tiled_row(document.image, y, 0, row);
    }
    document.changed = true;

    const auto still_there = [&] {
        EXPECT_EQ(files(), std::vector<std::string>{"sea.rif"});
        EXPECT_TRUE(bytes_of("sea.rif") == before);
        EXPECT_TRUE(document.changed);
    };
    {
        FullDisk full(1'500'000);
        EXPECT_FALSE(save_document(document));
        EXPECT_EQ(message, mtb_get_indexed_string(1, int(SaveFailure::disk_full)));
    }
    still_there();

    message.clear();
    desktop.key(0, '.', host::control);         // the user stops it
    EXPECT_FALSE(save_document(document));
    EXPECT_EQ(message, "");
    EXPECT_FALSE(user_abort);
    still_there();

    // A tile that only the swap file has, and can't be read any more.
    const int tiles = tile_pool_limit;
    tile_pool_limit = 8;
    release_tiles_for_bytes(tiles_in_pool * tile_bytes);
    const SwapFileCalls calls = swap_file_calls;
    swap_file_calls.read = [](int, void*, size_t, off_t) { return ssize_t(-1); };
    EXPECT_FALSE(save_document(document));
    EXPECT_EQ(message, mtb_get_indexed_string(1, int(SaveFailure::unreadable_pixels)));
    still_there();
    swap_file_calls = calls;
    tile_pool_limit = tiles;
    disk_error_pending = false;

    std::filesystem::rename(folder, user_data_folder() + "moved");
    EXPECT_FALSE(save_document(document));
    mtb_set_param_text({}, "sea.rif");
    EXPECT_EQ(message, replace_param_text(mtb_get_indexed_string(1, int(SaveFailure::not_writable))));
    std::filesystem::rename(user_data_folder() + "moved", folder);
    still_there();

    EXPECT_TRUE(save_document(document));
    EXPECT_FALSE(bytes_of("sea.rif") == before);
}

// Whenever the program ends, the file is one of the documents that were saved.
TEST_F(DocumentFiles, AKilledSaveLeavesTheOldFile)
{
    Picture& document = open(900, 700);
    ASSERT_TRUE(save_document_to(document, spec("sea.rif")));
    for (int round = 0; round < 12; ++round) {
        const pid_t child = fork();
        if (child == 0) {
            for (uint32_t color = 1;; ++color) {
                paint(document, color * 0x10305);
                save_document(document);
            }
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + round * 3));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        const Owned<Picture> saved = open_document_by_type(spec("sea.rif"));
        ASSERT_TRUE(saved);
        uint32_t first = 0, last = 0;
        read_tiled_row(saved->image, 10, 20, {&first, 1});
        read_tiled_row(saved->image, 89, 69, {&last, 1});
        EXPECT_EQ(first, last);
    }
}

TEST_F(DocumentFiles, OpenShowsWhatWasSaved)
{
    Picture& document = open(200, 100);
    paint(document, 0x3060F0);
    ASSERT_TRUE(save_document_to(document, spec("sea.rif")));
    const std::string saved = describe(document);
    EXPECT_EQ(open_document_file(spec("sea.rif")), Opening::was_open);
    ASSERT_TRUE(close_document());
    EXPECT_EQ(open_document_file(spec("sea.rif")), Opening::opened);
    EXPECT_EQ(describe(*current_picture), saved);
    EXPECT_FALSE(current_picture->changed);

    open(10, 10);
    EXPECT_EQ(open_document_file(spec("sea.rif")), Opening::was_open);
    EXPECT_EQ(current_picture->width, 200);

    std::ofstream(folder + "notes.txt") << "no picture";
    const struct { const char* name; int message; } failures[] = {{"nowhere.rif", 347}, {"notes.txt", 19}};
    for (const auto& c : failures) {
        EXPECT_EQ(open_document_file(spec(c.name)), Opening::failed);
        mtb_set_param_text({}, c.name);
        EXPECT_EQ(message, replace_param_text(mtb_get_indexed_string(1, c.message)));
    }
}

TEST_F(DocumentFiles, RevertBringsBackTheFileOrChangesNothing)
{
    Picture& document = open(200, 100);
    paint(document, 0x3060F0);
    document.note = "sea";
    ASSERT_TRUE(save_document_to(document, spec("sea.rif")));
    const std::string saved = describe(document);

    ASSERT_TRUE(resize_current_picture(300, 40, true));
    Picture* floater = new_image_floater(document, 0, 0, 20, 10);
    ASSERT_TRUE(floater);
    document.note = "land";
    document.changed = true;
    const std::string changed = describe(document);

    answer = 2;
    run_revert();
    EXPECT_EQ(describe(document), changed);
    answer = 1;
    std::filesystem::resize_file(folder + "sea.rif", 800);
    run_revert();
    EXPECT_EQ(describe(document), changed);
    EXPECT_FALSE(document.history.undo.empty());
    EXPECT_TRUE(document.changed);

    std::filesystem::remove(folder + "sea.rif");
    Owned<Picture> copy;
    {
        Picture& other = open(200, 100);
        paint(other, 0x3060F0);
        other.note = "sea";
        ASSERT_TRUE(save_document_to(other, spec("sea.rif")));
        ASSERT_TRUE(close_document());
    }
    ASSERT_EQ(current_picture, &document);
    run_revert();
    EXPECT_EQ(describe(document), saved);
    EXPECT_TRUE(document.history.undo.empty());
    EXPECT_FALSE(document.changed);
    EXPECT_EQ(document.current_cruiser, nullptr);
}

TEST_F(DocumentFiles, CloneIsFlatAndOpaque)
{
    Picture& document = open(150, 130);
    paint(document, 0x3060F0);
    Picture* floater = new_image_floater(document, 100, 100, 30, 20);
    ASSERT_TRUE(floater);
    fill_all_tiles(*floater, 0x00204060);
    document.resolution = 200;
    document.file.spec.name = "Sea";
    run_command_by_name("Clone");
    ASSERT_NE(current_picture, &document);
    EXPECT_EQ(clone_source_picture, &document);
    EXPECT_EQ(current_picture->window->title, "Clone of Sea @ 100%");
    EXPECT_EQ(current_picture->resolution, 200);
    EXPECT_TRUE(list_is_empty(current_picture->objects));
    EXPECT_TRUE(!current_picture->file.on_disk && current_picture->changed) << "closing it must ask";
    const struct { int x, y; uint32_t color; } points[] = {{0, 0, 0xFFFFFFFF}, {20, 10, 0xFF3060F0}, {129, 119, 0xFF204060}};
    for (const auto& point : points) {
        uint32_t pixel = 0;
        read_tiled_row(current_picture->image, point.y, point.x, {&pixel, 1});
        EXPECT_EQ(pixel, point.color);
    }
}

TEST_F(DocumentFiles, ScriptsOpenCloneAndRevert)
{
    Picture& first = open(30, 20);
    ASSERT_TRUE(save_document_to(first, spec("sea.rif")));
    ASSERT_TRUE(close_document());
    mtb_pb_set_default_dir(spec("").volume, spec("").folder);
    const std::string path = folder + "sea.rif", opening = "canvora5_open convert_paths 0 \"" + path + "\"\n";
    const struct { std::string line; bool succeeds; std::string recorded; int documents; } steps[] = {
        {"open \"" + path + '"', true, opening, 1},
        {"canvora5_open convert_paths 2 \"" + path + '"', true, "", 1},                 // it is open
        {"canvora5_open convert_paths 0 \"" + folder + "nowhere\"", false, "", 1},
        {"revert", true, "revert\n", 1},
        {"clone", true, "clone\n", 2},
        {"clone_open \"sea.rif\"", true, "change_file \"sea.rif\"\nclone_open \"sea.rif\"\n", 2},
        {"close", true, "close\n", 1},
        {"close", true, "close\n", 0},
        {"open \"" + folder + "sea\"", true, opening, 1},                                // the extension is added
    };
    for (const auto& step : steps) {
        SCOPED_TRACE(step.line);
        const auto script = create_memory_recording(), heard = create_memory_recording();
        TextCursor line;
        line.rest = step.line;
        ASSERT_TRUE(put_script_line(line, *script));
        heard->active = true;
        EXPECT_EQ(play_now(open_memory_session(script->tokens), SessionKind::script), step.succeeds);
        std::string lines;
        std::span<const uint8_t> rest = heard->tokens;
        for (Token token; token_at(rest, token) == TokenResult::good; rest = rest.subspan(token_header_size + token.body.size()))
            EXPECT_TRUE(write_script_lines(token, lines));
        EXPECT_EQ(lines, step.recorded);
        EXPECT_EQ(list_count(picture_list), step.documents);
        user_abort = false;
    }
}

}  // namespace
