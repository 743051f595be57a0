/*
 * Turns menu commands and played script tokens into calls on the paper library, and records the
 * outcome as script commands. A change goes through set_current_paper, set_paper_scale or
 * set_grain_inverted first. Recording then reads paper_choice, so the script holds what was really
 * taken over and not what was asked for. register_papers hands the command tables and the brush
 * hooks to the rest of the program.
 */
#include "brush/paper/paper.h"
#include "brush/paper/paper_library.h"
#include "foundation/dialogs/messages.h"
#include "materials/library_search.h"
#include "picture/feature_hooks.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <algorithm>

namespace canvora {

static void put_paper(Recording& recording)
{
    put_command(recording, "texture", {library_name_in(recording, paper_choice.library), paper_choice.name});
}

static void record_paper_texture() { record_in_each(put_paper); }

void put_texture_token(Recording& recording)
{
    if (paper_choice.name.empty())
        return;
    // The texture has to come first: playing it goes through set_current_paper, which starts from
    // the default inversion and scale, so values set before it would be lost.
    put_paper(recording);
    put_command(recording, "grain_inverted", {paper_choice.inverted});
    put_command(recording, "scale_slider", {paper_choice.scale});
}

// Commands

static void open_paper_library_command()
{
    constexpr int open_papers = 879;
    FileSpec file;
    // Each step runs only if the one before succeeded. open_paper_file refuses a library without
    // papers, so front() has a name to return.
    if (choose_library_file(LibraryKind::paper, mtb_get_indexed_string(general_strings, open_papers), file) &&
        open_paper_file(file) && set_current_paper(paper_names().front()))
        record_paper_texture();
}

void choose_paper_item(int index)
{
    if (index >= 0 && index < int(paper_names().size()) && set_current_paper(paper_names()[size_t(index)]))
        record_paper_texture();
}

// The item after the last paper leads to other libraries.
static void set_paper_command(const CommandArgs& args)
{
    if (!command_arg_has_index(args.control))
        return;
    const std::vector<std::string>& names = paper_names();
    const int item = command_arg_index(args.control);
    if (item >= int(names.size())) {
        open_paper_library_command();
        // names refers to the list inside the library, so it already shows the one just opened.
        // After a cancelled choice this announces the paper still in use.
        announce_int("Current Paper", int(std::ranges::find(names, paper_choice.name) - names.begin()));
    } else {
        choose_paper_item(item);
    }
}

static void apply_paper_scale(Fixed scale)
{
    // Records the stored scale, since set_paper_scale limits it: with a paper chosen, a request
    // for 20 is recorded as 16.
    if (set_paper_scale(scale))
        record_command("scale_slider", {paper_choice.scale});
}

static void change_scale(const CommandArgs& args)
{
    if (command_arg_has_value(args.control))
        apply_paper_scale(command_arg_value(args.control));
}

static void toggle_invert_paper_grain(const CommandArgs&)
{
    set_grain_inverted(!paper_choice.inverted);
    record_command("grain_inverted", {paper_choice.inverted});
}

// Scripts

static Fixed scale_of(const PlaybackState& playback) { return playback.maps_coordinates ? playback.mapping.scale_x : fixed_one; }

static bool library_holds(const FileSpec& file, std::string_view paper)
{
    if (is_same_library(file, paper_choice.library))
        return std::ranges::count(paper_names(), paper) > 0;
    const ResFileScope scope(mtb_current_res_file());
    const ResFile library = mtb_open_res_file(file_path(file), false);
    if (library == no_res_file)
        return false;
    // The named lookup can find a paper in another open file, so the owner is compared too.
    const Resource* found = mtb_get_named_resource(type_code("QVPG"), paper);
    const bool holds = found && found->file == library;
    mtb_close_res_file(library);
    return holds;
}

static bool play_texture(const PlayedToken& token)
{
    const std::string& paper = token.text(1);
    const std::optional<FileSpec> file =
        find_library_of_script(token.text(0), LibraryKind::paper, paper_choice.library,
                               [&](const FileSpec& library) { return library_holds(library, paper); });
    if (!file) {
        if (!ask_missing_library_item(LibraryKind::paper, paper))
            return false;
        record_paper_texture();                 // the one that takes its place
        return true;
    }
    // The library must be open before set_current_paper, which looks the name up in the open one.
    // One that is open already isn't opened again.
    if ((!is_same_library(*file, paper_choice.library) && !open_paper_file(*file)) || !set_current_paper(paper))
        return false;
    record_paper_texture();
    // The paper has just been loaded at its default scale, so a script that maps coordinates
    // applies its factor here. A scale_slider token that follows replaces this scale and doesn't
    // multiply it.
    if (token.playback.maps_coordinates)
        apply_paper_scale(scale_of(token.playback));
    return true;
}

void register_papers()
{
    constexpr int16_t library_label = 225, paper_label = 226, inverted_label = 230, scale_label = 231;
    brush_hooks.get_paper_size = [](int& height, int& width) {
        height = current_paper.height;
        width = current_paper.width;
    };
    brush_hooks.read_paper_row = read_paper_grain_row;

    static constexpr Command commands[] = {
        {"Open Paper Library", [](const CommandArgs&) { open_paper_library_command(); }},
        {"Set Paper", set_paper_command},
        {"Set Paper Scale", change_scale},
        {"Toggle Invert Paper Grain", toggle_invert_paper_grain},
    };
    register_commands(commands);

    static const ScriptCommand script_commands[] = {
        {"texture", no_rule, "\"%s\" \"%s\"",
         {{FieldType::text, {}, value_row(library_label)}, {FieldType::text, {}, value_row(paper_label)}}, play_texture},
        {"scale_slider", no_rule, "%10.5f", {{FieldType::fixed, {}, value_row(scale_label, 0.25, 4, 2)}},
         [](const PlayedToken& token) {
             // A slider value of 2 played with a mapping of 1.5 sets a scale of 3.
             apply_paper_scale(mtb_fixed_mul(token.number(0), scale_of(token.playback)));
             return true;
         }},
        {"grain_inverted", recorded_again, "%s", {{FieldType::word, {}, on_off_row(inverted_label)}},
         [](const PlayedToken& token) {
             set_grain_inverted(token.number(0) != 0);
             return true;
         }},
    };
    register_script_commands(script_commands);
}

}  // namespace canvora
