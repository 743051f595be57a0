#pragma once

namespace canvora {

void register_file_commands();          // opening, saving, reverting and cloning documents

}  // namespace canvora
