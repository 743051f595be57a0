#pragma once
#include "picture/document/cruiser.h"
#include "picture/pixels/blenders.h"

#include <vector>

// Whatever flattens, exports or stores floaters works on their final pixels: those that Commit Transform would make, in
// place of the quick preview of a transform, and the colors, where a mask is shown. Floaters hold them while this record
// lives, and get their own back afterwards, with their transforms still pending:
//
//     const FinalPixels pixels({&document});
//     if (!pixels.complete)
//         return false;           // after a message
//
// Nothing may change or free the objects meanwhile.

namespace canvora {

struct Picture;

struct FinalPixels {
    explicit FinalPixels(const std::vector<Cruiser*>& objects);      // with all that lies in groups and documents
    ~FinalPixels();
    FinalPixels(const FinalPixels&) = delete;
    FinalPixels& operator=(const FinalPixels&) = delete;

    bool complete = true;

private:
    struct Preview {
        Picture* floater;
        Owned<Picture> rendering;       // holds the preview's pixels; null in a floater without a transform
        CompositeLook look;
    };
    std::vector<Preview> previews;

    void add(Picture& floater);
};

}  // namespace canvora
