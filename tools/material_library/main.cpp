/*
 * Reads material texts block by block and passes each to the maker for its kind, which gets the
 * block, the rest of its headline and the shared Output. main prepares the global settings and the
 * settings file first, runs through the texts, then writes the image libraries, closes the file
 * and draws the sheet if one was asked for. Mistakes in the texts arrive as CompileError and end
 * the run.
 */
#include "materials.h"

#include "foundation/dialogs/name_dialog.h"
#include "foundation/files/byte_order.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/tile_pool.h"

#include <charconv>
#include <cstdio>
#include <filesystem>

// material_library [--sheet OUTPUT.ppm] FOLDER TEXT...
//
// Makes the art materials that come with the program from the texts in resources/libraries/, whose
// heads tell how they are written. Gradations and weaves are added to Canvora.SET in the folder; the
// others get files of their own there.

using namespace canvora;

uint32_t next_color(Words& words)
{
    const std::string digits = next_word(words);
    uint32_t color = 0;
    // The length is tested first, so the end at `digits.data() + 6` lies within the word.
    if (digits.size() != 6 || std::from_chars(digits.data(), digits.data() + 6, color, 16).ptr != digits.data() + 6)
        fail(words.line, "a color has six hexadecimal digits");
    return color;
}

// Both limits are allowed values. As elsewhere, characters left over after the number make it
// fail.
double next_real(Words& words, double lowest, double highest)
{
    const std::string word = next_word(words);
    double value = 0;
    const char* end = word.data() + word.size();
    if (word.empty() || std::from_chars(word.data(), end, value).ptr != end || value < lowest || value > highest)
        fail(words.line, "a number is missing or out of its range");
    return value;
}

std::string next_item_name(Words& words)
{
    const std::string name = next_quoted(words);
    if (name.empty() || !name_fits(name))
        fail(words.line, "a name stands in quotes and has 1 to 31 characters");
    return name;
}

static void make_material(const Block& block, Output& out)
{
    static constexpr struct { std::string_view word; void (*make)(const Block&, Words&, Output&); } kinds[] = {
        {"gradation", make_gradation}, {"weave", make_weave}, {"color_set", make_color_set}, {"texture", make_texture},
        {"figure", make_figure}, {"pattern", make_pattern}, {"nozzle", make_nozzle}, {"floater", make_floater}};
    Words headline(block.headline);
    // take_word removes the kind from the headline when it matches, so the maker goes on with what
    // follows. A new kind needs just a row in the table.
    for (const auto& kind : kinds)
        if (take_word(headline, kind.word))
            return kind.make(block, headline, out);
    fail(block.headline, "this is no kind of material");
}

int main(int count, char** arguments)
{
    const bool with_sheet = count > 1 && std::string_view(arguments[1]) == "--sheet";
    const int folder = with_sheet ? 3 : 1;
    // Asks for the folder and at least one text. Wrong usage returns 2, a failed run 1.
    if (count < folder + 2) {
        std::fprintf(stderr, "usage: material_library [--sheet OUTPUT.ppm] FOLDER TEXT...\n");
        return 2;
    }
    // These settings are global, so they are made before a file is opened or anything is painted.
    resource_byte_order = swap_resource_bytes;
    fast_blending = false;                    // the same icons on every machine
    if (!init_tile_pool(false))
        return 1;
    Output out;
    // The slash at the end lets file names be appended directly.
    out.folder = std::filesystem::absolute(arguments[folder]).string() + '/';
    out.settings = mtb_open_res_file(out.folder + "Canvora.SET", true);
    try {
        // Tested inside the try, so that this failure is reported like the others.
        if (out.settings == no_res_file)
            throw CompileError(out.folder + "Canvora.SET: can't be opened");
        for (int i = folder + 1; i < count; ++i) {
            for (const Block& block : read_blocks(arguments[i]))
                make_material(block, out);
            // An empty entry closes the samples of each text.
            out.samples.push_back(nullptr);
        }
        if (!write_image_libraries(out))
            throw CompileError(out.folder + ": the libraries of images can't be written");
    } catch (const CompileError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    // The sheet is written after the file has closed well, and the result is 0 if both succeed.
    return mtb_close_res_file(out.settings) && (!with_sheet || write_sheet(arguments[2], out)) ? 0 : 1;
}
