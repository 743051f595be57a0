#include "platform/dialogs/dialogs.h"
#include "platform/windows/screen.h"
#include "shell/documents/document_window.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

#include <fstream>

// Draws the pictures of the help. tools/help_pictures/make runs each of these "tests" on a screen
// of twice the usual density, and makes the files in resources/help of what they save here.

using namespace canvora;

namespace {

const std::string folder = getenv("HELP_PICTURES") ? getenv("HELP_PICTURES") : "/tmp";

struct Pictures : WholeProgram {
    Pictures()
    {
        host::inject(Desktop::input(host::Kind::resize, 1280 * host::scale(), 800 * host::scale()));
        handle_events();
    }
    static const Window& window(const std::string& title)
    {
        const auto found = std::ranges::find(window_list(), title, &Window::title);
        EXPECT_NE(found, window_list().end()) << title;
        return **found;
    }
    // A part of the screen, in units of the interface.
    static void save(const std::string& name, const Rect& part)
    {
        handle_events();
        present_screen();
        const host::Image frame = host::frame();
        const int scale = host::scale(), width = rect_width(part) * scale, height = rect_height(part) * scale;
        std::ofstream file(folder + "/" + name + ".ppm", std::ios::binary);
        file << "P6\n" << width << ' ' << height << "\n255\n";
        for (int y = part.top * scale; y < part.bottom * scale; ++y) {
            for (int x = part.left * scale; x < part.right * scale; ++x) {
                const uint32_t pixel = frame.pixels[size_t(y) * size_t(frame.row) + size_t(x)];
                file.put(char(pixel >> 16)).put(char(pixel >> 8)).put(char(pixel));
            }
        }
    }
    static void open_evening()
    {
        ASSERT_TRUE(play("canvora5_open convert_paths 0 \"" + folder + "/Evening.rif\""));
        handle_events();
    }
};

}  // namespace

TEST_F(Pictures, Window)
{
    open_evening();
    for (const Window* w : window_list())
        std::cerr << w->title << ' ' << w->visible << ' ' << window_frame(w).left << ',' << window_frame(w).top << ' '
                  << rect_width(window_frame(w)) << 'x' << rect_height(window_frame(w)) << '\n';
    save("window", screen_rect());
}
