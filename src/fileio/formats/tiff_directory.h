#pragma once
#include "fileio/formats/import.h"

#include <map>

// The directory of a TIFF file: the tags that describe one image.

namespace canvora {

enum TiffTag : uint16_t {
    tag_new_subfile_type = 254, tag_subfile_type = 255, tag_width = 256, tag_height = 257, tag_bits_per_sample = 258,
    tag_compression = 259, tag_photometric = 262, tag_fill_order = 266, tag_strip_offsets = 273, tag_samples_per_pixel = 277,
    tag_rows_per_strip = 278, tag_strip_byte_counts = 279, tag_x_resolution = 282, tag_planar_configuration = 284,
    tag_resolution_unit = 296, tag_predictor = 317, tag_color_map = 320, tag_tile_width = 322,
};

struct TiffDirectory {
    struct Entry {
        uint32_t value_size = 0;    // bytes; a fraction counts as two values
        int64_t count = 0;
        int64_t position = 0;       // of the values in the file
    };
    bool big_endian = false;
    std::map<uint16_t, Entry> entries;
};

// Finds the first image of full resolution.
Outcome read_tiff_directory(BufferedReader& file, TiffDirectory& directory);

// At most `most` values. None when the tag is absent or they lie outside the file. Both move the reader.
std::vector<uint32_t> tiff_values(BufferedReader& file, const TiffDirectory& directory, TiffTag tag, int64_t most);
uint32_t tiff_value(BufferedReader& file, const TiffDirectory& directory, TiffTag tag, uint32_t otherwise);    // the first

}  // namespace canvora
