/*
 * Gives movie tests their helpers: small movies with known frames, queued answers for dialogs,
 * timed playback, and a look at single pixels in the stored file. Answers are used in the order
 * they were queued, so they must be set before the command that opens the dialog. movie_of builds
 * on new_movie and paint, while stored() opens the file separately and so sees just what has been
 * written.
 */
#pragma once
#include "fileio/documents/open_document.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/number_fields.h"
#include "shell/documents/documents.h"
#include "support/whole_program.h"

#include <filesystem>
#include <fstream>

namespace canvora {

struct MovieTest : WholeProgram {
    using Colors = std::vector<uint32_t>;
    // paper equals the paper_color 255, 238, 204 given in new_movie.
    static constexpr uint32_t paper = 0xFFEECC, red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, white = 0xFFFFFF;

    static std::string path(const std::string& name) { return user_cache_folder() + name; }
    static FileSpec file(const std::string& name) { return path_to_spec(path(name)); }
    // A file that can't be opened yields an empty string.
    static std::string bytes_of(const std::string& path)
    {
        std::ifstream in(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    static void write(const std::string& name, const std::string& bytes) { std::ofstream(path(name), std::ios::binary) << bytes; }
    // Needs a movie as the current document, since the pointer is used unchecked.
    static FrameStack& movie() { return *current_frame_stack(); }

    // Fills in the name and then hits item 1 if it is in field 8; for another field it hits that
    // field itself, and the dialog stays open.
    static void answer_file_dialog(const std::string& name, int field = 8)
    {
        answer_dialog([=](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, field, path(name));
            return field == 8 ? 1 : field;
        });
    }
    // The Open dialog notices a name when its field is hit.
    static void answer_open_dialog(const std::string& name)
    {
        answer_file_dialog(name, 12);
        answer_dialog(1);
    }
    static void answer_numbers(std::vector<std::pair<int, int>> fields)
    {
        answer_dialog([=](Dialog* dialog) {
            for (const auto& [item, number] : fields)
                set_item_text_int(dialog, item, number);
            return 1;
        });
    }

    // 130 x 20, so that a frame has a whole and a partial column of tiles.
    static FrameStack& new_movie(int frames, const std::string& name = "a.frm", std::vector<int> options = {})
    {
        // The file dialog comes first, then one answer for each option, and item 1 last to accept.
        answer_file_dialog(name);
        for (const int item : options)
            answer_dialog(item);
        answer_dialog(1);
        EXPECT_TRUE(play("new_3 \"Named\" width 130 height 20 resolution 72 width_unit 1 height_unit 1 resolution_unit 1 "
                         "paper_color red 255 green 238 blue 204 movie 1 frames " + std::to_string(frames)));
        return movie();
    }
    static FrameStack& movie_of(const Colors& colors, const std::string& name = "a.frm", std::vector<int> options = {})
    {
        FrameStack& stack = new_movie(int(colors.size()), name, options);
        for (size_t i = 0; i < colors.size(); ++i) {
            go_to_frame(stack, int(i));
            paint(colors[i]);
        }
        // Other frames are written when the loop leaves them; the last one needs this, above all
        // in a movie of a single frame.
        EXPECT_TRUE(save_current_frame(stack));
        go_to_frame(stack, 0);
        return stack;
    }
    static Opening open_movie(const std::string& name)
    {
        answer_dialog(1);
        return open_document_file(file(name));
    }
    static void paint(uint32_t color)
    {
        // The mask adds the opaque top byte, which stored() strips again.
        fill_picture_rect(*current_picture, whole_picture(*current_picture), 0xFF000000 | color, true, false);
        current_picture->changed = true;
    }

    // Ctrl+. stops it on the old frame, Ctrl+, on the shown one. The clock moves only while playback waits.
    static void play_for(int frames, char32_t key = '.')
    {
        static int ticks, last;
        static char32_t stop;
        ticks = 0, last = frames * ticks_per_frame - 1, stop = key;
        set_tick_source([] { return uint32_t(ticks); }, [](uint32_t) {
            if (++ticks == last)
                Desktop::key(stop == '.' ? 0x2F : 0x2B, stop, host::control);
        });
        play_movie(movie());
        start_clock();
    }

    // One pixel of each frame, as the file has it.
    static Colors stored(const std::string& name = "a.frm", int x = 125, int y = 10)
    {
        FrameFile frames;
        EXPECT_TRUE(open_frame_file(frames, file(name), false));
        Colors colors, row(size_t(frames.header.width));
        // A row that can't be read ends the loop, so the result is shorter and a comparison with
        // the expected colors fails.
        for (int i = 0; i < frames.header.frames && read_frame_row(frames, i, y, row); ++i)
            colors.push_back(row[size_t(x)] & 0xFFFFFF);
        return colors;
    }
    // Takes all waiting messages and wants exactly one, so leftovers from an earlier step make it
    // fail.
    static void expect_message(const std::string& part)
    {
        const Texts texts = take_messages();
        ASSERT_EQ(texts.size(), 1u) << testing::PrintToString(texts);
        EXPECT_NE(texts[0].find(part), std::string::npos) << texts[0];
    }
};

}  // namespace canvora
