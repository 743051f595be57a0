/*
 * Makes resources that are computed or spelled out byte by byte: density tables, scattered points
 * and free data. Each function reads its headline to the end, fills a ByteWriter and hands the
 * bytes to add_resource, which refuses a type and id already taken. Nothing is added when a line
 * fails on the way.
 */
#include "compilers.h"

#include "platform/base/bytes.h"

#include <algorithm>
#include <cmath>
#include <random>

using namespace canvora;

// density_tables 1 2
//
// How dense paint of each brightness is, and back. Mixing paint adds densities.
void compile_density_tables(const Block& block, Words& headline, Compiled& out)
{
    const int16_t to_density = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    const int16_t to_brightness = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    expect_end(headline);
    if (!block.body.empty())
        fail(block.body[0], "density tables are computed and take no lines");
    constexpr int densities = 10240;
    ByteWriter density, brightness;
    // The 4 keeps the logarithm finite for black. Brightness 0 gives 259 * ln(259 / 4), about
    // 1080, and 255 gives exactly 0.
    for (int value = 0; value < 256; ++value)
        write_u16(density, uint16_t(std::lround(259 * std::log(259.0 / (value + 4)))));
    // The inverse of the formula above: density 0 gives 259 - 4 = 255, and 1080 gives 0. Higher
    // densities would fall below zero and are clamped. The table goes far beyond 1080 because sums
    // of densities are looked up too: nine times black is 9720.
    for (int value = 0; value < densities; ++value)
        write_u8(brightness, uint8_t(std::clamp<long>(std::lround(259 * std::exp(-value / 259.0) - 4), 0, 255)));
    add_resource(out, type_code("DTAB"), to_density, density.bytes, block.headline);
    add_resource(out, type_code("DTAB"), to_brightness, brightness.bytes, block.headline);
}

// points 1 "name" seed 7
//
// 256 points in the unit square. Each is the one of 20 candidates that lies furthest from those
// before it, also across the edges.
void compile_points(const Block& block, Words& headline, Compiled& out)
{
    constexpr int count = 256, candidates = 20;
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    const std::string name = next_quoted(headline);
    // The standard fixes the numbers this generator yields for a seed, so the same headline gives
    // the same points everywhere. Without a seed it is 1.
    std::mt19937 random(take_word(headline, "seed") ? uint32_t(next_number(headline, 0, UINT32_MAX)) : 1);
    expect_end(headline);
    struct Place { uint32_t x, y; };
    std::vector<Place> points;
    ByteWriter data;
    write_i16(data, count);
    while (points.size() < count) {
        Place best = {};
        int64_t most_room = -1;
        for (int i = 0; i < candidates; ++i) {
            const Place place = {uint32_t(random()), uint32_t(random())};
            // The first point has no others to measure against, so its first candidate keeps this
            // value and wins; later ones would need more room, not as much.
            int64_t room = INT64_MAX;
            for (const Place& other : points) {
                // Coordinates are fractions of 2^32. The unsigned difference wraps, and read as
                // signed it is the shorter way, also across an edge: from 0xFFFFFFF0 to 0x10 it is
                // 32, not nearly 2^32. Halving keeps the sum of the squares at 2^61 at most;
                // unhalved it could reach 2^63 and overflow.
                const int64_t dx = int32_t(place.x - other.x) / 2, dy = int32_t(place.y - other.y) / 2;
                room = std::min(room, dx * dx + dy * dy);
            }
            if (room > most_room) {
                most_room = room;
                best = place;
            }
        }
        points.push_back(best);
        // The third number is the same for each point, 2^32 / 256 = 0x01000000, so all of them
        // together make up 2^32.
        for (const uint32_t fraction : {best.x, best.y, uint32_t((1ull << 32) / count)})
            write_u32(data, fraction);
    }
    add_resource(out, type_code("PST2"), id, data.bytes, block.headline, name);
}

// data NETP 0 "name"
//     0102 FFFE               bytes, as hexadecimal digits
//     i16 5 -1  i32 70000     numbers; also u8 and fixed 1.5
//     "RIFF"  field 32 "Oil"  characters; a length byte and characters in a field of 32 bytes
//     zeros 20                // and remarks
void compile_data(const Block& block, Words& headline, Compiled& out)
{
    const std::string type = next_word(headline);
    if (type.empty() || type.size() > 4)
        fail(block.headline, "a type has four characters");
    uint32_t code = 0;
    // The first character lands in the top byte, and short types are filled up with blanks: "ab"
    // becomes 0x61622020.
    for (size_t i = 0; i < 4; ++i)
        code = code << 8 | uint8_t(i < type.size() ? type[i] : ' ');
    const int16_t id = int16_t(next_number(headline, INT16_MIN, INT16_MAX));
    const std::string name = next_quoted(headline);
    expect_end(headline);

    ByteWriter data;
    for (const Line& line : block.body) {
        Words words(line);
        // A form holds for the rest of its line only; the next line starts with hexadecimal bytes
        // again.
        std::string form = "hex";
        while (!at_end(words) && !words.rest.starts_with("//")) {
            if (words.rest[0] == '"') {
                const std::string text = next_quoted(words);
                data.bytes.insert(data.bytes.end(), text.begin(), text.end());
                continue;
            }
            const std::string_view before = words.rest;
            const std::string word = next_word(words);
            if (word == "u8" || word == "i16" || word == "i32" || word == "fixed" || word == "hex") {
                form = word;
            } else if (word == "zeros") {
                write_zeros(data, size_t(next_number(words, 0, 1 << 20)));
            } else if (word == "field") {
                const size_t size = size_t(next_number(words, 1, 256));
                const std::string text = at_end(words) ? std::string() : next_quoted(words);
                // The length byte takes one of the bytes, so a field of 32 holds 31 characters at
                // most.
                if (text.size() >= size)
                    fail(line, "this text needs a field of " + std::to_string(text.size() + 1) + " bytes");
                write_counted_string(data, text, size);
            } else if (form == "hex") {
                // With the digits checked here, stoi below can't throw.
                if (word.size() % 2 != 0 || word.find_first_not_of("0123456789ABCDEFabcdef") != word.npos)
                    fail(line, "\"" + word + "\" is neither a form nor bytes of two hexadecimal digits");
                for (size_t i = 0; i < word.size(); i += 2)
                    write_u8(data, uint8_t(std::stoi(word.substr(i, 2), nullptr, 16)));
            } else if (form == "fixed") {
                size_t used = 0;
                double value = 0;
                // stod throws when there is no number or it is out of range. Then used stays 0,
                // which no word's length equals, and the test below reports it. 1.5 is stored as
                // 98304.
                try {
                    value = std::stod(word, &used);
                } catch (const std::exception&) {
                }
                if (used != word.size() || std::abs(value) >= 32768)
                    fail(line, "\"" + word + "\" is no number from -32768 to 32767");
                write_i32(data, int32_t(std::lround(value * 65536)));
            } else {
                // The word is put back so that next_number can read it again with its range check
                // and "0x". The ranges span signed and unsigned values: for i16, -1 and 65535 give
                // the same two bytes.
                words.rest = before;
                if (form == "u8")
                    write_u8(data, uint8_t(next_number(words, 0, 255)));
                else if (form == "i16")
                    write_u16(data, uint16_t(next_number(words, INT16_MIN, UINT16_MAX)));
                else
                    write_u32(data, uint32_t(next_number(words, INT32_MIN, UINT32_MAX)));
            }
        }
    }
    add_resource(out, code, id, data.bytes, block.headline, name);
}
