#include "platform/host.h"

namespace canvora::host {

void raise() {}

}  // namespace canvora::host
