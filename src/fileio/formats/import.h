#pragma once
#include "fileio/formats/file_contents.h"
#include "foundation/files/buffered_reader.h"
#include "picture/document/picture.h"

#include <functional>

// What all readers of other programs' files share: the document that is being made, the progress,
// the one message about a failure, and the way of decoded rows into the tiles.

namespace canvora {

// How a step of reading ended: one of these, or the number of the message that tells the failure.
using Outcome = int;
constexpr Outcome read_well = 0;
constexpr Outcome ends_quietly = -1;        // the user cancelled, or has been told
constexpr Outcome damaged_file = 17, picture_too_large = 20;

struct Import : FileContents {
    FileSpec spec;
    BufferedReader reader;
    std::string detail;         // ^1 of the failure's message
    int caution = 0;            // a message that is shown when all is read
};

// Runs `read` with a progress of that title and reports its outcome. Returns nothing unless it read well.
FileContents import_picture(const FileSpec& spec, FileRef file, int progress_title, Outcome (*read)(Import&));

BufferedReader reader_at(FileRef file, int64_t position = 0);
inline int64_t bytes_left(const BufferedReader& file) { return file.length - buffered_position(file); }

// Makes import.document. `too_short` is the outcome if the file is not `long_enough` for the
// size that it claims: a few damaged bytes must not cost gigabytes.
Outcome make_document(Import& import, int64_t height, int64_t width, bool long_enough, Outcome too_short);

// Adds a stored mask that is not shown. Null after a message.
MaskPlane* add_stored_mask(Picture& document, std::string_view name = {});
// Declares the top bytes of the image to be its selection, unless they turn out to be all alike. They may be read later.
void select_by_top_bytes(Picture& document);

// Where rows go. What lies outside the picture is dropped. Rows that don't cover all of the
// picture need one whose pixels are set already.
struct RowTarget {
    Picture& picture;
    int height = picture.height, width = picture.width;
    int top = 0, left = 0;
    std::function<int(int index)> row_at = nullptr;     // the place of the file's row; null: from the top down
    int progress_from = 0, progress_to = 0xFFFF;
};
// Calls `decode` for each row in the file's order, until one fails or the user cancels. May evict.
Outcome fill_rows(const RowTarget& target, const std::function<Outcome(std::span<uint32_t> row)>& decode);

}  // namespace canvora
