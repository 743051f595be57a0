#pragma once
#include "picture/pixels/pic.h"
#include "platform/files/resources.h"
#include "resource_compiler/source.h"

// Each kind of block in the texts has a function that makes its material. They throw CompileError.

struct Output {
    std::string folder;                 // ends in '/'
    canvora::ResFile settings = canvora::no_res_file;
    std::vector<std::unique_ptr<canvora::Pic>> samples;     // for the sheet; null begins a new row
};

// `headline` stands after the word that tells the kind.
void make_gradation(const Block& block, Words& headline, Output& out);
void make_weave(const Block& block, Words& headline, Output& out);
void make_color_set(const Block& block, Words& headline, Output& out);

uint32_t next_color(Words& words);      // six hexadecimal digits
double next_real(Words& words, double lowest, double highest);
std::string next_item_name(Words& words);       // in quotes

// The samples side by side, as a PPM file.
bool write_sheet(const std::string& path, const Output& out);
