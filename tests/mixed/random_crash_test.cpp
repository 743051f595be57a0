/*
 * Runs random work in a child process that logs the checksums of its pictures after each step and
 * then kills itself. The parent deletes some of the files that were left, opens a picture of its
 * own, and recovers the killed run from what it had stored. It then compares the recovered
 * pictures with the log: each must match some state since the last rest. One seed decides the work
 * and the changes, so a failure can be repeated. The log outlives the kill because each line is
 * flushed as it is written.
 */
#include "brush/paper/paper_library.h"
#include "brush/saving/library_commands.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/dialogs/messages.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/patterns.h"
#include "materials/weaves/weave_library.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_redraw.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/events/idle_steps.h"
#include "shell/tools/clone_source.h"
#include "shell/tools/tools.h"

#include "fileio/recovery/crashed_run.h"
#include "mixed/document_sums.h"
#include "mixed/random_gestures.h"

#include <filesystem>
#include <fstream>
#include <iomanip>
#include <map>

// Random work on several pictures, a kill, a changed world, and the way back by Playback Script. Each picture must be
// there as it was after some step since the last rest. tools/fuzz/crash tries other seeds; SEED=n repeats one.

using namespace canvora;

namespace {

// The steps that open a picture through a named command or file check this first, so that the work
// spreads over a few pictures instead of piling up new ones.
constexpr int most_pictures = 6;

// So that large pictures live in the swap file.
void keep_few_tiles()
{
    // The limit is lowered first because the next line releases what exceeds it: with 40 tiles in
    // the pool, the bytes of 28.
    tile_pool_limit = 12;
    release_tiles_for_bytes((tiles_in_pool - tile_pool_limit) * tile_bytes);
}

// Stands between the checksums and the file of a movie, so that read_log() can take the two apart
// again.
const std::string movie_mark = " movie ";

// By name; of pictures with the same name, the later ones get a mark.
std::map<std::string, std::string> all_pictures()
{
    // With three pictures named S1 the keys become S1, S1' and S1''. The order of the list decides
    // who gets which, so it has to be the same after the recovery.
    std::map<std::string, std::string> all;
    // checksums() looks at the current picture, so each is made current in turn. The old one is
    // put back at the end, or merely logging would change which picture the next step works on.
    Picture* front = current_picture;
    for (Picture& document : list_items<Picture>(picture_list)) {
        std::string name = document.file.spec.name;
        while (all.contains(name))
            name += '\'';
        current_picture = &document;
        const FrameStack* movie = frame_stack_of(&document);
        all[name] = checksums() + (movie ? movie_mark + file_path(movie->spec) : "");
    }
    current_picture = front;
    return all;
}

struct Worker : Program {
    RandomLines lines;
    std::string folder;
    std::ofstream log;
    // Both are written to the log. Until there has been a rest, last_rest stays 0 and every step
    // counts as possibly lost.
    int step = 0, last_rest = 0;

    // The log is opened from the member folder, which is declared before it and therefore already
    // filled. The name is appended directly, so place must end in a slash.
    Worker(uint32_t seed, std::string place) : lines(seed), folder(std::move(place)), log(folder + "log")
    {
        alert_answer = [](int16_t alert, const std::string&) { return alert == 900 ? 3 : 1; };     // 900: save changes? No.
        other_events = answer_any_dialog;
        if (lines.below(4) == 0)
            keep_few_tiles();
    }

    static int count() { return list_count(picture_list); }
    // Counts from the head of the list, so 0 is the first picture. The index must be below
    // count(), as nothing here stops at the end.
    static Picture& nth(int index)
    {
        const ListLink* link = picture_list.next;
        while (index-- > 0)
            link = link->next;
        return *const_cast<Picture*>(static_cast<const Picture*>(link));
    }
    static void new_picture(int width, int height)
    {
        answer_dialog([=](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, 3, std::to_string(width));
            mtb_set_dialog_item_text(dialog, 4, std::to_string(height));
            return 1;
        });
        run("New File");
    }
    // One of six files, S0 to S2 in two folders. So few names make it likely that a file is saved
    // twice, opened again or lost after use.
    std::string any_file() { return folder + (lines.below(2) ? "a/S" : "b/S") + std::to_string(lines.below(3)) + ".RIF"; }

    // At the zoom of the moment, which a replay must know.
    static void draw_a_path()
    {
        select_tool(pen_tool);
        const Rect seen = window_rect_to_picture_rect(current_picture->view, picture_area(*current_picture));
        // The corner is placed inside the visible part. Where the view reaches beyond the picture,
        // as with a left edge of -20, it starts from 0 and gives 4.
        const double x = std::max<int>(seen.left, 0) + 4, y = std::max<int>(seen.top, 0) + 4;
        // A square of 3 pixels, small enough for the zoom to matter. The fifth click is on the
        // first point again and closes the path.
        for (const auto& [dx, dy] : {std::pair(0, 0), {3, 0}, {3, 3}, {0, 3}, {0, 0}})
            click({x + dx, y + dy});
        select_tool(brush_tool);
    }
    // Under the name of one that earlier steps may have used.
    std::string replace_a_library_item()
    {
        const auto any_of = [&](const std::vector<std::string>& names) { return names[size_t(lines.below(int(names.size())))]; };
        // Stores the contents of one item under the name of another, so that a script which names
        // it would find something else. The text ends in kept if nothing was replaced.
        const auto replace_in = [&](ItemLibrary& library) {
            const std::string name = any_of(library.names), other = any_of(library.names);
            const auto data = read_library_item(library.items(), other);
            return std::string(library.kind.drawer) + ' ' + name + (data && save_library_item(library, name, *data) ? "" : " kept");
        };
        switch (lines.below(5)) {
        case 0:
            return "brush" + std::string(save_pen_pack() ? "" : " kept");
        case 1:
            return replace_in(gradation_library);
        case 2:
            return replace_in(weave_library);
        case 3: {
            const std::string name = any_of(pattern_library.names);
            return "pattern " + name + (add_record_item(pattern_library, *current_pattern.picture, name) ? "" : " kept");
        }
        default: {
            const std::string name = any_of(paper_names());
            const auto grain = read_library_paper(lines.below(int(paper_names().size())));
            return "paper " + name + (grain && add_paper_to_library(*grain, name) ? "" : " kept");
        }
        }
    }
    void work_on_a_movie()
    {
        // In a movie this moves to another frame, from 0 up to the number of frames; elsewhere it
        // begins a new one.
        if (FrameStack* movie = current_frame_stack())
            return void(go_to_frame(*movie, lines.below(movie->header.frames + 1), true));
        // The step number keeps the files of several movies apart within a run.
        const FileSpec file = path_to_spec(folder + "a/Movie" + std::to_string(step) + ".FRM");
        if (count() < most_pictures && begin_movie_document({file, 2}, {.width = 60, .height = 50}, 3))
            record_stand_in();
    }

    std::string take_a_step()
    {
        const bool room = count() < most_pictures;
        const std::string file = any_file();
        const auto run_if_enabled = [](const char* command) {
            if (is_enabled(command))
                run(command);
            return std::string(command);
        };
        // Cases that share a branch are more likely. The numbers 27 to 35 and 43 to 47 have no
        // case of their own, so 14 of 48 steps are any script step.
        switch (const int kind = lines.below(48)) {
        case 0:
            if (room)
                lines.below(5) ? new_picture(90, 70) : new_picture(2100, 1700);
            return "new";
        case 1:
            return room ? run_if_enabled("Clone") : "";
        case 2:
            if (room && play("rectangle_selection top 5 left 5 bottom 60 right 70 style " + std::to_string(lines.below(2)) + "\ncopy"))
                return run_if_enabled("Paste In New Image");
            return "";
        case 3: case 4: case 5:
            activate_document(nth(lines.below(count())));
            return "to " + current_picture->file.spec.name;
        case 6:
            if (count() > 1)
                run("Close");
            return "close";
        case 7:
            set_clone_source_image(&nth(lines.below(count())));
            return "clone source";
        case 8: case 9:
            return (void)save_document_to(*current_picture, path_to_spec(file)), "save " + file;
        case 10:
            return run_if_enabled("Revert");
        case 11: case 12:
            // Recorded only if it was really opened, so that a replay does not look for a document
            // that never appeared.
            if (room && std::filesystem::exists(file) && open_document_file(path_to_spec(file)) == Opening::opened)
                record_opened_document();
            return "open " + file;
        case 13: case 14:
            // From -2 to 4.
            set_document_zoom(lines.below(7) - 2);
            return "zoom";
        case 15: case 16:
            return draw_a_path(), "path";
        case 17: case 18:
            return run_if_enabled("Undo");
        case 19:
            return run_if_enabled("Redo");
        case 20: case 21:
            return "replace " + replace_a_library_item();
        case 22: case 23:
            return work_on_a_movie(), "movie";
        case 24:
            return (void)play("copy"), "copy";
        case 25:
            // A file that does not exist is no error here, so the step needs no check.
            return std::filesystem::remove(file), "lose " + file;
        case 36: case 37: case 38: case 39: case 40: case 41: case 42: {
            // It comes back as its last copy has it, which may have been made between two drags.
            if (is_movie(*current_picture))
                return "";
            // The gestures draw from the shared generator, not from the member of the same name.
            // Seeding it from the member keeps the whole run dependent on one seed.
            canvora::lines = RandomLines(uint32_t(lines.below(1 << 30)));
            dialog_turns = 0;
            const std::string command(any_menu_command());
            // Kinds 36 to 38 use a tool, 39 and 40 a control, 41 and 42 the menu command. The
            // lambda refers to the local command, so the gesture must be made before this block
            // ends.
            const Gesture gesture = kind < 39 ? any_tool_use() : kind < 41 ? any_control_use()
                                                                           : Gesture{command, [&] { run(command); }};
            gesture.make();
            return gesture.text;
        }
        default: {
            const std::string text = kind == 26 ? lines.any_variant() : lines.any_step();
            (void)play("script_version_number version 5\n" + text);
            return text;
        }
        }
    }

    // A killed run has stored what it did before its last idle moment.
    void work()
    {
        new_picture(90, 70);
        // Between 20 and 34 steps.
        for (const int steps = 20 + lines.below(15); step < steps; ++step) {
            // A step may have closed the last picture, and the steps below need a current one.
            if (!current_picture)
                new_picture(90, 70);
            const std::string text = take_a_step();
            handle_events();
            if (lines.below(5) == 0) {
                // The long quiet lets the program store its work. last_rest is set after it and
                // before the log is written, so the state logged for this step is the oldest one
                // that a recovery may return.
                run_idle_steps(long_quiet);
                last_rest = step;
            }
            run_idle_steps(0);
            take_messages();
            if (getenv("SEED"))
                std::printf("%d%s %s\n", step, last_rest == step ? " (rest)" : "", text.c_str());
            // std::endl flushes every line, so the kill cannot take away what was logged. The
            // quotes keep names with blanks or marks in one piece.
            for (const auto& [name, sums] : all_pictures())
                log << step << ' ' << last_rest << ' ' << std::quoted(name) << std::quoted(sums) << std::endl;
        }
    }
};

struct Logged {
    int step = 0, last_rest = 0;
    std::string name, sums;
};

std::vector<Logged> read_log(const std::string& path)
{
    std::vector<Logged> all;
    std::ifstream in(path);
    // The loop ends at the first line that cannot be read in full, which is normally the end of
    // the file.
    for (Logged line; in >> line.step >> line.last_rest >> std::quoted(line.name) >> std::quoted(line.sums); all.push_back(line)) {
        // In sums that end in " movie /tmp/a/Movie3.FRM" the path is what follows the mark. If
        // that file is gone, the sums are cut at the mark and match those of a plain picture.
        const size_t mark = line.sums.find(movie_mark);         // without its file, a movie comes back as a picture
        if (mark != line.sums.npos && !std::filesystem::exists(line.sums.substr(mark + movie_mark.size())))
            line.sums.resize(mark);
    }
    return all;
}

std::vector<uint32_t> seeds()
{
    const char* seed = getenv("SEED");
    return seed ? std::vector{uint32_t(std::atoi(seed))} : std::vector<uint32_t>{1, 2, 3, 4};
}

}  // namespace

using RandomCrash = testing::TestWithParam<uint32_t>;

TEST_P(RandomCrash, TakesNoMoreThanTheStepsSinceTheLastRest)
{
    const std::string folder = std::filesystem::temp_directory_path().string() + '/';
    for (const char* name : {"a", "b"})
        std::filesystem::create_directory(folder + name);
    // Text still in the buffer would be copied by the fork and printed twice, as the child flushes
    // its output too.
    std::fflush(stdout);
    if (const pid_t child = fork()) {
        int status = 0;
        // The child must have ended by a signal. If it left in the ordinary way, there is no
        // killed run to recover.
        ASSERT_TRUE(waitpid(child, &status, 0) == child && WIFSIGNALED(status));
    } else {
        Worker worker(GetParam(), folder);
        worker.work();
        std::fflush(stdout);
        // This signal cannot be caught, so no destructor and no exit handler gets to tidy up or
        // store anything.
        kill(getpid(), SIGKILL);
    }
    // A generator of its own with the same seed, so that what is deleted does not depend on how
    // many numbers the work used up.
    RandomLines changes(GetParam());
    for (const char* place : {"a", "b"}) {
        for (const auto& entry : std::filesystem::directory_iterator(folder + place)) {
            if (changes.below(3) == 0)
                std::filesystem::remove(entry.path());
        }
    }

    // Created only after the child is gone, as the next start of the program would be.
    const Program next;
    alert_answer = [](int16_t, const std::string&) { return 1; };
    if (changes.below(4) == 0)
        keep_few_tiles();
    // Stands for work that the user has begun before the recovery. Its sums are taken first, to
    // show that the playback leaves it alone.
    Worker::new_picture(40, 30);
    ASSERT_TRUE(next.play("fill_3 with 0"));
    const Picture* own = current_picture;
    const std::string own_sums = checksums();
    EXPECT_TRUE(recover(crashed_run()));
    next.take_messages();
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (&document == own) {
            switch_to_document(document);
            EXPECT_EQ(checksums(), own_sums) << "The user's own picture was changed.";
            // Renamed before all_pictures() is called, since a recovered picture of the same name
            // would otherwise be given a mark and not be found in the log.
            document.file.spec.name = "(own)";
        }
    }

    const auto found = all_pictures();
    const std::vector<Logged> log = read_log(folder + "log");
    ASSERT_FALSE(log.empty());
    std::map<std::string, std::vector<std::string>> possible;       // since the last rest
    for (const Logged& line : log) {
        // The rest's own step is included: with a last rest at step 17 and an end at 22, the
        // states of steps 17 to 22 are all accepted.
        if (line.step >= log.back().last_rest)
            possible[line.name].push_back(line.sums);
    }
    for (const Logged& line : log) {
        // Only pictures that were still open at the last step have to come back; those closed
        // earlier are not missed.
        if (line.step != log.back().step)
            continue;
        const auto picture = found.find(line.name);
        // A picture that is missing or has a state from before the rest fails. One that matches an
        // earlier state since then is only reported as behind, because the kill may cost that
        // much.
        if (picture == found.end())
            ADD_FAILURE() << "Lost: " << line.name;
        else if (!std::ranges::count(possible[line.name], picture->second))
            ADD_FAILURE() << "Wrong: " << line.name << "\n had " << line.sums << "\n got " << picture->second;
        else if (picture->second != line.sums)
            std::printf("Behind: %s\n", line.name.c_str());
    }
}

// The seeds are read when the tests are registered, so SEED must be set before the program starts.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomCrash, testing::ValuesIn(seeds()));
