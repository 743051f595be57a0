#include "fileio/register_files.h"

#include "fileio/documents/clone_document.h"
#include "fileio/documents/document_scripts.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "picture/document/picture.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_hooks.h"

namespace canvora {

// Given at the start or dropped on the program. Later strokes of the session need it.
static void open_given_file(const std::string& path)
{
    if (open_document_file(path_to_spec(path)) == Opening::opened)
        record_opened_document();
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
    {"Clone", run_clone},
};

void register_file_commands()
{
    file_hooks = {save_document, open_given_file};
    register_commands(commands);
    register_file_scripts();
}

}  // namespace canvora
