#pragma once
#include "materials/weaves/weave_library.h"

// The script command weaving_draft. Its token holds the four texts, each after its length, and the
// whole tie-up. Its text form has only 255 characters of each, and 8 x 8 entries.

namespace canvora {

void record_weaving_draft(const WeaveDraft& draft);
void put_weaving_draft(Recording& recording, const WeaveDraft& draft);
bool play_weaving_draft(const PlayedToken& token);
bool parse_weaving_draft(TextCursor& line, TokenName name, Recording& out);
bool write_weaving_draft(const Token& token, std::string& lines);
bool describe_weaving_draft(const Token& token, DescribeRows& rows);

}  // namespace canvora
