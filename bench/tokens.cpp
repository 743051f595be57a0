#include "bench.h"
#include "script/command_registry.h"
#include "script/playback.h"
#include "script/recording.h"

#include <cstdio>

// Small tokens through memory: what a slider that the user drags or a script that sets
// brushes costs, apart from what the commands do.

namespace canvora::bench {

static constexpr int tokens_in_run = 200'000;
static int played = 0;
static std::vector<uint8_t> recorded;

static constexpr ScriptCommand counting_command[] = {
    {"bleed_slider", no_rule, "%d percent", {{FieldType::fixed, {0, 1}}},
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
            record_command("bleed_slider", {0x8000});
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

static double play()
{
    auto stream = open_memory_session(recorded);
    played = 0;
    const double seconds = seconds_of([&] { play_now(std::move(stream), SessionKind::script); });
    if (played != tokens_in_run)
        std::fputs("tokens.play: not all were played\n", stderr);
    return tokens_in_run / seconds / 1e6;
}

static constexpr Workload workloads[] = {
    {"tokens.record", "Mtokens/s", record, register_command},
    {"tokens.play", "Mtokens/s", play, prepare_tokens},
};

std::span<const Workload> token_workloads() { return workloads; }

}  // namespace canvora::bench
