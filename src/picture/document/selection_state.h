#pragma once
#include "picture/document/frisket.h"
#include "platform/base/geometry.h"

// What commands work on. A document has a target, either a rectangle or its current
// floater, and besides it selected pixels: the top bytes of the image, 0 selected to 255
// not. They come from the outlines, or stand for themselves. In a floater the same bytes
// are its transparency.

namespace canvora {

struct Picture;

struct SelectionState {
    // Of a document.
    bool object_target = false;     // the target is target_rect, or the floater that fills it
    bool floating = false;          // ... the current floater
    Rect target_rect;               // the working rectangle of commands; see set_target_rect
    Rect target_window_rect;        // the same in the window
    bool marquee_shown = false;     // hidden, a selection limits nothing

    // Of a document, and of a floater in its own pixels.
    FrisketList friskets;
    bool friskets_unrendered = false;   // the top bytes don't show them yet
    bool outline_selection = false;     // the top bytes show them
    bool pixel_selection = false;       // the top bytes stand for themselves
    Rect selection_bounds;              // of the selected pixels; empty without any
    Fixed feather = 0;                  // pixels
    bool feather_on = false;
    Fixed feather_margin = 0;           // of a floater: room for feathering around its outlines
};

void set_target_rect(Picture& document, const Rect& rect);

struct Selection {
    bool exists = false;
    bool unmasked = false;          // a plain rectangle, or a floater without outlines
    bool floating = false;          // the current floater
    explicit operator bool() const { return exists; }
};
// Whether something limits what commands work on. Null has no selection.
Selection query_selection(const Picture* document_or_null);

void set_floater_target();                          // of the current document
void clear_floater_target(Picture& document);

// What the selection tools do for those below them. Until they exist no picture has
// outlines or selected pixels, and nothing of this can be asked for.
struct SelectionTools {
    void (*deselect)(Picture& document) = nullptr;              // hides the marquee and leaves mask mode
    // Undo put outlines back: render them, if need be, then trace and show the marquee.
    void (*selection_restored)(Picture& picture, bool pixels_came_back) = nullptr;
    void (*show_selection_bounds)() = nullptr;                  // in the palettes
};
extern SelectionTools selection_tools;

}  // namespace canvora
