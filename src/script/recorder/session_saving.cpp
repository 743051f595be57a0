/*
 * Begins recordings, names them and stores them in a library. begin_recording makes the stream and
 * writes its head; start_session_recording and begin_session_of_run add the state that playback
 * needs. At the end save_recorded_session puts the end time and settles the name, then
 * store_recorded_session stores the recording as an entry of a session file or as chunks in a
 * resource file. Recordings are passed on as unique pointers, so whoever saves or discards one
 * also ends its life. live_recording and script_library are shared state that start_live_session,
 * begin_session_anew and shut_down_scripts change.
 */
#include "script/recorder/recording.h"

#include "foundation/basics/random.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/files/volumes.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "platform/base/time.h"
#include "script/recorder/playback.h"
#include "script/recorder/resuming.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_blocks.h"
#include "script/sessions/session_file.h"

#include <cstring>

// How recordings begin and end: what stands at their start, their names, and the session
// of each run.

namespace canvora {

std::string artist_name;
int session_keep_days = 1;
// live_recording is the session of this run. Saving moves a recording out of its pointer and
// leaves null there.
std::unique_ptr<Recording> live_recording, script_recording;

static constexpr int script_in_use = 583;
static constexpr int16_t script_name_dialog = 58, replace_script_alert = 83, look_name_dialog = 94, replace_look_alert = 95;

static uint32_t seconds_now() { return mtb_date_to_seconds(mtb_get_time()); }

std::string format_session_date(uint32_t seconds)
{
    return mtb_date_string(seconds, DateForm::short_form) + ' ' + mtb_time_string(seconds, false);
}

std::string automatic_script_name() { return unused_script_name(format_session_date(seconds_now())); }

static void put_time(Recording& recording, TokenName name)
{
    // The order must stay that of the seven fields of a %t.
    const DateTime now = mtb_get_time();
    put_command(recording, name, {now.year, now.month, now.day, now.hour, now.minute, now.second, now.weekday});
}

void put_initial_state(Recording& recording)
{
    // Seed, brush and colors are put down before the first step, so that playback can start from
    // the same state.
    put_command(recording, "start_random", {random_seed()});
    brush_hooks.put_state(recording);
    color_hooks.put_colors(recording);
}

static std::unique_ptr<Recording> begin_recording()
{
    auto recording = create_recording_stream(SessionKind::script);
    if (!recording)
        return nullptr;
    recording->active = true;
    put_command(*recording, "is_canvora_3");
    record_command("script_version_number", {current_script_version});
    // show_session_info looks at six tokens at most, so the artist and the start time must stay
    // this near the start.
    put_command(*recording, "artist_name", {artist_name});
    put_time(*recording, "start_time");
    return recording;
}

// Gives the caller a recording to keep and save later, or null when no stream could be made. The
// rectangles go in before the first step, so that play_reference can set up its mapping before it
// is needed.
std::unique_ptr<Recording> start_session_recording(bool with_initial_state)
{
    auto recording = begin_recording();
    if (!recording)
        return nullptr;
    const Selection selection = query_selection(current_picture);
    // A masked or floating selection gives no rectangle, since play_reference wouldn't map onto
    // one either.
    if (selection && selection.unmasked && !selection.floating) {
        const Rect& bounds = current_picture->selection.target_rect;
        put_command(*recording, "playback_reference_rectangle", {bounds.top, bounds.left, bounds.bottom, bounds.right});
    }
    if (const Cruiser* object = current_picture ? current_picture->current_cruiser : nullptr) {
        const Rect& bounds = object->bounds;
        put_command(*recording, "playback_reference_object", {bounds.top, bounds.left, bounds.bottom, bounds.right});
    }
    if (with_initial_state)
        put_initial_state(*recording);
    return recording;
}

// Names

struct NameQuestion {
    int16_t dialog, replace_alert;
    const ScriptLibrary* scripts;               // null: the name is for a brush look
};

// A script in use can't be replaced, so the user is told that and isn't asked about replacing it.
// The call with two arguments goes to another function of the same name and is no recursion.
static bool name_is_accepted(const NameQuestion& question, std::string_view name)
{
    // The limit for script names holds for a library kept in a session file; other libraries and
    // brush looks go by any_name_bytes.
    if (!name_is_accepted(name, question.scripts && question.scripts->sessions ? longest_script_name : any_name_bytes))
        return false;
    const int existing = question.scripts ? find_script(name, *question.scripts)
                                          : find_session_chunks(brush_look_library, brush_look_chunks, name);
    if (existing >= 0 && question.scripts && script_is_in_use(existing, *question.scripts)) {
        show_message(script_in_use);
        return false;
    }
    // Item 1 of the alert agrees to replace. Nothing is deleted here; that waits until the new one
    // has been stored.
    return existing < 0 || show_stop_alert(question.replace_alert) == 1;
}

// name gets whatever was typed last, even after a cancel, so callers must go by the result.
static bool ask_name(const NameQuestion& question, std::string& name)
{
    enum { ok = 1, cancel, field };
    Dialog* dialog = open_dialog(question.dialog);
    if (!dialog) {
        show_message(not_enough_memory);
        return false;
    }
    mtb_set_dialog_item_text(dialog, field, untitled_name());
    select_dialog_text(dialog, field);
    mtb_show_window(dialog);
    int item = 0;
    // name_is_accepted can put up alerts, so it is placed where it runs just after OK. A refused
    // name keeps the dialog open; 0 and cancel leave it.
    do {
        mtb_modal_dialog(nullptr, item);
        name = mtb_get_dialog_item_text(dialog, field);
        enable_dialog_item(dialog, ok, !name.empty());
    } while (item != 0 && item != cancel && (item != ok || !name_is_accepted(question, name)));
    mtb_dispose_dialog(dialog);
    return item == ok;
}

bool ask_session_name(std::string& name, const ScriptLibrary& library)
{
    return ask_name({script_name_dialog, replace_script_alert, &library}, name);
}

// Ends

static void make_session_thumbnail(const Recording& recording, int number, std::string_view name)
{
    std::vector<uint32_t> pixels(session_thumbnail_pixels);
    // The span has a fixed size, so the vector must have exactly that many elements.
    const std::span<uint32_t, session_thumbnail_pixels> thumbnail(pixels);
    if (!draw_session_thumbnail(thumbnail))
        return;
    // A session file has its own place for thumbnails. Otherwise the picture becomes a resource
    // with the script's number and name.
    if (recording.file) {
        store_session_thumbnail(*recording.file, number, thumbnail);
        return;
    }
    // The data begins with four zero bytes, then comes the side twice as a 16-bit number, and from
    // offset 8 the pixels with four bytes each.
    std::vector<uint8_t> data(8 + 4 * pixels.size());
    set_field<int16_t>(data, 4, session_thumbnail_side);
    set_field<int16_t>(data, 6, session_thumbnail_side);
    std::memcpy(data.data() + 8, pixels.data(), 4 * pixels.size());
    ResFileScope scope(recording.library.resources);
    mtb_add_resource(std::move(data), script_thumbnail_type, int16_t(number), name);
    mtb_update_res_file(recording.library.resources);
}

// The new one is there before the old one goes, which stays beside one that a full disk has cut.
static int name_entry(Recording& recording, std::string_view name)
{
    SessionFile& file = *recording.file;
    // A recording that failed earlier isn't ended here and gets no message at this point; the
    // message below is for an end that fails now.
    const bool whole = !recording.failed && end_session(file, recording.slot);
    if (!recording.failed && !whole)
        show_message(message_of_failure(recording));
    if (!recording.automatic) {
        const auto find = [&](std::string_view taken) { return find_session_entry(file, taken); };
        if (const int old = find(name); whole && old != recording.slot)
            delete_session_entry(file, old);
        // A recording that was cut gets an unused name, so that the whole one it was meant to
        // replace keeps its own.
        set_session_entry_name(file, recording.slot, whole ? std::string(name) : unused_session_name(name, find));
    }
    make_session_thumbnail(recording, recording.slot, name);
    // Comes after the deleting, the naming and the thumbnail, so that the header goes out with
    // their changes.
    flush_session_header(file);
    flush_volume(file.spec.volume);
    return recording.slot;
}

static int store_chunks(Recording& recording, std::string_view name)
{
    const bool look = recording.kind == SessionKind::brush_look;
    const ResFile library = look ? brush_look_library : recording.library.resources;
    const ChunkTypes types = look ? brush_look_chunks : script_chunks;
    // Looked up before the new one is stored, because afterwards two would have the name. An
    // automatic recording replaces nothing.
    const int old = recording.automatic ? -1 : find_session_chunks(library, types, name);
    const int number = store_session_chunks(library, types, name, recording.tokens);
    // The old one hasn't been touched yet, so a failure loses just the new one.
    if (number < 0) {
        show_message(script_not_saved);
        return -1;
    }
    if (old >= 0 && look)
        delete_session_chunks(library, types, int16_t(old));
    else if (old >= 0)
        delete_script(old, recording.library);
    if (!look)
        make_session_thumbnail(recording, number, name);
    mtb_update_res_file(library);
    flush_volume(path_to_spec(res_file_path(library)).volume);
    return number;
}

// Takes over the recording and frees it on return. The result is the number of the entry or
// chunks, or -1 when the chunks couldn't be stored. A recording in a session file gives its slot
// even if it was cut.
int store_recorded_session(std::unique_ptr<Recording> recording, std::string_view name)
{
    const int number = recording->file ? name_entry(*recording, name) : store_chunks(*recording, name);
    if (recording->kind == SessionKind::script)
        palette_hooks.script_library_changed();
    return number;
}

void discard_recorded_session(std::unique_ptr<Recording> recording)
{
    // A recording in a session file already has an entry there, which has to be deleted. One
    // without a file goes with its pointer.
    if (recording->file) {
        delete_session_entry(*recording->file, recording->slot);
        flush_session_header(*recording->file);
        palette_hooks.script_library_changed();
    }
}

int save_recorded_session(std::unique_ptr<Recording> recording)
{
    // The end time is the last token, put while the recording is still active.
    put_time(*recording, "end_time");
    recording->active = false;
    std::string name;
    if (recording->automatic) {
        // An entry in a session file already has a name, which is kept; other automatic recordings
        // are named after the current date and time.
        name = recording->file ? get_session_entry(*recording->file, recording->slot)->name : automatic_script_name();
    } else if (!ask_session_name(name, recording->library)) {
        // Cancelling the name throws the whole recording away.
        discard_recorded_session(std::move(recording));
        return -1;
    }
    return store_recorded_session(std::move(recording), name);
}

int save_brush_look_stroke(std::string& name)
{
    auto recording = create_recording_stream(SessionKind::brush_look);
    // The stream is made before the question, so nobody types a name for a look that can't be
    // recorded. A cancel drops the stream unused.
    if (!recording || !ask_name({look_name_dialog, replace_look_alert, nullptr}, name))
        return -1;
    brush_hooks.put_state(*recording);
    return store_recorded_session(std::move(recording), name);
}

// The session of this run

static void delete_old_sessions(SessionFile& file)
{
    // In seconds: 1 day is 86400, and a session of exactly that age stays.
    const uint32_t kept = uint32_t(session_keep_days) * 86400, now = seconds_now();
    for (int slot : used_session_entries(file)) {
        const SessionEntry& entry = *get_session_entry(file, slot);
        // The test against now protects the unsigned subtraction: a start 10 seconds ahead of the
        // clock would give 4294967286 and pass for very old. Entries without the automatic flag
        // stay, whatever their age.
        if (entry.flags & automatic_session && entry.created < now && now - entry.created > kept)
            delete_session_entry(file, slot);
    }
}

static std::unique_ptr<Recording> begin_session_of_run()
{
    std::unique_ptr<Recording> recording = begin_recording();
    if (!recording)
        return nullptr;
    // automatic makes save_recorded_session skip the question for a name.
    recording->automatic = recording->of_run = true;
    put_initial_state(*recording);
    // The flag in the entry is what delete_old_sessions goes by once the session is old enough.
    if (recording->file)
        get_session_entry(*recording->file, recording->slot)->flags |= automatic_session;
    return recording;
}

void start_live_session()
{
    if (script_library.sessions)
        delete_old_sessions(*script_library.sessions);
    live_recording = begin_session_of_run();
    palette_hooks.script_library_changed();
    // The start goes on without a session; live_recording is then null.
    if (!live_recording)
        show_message(nothing_is_recorded);
}

// Replaces the session of this run by a fresh one and returns the old one for the caller to
// finish. live_recording must exist and its library must keep sessions in a file, since both are
// dereferenced. Null means that the new one couldn't be begun or stored; the old one then stays
// the live recording.
std::unique_ptr<Recording> begin_session_anew()
{
    // The next start looks for it in the library of this run, whatever is open now.
    const ScriptLibrary open = std::exchange(script_library, live_recording->library);
    std::unique_ptr<Recording> next = begin_session_of_run();
    // Put back before the outcome is looked at, so that a failure leaves the open library in place
    // too.
    script_library = open;
    // The new session takes over after it has been stored, so there is no moment without a live
    // one.
    if (next && !next->failed && store_session(*next->file, next->slot))
        return std::exchange(live_recording, std::move(next));
    if (next)
        discard_recorded_session(std::move(next));
    return nullptr;
}

void shut_down_scripts()
{
    // Playback ends first, so that it adds nothing while the recordings are being saved.
    stop_script_playback(true);         // one that is paused
    for (std::unique_ptr<Recording>* recording : {&script_recording, &live_recording}) {
        if (*recording) {
            (*recording)->automatic = true;         // nobody is asked for a name
            // The move leaves null behind, so a second call finds nothing to save.
            save_recorded_session(std::move(*recording));
        }
    }
    // The library is let go after both recordings have been dealt with.
    script_library = {};
}

}  // namespace canvora
