#pragma once
#include "platform/base/bytes.h"
#include "script/tokens/command_registry.h"

#include <string>
#include <vector>

// The fields of a token as the script list shows them and lets them be changed: one row
// each, in the order of the body.

namespace canvora {

struct DescribeRow {
    std::string label;                  // at most 63 bytes
    size_t offset = 0, size = 0;        // of the field, in bytes from the body's start
    FieldType type = FieldType::word;
    FieldRow shown;                     // style none: bytes that can't be changed
    FieldRange allowed = {};            // by the command; playback relies on it
};

struct DescribeRows {
    std::vector<DescribeRow> rows;
    ByteReader body;                    // what is not described yet
    size_t offset = 0;                  // of its next byte
};

// False when the token is damaged or its command is not registered.
bool describe_token(const Token& token, DescribeRows& out);

// For a command that describes itself: a row for the next field, which is stepped over.
// Fields without a style get no row. False when the body is too short.
bool describe_field(DescribeRows& out, FieldType type, const FieldRow& shown, FieldRange allowed = {});
// A row for `size` bytes of data or text.
bool describe_data(DescribeRows& out, int16_t label, size_t size);

// Labels are stored as numbers from 0 and items of menus from 1, unless the row is made with this.
constexpr FieldRow counted_from(int first, FieldRow choice)
{
    choice.range = {double(first), double(first)};
    return choice;
}

// "Size Slider", as the token's own row reads.
std::string token_label(const Token& token);

}  // namespace canvora
