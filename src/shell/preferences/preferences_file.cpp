#include "shell/preferences/preferences_file.h"

#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "foundation/files/program_files.h"
#include "script/recorder/resuming.h"

#include <filesystem>

namespace canvora {

namespace fs = std::filesystem;

static constexpr int save_failed = 600, save_failed_at_quit = 620, preferences_file_name = 8;

std::string preferences_name() { return mtb_get_indexed_string(file_name_strings, preferences_file_name); }

std::string put_damaged_file_aside(const std::string& path)
{
    std::error_code error;
    for (int number = 1; number < 1000; ++number) {
        const std::string other = path + ".damaged" + (number > 1 ? std::to_string(number) : "");
        if (fs::exists(fs::symlink_status(other, error)))
            continue;
        fs::rename(path, other, error);
        return error ? std::string() : fs::path(other).filename().string();
    }
    return {};
}

PreferencesState open_preferences(std::string& kept_as)
{
    const FileSpec file = file_spec_in_app_folder(preferences_name());
    PreferencesState state = PreferencesState::good;
    std::string path = writable_file_path(file);
    if (!path.empty() && !mtb_create_res_file(path)) {
        kept_as = put_damaged_file_aside(path);
        path = kept_as.empty() ? std::string() : writable_file_path(file);
        state = PreferencesState::replaced;
    }
    if (!path.empty() && mtb_create_res_file(path))
        prefs_res_file = mtb_open_res_file(path, true);
    mtb_use_res_file(app_res_file);
    return prefs_res_file == no_res_file ? PreferencesState::unusable : state;
}

bool write_preferences(bool last_time)
{
    checkpoint_wanted = true;           // a replay would take earlier steps with the new preferences
    if (mtb_update_res_file(prefs_res_file))
        return true;
    show_message(last_time ? save_failed_at_quit : save_failed);
    return false;
}

}  // namespace canvora
