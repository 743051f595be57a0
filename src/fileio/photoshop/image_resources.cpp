/*
 * Walks the blocks of the image resource section and sorts what it knows into an ImageResources.
 * read_image_resources cuts out the data of a block and passes a copy of its reader on, so a
 * helper that stops early can't shift the start of the next block. Paths take the longest way:
 * read_path gathers subpaths, read_knots fills their points, and add_subpath decides which are
 * holes of others. Short resolution or display data is passed over, while damaged guides or paths
 * make the whole read fail.
 */
#include "fileio/photoshop/image_resources.h"

#include "fileio/formats/pixel_rows.h"
#include "platform/base/bytes.h"
#include "selection/outlines/frisket_geometry.h"

#include <algorithm>

namespace canvora {

namespace {

enum ResourceId {
    resolution_id = 1005, names_id = 1006, displays_id = 1007, guides_id = 1032, first_path_id = 2000, last_path_id = 2998,
};

void read_resolution(ByteReader in, ImageResources& out)
{
    const int32_t per_inch = read_i32(in);      // whatever the unit says
    const int unit = read_u16(in);
    if (!in.failed) {
        out.resolution = float(per_inch) / fixed_one;
        out.per_centimeter = unit == 2;
    }
}

void read_displays(ByteReader in, ImageResources& out)
{
    constexpr size_t record_size = 14;
    // A later block replaces the displays of an earlier one, whereas channel names add up.
    out.channel_displays.clear();
    while (in.rest.size() >= record_size) {
        skip_bytes(in, 2);
        // 65535 / 257 is 255, so the 16-bit range falls exactly on that of a byte.
        const uint32_t red = read_u16(in) / 257, green = read_u16(in) / 257, blue = read_u16(in) / 257;
        skip_bytes(in, 2);
        const int64_t percent = read_u16(in);
        const bool inverted = read_u8(in) != 0;
        skip_bytes(in, 1);
        // 100 percent gives 65536, one more than 16 bits hold, hence the limit; 50 percent gives
        // 32768.
        const uint16_t opacity = uint16_t(std::min<int64_t>(percent * fixed_one / 100, 0xFFFF));
        out.channel_displays.push_back({pixel_of(red, green, blue), opacity, inverted});
    }
}

bool read_guides(ByteReader in, ImageResources& out)
{
    constexpr int per_pixel = 32, guide_size = 5;
    skip_bytes(in, 4);
    const int horizontal = int(read_u32(in) / per_pixel), vertical = int(read_u32(in) / per_pixel);
    // 576 units are 18 pixels. When either distance is below one pixel, there is no grid.
    if (std::min(horizontal, vertical) >= 1)
        out.grid = {horizontal, vertical};
    const uint32_t count = read_u32(in);
    // Dividing the rest, instead of multiplying the count, can't wrap around for a huge count.
    if (in.failed || count > in.rest.size() / guide_size)
        return false;
    for (uint32_t i = 0; i < count; ++i) {
        // Guides fall on whole pixels: 335 / 32 gives 10. The limits keep the product within 32
        // bits.
        const Fixed position = std::clamp(read_i32(in) / per_pixel, -32767, 32767) * fixed_one;
        (read_u8(in) == 0 ? out.vertical_guides : out.horizontal_guides).push_back(position);
    }
    return true;
}

// Both coordinates are 8.24 fractions of the picture's sides, the vertical one first.
FixedPoint photoshop_path_point(ByteReader& in, int height, int width)
{
    const auto coordinate = [&](int64_t side) {
        // Half of 100 pixels: (0x800000 * 100 + 128) >> 8 is 3276800, which is 50 with 16 bits of
        // fraction.
        return Fixed(std::clamp<int64_t>((read_i32(in) * side + 128) >> 8, -INT32_MAX, INT32_MAX));
    };
    const Fixed y = coordinate(height), x = coordinate(width);
    return {x, y};
}

enum PathSelector { closed_subpath = 0, closed_corner = 2, open_subpath = 3, open_corner = 5 };
constexpr size_t path_record_size = 26;

bool read_knots(ByteReader& in, size_t count, int height, int width, std::vector<PathPoint>& path)
{
    if (count > in.rest.size() / path_record_size)
        return false;
    path.resize(count);
    for (size_t i = 0; i < count; ++i) {
        const int selector = read_u16(in);
        // A new subpath before the promised number of knots is damage.
        if (selector == closed_subpath || selector == open_subpath || selector > open_corner)
            return false;
        path[i].flags = selector == closed_corner || selector == open_corner ? corner_path_point : smooth_path_point;
        // A knot holds the control point that arrives, its anchor, and the one that leaves. The
        // arriving one belongs to the segment of the point before: with 4 knots, the first knot's
        // goes to path[3].
        path[(i + count - 1) % count].control2 = photoshop_path_point(in, height, width);
        path[i].anchor = photoshop_path_point(in, height, width);
        path[i].control1 = photoshop_path_point(in, height, width);
    }
    return true;
}

// Needs at least one point, which read_path ensures. A closed subpath that starts inside an
// earlier one becomes its child, turned the opposite way.
void add_subpath(FrisketList& subpaths, Frisket subpath)
{
    flatten_frisket(subpath);
    update_frisket_bounds(subpath);
    const auto around = std::ranges::find_if(subpaths, [&](const Frisket& earlier) {
        return subpath.flags & frisket_path_closed && point_in_frisket(subpath.path[0].anchor, earlier);
    });
    if (around == subpaths.end())
        return subpaths.push_back(std::move(subpath));
    alternate_frisket_orientation(subpath, !frisket_orientation(*around));
    around->children.push_back(std::move(subpath));
}

bool read_path(ByteReader in, const std::string& name, int height, int width, FrisketList& paths)
{
    FrisketList subpaths;
    while (in.rest.size() >= path_record_size) {
        ByteReader record{read_bytes(in, path_record_size)};
        const int selector = read_u16(record);
        if (selector > open_corner)
            continue;
        Frisket subpath;
        // The knots are taken from `in`, not from `record`, so the loop goes on behind them. A
        // knot without a subpath before it is damage.
        if ((selector != closed_subpath && selector != open_subpath)
            || !read_knots(in, read_u16(record), height, width, subpath.path))
            return false;
        subpath.name = cut_text(name, 63);
        subpath.flags = selector == closed_subpath ? frisket_path_closed : 0;
        if (!subpath.path.empty())
            add_subpath(subpaths, std::move(subpath));
    }
    // Not before the end, so that a damaged path adds none of its subpaths.
    paths.splice(paths.end(), subpaths);
    return true;
}

}  // namespace

bool read_image_resources(std::span<const uint8_t> section, int height, int width, ImageResources& out)
{
    // Signature 4, id 2, an empty name with its padding 2, and length 4.
    constexpr size_t smallest_block = 12;
    ByteReader in{section};
    while (in.rest.size() >= smallest_block) {
        const uint32_t signature = read_u32(in);
        const int id = read_u16(in);
        const std::span<const uint8_t> name = read_bytes(in, read_u8(in));
        // Name and length byte together are even: 3 characters need no padding, 4 need one byte.
        skip_bytes(in, 1 - name.size() % 2);
        ByteReader data{read_bytes(in, read_u32(in))};
        // The last block may lack its padding byte without counting as damaged.
        skip_bytes(in, std::min(data.rest.size() % 2, in.rest.size()));
        if (in.failed)
            return false;
        if (signature != type_code("8BIM"))
            continue;
        if (id == resolution_id)
            read_resolution(data, out);
        while (id == names_id && !data.rest.empty())
            out.channel_names.push_back(text_from_stored(read_bytes(data, read_u8(data))));
        if (id == displays_id)
            read_displays(data, out);
        if (id == guides_id && !read_guides(data, out))
            return false;
        if (id >= first_path_id && id <= last_path_id && !read_path(data, text_from_stored(name), height, width, out.paths))
            return false;
    }
    return true;
}

}  // namespace canvora
