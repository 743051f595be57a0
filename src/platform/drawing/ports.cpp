/*
 * Keeps the current port, which drawing calls look up instead of taking it as an argument, and
 * works out where a port may be painted and what has been painted. PortScope objects form a chain
 * through `outer`, and each puts back the port it found. The current port, the chain and the list
 * of visible parts are shared without a lock, so calls must come from one thread.
 */
#include "platform/drawing/paint.h"

namespace canvora {

int screen_scale()
{
    return host::scale();
}

static Port fallback_port;
// Never null: wherever a port is missing or destroyed, the fallback takes its place.
static Port* current_port = &fallback_port;
static PortScope* innermost_scope = nullptr;

Region open_clip()
{
    Region region;
    mtb_set_rect_region(region, -32767, -32767, 32767, 32767);
    return region;
}

Port::~Port()
{
    if (current_port == this)
        current_port = &fallback_port;
    // An open scope may still be due to restore this port, which would leave a dangling pointer.
    for (PortScope* scope = innermost_scope; scope; scope = scope->outer) {
        if (scope->saved == this)
            scope->saved = &fallback_port;
    }
}

Port* mtb_get_port()
{
    return current_port;
}

void mtb_set_port(Port* port)
{
    current_port = port ? port : &fallback_port;
}

PortScope::PortScope(Port* port) : saved(current_port), outer(innermost_scope)
{
    innermost_scope = this;
    mtb_set_port(port);
}

// Scopes must end in the reverse order of their start, since the chain is simply cut back to
// `outer`.
PortScope::~PortScope()
{
    innermost_scope = outer;
    mtb_set_port(saved);
}

void mtb_local_to_global(Point& point)
{
    const Point origin = current_port->origin;
    point = {to_coordinate(point.v + origin.v), to_coordinate(point.h + origin.h)};
}

void mtb_global_to_local(Point& point)
{
    const Point origin = current_port->origin;
    point = {to_coordinate(point.v - origin.v), to_coordinate(point.h - origin.h)};
}

void mtb_get_clip(Region& out)
{
    out = current_port->clip;
}

void mtb_set_clip(const Region& clip)
{
    current_port->clip = clip;
}

void mtb_clip_rect(const Rect& rect)
{
    mtb_rect_region(current_port->clip, rect);
}

void note_damage(Port& port, const Rect& local)
{
    Region& damage = port.damage;
    Rect area;
    if (!mtb_intersect_rect(local, port.port_rect, area))
        return;
    // Painting often repeats in one place, so a look at the last rectangle saves the costlier
    // union.
    const Rect* last = damage.rects.empty() ? nullptr : &damage.rects.back();
    if (last && last->top <= area.top && last->left <= area.left && last->bottom >= area.bottom &&
        last->right >= area.right)
        return;
    Region added;
    mtb_rect_region(added, area);
    mtb_union_region(damage, added, damage);
    // Showing a little too much is cheaper than many small pieces.
    if (damage.rects.size() > 32)
        mtb_rect_region(damage, Rect(damage.bounds));
}

// With bounds.left 10 and scale 2, a local left of 13 becomes pixel 6. Nothing is clipped here.
Area map_area(const PixMap& map, const Rect& local)
{
    return {(local.left - map.bounds.left) * map.scale, (local.top - map.bounds.top) * map.scale,
            (local.right - map.bounds.left) * map.scale, (local.bottom - map.bounds.top) * map.scale};
}

// The units that `area` touches.
static Rect units_around(const PixMap& map, const Area& area)
{
    // Rounds down below zero too: at scale 2, pixels -1 and -2 both lie in unit -1. Pixels 1 to 3
    // touch units 0 to 2, as the far edges are exclusive.
    const auto below = [&](int pixels) { return pixels >= 0 ? pixels / map.scale : -((-pixels - 1) / map.scale) - 1; };
    return make_rect(map.bounds.top + below(area.top), map.bounds.left + below(area.left),
                     map.bounds.top + below(area.bottom - 1) + 1, map.bounds.left + below(area.right - 1) + 1);
}

void note_map_damage(Port& port, const Area& area)
{
    note_damage(port, units_around(*port.map, area));
}

std::span<const Area> visible_parts(const Port& port, const Area& area)
{
    // The returned span is valid until the next call, which refills this list.
    static std::vector<Area> parts;
    parts.clear();
    const PixMap* map = port.map;
    Rect limit;
    if (!map || !map->pixels || is_empty(area) || !mtb_intersect_rect(port.port_rect, map->bounds, limit) ||
        !mtb_intersect_rect(limit, units_around(*map, area), limit))
        return {};
    for (const Rect& clip : port.clip.rects) {
        Rect clipped;
        if (!mtb_intersect_rect(clip, limit, clipped))
            continue;
        if (!port.updating) {
            // The limit was widened to whole units, so the part is cut back to the pixels asked
            // for.
            parts.push_back(common_area(map_area(*map, clipped), area));
            continue;
        }
        for (const Rect& invalid : port.update_clip.rects) {
            Rect part;
            if (mtb_intersect_rect(clipped, invalid, part))
                parts.push_back(common_area(map_area(*map, part), area));
        }
    }
    return parts;
}

}  // namespace canvora
