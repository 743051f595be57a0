#pragma once
#include "picture/document/frisket.h"

// Turns friskets into the top bytes of a picture: the selection of a document, the transparency
// of a floater. Rendering adds to what is there, and an inverted outline takes away from it.
// Nothing here saves for undo or records. All may evict.

namespace canvora {

struct Picture;

// All three return the rectangle of the pixels that changed.
Rect rasterize_friskets(Picture& picture, const Frisket& outline);      // with its holes, unfeathered
Rect render_frisket(Picture& picture, const Frisket& outline);          // with its feather
// The active ones. In a document they also become the outline selection, with its bounds and marquee.
Rect render_friskets_to_selection(Picture& picture, const FrisketList& friskets);

// Erases the old selection of the current document and renders its friskets again.
void rebuild_selection_from_friskets();

// Sets the top bytes to 255. `rect` may reach beyond the picture.
void clear_selection_rect(Picture& picture, const Rect& rect, bool show_progress = false);

// Gives an image without friskets or a floater mask one frisket around all of it. Returns whether it did.
bool select_whole_picture_if_none(Picture& document, Picture* image_or_null);

void free_object_paths(Picture& picture);
void deactivate_friskets(Picture& picture);             // those of a floater become selected instead
void activate_selected_friskets(Picture& picture);

// How a new outline meets the selection. Numbers of scripts.
enum class CombineMode : int16_t { replace = 0, add = 1, subtract = 2 };
// The last step of every tool that draws an outline, in the current document. With `record` it
// is recorded as a step that can be undone; the caller has saved that step with save_undo_paths.
void combine_frisket_with_selection(Frisket frisket, CombineMode mode, bool record);

}  // namespace canvora
