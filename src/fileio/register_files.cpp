#include "fileio/register_files.h"

#include "fileio/clipboard/clipboard.h"
#include "fileio/documents/clone_document.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/get_info.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/movies/movie_commands.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/reduced_view.h"
#include "script/sessions/session_file.h"
#include "shell/commands/commands.h"

namespace canvora {

// Given at the start or dropped on the program. Later strokes of the session need it.
static void open_given_file(const std::string& path)
{
    if (open_document_file(path_to_spec(path)) == Opening::opened)
        record_opened_document();
}

static bool draw_session_thumbnail(std::span<uint32_t> pixels)
{
    const std::unique_ptr<Pic> pic = current_picture ? new_pic(session_thumbnail_side, session_thumbnail_side) : nullptr;
    if (!pic)
        return false;
    std::ranges::fill(pic->pixels, 0xFFFFFFFF);
    const int longer_side = std::max(current_picture->height, current_picture->width);
    render_reduced_view(*current_picture, pic->bounds, *pic, session_thumbnail_side * fixed_one / longer_side);
    std::ranges::copy(pic->pixels, pixels.begin());
    return true;
}

static constexpr Command commands[] = {
    {"Open File", [](const CommandArgs&) { run_open_command(); }},
    {"Save File", [](const CommandArgs&) {
         if (current_picture)
             save_document(*current_picture);
     }},
    {"Save As File", [](const CommandArgs&) {
         if (current_picture)
             save_document_as(*current_picture);
     }},
    {"Revert", [](const CommandArgs&) { run_revert(); }},
    {"Get Info", [](const CommandArgs&) { run_get_info(); }},
    {"Clone", run_clone},
};

void register_file_commands()
{
    file_hooks.save = save_document;
    file_hooks.open = open_given_file;
    file_hooks.draw_thumbnail = draw_session_thumbnail;
    register_commands(commands);
    register_file_scripts();
    register_clipboard_commands();
    register_movie_commands();
}

}  // namespace canvora
