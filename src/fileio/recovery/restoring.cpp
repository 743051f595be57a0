#include "brush/dabs/captured_dab.h"
#include "brush/settings/brush_state.h"
#include "fileio/clipboard/clipboard.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/documents/save_scripts.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/native/native_writer.h"
#include "fileio/recovery/checkpoint.h"
#include "fileio/recovery/checkpoint_files.h"
#include "fileio/recovery/document_state.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/files/open_file.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/sessions/session_file.h"
#include "selection/state/selection_changes.h"
#include "selection/wand/magic_wand.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/tools/clone_source.h"

#include <algorithm>

namespace canvora {

namespace {

bool is_whole(const std::string& folder, const Checkpoint& checkpoint)
{
    const auto copy_is_whole = [&](uint32_t number) {
        const std::unique_ptr<OpenFile> file = open_file_pb(path_to_spec(copy_path(folder, number)), false);
        return file && check_native_document(*file);
    };
    return std::ranges::all_of(checkpoint.pictures, copy_is_whole, &StoredPicture::copy)
        && (checkpoint.clipboard == 0 || copy_is_whole(checkpoint.clipboard))
        && (checkpoint.captured_dab == 0 || read_checked_file(tip_path(folder, checkpoint.captured_dab)));
}

std::optional<Checkpoint> newest_whole_checkpoint(const std::string& folder)
{
    for (const uint32_t number : stored_checkpoints(folder)) {
        std::optional<Checkpoint> checkpoint = read_checkpoint(folder, number);
        if (checkpoint && is_whole(folder, *checkpoint))
            return checkpoint;
    }
    return {};
}

// The movie goes on with the frame as it was painted, or, if it was stored since, as the file has it. Stored as it was
// painted, the file has the objects that still lie above it merged into the frame.
void give_back_movie(Picture& document, const StoredPicture& stored)
{
    const int64_t time = file_time(stored.movie);
    const FileSpec file = path_to_spec(stored.movie);
    if (time == 0 || frame_stack_of_file(file))
        return;
    std::unique_ptr<FrameStack> opened = open_frame_stack(file, std::clamp<int>(stored.movie_layers, 2, max_layer_count));
    if (!opened || opened->header.height != document.height || opened->header.width != document.width)
        return;
    refresh_selection_controls();       // without a selection, only pictures that were read count as showing its marquee
    FrameStack& movie = attach_frame_stack(std::move(opened));
    movie.current = std::clamp(stored.frame, 0, movie.header.frames);
    const int last = movie.header.frames - 1, in_file = std::min(movie.current, last);
    if (time == stored.movie_time || last < 0 || shows_stored_frame(movie, in_file))
        refresh_layer_slots(movie);
    else
        show_frame(movie, in_file);
}

// A file that was changed or deleted since, or that is open already, is no longer the picture's own.
void give_back_file(Picture& document, const StoredPicture& stored)
{
    const FileSpec spec = path_to_spec(stored.path);
    const auto documents = list_items<Picture>(picture_list);
    const bool taken = std::any_of(documents.begin(), documents.end(), [&](const Picture& other) {
        return &other != &document && other.file.on_disk && same_file(other.file.spec, spec);
    });
    const bool unchanged = stored.file_time != 0 && file_time(stored.path) == stored.file_time;
    document.file.on_disk = false;
    rename_document(document, spec);
    document.file.on_disk = unchanged && !taken;
    document.file.time = stored.file_time;
    document.file.incomplete = stored.incomplete;
    document.file.format = stored.format;
    document.changed = stored.changed || (stored.file_time != 0 && !document.file.on_disk);
}

Picture* open_copy(const std::string& folder, const StoredPicture& stored)
{
    Owned<Picture> picture = open_document_by_type(path_to_spec(copy_path(folder, stored.copy)));
    if (!picture || !open_document_window(picture.release()))
        return nullptr;
    Picture& document = *current_picture;
    record_opened_document();
    document.made_by_script = true;
    give_back_file(document, stored);
    record_next_free_name();
    if (!stored.movie.empty())
        give_back_movie(document, stored);
    return &document;
}

// The only object of its document.
bool give_back_clipboard(const std::string& folder, uint32_t copy)
{
    const Owned<Picture> holder = copy ? open_document_by_type(path_to_spec(copy_path(folder, copy))) : nullptr;
    if (!holder || list_is_empty(holder->objects))
        return copy == 0;
    Cruiser& object = *static_cast<Cruiser*>(holder->objects.next);
    list_unlink(object);
    clipboard_picture.reset(&object);
    ++clipboard_changes;
    adjust_menus();
    return true;
}

// One by one: a brush that is gone must not keep the colors from coming back.
void play_settings(std::span<const uint8_t> rest, const CapturedDab& dab)
{
    const auto give_back_dab = [&] {
        if (!dab.data.empty())
            take_captured_dab(dab);
    };
    give_back_dab();                            // before the dabs are built
    for (Token token; token_at(rest, token) == TokenResult::good;) {
        const size_t size = token_header_size + token.body.size();
        play_now(open_memory_session({rest.begin(), rest.begin() + std::ptrdiff_t(size)}), SessionKind::script);
        if (is_one_of(token, {"variant"}))      // it may have brought its own
            give_back_dab();
        rest = rest.subspan(size);
    }
}

void read_state(Picture& document, const StoredPicture& stored)
{
    switch_to_document(document);
    if (is_movie(document))
        return;
    ByteReader in{stored.state};
    read_document_state(in, document);
    update_document_title(document);            // it tells the zoom
}

}  // namespace

bool restore_checkpoint(PlaybackState& playback)
{
    SessionStream& stream = *playback.stream;
    const SessionEntry* session = stream.file ? get_session_entry(*stream.file, stream.slot) : nullptr;
    if (!session || session->flags & edited_session)
        return true;
    // Of this run's library it is known which runs crashed; in that of a second copy, a folder that is left tells it.
    if (live_recording && live_recording->file == stream.file && !(session->flags & crashed_session))
        return true;
    const std::string folder = checkpoint_folder(*stream.file, stream.slot);
    const std::optional<Checkpoint> checkpoint = newest_whole_checkpoint(folder);
    if (!checkpoint)
        return true;

    std::vector<Picture*> documents;
    for (const StoredPicture& stored : checkpoint->pictures) {
        documents.push_back(open_copy(folder, stored));
        if (!documents.back())
            return false;
    }
    if (!give_back_clipboard(folder, checkpoint->clipboard))
        return false;
    const auto with_index = [&](int32_t index) { return index >= 0 ? documents[size_t(index)] : nullptr; };
    if (Picture* source = with_index(checkpoint->clone_source))
        take_clone_source(*source);
    if (checkpoint->clone_movie_frame)
        resume_movie_clone(*checkpoint->clone_movie_frame);
    Picture* current = with_index(checkpoint->current);
    if (current)
        switch_to_document(*current);
    const auto dab = read_checked_file(tip_path(folder, checkpoint->captured_dab));
    play_settings(checkpoint->settings, dab ? unpack_captured_dab(*dab) : CapturedDab{});
    // The settings change the selection of the current document, so the documents follow; that one is the last.
    for (size_t i = 0; i < documents.size(); ++i) {
        if (documents[i] != current)
            read_state(*documents[i], checkpoint->pictures[i]);
    }
    if (current)
        read_state(*current, checkpoint->pictures[size_t(checkpoint->current)]);
    resume_wand_run(checkpoint->wand_run);
    resume_brush_progress(checkpoint->brush_progress);

    playback.after_checkpoint = true;
    playback.script_version = current_script_version;
    seek_session_stream(stream, checkpoint->position);
    make_checkpoint();
    return true;
}

}  // namespace canvora
