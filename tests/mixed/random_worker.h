/*
 * Works the program with random steps drawn from a seed, and logs what each one recorded and left.
 * A forked child builds a worker and has it go through its rounds: steps are drawn, run through
 * step(), then undone and redone while checksums are compared by the number of undo steps. Since
 * step() appends to the log, the other methods read the step just made from its back. The log is
 * written once the rounds are over, before the picture is opened again and before the work on a
 * movie.
 */
#pragma once
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/recovery/checkpoint.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "picture/undo/undo_record.h"
#include "picture/view/canvas_redraw.h"
#include "script/recorder/recording.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/events/event_loop.h"
#include "shell/preferences/preferences.h"
#include "shell/tools/tools.h"
#include "shell/tools/view_tools.h"

#include "fileio/movies/movie_fixture.h"
#include "mixed/document_sums.h"
#include "mixed/random_gestures.h"
#include "mixed/screen_check.h"
#include "selection/selected_picture.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <sys/wait.h>
#include <unistd.h>

// Someone who works with all features, in orders that nobody planned: lines of scripts, drags with every tool, keys and
// menu commands. What was recorded is then played again in a process of its own.

namespace canvora {

constexpr int rounds = 8, steps_in_a_round = 8;

// What a step recorded and left, for the replay.
struct LoggedStep {
    std::string text;
    std::vector<uint8_t> tokens;
    std::string after;          // see checksums()
    std::string state;          // see state_in_words()
};

// The seed also picks the conditions: odd seeds get by with 8 tiles, and every eighth seed, from 4
// on, works without fast blending. Seed 12 gives 12 % 8 == 4, so it has no fast blending but the
// usual tile limit.
struct Worker : SelectedPicture {
    void TestBody() override {}

    explicit Worker(uint32_t seed)
    {
        // work_a_round() finds a state by its number of undo steps, which holds only while no old
        // step drops out of the history.
        undo_levels = max_undo_levels;
        if (seed % 2) {
            tile_pool_limit = 8;
            release_tiles_for_bytes(std::max(tiles_in_pool - tile_pool_limit, 0) * tile_bytes);
        }
        fast_blending = general_prefs.fast_blending = seed % 8 != 4;
        alert_answer = [](int16_t, const std::string& text) {
            EXPECT_EQ(text.find("of the script can't be read"), text.npos) << text;
            if (getenv("SEED"))
                std::printf("    alert: %s\n", text.c_str());
            return 1;
        };
        new_colored_document(150, 130);
    }
    ~Worker() override { take_messages(); }

    // A round begins without a history, so the number of undo steps tells where it stands.
    static void forget_history()
    {
        // An open step is finished first, so that it is thrown away with the rest. All documents
        // are cleared, since a step may change which one is current.
        finish_undo_step();
        for (Picture& document : list_items<Picture>(picture_list)) {
            document.history.redo.clear();
            document.history.undo.clear();
        }
    }
};

// A space goes before each keyword, so the number of spaces is the number of commands;
// run_a_command() counts them. The version that step() records first is left out. The first token
// that isn't good ends the loop.
inline std::string keywords_in(std::span<const uint8_t> tokens)
{
    std::string words;
    for (Token token; token_at(tokens, token) == TokenResult::good;
         tokens = tokens.subspan(token_header_size + token.body.size()))
        words += keyword_of(token) == "script_version_number" ? "" : ' ' + std::string(keyword_of(token));
    return words;
}

struct RandomWorker : Worker {
    const uint32_t seed;
    uint32_t steps_drawn = 0;
    bool works_on_movie = false;        // and stays in it
    std::vector<LoggedStep> log;
    // Around the command that made an undo step, by the number of steps.
    struct Selected {
        std::string before, after;
    };
    std::map<const Picture*, std::map<size_t, Selected>> selected_around;

    explicit RandomWorker(uint32_t seed) : Worker(seed), seed(seed)
    {
        other_events = answer_any_dialog;
        invalidate_window(current_picture->window);     // its pixels were set behind its back
        handle_events();
    }

    // The order matters: events are handled before the tokens are taken, so whatever they record
    // still belongs to this step. The screen check comes last because it handles events and moves
    // the clock itself, and the entry must not contain its effects.
    void step(const std::string& text, const std::function<void()>& action)
    {
        if (getenv("SEED") && !text.empty())
            std::printf("%3zu %s\n", log.size(), text.c_str()), std::fflush(stdout);
        record_command("script_version_number", {5});
        dialog_turns = 0;
        action();
        handle_events();
        if (seed % 4 == 3)                  // else the clock decides when they are made
            make_checkpoint();
        // Braces evaluate their items from left to right, so the tokens are taken before
        // checksums() and state_in_words() run.
        log.push_back({text, take_recorded_tokens(), checksums(), state_in_words()});
        EXPECT_EQ(stale_part_of_screen(), "") << "The screen is out of date after " << log.size() - 1 << ": " << text;
        if (getenv("SEED"))
            std::printf("        recorded:%s\n        %s\n", keywords_in(log.back().tokens).c_str(), log.back().state.c_str());
    }

    void play_lines_of(const std::string& text)
    {
        // Random lines may be refused, so the result of play() is dropped. Text that can't be read
        // still fails the test, through the alert_answer set in Worker.
        step(text, [&] { (void)play("script_version_number version 5\n" + text); });
    }

    void make(const Gesture& gesture) { step(gesture.text, gesture.make); }

    static std::string current_mask() { return current_picture->masks.current ? current_picture->masks.current->name : ""; }

    void run_a_command()
    {
        const std::string_view name = any_menu_command();
        const size_t steps = current_picture->history.undo.size();
        const std::string selected = selected_in_words();
        const std::string mask = current_mask();
        step(std::string(name), [&] { run(name); });
        const std::string recorded = keywords_in(log.back().tokens);        // it may have deselected something first
        // The marquee stays hidden once another mask was current.
        const bool is_plain = std::ranges::count(recorded, ' ') == 1 && mask == current_mask();
        // With 3 steps before and 4 after, the entry goes under 4. In work_a_round() an Undo from
        // 4 steps looks it up and expects the selection from before the command.
        if (current_picture->history.undo.size() == steps + 1 && is_plain)
            selected_around[current_picture][steps + 1] = {selected, selected_in_words()};
    }

    // The document at any size and angle, and at rest again. The replay stays as it is: steps tell what depends on that.
    void change_view()
    {
        const int zoom = lines.below(3) ? lines.below(7) - 3 : 0;
        const int degrees = lines.below(2) ? 0 : lines.below(2) ? 90 * lines.below(4) : lines.below(360);
        const std::string view = "view " + std::to_string(zoom) + " turned by " + std::to_string(degrees);
        step(view, [&] {
            set_document_zoom(zoom);
            rotate_view(*current_picture, degrees * std::numbers::pi / 180);
        });
    }

    // Seed 3 gives its fifth step 3 * 1000 + 5 = 3005. The rounds and the movie draw at most 8 * 8
    // + 16 = 80 steps, so the numbers of one seed don't run into those of the next.
    void take_a_step()
    {
        // Each step has its own seed, so that it stays the same when others are left out.
        lines = RandomLines(seed * 1000 + ++steps_drawn);
        // ONLY lists step numbers with a space on both sides of each, which keeps 3 from matching
        // in 13. The step has been counted by now, so those that are taken keep their seeds.
        if (const char* only = getenv("ONLY"); only && !std::strstr(only, (' ' + std::to_string(steps_drawn) + ' ').c_str()))
            return;
        if (steps_drawn % 4 == 1)
            change_view();
        take_any_step();
    }

    virtual void take_any_step()
    {
        const int kind = lines.below(24);
        if (kind < 8)
            play_lines_of(lines.any_step());
        else if (kind < 9)
            play_lines_of(lines.any_variant());
        else if (kind < 19)
            make(kind < 15 ? any_tool_use() : kind < 17 ? any_control_use() : any_list_use());
        else
            run_a_command();
    }

    // By design these change the picture without a step of their own: wet paint spreads by itself, Fade and the
    // wand's options belong to the step that they change, and hiding a floater or its mask is a matter of viewing.
    static bool changes_without_undo(std::string_view text)
    {
        static constexpr std::string_view words[] = {"diffuse", "fade", "Fade", "floater_list_attributes", "magic_wand_options",
                                                     "Set Wand", "Toggle Wand", "Floater List", "Mask List"};
        if (text.starts_with("mask_attributes") && text.find("mask_type 3") != text.npos)
            return true;
        return std::ranges::any_of(words, [&](std::string_view word) { return text.starts_with(word) || text.ends_with(word); });
    }

    // Each state is remembered under its number of undo steps. A step that changes the checksums
    // must also change that number, or the comparison fails. At the end everything is undone and
    // redone, and each remembered number must bring back its state.
    void work_a_round()
    {
        const auto step_count = [] { return current_picture->history.undo.size(); };
        // Even this is run as a step, so the log has an entry for log.back() below when ONLY
        // leaves steps out.
        step("", forget_history);
        selected_around.clear();
        std::map<const Picture*, std::map<size_t, std::string>> all_states;       // by the number of undo steps
        all_states[current_picture][0] = checksums();
        for (int i = 0; i < steps_in_a_round && step_count() < max_undo_levels / 2 && !HasFailure(); ++i) {
            std::erase_if(selected_around[current_picture], [&](const auto& entry) { return entry.first > step_count(); });
            const std::string mask = current_mask();
            take_a_step();
            const auto is_closed = [](const auto& entry) {      // a new picture may get its address
                const auto open = list_items<Picture>(picture_list);
                return std::ranges::none_of(open, [&](const Picture& document) { return &document == entry.first; });
            };
            std::erase_if(all_states, is_closed);
            std::erase_if(selected_around, is_closed);
            std::map<size_t, std::string>& states = all_states[current_picture];
            // Numbers above the current one belong to steps that were undone. If the history went
            // from 5 to 3, states 4 and 5 go, as new steps will use these numbers.
            states.erase(states.upper_bound(step_count()), states.end());
            // Such a change is in no undo step, so undoing wouldn't lead back to the older
            // checksums. They are forgotten, and the current state begins the collection anew.
            if (changes_without_undo(log.back().text) || mask != current_mask())       // it may have shown a mask
                states.clear();
            // insert() leaves an existing entry alone, so a known number has its earlier checksums
            // compared with the new ones, while a new number is compared with itself. One step may
            // add several undo steps, which leaves gaps between the numbers.
            const auto [state, is_new] = states.insert({step_count(), log.back().after});
            ASSERT_EQ(state->second, log.back().after) << "No undo step for " << log.size() - 1 << ": " << log.back().text;
        }
        std::map<size_t, std::string>& states = all_states[current_picture];
        const size_t count = step_count();
        for (const char* command : {"Undo", "Redo"}) {
            for (size_t i = 0; i < count && !HasFailure(); ++i) {
                // What the user selects between two steps stays.
                const Selected& selected = selected_around[current_picture][step_count()];
                // This has to be read before Undo runs, while the selection and the number of
                // steps are those that the command left.
                const bool is_as_left = *command == 'U' && selected_in_words() == selected.after;
                step(command, [&] { run(command); });
                if (is_as_left) {
                    EXPECT_EQ(selected_in_words(), selected.before) << "Another selection after Undo in step " << log.size() - 1;
                }
                if (states.contains(step_count())) {
                    ASSERT_EQ(states[step_count()], log.back().after) << command << " in step " << log.size() - 1;
                }
            }
        }
    }

    static std::string all_of_the_movie()
    {
        return MovieTest::bytes_of(MovieTest::path("Random.frm")) + checksums() + state_in_words();
    }

    void look_at(FrameStack& movie)
    {
        const std::string before = all_of_the_movie();
        const int frames = 1 + lines.below(5);
        switch (lines.below(3)) {
        case 0: step("play " + std::to_string(frames), [&] { MovieTest::play_for(frames); }); break;
        case 1: step("Tracing Paper", [&] { run("Tracing Paper"); }); break;
        case 2: step("this frame", [&] { move_to_frame(movie, movie.current); }); break;
        }
        // Not compared with EXPECT_EQ, since a failure would then print the whole movie file.
        EXPECT_TRUE(all_of_the_movie() == before) << "The movie has changed in step " << log.size() - 1;
    }

    // Revert is expected to bring back what is in the file, so picture and file are first brought
    // together, by going to another frame or by saving. One to three random steps follow for
    // Revert to take back.
    void work_and_revert(FrameStack& movie)
    {
        if (lines.below(2))
            step("another frame", [&] { movie.current > 0 ? previous_frame(movie) : next_frame(movie, false); });
        else
            step("Save", [&] { EXPECT_TRUE(save_document(*current_picture)); });
        const std::string before = checksums(), seen_before = checksum_of_view();
        const bool had_objects = !list_is_empty(current_picture->objects);
        bool comparable = is_stored_frame(movie, movie.current);        // a new one is given up for the one before it
        for (int i = 1 + lines.below(3); i > 0; --i) {
            lines.below(2) ? play_lines_of(lines.any_step()) : make(any_tool_use());
            comparable &= !changes_without_undo(log.back().text);
        }
        step("Revert", [&] { run("Revert"); });
        // If the objects came back merged into the picture, the checksums can't match any more,
        // but it must look the same. So only the view is compared then.
        const bool merged = had_objects && list_is_empty(current_picture->objects);     // as they are in the file
        if (comparable) {
            EXPECT_EQ(merged ? checksum_of_view() : checksums(), merged ? seen_before : before)
                << "Revert in step " << log.size() - 1;
        }
    }

    // Scripts don't record the way through the frames, so this isn't replayed.
    void work_on_a_movie()
    {
        static constexpr std::string_view commands[] = {"Add Frames", "Delete Frames", "Erase Frames", "Set Grain Position",
            "Set Movie Clone Source", "Toggle Clear New Frames", "Undo", "Undo", "Redo"};
        const FileSpec file = path_to_spec(MovieTest::path("Random.frm"));
        FrameStack* movie = begin_movie_document({file, 2 + int(seed % 3)}, {.width = 150, .height = 130}, 3);
        ASSERT_NE(movie, nullptr);
        works_on_movie = true;
        handle_events();
        for (int frame = 1; frame < 4; ++frame)
            ASSERT_TRUE(go_to_frame(*movie, frame, true));
        for (int i = 0; i < steps_in_a_round * 2 && !HasFailure(); ++i) {
            take_a_step();
            const int frame = lines.below(movie->header.frames + 1), choice = lines.below(4);
            const std::string_view command = commands[lines.below(int(std::size(commands)))];
            if (choice == 0)
                step("frame " + std::to_string(frame), [&] { go_to_frame(*movie, frame, true); });
            else if (choice == 1 && is_enabled(command))
                step(std::string(command), [&] { run(command); });
            else if (choice == 2)
                work_and_revert(*movie);
            look_at(*movie);
        }
    }

    void expect_to_open_as_it_looks()
    {
        const FileSpec file = path_to_spec(user_data_folder() + "Random.RIF");
        const std::string before = checksum_of_view();
        ASSERT_TRUE(save_document_to(*current_picture, file));
        current_picture->file = {};
        ASSERT_EQ(open_document_file(file), Opening::opened);
        EXPECT_EQ(checksum_of_view(), before) << "The saved document looks different.";
    }
};

inline void write_log(const std::string& path, const std::vector<LoggedStep>& log)
{
    std::ofstream out(path);
    for (const LoggedStep& step : log) {
        // std::quoted escapes quotes and backslashes, so texts with spaces or line breaks come
        // back whole. Nothing stands between the last quote and the token bytes, because
        // read_step() reads exactly that many bytes from there on.
        out << std::quoted(step.after) << std::quoted(step.state) << step.tokens.size() << ' ' << std::quoted(step.text);
        out.write(reinterpret_cast<const char*>(step.tokens.data()), std::streamsize(step.tokens.size()));
    }
}

inline bool read_step(std::istream& in, LoggedStep& step)
{
    // Starts at 0 for the end of the log: extraction then fails without setting it, and the read
    // below gives false.
    size_t size = 0;
    in >> std::quoted(step.after) >> std::quoted(step.state) >> size >> std::quoted(step.text);
    step.tokens.resize(size);
    return bool(in.read(reinterpret_cast<char*>(step.tokens.data()), std::streamsize(size)));
}

// The replay must begin with the program as the work began, so the work is done by a process of its own.
template <class SomeWorker>
bool work_in_another_process(uint32_t seed, const std::string& folder)
{
    // Text still in the buffer would be copied by fork() and printed by both processes.
    std::fflush(stdout);
    // The child gets 0 and goes on below. A failed fork gives -1, which also enters this branch
    // and is turned into false by child > 0. A crash of the child leaves a status other than 0.
    if (const pid_t child = fork()) {
        int status = 1;
        return child > 0 && waitpid(child, &status, 0) == child && status == 0;
    }
    // Must come before the worker is built, so that it finds folders of its own. The names are
    // appended directly, so folder has to end with a slash.
    for (const char* variable : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"}) {
        std::filesystem::create_directory(folder + variable);
        setenv(variable, (folder + variable).c_str(), 1);
    }
    {
        SomeWorker worker(seed);
        for (int round = 0; round < rounds && !testing::Test::HasFailure(); ++round)
            worker.work_a_round();
        write_log(folder + "log", worker.log);
        worker.expect_to_open_as_it_looks();
        if (!testing::Test::HasFailure())
            worker.work_on_a_movie();
    }
    std::fflush(stdout);
    // The child mustn't return into the test run that it was copied from. _exit() runs no
    // destructors and doesn't flush stdio, hence the block around the worker and the line before.
    _exit(testing::Test::HasFailure());
}

}  // namespace canvora
