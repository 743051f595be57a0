/*
 * Builds files of other formats in memory, opens them through the importer and hands tests the
 * resulting pixels, masks and messages. Pieces of bytes are joined with + or patched, then import
 * writes them to disk and opens them by type. The message list is shared: import clears it, so
 * told judges the latest import.
 */
#pragma once
#include "fileio/documents.h"
#include "fileio/documents/open_document.h"
#include "platform/base/bytes.h"

// Files of other programs, as samples or written out byte by byte.
namespace canvora {

// Argument-dependent lookup doesn't search canvora for a std::vector, so users need to be in the
// namespace or have a using directive.
inline std::vector<uint8_t> operator+(std::vector<uint8_t> a, const std::vector<uint8_t>& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

struct ImportedFiles : NativeDocuments {
    using Pixels = std::vector<uint32_t>;

    static Bytes text(std::string_view characters) { return {characters.begin(), characters.end()}; }
    // Numbers of `size` bytes each.
    static Bytes big(size_t size, std::initializer_list<int64_t> values)
    {
        ByteWriter out;
        for (const int64_t value : values)
            write_big_endian(out, uint32_t(value), size);
        return out.bytes;
    }
    static Bytes little(size_t size, std::initializer_list<int64_t> values)
    {
        Bytes bytes = big(size, values);
        // Reverses each value in place: 40 in 4 bytes goes from 00 00 00 28 to 28 00 00 00.
        for (size_t i = 0; i < bytes.size(); i += size)
            std::reverse(bytes.data() + i, bytes.data() + i + size);
        return bytes;
    }
    static Bytes changed(Bytes bytes, size_t offset, const Bytes& part)
    {
        std::ranges::copy(part, &bytes.at(offset));
        return bytes;
    }
    static Bytes sample(const std::string& name)
    {
        std::ifstream file(std::filesystem::path(__FILE__).parent_path() / "samples" / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Only the extension of the name counts.
    static FileSpec file_of(const std::string& name, const Bytes& bytes)
    {
        const std::string file = user_data_folder() + "file." + name;
        // The temporary stream closes at the end of this statement, so the bytes are written out
        // before the file is opened.
        std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        return path_to_spec(file);
    }
    static Owned<Picture> import(const std::string& name, const Bytes& bytes)
    {
        texts.clear();
        return open_document_by_type(file_of(name, bytes));
    }
    // The one message begins with that text, up to its parameter.
    static bool told(int message)
    {
        const std::string expected = mtb_get_indexed_string(general_strings, message);
        // Without a '^' the whole text is compared. An empty one is refused, since any string
        // starts with it.
        return !expected.empty() && texts.size() == 1 && texts[0].starts_with(expected.substr(0, expected.find('^')));
    }

    static Pixels row_of(const Picture& picture, int y)
    {
        Pixels row(size_t(picture.width));
        read_tiled_row(picture.image, y, 0, row);
        return row;
    }
    static Bytes mask_row_of(const Picture& picture, const MaskPlane& mask, int y)
    {
        Bytes row(size_t(picture.width));
        read_plane_row(mask.plane, y, 0, row);
        return row;
    }
    static Pixels grays(std::initializer_list<uint32_t> values, uint32_t top = 0xFF000000)
    {
        Pixels pixels;
        for (const uint32_t value : values)
            pixels.push_back(top | value * 0x010101);
        return pixels;
    }
};

}  // namespace canvora
