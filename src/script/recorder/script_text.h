#pragma once
#include "platform/files/files.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/tokens.h"

#include <string>

// Scripts as text files: each token is a line that begins with its keyword. What was
// written reads back to the same tokens, except that numbers are rounded to the digits written.

namespace canvora {

struct Recording;
struct TextCursor;

// Parses a line and adds its token to the recording. On failure nothing is added and
// `line.error` says why.
bool put_script_line(TextCursor& line, Recording& out);

// Appends the token's line or lines. False, and nothing is appended, when it has no text
// form or is damaged.
bool write_script_lines(const Token& token, std::string& lines);

// Writes a script or brush look as text. Returns false, after a message, when the file is missing
// or incomplete, also when tokens without a text form were left out.
bool export_session_text(int number, SessionKind kind, const FileSpec& file);

// Reads a text script into the recording; nothing is played. Returns false after an alert that names the
// line, or when the user stopped it; the recording then has the tokens before that line.
bool play_text_script(const FileSpec& file, Recording& out);

}  // namespace canvora
