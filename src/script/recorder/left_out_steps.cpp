#include "script/recorder/left_out_steps.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/tokens/command_registry.h"

#include <algorithm>

namespace canvora {

static constexpr int steps_left_out = 666, picture_lacks_steps = 667, picture_is_missing = 668;

static std::string_view name_of_lost_picture(const PlaybackState& playback)
{
    return playback.missing_picture ? std::string_view(*playback.missing_picture) : current_picture->file.spec.name;
}

static void count_left_out(PlaybackState& playback, const ScriptCommand& command)
{
    const std::string_view name = name_of_lost_picture(playback);
    auto found = std::ranges::find(playback.left_out, name, &LeftOutSteps::picture);
    if (found == playback.left_out.end())
        found = playback.left_out.insert(found, LeftOutSteps{.picture = std::string(name)});
    found->count += !(command.rules & continues_step);
    found->picture_missing = playback.missing_picture.has_value();
}

static void forget_left_out(PlaybackState& playback)
{
    std::erase_if(playback.left_out, [&](const LeftOutSteps& steps) { return steps.picture == name_of_lost_picture(playback); });
}

// Whether the next steps work on a new document.
static bool makes_picture(const ScriptCommand& command, const Token& token)
{
    const bool checks_out = token.sub_code & 1 && is_one_of(token, {"check_out_pattern", "check_out_nozzle"});
    return checks_out || is_one_of(token, {"clone", "clone_open", "make_nozzle_from_group"}) ||
           (command.rules & (needs_document | refused_on_movies)) == refused_on_movies;        // New, Open and their like
}

// Most get their name by the step that follows.
static void miss_new_picture(PlaybackState& playback, const Token& token)
{
    constexpr int clone_name = 5;
    const bool clones = is_one_of(token, {"clone"}) && current_picture;
    miss_picture(playback, clones ? fill_format(mtb_get_indexed_string(general_strings, clone_name),
                                                {std::string(name_of_lost_picture(playback))}) : "");
}

bool leave_out_step(PlaybackState& playback, const ScriptCommand& command, const Token& token)
{
    if (!playback.of_run || is_one_of(token, {"change_file"}))
        return false;
    const bool makes = makes_picture(command, token), needs_current = command.rules & needs_document;
    if (makes && !needs_current)
        playback.missing_picture.reset();
    if (needs_current && !current_picture && !playback.missing_picture)
        miss_picture(playback, "");
    const bool missing = playback.missing_picture.has_value();
    const bool lost = needs_current && (missing || std::ranges::count(playback.lacking_steps, current_picture) > 0);
    const bool lacks_clipboard = command.rules & needs_clipboard_picture && playback.clipboard_missing;
    if (is_one_of(token, {"copy", "cut"}))
        playback.clipboard_missing = lost;
    if (lost && is_one_of(token, {"close"})) {
        forget_left_out(playback);              // the user wanted it no longer
        if (!missing)
            std::erase(playback.lacking_steps, current_picture);
        return missing;
    }
    // A saved file has the picture with all its steps, and new names must be known to the steps that follow.
    if (is_one_of(token, {"saved_as"}) || (!missing && is_one_of(token, {"revert"})) || (!lost && !lacks_clipboard))
        return false;
    if (makes)
        miss_new_picture(playback, token);
    else if (!lost)
        playback.lacking_steps.push_back(current_picture);
    count_left_out(playback, command);
    return true;
}

bool leave_out_failed_step(PlaybackState& playback, const Token& token)
{
    const ScriptCommand* command = command_of(token);
    if (!playback.of_run || user_abort || !command)
        return false;
    const bool makes = makes_picture(*command, token);
    if (!makes && (!(command->rules & needs_document) || !current_picture))
        return true;                            // a brush or a paper; the user was told
    if (makes && !playback.missing_picture)
        miss_new_picture(playback, token);
    else if (!playback.missing_picture)
        playback.lacking_steps.push_back(current_picture);
    count_left_out(playback, *command);
    return true;
}

void miss_picture(PlaybackState& playback, std::string_view name) { playback.missing_picture = std::string(name); }

void rename_missing_picture(PlaybackState& playback, std::string_view name)
{
    for (LeftOutSteps& steps : playback.left_out) {
        if (steps.picture == playback.missing_picture)
            steps.picture = name;
    }
    miss_picture(playback, name);
}

void take_up_picture(PlaybackState& playback)
{
    forget_left_out(playback);
    playback.missing_picture.reset();
    std::erase(playback.lacking_steps, current_picture);
}

void tell_left_out_steps(std::span<const LeftOutSteps> left_out)
{
    constexpr size_t most = 8;
    std::string list;
    for (const LeftOutSteps& steps : left_out.first(std::min(most, left_out.size()))) {
        const int form = steps.picture_missing ? picture_is_missing : picture_lacks_steps;
        list += (list.empty() ? "" : ", ") +
                fill_format(mtb_get_indexed_string(general_strings, form), {steps.picture, std::to_string(steps.count)});
    }
    if (left_out.size() > most)
        list += " …";
    if (!list.empty())
        show_message_with(steps_left_out, list);
}

}  // namespace canvora
