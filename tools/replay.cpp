#include "private_folder.h"

#include "app/start_up.h"
#include "fileio/documents/save_document.h"
#include "fileio/movies/frame_file.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/time.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/host/host.h"
#include "platform/windows/events.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "shell/events/event_loop.h"
#include "shell/events/tile_upkeep.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <optional>

// replay [--seed N] [--tiles N] SCRIPT.txt [OUT.ppm] [OUT.rif]
//
// Plays a text script in the real program, without a display, a user or their files, and
// writes what the document in front looks like. The same script and seed always give the
// same pixels: the clock moves only when the script waits. A line is printed for whatever
// the user would have been told and for every step that wasn't done; each makes the result 1.
// The dialogs of a movie are confirmed as they come up, and a new one is movie.frm beside the script.

using namespace canvora;

static int faults = 0;
static uint32_t ticks = 100'000;

static void report(const char* what, std::string text)
{
    for (char& c : text)
        c = c == '\n' || c == '\r' ? ' ' : c;
    std::printf("%s: %s\n", what, text.c_str());
    ++faults;
}

static void watch_token(const Token& token, TokenOutcome outcome)
{
    static constexpr const char* words[] = {"played", "skipped", "failed", "unknown"};
    if (outcome == TokenOutcome::played)
        return;
    std::string line;
    if (!write_script_lines(token, line))
        line = "step " + std::to_string(token.code);
    report(words[int(outcome)], line.substr(0, line.find('\n')));
}

static std::string movie_path;          // movie.frm beside the script

static bool asks_for_movie_name(const Window* window)
{
    return window && window->title == mtb_get_indexed_string(general_strings, save_movie_prompt);
}

// Returns false for other dialogs.
static bool confirm_movie_dialog(Dialog* dialog)
{
    const auto is = [&](int16_t id) { return dialog->title == get_dialog_plan(id)->title; };
    if (asks_for_movie_name(dialog) && faults == 0)
        mtb_set_dialog_item_text(dialog, dialog->edit_field + 1, movie_path);
    else if (!is(new_movie_dialog) && !is(open_movie_dialog))
        return false;
    mtb_post_event(key_down, key_return << 8 | char_return);
    return true;
}

static void answer_for_the_user()
{
    alert_answer = [](int16_t id, const std::string& text) {
        constexpr int16_t replace_alert = 1601;
        if (id == replace_alert && std::ranges::any_of(window_list(), asks_for_movie_name))
            return 1;
        report("alert", text);
        return 2;                       // Cancel, where there is a choice
    };
    // A dialog has nobody to fill it in. Everything ends.
    other_events = [](Event& event, Dialog* dialog) {
        if (event.kind == update_event)         // it would come again for ever
            repaint_window_object(event.window);
        if (event.kind == null_event && !quit_requested && !confirm_movie_dialog(dialog)) {
            report("dialog", dialog->title);
            quit_requested = true;
        }
    };
    set_tick_source([] { return ticks; }, [](uint32_t passed) { ticks += passed; });
    token_watcher = watch_token;
}

static FileSpec spec_of(const char* path) { return path_to_spec(std::filesystem::absolute(path).string()); }

static void play_text(const char* path)
{
    movie_path = std::filesystem::absolute(path).replace_filename("movie.frm");
    int script = -1;
    auto recording = create_recording_stream(SessionKind::script);
    if (recording && play_text_script(spec_of(path), *recording))
        script = store_recorded_session(std::move(recording), "Replay");
    const bool played = script >= 0 && play_session_now(script, SessionKind::script);
    if (!played && faults == 0)
        report("stopped", "the script was not played to its end");
}

static bool write_pixels(const Picture& picture, const char* path)
{
    FILE* file = std::fopen(path, "wb");
    if (!file)
        return false;
    std::fprintf(file, "P6\n%d %d\n255\n", picture.width, picture.height);
    std::vector<uint32_t> pixels(size_t(picture.width) * tile_side);
    std::vector<uint8_t> bytes;
    for (int top = 0; top < picture.height; top += tile_side) {
        const int bottom = std::min(top + tile_side, picture.height);
        composite_picture_rect(picture, make_rect(top, 0, bottom, picture.width), pixels.data(), picture.width);
        bytes.clear();
        for (const uint32_t pixel : std::span(pixels).first(size_t(bottom - top) * picture.width))
            bytes.insert(bytes.end(), {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)});
        std::fwrite(bytes.data(), 1, bytes.size(), file);
    }
    const bool good = !std::ferror(file);
    return std::fclose(file) == 0 && good;
}

static void write_results(const char* pixels, const char* document)
{
    if (!current_picture && (pixels || document))
        return report("pixels", "there is no document");
    if (pixels && !write_pixels(*current_picture, pixels))
        report("pixels", std::string("can't be written to ") + pixels);
    if (document && !save_document_to(*current_picture, spec_of(document)))
        report("document", std::string("can't be written to ") + document);
}

struct Options {
    std::optional<int32_t> seed;
    int tiles = 0;
    const char* files[3] = {};          // script, pixels, document
};

static std::optional<Options> read_options(int count, char** arguments)
{
    Options options;
    int files = 0;
    for (int i = 1; i < count; ++i) {
        const bool seed = std::strcmp(arguments[i], "--seed") == 0, tiles = std::strcmp(arguments[i], "--tiles") == 0;
        if ((seed || tiles) && i + 1 < count) {
            const int number = std::atoi(arguments[++i]);
            if (seed)
                options.seed = number;
            else
                options.tiles = number;
        } else if (arguments[i][0] == '-' || files == 3) {
            return {};
        } else {
            options.files[files++] = arguments[i];
        }
    }
    return files > 0 ? std::optional(options) : std::nullopt;
}

int main(int count, char** arguments)
{
    const std::optional<Options> options = read_options(count, arguments);
    if (!options) {
        std::fputs("replay [--seed N] [--tiles N] SCRIPT.txt [OUT.ppm] [OUT.rif]\n", stderr);
        return 1;
    }
    const PrivateFolder folder;
    if (folder.path.empty())
        return 1;
    answer_for_the_user();
    set_random_state(options->seed.value_or(1));        // before the noise of mixing is made from it
    if (!start_program())
        return 1;
    answer_for_the_user();              // the program has put its own answers in
    if (options->tiles > 0) {
        tile_pool_limit = std::min(options->tiles, tiles_that_fit);
        release_tiles_for_bytes(int64_t(tiles_in_pool - tile_pool_limit) * tile_bytes);
    }
    play_text(options->files[0]);
    write_results(options->files[1], options->files[2]);
    report_tile_errors();
    shut_down_scripts();
    close_swap_file();
    host::close();
    return faults > 0;
}
