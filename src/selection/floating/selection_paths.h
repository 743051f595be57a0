#pragma once
#include "picture/document/cruiser.h"

#include <string>
#include <string_view>

// Scripts name objects of the current document by their places in its lists, counted from 0 at
// the back. "(0,2*(1#))~" selects the first object, and the second member of the third: "*" marks
// a group that is only passed through, "#" the current object. One or two "~" end a path, so that
// its length is even.

namespace canvora {

std::string full_selection_path();      // everything that is selected, in any group
std::string item_selection_path();      // enters only open groups, marks the current object
std::string make_selection_path(const Cruiser& object);     // one object; "@" is the document

// What the path names becomes all that is selected. A wrong path gets a message, changes nothing
// and returns false.
bool apply_full_selection_path(std::string_view path);
bool apply_item_selection_path(std::string_view path, bool all_control_points = false);
Cruiser* find_object_by_path(std::string_view path);        // null after a message

void record_full_selection_path();
void record_item_selection_path(bool all_control_points);   // a replay also selects the points of shapes

// In text a path follows, in lines of its own, the line that ends with its size.
struct DescribeRows;
struct Recording;
struct TextCursor;
struct Token;
struct TokenName;
bool parse_string_data(TextCursor& line, size_t size, std::string& path);
bool write_string_data(std::string& lines, std::string_view head, std::string path);    // `head` stands before the size

// A token that holds a path, behind its length in 32 bits.
void write_path_token(Recording* only_or_null, TokenName name, std::string_view path, bool flag = false);
std::string_view path_of(const Token& token);               // empty when the token is damaged
bool parse_path_lines(TextCursor& line, TokenName name, Recording& out);
bool write_path_lines(const Token& token, std::string& lines);
bool describe_path(const Token& token, DescribeRows& rows);
std::string end_path_text(std::string text);                // with "~"

void register_selection_paths();

}  // namespace canvora
