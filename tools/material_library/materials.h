#pragma once
#include "brush/nozzles/nozzle.h"
#include "images/language.h"
#include "materials/records/item_pictures.h"
#include "picture/pixels/pic.h"
#include "platform/files/resources.h"
#include "resource_compiler/source.h"

// Each kind of block in the texts has a function that makes its material. They throw CompileError.

// A pattern, nozzle or floater that waits to be written.
struct LibraryItem {
    uint32_t type = 0;                  // of its library's file
    std::string name;
    canvora::Owned<canvora::Cruiser> object;
    std::vector<uint32_t> preview;
    canvora::NozzleSettings nozzle = {};
};

struct Output {
    std::string folder;                 // ends in '/'
    canvora::ResFile settings = canvora::no_res_file;
    Figures figures;
    std::vector<LibraryItem> images;
    std::vector<std::unique_ptr<canvora::Pic>> samples;     // for the sheet; null begins a new row
};

// `headline` stands after the word that tells the kind.
void make_gradation(const Block& block, Words& headline, Output& out);
void make_weave(const Block& block, Words& headline, Output& out);
void make_color_set(const Block& block, Words& headline, Output& out);
void make_texture(const Block& block, Words& headline, Output& out);
void make_figure(const Block& block, Words& headline, Output& out);
void make_pattern(const Block& block, Words& headline, Output& out);
void make_nozzle(const Block& block, Words& headline, Output& out);
void make_floater(const Block& block, Words& headline, Output& out);

bool write_image_libraries(const Output& out);

uint32_t next_color(Words& words);      // six hexadecimal digits
double next_real(Words& words, double lowest, double highest);
std::string next_item_name(Words& words);       // in quotes

// The samples side by side, as a PPM file.
bool write_sheet(const std::string& path, const Output& out);
