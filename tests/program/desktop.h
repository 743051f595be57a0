#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// The user's side of the screen, for tests in a real window: hands on mouse and keyboard,
// eyes on the display, and the program as it is started from a desktop. with_display gives
// each test program a display and folders of its own.

namespace canvora::desktop {

// Commands of xdotool, one or many in a row: "mousemove 100 80 click 1", "key ctrl+z".
void act(const std::string& commands);

struct Picture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;       // 0x00RRGGBB
    uint32_t at(int x, int y) const { return pixels[size_t(y) * width + x]; }
};
Picture look();                         // the whole display now
int count_different(const Picture& a, const Picture& b);   // pixels; all of them when the sizes differ

// Asks again and again, for a minute at most.
bool wait_until(const std::function<bool()>& condition);

struct Program {
    int process = 0;
    std::string window;                 // xdotool's number of its frame, if it has one; empty: none came
};
// Returns when the frame is on screen and can be typed to.
Program start_program(const std::vector<std::string>& arguments);
int result_of(Program& program);        // waits for its end; -1 when it crashed or had to be stopped

}  // namespace canvora::desktop
