#include "selected_picture.h"

#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "shell/tools/tools.h"

#include <map>
#include <random>

namespace canvora {

// Selecting, filling, masking and floating by hand, in orders that nobody planned.
struct MixedWork : SelectedPicture, testing::WithParamInterface<int> {
    std::mt19937 random{uint32_t(GetParam())};
    std::string done;

    int below(int limit) { return int(random() % uint32_t(limit)); }
    At place() { return {double(5 + below(110)), double(5 + below(80))}; }

    void use_tool(Tool tool, const char* name, bool drags, uint8_t modifiers = 0)
    {
        done += std::string(name) + (modifiers ? " with a key, " : ", ");
        select_tool(tool);
        const At from = place();
        drag({from, drags ? place() : from}, modifiers);
    }

    void use_command(const std::string& name)
    {
        if (!is_enabled(name))
            return;
        done += name + ", ";
        for (const char* asks : {"Fill", "Feather Select", "Save Selection", "Load Selection"}) {
            if (name == asks)
                answer_dialog(1);
        }
        run(name);
    }

    void take_a_step()
    {
        static constexpr const char* commands[] = {
            "Fill", "Feather Select", "Save Selection", "Load Selection",
            "Float", "Invert Select", "Deselect", "Reselect", "Select All", "Drop", "Convert Selection to Path", "Redo"};
        switch (below(18)) {
        case 0: return use_tool(rectangle_selection_tool, "rectangle", true);
        case 1: return use_tool(oval_selection_tool, "oval", true);
        case 2: return use_tool(oval_selection_tool, "oval", true, host::shift);
        case 3: return use_tool(magic_wand_tool, "wand", false);
        case 4: return use_tool(paint_bucket_tool, "bucket", false);
        case 5: return use_tool(path_adjuster_tool, "path adjuster", true);
        case 6: return use_tool(floater_adjuster_tool, "floater adjuster", true);
        case 7: return use_tool(rectangle_selection_tool, "rectangle", true, host::control);
        case 8: return use_tool(floater_adjuster_tool, "floater adjuster", true, host::alt);
        case 9: return use_command("Undo");
        default: return use_command(commands[below(int(std::size(commands)))]);
        }
    }
};

TEST_P(MixedWork, ReplaysToTheSamePixels)
{
    new_colored_document(120, 90);
    std::vector<std::vector<uint8_t>> scripts;
    std::vector<std::vector<uint32_t>> results;
    for (int step = 0; step < 14; ++step) {
        record_command("script_version_number", {5});
        take_a_step();
        scripts.push_back(take_recorded_tokens());
        results.push_back(contents());
        done += std::to_string(step) + "; ";
    }
    take_messages();
    SCOPED_TRACE(done);
    new_colored_document(120, 90);
    for (size_t step = 0; step < scripts.size(); ++step) {
        ASSERT_TRUE(play_tokens(scripts[step])) << "step " << step;
        const std::vector<uint32_t> replayed = contents();
        ASSERT_EQ(replayed.size(), results[step].size()) << "step " << step;
        const auto [is, was] = std::ranges::mismatch(replayed, results[step]);
        ASSERT_TRUE(is == replayed.end()) << "step " << step << ": " << std::hex << *is << " for " << *was;
    }
}

TEST_P(MixedWork, IsUndoneAndRedoneExactly)
{
    undo_levels = max_undo_levels;
    const Picture& document = new_colored_document(120, 90);
    std::map<size_t, std::vector<uint32_t>> results = {{0, contents()}};        // by the number of undo steps
    for (int step = 0; step < 14; ++step) {
        results.erase(results.upper_bound(document.history.undo.size()), results.end());
        take_a_step();
        results[document.history.undo.size()] = contents();
        done += std::to_string(document.history.undo.size()) + "; ";
    }
    take_messages();
    SCOPED_TRACE(done);
    const auto is_as_it_was = [&] {
        const auto result = results.find(document.history.undo.size());
        return result == results.end() || result->second == contents();
    };
    const size_t steps = document.history.undo.size();
    for (const char* command : {"Undo", "Redo"}) {
        for (size_t step = 0; step < steps; ++step) {
            run(command);
            ASSERT_TRUE(is_as_it_was()) << "step " << document.history.undo.size() << " after " << command;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, MixedWork, testing::Values(80, 135));

}  // namespace canvora
