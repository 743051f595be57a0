#include "support/unanswered_dialog.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// The main function of the test programs. The program keeps its state in globals, so every
// test gets a process and a home folder of its own: nothing that it registers, sets or writes
// reaches the next one, and a crash fails only itself. A filter that matches a single test
// runs it in this process, where a debugger can follow it.

namespace {

constexpr unsigned seconds_for_one_test = 600;

class PrivateHome {
public:
    PrivateHome()
    {
        std::string name = std::filesystem::temp_directory_path() / "test-XXXXXX";
        if (!mkdtemp(name.data())) {
            std::perror("no folder for the test");
            std::exit(1);
        }
        path = name;
        setenv("TMPDIR", name.c_str(), 1);
        const std::pair<const char*, const char*> folders[] = {
            {"HOME", "home"}, {"XDG_DATA_HOME", "data"}, {"XDG_CACHE_HOME", "cache"}, {"XDG_CONFIG_HOME", "config"},
            {"XDG_RUNTIME_DIR", "runtime"}};
        for (const auto& [variable, folder] : folders) {
            std::filesystem::create_directory(path / folder);
            std::filesystem::permissions(path / folder, std::filesystem::perms::owner_all);
            setenv(variable, (path / folder).c_str(), 1);
        }
    }
    ~PrivateHome()
    {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }

private:
    std::filesystem::path path;
};

// Starts this program again for one test. Its output is shown only if it fails or is skipped.
bool passes_in_own_process(const std::string& test)
{
    std::printf("[ RUN      ] %s\n", test.c_str());
    std::fflush(stdout);
    FILE* output = std::tmpfile();
    const std::string program = std::filesystem::read_symlink("/proc/self/exe"), filter = "--gtest_filter=" + test;
    const pid_t child = output ? fork() : -1;
    if (child == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        alarm(seconds_for_one_test);
        dup2(fileno(output), STDOUT_FILENO);
        dup2(fileno(output), STDERR_FILENO);
        execl(program.c_str(), program.c_str(), filter.c_str(), "--gtest_brief=1", nullptr);
        _exit(127);
    }
    int status = 0;
    const bool passed = child > 0 && waitpid(child, &status, 0) == child && status == 0;
    std::string text;
    if (output) {
        std::rewind(output);
        for (int c; (c = std::fgetc(output)) != EOF;)
            text += char(c);
        std::fclose(output);
    }
    if (!passed || text.find("[  SKIPPED ]") != std::string::npos)
        std::fputs(text.substr(0, text.rfind("[==========]")).c_str(), stdout);
    if (WIFSIGNALED(status))
        std::printf("%s ended by a signal: %s\n", test.c_str(), strsignal(WTERMSIG(status)));
    else if (!passed && text.find("[  FAILED  ]") == std::string::npos)
        std::fputs(text.c_str(), stdout);       // a sanitizer's report after the test's end
    if (passed)
        std::printf("[       OK ] %s\n", test.c_str());
    return passed;
}

[[noreturn]] void run_each_and_exit(const testing::UnitTest& all)
{
    std::vector<std::string> failed;
    for (int s = 0; s < all.total_test_suite_count(); ++s) {
        const testing::TestSuite& suite = *all.GetTestSuite(s);
        for (int t = 0; t < suite.total_test_count(); ++t) {
            const std::string name = std::string(suite.name()) + '.' + suite.GetTestInfo(t)->name();
            if (suite.GetTestInfo(t)->should_run() && !passes_in_own_process(name))
                failed.push_back(name);
        }
    }
    std::printf("[  PASSED  ] %d tests.\n", all.test_to_run_count() - int(failed.size()));
    for (const std::string& name : failed)
        std::printf("[  FAILED  ] %s\n", name.c_str());
    std::fflush(stdout);
    _exit(failed.empty() ? 0 : 1);
}

struct Isolation : testing::EmptyTestEventListener {
    void OnTestIterationStart(const testing::UnitTest& all, int) override
    {
        if (all.test_to_run_count() > 1)
            run_each_and_exit(all);
        static const PrivateHome home;
        canvora::other_events = canvora::fail_unanswered_dialog;
    }
};

}  // namespace

int main(int count, char** arguments)
{
    testing::InitGoogleTest(&count, arguments);
    testing::UnitTest::GetInstance()->listeners().Append(new Isolation);
    return RUN_ALL_TESTS();
}
