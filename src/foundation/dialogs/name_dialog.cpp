/*
 * Asks for a name in a dialog whose items 1 to 3 are OK, Cancel and the text field. ask_for_name
 * opens and disposes of the dialog around run_name_dialog, which loops until a name is accepted,
 * the user cancels or item 0 comes back. `name` follows the field at every hit, so it holds the
 * typed text even after Cancel.
 */
#include "foundation/dialogs/name_dialog.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"

namespace canvora {

bool name_fits(std::string_view name, size_t most_bytes)
{
    // Both limits count: 31 letters of 3 bytes take 93 bytes, which fit into 124 but not into 63.
    return name.size() <= most_bytes && cut_characters(name, max_name_characters).size() == name.size();
}

bool name_is_accepted(std::string_view name, size_t most_bytes)
{
    constexpr int too_many_characters = 335, no_room_for_letters = 816;
    if (!name_fits(name))
        show_message(too_many_characters);
    else if (!name_fits(name, most_bytes))
        show_message(no_room_for_letters);
    return name_fits(name, most_bytes);
}

bool ask_for_name(int16_t dialog_id, std::string& name, const NameRule& rule)
{
    Dialog* dialog = open_dialog(dialog_id);
    if (!dialog)
        return false;
    const bool accepted = run_name_dialog(dialog, name, {}, rule);
    mtb_dispose_dialog(dialog);
    return accepted;
}

bool run_name_dialog(Dialog* dialog, std::string& name, const std::function<void(int item)>& on_hit, const NameRule& rule)
{
    enum { ok = 1, cancel, field };
    mtb_set_dialog_item_text(dialog, field, name);
    select_dialog_text(dialog, field);
    enable_dialog_item(dialog, ok, !name.empty());
    mtb_show_window(dialog);
    // may_take comes last because it may put a question to the user, which makes no sense for a
    // name that doesn't fit.
    const auto takes_name = [&] { return name_is_accepted(name, rule.most_bytes) && (!rule.may_take || rule.may_take(name)); };
    int item = 0;
    do {
        mtb_modal_dialog(nullptr, item);
        if (on_hit && item > field)
            on_hit(item);
        // Read after on_hit, which may have changed the field.
        name = mtb_get_dialog_item_text(dialog, field);
        enable_dialog_item(dialog, ok, !name.empty());
    } while (item != 0 && item != cancel && (item != ok || !takes_name()));
    return item == ok;
}

}  // namespace canvora
