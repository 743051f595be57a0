#include "private_folder.h"

#include "app/start_up.h"
#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "picture/tiles/tile_pool.h"
#include "platform/host/host.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include <array>
#include <bit>
#include <cstdio>

// Starts the program without a display and prints, one a line, all that has a name or a row but no
// feature behind it: commands, script keywords, tools, conditions and hooks.
// tests/app/unfilled.expected lists what is known to be so.

using namespace canvora;

static void print(const char* kind, std::string_view name) { std::printf("%s %.*s\n", kind, int(name.size()), name.data()); }

static void print_commands()
{
    for (const CommandEntry& entry : command_table()) {
        const bool needs_feature = entry.kind != CommandKind::empty && entry.kind != CommandKind::submenu;
        if (needs_feature && !command_is_registered(command_number(entry.name)))
            print("command", entry.name);
    }
}

static void print_keywords()
{
    for (const Keyword& keyword : keywords) {
        const ScriptCommand* command = command_of({keyword.code, keyword.sub_code, {}});
        if (!command || !command->execute)
            print("keyword", keyword.word.empty() ? std::to_string(keyword.code) : std::string(keyword.word));
    }
}

static void print_tools()
{
    for (int tool = magnifier_tool; tool <= tool_count; ++tool) {
        if (!tool_actions[tool].press)
            print("tool", std::to_string(tool));
    }
}

// The first source sets all conditions to this. One that then always has this value was set by no other.
static bool preset = false;

static void print_conditions()
{
    using enum Condition;
    static constexpr struct { Condition condition; std::string_view name; } names[] = {
        {plugin_floater_has_original, "plugin_floater_has_original"}, {plugin_floater_has_target, "plugin_floater_has_target"},
        {plugin_brush_has_options, "plugin_brush_has_options"}, {has_plugin_floater, "has_plugin_floater"},
        {has_output_preview, "has_output_preview"}, {net_switched_off, "net_switched_off"},
        {net_connected, "net_connected"}, {net_has_floor, "net_has_floor"}};
    // Some sources have something to say only about a selected floater.
    new_untitled_document({.width = 8, .height = 8});
    run_command_by_name("New Floater");
    const Conditions from_false = current_conditions();
    preset = true;
    const Conditions from_true = current_conditions();
    for (size_t i = 0; i < size_t(count); ++i) {
        if (from_false.holds[i] == from_true.holds[i])
            continue;
        const auto named = std::ranges::find(names, Condition(i), [](const auto& row) { return row.condition; });
        print("condition", named != std::end(names) ? std::string(named->name) : std::to_string(i));
    }
}

// A record of hooks is a row of pointers; those that nobody filled are still what a new record has.
// Rows without a name here are told by their place, from 1.
template <class Hooks> static void print_hooks(const std::string& record, const Hooks& hooks)
{
    const struct { const void* row; std::string_view name; } names[] = {
        {&net_hooks.poll, "poll"}, {&net_hooks.editing_allowed, "editing_allowed"}, {&net_hooks.floor, "floor"},
        {&net_hooks.chat.active, "chat.active"}, {&net_hooks.chat.add, "chat.add"},
        {&net_hooks.chat.delete_back, "chat.delete_back"}, {&net_hooks.chat.end_line, "chat.end_line"},
        {&plugin_hooks.update_floaters, "update_floaters"}, {&plugin_hooks.render_floaters, "render_floaters"},
        {&plugin_hooks.preview_output, "preview_output"}, {&plugin_hooks.has_output_preview, "has_output_preview"},
        {&plugin_hooks.output_preview_chosen, "output_preview_chosen"}};
    using Rows = std::array<uintptr_t, sizeof(Hooks) / sizeof(uintptr_t)>;
    const Rows filled = std::bit_cast<Rows>(hooks), empty = std::bit_cast<Rows>(Hooks{});
    for (size_t i = 0; i < filled.size(); ++i) {
        if (filled[i] != empty[i])
            continue;
        const void* row = reinterpret_cast<const char*>(&hooks) + i * sizeof(uintptr_t);
        const auto named = std::ranges::find(names, row, [](const auto& name) { return name.row; });
        print("hook", record + '.' + (named != std::end(names) ? std::string(named->name) : std::to_string(i + 1)));
    }
}

static void print_all_hooks()
{
#define PRINT_HOOKS(record) print_hooks(#record, record)
    PRINT_HOOKS(brush_hooks);
    PRINT_HOOKS(color_hooks);
    PRINT_HOOKS(file_hooks);
    PRINT_HOOKS(floater_hooks);
    PRINT_HOOKS(material_hooks);
    PRINT_HOOKS(movie_hooks);
    PRINT_HOOKS(net_hooks);
    PRINT_HOOKS(palette_hooks);
    PRINT_HOOKS(plugin_hooks);
    PRINT_HOOKS(ruler_hooks);
    PRINT_HOOKS(selection_hooks);
    PRINT_HOOKS(shape_hooks);
    PRINT_HOOKS(window_hooks);
}

int main()
{
    const PrivateFolder folder;
    add_condition_source([](Conditions& conditions) { conditions.holds.fill(preset); });
    if (folder.path.empty() || !start_program())
        return 1;
    print_commands();
    print_keywords();
    print_tools();
    print_conditions();
    print_all_hooks();
    shut_down_scripts();
    close_swap_file();
    host::close();
}
