#include "selection/outlines/widening.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/area.h"
#include "selection/outlines/area_lines.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/frisket_tree.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <utility>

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

bool is_covered(bool inside, bool added) { return inside || added; }
bool is_left(bool inside, bool cut) { return inside && !cut; }

// Each outline adds to those before it or cuts out of them. `always_add` takes those that cut for an area of their own.
Area area_of(std::span<const PickedOutline> outlines, const Rect& bounds, bool always_add)
{
    Area area = join_parts(AreaParts(bounds));
    for (size_t i = 0; i < outlines.size();) {
        const bool cuts = outlines[i].cuts();
        AreaParts parts(bounds);
        for (; i < outlines.size() && outlines[i].cuts() == cuts; ++i)
            add_outline(parts, *outlines[i].place);
        Area next = join_parts(std::move(parts));
        area = combine_areas(std::move(area), std::move(next), cuts && !always_add ? &is_left : &is_covered);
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
        area = combine_areas(std::move(area), join_parts(std::move(parts)), amount > 0 ? &is_covered : &is_left);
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
    Area area = area_of(outlines, bounds, cut);
    Area before = border ? area : Area();
    area = move_edge(std::move(area), amount);
    if (border)
        area = combine_areas(std::move(before), std::move(area), [](bool was, bool is) { return was != is; });
    FrisketList result = trace_area(area, halfway, 2 * halfway);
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

int64_t count_crossings(const Frisket& outline)
{
    int64_t way = 0;
    for (size_t i = 0; i + 1 < outline.polygon.size(); ++i) {
        const FixedPoint from = outline.polygon[i], to = outline.polygon[i + 1];
        way += std::abs(int64_t(to.x) - from.x) + std::abs(int64_t(to.y) - from.y);
    }
    return std::accumulate(outline.children.begin(), outline.children.end(), way * lines_per_pixel / fixed_one,
                           [](int64_t sum, const Frisket& hole) { return sum + count_crossings(hole); });
}

}  // namespace

int64_t memory_to_widen(FrisketList& friskets)
{
    constexpr int64_t bytes_for_crossing = 40;          // measured
    int64_t crossings = 0;
    for_each_selected_frisket(friskets, [&](const Frisket& outline) { crossings += count_crossings(outline); });
    return crossings * bytes_for_crossing;
}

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
