#pragma once
#include "brush/dabs/captured_dab.h"

#include <string_view>

// Computes the dab named sponge, drops or leaf. Any other name gives an empty one.
canvora::CapturedDab make_captured_shape(std::string_view name);
