/*
 * Opens the program's resource file just long enough to load the density tables and reports
 * whether that worked; resource_byte_order stays set afterwards.
 */
#pragma once
#include "foundation/files/byte_order.h"
#include "picture/pixels/color_math.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

// The densities that come with the program.

namespace canvora {

inline bool load_shipped_densities()
{
    resource_byte_order = swap_resource_bytes;
    const ResFile file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    const bool loaded = load_density_tables();
    mtb_close_res_file(file);
    return loaded;
}

}  // namespace canvora
