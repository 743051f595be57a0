/*
 * Keeps the one Appearance that palettes are drawn with, and turns it into resource records and
 * back. The preferences and interface files hold the same three records, so loading and saving
 * share one reader and one writer. Loading preferences fills gaps with factory values, while an
 * interface file must be complete before it replaces anything. New textures can also be made from
 * the current paper or from a picture. After the appearance changes, redraw_interface must run,
 * because it passes on the desk color and invalidates the windows.
 */
#include "palettes/appearance.h"

#include "color/active_colors.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "picture/document/picture.h"
#include "picture/pixels/pic.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/resources.h"
#include "platform/windows/windows.h"
#include "shell/events/window_object.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace canvora {

Appearance appearance;

// Both textures have the same type and differ by id; the measures and colors have a type of their
// own, so their id 0 doesn't collide with the palette's.
static constexpr uint32_t texture_type = type_code("K3BP"), info_type = type_code("K3IN");
static constexpr int16_t palette_id = 0, drawer_id = 7, info_id = 0;
static constexpr size_t texture_header = 14, info_size = 20;
static constexpr int could_not_save = 623;

static Texture gray_texture(std::span<const uint32_t> pixels)
{
    return {true, 0, 0, look::texture_side, look::texture_side, {pixels.begin(), pixels.end()}};
}

Appearance factory_appearance()
{
    Appearance made;
    made.palette = gray_texture(look::palette_texture());
    made.drawer = gray_texture(look::drawer_texture());
    return made;
}

// Records are in memory order here; see byte_order.h.

static std::optional<Texture> read_texture(std::span<const uint8_t> data)
{
    // The gray flag is at 0, the two colors at 2 and 6, height at 10, width at 12, and the pixels
    // follow from 14.
    Texture texture;
    texture.gray = get_field<uint8_t>(data, 0) != 0;
    texture.first_color = get_field<uint32_t>(data, 2);
    texture.second_color = get_field<uint32_t>(data, 6);
    texture.height = get_field<int16_t>(data, 10);
    texture.width = get_field<int16_t>(data, 12);
    // The size must match exactly: a gray texture of 2 by 3 takes 14 + 6 = 20 bytes, one in colors
    // 14 + 24 = 38. Sides are at most 32767, so their product still fits an int before it is
    // widened.
    const int64_t pixel_size = texture.gray ? 1 : 4;
    if (texture.height <= 0 || texture.width <= 0
        || int64_t(data.size()) != int64_t(texture_header) + texture.height * texture.width * pixel_size)
        return std::nullopt;
    texture.pixels.resize(size_t(texture.height) * texture.width);
    for (size_t i = 0; i < texture.pixels.size(); ++i) {
        // A gray byte is repeated in all three channels, 0x80 becoming 0x808080. The top byte of a
        // color is dropped to keep pixels in the form 0x00RRGGBB.
        texture.pixels[i] = texture.gray ? data[texture_header + i] * 0x010101u
                                         : get_field<uint32_t>(data, texture_header + 4 * i) & 0xFFFFFF;
    }
    return texture;
}

// The inverse of read_texture, with the same offsets. Byte 1 holds the opposite of the gray flag,
// and read_texture doesn't look at it. The sides are stored in 16 bits, so they must not exceed
// 32767.
static std::vector<uint8_t> texture_record(const Texture& texture)
{
    const size_t pixel_size = texture.gray ? 1 : 4;
    std::vector<uint8_t> data(texture_header + texture.pixels.size() * pixel_size);
    set_field<uint8_t>(data, 0, texture.gray);
    set_field<uint8_t>(data, 1, !texture.gray);
    set_field<uint32_t>(data, 2, texture.first_color);
    set_field<uint32_t>(data, 6, texture.second_color);
    set_field<int16_t>(data, 10, int16_t(texture.height));
    set_field<int16_t>(data, 12, int16_t(texture.width));
    for (size_t i = 0; i < texture.pixels.size(); ++i) {
        // A gray texture keeps just the lowest channel, so `gray` may be set only when the three
        // channels of every pixel are equal.
        if (texture.gray)
            data[texture_header + i] = uint8_t(texture.pixels[i]);
        else
            set_field<uint32_t>(data, texture_header + 4 * i, texture.pixels[i]);
    }
    return data;
}

// Six 16-bit measures fill bytes 0 to 11, and the colors follow at 12 and 16, which makes 20. With
// another size `out` stays untouched.
static bool read_info(std::span<const uint8_t> data, Appearance& out)
{
    if (data.size() != info_size)
        return false;
    for (size_t i = 0; i < out.measures.size(); ++i)
        out.measures[i] = get_field<int16_t>(data, 2 * i);
    out.highlight_color = get_field<uint32_t>(data, 12) & 0xFFFFFF;
    out.desk_color = get_field<uint32_t>(data, 16) & 0xFFFFFF;
    return true;
}

static std::vector<uint8_t> info_record(const Appearance& from)
{
    std::vector<uint8_t> data(info_size);
    for (size_t i = 0; i < from.measures.size(); ++i)
        set_field<int16_t>(data, 2 * i, from.measures[i]);
    set_field<uint32_t>(data, 12, from.highlight_color);
    set_field<uint32_t>(data, 16, from.desk_color);
    return data;
}

// Of the current file. True when all parts were there and good; the others stay as they are.
static bool read_appearance(Appearance& out)
{
    // A missing resource becomes an empty span, whose size fits neither kind of record.
    const auto data = [](uint32_t type, int16_t id) {
        const Resource* resource = mtb_get_resource(type, id);
        return resource ? std::span<const uint8_t>(resource->data) : std::span<const uint8_t>();
    };
    std::optional<Texture> palette = read_texture(data(texture_type, palette_id));
    std::optional<Texture> drawer = read_texture(data(texture_type, drawer_id));
    // read_info stands first because && would skip it after a bad texture, and its values are to
    // be taken even then.
    const bool complete = read_info(data(info_type, info_id), out) && palette && drawer;
    if (palette)
        out.palette = std::move(*palette);
    if (drawer)
        out.drawer = std::move(*drawer);
    return complete;
}

// Stops at the first record that can't be added, so after false the file may hold some of the
// three.
static bool add_appearance(const Appearance& from)
{
    return mtb_add_resource(texture_record(from.palette), texture_type, palette_id, "")
        && mtb_add_resource(texture_record(from.drawer), texture_type, drawer_id, "")
        && mtb_add_resource(info_record(from), info_type, info_id, "");
}

void load_appearance()
{
    ResFileScope preferences(prefs_res_file);
    // Factory values come first: whatever read_appearance doesn't find keeps them, so its result
    // isn't needed here.
    appearance = factory_appearance();
    read_appearance(appearance);
    redraw_interface();
}

bool save_appearance()
{
    ResFileScope preferences(prefs_res_file);
    add_appearance(appearance);
    return write_preferences();
}

void redraw_interface()
{
    // Both globals take the desk color. They are set before the windows are invalidated, so that
    // the coming redraw uses them.
    paper_color = desk_color = appearance.desk_color;
    for (Window* window : window_list()) {
        if (is_document_window(window) || is_floating_window(window))
            invalidate_window(window);
    }
}

// The mean of the channel that `shift` selects: 16 for red, 8 for green, 0 for blue. Adding half
// the count rounds to nearest, so 10 and 11 give (21 + 1) / 2 = 11. No pixels give 0, as the
// divisor is at least 1.
static int mean_level(std::span<const uint32_t> pixels, int shift)
{
    uint64_t sum = 0;
    for (const uint32_t pixel : pixels)
        sum += pixel >> shift & 255;
    return int((sum + pixels.size() / 2) / std::max<size_t>(pixels.size(), 1));
}

// A few levels above and below the ground, so that labels on it stay readable.
static std::optional<Texture> grain_on_ground(const Texture& ground)
{
    constexpr int depth = 8;
    const std::unique_ptr<GrayPic> grain = copy_paper_to_gray_pic();
    if (!grain)
        return std::nullopt;
    // Widened to 32 bits so that mean_level can take them; with shift 0 it reads the gray level
    // itself.
    const std::vector<uint32_t> levels(grain->pixels.begin(), grain->pixels.end());
    const int middle = mean_level(levels, 0);
    const std::array<int, 3> color = {mean_level(ground.pixels, 16), mean_level(ground.pixels, 8), mean_level(ground.pixels, 0)};
    // Each channel gets the same step below, so a ground whose mean is gray gives gray pixels and
    // can be stored in 8 bits.
    Texture texture{color[0] == color[1] && color[1] == color[2], 0, 0, grain->bounds.bottom, grain->bounds.right, {}};
    for (const uint32_t level : levels) {
        // The distance from the paper's mean is scaled from 255 down to 8: with a middle of 100,
        // level 228 gives 128 * 8 / 255, rounded to 4.
        const int step = int(std::lround(double(int(level) - middle) * depth / 255));
        uint32_t pixel = 0;
        for (const int part : color)
            pixel = pixel << 8 | uint32_t(std::clamp(part + step, 0, 255));
        texture.pixels.push_back(pixel);
    }
    return texture;
}

std::optional<Texture> texture_of_paper(bool in_colors, const Texture& ground)
{
    if (!in_colors)
        return grain_on_ground(ground);
    // Read once, so that the colors noted in the texture are those it was rendered with.
    const uint32_t current = current_color(), background = background_color();
    std::unique_ptr<Pic> colored = render_paper_to_pic(current, background);
    if (!colored)
        return std::nullopt;
    return Texture{false, current, background, colored->bounds.bottom, colored->bounds.right, std::move(colored->pixels)};
}

std::optional<Texture> texture_of_picture(const Picture& picture)
{
    constexpr int largest_side = 1024;  // hardly a palette shows more
    // Each side is limited by itself, without scaling: a picture 3000 wide and 800 high gives a
    // texture of 1024 by 800.
    const int height = std::min(picture.height, largest_side), width = std::min(picture.width, largest_side);
    std::unique_ptr<Pic> pic = new_pic(height, width);
    if (!pic)
        return std::nullopt;
    for (int row = 0; row < height; ++row)
        read_tiled_row(picture.image, row, 0, std::span(pic->pixels).subspan(size_t(row) * width, size_t(width)));
    for (uint32_t& pixel : pic->pixels)
        pixel &= 0xFFFFFF;              // the top byte is the selection
    return Texture{false, 0, 0, height, width, std::move(pic->pixels)};
}

bool load_interface_file(const FileSpec& spec)
{
    ResFileScope current(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(file_path(spec), false);
    // Read into a separate object, since read_appearance may fill some parts and still fail. The
    // one in use is replaced only when all were good.
    Appearance read;
    const bool good = file != no_res_file && read_appearance(read);
    mtb_close_res_file(file);
    if (!good) {
        show_message_with(file_not_opened, spec.name);
        return false;
    }
    appearance = std::move(read);
    redraw_interface();
    return true;
}

// A new file, so that nothing of an old one remains in it.
bool save_interface_file(const FileSpec& spec)
{
    ResFileScope current(mtb_current_res_file());
    std::error_code error;
    const std::string path = new_file_path(spec), fresh = path + ".part";
    // A leftover of the same name is removed first. The records go to this neighbor, so the file
    // at `path` stays as it was until the rename.
    std::filesystem::remove(fresh, error);
    const ResFile file = mtb_create_res_file(fresh) ? mtb_open_res_file(fresh, true) : no_res_file;
    bool good = file != no_res_file && add_appearance(appearance);
    // Closing stands before `good` in the && so that it happens after a failure too. It also has
    // to come before the rename, and its own failure counts.
    good = mtb_close_res_file(file) && good;
    if (good)
        std::filesystem::rename(fresh, path, error);
    if (good && !error)
        return true;
    // Reached after any failure, the rename's included, so that no partial file stays behind.
    std::filesystem::remove(fresh, error);
    show_message_with(could_not_save, spec.name);
    return false;
}

}  // namespace canvora
