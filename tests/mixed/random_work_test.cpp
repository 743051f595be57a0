#include "fileio/clipboard/clipboard.h"
#include "shell/tools/clone_source.h"

#include "mixed/random_worker.h"

// All features meet here. tools/fuzz/work tries other seeds. SEED=n repeats one and prints its steps; ONLY=" 3 17 "
// leaves out all other steps.

using namespace canvora;

namespace {

// Selects, groups and floats more than anything else, in several pictures of one name.
struct SelectingWorker : RandomWorker {
    explicit SelectingWorker(uint32_t seed) : RandomWorker(seed)
    {
        close_current();
        take_recorded_tokens();         // the replay leaves the user's picture open
        play_lines_of(new_picture);
    }

    static constexpr const char* new_picture =
        "new_3 \"Untitled-1\" width 150 height 130 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
        "paper_color red 255 green 240 blue 200 movie 0 frames 1\nrectangle_selection top 30 left 20 bottom 90 right 120 style 0\n"
        "fill_3 with 0\nsel_none";

    static void close_current()
    {
        current_picture->changed = false;
        run("Close");
    }

    // Another document, or none.
    static Picture* draw_document()
    {
        std::vector<Picture*> others;
        for (Picture& document : list_items<Picture>(picture_list)) {
            if (&document != current_picture)
                others.push_back(&document);
        }
        return others.empty() ? nullptr : others[size_t(lines.below(int(others.size())))];
    }

    void change_documents()
    {
        Picture* other = draw_document();
        const int choice = lines.below(6);
        if (!other || (choice == 0 && list_count(picture_list) < 4))
            play_lines_of(new_picture);
        else if (choice == 1)
            step("close", close_current);
        else if (choice == 2)
            step("clone source", [&] { set_clone_source_image(other); });
        else if (choice == 3 && clipboard_picture)
            step("Paste In New Image", [] { run("Paste In New Image"); });
        else
            step("other picture", [&] { activate_document(*other); });
    }

    void select_or_group()
    {
        static constexpr std::string_view commands[] = {
            "Select All", "Deselect", "Reselect", "Invert Select", "Float", "Drop", "Select All Floaters",
            "Deselect All Floaters", "Group Floaters", "Ungroup Floaters", "Collapse Floater Group", "Delete Floater", "Cut",
            "Copy", "Paste Normal", "Clear", "Flip Horizontal", "Toggle Selection Marquee", "Clear Path", "Trim Floater",
            "Drop Floater With Mask", "Move Floater To Back", "Toggle Floater Lock", "Auto Select", "New Floater"};
        static constexpr std::string_view texts[] = {
            "rectangle_selection top 0 left 0 bottom 130 right 150 style 2",            // cuts out all
            "rectangle_selection top 20 left 30 bottom 80 right 90 style 0\nfloat_selection top 0 left 0 bottom 1 right 1",
            "rectangle_selection top 60 left 50 bottom 120 right 140 style 1", "floating_open_group", "floating_close_group",
            "frisket_draw_mode 0", "frisket_draw_mode 1", "frisket_draw_mode 2", "portfolio_place \"Daisy\" x 60 y 60"};
        if (lines.below(3) == 0)
            return play_lines_of(std::string(lines.choose(texts, std::identity())));
        const std::string_view name = lines.choose(commands, std::identity());
        if (is_enabled(name))
            step(std::string(name), [&] { run(name); });
    }

    void take_any_step() override
    {
        const int kind = lines.below(20);
        if (kind < 11)
            select_or_group();
        else if (kind < 14 && !works_on_movie)
            change_documents();
        else
            RandomWorker::take_any_step();
    }
};

// Plays the log in this process, step by step.
void expect_same_replay(const std::string& folder)
{
    std::ifstream log(folder + "log");
    int number = 0;
    for (LoggedStep step; read_step(log, step); ++number) {
        if (step.text.empty())
            Worker::forget_history();
        (void)Worker::play_tokens(step.tokens);
        if (getenv("SEED") && state_in_words() != step.state)
            std::printf("replay of %d: %s\n", number, state_in_words().c_str());
        ASSERT_EQ(checksums(), step.after) << "The replay differs in step " << number << ": " << step.text;
    }
    EXPECT_GE(number, rounds);
}

std::string temporary_folder() { return std::filesystem::temp_directory_path().string() + '/'; }

std::vector<uint32_t> seeds()
{
    const char* seed = getenv("SEED");
    return seed ? std::vector{uint32_t(std::atoi(seed))} : std::vector<uint32_t>{1, 2, 3, 4};
}

}  // namespace

using RandomWork = testing::TestWithParam<uint32_t>;

// Odd seeds have a pool of 8 tiles, every second of them makes a checkpoint after each step, and every eighth seed blends
// without the fast arithmetic.
TEST_P(RandomWork, IsUndoneSavedAndReplayed)
{
    ASSERT_TRUE(work_in_another_process<RandomWorker>(GetParam(), temporary_folder()));
    const Worker worker(GetParam());
    expect_same_replay(temporary_folder());
}

TEST_P(RandomWork, OnSelectionsAndGroupsIsReplayedBesideTheUsersPicture)
{
    ASSERT_TRUE(work_in_another_process<SelectingWorker>(GetParam(), temporary_folder()));
    const Worker worker(GetParam());
    Picture& own = *current_picture;
    const std::string before = checksums();
    expect_same_replay(temporary_folder());
    activate_document(own);
    EXPECT_EQ(checksums(), before) << "The replay has changed a picture of the user.";
}

using RandomSteps = WholeProgram;

// A command with a syntax of its own needs a form in random_lines.h, or a place in one of the lists there.
TEST_F(RandomSteps, ReachEveryKeyword)
{
    std::string missing;
    for (const Keyword& keyword : keywords) {
        if (!keyword.word.empty() && command_of({keyword.code, keyword.sub_code}) && !RandomLines::accounts_for(keyword))
            missing += ' ' + std::string(keyword.word);
    }
    EXPECT_EQ(missing, "");
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomWork, testing::ValuesIn(seeds()));
