/*
 * Writes a picture to a native file or to a flattened bitmap, then brings the document's record of
 * its file into line with the disk. Both kinds go through write_with_progress, which shows the
 * progress and tells the error; name, time, format and changed flag are touched after it has
 * succeeded. Save goes straight to the known file if that is native, was read completely and has
 * kept its time, and asks for a name otherwise. For a movie, Save stores the current frame
 * instead, and Save As writes a copy of the frame shown.
 */
#include "fileio/documents/save_document.h"

#include "fileio/documents/open_document.h"
#include "fileio/documents/save_scripts.h"
#include "fileio/formats/bmp_writer.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/native/native_writer.h"
#include "fileio/recovery/checkpoint_files.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/file_panel.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/recorder/resuming.h"
#include "shell/documents/zoom.h"
#include "shell/preferences/saved_folders.h"

#include <cstdlib>

namespace canvora {

namespace {

constexpr uint32_t native_type = type_code("RIFF"), bitmap_type = type_code("BMP ");
constexpr int saving_title = 2, save_prompt = 3;

SaveFailure failure_of_file(FileResult result)
{
    switch (result) {
    case file_good: return SaveFailure::none;
    case file_disk_full: return SaveFailure::disk_full;
    case file_refused: case file_not_found: return SaveFailure::not_writable;
    default: return SaveFailure::disk_error;
    }
}

SaveFailure write_file(Picture& document, const FileSpec& spec, uint32_t type)
{
    std::unique_ptr<OpenFile> file;
    SaveFailure failure = failure_of_file(create_typed_file(spec, file));
    if (failure == SaveFailure::none)
        failure = type == bitmap_type ? write_bmp_file(document, *file) : write_native_document(document, *file);
    // A native file is checked while it is still open, so one that fails the check never reaches
    // close_file_pb.
    if (failure == SaveFailure::none && type == native_type && !check_native_document(*file))
        failure = SaveFailure::bad_result;
    // The result of closing counts too: a disk that fills up at that moment makes the whole save
    // fail. After an earlier failure the file is not closed here but dropped with its unique_ptr.
    return failure == SaveFailure::none ? failure_of_file(close_file_pb(std::move(file))) : failure;
}

bool write_with_progress(Picture& document, const FileSpec& spec, uint32_t type)
{
    const bool incomplete = document.file.incomplete;
    mtb_set_cursor(get_cursor(busy_cursor));
    begin_progress(mtb_get_indexed_string(general_strings, saving_title));
    const SaveFailure failure = write_file(document, spec, type);
    document.file.incomplete = incomplete;      // a tile that saving couldn't load spoiled nothing
    end_progress();
    mtb_init_cursor();
    // Cleared after each save, so that an abort meant for this one doesn't stop whatever runs
    // next.
    user_abort = false;
    if (failure == SaveFailure::unreadable_pixels)
        disk_error_pending = false;         // the next message says it
    // The value of the failure is also the number of its message. Cancelling needs no message.
    if (failure != SaveFailure::none && failure != SaveFailure::cancelled)
        show_message_with(int(failure), spec.name);
    return failure == SaveFailure::none;
}

}  // namespace

void rename_document(Picture& document, const FileSpec& spec)
{
    DocumentFile& file = document.file;
    // Must come before the new spec is stored, since it compares with the old one. A document
    // saved as A and renamed to B loses on_disk, while renaming it to A again keeps it.
    file.on_disk = file.on_disk && same_file(file.spec, spec);
    file.spec = spec;
    document.name = cut_text(spec.name, max_object_name);
    update_document_title(document);
}

bool was_changed_by_others(const DocumentFile& file)
{
    constexpr int64_t coarsest = 2'000'000'000;     // some disks keep times to 2 seconds
    const int64_t time = file.on_disk ? file_time(file_path(file.spec)) : 0;
    // The times are in nanoseconds. A difference of exactly 2 seconds still passes as rounding,
    // one of 2.5 seconds counts as a change. A time of 0, as for a document without a file, gives
    // false.
    return time != 0 && std::abs(time - file.time) > coarsest;
}

void take_file_from_others(const Picture& document, const FileSpec& spec)
{
    for (Picture& other : list_items<Picture>(picture_list)) {
        // The other document's contents are no longer on the disk, so it is marked as changed as
        // well. Movies keep their record.
        if (&other != &document && other.file.on_disk && !is_movie(other) && same_file(other.file.spec, spec)) {
            other.file.on_disk = false;
            other.changed = true;
        }
    }
}

bool save_document_to(Picture& document, const FileSpec& spec)
{
    if (!write_with_progress(document, spec, native_type))
        return false;
    take_file_from_others(document, spec);
    // Returning before the rename leaves the movie attached to its own file.
    if (is_movie(document))     // a copy of the frame that it shows
        return true;
    rename_document(document, spec);
    DocumentFile& file = document.file;
    // Set after rename_document, which clears it when the spec is new.
    file.on_disk = true;
    // Read after the file is written: was_changed_by_others compares with this time at the next
    // save.
    file.time = file_time(file_path(spec));
    file.incomplete = false;
    file.format = native_format;
    document.changed = false;
    // Recording a save stores the state of current_picture, which would be the wrong one for any
    // other document.
    if (&document == current_picture)
        record_saved_document(spec);
    return true;
}

// A bitmap is only a copy: the document keeps its file and name, and stays changed.
static bool save_bitmap_copy(Picture& document, const FileSpec& spec)
{
    if (!write_with_progress(document, spec, bitmap_type))
        return false;
    take_file_from_others(document, spec);
    record_bitmap_copy(spec);
    checkpoint_wanted = true;       // the picture may have come from this file, which a replay would read as it is now
    return true;
}

static bool ask_name_and_save(Picture& document, const std::vector<uint32_t>& types)
{
    const FileSpec& old = document.file.spec;
    if (document.file.on_disk)
        mtb_pb_set_default_dir(old.volume, old.folder);
    else
        go_to_documents_folder();
    const FileReply reply = put_file_dialog_with_types(mtb_get_indexed_string(general_strings, save_prompt), old.name, types);
    if (!reply.good)
        return false;
    // The folder is remembered once the user has confirmed the dialog, even if the save then
    // fails.
    set_saved_folder(SavedFolder::documents, reply.file);
    return reply.type == bitmap_type ? save_bitmap_copy(document, reply.file) : save_document_to(document, reply.file);
}

bool save_document_as(Picture& document) { return ask_name_and_save(document, {native_type, bitmap_type}); }

bool save_document(Picture& document)
{
    if (is_movie(document))
        return save_current_frame(*frame_stack_of(&document));
    const DocumentFile& file = document.file;
    // Writing over a file that was read only in part would lose the rest of it, so an incomplete
    // one doesn't count as a file to save to.
    const bool has_file = file.on_disk && !file.incomplete && file.format == native_format;
    const bool was_taken = has_file && was_changed_by_others(file);
    if (was_taken)
        show_message_with(changed_by_others, file.spec.name);
    return has_file && !was_taken ? save_document_to(document, file.spec) : ask_name_and_save(document, {native_type});
}

}  // namespace canvora
