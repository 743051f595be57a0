#include "compilers.h"

#include "platform/base/bytes.h"

using namespace canvora;

// alert 3
//     This brush has changed and must be built again before it can paint.
//     [Build] [Cancel]
//
// The lines of the text are joined by blanks; \n begins a new one. Buttons are items 1, 2, 3;
// Return presses the first, Escape the second.
void compile_alert(const Block& block, Words& headline, Compiled& out)
{
    const int16_t id = int16_t(next_number(headline, 1, INT16_MAX));
    expect_end(headline);
    std::string text;
    std::vector<std::string> buttons;
    for (const Line& line : block.body) {
        if (!buttons.empty())
            fail(line, "the buttons end an alert");
        if (!line.text.starts_with('[')) {
            Words words(line);
            if (!text.empty() && !text.ends_with('\n'))
                text += ' ';
            text += rest_of_line(words);
            continue;
        }
        for (size_t start = 0; start != line.text.npos;) {
            const size_t end = line.text.find(']', start);
            if (line.text[start] != '[' || end == line.text.npos || end == start + 1)
                fail(line, "buttons are written [OK] [Cancel]");
            buttons.push_back(line.text.substr(start + 1, end - start - 1));
            start = line.text.find_first_not_of(" \t", end + 1);
        }
    }
    if (text.empty() || buttons.empty() || buttons.size() > 3)
        fail(block.headline, "an alert needs a text and one to three buttons");
    ByteWriter data;
    write_text(data, text);
    write_u16(data, uint16_t(buttons.size()));
    for (const std::string& button : buttons)
        write_text(data, button);
    add_resource(out, type_code("ALRT"), id, data.bytes, block.headline);
}
