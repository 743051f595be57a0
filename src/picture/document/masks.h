#pragma once
#include "picture/tiles/tiled_buffer.h"

#include <cstdint>
#include <list>
#include <string>
#include <string_view>

// The masks of a document: the selection in its own pixels, the transparency of the current
// floater, and any number of stored planes. The list names each of them; one is current,
// and painting, fills and mask commands go there.

namespace canvora {

struct Picture;

// A stored 8-bit plane as large as its picture: 0 is selected, 255 is not.
struct MaskPlane {
    TiledBuffer plane;
    std::string name;               // at most 63 bytes
    bool shown = false;
    uint16_t opacity = 0x8000;      // of its color over the image
    uint32_t color = 0xFFFF0000;
    bool made_by_wand = false;      // the magic wand writes here, until the user changes or names it; not saved
};
constexpr size_t max_mask_planes = 32;      // of one picture

enum class MaskKind { image_selection = 0, floater = 1, stored = 2, floater_stored = 3 };  // as in scripts

struct Mask {
    MaskKind kind = MaskKind::image_selection;
    std::string name;
    Picture* floater = nullptr;     // set for floater and floater_stored
    MaskPlane* plane = nullptr;     // set for stored and floater_stored
};

// The masks of one picture. A floater has planes of its own, but no list.
struct PictureMasks {
    std::list<Mask> list;           // image selection, floater, floater's planes, document's planes
    Mask* current = nullptr;
    std::list<MaskPlane> planes;
    int next_number = 1;            // for default names
    int scroll_row = 0;             // first row that the mask list shows

    // How masks are shown while the picture's look.show_mask is on.
    bool image_hidden = false;      // one plane is shown alone, in gray
    bool overlay = false;           // the planes are shown as colors over the image
    bool floater_shown = false;     // floaters only: its own transparency is shown
};

// Inserts a record where its kind belongs in the list. An empty name gets the default name.
Mask& add_mask_record(Picture& document, Picture& owner, MaskKind kind, std::string_view name, MaskPlane* plane);
std::string default_mask_name(Picture& owner, MaskKind kind);      // advances the owner's next_number
void delete_mask_record(Picture& document, Mask& mask);     // the plane stays
Mask* get_current_mask(const Picture* picture_or_null);
// Making a floater's mask or a stored mask current deselects.
void set_current_mask(Picture& document, Mask* mask_or_null);
// After the list was rebuilt: makes the mask that matches `description` current, or else the first.
void select_matching_mask(Picture& document, const Mask& description);

const MaskPlane* find_visible_mask_plane(const Picture& picture);  // the first one shown, or null
bool is_mask_visible(const Picture& document, const Mask* mask_or_null);

// Appends a shown plane with nothing selected to those of `owner`, the document or one of its image
// floaters. An empty name gets the default name. Makes no record. Returns null after a message. May evict.
MaskPlane* new_mask_plane(Picture& document, Picture& owner, std::string_view name);

// These derive look.show_mask, image_hidden and overlay from which masks are shown.
void update_mask_view_flags(Picture& floater);
int recount_mask_view(Picture& document);               // returns how many of its planes are shown
// Also redraws. The image can be hidden only while exactly one plane is shown. Returns as recount_mask_view.
int set_mask_visible(Picture& document, Mask& mask, bool on);
void force_mask_view(Picture& document, bool on);       // shows the mask alone while a tool works on it

}  // namespace canvora
