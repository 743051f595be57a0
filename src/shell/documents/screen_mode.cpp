#include "shell/documents/screen_mode.h"

#include "foundation/dialogs/adjust_menus.h"
#include "picture/document/picture.h"
#include "platform/windows/windows.h"
#include "shell/documents/document_frame.h"

namespace canvora {

bool in_screen_mode() { return full_screen_window() != nullptr; }

static void show_full_screen(bool on)
{
    set_full_screen(on ? current_picture->window : nullptr);
    layout_document_scroll_bars(*current_picture);
    adjust_menus();
}

void leave_screen_mode()
{
    if (in_screen_mode())
        show_full_screen(false);
}

void follow_screen_size()
{
    // Their windows may have shrunk, or fill the screen.
    for (Picture& document : list_items<Picture>(picture_list)) {
        layout_document_scroll_bars(document);
        invalidate_window(document.window);
    }
}

void run_toggle_screen_mode()
{
    if (current_picture)
        show_full_screen(!in_screen_mode());
}

}  // namespace canvora
