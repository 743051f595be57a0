#pragma once
#include "foundation/basics/frame_mapping.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/tokens.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

// Plays stored sessions through the commands that recorded them: one token for each pass
// of the event loop, or a whole session at once. A script may start another one; when that
// ends, the first goes on. Tokens act on the current document.

namespace canvora {

struct PlaybackState {
    std::unique_ptr<SessionStream> stream;
    SessionKind kind = SessionKind::script;
    int script_version = 0;             // 0: made before versions were recorded
    bool header_seen = false;

    // The script was recorded on an area of another size: map what it tells.
    bool maps_coordinates = false;
    FrameMapping mapping;

    // Kept by the tokens of a stroke.
    bool in_stroke = false;
    bool first_point_pending = false;
    bool stroke_refused = false;        // its points are passed over

    bool from_net = false;              // another painter's session: it goes on as tokens come
    bool busy = false;                  // a token is being played
    uint32_t last_frame_tick = 0;       // when the movie was last advanced
    std::unique_ptr<PlaybackState> outer;
    std::vector<FieldValue> values;     // of the token being played
};

// What a command is given. Fields are counted from 0.
struct PlayedToken : Token {
    PlaybackState& playback;
    std::span<const FieldValue> values;

    int32_t number(size_t field) const { return values[field].number; }
    double real(size_t field) const { return values[field].real; }
    const std::string& text(size_t field) const { return values[field].text; }
};

PlaybackState* current_playback();      // the innermost one, or null

// On top of what plays already; the event loop plays it. False when there is no such session.
bool start_session_playback(int number, SessionKind kind);
bool start_playback(std::unique_ptr<SessionStream> stream, SessionKind kind, bool from_net = false);
// Ends the innermost playback, with `all` every one but that of another painter. False when
// the user aborted. A token that is being played is finished first.
bool stop_script_playback(bool all);

// Instead of what plays, as the user asks for it: menus are off until it ends.
bool play_script(int number);

// All of it before this returns. True when every token was played or passed over. What
// played before goes on afterwards.
bool play_session_now(int number, SessionKind kind);
bool play_now(std::unique_ptr<SessionStream> stream, SessionKind kind);

// Scripts on movies go on to the next frame when it is time. A token that does much, such as
// the points of a stroke, asks in between.
enum class MovieStep { same_frame, next_frame, ended };
MovieStep advance_movie(PlaybackState& playback);

// The buttons of the script palette. Only one that is `playing` advances.
struct PlaybackControl {
    bool playing = false, paused = false, single_step = false;
};
extern PlaybackControl playback_control;

struct ScriptOptions {
    bool record_initial_state = true;
    bool play_on_movie_frames = false;
    int frame_interval = 6;             // ticks between frames
};
extern ScriptOptions script_options;

// For tests and for tools that play scripts without a user: hears how every token went.
enum class TokenOutcome { played, skipped, failed, unknown };
extern void (*token_watcher)(const Token& token, TokenOutcome outcome);

}  // namespace canvora
