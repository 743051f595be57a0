#pragma once
#include "platform/files/resources.h"

namespace canvora {

// Open for the whole run. Whoever makes another file current puts the old one back.
extern ResFile app_res_file;        // the program's own texts, menus, dialogs and pictures
extern ResFile prefs_res_file;      // the user's preferences, also the default library of several kinds

}  // namespace canvora
