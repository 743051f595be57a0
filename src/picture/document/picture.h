#pragma once
#include "picture/document/cruiser.h"
#include "picture/document/floater_transform.h"
#include "picture/document/guides.h"
#include "picture/document/masks.h"
#include "picture/document/picture_view.h"
#include "picture/document/selection_state.h"
#include "picture/pixels/blenders.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/files/files.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// A Picture is a document, an image floater in a document's object list, the clipboard, or
// a scratch image of an effect or a file reader. Only documents have a view, undo, masks
// by name, a wet layer and a window. Main thread only.

namespace canvora {

struct UndoRecord;
struct Window;

// Paint that is still wet, a plane over the image. A pixel of 0 is dry.
struct WetLayer {
    TiledBuffer plane;              // none while wet paint is off
    bool holds_paint = false;       // from the first wet dab until it is dried
    Rect active_rect;               // bounds of the wet paint
};

// The steps for Undo and Redo; each replays the last record of its list next.
struct UndoHistory {
    std::vector<std::unique_ptr<UndoRecord>> undo, redo;
};

// The numbers are stored in files.
enum class TilingMode : int16_t {
    plain = 1,
    shifted_rows = 2,               // each row of copies is moved sideways by `offset`
    shifted_columns = 3,            // each column of copies is moved down by `offset`
};

// While tiling is on, the picture repeats beyond its edges.
struct PictureTiling {
    bool on = false;
    TilingMode mode = TilingMode::plain;
    int16_t offset = 0;
    int16_t stored[2] = {};         // unused; read from the file and written back
};

// A line from a sampled color to its label, in the picture's own pixels.
struct Annotation {
    Point source, destination;
    std::string label;              // at most 31 bytes
};

// A chunk of the file that no feature reads. The next save writes it back unchanged.
struct StoredChunk {
    uint32_t type = 0;
    int16_t id = 0;
    std::vector<uint8_t> name, data;
};

// Where a document came from, and what its next save should keep.
struct DocumentFile {
    FileSpec spec;
    bool on_disk = false;           // spec names a file that it was read from or saved to
    int64_t time = 0;               // when that file was changed last, as far as the document knows
    bool incomplete = false;        // not all of it could be read, or pixels were lost: Save asks for a name
    int16_t format = 1;             // 1 = native
    bool raw_rows = false;          // saves without compression: faster, and larger
    int16_t convert_paths = 0;      // what became of the paths that it brought, see fileio/documents/stored_paths.h
};

struct NameCounters {
    int groups = 0, shapes = 0, floaters = 0, blends = 0;
};

// `bounds` and `selected` are those of a floater; for a document see selection.target_rect.
struct Picture : Group {
    Picture();
    ~Picture();

    int height = 0, width = 0;
    TiledBuffer image;                      // top bytes: the selection; in a floater its transparency
    TiledBuffer work_plane;                 // a second plane of pixels; usually absent
    bool undo_keeps_work_plane = false;     // undo saves it with the image, e.g. a plug-in's channel
    PictureTiling tiling;

    // How a floater is laid over what lies beneath. In a document the floater masks are those of the current floater.
    CompositeLook look;
    SelectionState selection;
    PictureMasks masks;
    PendingTransform pending;               // of a floater

    Cruiser* current_cruiser = nullptr;     // what floater commands and strokes address
    std::vector<Rect> marked_areas;         // where the window shows frames and points of selected objects
    int list_scroll_row = 0;                // first object that the floater list shows
    NameCounters counters;
    std::vector<Annotation> annotations;
    std::vector<StoredChunk> stored_chunks;

    float resolution = 72;                  // pixels per inch
    int16_t width_unit = 2, height_unit = 2, resolution_unit = 1;   // as the user chose them
    int32_t paper_color = -1;               // what lies behind a cut-out; -1 none

    // Of a document.
    Window* window = nullptr;
    PictureView view;
    WetLayer wet;
    UndoHistory history;
    bool undo_off = false;                  // changes are not saved for undo
    bool changed = false;                   // since it was last saved
    bool changed_before_script = false;     // `changed` as it was when the playing script started
    bool made_by_script = false;            // or opened, by the script that the user started last
    bool restored_from_save = false;        // by a replayed session, so the undo steps before that save are missing
    bool output_preview = false;            // drawn through the chosen preview plug-in
    DocumentFile file;
    RulerRecord rulers;
    GuideRecord guides;
};

// The object as an image floater, or null if it is something else.
inline Picture* image_of(Cruiser* object)
{
    return object && object->kind == ObjectKind::image ? static_cast<Picture*>(object) : nullptr;
}

inline bool has_pending_transform(const Cruiser& object)
{
    return object.kind == ObjectKind::image && static_cast<const Picture&>(object).pending.source;
}

extern ListLink picture_list;               // documents whose windows are open
extern Picture* current_picture;            // the document that commands address, or null; set with its window
extern Picture* clone_source_picture;       // what brushes, fills and the tracing paper take pixels from, or null

constexpr int longest_picture_side = 32767;

// All pixels are 0. Null when memory and disk have no room: the caller tells the user.
// May evict.
Owned<Picture> new_picture(int height, int width);      // without an image if a side is 0
Owned<Picture> new_document_picture(int height, int width, const FileSpec& file);

// Gives the current document an image of another size, whose pixels are 0. Discards its undo steps
// and, with `drop_objects` or a new size, its objects, masks and annotations. On failure shows a
// message, changes nothing and returns false.
[[nodiscard]] bool resize_current_picture(int height, int width, bool drop_objects);

// `rect` must lie inside. With `whole_pixels` off the top bytes stay. May evict.
void fill_picture_rect(Picture& picture, const Rect& rect, uint32_t color, bool whole_pixels, bool show_progress);
void fill_all_tiles(Picture& picture, uint32_t value);

inline Rect whole_picture(const Picture& picture) { return make_rect(0, 0, picture.height, picture.width); }
inline bool has_view(const Picture& picture) { return picture.view.zoom_index != no_view; }

}  // namespace canvora
