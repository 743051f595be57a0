/*
 * Turns lines of script text into tokens, plays them at once and gives back as text what an active
 * recording heard meanwhile, so that tests can compare text with text.
 */
#pragma once
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/tokens/text_line.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

inline std::string recorded_lines(const canvora::Recording& recording)
{
    using namespace canvora;
    std::string lines;
    std::span<const uint8_t> rest = recording.tokens;
    for (Token token; token_at(rest, token) == TokenResult::good;) {
        EXPECT_TRUE(write_script_lines(token, lines));
        // token_at leaves the span as it is, so the loop must step over header and body itself. It
        // ends at the first token that isn't good, which includes the end.
        rest = rest.subspan(token_header_size + token.body.size());
    }
    return lines;
}

// Plays lines of a text script and answers what is recorded meanwhile, as text too.
inline std::string play_lines(std::string_view text, bool succeeds = true)
{
    using namespace canvora;
    const auto script = create_memory_recording(), heard = create_memory_recording();
    while (!text.empty()) {
        const size_t end = text.find('\n');
        TextCursor line;
        line.rest = text.substr(0, end);
        EXPECT_TRUE(put_script_line(line, *script)) << text;
        // The last line may lack its line break. Then all that is left is taken, and the loop
        // ends.
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
    }
    heard->active = true;
    EXPECT_EQ(play_now(open_memory_session(script->tokens), SessionKind::script), succeeds);
    return recorded_lines(*heard);
}
