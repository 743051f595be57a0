#include "compilers.h"

#include "platform/base/bytes.h"

using namespace canvora;

namespace {

// Takes the last word off the text when it is the mark and something more.
std::string take_suffix(std::string& text, char mark)
{
    const size_t blank = text.find_last_of(" \t");
    if (blank == text.npos || text[blank + 1] != mark || blank + 2 == text.size())
        return {};
    const std::string suffix = text.substr(blank + 2);
    text.erase(text.find_last_not_of(" \t", blank) + 1);
    return suffix;
}

}  // namespace

// menu 187 Edit
//     Undo ^Z             with a command key
//     7: Paste >161       item 7, with a submenu
//     -                   a line
//
// A number in front is no order but a promise: the item must stand there, because the
// program knows it by that number.
void compile_menu(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, 1, INT16_MAX));
    const std::string title = rest_of_line(headline);
    if (title.size() > 255)
        fail(block.headline, "the title is too long");
    ByteWriter data;
    write_i16(data, id);
    write_counted_string(data, title, title.size() + 1);
    write_u16(data, uint16_t(block.body.size()));
    int item = 0;
    for (const Line& line : block.body) {
        ++item;
        std::string text = line.text;
        const size_t digits = text.find_first_not_of("0123456789");
        if (digits != text.npos && digits > 0 && text[digits] == ':') {
            if (std::stoi(text.substr(0, digits)) != item)
                fail(line, "this is item " + std::to_string(item));
            text.erase(0, text.find_first_not_of(" \t", digits + 1));
        }
        int16_t submenu = 0;
        const std::string number = take_suffix(text, '>');
        if (!number.empty()) {
            const Line source{number, line.file, line.number};
            Words words(source);
            submenu = int16_t(next_number(words, 1, INT16_MAX));
        }
        const std::string key_text = take_suffix(text, '^');
        std::string_view rest = key_text;
        const char32_t key = next_utf8(rest);
        if (!rest.empty())
            fail(line, "a command key is one character, not \"" + key_text + "\"");
        if (text.empty())
            fail(line, "the item has no text");
        const Line source{text, line.file, line.number};
        Words words(source);
        write_u8(data, 1);          // enabled, not checked
        write_u32(data, key);
        write_i16(data, submenu);
        write_text(data, rest_of_line(words));
    }
    add_resource(out, type_code("MENU"), id, data.bytes, block.headline);
}
