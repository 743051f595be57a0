#pragma once
#include "picture/document/frisket.h"

// Friskets as lines of text scripts. Each is written with its polygon if it has one, else with its path.

namespace canvora {

struct TextCursor;

void print_frisket_record(const Frisket& frisket, std::string& lines);
// Reads the record that begins on the next line. On failure the line has its error.
bool parse_frisket_record(TextCursor& line, Frisket& frisket, int level = 1);

}  // namespace canvora
