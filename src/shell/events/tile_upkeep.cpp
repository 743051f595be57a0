#include "shell/events/tile_upkeep.h"

#include "foundation/dialogs/messages.h"
#include "picture/tiles/tile_pool.h"
#include "shell/events/idle_steps.h"
#include "shell/preferences/preferences.h"

namespace canvora {

static constexpr int swap_file_failed = 75;

static bool tell_disk_error()
{
    if (disk_error_pending) {
        disk_error_pending = false;     // before the alert, whose events come here too
        show_message(swap_file_failed);
    }
    return false;
}

void register_tile_upkeep()
{
    register_idle_step({false, tell_disk_error});
    register_idle_step({true, [] { return !general_prefs.no_idle_writes && write_oldest_dirty_tile(); }});
}

}  // namespace canvora
