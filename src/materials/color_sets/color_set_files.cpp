#include "materials/color_sets/color_set_files.h"

#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "foundation/files/text_file.h"
#include "materials/color_sets/color_set.h"
#include "materials/color_sets/color_set_commands.h"
#include "picture/pixels/color_math.h"
#include "platform/files/resources.h"
#include "script/recorder/playback.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>

namespace canvora {

constexpr int save_prompt = 226, open_prompt = 227, bad_line_message = 294, set_not_written = 804, convert_prompt = 805;
constexpr int default_set_name = 29;    // in file_name_strings
constexpr uint32_t color_set_type = type_code("PCST");

static bool user_has_changed_it = false;

static std::string message_text(int message) { return mtb_get_indexed_string(general_strings, message); }

// Scripts look for color sets there.
static void start_in_app_folder()
{
    const FileSpec folder = file_spec_in_app_folder({});
    mtb_pb_set_default_dir(folder.volume, folder.folder);
}

void mark_color_set_changed()
{
    current_color_set->changed = true;
    user_has_changed_it |= !token_is_being_played();
}

bool ask_save_changed_color_set()
{
    constexpr int16_t save_alert = 282;
    enum { save = 1, cancel, discard };
    if (!current_color_set || !current_color_set->changed || (token_is_being_played() && !user_has_changed_it))
        return true;
    const int answer = show_caution_alert(save_alert);
    if (answer == save)
        return write_color_set_file();
    if (answer == discard)
        current_color_set->changed = user_has_changed_it = false;
    return answer == discard;
}

bool read_color_set_file(const FileSpec* file_or_null, bool report_missing)
{
    if (!ask_save_changed_color_set())
        return false;
    FileSpec spec = file_or_null ? *file_or_null : FileSpec();
    TextFile file;
    if (!file_or_null)
        start_in_app_folder();
    TextFileResult result = file_or_null ? load_text_file(spec, file) : ask_text_file(message_text(open_prompt), spec, file);
    const std::string wanted = spec.name;
    if (file_or_null && result == TextFileResult::cannot_open) {
        spec.name = mtb_get_indexed_string(file_name_strings, default_set_name);
        result = load_text_file(spec, file);
    }
    if (result == TextFileResult::no_memory)
        show_message(not_enough_memory);
    if (result == TextFileResult::cannot_open && report_missing)
        show_message_with(file_not_opened, wanted);
    if (result != TextFileResult::good)
        return false;

    int bad_line = 0;
    std::optional<ColorSet> set = parse_color_set(file.text, bad_line);
    if (!set) {
        show_message_with(bad_line_message, std::to_string(bad_line));
        return false;
    }
    set->name = spec.name;
    set->path = file_path(spec);
    replace_color_set(std::move(*set));
    user_has_changed_it = false;
    return true;
}

void read_default_color_set()
{
    const std::string& name = general_prefs.color_set;
    const FileSpec file = find_library_at_start(name).value_or(file_spec_in_app_folder(name));
    (void)read_color_set_file(&file, true);
}

static bool write_set(const FileSpec& file, const ColorSet& set)
{
    const std::string text = color_set_text(set);
    if (replace_file(new_file_path(file), {reinterpret_cast<const uint8_t*>(text.data()), text.size()}))
        return true;
    show_message_with(set_not_written, file.name);
    return false;
}

bool write_color_set_file()
{
    ColorSet& set = *current_color_set;
    FileSpec file;
    start_in_app_folder();
    if (!ask_save_file(message_text(save_prompt), set.name, color_set_type, file) || !write_set(file, set))
        return false;
    set.name = file.name;
    set.path = file_path(file);
    set.changed = user_has_changed_it = false;
    set.order = ColorSetOrder::as_saved;
    for (size_t i = 0; i < set.entries.size(); ++i)
        set.entries[i].index = int(i);
    refresh_color_set_palette();
    return true;
}

// Sets of the old form

static ColorSet converted_set(std::span<const uint8_t> data)
{
    constexpr size_t color_count = 14, record_size = 16;
    ColorSet set{.name = {}, .entries = {}, .rows = 5, .columns = 3, .square_width = 22, .square_height = 19, .text_height = 0,
                 .spacing = 5};
    for (size_t i = 0; i < std::min(color_count, data.size() / record_size); ++i) {
        ColorSetEntry entry{hls_to_rgb(get_field<uint32_t>(data, i * record_size)) & 0xFFFFFF, "color " + std::to_string(i + 1)};
        for (size_t k = 0; k < 3; ++k)
            entry.variances[k] = std::clamp(get_field<Fixed>(data, i * record_size + 4 + 4 * k), 0, fixed_one);
        set.entries.push_back(std::move(entry));
    }
    return set;
}

// A name that is taken gets a number.
static FileSpec unused_set_file(std::string_view set_name)
{
    constexpr size_t longest_stem = 8;
    std::string stem(cut_text(set_name, longest_stem));
    std::ranges::replace_if(stem, [](char c) { return uint8_t(c) <= ' ' || c == '.' || c == '/'; }, '_');
    FileInfo info;
    for (int number = stem.empty() ? 1 : 0;; ++number) {
        const FileSpec file =
            file_spec_in_app_folder(stem + (number ? std::to_string(number) : "") + '.' + extension_of_type(color_set_type));
        if (!mtb_pb_get_file_info(file, info))
            return file;
    }
}

void convert_old_color_sets()
{
    constexpr uint32_t old_set_type = type_code("ARPL");
    FileSpec settings;
    if (!ask_open_file(message_text(convert_prompt), {type_code("QVST")}, settings))
        return;
    const ResFileScope scope(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(file_path(settings), false);
    if (file == no_res_file) {
        show_message_with(file_not_opened, settings.name);
        return;
    }
    for (int i = 1; i <= mtb_count_resources(old_set_type); ++i) {
        const Resource* old = mtb_get_indexed_resource(old_set_type, i);
        if (old && !write_set(unused_set_file(old->name), converted_set(old->data)))
            break;
    }
    mtb_close_res_file(file);
}

}  // namespace canvora
