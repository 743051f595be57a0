/*
 * Turns each headline of a text into a stored look: a short script of brush state, and a picture
 * under the same id. write_looks registers what the scripts need, opens the libraries and hands
 * every block to add_look. That sets up the program's current color, nozzle, brush and paper as a
 * user would, then records them. All of this is global state, so each look has to set everything
 * it depends on.
 */
#include "looks.h"

#include "brush/dabs/dab_set.h"
#include "brush/looks/look_library.h"
#include "brush/looks/look_sample.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/paper_library.h"
#include "brush/register_brush.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_state.h"
#include "foundation/files/program_files.h"
#include "materials/images/nozzle_library.h"
#include "script/recorder/recording.h"
#include "script/sessions/script_library.h"
#include "shell/documents/document_scripts.h"
#include "variant_lines.h"

#include <cmath>
#include <cstdio>
#include <numbers>

using namespace canvora;

// From the lower left to the upper right, pressed hardest in its middle.
static std::vector<StrokePoint> wave()
{
    constexpr int steps = 60;
    const auto fixed = [](double value) { return Fixed(std::lround(value * fixed_one)); };
    std::vector<StrokePoint> points;
    for (int i = 0; i <= steps; ++i) {
        const double way = double(i) / steps, turn = way * std::numbers::pi;
        // The wave goes from (18, 98) through (65, 64) to (112, 30). Pressure starts at 0.4; in
        // the middle 0.4 + 0.8 would be 1.2, so it is held at 1.
        points.push_back({.x = fixed(18 + 94 * way), .y = fixed(98 - 68 * way - 38 * std::sin(2 * turn)), .time = 2 * i,
                          .pressure = fixed(std::min(1.0, 0.4 + 0.8 * std::sin(turn)))});
    }
    return points;
}

static void add_look(const Line& line)
{
    Words words(line);
    const bool is_look = take_word(words, "look");
    const std::string name = next_quoted(words), brush = next_quoted(words), variant = next_quoted(words),
                      paper = next_quoted(words);
    // Percent become a fixed-point factor: 100 gives fixed_one, 50 half of it.
    const Fixed scale = Fixed(next_number(words, 25, 400) * fixed_one / 100);
    if (!is_look || !take_word(words, "color"))
        fail(line, "a look is: look \"Name\" \"Brush\" \"Variant\" \"Paper\" PERCENT color RRGGBB");
    set_paint_color(read_color(words));
    use_nozzle(nullptr);                // other looks leave the user's nozzle alone
    // The nozzle is optional. Its percentage is read only once the name was found, since && stops
    // at the first failure.
    if (take_word(words, "nozzle") && !(choose_record_item(nozzle_library, next_quoted(words)) &&
                                        set_nozzle_scale(Fixed(next_number(words, 25, 400) * fixed_one / 100))))
        fail(line, "there is no such nozzle");
    // The order counts: the variant is loaded before the rest of the line changes it, and the
    // paper is chosen before its scale is set.
    if (!select_brush_variant_by_names({brush_library.file, brush, variant}, true) || !set_current_paper(paper) ||
        !set_paper_scale(scale))
        fail(line, "there is no such variant or paper");
    // read_settings works on a ListedVariant, so the brush just selected goes through one. The
    // words left on the line override its settings, and those not named stay as the library has
    // them.
    ListedVariant changed;
    static_cast<BrushSettings&>(changed) = current_brush;
    read_settings(words, changed);
    current_brush = changed;
    (void)build_dab_set(current_brush.dab);
    // The script holds no strokes, only the state that put_brush_state writes from the current
    // brush, so it must come after all the choices above.
    std::unique_ptr<Recording> script = create_recording_stream(SessionKind::brush_look);
    put_brush_state(*script);
    const int id = store_recorded_session(std::move(script), name);
    // The id ties the picture to the script just stored; a negative one means that there is no
    // script to add it to.
    if (id < 0 || !store_brush_look_picture(id, name))
        fail(line, "the look can't be stored");
}

bool write_looks(const std::string& library_path, const std::string& text_path)
{
    register_brush();
    register_nozzle_library();
    register_document_scripts();        // a look also names the tool
    look_sample.points = wave();
    brush_look_library = mtb_open_res_file(library_path, true);
    // The first error ends the whole run, so looks further down the text aren't tried.
    try {
        if (brush_look_library == no_res_file || !open_brush_library_file(path_to_spec(program_folder() + "Canvora.BRS")))
            throw CompileError(library_path + ": can't be opened, or Canvora.BRS is missing");
        if (!open_record_library(nozzle_library, path_to_spec(program_folder() + "Canvora.NZL")))
            throw CompileError("Canvora.NZL: can't be opened");
        // Only headlines count here; lines in the body of a block are not looked at.
        for (const Block& block : read_blocks(text_path))
            add_look(block.headline);
    } catch (const CompileError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return false;
    }
    return mtb_close_res_file(brush_look_library);
}
