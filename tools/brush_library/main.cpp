/*
 * Reads brush texts into memory, checks each variant against the painting code, and writes them
 * with painted icons as resources. main reads all texts first and calls write_library only if none
 * had an error, so a faulty text leaves the existing library as it was. With --looks it hands over
 * to write_looks instead. Both ways need prepare_to_paint first, as both use the program's
 * brushes.
 */
#include "variant_lines.h"

#include "brush/settings/brush_library.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "looks.h"
#include "sample_stroke.h"

#include <cstdio>
#include <filesystem>
#include <set>

// brush_library OUTPUT.BRS TEXT...
// brush_library --looks LIBRARY TEXT
//
// Makes a library of brushes from texts with one line for each variant; the head of
// resources/libraries/brushes.txt tells how.
// The icon of a brush is a stroke of its first variant.

using namespace canvora;

namespace {

struct Brush {
    std::string name;
    SampleColors colors;                // of its icon
    std::vector<ListedVariant> variants;
};

// brush "Chalk" color F0F0F0 over 333333 tip=4 spacing=0.2
//     Blunt | size=5..10:pressure
Brush read_brush(const Block& block)
{
    Words headline(block.headline);
    if (!take_word(headline, "brush"))
        fail(block.headline, "a brush begins with: brush \"Name\"");
    Brush brush{next_quoted(headline), {}, {}};
    if (take_word(headline, "color"))
        brush.colors.paint = read_color(headline);
    if (take_word(headline, "over")) {
        brush.colors.ground = read_color(headline);
        brush.colors.striped = take_word(headline, "stripes");
    }
    // Settings in the headline are the starting point of every variant. Size and opacity follow
    // nothing unless the headline or the variant names a source.
    ListedVariant shared;
    shared.method.size_expression = shared.method.opacity_expression = ExpressionSource::none;
    read_settings(headline, shared);
    std::set<std::string> names;
    for (const Line& line : block.body) {
        const size_t bar = line.text.find('|');
        // For "Blunt | size=5" the bar is at 6 and the last letter of the name at 4, so the name
        // is the first 5 characters. Without a bar, end is npos too.
        const size_t end = bar == line.text.npos ? bar : line.text.find_last_not_of(' ', bar - 1);
        // A bar at 0 must be refused here: bar - 1 wraps around, and the search above then covers
        // the whole line. Only spaces before the bar leave end at npos.
        if (bar == 0 || bar == line.text.npos || end == line.text.npos)
            fail(line, "a variant is: Name | settings");
        ListedVariant variant = shared;
        variant.name = line.text.substr(0, end + 1);
        // The set belongs to one brush, so two brushes may both have a variant of the same name.
        if (variant.name.size() > 31 || !names.insert(variant.name).second)
            fail(line, "variants have different names of at most 31 characters");
        Words words(line);
        // Skips the name and the bar, so that read_settings sees only the settings.
        words.rest.remove_prefix(bar + 1);
        read_settings(words, variant);
        // can_paint_with takes a plain BrushVariant, which has no captured bytes, so the global
        // has to hold them before the check.
        captured_dab = variant.captured;
        if (!can_paint_with(variant))
            fail(line, "the program has no such method, stroke or dab");
        brush.variants.push_back(variant);
    }
    return brush;
}

bool write_library(const std::string& path, const std::vector<Brush>& brushes)
{
    std::error_code error;
    // A library left from an earlier run is removed, or its resources could mix with the new ones.
    // That there was none is no error.
    std::filesystem::remove(path, error);
    if (!mtb_create_res_file(path))
        return false;
    const ResFile file = mtb_open_res_file(path, true);
    // Icons are numbered by brush and variants through the whole file. Brushes with two variants
    // and one get pictures 1 and 2, and variants 1, 2 and 3.
    int16_t picture = 1, id = 1;
    for (const Brush& brush : brushes) {
        // The icon is painted from the first variant, so brushes must not be empty; main leaves
        // those out.
        captured_dab = brush.variants.front().captured;
        const SampleStroke sample = paint_sample_stroke(brush.variants.front(), brush.colors);
        std::vector<uint8_t> icon = make_stored_picture(sample.pixels, sample.side, sample.side);
        if (!mtb_add_resource(std::move(icon), type_code("PICT"), picture++, brush.name))
            return false;
        for (const ListedVariant& variant : brush.variants) {
            // A captured dab gets the id of its variant, which is how the two belong together.
            // Hence id goes up only after the variant is added.
            if (!variant.captured.data.empty() &&
                !mtb_add_resource(pack_captured_dab(variant.captured), captured_dab_type, id, brush.name))
                return false;
            if (!mtb_add_resource(write_brush_variant(variant), type_code("QVVG"), id++, brush.name))
                return false;
        }
    }
    // Opening it again, while it may still be written, adds the icons that palettes show.
    const bool good = mtb_update_res_file(file) && open_brush_library_file(path_to_spec(path));
    // The library is closed before the file, and the file is closed even if the update or the
    // opening failed.
    close_brush_library();
    return mtb_close_res_file(file) && good;
}

}  // namespace

int main(int count, char** arguments)
{
    if (count < 3) {
        std::fprintf(stderr, "usage: brush_library OUTPUT.BRS TEXT...\n");
        return 2;
    }
    if (!prepare_to_paint())
        return 1;
    if (count == 4 && std::string_view(arguments[1]) == "--looks")
        return write_looks(std::filesystem::absolute(arguments[2]).string(), arguments[3]) ? 0 : 1;
    std::vector<Brush> brushes;
    // An error ends its own text but not the run: the others are still read, so one run can report
    // an error for each text.
    bool failed = false;
    for (int i = 2; i < count; ++i) {
        try {
            for (const Block& block : read_blocks(arguments[i])) {
                Brush brush = read_brush(block);
                if (!brush.variants.empty())
                    brushes.push_back(std::move(brush));
            }
        } catch (const CompileError& error) {
            std::fprintf(stderr, "%s\n", error.what());
            failed = true;
        }
    }
    if (failed || !write_library(std::filesystem::absolute(arguments[1]).string(), brushes)) {
        std::fprintf(stderr, "%s: not written\n", arguments[1]);
        return 1;
    }
    return 0;
}
