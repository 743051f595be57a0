#pragma once
#include "picture/document/cruiser.h"
#include "platform/base/fixed.h"
#include "platform/files/files.h"

#include <memory>
#include <vector>

// What a transformed floater is rendered from: one picture, or a pyramid in which each level is half
// as large as the one before. Floaters, their copies and undo steps share it, so nobody may change
// its pixels. The levels of a pyramid file are read when they are first needed.

namespace canvora {

struct Picture;

struct PyramidLevel {
    int height = 0, width = 0;
    Owned<Picture> picture;         // null while it is only in the file. Level 0 may have masks and outlines
    int64_t file_offset = 0;        // of its first tile
};

struct TransformSource {
    ~TransformSource();             // closes the file

    std::vector<PyramidLevel> levels;
    bool is_pyramid = false;

    // Of a pyramid file.
    FileRef file = 0;
    FileSpec spec;
    int64_t tile_stride = 0;        // bytes
    Fixed resolution = 0;           // pixels per inch
    int16_t resolution_unit = 1;    // to show it in
};

std::shared_ptr<TransformSource> new_transform_source(Owned<Picture> picture);
// Adds levels until one fits into a tile, or there is no more room. Only for a source that nobody shares yet.
void build_image_pyramid(TransformSource& source);

// Null after a message. May evict.
std::shared_ptr<TransformSource> open_pyramid_file(const FileSpec& spec);
Picture* load_pyramid_level(TransformSource& source, size_t level);
bool read_pyramid_size(FileRef file, int& height, int& width);

// `x` and `y` count in level 0. The fraction of `level` blends two levels, which must be loaded.
uint32_t sample_pyramid(const TransformSource& source, Fixed x, Fixed y, Fixed level);

}  // namespace canvora
