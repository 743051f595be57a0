/*
 * Finds the directory that describes the full image and reads values from it on demand.
 * read_tiff_directory settles the byte order, then follows the chain of directories, replacing the
 * entries each time, until one is neither reduced nor a mask. An entry records where its values
 * lie, not the values themselves; tiff_values seeks there, so each lookup moves the reader.
 */
#include "fileio/formats/tiff_directory.h"

#include <set>

namespace canvora {

constexpr Outcome no_full_image = 36, not_a_tiff = 40;
constexpr size_t entry_size = 12;

static uint32_t number_at(const TiffDirectory& directory, const uint8_t* bytes, size_t size)
{
    uint32_t value = 0;
    // Takes the highest byte first: 01 02 is 258 in a big-endian file and 513 in the other kind.
    for (size_t i = 0; i < size; ++i)
        value = value << 8 | bytes[directory.big_endian ? i : size - 1 - i];
    return value;
}

// Returns 0 at the end of the file.
static uint32_t read_number(BufferedReader& file, const TiffDirectory& directory, size_t size)
{
    const std::span<const uint8_t> bytes = take_buffered(file, size);
    return number_at(directory, bytes.data(), bytes.size());
}

static bool read_entries(BufferedReader& file, TiffDirectory& directory)
{
    enum Type { byte = 1, ascii = 2, short_number = 3, rational = 5 };
    directory.entries.clear();
    for (uint32_t left = read_number(file, directory, 2); left > 0; --left) {
        const std::span<const uint8_t> bytes = take_buffered(file, entry_size);
        if (bytes.empty())
            return false;
        const uint32_t tag = number_at(directory, &bytes[0], 2), type = number_at(directory, &bytes[2], 2);
        TiffDirectory::Entry entry;
        entry.value_size = type == byte || type == ascii ? 1 : type == short_number ? 2 : 4;
        // 64 bits, because a damaged count near 2^32, doubled and multiplied by the value size,
        // would overflow 32.
        entry.count = int64_t(number_at(directory, &bytes[4], 4)) * (type == rational ? 2 : 1);
        const bool in_entry = entry.count * entry.value_size <= 4;
        // Up to four bytes of values stand in the entry itself, whose last four bytes were just
        // read; otherwise those bytes give the position. Two short numbers fit, three do not.
        entry.position = in_entry ? buffered_position(file) - 4 : number_at(directory, &bytes[8], 4);
        if (tag >= tag_new_subfile_type && tag <= tag_tile_width)
            directory.entries[uint16_t(tag)] = entry;
    }
    return !directory.entries.empty();
}

Outcome read_tiff_directory(BufferedReader& file, TiffDirectory& directory)
{
    constexpr uint32_t reduced_or_mask = 1 | 4;
    constexpr size_t most_directories = 1000;
    const uint32_t order = read_number(file, directory, 2);
    // Both marks consist of two equal bytes, so they read the same before the byte order is known.
    // The 42 behind them already depends on it.
    directory.big_endian = order == ('M' << 8 | 'M');
    if ((!directory.big_endian && order != ('I' << 8 | 'I')) || read_number(file, directory, 2) != 42)
        return not_a_tiff;
    std::set<uint32_t> visited;
    uint32_t offset = read_number(file, directory, 4);
    // A chain that leads back to a directory already seen ends here, as does an overlong one.
    while (offset != 0 && visited.insert(offset).second && visited.size() <= most_directories) {
        seek_buffered(file, offset);
        if (!read_entries(file, directory))
            break;
        // Has to come before the tags are looked up: the offset of the next directory follows the
        // last entry, and tiff_value moves the reader away.
        offset = read_number(file, directory, 4);
        if (tiff_value(file, directory, tag_subfile_type, 1) == 1
            && !(tiff_value(file, directory, tag_new_subfile_type, 0) & reduced_or_mask))
            return read_well;
    }
    return no_full_image;
}

std::vector<uint32_t> tiff_values(BufferedReader& file, const TiffDirectory& directory, TiffTag tag, int64_t most)
{
    const auto found = directory.entries.find(tag);
    if (found == directory.entries.end())
        return {};
    const auto [size, count, position] = found->second;
    seek_buffered(file, position);
    // `most` limits what a false count can ask for. The size is 1, 2 or 4 from read_entries, so
    // the division below is sound.
    const std::span<const uint8_t> bytes = take_buffered(file, size_t(std::min(count, most)) * size);
    std::vector<uint32_t> values(bytes.size() / size);
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = number_at(directory, &bytes[i * size], size);
    return values;
}

uint32_t tiff_value(BufferedReader& file, const TiffDirectory& directory, TiffTag tag, uint32_t otherwise)
{
    const std::vector<uint32_t> values = tiff_values(file, directory, tag, 1);
    return values.empty() ? otherwise : values[0];
}

}  // namespace canvora
