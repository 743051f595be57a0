/*
 * Passes pictures and text between the program and the host's clipboard, turning away pictures
 * with no area or too few pixels.
 */
#include "platform/windows/clipboard.h"

#include "platform/host/host.h"

namespace canvora {

bool get_clipboard_picture(ClipboardPicture& out) { return host::clip_get(out.pixels, out.width, out.height); }

bool put_clipboard_picture(const ClipboardPicture& picture)
{
    // The product is computed as size_t, not int. Extra pixels at the end do no harm, since rows
    // are exactly width apart.
    if (picture.width <= 0 || picture.height <= 0 || picture.pixels.size() < size_t(picture.width) * picture.height)
        return false;
    // Only read from.
    return host::clip_put({const_cast<uint32_t*>(picture.pixels.data()), picture.width, picture.height, picture.width});
}

std::string get_clipboard_text() { return host::clip_get_text(); }

void put_clipboard_text(std::string_view text) { host::clip_put_text(text); }

}  // namespace canvora
