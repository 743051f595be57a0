/*
 * Turns script text into library entries and back, and plays scripts or answers dialogs for
 * palette tests. store() parses lines into a recording and returns the number that text_of() takes
 * to write the entry out as text again.
 */
#pragma once
#include "palettes/palette_hand.h"

#include "palettes/scripts/script_list.h"
#include "palettes/scripts/script_outline.h"
#include "palettes/scripts/scripts_page.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/sessions/script_library.h"
#include "script/tokens/text_line.h"

#include <sstream>

namespace canvora {

// The whole program, with scripts that are put into its library as text.
struct ScriptHand : PaletteHand {
    static std::string stroke(int y)
    {
        const std::string height = std::to_string(y);
        return "stroke_start\npnt x 10 y " + height + " time 0\npnt x 90 y " + height + " time 9\nstroke_end\n";
    }

    static int store(std::string_view name, const std::string& text)
    {
        std::unique_ptr<Recording> recording = create_recording_stream(SessionKind::script);
        std::istringstream lines(text);
        for (std::string words; std::getline(lines, words);) {
            TextCursor line;
            line.rest = words;
            // A bad line is reported and the rest still read. ASSERT_TRUE can't be used here, as
            // it needs a function that returns void.
            EXPECT_TRUE(put_script_line(line, *recording)) << words;
        }
        return store_recorded_session(std::move(recording), name);
    }

    // As the library has it.
    static std::string text_of(int number)
    {
        std::string lines;
        const std::unique_ptr<SessionStream> stream = open_session_stream(number, SessionKind::script);
        // Reading ends at the first result other than good, be it the end or an error.
        for (Token token; read_token(*stream, token) == TokenResult::good;)
            EXPECT_TRUE(write_script_lines(token, lines));
        return lines;
    }

    static void let_play()
    {
        // Plays token after token without the event loop.
        while (playback_is_running())
            play_next_token();
    }

    static void answer_with_text(std::string text, int item = 3)
    {
        // The text is captured by copy, because the dialog opens after this function has returned.
        answer_dialog([=](Dialog* dialog) {
            mtb_set_dialog_item_text(dialog, item, text);
            return 1;
        });
    }

    static std::string message(int number) { return mtb_get_indexed_string(1, number); }
};

}  // namespace canvora
