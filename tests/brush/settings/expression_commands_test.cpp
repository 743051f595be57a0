#include "brush/dabs/expressions.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_settings.h"
#include "picture/feature_hooks.h"
#include "script/played_commands.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <map>

using namespace canvora;

TEST_F(Scripts, ChooseWhatABrushFollows)
{
    register_expression_commands();
    current_brush = {};
    live_recording = create_memory_recording();
    live_recording->active = true;
    const auto choose = [](const char* command, int16_t item) {
        CommandControl popup;
        popup.holds = CommandControl::item;
        popup.chosen = item;
        run_command_by_name(command, {{}, 0, &popup});
    };
    choose("Set Expression Size", 0);
    EXPECT_EQ(current_brush.method.size_expression, ExpressionSource::random);
    choose("Set Nozzle Rank2", 0);
    EXPECT_EQ(current_brush.method.rank_expressions[1], ExpressionSource::sequence);
    choose("Set Expression Color", 7);
    EXPECT_EQ(current_brush.method.color_expression, ExpressionSource::none);
    choose("Set Expression Color", 20);
    run_command_by_name("Set Expression Color");

    const std::vector<uint8_t> recorded = live_recording->tokens;
    EXPECT_EQ(recorded, (std::vector<uint8_t>{0, 6, 0, 19, 0, 0, 0, 10, 0, 8, 0, 6, 0, 53, 0, 0, 0, 10, 0, 9,
                                              0, 6, 0, 23, 0, 0, 0, 10, 0, 1}));
    current_brush = {};
    static std::map<std::string_view, int> shown;
    palette_hooks.show_int = [](std::string_view name, int item) { shown[name] = item; };
    EXPECT_TRUE(play_now(open_memory_session(recorded), SessionKind::script));
    EXPECT_EQ(current_brush.method.size_expression, ExpressionSource::random);
    EXPECT_EQ(current_brush.method.rank_expressions[1], ExpressionSource::sequence);
    EXPECT_EQ(live_recording->tokens.size(), 2 * recorded.size()) << "what plays is recorded again";
    EXPECT_EQ(shown, (decltype(shown){{"Expression Size", 0}, {"Nozzle Rank2", 0}, {"Expression Color", 7}}));

    current_brush = {};
    current_brush.method.bleed_expression = ExpressionSource{77};
    push_brush_to_controls();
    EXPECT_EQ(shown["Expression Size"], 4) << "pressure";
    EXPECT_EQ(shown["Nozzle Rank3"], 8);
    EXPECT_EQ(shown["Expression Bleed"], 7);
    palette_hooks = {};
    current_brush = {};
}
