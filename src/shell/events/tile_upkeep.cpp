#include "shell/events/tile_upkeep.h"

#include "foundation/dialogs/messages.h"
#include "picture/tiles/swap_file.h"
#include "picture/tiles/tile_pool.h"
#include "picture/undo/undo.h"
#include "shell/events/idle_steps.h"
#include "shell/preferences/preferences.h"

#include <utility>

namespace canvora {

static constexpr int swap_file_failed = 75;

void report_tile_errors()
{
    // Flags are cleared before an alert, whose events may come here too.
    if (std::exchange(disk_error_pending, false)) {
        show_message(swap_file_failed);
        disk_error_pending = user_abort = false;        // redrawing behind the alert may have failed again
    }
    if (undo_error_pending)
        report_no_room_for_undo();
}

void register_tile_upkeep()
{
    register_idle_step({0, [] { report_tile_errors(); return false; }});
    register_idle_step({long_quiet, [] { return !general_prefs.no_idle_writes && write_oldest_dirty_tile(); }});
    register_idle_step({long_quiet, shrink_swap_file});
}

}  // namespace canvora
