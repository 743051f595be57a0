#include "shell/documents/tracing_paper.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_overlays.h"
#include "shell/documents/documents.h"

namespace canvora {

constexpr int16_t leave_tracing_alert = 81;

// The clone source shines through if it fits, or else the neighbors of a movie's frame.
static bool can_trace(const Picture& document) { return fits_clone_source(document) || movie_hooks.is_movie(document); }

bool is_traced(const Picture& document) { return tracing_paper_on && can_trace(document); }

void run_tracing_paper()
{
    if (!current_picture || !can_trace(*current_picture))
        return;
    tracing_paper_on = !tracing_paper_on;
    if (tracing_paper_on)
        canvas_grid_shown = false;
    if (movie_hooks.is_movie(*current_picture))
        movie_hooks.reload_frame(*current_picture);
    invalidate_document_windows();
    adjust_menus();
}

bool leave_tracing_paper()
{
    if (!current_picture || !is_traced(*current_picture))
        return true;
    if (show_stop_alert(leave_tracing_alert) != 1)
        return false;
    tracing_paper_on = false;
    invalidate_document_windows();
    adjust_menus();
    return true;
}

void show_grid(bool on)
{
    canvas_grid_shown = on;
    if (on && tracing_paper_on) {
        tracing_paper_on = false;
        if (current_picture && movie_hooks.is_movie(*current_picture))
            movie_hooks.reload_frame(*current_picture);
    }
    invalidate_document_windows();
    adjust_menus();
}

}  // namespace canvora
