#pragma once
#include "platform/base/fixed.h"

#include <string>

// What a slider shows of its value, with the user's decimal separator.

namespace canvora {

// Without `with_unit` the text has no % or °, so that it can be edited and read back.
using ReadoutProc = std::string (*)(Fixed value, bool with_unit);

std::string percent_readout(Fixed value, bool with_unit);           // 0.5 shows " 50%"
std::string fixed1_readout(Fixed value, bool with_unit);            // one decimal
std::string fixed2_readout(Fixed value, bool with_unit);
std::string fixed3_readout(Fixed value, bool with_unit);
std::string exp_readout(Fixed value, bool with_unit);               // e^value, one decimal
std::string integer_readout(Fixed value, bool with_unit);
std::string format_angle_degrees(Fixed radians, bool with_unit);
std::string format_brush_size(Fixed log_radius, bool with_unit);    // the diameter
std::string format_size_ratio(Fixed value, bool with_unit);         // e^value, two decimals
std::string format_size_step_percent(Fixed value, bool with_unit);  // 1.2 shows " 20%"

// By the number that palettes store, 1 to 10; null for any other.
ReadoutProc readout_formatter(int format);

}  // namespace canvora
