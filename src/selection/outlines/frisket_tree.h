#pragma once
#include "picture/document/frisket.h"

#include <functional>

// Walks over a list of friskets and its groups, and the flags that they change. The last frisket
// of a list lies on top. Nothing here draws.

namespace canvora {

using FrisketVisitor = std::function<void(Frisket&)>;

// Every outline in list order, through all groups. Holes are part of their outline.
void for_each_outline(FrisketList& friskets, const FrisketVisitor& visit);
void for_each_outline_and_group(FrisketList& friskets, const FrisketVisitor& visit);        // a group before its members
// From the top down: selected outlines, also in open groups, and all members of a selected closed group.
void for_each_selected_frisket(FrisketList& friskets, const FrisketVisitor& visit);
// From the top down, entering only open groups; sets the group levels. Returns the first frisket
// that `found` accepts, or null.
Frisket* walk_path_tree(FrisketList& friskets, const std::function<bool(Frisket&)>& found, int level = 1);

FixedRect selected_frisket_bounds(FrisketList& friskets);
FrisketList copy_active_frisket_list(const FrisketList& friskets);     // with the groups that hold an active one
bool friskets_all_unrendered(const FrisketList& friskets);             // they select nothing; true for none

void deselect_all_paths(FrisketList& friskets);
void deactivate_all_paths(FrisketList& friskets);
void remove_excluded_friskets(FrisketList& friskets);      // and groups that are left empty
void remove_selected_friskets(FrisketList& friskets);      // the same
void duplicate_selected_friskets(FrisketList& friskets);   // each copy lies below its source and is selected instead

std::string new_frisket_name();         // "Path 7"

}  // namespace canvora
