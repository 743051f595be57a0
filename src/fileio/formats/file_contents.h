#pragma once
#include "picture/document/cruiser.h"
#include "picture/document/frisket.h"

#include <optional>
#include <string_view>

// What a reader finds in a file. It changes nothing outside of this record: whoever opens the file
// decides what becomes of the parts that are no part of the picture.

namespace canvora {

struct BufferedReader;
struct FileSpec;
struct Picture;

// What its header alone tells.
struct PictureInfo {
    int height = 0, width = 0;              // not above 0 when it is damaged
    int frames = 1;                         // of a movie
};

struct GridSpacing {
    int horizontal = 0, vertical = 0;       // picture pixels, at least 1
};

struct FileContents {
    Owned<Picture> document;                // without a window; null after a message, or when the user stopped the reading
    FrisketList paths = {};                 // those that the file doesn't declare to be its selection
    std::optional<GridSpacing> grid = {};   // for the layout grid, which lies over all documents
    std::optional<int32_t> wet_fringe = {}; // 0 to 1.0 in 16.16, for the wet paint of all documents
};

// Shows why the file wasn't opened: `message`, unless the disk failed.
void report_unread_file(const FileSpec& spec, const BufferedReader& reader, int message, std::string_view detail = {});

}  // namespace canvora
