#pragma once
#include "foundation/basics/identity.h"
#include "foundation/basics/list.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/keywords.h"
#include "script/tokens/tokens.h"

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Whatever the user does to a document is recorded: into the session that runs from start
// to Quit, into the script that the user records, and to other painters. A feature records
// one token when its operation is done:
//
//     record_command("posterize", {levels});
//
// An operation made of others that record themselves keeps them quiet with a RecordingPause.
// A full disk stops a recording at its last whole token; the user is told once.

namespace canvora {

struct SessionFile;
struct UndoRecord;

constexpr int recording_stopped = 602, script_not_saved = 603, nothing_is_recorded = 604, recording_lost = 679;     // messages

struct RecordingPause {
    RecordingPause();
    ~RecordingPause();
    RecordingPause(const RecordingPause&) = delete;
    RecordingPause& operator=(const RecordingPause&) = delete;
};

// Adds a token to every active recording. The values are those of the command's fields, in order.
void record_command(TokenName name, std::initializer_list<FieldValue> values = {});
void record_token(const Token& token);          // for commands that are not a plain list of fields
// A script leaves out Undo and Redo of steps from before it began: where it is played, these would be its player's.
void record_undo_or_redo(TokenName name, const UndoRecord& step);

struct Recording;
// For tokens that differ from recording to recording: calls `put` with each that record_token() would add to.
void record_in_each(const std::function<void(Recording&)>& put);

// One sequence of tokens being written. It is in the list of recordings as long as it lives.
struct Recording : ListLink {
    Identity identity;                          // pictures and steps of Undo that are newer have a higher number
    ScriptLibrary library;                      // of a script: where it is kept, whatever is opened meanwhile
    std::shared_ptr<SessionFile> file;          // set when it is written to an entry of a session file
    int slot = -1;
    void (*send)(const Token& token) = nullptr; // set when it is sent to other painters
    std::vector<uint8_t> tokens;                // holds the tokens when neither of those is set

    SessionKind kind = SessionKind::script;
    bool active = false;                        // record_command() adds to it
    bool automatic = false;                     // kept without asking for a name
    bool of_run = false;                        // brings this run back after a crash, here and with these files:
                                                // it has the paths of libraries, and all settings of brushes
    bool failed = false;                        // a write failed; further tokens are dropped

    Recording();
    ~Recording();
};

// Creates a recording for the script library or the brush look library. Returns null when there is no room.
std::unique_ptr<Recording> create_recording_stream(SessionKind kind);
std::unique_ptr<Recording> create_memory_recording();
std::unique_ptr<Recording> create_net_recording(void (*send)(const Token& token));      // for painting over a network

// Brings every recording in a session file up to date on disk.
void store_recordings();
int message_of_failure(const Recording& recording);     // for one in a session file that has ended before its time

// Like record_command, but adds the token to one recording only.
void put_command(Recording& recording, TokenName name, std::initializer_list<FieldValue> values = {});
void put_token(Recording& recording, const Token& token);

// Starts an active recording and writes the header tokens that a replay needs.
std::unique_ptr<Recording> start_session_recording(bool with_initial_state);
// Asks for a name, unless it is automatic; without one the recording is thrown away. Returns its number in the
// library, or -1.
int save_recorded_session(std::unique_ptr<Recording> recording);
void discard_recorded_session(std::unique_ptr<Recording> recording);

// Returns false on Cancel. If a script has that name, the user has agreed to replace it.
bool ask_session_name(std::string& name, const ScriptLibrary& library = script_library);
// Stores it, replacing any script of that name. Returns its number in the library, or -1 after a message.
int store_recorded_session(std::unique_ptr<Recording> recording, std::string_view name);
// Stores the current brush as a look, under a name that the user gives. Returns its number, or -1.
int save_brush_look_stroke(std::string& name);

std::string format_session_date(uint32_t seconds);
std::string automatic_script_name();        // for sessions that nobody named: date and time, unlike all other names

// Preferences: who paints, and for how many days the sessions of each run are kept.
extern std::string artist_name;
extern int session_keep_days;

// The session that is recorded from start to Quit, or null.
extern std::unique_ptr<Recording> live_recording;
void start_live_session();

// The script that the user records, or null.
extern std::unique_ptr<Recording> script_recording;

// At Quit: keeps what is being recorded and lets go of the script library.
void shut_down_scripts();

}  // namespace canvora
