/*
 * Writes a session to a text file and reads a text file into a recording. Export reads token by
 * token, gathers the lines in a buffer and writes it out in large pieces; import hands its lines
 * to put_script_line, which adds to the recording. Both run under a ScriptProgress, which keeps
 * the progress display up for as long as it lives and also tells when the user wants to stop.
 */
#include "script/recorder/script_text.h"

#include "foundation/dialogs/messages.h"
#include "foundation/files/buffered_reader.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "script/recorder/recording.h"
#include "script/tokens/text_line.h"

#include <algorithm>

// Whole scripts to and from text files.

namespace canvora {

static constexpr int16_t line_errors = 10, line_alert = 129;
static constexpr int writing_title = 241, reading_title = 242;
static constexpr int read_incomplete = 605, write_failed = 606, script_damaged = 607, steps_left_out = 608;
static constexpr int tokens_between_looks = 64;     // how often the cancel key is checked

// Progress by bytes; one of an empty script is at its end.
struct ScriptProgress {
    int64_t length = 0;
    // 0 makes the first call look at once; after that it is each 64th call.
    int until_look = 0;

    ScriptProgress(int title, int64_t whole_length) : length(whole_length)
    {
        begin_progress(mtb_get_indexed_string(general_strings, title));
    }
    ~ScriptProgress() { end_progress(); }

    // True when the user wants to stop.
    bool stopped_at(int64_t position)
    {
        if (--until_look > 0)
            return false;
        until_look = tokens_between_looks;
        // The scale runs to 0xFFFF: 500 of 1000 bytes give 32767. The position is capped at the
        // length, and a length of 0 skips the division.
        if (!update_progress(length > 0 ? int(std::min(position, length) * 0xFFFF / length) : 0xFFFF))
            return false;
        // The stop is used up here, so that it doesn't also end what runs next.
        user_abort = false;
        return true;
    }
};

enum class Export { complete, stopped, damaged, disk_full };

static Export write_tokens(SessionStream& stream, FileRef file, int& left_out)
{
    constexpr size_t piece = 65536;
    ScriptProgress progress(writing_title, session_length(stream));
    std::string lines;
    int64_t written = 0;
    // Writes the buffer at the offset reached so far and empties it, even after a failure, when
    // the callers give up.
    const auto write_piece = [&] {
        const std::span bytes(reinterpret_cast<const uint8_t*>(lines.data()), lines.size());
        const bool good = mtb_pb_write(file, written, bytes) == file_good;
        written += int64_t(lines.size());
        lines.clear();
        return good;
    };
    TokenResult result;
    for (Token token; (result = read_token(stream, token)) == TokenResult::good;) {
        left_out += !write_script_lines(token, lines);
        if (lines.size() >= piece && !write_piece())
            return Export::disk_full;
        if (progress.stopped_at(stream.position))
            return Export::stopped;
    }
    // Runs after damage too, so that the file has the lines of the tokens before it.
    if (!write_piece())
        return Export::disk_full;
    return result == TokenResult::damaged ? Export::damaged : Export::complete;
}

bool export_session_text(int number, SessionKind kind, const FileSpec& spec)
{
    const std::unique_ptr<SessionStream> stream = open_session_stream(number, kind);
    FileRef file = 0;
    if (!stream || open_replacement(new_file_path(spec), file) != file_good) {
        show_message_with(write_failed, spec.name);
        return false;
    }
    int left_out = 0;
    const Export result = write_tokens(*stream, file, left_out);
    // These two remove the file. A damaged script keeps what was written and is told below.
    if (result == Export::stopped || result == Export::disk_full) {
        discard_file(file);
        if (result == Export::disk_full)
            show_message_with(write_failed, spec.name);
        return false;
    }
    // A close can fail after good writes, so success has to wait for it.
    if (mtb_pb_close(file) != file_good) {
        show_message_with(write_failed, spec.name);
        return false;
    }
    if (result == Export::damaged)
        show_message(script_damaged);
    if (left_out > 0)
        show_message_with(steps_left_out, std::to_string(left_out));
    return result == Export::complete && left_out == 0;
}

static void show_line_error(const TextCursor& line)
{
    // Texts are filled in twice: first the reason, with the line number, what was expected and
    // what was found, then the alert with that finished reason. The reason must be built before
    // the second call replaces the texts.
    mtb_set_param_text({}, std::to_string(line.line_number), line.expected, line.found);
    const std::string reason = replace_param_text(mtb_get_indexed_string(line_errors, int(line.error)));
    mtb_set_param_text(reason, std::to_string(line.line_number));
    show_stop_alert(line_alert);
}

bool play_text_script(const FileSpec& spec, Recording& out)
{
    // Closes the file on each way out. It is declared before the reader and the progress, so it is
    // destroyed after them.
    struct OpenFile {
        FileRef reference = 0;
        ~OpenFile() { if (reference != 0) mtb_pb_close(reference); }
    } file;
    if (mtb_pb_open(spec, false, file.reference) != file_good) {
        show_message_with(file_not_opened, spec.name);
        return false;
    }
    BufferedReader reader;
    ScriptProgress progress(reading_title, begin_buffered_read(reader, file.reference));
    TextCursor line;
    line.file = &reader;
    for (;;) {
        ++line.line_number;
        const LineResult result = read_buffered_line(reader, line.line, max_script_line);
        if (result == LineResult::end)
            break;
        // The view must be set anew for each line, since line.line has just been refilled.
        line.rest = line.line;
        // A false result of put_script_line isn't used here; line.error, tested below, tells what
        // went wrong.
        if (result == LineResult::too_long)
            fail_line(line, TextError::line_too_long);
        else if (put_script_line(line, out) && out.failed)
            return false;               // a full disk is told by whoever keeps the recordings
        if (line.error != TextError::none) {
            // Takes the progress away before the alert comes up; the destructor calls end_progress
            // once more.
            end_progress();
            show_line_error(line);
            return false;
        }
        if (progress.stopped_at(buffered_position(reader)))
            return false;
    }
    // Lines also come to an end after a read error, so the reader is asked which it was.
    if (reader.error == file_good)
        return true;
    show_message_with(read_incomplete, spec.name);
    return false;
}

}  // namespace canvora
