/*
 * Reads a whole text file into memory and hands it out line by line. Loading closes the file
 * before it returns, so later reading needs only the text and its cursor.
 */
#include "foundation/files/text_file.h"

#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/file_dialogs.h"
#include "platform/base/bytes.h"

#include <algorithm>

namespace canvora {

TextFileResult load_text_file(const FileSpec& spec, TextFile& out)
{
    out = {};
    FileRef file;
    if (mtb_pb_open(spec, false, file) != file_good)
        return TextFileResult::cannot_open;
    int64_t length = 0, count = 0;
    FileResult result = mtb_pb_get_eof(file, length);
    const bool has_room = make_room_for(length);
    if (result == file_good && has_room) {
        out.text.resize(size_t(length));
        result = mtb_pb_read(file, 0, {reinterpret_cast<uint8_t*>(out.text.data()), out.text.size()}, count);
    }
    // Reached after success and failure alike, so that no path leaves the file open.
    mtb_pb_close(file);
    if (!has_room)
        return TextFileResult::no_memory;
    if (result == file_good)
        return TextFileResult::good;
    // Drops whatever a failed read left in the text.
    out = {};
    return TextFileResult::cannot_open;
}

TextFileResult ask_text_file(std::string_view prompt, FileSpec& spec, TextFile& out)
{
    if (!ask_open_file(prompt, {type_code("PCST"), type_code("TEXT")}, spec))
        return TextFileResult::cancelled;
    return load_text_file(spec, out);
}

bool next_text_line(TextFile& file, std::string& line)
{
    if (file.cursor >= file.text.size())
        return false;
    // Without a line end the search gives npos, which becomes the end of the text.
    const size_t end = std::min(file.text.find_first_of("\r\n", file.cursor), file.text.size());
    line.assign(file.text, file.cursor, end - file.cursor);
    // Skips the whole run of line ends: in "a\r\n\r\nb" the first call returns "a" and moves the
    // cursor from 0 to 5, at "b".
    file.cursor = std::min(file.text.find_first_not_of("\r\n", end), file.text.size());
    return true;
}

}  // namespace canvora
