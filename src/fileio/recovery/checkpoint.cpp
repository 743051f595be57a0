#include "fileio/recovery/checkpoint.h"

#include "brush/dabs/captured_dab.h"
#include "brush/settings/brush_state.h"
#include "fileio/clipboard/clipboard.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/native/native_writer.h"
#include "fileio/recovery/checkpoint_files.h"
#include "fileio/recovery/document_state.h"
#include "fileio/recovery/flushing.h"
#include "foundation/files/volumes.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_pool.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "selection/wand/magic_wand.h"
#include "shell/documents/documents.h"
#include "shell/events/event_loop.h"
#include "shell/events/idle_steps.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>
#include <set>

namespace canvora {

namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

// What changes in a document behind the current one: a movie that is cloned from moves on, and objects that are dragged
// out of the current document come to lie on top.
struct Background {
    int frame = 0;
    uint64_t top_object = 0;            // its identity; 0: there is none
    bool operator==(const Background&) const = default;
};

struct DocumentCopy {
    uint32_t number = 0;
    Background background;              // as it was then
};

// A document or a clipboard with a layer of more than 2 GB, which no file can hold.
struct TooLarge {
    uint64_t identity = 0;              // 0: there is none
    int64_t pixels = 0;                 // of all layers of the document
};

struct Checkpoints {
    std::string folder;                 // empty: none are made
    uint32_t last_number = 0;           // of a file
    const Picture* front = nullptr;     // the current document: its copy is never up to date
    std::map<const Picture*, DocumentCopy> copies;      // of those documents that didn't come to the front since
    uint32_t clipboard = 0;             // its copy; 0: it was empty
    uint32_t clipboard_changes = 0;     // as they were then
    uint32_t captured_dab = 0;          // its copy; 0: nothing was captured
    uint32_t captured_dab_changes = 0;
    std::string interrupted;            // a copy that gave way to the user
    std::vector<std::string> files;     // of the newest checkpoint
    TooLarge too_large;

    // What tells that the newest checkpoint is out of date.
    int64_t position = -1;              // of the session
    uint32_t user_events = 0;
    int documents = 0;

    Clock::time_point next_try;         // after a failure
    Clock::time_point next;             // so that it takes little of the time
    Clock::time_point next_large;       // so that the disk isn't worn out
    Clock::time_point next_urgent;      // the same after a copy gave way of steps that can't be played again
};
Checkpoints state;
int64_t bytes_written = 0;              // by the last attempt, for whichever session

// Looking costs more than coding a row.
bool input_waits(int)
{
    static Clock::time_point last;
    const Clock::time_point now = Clock::now();
    if (now - last < 1ms)
        return false;
    last = now;
    return !mtb_get_event_queue().empty();
}

// The swap file must be able to grow, and the user to save. Files and copies are smaller than the tiles.
bool disk_has_room()
{
    const int64_t tiles = count_virtual_tiles() * swap_slot_size;
    return volume_free_bytes(path_to_spec(state.folder).volume) > (swap_file_is_open() ? 2 : 3) * tiles;
}

SaveFailure write_copy(const Picture& document, const std::string& path, StopWriting stop)
{
    const FileSpec spec = path_to_spec(path);
    const std::unique_ptr<OpenFile> file = mtb_pb_create(spec, true) == file_good ? open_file_pb(spec, true) : nullptr;
    const SaveFailure failure = file ? write_native_document(document, *file, stop) : SaveFailure::disk_error;
    const bool closed = file && mtb_pb_close(std::exchange(file->ref, 0)) == file_good;
    return failure == SaveFailure::none && !closed ? SaveFailure::disk_error : failure;
}

// Deletes a file from its end, as a large one takes longer than an artist may wait. False when it was stopped.
bool delete_in_parts(const std::string& path, StopWriting stop)
{
    constexpr uintmax_t part = 64 << 20;
    std::error_code error;
    for (uintmax_t size = std::filesystem::file_size(path, error); !error && size > part;) {
        if (stop(0))
            return false;
        size -= part;
        std::filesystem::resize_file(path, size, error);
    }
    std::filesystem::remove(path, error);
    return true;
}

// Sets `number` when it succeeds.
SaveFailure copy_document(Picture& document, uint32_t& number, StopWriting stop)
{
    if (!delete_in_parts(state.interrupted, stop))
        return SaveFailure::cancelled;
    state.interrupted.clear();

    const std::string path = copy_path(state.folder, ++state.last_number);
    const bool incomplete = document.file.incomplete, was_pending = disk_error_pending;
    const SaveFailure failure = write_copy(document, path, stop);
    std::error_code error;
    if (const uintmax_t size = std::filesystem::file_size(path, error); !error)
        bytes_written += int64_t(size);
    if (failure == SaveFailure::none) {
        number = state.last_number;
    } else if (failure == SaveFailure::cancelled) {
        state.interrupted = path;
    } else {
        std::filesystem::remove(path, error);
        // What can't be read now is told when the user needs it.
        document.file.incomplete = incomplete;
        disk_error_pending = was_pending;
        user_abort = false;
    }
    return failure;
}

// The object lies in a document of one pixel while it is written.
SaveFailure copy_clipboard(StopWriting stop)
{
    const Owned<Picture> holder = new_picture(1, 1);
    if (!holder)
        return SaveFailure::unreadable_pixels;
    append_object(*holder, std::move(clipboard_picture));
    struct GiveBack {                   // also after a failed allocation
        Cruiser& object;
        ~GiveBack()
        {
            list_unlink(object);
            clipboard_picture.reset(&object);
        }
    } const give_back{*static_cast<Cruiser*>(holder->objects.next)};
    return copy_document(*holder, state.clipboard, stop);
}

// Of all layers.
int64_t count_pixels(Picture& document)
{
    int64_t pixels = int64_t(document.height) * document.width;
    for_each_cruiser_and_group_in(document, [&](const Cruiser& object) {
        pixels += int64_t(rect_height(object.bounds)) * rect_width(object.bounds);
    });
    return pixels;
}

// Each attempt would copy other pictures before it fails. After the first there is none until the layer is smaller.
bool too_large_layer_is_open()
{
    const auto [identity, pixels] = state.too_large;
    if (identity == 0)
        return false;
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (document.identity.number == identity)
            return count_pixels(document) >= pixels;
    }
    return clipboard_picture && clipboard_picture->identity.number == identity;
}

Background background_of(const Picture& document)
{
    const FrameStack* movie = frame_stack_of(&document);
    const ListLink* top = document.objects.prev;
    return {movie ? movie->current : 0, top == &document.objects ? 0 : static_cast<const Cruiser*>(top)->identity.number};
}

// Small enough that it needn't give way to the user.
SaveFailure copy_captured_dab()
{
    state.captured_dab = captured_dab.data.empty() ? 0 : ++state.last_number;
    if (state.captured_dab == 0)
        return SaveFailure::none;
    const std::string path = tip_path(state.folder, state.captured_dab);
    bytes_written += int64_t(captured_dab.data.size());
    if (write_checked_file(path, pack_captured_dab(captured_dab)))
        return SaveFailure::none;
    std::error_code error;
    std::filesystem::remove(path, error);
    return SaveFailure::disk_error;
}

SaveFailure copy_what_changed(StopWriting stop)
{
    SaveFailure failure = SaveFailure::none;
    state.copies.erase(current_picture);
    for (Picture& document : list_items<Picture>(picture_list)) {
        DocumentCopy copy = {.background = background_of(document)};
        const auto last = state.copies.find(&document);
        if (failure != SaveFailure::none || (last != state.copies.end() && last->second.background == copy.background))
            continue;
        failure = copy_document(document, copy.number, stop);
        if (failure == SaveFailure::none)
            state.copies[&document] = copy;
        else if (failure == SaveFailure::too_large)
            state.too_large = {document.identity.number, count_pixels(document)};
    }
    if (failure == SaveFailure::none && state.clipboard_changes != clipboard_changes) {
        state.clipboard = 0;
        failure = clipboard_picture ? copy_clipboard(stop) : SaveFailure::none;
        if (failure == SaveFailure::none)
            state.clipboard_changes = clipboard_changes;
        else if (failure == SaveFailure::too_large)
            state.too_large = {clipboard_picture->identity.number};
    }
    if (failure == SaveFailure::none && state.captured_dab_changes != captured_dab_changes) {
        failure = copy_captured_dab();
        if (failure == SaveFailure::none)
            state.captured_dab_changes = captured_dab_changes;
    }
    return failure;
}

StoredPicture describe(Picture& document)
{
    StoredPicture stored;
    stored.copy = state.copies[&document].number;
    const DocumentFile& file = document.file;
    stored.path = file_path(file.spec);
    if (stored.path.empty())
        stored.path = file.spec.name;
    const FrameStack* movie = frame_stack_of(&document);
    stored.file_time = file.on_disk && !movie ? file.time : 0;
    stored.changed = document.changed;
    stored.incomplete = file.incomplete;
    stored.format = file.format;
    if (movie) {
        stored.movie = file_path(movie->spec);
        stored.movie_time = file_time(stored.movie);
        stored.frame = movie->current;
        stored.movie_layers = uint8_t(movie->layer_count);
    }
    ByteWriter out;
    write_document_state(out, document);
    stored.state = std::move(out.bytes);
    return stored;
}

Checkpoint describe_all(int64_t position)
{
    Checkpoint checkpoint;
    checkpoint.position = position;
    for (Picture& document : list_items<Picture>(picture_list)) {
        const int32_t index = int32_t(checkpoint.pictures.size());
        checkpoint.current = &document == current_picture ? index : checkpoint.current;
        checkpoint.clone_source = &document == clone_source_picture ? index : checkpoint.clone_source;
        checkpoint.pictures.push_back(describe(document));
    }
    checkpoint.clone_movie_frame = clone_movie_frame();
    const auto settings = create_memory_recording();
    settings->of_run = true;
    checkpoint.brush_progress = store_brush_progress();
    {
        // It begins a nozzle's sequence anew, and tells all recordings. Here everything goes on.
        const RecordingPause pause;
        put_initial_state(*settings);
    }
    resume_brush_progress(checkpoint.brush_progress);
    checkpoint.settings = settings->tokens;
    checkpoint.clipboard = state.clipboard;
    checkpoint.wand_run = store_wand_run();
    checkpoint.captured_dab = state.captured_dab;
    return checkpoint;
}

std::vector<std::string> files_of(const Checkpoint& checkpoint, uint32_t number)
{
    std::vector<std::string> files = {list_path(state.folder, number)};
    for (const StoredPicture& picture : checkpoint.pictures)
        files.push_back(copy_path(state.folder, picture.copy));
    if (checkpoint.clipboard)
        files.push_back(copy_path(state.folder, checkpoint.clipboard));
    if (checkpoint.captured_dab)
        files.push_back(tip_path(state.folder, checkpoint.captured_dab));
    return files;
}

// Deletes all but the newest checkpoint and the copies that the next one will use. What is left when it is stopped goes
// with the next checkpoint.
void delete_other_files(StopWriting stop)
{
    std::set<std::string> kept(state.files.begin(), state.files.end()), others;
    for (const Picture& document : list_items<Picture>(picture_list)) {
        if (const auto copy = state.copies.find(&document); copy != state.copies.end())
            kept.insert(copy_path(state.folder, copy->second.number));
    }
    kept.insert(copy_path(state.folder, state.clipboard));
    kept.insert(tip_path(state.folder, state.captured_dab));
    for (const std::string& name : names_in(state.folder)) {
        if (const std::string path = state.folder + name; !kept.contains(path) && !is_kept_for_power_cuts(path))
            others.insert(path);        // in the order of their names: a list goes before the copies that it names
    }
    for (const std::string& path : others)
        if (!delete_in_parts(path, stop))
            return;
}

// The copies come first, then the session, then the list that names both: a crash at any point leaves one that is whole.
bool store_checkpoint(StopWriting stop)
{
    const Clock::time_point start = Clock::now();
    const uint32_t user_events = user_events_seen;
    state.next_try = start + 1min;
    if (!disk_has_room()) {
        delete_other_files(stop);
        if (!disk_has_room())
            return false;
    }
    if (const SaveFailure failure = copy_what_changed(stop); failure != SaveFailure::none) {
        if (failure == SaveFailure::cancelled)
            state.next_try = {};
        return false;
    }
    SessionFile& library = *live_recording->file;
    (void)store_session(library, live_recording->slot);     // when a full disk has ended it, nothing follows the checkpoint
    SessionEntry& session = *get_session_entry(library, live_recording->slot);
    const Checkpoint checkpoint = describe_all(session.length);
    const uint32_t number = ++state.last_number;
    if (!write_checkpoint(state.folder, number, checkpoint))
        return false;
    session.flags &= uint16_t(~edited_session);
    state.files = files_of(checkpoint, number);
    flush_when_due(state.files);
    delete_other_files(stop);

    state.position = checkpoint.position;
    state.user_events = user_events;
    state.documents = int(checkpoint.pictures.size());
    checkpoint_wanted = false;
    first_step_of_replay = Identity().number;
    state.next_try = {};
    state.next = Clock::now() + 49 * (Clock::now() - start);
    return true;
}

std::string make_folder_of_run()
{
    const std::string folder = checkpoint_folder(*live_recording->file, live_recording->slot);
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all, error);
    return folder;
}

// The old session and its checkpoints stay until the new one has its start.
bool store_in_new_session(StopWriting stop)
{
    std::unique_ptr<Recording> stopped = begin_session_anew();
    if (!stopped)
        return false;
    Checkpoints before = std::exchange(state, {});
    state.folder = make_folder_of_run();
    state.front = before.front;
    const bool stored = store_checkpoint(stop);
    std::error_code error;
    std::filesystem::remove_all(stored ? before.folder : state.folder, error);
    if (stored) {
        save_recorded_session(std::move(stopped));
    } else {
        state = std::move(before);
        std::swap(live_recording, stopped);
        discard_recorded_session(std::move(stopped));
    }
    return stored;
}

bool has_new_steps()
{
    return state.position != get_session_entry(*live_recording->file, live_recording->slot)->length;
}

// Steps on a movie aren't played again, so each is copied as soon as the pen is up.
bool movie_is_ahead() { return current_picture && is_movie(*current_picture) && has_new_steps(); }

// After a crash, the next steps couldn't be played.
bool is_urgent() { return checkpoint_wanted || movie_is_ahead(); }

constexpr int64_t not_counted = 32 << 20;       // bytes of a copy

// Whether a copy needs none of a large picture.
bool would_be_small()
{
    int64_t pixels = 0;
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (&document == current_picture || !state.copies.contains(&document))
            pixels += count_pixels(document);
    }
    if (clipboard_picture && state.clipboard_changes != clipboard_changes)
        pixels += int64_t(rect_height(clipboard_picture->bounds)) * rect_width(clipboard_picture->bounds);
    return 4 * pixels <= not_counted;
}

// Hours at a picture of gigabytes, with a rest after each stroke, would write terabytes, the more so as copies that gave way
// to the user begin anew. What is lacking after a crash is played.
bool store(StopWriting stop)
{
    constexpr int64_t bytes_a_millisecond = 10'000;
    const bool urgent = is_urgent();
    bytes_written = 0;
    const bool stored = (live_recording->failed && store_in_new_session(stop)) || store_checkpoint(stop);
    const int64_t counted = stored ? std::max<int64_t>(bytes_written - not_counted, 0) : bytes_written;
    const Clock::time_point rested = Clock::now() + counted / bytes_a_millisecond * 1ms;
    state.next_large = std::max(state.next_large, rested);
    state.next_urgent = urgent && !stored ? rested : Clock::time_point();
    return stored;
}

// Without a folder or a session on the disk there is nothing to come back to.
bool is_possible() { return !state.folder.empty() && live_recording && live_recording->file; }

bool is_out_of_date()
{
    return is_possible() && !quit_in_progress && Clock::now() >= state.next_try && !too_large_layer_is_open() &&
           (checkpoint_wanted || state.documents != list_count(picture_list) || state.user_events != user_events_seen ||
            has_new_steps());
}

constexpr uint32_t a_second = 60;       // in ticks, as long_quiet

// Whether to copy now, when the user has done nothing for so many ticks.
bool is_due(uint32_t quiet_ticks)
{
    if (!is_out_of_date())
        return false;
    const Clock::time_point now = Clock::now();
    // However large they are, such copies wait for the disk only once one of them gave way.
    if (quiet_ticks >= long_quiet && is_urgent())
        return now >= state.next_urgent;
    if (now < (would_be_small() ? state.next_urgent : state.next_large))
        return false;
    return quiet_ticks >= long_quiet || checkpoint_wanted || state.documents != list_count(picture_list) ||
           (now >= state.next && (quiet_ticks >= a_second || movie_is_ahead()));
}

template <uint32_t quiet_ticks> bool store_if_due()
{
    if (is_due(quiet_ticks))
        store(input_waits);
    return false;                       // there is no more to do
}

}  // namespace

bool make_checkpoint() { return is_possible() && store([](int) { return false; }); }

void register_checkpoints()
{
    register_idle_step({0, store_if_due<0>});
    register_idle_step({a_second, store_if_due<a_second>});
    register_idle_step({long_quiet, store_if_due<long_quiet>, is_out_of_date});
    add_document_listener([](Picture* document_or_null) {
        state.copies.erase(state.front);
        state.front = document_or_null;
    });
    file_hooks.restore_checkpoint = restore_checkpoint;
}

void begin_checkpoints()
{
    if (!live_recording || !live_recording->file)
        return;
    SessionFile& library = *live_recording->file;
    for (const std::string& name : names_in(checkpoints_of_library(library))) {
        const int slot = std::atoi(name.c_str());
        SessionEntry* session = get_session_entry(library, slot);
        if (session && slot != live_recording->slot && session->flags & automatic_session) {
            session->flags |= crashed_session;
            library.changed = true;
        } else {
            std::error_code error;
            std::filesystem::remove_all(checkpoints_of_library(library) + name, error);
        }
    }
    state.folder = make_folder_of_run();
}

void give_sessions_to_checkpoints()
{
    if (!script_library.sessions || !used_session_entries(*script_library.sessions).empty())
        return;
    SessionFile& library = *script_library.sessions;
    std::set<int> old_slots;
    for (const std::string& name : names_in(checkpoints_of_library(library)))
        old_slots.insert(std::atoi(name.c_str()));
    for (const int old_slot : old_slots) {
        // A new library gives its slots in their order, so the folder moves to a free number, if at all.
        const int slot = open_session_entry_for_writing(library, automatic_script_name());
        if (slot < 0)
            return;
        end_session(library, slot);             // also when the disk is full: a folder without a session is deleted
        get_session_entry(library, slot)->flags |= automatic_session;
        std::error_code error;
        if (slot != old_slot)
            std::filesystem::rename(checkpoint_folder(library, old_slot), checkpoint_folder(library, slot), error);
    }
}

void end_checkpoints()
{
    std::error_code error;
    if (!state.folder.empty())
        std::filesystem::remove_all(std::exchange(state.folder, {}), error);
}

}  // namespace canvora
