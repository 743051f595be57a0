#pragma once
#include "foundation/basics/list.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/keywords.h"
#include "script/tokens/tokens.h"

#include <cstdint>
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

struct RecordingPause {
    RecordingPause();
    ~RecordingPause();
    RecordingPause(const RecordingPause&) = delete;
    RecordingPause& operator=(const RecordingPause&) = delete;
};

// To every active recording. The values are those of the command's fields, in order.
void record_command(TokenName name, std::initializer_list<FieldValue> values = {});
void record_token(const Token& token);          // for those that are no list of fields

// One sequence of tokens being written. It is in the list of recordings as long as it lives.
struct Recording : ListLink {
    std::shared_ptr<SessionFile> file;          // of an entry in a session file
    int slot = -1;
    void (*send)(const Token& token) = nullptr; // to other painters
    std::vector<uint8_t> tokens;                // of all others

    SessionKind kind = SessionKind::script;
    bool active = false;                        // takes what the user does
    bool automatic = false;                     // kept without asking for a name
    bool failed = false;                        // takes nothing more

    Recording();
    ~Recording();
};

// For the script library or that of brush looks. Null when there is no room.
std::unique_ptr<Recording> create_recording_stream(SessionKind kind);
std::unique_ptr<Recording> create_memory_recording();
std::unique_ptr<Recording> create_net_recording(void (*send)(const Token& token));

// To one recording, as record_command.
void put_command(Recording& recording, TokenName name, std::initializer_list<FieldValue> values = {});
void put_token(Recording& recording, const Token& token);

// Begins with what a replay needs to know. The recording is active from here on.
std::unique_ptr<Recording> start_session_recording(bool with_initial_state);
// Asks for a name, unless it is automatic; without one the recording is thrown away.
void save_recorded_session(std::unique_ptr<Recording> recording);
void discard_recorded_session(std::unique_ptr<Recording> recording);

// False on Cancel. The user has agreed that an existing script of that name is replaced.
bool ask_session_name(std::string& name);
// Under that name, in place of another one. Answers its number in the library, or -1 after a message.
int store_recorded_session(std::unique_ptr<Recording> recording, std::string_view name);
// The current brush as a look, under a name that the user gives. Answers the number, or -1.
int save_brush_look_stroke(std::string& name);

std::string format_session_date(uint32_t seconds);     // names sessions that nobody named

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
