/*
 * Reads the block of a color set, writes it as a file of its own in the output folder and adds a
 * sheet of its squares to the samples. The headline gives the name and the layout, and each line
 * of the body gives one color, so the number of rows follows from the number of lines.
 */
#include "materials.h"

#include "foundation/basics/fixed_math.h"
#include "materials/color_sets/color_set.h"
#include "platform/files/files.h"

using namespace canvora;

static std::unique_ptr<Pic> sample_of(const ColorSet& set)
{
    const int width = std::min(set.square_width, 40), height = std::min(set.square_height, 20);
    std::unique_ptr<Pic> sample = new_pic(set.rows * height, set.columns * width);
    uint32_t random = 1;
    for (int i = 0; i < int(sample->pixels.size()); ++i) {
        const size_t square = size_t(i / sample->bounds.right / height * set.columns + i % sample->bounds.right / width);
        const ColorSetEntry entry = square < set.entries.size() ? set.entries[square] : ColorSetEntry{0xFFFFFF};
        sample->pixels[size_t(i)] = entry.variances[0] ? randomized_entry_color(entry, random) : entry.color;
    }
    return sample;
}

void make_color_set(const Block& block, Words& headline, Output& out)
{
    ColorSet set;
    set.name = next_item_name(headline);
    set.columns = int(next_number(headline, 1, max_grid_side));
    // Rounded up: 7 colors in 3 columns take 3 rows.
    set.rows = (int(block.body.size()) + set.columns - 1) / set.columns;
    set.square_width = int(next_number(headline, 1, max_square_side));
    set.square_height = int(next_number(headline, 1, max_square_side));
    set.text_height = take_word(headline, "names") ? 15 : 0;
    set.spacing = set.text_height ? 2 : 1;
    expect_end(headline);
    for (const Line& line : block.body) {
        Words words(line);
        ColorSetEntry entry{next_color(words)};
        if (take_word(words, "vary"))
            for (Fixed& variance : entry.variances)
                variance = real_to_fixed(next_real(words, 0, 100) / 100);
        // The name takes whatever is left of the line, so it has to be read last.
        entry.name = rest_of_line(words);
        if (entry.name.empty())
            fail(line, "every color has a name");
        set.entries.push_back(entry);
    }
    const std::string text = color_set_text(set);
    if (!replace_file(out.folder + set.name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}))
        fail(block.headline, "it can't be written");
    out.samples.push_back(sample_of(set));
}
