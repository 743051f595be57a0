#include "shell/program_menu.h"

#include "foundation/dialog_tools.h"
#include "foundation/program_files.h"
#include "platform/menus.h"
#include "platform/resources.h"

namespace canvora {

static constexpr int16_t about_dialog = 14;
static constexpr int16_t program_menus[] = {1, 186};

static std::string version_text() { return "5.0.3 "; }

static void draw_version_item(Dialog* dialog, int item)
{
    const Rect& r = dialog_item(dialog, item).rect;
    mtb_move_to(r.left, r.bottom - 4);
    mtb_draw_string(version_text());
}

void run_about_dialog()
{
    ResFileScope resources(app_res_file);
    Dialog* dialog = open_dialog(about_dialog);
    if (!dialog)
        return;
    mtb_set_dialog_item_text(dialog, 2, mtb_get_indexed_string(1, 152));
    mtb_set_dialog_item_text(dialog, 3, mtb_get_indexed_string(1, 153));
    dialog_item(dialog, 5).draw = draw_version_item;
    mtb_show_window(dialog);
    int item = 0;
    while (item != 1 && !quit_requested)
        mtb_modal_dialog(dialog_key_filter, item);
    mtb_dispose_dialog(dialog);
}

void add_program_menus()
{
    for (int16_t id : program_menus) {
        if (Menu* menu = mtb_get_menu(id))
            mtb_insert_menu(menu, 0);
    }
}

}  // namespace canvora
