#include "shell/commands/program_menu.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"
#include "platform/host/host.h"
#include "shell/commands/commands.h"

namespace canvora {

static constexpr int16_t about_dialog = 14;
enum AboutItem { ok_item = 1, name_item, motto_item, version_item = 5 };
static constexpr int name_text = 152, motto_text = 153, online_address = 21, support_address = 57;

static std::string version_text() { return "5.0.3 "; }

static void draw_version_item(Dialog* dialog, int item)
{
    const Rect& r = dialog_item(dialog, item).rect;
    mtb_move_to(r.left, r.bottom - 4);
    mtb_draw_string(version_text());
}

static Dialog* open_about_dialog()
{
    Dialog* dialog = open_dialog(about_dialog);
    if (!dialog)
        return nullptr;
    mtb_set_dialog_item_text(dialog, name_item, mtb_get_indexed_string(general_strings, name_text));
    mtb_set_dialog_item_text(dialog, motto_item, mtb_get_indexed_string(general_strings, motto_text));
    dialog_item(dialog, version_item).draw = draw_version_item;
    return dialog;
}

Dialog* show_splash()
{
    Dialog* dialog = open_about_dialog();
    if (!dialog)
        return nullptr;
    // The splash needs no button, so its row is cut off.
    const Rect button = dialog_item(dialog, ok_item).rect;
    hide_dialog_item(dialog, ok_item);
    mtb_size_window(dialog, rect_width(dialog->port_rect), button.top, false);
    mtb_show_window(dialog);
    mtb_begin_update(dialog);
    mtb_draw_dialog(dialog);
    mtb_end_update(dialog);
    present_screen();
    return dialog;
}

static void run_about_dialog()
{
    Dialog* dialog = open_about_dialog();
    if (!dialog)
        return;
    mtb_show_window(dialog);
    int item = 0;
    while (item != ok_item && !quit_requested)
        mtb_modal_dialog(dialog_key_filter, item);
    mtb_dispose_dialog(dialog);
}

static void open_help_page(const char* page)
{
    if (!host::open_page(program_folder() + "help/" + page))
        show_message_with(file_not_opened, page);
}

static std::string online_page() { return mtb_get_indexed_string(interface_strings, online_address); }
static std::string support_page() { return mtb_get_indexed_string(interface_strings, support_address); }

void register_program_commands()
{
    static constexpr Command commands[] = {
        {"About Canvora", [](const CommandArgs&) { run_about_dialog(); }},
        {"Help Index", [](const CommandArgs&) { open_help_page("index.html"); }},
        {"Help Keyboard", [](const CommandArgs&) { open_help_page("keyboard.html"); }},
        {"Using Help", [](const CommandArgs&) { open_help_page("using-help.html"); }},
    };
    register_commands(commands);

    // Only whoever publishes the program has pages on the web.
    static constexpr Command online[] = {{"Canvora Online", [](const CommandArgs&) { host::open_address(online_page()); }}};
    static constexpr Command support[] = {{"Online Support", [](const CommandArgs&) { host::open_address(support_page()); }}};
    if (!online_page().empty())
        register_commands(online);
    if (!support_page().empty())
        register_commands(support);
}

}  // namespace canvora
