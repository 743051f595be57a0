#include "bench.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <cstdio>

// Small tokens through memory: what a slider that the user drags or a script that sets
// brushes costs, apart from what the commands do.

namespace canvora::bench {

static constexpr int tokens_in_run = 200'000;
static int played = 0;
static std::vector<uint8_t> recorded;

// Under a keyword for which the program has no command.
static constexpr ScriptCommand counting_command[] = {
    {"blobs", no_rule, "%d percent", {{FieldType::fixed, {0, 1}}},
     [](const PlayedToken& token) {
         played += token.number(0) == 0x8000;
         return true;
     }},
};

static bool register_command()
{
    register_script_commands(counting_command);
    return true;
}

static double record()
{
    auto recording = create_memory_recording();
    recording->active = true;
    const double seconds = seconds_of([] {
        for (int i = 0; i < tokens_in_run; ++i)
            record_command("blobs", {0x8000});
    });
    recorded = std::move(recording->tokens);
    return tokens_in_run / seconds / 1e6;
}

static bool prepare_tokens()
{
    register_command();
    record();
    return recorded.size() == 12 * tokens_in_run;
}

static bool prepare_tokens_and_palettes() { return prepare_tokens() && start_whole_program(); }

static double play()
{
    auto stream = open_memory_session(recorded);
    played = 0;
    const double seconds = seconds_of([&] { play_now(std::move(stream), SessionKind::script); });
    if (played != tokens_in_run)
        std::fputs("tokens.play: not all were played\n", stderr);
    return tokens_in_run / seconds / 1e6;
}

// Text, in memory and without the file: 100,000 lines of three kinds and back.

static constexpr ScriptCommand lines_commands[] = {
    {"scale_slider", no_rule, "%10.5f", {{FieldType::fixed}}},
    {"variant", no_rule, "\"%s\" \"%s\" \"%s\"", {{FieldType::text}, {FieldType::text}, {FieldType::text}}},
    {"color", no_rule, "red %d green %d blue %d", {{FieldType::color}}},
};
static constexpr std::string_view sample_lines[] = {
    "scale_slider    2.30259", "variant \"Brushes\" \"Chalk\" \"Large Chalk\"", "color red 16 green 32 blue 48"};
static constexpr int lines_in_run = 100'000;

static double read_lines()
{
    const auto recording = create_memory_recording();
    const double seconds = seconds_of([&] {
        TextCursor line;
        for (int i = 0; i < lines_in_run; ++i) {
            line.rest = sample_lines[i % std::size(sample_lines)];
            put_script_line(line, *recording);
        }
    });
    recorded = std::move(recording->tokens);
    return lines_in_run / seconds / 1000;
}

static bool prepare_lines()
{
    register_script_commands(lines_commands);
    read_lines();
    return true;
}

static double write_lines()
{
    std::string text;
    const double seconds = seconds_of([&] {
        std::span<const uint8_t> rest = recorded;
        for (Token token; token_at(rest, token) == TokenResult::good;) {
            write_script_lines(token, text);
            rest = rest.subspan(token_header_size + token.body.size());
        }
    });
    if (std::count(text.begin(), text.end(), '\n') != lines_in_run)
        std::fputs("tokens.write_text: not all were written\n", stderr);
    return lines_in_run / seconds / 1000;
}

static constexpr Workload workloads[] = {
    {"tokens.record", "Mtokens/s", record, register_command},
    {"tokens.play", "Mtokens/s", play, prepare_tokens},
    {"tokens.play.palettes", "Mtokens/s", play, prepare_tokens_and_palettes, end_whole_program},
    {"tokens.text.read", "klines/s", read_lines, prepare_lines},
    {"tokens.text.write", "klines/s", write_lines, prepare_lines},
};

std::span<const Workload> token_workloads() { return workloads; }

}  // namespace canvora::bench
