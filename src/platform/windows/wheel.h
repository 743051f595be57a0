#pragma once

namespace canvora {

constexpr int wheel_notch = 120;        // in the events of the wheel

// Touch pads send parts of a notch: what is no whole one yet waits in `turned` for the next event.
inline int whole_notches(int& turned, int more)
{
    turned += more;
    const int notches = turned / wheel_notch;
    turned %= wheel_notch;
    return notches;
}

}  // namespace canvora
