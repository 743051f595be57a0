#pragma once
#include <cstdint>
#include <vector>

// The floaters and shapes above a movie's frames. They go along from frame to frame, so some were there
// before the work on a frame began, and others are new.

namespace canvora {

struct Cruiser;
struct Picture;

struct KnownObject {
    uint64_t number = 0;                // its identity: the object may be gone by now
    bool selected = false, hidden = false;
};
using KnownObjects = std::vector<KnownObject>;
KnownObjects objects_above(Picture& document);      // and the members of groups

// Disposes of all others, selects what was selected, and shows what was shown. What was put into a new group comes out of it
// again. The document must have no undo steps, since they refer to objects.
void keep_known_objects(Picture& document, const KnownObjects& known);

// While one lives, the known objects are hidden, so that a frame can be stored without them.
struct HiddenObjects {
    HiddenObjects(Picture& document, const KnownObjects& known);
    ~HiddenObjects();
    HiddenObjects(const HiddenObjects&) = delete;
    HiddenObjects& operator=(const HiddenObjects&) = delete;

private:
    std::vector<Cruiser*> hidden;
};

}  // namespace canvora
