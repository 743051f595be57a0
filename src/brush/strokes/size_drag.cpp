#include "brush/strokes/size_drag.h"

#include "brush/settings/brush_sliders.h"
#include "picture/document/picture.h"
#include "platform/windows/windows.h"
#include "shell/tools/tools.h"

#include <cmath>

namespace canvora {

namespace {

struct Circle {
    Point center;
    double radius = 0;                  // window pixels
};
Circle circle;

// Drawn a second time it is gone.
void invert_circle(const Picture& document)
{
    const PortScope port(document.window);
    const int radius = int(circle.radius + 0.5);
    const auto [v, h] = circle.center;
    mtb_clip_rect(document.view.content);
    mtb_pen_normal();
    mtb_pen_mode(pen_xor);
    mtb_pen_pattern(gray_pattern);
    mtb_frame_oval(make_rect(v - radius, h - radius, v + radius, h + radius));
    mtb_pen_normal();
    mtb_clip_rect(document.window->port_rect);
}

bool begin_circle(Event& event)
{
    circle = {event.where, 0};
    return true;
}

void follow_circle(Event& event)
{
    const double radius = std::hypot(event.where.h - circle.center.h, event.where.v - circle.center.v);
    if (!current_picture || radius == circle.radius)
        return;
    invert_circle(*current_picture);
    circle.radius = radius;
    invert_circle(*current_picture);
}

void take_size(Event& event)
{
    constexpr double largest_radius = 750;      // picture pixels
    follow_circle(event);
    if (!current_picture || circle.radius == 0)
        return;
    invert_circle(*current_picture);
    const double radius = circle.radius * get_view_pixel_size(current_picture->view) / fixed_one;
    const Fixed size_log = Fixed(std::log(std::min(radius, largest_radius)) * fixed_one + 0.5);
    set_brush_slider(*find_brush_slider("Set Brush Size"), size_log);
}

}  // namespace

void register_size_drag() { brush_size_action = {.press = begin_circle, .drag = follow_circle, .release = take_size}; }

}  // namespace canvora
