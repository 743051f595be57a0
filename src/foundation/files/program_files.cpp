/*
 * Both begin as no_res_file and name no file until they are assigned.
 */
#include "foundation/files/program_files.h"

namespace canvora {

ResFile app_res_file = no_res_file;
ResFile prefs_res_file = no_res_file;

}  // namespace canvora
