#pragma once
#include "platform/files/files.h"

// A text file in memory, read line by line.

namespace canvora {

struct TextFile {
    std::string text;
    size_t cursor = 0;      // start of the next line; 0 rewinds
};

enum class TextFileResult { good, cancelled, no_memory, cannot_open };

TextFileResult load_text_file(const FileSpec& spec, TextFile& out);
// The user chooses; `spec` becomes the file chosen.
TextFileResult ask_text_file(std::string_view prompt, FileSpec& spec, TextFile& out);

// Any run of CR and LF ends one line, so only the first line can be empty. False at the end.
bool next_text_line(TextFile& file, std::string& line);

}  // namespace canvora
