/*
 * Gathers numbered texts by list and writes each list as one resource. finish_string_lists has to
 * run after the last strings block, since a list may grow until then.
 */
#include "compilers.h"

#include "platform/base/bytes.h"

using namespace canvora;

// strings 1
//     6 Untitled
void compile_strings(const Block& block, Words& headline, Compiled& out)
{
    const int16_t list = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    expect_end(headline);
    for (const Line& line : block.body) {
        Words words(line);
        const int item = int(next_number(words, 1, 9999));
        const std::string text = rest_of_line(words);
        // The list comes into being with its first item, so no list is ever empty and
        // finish_string_lists can take its last item unchecked.
        const auto [entry, is_new] = out.string_lists[list].try_emplace(item, Compiled::Item{text, line});
        if (!is_new)
            fail(line, "item " + std::to_string(item) + " of list " + std::to_string(list) + " stands already at "
                           + place(entry->second.source));
    }
}

void finish_string_lists(Compiled& out)
{
    for (const auto& [list, items] : out.string_lists) {
        ByteWriter data;
        // The highest number, as the map is sorted. Items 1 and 6 alone give a count of 6, with
        // empty texts for 2 to 5.
        const int count = items.rbegin()->first;
        write_u16(data, uint16_t(count));
        for (int item = 1; item <= count; ++item) {
            const auto found = items.find(item);
            write_text(data, found == items.end() ? "" : found->second.text);
        }
        add_resource(out, type_code("STR#"), list, data.bytes, items.begin()->second.source);
    }
}
