#pragma once
#include "picture/document/cruiser.h"
#include "picture/pixels/blenders.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

// Whatever flattens, exports or stores floaters works on their final pixels: those that Commit Transform would make, in
// place of the quick preview of a transform, and the colors, where a mask is shown. Floaters hold them while this record
// lives, and get their own back afterwards, with their transforms still pending:
//
//     const FinalPixels pixels({&document});
//     if (!pixels.complete)
//         return false;           // after a message
//
// A record within the life of another leaves the floaters alone that the other one holds. Nothing may change or free the
// objects meanwhile. Who reads the same floaters again and again, with changes between, keeps their renderings in a record
// of its own.

namespace canvora {

struct Picture;

struct FinalRenderings {
    // A floater's identity, which each change of its transform renews, and whether its mask is inverted: that decides how
    // what lies around it is clear.
    std::map<std::pair<uint64_t, bool>, Owned<Picture>> of;
};

struct FinalPixels {
    // With all that lies in groups and documents.
    explicit FinalPixels(const std::vector<Cruiser*>& objects, FinalRenderings* kept_or_null = nullptr);
    ~FinalPixels();
    FinalPixels(const FinalPixels&) = delete;
    FinalPixels& operator=(const FinalPixels&) = delete;

    bool complete = true;
    void forget_others();           // the kept renderings of floaters that aren't among the objects

private:
    struct Preview {
        Picture* floater;
        Picture* rendering;             // holds the preview's pixels; null for a floater without a transform
        CompositeLook look;
    };
    std::vector<Preview> previews;
    FinalRenderings own, &renderings;

    void add(Picture& floater);
};

}  // namespace canvora
