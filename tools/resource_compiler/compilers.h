/*
 * Declares the functions that turn blocks of text into resources, gathered in one Compiled that is
 * handed from call to call.
 */
#pragma once
#include "source.h"

// One function for each kind of headline. The words after the kind are still to be read.

void compile_strings(const Block& block, Words& headline, Compiled& out);
// One headline can give up to four ids, for the drawing and its quarter turns.
void compile_cursor(const Block& block, Words& headline, Compiled& out);
void compile_color_cursor(const Block& block, Words& headline, Compiled& out);
void compile_picture(const Block& block, Words& headline, Compiled& out);
void compile_sign(const Block& block, Words& headline, Compiled& out);
void compile_button_face(const Block& block, Words& headline, Compiled& out);
void compile_knob(const Block& block, Words& headline, Compiled& out);
void compile_patterns(const Block& block, Words& headline, Compiled& out);
void compile_density_tables(const Block& block, Words& headline, Compiled& out);
void compile_points(const Block& block, Words& headline, Compiled& out);
void compile_menu(const Block& block, Words& headline, Compiled& out);
// A dialog with popups adds a second resource, ASID, under the id of its DLOG.
void compile_dialog(const Block& block, Words& headline, Compiled& out);
// Ids begin at 1 here, while dialogs and cursors also take negative ones.
void compile_alert(const Block& block, Words& headline, Compiled& out);
void compile_paper(const Block& block, Words& headline, Compiled& out);
void compile_palette(const Block& block, Words& headline, Compiled& out);
void compile_page(const Block& block, Words& headline, Compiled& out);
void compile_palette_block(const Block& block, Words& headline, Compiled& out);
void compile_data(const Block& block, Words& headline, Compiled& out);

// These get no block and can only work on what the Compiled already holds.
void finish_string_lists(Compiled& out);
void finish_palettes(Compiled& out);
