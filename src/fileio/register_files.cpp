/*
 * Connects the file operations to the rest of the program: commands by name through a table,
 * saving and opening through function pointers in file_hooks. register_file_commands sets up both
 * and then has the scripts, clipboard, movies and checkpoints register their own parts.
 */
#include "fileio/register_files.h"

#include "fileio/clipboard/clipboard.h"
#include "fileio/documents/clone_document.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/get_info.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/documents/save_scripts.h"
#include "fileio/movies/movie_commands.h"
#include "fileio/recovery/checkpoint.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "shell/commands/commands.h"

namespace canvora {

// Given at the start or dropped on the program. Later strokes of the session need it.
static void open_given_file(const std::string& path)
{
    // Any result but opened leaves the recording as it was.
    if (open_document_file(path_to_spec(path)) == Opening::opened)
        record_opened_document();
}

static constexpr Command commands[] = {
    {"Open File", [](const CommandArgs&) { run_open_command(); }},
    {"Save File", [](const CommandArgs&) {
         // save_document takes a reference, so a missing picture has to be caught before the
         // pointer is followed.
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
    register_commands(commands);
    register_file_scripts();
    register_save_scripts();
    register_clipboard_commands();
    register_movie_commands();
    register_checkpoints();
}

}  // namespace canvora
