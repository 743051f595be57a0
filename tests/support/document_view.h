#pragma once
#include "platform/host/host.h"
#include "platform/windows/windows.h"
#include "shell/documents/document_window.h"
#include "shell/documents/zoom.h"
#include "support/whole_program.h"

// The window of the current document, in tests of the whole program.

namespace canvora {

// Zooms about `center`, and turns the page by about 37 degrees.
inline void set_view(int zoom_index, bool turned, Point center)
{
    if (zoom_index != 0)
        set_document_zoom(zoom_index, &center);
    if (PictureView& view = current_picture->view; turned) {
        const Fixed cosine = 4 * fixed_one / 5, sine = 3 * fixed_one / 5;
        view.angle = mtb_fixed_atan2(cosine, sine);
        view.rotated = true;
        view.rotation = {cosine, sine, -sine, cosine};
        refresh_view_transform(*current_picture);
    }
}

// What the screen shows there after all waiting events, row by row.
inline std::vector<uint32_t> shown_in_window()
{
    WholeProgram::handle_events();
    present_screen();
    const host::Image frame = host::frame();
    const Point origin = current_picture->window->origin;
    const Rect content = current_picture->view.content;
    std::vector<uint32_t> shown;
    for (int v = content.top; v < content.bottom; ++v) {
        const uint32_t* row = &frame.pixels[size_t(origin.v + v) * size_t(frame.row) + size_t(origin.h)];
        shown.insert(shown.end(), row + content.left, row + content.right);
    }
    return shown;
}

}  // namespace canvora
