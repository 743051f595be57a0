#include "selection/outlines/widening.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/area.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/frisket_tree.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace canvora {

namespace {

constexpr int halfway = 0x7FFF;         // of the progress

struct PickedOutline {
    FrisketList* list = nullptr;
    FrisketList::iterator place;

    bool cuts() const { return place->flags & frisket_inverted; }
};

// In the order in which they are rendered.
void find_picked(FrisketList& friskets, bool inherited, std::vector<PickedOutline>& picked)
{
    for (auto place = friskets.begin(); place != friskets.end(); ++place) {
        const bool selected = inherited || place->flags & frisket_selected;
        if (place->group && (selected || place->open))
            find_picked(place->children, selected, picked);
        else if (!place->group && selected)
            picked.push_back({&friskets, place});
    }
}

Rect bounds_around(std::span<const PickedOutline> outlines, double margin)
{
    FixedRect all;
    for (const PickedOutline& outline : outlines)
        fixed_rect_union_into(outline.place->bounds, all);
    const auto low = [&](Fixed side) { return int(std::floor(std::max(fixed_to_real(side) - margin, -32'000.0))); };
    const auto high = [&](Fixed side) { return int(std::ceil(std::min(fixed_to_real(side) + margin, 32'000.0))); };
    return make_rect(low(all.min.y), low(all.min.x), high(all.max.y), high(all.max.x));
}

// Each outline adds to those before it or cuts out of them. `always_add` takes those that cut for an area of their own.
Area area_of(std::span<const PickedOutline> outlines, const Rect& bounds, bool always_add)
{
    Area area = join_parts(AreaParts(bounds));
    for (size_t i = 0; i < outlines.size();) {
        const bool cuts = outlines[i].cuts();
        AreaParts parts(bounds);
        for (; i < outlines.size() && outlines[i].cuts() == cuts; ++i)
            add_outline(parts, *outlines[i].place);
        const Area next = join_parts(std::move(parts));
        area = cuts && !always_add ? combine_areas(area, next, [](bool inside, bool cut) { return inside && !cut; })
                                   : combine_areas(area, next, [](bool inside, bool added) { return inside || added; });
    }
    return area;
}

// A long way is gone in growing steps: each smooths a rough edge, and leaves fewer lines for those after it.
Area move_edge(Area area, double amount)
{
    constexpr double first_step = 4, growth = 4;
    const double distance = std::abs(amount);
    for (double done = 0, next = first_step; done < distance; done = next, next *= growth) {
        AreaParts parts(area.bounds);
        for (const Frisket& outline : trace_area(area, 0, halfway))
            add_surroundings(parts, outline, std::min(next, distance) - done);
        const Area near_edge = join_parts(std::move(parts));
        area = amount > 0 ? combine_areas(area, near_edge, [](bool inside, bool near) { return inside || near; })
                          : combine_areas(area, near_edge, [](bool inside, bool near) { return inside && !near; });
    }
    return area;
}

bool widen_outlines(std::span<const PickedOutline> outlines, double amount, bool border, bool cut)
{
    if (outlines.empty() || amount == 0)
        return !outlines.empty();
    const Rect bounds = bounds_around(outlines, std::max(amount, 0.0) + 1);
    if (mtb_empty_rect(bounds))         // outlines without points, or beyond all places that a picture can have
        return false;
    const Area before = area_of(outlines, bounds, cut);
    Area after = move_edge(before, amount);
    if (border)
        after = combine_areas(before, after, [](bool was, bool is) { return was != is; });
    FrisketList result = trace_area(after, halfway, 2 * halfway);
    if (result.empty())
        return false;
    const PickedOutline& first = outlines.front();
    for (Frisket& outline : result) {
        outline.flags = frisket_selected | (first.place->flags & (frisket_active | frisket_inverted));
        outline.name = &outline == &result.front() ? first.place->name : new_frisket_name();
        outline.opacity = first.place->opacity;
    }
    set_feather(result, first.place->feather);
    first.list->splice(first.place, result);
    for (const PickedOutline& outline : outlines)
        outline.list->erase(outline.place);
    return true;
}

}  // namespace

bool widen_selected_friskets(FrisketList& friskets, Fixed amount, bool border)
{
    std::vector<PickedOutline> picked;
    find_picked(friskets, false, picked);
    for (const PickedOutline& outline : picked) {
        if (outline.place->polygon.empty() || outline.place->flags & frisket_polygon_stale)
            flatten_frisket(*outline.place);
        update_frisket_bounds(*outline.place);
    }
    // What only cuts out of outlines that aren't selected has an edge of its own.
    const auto adding = std::ranges::find_if_not(picked, &PickedOutline::cuts);
    const bool cuts = widen_outlines({picked.begin(), adding}, fixed_to_real(amount), border, true);
    const bool adds = widen_outlines({adding, picked.end()}, fixed_to_real(amount), border, false);
    update_frisket_list_bounds(friskets);
    return cuts || adds;
}

}  // namespace canvora
