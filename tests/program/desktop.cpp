#include "program/desktop.h"

#include "platform/controls/look.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace canvora::desktop {

static std::string output_of(const std::string& command)
{
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    if (!pipe)
        return output;
    char part[65536];
    for (size_t size; (size = fread(part, 1, sizeof part, pipe)) > 0;)
        output.append(part, size);
    pclose(pipe);
    return output;
}

void act(const std::string& commands) { output_of("xdotool " + commands); }

Picture look()
{
    Picture picture;
    const std::string file = output_of("import -silent -window root -depth 8 ppm:-");
    int header = 0;
    if (sscanf(file.c_str(), "P6 %d %d 255%n", &picture.width, &picture.height, &header) != 2
        || file.size() != size_t(header) + 1 + size_t(picture.width) * picture.height * 3)
        return {};
    picture.pixels.resize(size_t(picture.width) * picture.height);
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data()) + header + 1;
    for (uint32_t& pixel : picture.pixels) {
        pixel = uint32_t(bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
        bytes += 3;
    }
    return picture;
}

int count_different(const Picture& a, const Picture& b)
{
    if (a.width != b.width || a.height != b.height)
        return int(std::max(a.pixels.size(), b.pixels.size()));
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i)
        count += a.pixels[i] != b.pixels[i];
    return count;
}

bool wait_until(const std::function<bool()>& condition)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}

// X doesn't know the windows of a Wayland compositor. There the frame is as wide as the display, and
// is ready when its menu bar is drawn, below the compositor's own bars.
static bool has_menu_bar(const Picture& seen)
{
    constexpr int border = 8, lowest = 100;
    for (int y = 0; y < std::min(lowest, seen.height); ++y) {
        if (seen.at(border, y) == look::panel && seen.at(seen.width - border, y) == look::panel)
            return true;
    }
    return false;
}

static std::string find_window(int process)
{
    if (getenv("WAYLAND_DISPLAY"))
        return has_menu_bar(look()) ? "unknown" : "";
    const std::string found = output_of("xdotool search --onlyvisible --pid " + std::to_string(process) + " 2>/dev/null");
    return found.substr(0, found.find('\n'));
}

Program start_program(const std::vector<std::string>& arguments)
{
    std::string path = CANVORA_PROGRAM;
    std::vector<char*> list = {path.data()};
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    Program program;
    if (posix_spawn(&program.process, path.c_str(), nullptr, nullptr, list.data(), environ) != 0)
        return {};
    wait_until([&] {
        siginfo_t ended = {};
        waitid(P_PID, id_t(program.process), &ended, WEXITED | WNOHANG | WNOWAIT);
        program.window = find_window(program.process);
        return !program.window.empty() || ended.si_pid != 0;
    });
    if (!program.window.empty() && !getenv("WAYLAND_DISPLAY"))
        act("windowfocus --sync " + program.window);
    return program;
}

int result_of(Program& program)
{
    int status = 0;
    if (!wait_until([&] { return waitpid(program.process, &status, WNOHANG) == program.process; })) {
        kill(program.process, SIGKILL);
        waitpid(program.process, &status, 0);
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

}  // namespace canvora::desktop
