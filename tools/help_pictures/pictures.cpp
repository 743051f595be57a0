/*
 * Brings the program into a fixed state by clicks, commands and scripts, and writes what it then
 * shows as PPM images. The tests share the helpers of the fixture, which starts the program and
 * sizes its screen. Pixels reach the file by one of two paths: from the frame of the screen, at
 * the density of the host, or straight from the current document, one for each of its own. Events
 * are handled between a change and the picture of a window, so that the window has caught up.
 */
#include "brush/cloning/clone_mapping.h"
#include "materials/images/floater_items.h"
#include "picture/compositing/compositing.h"
#include "platform/dialogs/dialogs.h"
#include "platform/windows/screen.h"
#include "shell/documents/document_window.h"
#include "shell/tools/clone_source.h"
#include "shell/tools/tools.h"
#include "support/whole_program.h"

#include <fstream>

// Draws the pictures of the help. tools/help_pictures/make runs each of these "tests" on a screen
// of twice the usual density, and makes the files in resources/help of what they save here.

using namespace canvora;

namespace {

// Read once, when the program starts. The same folder has to hold Evening.rif and takes the
// images.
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
    static void click_window(const Window& window, int h, int v)
    {
        Desktop::ms += 1000;
        // h and v count from the window's origin in units of the interface. At a scale of 2, h 122
        // in a window at 100 is clicked at 444.
        Desktop::click(host::scale() * (window.origin.h + h), host::scale() * (window.origin.v + v));
        handle_events();
    }
    // A part of the screen, in units of the interface.
    static void save(const std::string& name, const Rect& part)
    {
        // The frame holds what was last presented, so this has to come before it is read.
        present_screen();
        const host::Image frame = host::frame();
        const int scale = host::scale(), width = rect_width(part) * scale;
        std::vector<uint32_t> shown;
        for (int y = part.top * scale; y < part.bottom * scale; ++y) {
            // frame.row is the distance between two rows in pixels, which need not be the width of
            // the part. Nothing is clipped, so the part has to lie inside the frame.
            const uint32_t* row = frame.pixels + size_t(y) * size_t(frame.row) + part.left * scale;
            shown.insert(shown.end(), row, row + width);
        }
        write(name, shown, width);
    }
    static void save(const std::string& name, const Window& shown) { save(name, window_frame(&shown)); }
    // The current document at its own size.
    static void save_picture(const std::string& name, const Rect& part)
    {
        std::vector<uint32_t> shown(size_t(rect_width(part)) * size_t(rect_height(part)));
        composite_picture_rect(*current_picture, part, shown.data(), rect_width(part));
        write(name, shown, rect_width(part));
    }
    static void write(const std::string& name, std::span<const uint32_t> shown, int width)
    {
        std::ofstream file(folder + "/" + name + ".ppm", std::ios::binary);
        // The height follows from the number of pixels, so shown must hold whole rows. The top
        // byte of a pixel is dropped: 0xE9DEC8 goes out as E9, DE, C8.
        file << "P6\n" << width << ' ' << shown.size() / size_t(width) << "\n255\n";
        for (const uint32_t pixel : shown)
            file.put(char(pixel >> 16)).put(char(pixel >> 8)).put(char(pixel));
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
    save("window", screen_rect());
    save("colors", window("Art Materials:Color"));
}

TEST_F(Pictures, Palettes)
{
    const Window& brushes = window("Brushes:Round Brushes");
    click_window(brushes, 122, 76);         // the drawer's handle
    save("palettes", window("Brushes:Round Brushes"));
}

TEST_F(Pictures, FrameOfAPicture)
{
    new_document(320, 250, 0xE9DEC8);
    ASSERT_TRUE(place_floater_item(10, 20, "Butterfly"));
    run("Deselect All Floaters");
    handle_events();
    save("frame", *current_picture->window);
}

TEST_F(Pictures, Handles)
{
    new_document(400, 320, 0xE9DEC8);
    ASSERT_TRUE(place_floater_item(40, 60, "Butterfly"));
    run("Free Transform");
    handle_events();
    save("handles", *current_picture->window);
}

TEST_F(Pictures, HandlesOfAnOutline)
{
    new_document(400, 240, 0xE9DEC8);
    select_tool(oval_selection_tool);
    drag({{90, 50}, {310, 190}});
    select_tool(path_adjuster_tool);
    // The oval reaches from 90 to 310 across and from 50 to 190 down, so its leftmost point is at
    // 90, 120. The click has to land on the outline there.
    click({90, 120});
    handle_events();
    save("outline", *current_picture->window);
}

TEST_F(Pictures, Points)
{
    new_document(300, 190, 0xF4EFE4);
    select_tool(pen_tool);
    drag({{50, 140}, {80, 60}});
    drag({{150, 60}, {200, 60}});
    drag({{250, 140}, {250, 150}});
    handle_events();
    save("points", *current_picture->window);
}

TEST_F(Pictures, Draft)
{
    // Has to be set before the command, because the dialog is saved from within, while it is open.
    answer_dialog([](Dialog* dialog) {
        save("draft", *dialog);
        return 2;
    });
    run("Edit Weave");
}

TEST_F(Pictures, WaysOfCloning)
{
    // The place in this table, from 0 to 8, is the number given to use_clone_type and the one in
    // the file's name, so the rows can't change places without changing what they show.
    const struct { std::vector<Point> source, target; } ways[] = {
        {{}, {}},
        {{{140, 140}}, {{180, 210}}},
        {{{140, 40}, {140, 240}}, {{190, 90}, {110, 210}}},
        {{{140, 40}, {140, 240}}, {{140, 80}, {140, 200}}},
        {{{140, 140}, {140, 240}}, {{140, 140}, {220, 210}}},
        {{{140, 40}, {140, 240}}, {{140, 240}, {140, 40}}},
        {{{40, 40}, {40, 240}, {240, 40}}, {{60, 80}, {60, 240}, {240, 30}}},
        {{{10, 10}, {10, 270}, {270, 270}, {270, 10}}, {{60, 20}, {10, 260}, {260, 220}, {220, 80}}},
        {{{10, 10}, {10, 270}, {270, 270}, {270, 10}}, {{60, 90}, {60, 190}, {260, 270}, {260, 10}}},
    };
    constexpr int side = 280;
    Picture& source = new_document(side, side, 0xF4EFE4);
    ASSERT_TRUE(place_floater_item(20, 0, "Butterfly"));
    run("Drop All Floaters");
    int type = 0;
    for (const auto& way : ways) {
        new_document(side, side, 0xFFFFFF);
        set_clone_source_image(&source);
        ASSERT_TRUE(play("variant \"Canvora Brushes\" \"Cloners\" \"Straight Cloner\""));
        use_clone_type(type);
        std::ranges::for_each(way.source, add_clone_source_point);
        std::ranges::for_each(way.target, add_clone_dest_point);
        std::string script = "stroke_start\n";
        // The stroke covers the picture in a zigzag, 4 pixels down at a time: 0, 0 and 280, 0,
        // then 280, 4 and 0, 4. The 71 rows make 142 points, and the time goes up by 20 with each.
        for (int y = 0, time = 0; y <= side; y += 4) {
            for (const int x : {y % 8 ? side : 0, y % 8 ? 0 : side})
                script += "pnt x " + std::to_string(x) + " y " + std::to_string(y) + " time " + std::to_string(time += 20) + " prs 1.00\n";
        }
        ASSERT_TRUE(play(script + "stroke_end"));
        save_picture("clone" + std::to_string(type++), make_rect(0, 0, side, side));
    }
}

TEST_F(Pictures, BeforeAndAfter)
{
    open_evening();
    // The sides are top, left, bottom and right, which makes this 280 pixels square.
    const Rect part = make_rect(60, 420, 340, 700);
    save_picture("effect0", part);
    int number = 0;
    for (const char* effect : {"adjust_colors using 0 h 0.4 s 0.2 v 0.0", "posterize levels 5", "motion_blur radius 12.0 angle 0.5 thinness 0.1"}) {
        // The undo after the picture lets each effect start from the same painting as effect0.
        ASSERT_TRUE(play(effect)) << effect;
        save_picture("effect" + std::to_string(++number), part);
        run("Undo");
    }
}
