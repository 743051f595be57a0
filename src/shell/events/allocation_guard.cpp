#include "shell/events/allocation_guard.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "platform/controls/menus.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "shell/events/window_object.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

namespace canvora {

// Memory that is set aside, in two blocks. Any thread may run out of it.
static std::atomic<void*> for_another_try = nullptr, for_cleaning_up = nullptr;

// The allocation is tried again after each return, so a small one now gets its memory. It may have been asked for by a
// destructor, from which no exception may escape. Destructors and the alert need some after an exception, too.
static void give_back_memory()
{
    if (void* block = for_another_try.exchange(nullptr))
        return std::free(block);
    std::free(for_cleaning_up.exchange(nullptr));
    throw std::bad_alloc();
}

static bool is_modal_dialog(const Window* window) { return window->kind == dialog_kind && !window->floating; }
static int count_modal_dialogs() { return int(std::ranges::count_if(window_list(), is_modal_dialog)); }

int begin_guarded_step()
{
    constexpr size_t block_bytes = 8 << 20;
    for (std::atomic<void*>* block : {&for_another_try, &for_cleaning_up}) {
        if (!*block)
            *block = std::malloc(block_bytes);
    }
    std::set_new_handler(give_back_memory);
    return count_modal_dialogs();
}

// Each part of the recovery may run out of memory again; the others must still run.
template <class Part> static void attempt(Part&& part)
{
    try {
        part();
    } catch (const std::bad_alloc&) {
    }
}

// The tool gets its release now, or its next step would fail again.
static void release_dragging_tool()
{
    Event event;
    event.kind = mouse_up;
    mtb_get_mouse(event.where);
    mtb_local_to_global(event.where);
    if (last_click_object && last_click_object->wants_idle)
        last_click_object->mouse_up(last_click_object, event);
}

void recover_from_failed_allocation(int dialogs_before)
{
    mtb_set_res_load(true);
    progress_suppressed = false;
    attempt(end_progress);
    const auto close_new_dialogs = [&] {
        while (count_modal_dialogs() > dialogs_before)
            mtb_close_window(*std::ranges::find_if(window_list(), is_modal_dialog));
    };
    attempt(close_new_dialogs);
    attempt(brush_hooks.end_stroke);
    attempt(release_dragging_tool);
    attempt(finish_undo_step);
    attempt([] {
        mtb_highlight_menu(0);
        mtb_init_cursor();
        adjust_menus();
        show_message(not_enough_memory);
    });
    attempt(close_new_dialogs);         // the alert, if that failed too
}

}  // namespace canvora
