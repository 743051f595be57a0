#include "foundation/dialogs/name_dialog.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"

namespace canvora {

bool name_is_accepted(std::string_view name)
{
    if (name.size() <= max_item_name)
        return true;
    show_message(name_too_long);
    return false;
}

bool ask_for_name(int16_t dialog_id, std::string& name)
{
    Dialog* dialog = open_dialog(dialog_id);
    if (!dialog)
        return false;
    const bool accepted = run_name_dialog(dialog, name);
    mtb_dispose_dialog(dialog);
    return accepted;
}

bool run_name_dialog(Dialog* dialog, std::string& name, const std::function<void(int item)>& on_hit)
{
    enum { ok = 1, cancel, field };
    mtb_set_dialog_item_text(dialog, field, name);
    select_dialog_text(dialog, field);
    enable_dialog_item(dialog, ok, !name.empty());
    mtb_show_window(dialog);
    int item = 0;
    do {
        mtb_modal_dialog(nullptr, item);
        if (on_hit && item > field)
            on_hit(item);
        name = mtb_get_dialog_item_text(dialog, field);
        enable_dialog_item(dialog, ok, !name.empty());
    } while (item != 0 && item != cancel && (item != ok || !name_is_accepted(name)));
    return item == ok;
}

}  // namespace canvora
