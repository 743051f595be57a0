#include "fileio/documents/clone_document.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/open_document.h"
#include "floaters/transforms/flattening.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "platform/windows/events.h"
#include "script/recorder/recording.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"
#include "shell/tools/clone_source.h"

namespace canvora {

constexpr int clone_name = 5, clone_progress = 23;
constexpr size_t longest_name = 255;

static void clone_from(Picture& source)
{
    const RecordingPause pause;             // what records the clone tells this too
    set_clone_source_image(&source);
}

bool clone_document()
{
    Picture& source = *current_picture;
    FileSpec file = source.file.spec;
    file.name = cut_text(fill_format(mtb_get_indexed_string(general_strings, clone_name), {file.name}), longest_name);
    Owned<Picture> copy = new_document_picture(source.height, source.width, file);
    if (!copy) {
        show_message(no_memory_for_picture);
        return false;
    }
    copy->file.raw_rows = source.file.raw_rows;
    copy->resolution = source.resolution;
    copy->resolution_unit = source.resolution_unit;
    copy->paper_color = source.paper_color;
    copy->view.zoom_index = source.view.zoom_index;
    begin_progress(mtb_get_indexed_string(general_strings, clone_progress));
    const bool complete = flatten_picture(source, *copy, false);
    end_progress();
    if (!complete)
        return false;
    clone_from(source);
    if (!open_document_window(copy.release()))
        return false;
    current_picture->changed = true;        // no file holds it
    ensure_wet_layer();
    return true;
}

bool open_as_clone(const FileSpec& file)
{
    Picture* source = current_picture;
    // The step has no room for an answer about paths, so that of the source holds.
    if (open_document_file(file, ConvertPaths(source->file.convert_paths)) == Opening::failed)
        return false;
    clone_from(*source);
    ensure_wet_layer();
    return true;
}

void run_clone(const CommandArgs& args)
{
    if (!current_picture)
        return;
    FileSpec file;
    if (!(args.modifiers & command_key)) {
        if (!clone_document())
            return;
        record_command("clone");
    } else {
        if (!choose_document(file) || !open_as_clone(file))
            return;
        record_opened_as_clone();
    }
}

}  // namespace canvora
