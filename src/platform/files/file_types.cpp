/*
 * Finds the type of a file from its extension or its first bytes, and gives the extension and the
 * filter text that go with a type. Names and types are matched through one constant table, while
 * the bytes are tested against signatures and two header layouts. A type is a four-character code
 * in 32 bits, and 0 means unknown, so a caller can try the name first and read the file only when
 * that gives 0.
 */
#include "platform/files/files.h"

#include "foundation/basics/text.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t filter_text_list = 4096;      // item n belongs to row n of the table

struct TypeRow {
    uint32_t type;
    std::string_view extension;
};

// The position of a row picks its filter text, so a row put in the middle shifts the texts of all
// rows after it unless the string list changes too.
constexpr TypeRow file_types[] = {
    {type_code("RIFF"), "RIF"}, {type_code("TIFF"), "TIF"}, {type_code("PICT"), "PCT"}, {type_code("PCX "), "PCX"},
    {type_code("BMP "), "BMP"}, {type_code("TPIC"), "TGA"}, {type_code("GIFf"), "GIF"}, {type_code("QVPB"), "BRS"},
    {type_code("QVPF"), "FRS"}, {type_code("QVPP"), "PAP"}, {type_code("EPSF"), "EPS"}, {type_code("QVSE"), "SSK"},
    {type_code("LWFN"), "PFB"}, {type_code("QVST"), "SET"}, {type_code("QVBL"), "BLK"}, {type_code("TEXT"), "TXT"},
    {type_code("EPSI"), "EPI"}, {type_code("8BAM"), "8BA"}, {type_code("8BEM"), "8BE"}, {type_code("8BFM"), "8BF"},
    {type_code("8BPI"), "8BP"}, {type_code("8EFF"), "EFF"}, {type_code("8BPS"), "PSD"}, {type_code("PICD"), "POR"},
    {type_code("PCST"), "PCS"}, {type_code("QVFS"), "FRM"}, {type_code("QVGZ"), "GRD"}, {type_code("QVWZ"), "WEV"},
    {type_code("QVLZ"), "LIT"}, {type_code("QVIZ"), "IFC"}, {type_code("AVI "), "AVI"}, {type_code("JPEG"), "JPG"},
    {type_code("K4SD"), "SSD"}, {type_code("PYRA"), "PYR"}, {type_code("ARTF"), "ART"}, {type_code("PATL"), "PTL"},
    {type_code("NOZL"), "NZL"}, {type_code("rsrc"), "RSR"}, {type_code("ART5"), "AI"},  {type_code("ARPI"), "ARP"},
    {type_code("PALF"), "PAL"},
};

// Returns a pointer into the table, not a copy, because filter_text_of_type works out the row
// number from it.
const TypeRow* find_type(uint32_t type)
{
    const auto row = std::find_if(std::begin(file_types), std::end(file_types),
                                  [&](const TypeRow& candidate) { return candidate.type == type; });
    return row == std::end(file_types) ? nullptr : row;
}

// Native documents begin without a signature: a version, a size, flags and a pixel format.
bool is_native_document(std::span<const uint8_t> bytes)
{
    ByteReader in{bytes};
    const uint32_t version = read_u32(in);
    const int16_t height = read_i16(in), width = read_i16(in);
    read_u16(in);
    const int16_t pixel_format = read_i16(in);
    // The fields above take 12 bytes, so with these 52 the header must be 64 bytes long.
    skip_bytes(in, 52);
    const bool known_format = pixel_format == 0 || pixel_format == 1 || pixel_format == 5 || pixel_format == 7
                           || pixel_format == 8;
    return !in.failed && version >= 0x10000 && version < 0x30000 && height > 0 && width > 0 && known_format;
}

// 512 bytes for other programs, the picture's size and rectangle, then its version opcode.
bool is_drawing(std::span<const uint8_t> bytes)
{
    ByteReader in{bytes};
    // The size takes 2 bytes and the rectangle 8, which puts the opcode at offset 522. Version 2
    // fills all four bytes, version 1 only the first two, hence the shift.
    skip_bytes(in, 512 + 10);
    const uint32_t opcode = read_u32(in);
    return !in.failed && (opcode == 0x001102FF || opcode >> 16 == 0x1101);
}

}  // namespace

uint32_t file_type_from_name(std::string_view name)
{
    // Only the last dot counts: "a.b.gif" is looked up as "gif". A name that ends in a dot has an
    // empty extension, which no row matches.
    const size_t dot = name.rfind('.');
    if (dot == name.npos)
        return 0;
    for (const TypeRow& row : file_types)
        if (equal_ignoring_case(name.substr(dot + 1), row.extension))
            return row.type;
    return 0;
}

uint32_t file_type_from_bytes(std::span<const uint8_t> first_bytes)
{
    // The two TIFF signatures contain a zero byte and so need their length; as plain literals they
    // would end there, and "MM" alone would match.
    constexpr struct { std::string_view bytes; uint32_t type; } signatures[] = {
        {{"II*\0", 4}, type_code("TIFF")}, {{"MM\0*", 4}, type_code("TIFF")}, {"\xFF\xD8\xFF", type_code("JPEG")},
        {"GIF8", type_code("GIFf")},       {"8BPS", type_code("8BPS")},       {"%!PS-Adobe", type_code("EPSF")},
        {"CVRS", type_code("rsrc")},
    };
    const std::string_view text(reinterpret_cast<const char*>(first_bytes.data()), first_bytes.size());
    for (const auto& signature : signatures)
        if (text.starts_with(signature.bytes))
            return signature.type;
    // Other formats share this container, so the name at bytes 8 to 11 decides. The length is
    // tested first because substr throws when it starts beyond the end.
    if (text.starts_with("RIFF") && text.size() >= 12 && text.substr(8, 4) == "AVI ")
        return type_code("AVI ");
    // Two letters are too little; the bytes after them are zeros in every such file.
    if (text.starts_with("BM") && text.size() >= 10 && text.substr(6, 4) == std::string_view("\0\0\0\0", 4))
        return type_code("BMP ");
    // These two tests have no real signature to go by, so they come after all the others.
    if (is_native_document(first_bytes))
        return type_code("RIFF");
    return is_drawing(first_bytes) ? type_code("PICT") : 0;
}

std::string extension_of_type(uint32_t type)
{
    const TypeRow* row = find_type(type);
    return row ? std::string(row->extension) : std::string();
}

std::string filter_text_of_type(uint32_t type)
{
    const TypeRow* row = find_type(type);
    // Items count from 1: the TIFF row has index 1 and asks for item 2.
    return row ? mtb_get_indexed_string(filter_text_list, int(row - file_types) + 1) : std::string();
}

}  // namespace canvora
