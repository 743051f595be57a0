#pragma once
#include "platform/resources.h"

namespace canvora {

// Open for the whole run. Whoever makes another file current puts the old one back.
extern ResFile app_res_file;        // the program's own texts, menus, dialogs and pictures
extern ResFile prefs_res_file;      // the user's preferences, also the default library of several kinds

// Makes a resource file current until the end of a block.
struct ResFileScope {
    explicit ResFileScope(ResFile file) : saved(mtb_current_res_file()) { mtb_use_res_file(file); }
    ~ResFileScope() { mtb_use_res_file(saved); }
    ResFileScope(const ResFileScope&) = delete;
    ResFileScope& operator=(const ResFileScope&) = delete;
    ResFile saved;
};

}  // namespace canvora
