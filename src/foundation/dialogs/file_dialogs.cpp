/*
 * Wraps the open and save dialogs so that callers get a bool, and an `out` that is written on
 * success alone. choose_or_create_file joins the two: its extra button leads from the open dialog
 * to the save dialog, and then `create` makes the file that was named.
 */
#include "foundation/dialogs/file_dialogs.h"

#include "foundation/dialogs/messages.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"

namespace canvora {

constexpr int new_file_prompt = 7;
constexpr int16_t button_texts = 4100, new_button_text = 1;

bool ask_open_file(std::string_view prompt, std::vector<uint32_t> types, FileSpec& out)
{
    FileDialogOptions options;
    options.prompt = prompt;
    options.types = std::move(types);
    const FileReply reply = mtb_get_file_dialog(options);
    if (reply.good)
        out = reply.file;
    return reply.good;
}

bool ask_save_file(std::string_view prompt, std::string_view default_name, uint32_t type, FileSpec& out)
{
    const FileReply reply = mtb_put_file_dialog(prompt, default_name, type);
    if (reply.good)
        out = reply.file;
    return reply.good;
}

bool create_resource_file(const FileSpec& file) { return mtb_create_res_file(new_file_path(file)); }

bool choose_or_create_file(std::string_view prompt, const std::vector<uint32_t>& types, FileSpec& out,
                           bool (*create)(const FileSpec& file))
{
    FileDialogOptions options;
    options.prompt = prompt;
    options.types = types;
    options.extra_buttons = {mtb_get_indexed_string(button_texts, new_button_text)};
    const FileReply reply = mtb_get_file_dialog(options);
    // Button 0 means that the dialog ended in the usual way, and `good` tells a choice from a
    // cancel. Any other value is the extra button.
    if (reply.button == 0) {
        if (reply.good)
            out = reply.file;
        return reply.good;
    }
    // The new file is to lie in the folder that the user was looking at.
    mtb_pb_set_default_dir(reply.file.volume, reply.file.folder);
    // Kept apart from `out`, which must stay as it was when the user cancels or `create` fails.
    FileSpec made;
    if (!ask_save_file(mtb_get_indexed_string(general_strings, new_file_prompt), untitled_name(),
                       types.empty() ? 0 : types.front(), made))
        return false;
    if (!create(made)) {
        show_message_with(file_not_opened, made.name);
        return false;
    }
    out = made;
    return true;
}

}  // namespace canvora
