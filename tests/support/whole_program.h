#pragma once
#include "picture/document/picture.h"
#include "platform/desktop.h"
#include "platform/dialogs/dialogs.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace canvora {

// The program as the user starts it, with all features, resources and libraries, on a screen
// of 1600 x 1000 without a display. The clock is Desktop::ms. Every test has a process of its
// own, so nothing needs to be put back.
//
//     using Undo = WholeProgram;
//     TEST_F(Undo, HasNothingToUndoInANewPicture)
//     {
//         new_document(40, 30);
//         EXPECT_FALSE(is_enabled("Undo"));
//     }
//
// The test fails if an alert was shown that it didn't take, or a dialog that it didn't answer.
struct WholeProgram : testing::Test {
    using Texts = std::vector<std::string>;

    WholeProgram();
    ~WholeProgram() override;

    // Documents. Pixels are 0xRRGGBB of the current one with all its floaters and wet paint.
    static Picture& new_document(int width, int height, uint32_t paper = 0xFFFFFF);
    static uint32_t pixel(int x, int y);
    static std::vector<uint32_t> pixels();          // row by row

    // Scripts. Returns true if every step was played; otherwise take_messages tells why.
    [[nodiscard]] static bool play(std::string_view text_script);
    static std::string take_recorded();             // as a text script, since the last call
    // The same as tokens, which keep every bit of their numbers. Text rounds the points of outlines.
    static std::vector<uint8_t> take_recorded_tokens();
    [[nodiscard]] static bool play_tokens(const std::vector<uint8_t>& tokens);

    // Commands, by their names in command_table.cpp.
    static void run(std::string_view command);
    static bool is_enabled(std::string_view command);       // its menu item

    // Input goes through the event loop. Points are pixels of the current document, and must be
    // in sight. Modifiers are host::Modifier bits.
    struct At { double x = 0, y = 0; };
    static void drag(const std::vector<At>& path, uint8_t modifiers = 0);
    static void click(At point, uint8_t modifiers = 0) { drag({point}, modifiers); }
    static void key(uint16_t code, char32_t character = 0, uint8_t modifiers = 0);
    static void handle_events();                    // all that wait, such as those of Desktop
    static void start_clock();                      // again, after a test had one of its own. It needs no real time.

    // Alerts and dialogs. Answers are given beforehand, and are used in order.
    static Texts take_messages();                   // the alerts' texts since the last call
    static void answer_alert(int item);             // without one: item 2, Cancel
    // `fill_in` may read and set the items, and returns the one to click.
    static void answer_dialog(std::function<int(Dialog*)> fill_in);
    static void answer_dialog(int item) { answer_dialog([item](Dialog*) { return item; }); }
};

}  // namespace canvora
