#pragma once
#include "platform/files/files.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/tokens.h"

#include <string>

// Scripts as text files: each token is a line that begins with its keyword. What was
// written reads back to the same tokens, but for numbers between the digits that are written.

namespace canvora {

struct Recording;
struct TextCursor;

// The token that a line tells, into the recording. On failure nothing was put, and the line
// has its error.
bool put_script_line(TextCursor& line, Recording& out);

// Appends the token's line or lines. False, and nothing is appended, when it has no text
// form or is damaged.
bool write_script_lines(const Token& token, std::string& lines);

// A session of the script library or the library of brush looks. False after a message: the
// file is incomplete. Tokens without a text form are left out, which the user is told.
bool export_session_text(int number, SessionKind kind, const FileSpec& file);

// Nothing is played: the tokens go into the recording. False after an alert that tells the
// line, or when the user stopped it; the recording then has the tokens before that line.
bool play_text_script(const FileSpec& file, Recording& out);

}  // namespace canvora
