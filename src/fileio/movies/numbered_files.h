#pragma once
#include "platform/files/files.h"

#include <optional>

// Pictures whose names count up, such as walk001.bmp to walk120.bmp, as the frames of a new movie.
// A name's number is its last run of digits.

namespace canvora {

// Nothing unless the names are alike but for their digits, and the last number is not below the first.
std::optional<int> count_numbered_files(std::string_view first, std::string_view last);
bool increment_file_number(std::string& name);      // false, and unchanged, if it has no digits or only nines

// Frames that were stored before a failure or a cancel stay in the movie. False after a message, or on a cancel.
bool open_numbered_files_as_movie(const FileSpec& first, std::string_view last_name);

}  // namespace canvora
