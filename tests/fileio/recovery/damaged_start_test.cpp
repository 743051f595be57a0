#include "app/start_up.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/recovery/crashed_run.h"
#include "palettes/appearance.h"
#include "shapes/shape_preferences.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"
#include "shell/preferences/function_keys.h"
#include "shell/preferences/preferences.h"

#include "support/damaged_bytes.h"

#include <filesystem>
#include <fstream>
#include <sys/resource.h>

using namespace canvora;
namespace fs = std::filesystem;

// What a power cut or a bad disk may leave in the user's folder. Whatever it is, the program starts, gives back what it can
// of the run that crashed, paints and quits.

namespace {

const std::string stroke = "stroke_start\npnt x 10 y 10 time 0 prs 1\npnt x 60 y 50 time 9 prs 1\nstroke_end";

void leave_a_crashed_run()
{
    ASSERT_TRUE(crash_after([] {
        WholeProgram::answer_dialog([](Dialog* dialog) { return mtb_set_dialog_item_text(dialog, 3, "Mine"), 1; });
        WholeProgram::run("Save Palette Layout");
        EXPECT_TRUE(save_function_keys() && save_shape_prefs() && save_general_prefs() && save_internet_prefs() && save_appearance());
        WholeProgram::answer_dialog(1);
        WholeProgram::run("New File");
        ASSERT_TRUE(WholeProgram::play(stroke + "\nrectangle_selection top 5 left 5 bottom 60 right 70 style 0\ncopy"));
        const FileSpec movie = path_to_spec((fs::temp_directory_path() / "sea.frm").string());
        ASSERT_TRUE(begin_movie_document({movie, 2}, {.width = 60, .height = 50}, 1));
        record_stand_in();
        ASSERT_TRUE(make_checkpoint());
    }));
}

[[noreturn]] void start_and_quit()
{
    const rlimit most_seconds = {60, 60};       // of the processor, so that a busy machine is no fault
    setrlimit(RLIMIT_CPU, &most_seconds);
    new Program;
    alert_answer = [](int16_t, const std::string&) { return 1; };
    if (const int run = script_library.sessions ? crashed_run() : -1; run >= 0)
        recover(run);
    WholeProgram::new_document(90, 70);
    (void)WholeProgram::play(stroke);
    for (Picture& document : list_items<Picture>(picture_list))
        document.changed = false;
    quit_application();
    _exit(0);
}

}  // namespace

TEST(DamagedStart, DoesNotKeepTheProgramFromWork)
{
    leave_a_crashed_run();
    const fs::path folder = user_data_folder(), good = fs::temp_directory_path() / "good";
    fs::copy(folder, good, fs::copy_options::recursive);
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(good)) {
        if (entry.is_regular_file() && entry.file_size() > 0)
            files.push_back(entry.path().lexically_relative(good));
    }
    std::ranges::sort(files);           // so that a seed repeats a run
    RandomDamage damage;
    for (int count = 0; damage.goes_on(count, 20) && !testing::Test::HasFailure(); ++count) {
        fs::remove_all(folder);
        fs::copy(good, folder, fs::copy_options::recursive);
        const fs::path name = files[damage.any(files.size())];
        std::ifstream in(good / name, std::ios::binary);
        std::string bytes{std::istreambuf_iterator<char>(in), {}};
        damage.change(bytes, 2000);
        std::ofstream(folder / name, std::ios::binary) << bytes;
        std::fflush(stdout);
        const pid_t child = fork();
        if (child == 0)
            start_and_quit();
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0) << "file " << count << ", " << name;
    }
}
