#include "brush/dabs/point_sets.h"

#include "platform/files/resources.h"

#include <cstring>

namespace canvora {

// The resource comes in the machine's byte order: a count, then three fractions for each point.
std::vector<SetPoint> load_point_set(const Resource* resource)
{
    int16_t count = 0;
    uint32_t fractions[3];
    if (!resource || resource->data.size() < sizeof count)
        return {};
    std::memcpy(&count, resource->data.data(), sizeof count);
    if (count < 0 || resource->data.size() < sizeof count + size_t(count) * sizeof fractions)
        return {};
    std::vector<SetPoint> points;
    for (size_t i = 0; i < size_t(count); ++i) {
        std::memcpy(fractions, &resource->data[sizeof count + i * sizeof fractions], sizeof fractions);
        points.push_back({fractions[0] * 0x1p-32, fractions[1] * 0x1p-32, fractions[2] * 0x1p-32});
    }
    return points;
}

}  // namespace canvora
