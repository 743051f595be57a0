#include "fileio/documents/get_info.h"

#include "foundation/dialogs/dialog_tools.h"
#include "picture/document/picture.h"

namespace canvora {

void run_get_info()
{
    constexpr int16_t info_dialog = 1002;
    enum { ok = 1, cancel = 2, note_field = 3, file_name = 4 };
    Picture* document = current_picture;
    Dialog* dialog = document ? show_dialog(info_dialog) : nullptr;
    if (!dialog)
        return;
    mtb_set_dialog_item_text(dialog, file_name, document->file.spec.name);
    dialog_item(dialog, note_field).max_bytes = max_object_note;
    mtb_set_dialog_item_text(dialog, note_field, document->note);
    select_dialog_text(dialog, note_field);
    int item = 0;
    while ((item = next_dialog_hit()) > cancel) {}
    if (item == ok) {
        document->note = mtb_get_dialog_item_text(dialog, note_field);
        document->changed = true;
    }
    mtb_dispose_dialog(dialog);
}

}  // namespace canvora
