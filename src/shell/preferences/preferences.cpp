/*
 * Loads the program's preferences from records of the preferences file, saves them there, and
 * hands them to the parts of the program that keep copies. The general record has a fixed layout
 * of 431 bytes, which read_general_prefs and general_prefs_record must agree on offset by offset.
 * Values out of range are replaced while reading, so the rest of the program can rely on the
 * ranges. The undo levels and the library address have small records of their own. Saving goes
 * through save_record, which adds the record and writes the file.
 */
#include "shell/preferences/preferences.h"

#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "script/recorder/recording.h"
#include "shell/events/window_object.h"
#include "shell/preferences/preferences_file.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>
#include <array>
#include <span>

// Records of the preferences file. They have been the same for long: numbers stand in the
// order of the machine, except for the one of the brush cursor.

namespace canvora {

GeneralPrefs general_prefs;
std::string library_address;

namespace {

constexpr uint32_t general_type = type_code("PTRP"), undo_type = type_code("UNPR"), internet_type = type_code("INET");
constexpr int16_t general_id = 2, old_general_id = 1, undo_id = 0, internet_id = 1;
constexpr int default_library_address = 37;
constexpr size_t general_size = 431;
constexpr uint8_t least_version = 5, discarded = 0x04;      // in the byte of the flags

constexpr size_t name_size = 64;
// Each name takes 64 bytes from its offset. The gap after the first one, from 68 to 164, holds the
// word of options at 68 and the swap volume from 132.
constexpr struct {
    size_t offset;
    std::string GeneralPrefs::*name;
    int default_name;                   // in string list 3
} file_names[] = {
    {4, &GeneralPrefs::paper_library, 4},
    {164, &GeneralPrefs::brush_library, 2},
    {228, &GeneralPrefs::path_library, 6},
    {292, &GeneralPrefs::floater_library, 27},
    {356, &GeneralPrefs::color_set, 29},
};

// `flags` are bits of byte 1, `options` bits of the word at 68. In the flag byte 0x04 is taken by
// `discarded`, and 0x20 and 0x40 by the color layout.
constexpr struct {
    uint8_t bit;
    bool GeneralPrefs::*on;
} flags[] = {
    {0x01, &GeneralPrefs::marker_follows_clone_source},
    {0x02, &GeneralPrefs::no_idle_writes},
    {0x08, &GeneralPrefs::full_detail_when_reduced},
    {0x10, &GeneralPrefs::warn_when_stroke_misses},
}, options[] = {
    {0x01, &GeneralPrefs::half_memory_for_tiles},
    {0x40, &GeneralPrefs::fast_blending},
};
// Must be the sum of the bits in `options`. A bit left out would also be kept in other_options,
// and saving would then set it again after the user turned it off.
constexpr uint16_t options_here = 0x41;

// The names come from a string list, so a GeneralPrefs made without this function has empty ones.
GeneralPrefs default_prefs()
{
    GeneralPrefs prefs;
    for (const auto& file : file_names)
        prefs.*file.name = mtb_get_indexed_string(file_name_strings, file.default_name);
    return prefs;
}

// Up to a zero byte, or to the end of the field.
std::string read_name(std::span<const uint8_t> field)
{
    return text_from_stored(field.first(size_t(std::ranges::find(field, 0) - field.begin())));
}

// Unlike a clamp, this gives up a bad value altogether: `otherwise` takes its place, not the
// nearest limit.
int in_range(int value, int low, int high, int otherwise) { return value >= low && value <= high ? value : otherwise; }

GeneralPrefs read_general_prefs(std::span<const uint8_t> data)
{
    GeneralPrefs prefs = default_prefs();
    const uint8_t flag_byte = get_field<uint8_t>(data, 1);
    const uint16_t option_word = get_field<uint16_t>(data, 68);
    for (const auto& flag : flags)
        prefs.*flag.on = flag_byte & flag.bit;
    for (const auto& option : options)
        prefs.*option.on = option_word & option.bit;
    // The bits without a meaning here are carried along and written back. A word of 0x67 turns
    // both options on and leaves 0x26.
    prefs.other_options = option_word & ~options_here;
    // Two bits can hold 3, but there are three layouts: 0x40 gives 2, rgb, while 0x60 gives 3 and
    // falls back to standard.
    prefs.color_layout = ColorLayout(in_range(flag_byte >> 5 & 3, 0, 2, 0));
    prefs.brush_cursor = in_range(get_field<int16_t>(data, 2), 1, 33, 1);
    for (const auto& file : file_names) {
        // An empty name in the record keeps the default one.
        if (std::string name = read_name(data.subspan(file.offset, name_size)); !name.empty())
            prefs.*file.name = std::move(name);
    }
    ByteReader volume{data.subspan(132, 32)};
    prefs.swap_volume = read_counted_string(volume, 32);
    prefs.floater_margin = in_range(get_field<int32_t>(data, 420), 0, 50 * fixed_one, prefs.floater_margin);
    prefs.size_unit = DisplayUnit(in_range(get_field<int16_t>(data, 424), unit_pixels, unit_columns, unit_pixels));
    // A number of days out of range goes to the nearer limit, 0 to 1 and 40 to 10, while a bad
    // margin above falls back to the default of 16 pixels.
    prefs.session_keep_days = std::clamp<int>(get_field<int16_t>(data, 426), 1, 10);
    // Stored the other way round, so a zero byte means to ask; general_prefs_record turns it round
    // again.
    prefs.ask_before_committing = get_field<uint8_t>(data, 428) == 0;
    prefs.tooltips = get_field<uint8_t>(data, 429);
    prefs.auto_build_brush = get_field<uint8_t>(data, 430);
    return prefs;
}

std::vector<uint8_t> general_prefs_record(const GeneralPrefs& prefs)
{
    std::vector<uint8_t> data(general_size);
    uint8_t flag_byte = uint8_t(uint8_t(prefs.color_layout) << 5);
    uint16_t option_word = prefs.other_options;
    for (const auto& flag : flags)
        flag_byte |= prefs.*flag.on ? flag.bit : 0;
    for (const auto& option : options)
        option_word |= prefs.*option.on ? option.bit : 0;
    set_field<uint8_t>(data, 0, least_version);
    set_field<uint8_t>(data, 1, flag_byte);
    set_field<int16_t>(data, 2, int16_t(prefs.brush_cursor));
    set_field<uint16_t>(data, 68, option_word);
    // Cutting to 63 bytes leaves at least one zero after the name, as the record starts out
    // zeroed. read_name finds its end by that.
    for (const auto& file : file_names)
        std::ranges::copy(cut_text(prefs.*file.name, name_size - 1), data.begin() + ptrdiff_t(file.offset));
    ByteWriter volume;
    write_counted_string(volume, prefs.swap_volume, 32);
    std::ranges::copy(volume.bytes, data.begin() + 132);
    set_field<int32_t>(data, 420, prefs.floater_margin);
    set_field<int16_t>(data, 424, prefs.size_unit);
    set_field<int16_t>(data, 426, int16_t(prefs.session_keep_days));
    set_field<uint8_t>(data, 428, !prefs.ask_before_committing);
    set_field<uint8_t>(data, 429, prefs.tooltips);
    set_field<uint8_t>(data, 430, prefs.auto_build_brush);
    return data;
}

// Copies the preferences that lower folders keep in variables of their own.
void apply_general_prefs()
{
    fast_blending = general_prefs.fast_blending;
    default_size_unit = general_prefs.size_unit;
    swap_volume_name = general_prefs.swap_volume;
    session_keep_days = general_prefs.session_keep_days;
    // Documents are redrawn only when this setting really changes. Copies of further preferences
    // belong above this return, or they would be skipped whenever it is unchanged.
    if (full_tiles_in_reduced_views == general_prefs.full_detail_when_reduced)
        return;
    full_tiles_in_reduced_views = general_prefs.full_detail_when_reduced;
    for (Window* window : window_list()) {
        if (is_document_window(window))
            invalidate_window(window);
    }
}

// A record that can't be used is taken out of the file.
bool take_general_prefs(int16_t id)
{
    Resource* record = mtb_get_resource(general_type, id);
    if (!record)
        return false;
    const std::span<const uint8_t> data = record->data;
    // The size is tested first, so the bytes are read only from a record that has them.
    const bool good = data.size() == general_size && data[0] >= least_version && !(data[1] & discarded);
    if (good)
        general_prefs = read_general_prefs(data);
    else
        mtb_remove_resource(record);
    return good;
}

bool save_record(uint32_t type, int16_t id, std::vector<uint8_t> data)
{
    ResFileScope preferences(prefs_res_file);
    mtb_add_resource(std::move(data), type, id, "");
    return write_preferences();
}

// What stands before the address is kept as it is.
constexpr size_t address_offset = 196, address_size = 64;
std::array<uint8_t, address_offset> before_address;

}  // namespace

void load_general_prefs()
{
    ResFileScope preferences(prefs_res_file);
    general_prefs = default_prefs();
    // The record with the old number is tried only when the current one is missing or unusable. A
    // good one is then moved from 1 to 2, so that later loads find it at once.
    if (!take_general_prefs(general_id) && take_general_prefs(old_general_id)) {
        mtb_add_resource(general_prefs_record(general_prefs), general_type, general_id, "");
        mtb_remove_resource(mtb_get_resource(general_type, old_general_id));
    }
    apply_general_prefs();
}

void tell_missing_libraries()
{
    constexpr int library_not_found = 688;
    const GeneralPrefs shipped = default_prefs();
    for (const auto& file : file_names) {
        const std::string& name = general_prefs.*file.name;
        // A missing library is reported only if its name differs from the shipped one.
        if (name != shipped.*file.name && !find_library_at_start(name))
            show_message_with(library_not_found, name);
    }
}

bool save_general_prefs()
{
    apply_general_prefs();
    return save_record(general_type, general_id, general_prefs_record(general_prefs));
}

void load_undo_levels()
{
    ResFileScope preferences(prefs_res_file);
    const Resource* record = mtb_get_resource(undo_type, undo_id);
    const int levels = record ? get_field<int8_t>(record->data, 0) : 0;
    // A missing record counts as 0 levels, which is out of range and gives 5. The byte is read as
    // signed, so a stored 200 becomes -56 and gives 5 too.
    set_undo_levels(in_range(levels, 1, max_undo_levels, 5));
}

void store_undo_levels()
{
    ResFileScope preferences(prefs_res_file);
    mtb_add_resource({uint8_t(undo_levels)}, undo_type, undo_id, "");
}

void load_internet_prefs()
{
    ResFileScope preferences(prefs_res_file);
    const Resource* record = mtb_get_resource(internet_type, internet_id);
    before_address = {};
    // Only a record of exactly 260 bytes is used: 196 kept as they are and 64 for the address.
    // Otherwise the address comes from the string list, and the bytes before it are zero.
    if (!record || record->data.size() != address_offset + address_size) {
        library_address = mtb_get_indexed_string(interface_strings, default_library_address);
        return;
    }
    ByteReader in{record->data};
    std::ranges::copy(read_bytes(in, address_offset), before_address.begin());
    library_address = read_counted_string(in, address_size);
}

// Relies on load_internet_prefs having run before: it fills before_address, and until then zeros
// would be written in place of what the record held.
bool save_internet_prefs()
{
    ByteWriter out;
    write_bytes(out, before_address);
    write_counted_string(out, library_address, address_size);
    return save_record(internet_type, internet_id, std::move(out.bytes));
}

}  // namespace canvora
