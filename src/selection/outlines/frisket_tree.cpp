/*
 * Recursive walks over nested lists of friskets, with queries and edits of their flags built on
 * them. Visitors get a reference into the list, so they change friskets in place. The walk over
 * selected friskets, `walk_path_tree`, duplication and the removal of selected ones look into open
 * groups but take a closed one as a single object, while the other walks enter groups of both
 * kinds. The removals work from the members outwards, so that a group is judged by what is left in
 * it.
 */
#include "selection/outlines/frisket_tree.h"

#include "foundation/dialogs/messages.h"
#include "platform/files/resources.h"

#include <algorithm>

namespace canvora {

void for_each_outline(FrisketList& friskets, const FrisketVisitor& visit)
{
    for (Frisket& frisket : friskets) {
        if (frisket.group)
            for_each_outline(frisket.children, visit);
        else
            visit(frisket);
    }
}

void for_each_outline_and_group(FrisketList& friskets, const FrisketVisitor& visit)
{
    for (Frisket& frisket : friskets) {
        visit(frisket);
        if (frisket.group)
            for_each_outline_and_group(frisket.children, visit);
    }
}

static void visit_selected(FrisketList& friskets, const FrisketVisitor& visit, bool all)
{
    for (auto frisket = friskets.rbegin(); frisket != friskets.rend(); ++frisket) {
        const bool selected = all || frisket->flags & frisket_selected;
        // `all` says that a selected closed group lies further out, so members count as selected
        // whatever their own flags. A closed group is entered only if selected, hence
        // `!frisket->open` is enough to turn `all` on. The flag of an open group selects none of
        // its members.
        if (!frisket->group && selected)
            visit(*frisket);
        else if (frisket->group && (frisket->open || selected))
            visit_selected(frisket->children, visit, all || !frisket->open);
    }
}

void for_each_selected_frisket(FrisketList& friskets, const FrisketVisitor& visit) { visit_selected(friskets, visit, false); }

Frisket* walk_path_tree(FrisketList& friskets, const std::function<bool(Frisket&)>& found, int level)
{
    for (auto frisket = friskets.rbegin(); frisket != friskets.rend(); ++frisket) {
        // Set before `found` runs, so that it can read the level. Friskets after the accepted one
        // keep their old levels.
        frisket->group_level = int16_t(level);
        if (found(*frisket))
            return &*frisket;
        if (!frisket->group || !frisket->open)
            continue;
        if (Frisket* member = walk_path_tree(frisket->children, found, level + 1))
            return member;
    }
    return nullptr;
}

FixedRect selected_frisket_bounds(FrisketList& friskets)
{
    FixedRect bounds;
    for_each_selected_frisket(friskets, [&](Frisket& outline) { fixed_rect_union_into(outline.bounds, bounds); });
    return bounds;
}

static bool frisket_tree_has_active(const Frisket& frisket)
{
    return frisket.group ? std::ranges::any_of(frisket.children, frisket_tree_has_active)
                         : (frisket.flags & frisket_active) != 0;
}

FrisketList copy_active_frisket_list(const FrisketList& friskets)
{
    FrisketList copies;
    // A group is copied whole, inactive members included.
    std::ranges::copy_if(friskets, std::back_inserter(copies), frisket_tree_has_active);
    return copies;
}

bool friskets_all_unrendered(const FrisketList& friskets)
{
    return std::ranges::all_of(friskets, [](const Frisket& frisket) {
        return frisket.group ? friskets_all_unrendered(frisket.children) : (frisket.flags & frisket_excluded) != 0;
    });
}

static void clear_flag(FrisketList& friskets, FrisketFlag flag)
{
    for_each_outline_and_group(friskets, [&](Frisket& frisket) { frisket.flags &= ~flag; });
}

void deselect_all_paths(FrisketList& friskets) { clear_flag(friskets, frisket_selected); }
void deactivate_all_paths(FrisketList& friskets) { clear_flag(friskets, frisket_active); }

void remove_excluded_friskets(FrisketList& friskets)
{
    friskets.remove_if([](Frisket& frisket) {
        if (!frisket.group)
            return (frisket.flags & frisket_excluded) != 0;
        remove_excluded_friskets(frisket.children);
        return update_frisket_bounds(frisket);
    });
}

void remove_selected_friskets(FrisketList& friskets)
{
    friskets.remove_if([](Frisket& frisket) {
        // A closed group goes or stays by its own flag, with all its members. An open one first
        // loses its selected members, and then goes only if `update_frisket_bounds` returns true.
        if (!frisket.group || !frisket.open)
            return (frisket.flags & frisket_selected) != 0;
        remove_selected_friskets(frisket.children);
        return update_frisket_bounds(frisket);
    });
}

void duplicate_selected_friskets(FrisketList& friskets)
{
    for (auto frisket = friskets.begin(); frisket != friskets.end(); ++frisket) {
        if (frisket->group && frisket->open) {
            duplicate_selected_friskets(frisket->children);
        } else if (frisket->flags & frisket_selected) {
            // The copy goes in before the source, so the loop doesn't meet it again, and it keeps
            // the selected flag that the source then loses.
            friskets.insert(frisket, *frisket);
            frisket->flags &= ~frisket_selected;
            deselect_all_paths(frisket->children);
        }
    }
}

std::string new_frisket_name()
{
    constexpr int16_t path_text = 289;
    static int count = 0;
    return mtb_get_indexed_string(general_strings, path_text) + ' ' + std::to_string(++count);
}

}  // namespace canvora
