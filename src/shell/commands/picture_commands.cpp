#include "shell/commands/picture_commands.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/commands.h"

namespace canvora {

bool create_floater(int x, int y, int width, int height)
{
    constexpr int no_room_for_floater = 590;
    if (!new_image_floater(*current_picture, x, y, width, height)) {
        show_message(no_room_for_floater);
        return false;
    }
    record_command("create_floater", {x, y, width, height});
    return true;
}

void run_new_floater()
{
    if (!current_picture)
        return;
    Picture& picture = *current_picture;
    Rect area = whole_picture(picture);
    if (const Selection selection = query_selection(&picture)) {
        const bool pixels = !selection.unmasked && !selection.floating;
        area = pixels ? picture.selection.selection_bounds : picture.selection.target_rect;
    }
    create_floater(area.left, area.top, rect_width(area), rect_height(area));
}

static bool play_create_floater(const PlayedToken& token)
{
    const int left = token.number(0), top = token.number(1);
    const Rect rect = played_rect(token.playback, make_rect(top, left, top + token.number(3), left + token.number(2)));
    return create_floater(rect.left, rect.top, std::max(rect_width(rect), 1), std::max(rect_height(rect), 1));
}

void run_undo()
{
    if (perform_undo())
        record_undo_or_redo("undo", *current_picture->history.redo.back());
}

void run_redo()
{
    if (perform_redo())
        record_undo_or_redo("redo", *current_picture->history.undo.back());
}

static constexpr int16_t x_label = 188, y_label = 189, width_label = 325, height_label = 326;

static constexpr ScriptField coordinate(int16_t label)
{
    return {FieldType::word, {-32767, 32767}, value_row(label, -32767, 32767)};
}
static constexpr ScriptField length(int16_t label) { return {FieldType::word, {1, 32767}, value_row(label, 1, 32767)}; }

static constexpr ScriptCommand script_commands[] = {
    {"undo", needs_document | needs_undo, "", {}, [](const PlayedToken&) { run_undo(); return true; }},
    {"redo", needs_document, "", {}, [](const PlayedToken&) { run_redo(); return true; }},
    {"create_floater", needs_document | leaves_object, "x %d y %d width %d height %d",
     {coordinate(x_label), coordinate(y_label), length(width_label), length(height_label)}, play_create_floater},
};

void register_picture_commands()
{
    register_script_commands(script_commands);
    static constexpr Command commands[] = {
        {"Undo", [](const CommandArgs&) { run_undo(); }},
        {"Redo", [](const CommandArgs&) { run_redo(); }},
        {"New Floater", [](const CommandArgs&) { run_new_floater(); }},
    };
    register_commands(commands);
}

}  // namespace canvora
