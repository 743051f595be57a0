#pragma once
#include "picture/document/frisket.h"
#include "platform/base/geometry.h"

// What commands and brushes work on: the current object of a document, or else its selected pixels while their
// marquee is shown, or else all of it. Selected pixels are the top bytes of the image, from 0 selected to 255 not.
// They are rendered from the outlines or set pixel by pixel. In a floater the same bytes are its transparency.

namespace canvora {

struct Picture;

constexpr uint32_t unselected = 0xFF000000;     // the top byte of a pixel that is not selected
// Which side of the selected pixels may be painted. Numbers of scripts and files.
enum class MaskMode : int16_t { off = 0, outside = 1, inside = 2 };

// What a document shows of its selected pixels. Every step of Undo brings it back.
struct ShownSelection {
    bool object_target = false;     // not about objects: the selected pixels fill target_rect, a plain rectangle
    Rect target_rect = {};          // the working rectangle of commands; see set_target_rect
    bool marquee_shown = false;     // off while an object is current; the selected pixels wait for Reselect then
    bool ants_hidden = false;       // by Hide Selection Marquee: only brushes keep to the selection until they are shown again
    MaskMode mask_mode = MaskMode::inside;      // as it was chosen; frisket_draw_mode_value tells what holds now
    bool operator==(const ShownSelection&) const = default;
};

// Else fills and effects take the whole picture.
inline bool marquee_is_seen(const ShownSelection& shown) { return shown.marquee_shown && !shown.ants_hidden; }

struct SelectionState : ShownSelection {
    // Of a document.
    Rect target_window_rect;        // target_rect in the window

    // Of a document, and of a floater in its own pixels.
    FrisketList friskets = {};
    bool outline_selection = false;     // the top bytes were rendered from the friskets
    bool pixel_selection = false;       // selected pixel by pixel, without outlines
    Rect selection_bounds;              // of the selected pixels; empty without any
    Fixed feather = 0;                  // pixels
    bool feather_on = false;
    Fixed feather_margin = 0;           // of a floater: room for feathering around its outlines
};

void set_target_rect(Picture& document, const Rect& rect);

struct Selection {
    bool exists = false;
    bool unmasked = false;          // a plain rectangle, or a floater without outlines
    bool floating = false;          // the current object
    explicit operator bool() const { return exists; }
};
// Whether something limits what commands work on. Null has no selection.
Selection query_selection(const Picture* document_or_null);
// Where the selection lets brushes paint: `off` means everywhere. It is the answer for brushes, the marquee
// and the palettes alike, so that no selection can hold paint back unseen.
MaskMode frisket_draw_mode_value(const Picture* document_or_null);

// What an effect, a fill or a transform works on. With `floating` it is the current object, of
// which the caller refuses groups. Unless `unmasked`, pixels change only as far as their top
// bytes select them.
struct EffectTarget {
    bool unmasked = true;
    bool floating = false;
    Rect rect;                      // in the document; also left in its target_rect
};
EffectTarget get_effect_target(Picture& document);

// Both only set object_target: whether the selected pixels are a plain rectangle. Which floater is current they leave alone.
void set_floater_target();                          // of the current document
void clear_floater_target(Picture& document);

}  // namespace canvora
