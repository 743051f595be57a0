#include "shell/documents/zoom.h"

#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/screen_tools.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/scrolling.h"
#include "platform/files/resources.h"
#include "platform/windows/windows.h"
#include "shell/commands/announcements.h"
#include "shell/commands/image_menus.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/documents.h"
#include "shell/documents/screen_mode.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace canvora {

static constexpr int movie_title = 368, picture_title = 369, preview_suffix = 103;

std::string zoom_text(int zoom_index)
{
    const int factor = zoom_factors[size_t(std::abs(zoom_index))];
    if (zoom_index >= 0)
        return std::to_string(factor * 100) + "%";
    std::string percent = std::to_string(100 / factor);
    if (const int tenth = (2000 / factor + 1) / 2 % 10)
        percent.append(1, '.').append(1, char('0' + tenth));
    return percent.append(1, '%');
}

// Formats that begin with "~" are for languages that tell the name last.
static std::string title_of(const Picture& document)
{
    if (movie_hooks.is_movie(document)) {
        const MovieFrame frame = movie_hooks.frame(document);
        const std::string format = mtb_get_indexed_string(general_strings, movie_title);
        const std::string number = std::to_string(frame.number), count = std::to_string(frame.count);
        return format.starts_with("~") ? fill_format(format.substr(1), {number, count, frame.movie})
                                       : fill_format(format, {frame.movie, number, count});
    }
    const std::string format = mtb_get_indexed_string(general_strings, picture_title);
    const std::string &name = document.file.spec.name, zoom = zoom_text(document.view.zoom_index);
    const std::string title = format.starts_with("~") ? fill_format(format.substr(1), {zoom, name})
                                                      : fill_format(format, {name, zoom});
    const bool previews = document.output_preview && plugin_hooks.output_preview_chosen();
    return previews ? title + mtb_get_indexed_string(interface_strings, preview_suffix) : title;
}

void update_document_title(Picture& document)
{
    if (!document.window)
        return;
    mtb_set_window_title(document.window, title_of(document));
    rebuild_image_menus();
}

static void show_at(Picture& document, int zoom_index)
{
    document.view.zoom_index = zoom_index;
    layout_document_scroll_bars(document);
    announce_int("Zoom Factor", zoom_index + max_zoom_index);
    announce_redraw("Brush Dab Preview");
    update_document_title(document);
}

void set_document_zoom(int zoom_index, const Point* center_or_null)
{
    if (!current_picture || std::abs(zoom_index) > max_zoom_index)
        return;
    Picture& document = *current_picture;
    if (center_or_null)
        document.view.scroll_origin = window_point_to_picture_fixed(document.view, *center_or_null);
    show_at(document, zoom_index);
}

void zoom_about_point(int zoom_index, Point fixed)
{
    if (!current_picture || std::abs(zoom_index) > max_zoom_index || zoom_index == current_picture->view.zoom_index)
        return;
    PictureView& view = current_picture->view;
    const FixedPoint there = window_point_to_picture_fixed(view, fixed);
    view.zoom_index = zoom_index;
    refresh_view_transform(*current_picture);
    const FixedPoint now = window_point_to_picture_fixed(view, fixed);
    view.scroll_origin = {view.scroll_origin.x + there.x - now.x, view.scroll_origin.y + there.y - now.y};
    show_at(*current_picture, zoom_index);
}

static FixedPoint size_of_turned_picture(const Picture& document)
{
    const ViewMatrix& turn = document.view.rotation;
    const auto length = [](Fixed along, int a, Fixed across, int b) {
        return Fixed(std::min<int64_t>(INT32_MAX, std::abs(int64_t(along)) * a + std::abs(int64_t(across)) * b));
    };
    return {length(turn.xx, document.width, turn.xy, document.height),
            length(turn.yy, document.height, turn.yx, document.width)};
}

// Sizes the window and moves it beside the palettes. If it is too large for that, all of it is at least on the screen.
static void fit_window(Picture& document, int width, int height)
{
    mtb_size_window(document.window, width, height, true);
    const Rect frame = window_frame(document.window), room = room_for_documents();
    const bool has_room = rect_width(frame) <= rect_width(room) && rect_height(frame) <= rect_height(room);
    const Rect place = has_room ? place_in_room(frame, room) : place_on_desktop(frame);
    const Point origin = document.window->origin;
    mtb_move_window(document.window, origin.h + place.left - frame.left, origin.v + place.top - frame.top, false);
    layout_document_scroll_bars(document);
}

void run_zoom_to_fit_screen()
{
    if (!current_picture)
        return;
    constexpr int scroll_bar = 15, frame = 55;          // what the window needs around the picture
    Picture& document = *current_picture;
    const Rect screen = mtb_get_desktop_region().bounds;
    const FixedPoint size = size_of_turned_picture(document);
    for (int zoom_index = max_zoom_index; zoom_index >= -max_zoom_index; --zoom_index) {
        const int factor = zoom_factors[size_t(std::abs(zoom_index))];
        const double scale = (zoom_index < 0 ? 1.0 / factor : factor) / fixed_one;
        const int width = int(std::ceil(size.x * scale)), height = int(std::ceil(size.y * scale));
        if (width + scroll_bar > rect_width(screen) || height + frame > rect_height(screen))
            continue;
        set_document_zoom(zoom_index);
        if (!in_screen_mode() && !document.window->zoomed)
            fit_window(document, width + scroll_bar, height + scroll_bar);
        break;
    }
    center_picture_in_window();
}

void announce_view_angle(Fixed dragged_by, bool live)
{
    constexpr double full_turn = 2 * std::numbers::pi;
    double angle = current_picture ? double(current_picture->view.angle - dragged_by) / fixed_one : 0;
    angle -= angle > full_turn ? full_turn : angle < 0 ? -full_turn : 0;
    angle += 0.5 / fixed_one;           // stored angles are rounded: that of 270 degrees lies just below it
    announce_fixed("Canvas Rotation Angle", Fixed(angle * 180 / std::numbers::pi) * fixed_one, live);
}

void reset_rotation(Picture& document)
{
    PictureView& view = document.view;
    if (!view.rotated)
        return;
    view.rotated = false;
    view.angle = 0;
    view.rotation = {};
    refresh_view_transform(document);
    update_document_scroll_bars(document);
    announce_view_angle();
}

}  // namespace canvora
