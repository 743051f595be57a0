#pragma once
#include "foundation/files/byte_order.h"
#include "platform/base/bytes.h"

#include <algorithm>
#include <bit>
#include <initializer_list>

// What the layouts of byte_order.cpp are written with. Offsets and lengths are in bytes; a
// field that isn't wholly inside the data stays as it is.

namespace canvora {

struct RecordFields {
    std::span<uint8_t> data;
    RecordWay way = RecordWay::to_memory;
};

inline int64_t size_of(const RecordFields& r) { return int64_t(r.data.size()); }

inline void convert_field(RecordFields& r, int64_t offset, int64_t width)
{
    if (std::endian::native == std::endian::little && offset >= 0 && offset + width <= size_of(r))
        std::reverse(r.data.begin() + offset, r.data.begin() + offset + width);
}

inline void words(RecordFields& r, std::initializer_list<int> offsets)
{
    for (int offset : offsets)
        convert_field(r, offset, 2);
}

inline void longs(RecordFields& r, std::initializer_list<int> offsets)
{
    for (int offset : offsets)
        convert_field(r, offset, 4);
}

// Whole words of a stretch that may reach beyond the data.
inline void word_run(RecordFields& r, int64_t start, int64_t length)
{
    for (int64_t end = std::min(start + length, size_of(r)); start + 2 <= end; start += 2)
        convert_field(r, start, 2);
}

inline void long_run(RecordFields& r, int64_t start, int64_t length)
{
    for (int64_t end = std::min(start + length, size_of(r)); start + 4 <= end; start += 4)
        convert_field(r, start, 4);
}

// Red, green and blue, or the sides of a rectangle.
inline void color(RecordFields& r, int64_t offset)
{
    for (int i = 0; i < 3; ++i)
        convert_field(r, offset + 2 * i, 2);
}
inline void colors(RecordFields& r, int64_t offset, int count, int step = 12)
{
    for (int i = 0; i < count; ++i)
        color(r, offset + i * step);
}
inline void rectangle(RecordFields& r, int64_t offset)
{
    for (int i = 0; i < 4; ++i)
        convert_field(r, offset + 2 * i, 2);
}

// A count or kind that decides what else is converted: its value is the one in memory,
// whichever way the record goes.
inline int16_t deciding_word(RecordFields& r, int64_t offset)
{
    if (r.way == RecordWay::to_disk) {
        const int16_t value = get_field<int16_t>(r.data, size_t(offset));
        convert_field(r, offset, 2);
        return value;
    }
    convert_field(r, offset, 2);
    return get_field<int16_t>(r.data, size_t(offset));
}

// The same records one after the other, at most `count` and as far as the data goes. The
// action converts one, given as a record of its own.
template <class Action> void each_entry(RecordFields& r, int64_t start, int64_t count, int64_t size, Action action)
{
    for (int64_t i = 0; i < count && start < size_of(r); ++i, start += size) {
        RecordFields entry{r.data.subspan(size_t(start), size_t(std::min(size, size_of(r) - start))), r.way};
        action(entry);
    }
}

// Only whole records, from `start` to the end.
template <class Action> void whole_entries(RecordFields& r, int64_t start, int64_t size, Action action)
{
    each_entry(r, start, (size_of(r) - start) / size, size, action);
}

struct RecordLayout {
    uint32_t type;
    void (*convert)(RecordFields& record);
};

std::span<const RecordLayout> settings_layouts();       // preferences, interface records and document chunks
std::span<const RecordLayout> material_layouts();       // brushes, papers, gradations and their libraries
std::span<const RecordLayout> picture_layouts();
std::span<const RecordLayout> effect_layouts();

}  // namespace canvora
