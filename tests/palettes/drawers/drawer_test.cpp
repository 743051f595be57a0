/*
 * Exercises the drawers that show a few library items in slots and the rest in a panel that opens.
 * Most tests replace the Paper drawer's library with numbered items whose callbacks note what is
 * chosen or dropped, so slots can be compared as lists of ids. Later tests use the real brush and
 * paper libraries, and the last one mixes opening, scrolling, tearing off and refilling at random.
 */
#include "palettes/drawers/drawer.h"

#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "platform/base/bytes.h"
#include "platform/controls/controls.h"
#include "shell/commands/announcements.h"

#include "palettes/palette_hand.h"

#include <random>

using namespace canvora;

namespace {

using Ids = std::vector<int>;

// The drawer of the Paper page, with a library of numbers.
struct Drawers : PaletteHand {
    // Static because the callbacks in fill are lambdas without captures and can't reach members of
    // the fixture object.
    static inline int count = 0, current = 1, first_name = 1;
    static inline Ids chosen;
    static inline Point dropped;
    static constexpr int broken_item = 9;
    Drawer& drawer = *find_library_drawer("Paper");

    void fill(int items)
    {
        count = items;
        DrawerKind kind{"Paper", 0, "Open Paper Library"};
        kind.list = [] {
            std::vector<LibraryEntry> entries;
            for (int i = 0; i < count; ++i)
                entries.push_back({"Item " + std::to_string(first_name + i), new_pic(30, 30)});
            return entries;
        };
        // A current item beyond the end of the library counts as none, 0.
        kind.current = [] { return current <= count ? current : 0; };
        // The broken item is noted as chosen but doesn't become current, which is how a choice
        // that fails looks to the drawer.
        kind.choose = [](int id) {
            chosen.push_back(id);
            current = id == broken_item ? current : id;
        };
        kind.drag_outline = [](const DrawerItem&) { return make_rect(-5, -5, 5, 5); };
        kind.drop = [](const DrawerItem&, Point where) { dropped = where; };
        register_drawer_kind(kind);
        refresh_library_drawer(&drawer);
    }
    void open(int items)
    {
        fill(items);
        tap(tab(paper_page));
        tap(*drawer.toggle);
        ASSERT_TRUE(drawer.is_open);
    }
    DrawerItem& item(int id) { return *find_drawer_item(&drawer, id); }
    // Ids start at 1, so 0 can stand for an empty slot.
    Ids slots()
    {
        Ids ids;
        for (int slot = 0; slot < drawer.columns; ++slot)
            ids.push_back(find_drawer_item_in_slot(&drawer, slot) ? find_drawer_item_in_slot(&drawer, slot)->id : 0);
        return ids;
    }
    static const PaletteObject* scroll_bar()
    {
        for (const auto& control : art_materials().current_state->objects) {
            if (control->scroll_bar)
                return control.get();
        }
        return nullptr;
    }
};

}  // namespace

TEST_F(Drawers, AnItemTakesTheSlotUsedLeastRecently)
{
    open(15);
    EXPECT_FALSE(scroll_bar());
    EXPECT_GT(item(1).cell_rect.top, item(6).cell_rect.top) << "rows fill from the bottom";
    tap(*item(1).slot_button);          // is current already
    tap(*item(2).slot_button);
    tap(*item(3).open_button);          // stands in a slot
    tap(*item(7).open_button);
    tap(*item(8).open_button);
    // The slots begin as 1 to 5. Items 1 and 2 were just used, and the tap on 3 does nothing, so 7
    // replaces 3 and 8 replaces 4. Once out of its slot, item 3 can be opened again.
    EXPECT_EQ(slots(), (Ids{1, 2, 7, 8, 5}));
    EXPECT_EQ(chosen, (Ids{2, 7, 8}));
    // The popup counts from 0, so 7 is item 8.
    EXPECT_EQ(drawer.name_popup->chosen, 7);
    EXPECT_FALSE(item(3).open_button->disabled);

    tap(*item(broken_item).open_button);
    EXPECT_TRUE(item(8).slot_button->selected) << "the choice failed";
}

TEST_F(Drawers, SlotsKeepTheirItemsWhenTheLibraryGrows)
{
    open(15);
    for (const int id : {8, 2, 12})
        tap(*(item(id).in_slot ? item(id).slot_button : item(id).open_button));
    hold(*item(2).slot_button, 120, middle(*item(2).slot_button));
    Ids kept = slots();
    // Names now start at “Item 0”, so each old item has an id one higher, and current and the kept
    // ids are raised to match. Slots that went by number would show the wrong items; the lock of
    // item 2 must be found on 3.
    first_name = 0;                     // a new item comes first
    ++current;
    fill(16);
    for (int& id : kept)
        ++id;
    EXPECT_EQ(slots(), kept);
    EXPECT_TRUE(item(3).locked);
    first_name = 1;
}

TEST_F(Drawers, AHeldSlotIsLockedButNeverTheLastOne)
{
    open(15);
    for (int id = 1; id <= 5; ++id)
        hold(*item(id).slot_button, 120, middle(*item(id).slot_button));
    // The fifth hold is refused, as some slot has to stay free for new items. Items 6 and 7 then
    // both go through that slot.
    EXPECT_EQ(std::ranges::count(drawer.items, true, &DrawerItem::locked), 4);
    tap(*item(6).open_button);
    tap(*item(7).open_button);
    // A drop on a locked slot is refused. The next hold unlocks it, and the same drag then puts 8
    // there, although that isn't the slot a tap would pick.
    drag_between(middle(*item(8).open_button), middle(*item(2).slot_button));
    EXPECT_EQ(slots(), (Ids{1, 2, 3, 4, 7}));

    hold(*item(2).slot_button, 120, middle(*item(2).slot_button));
    drag_between(middle(*item(8).open_button), middle(*item(2).slot_button));
    EXPECT_EQ(slots(), (Ids{1, 8, 3, 4, 7}));
    EXPECT_EQ(current, 8);
}

TEST_F(Drawers, ItemsAreDroppedOutsideWithoutBeingChosen)
{
    open(15);
    drawer.items_can_be_dragged = true;
    drag_between(middle(*item(7).open_button), {400, 500});
    EXPECT_EQ(dropped, (Point{400, 500}));
    EXPECT_EQ(chosen, Ids{});
}

TEST_F(Drawers, ManyItemsScroll)
{
    open(500);
    const PaletteObject* bar = scroll_bar();
    ASSERT_TRUE(bar);
    // 500 items in rows of five make 100 rows, of which three are shown, so the values run from 0
    // to 97. The bar starts at its end because the first row is at the bottom.
    EXPECT_EQ(bar->scroll_bar->value, 97);
    // Kept as a point, since item 1 scrolls away from it.
    const Point bottom_left = middle(*item(1).open_button);
    const Rect up_arrow = make_rect(bar->bounds.top, bar->bounds.left, bar->bounds.top + 8, bar->bounds.right);
    tap(middle(art_materials(), up_arrow));
    tap(bottom_left);
    scroll_open_drawer(art_materials(), -1000);
    tap(bottom_left);
    // One row up, the bottom left item is 6. The scroll by -1000 stops at 0, which is 97 rows up,
    // so the item there is 97 * 5 + 1 = 486.
    EXPECT_EQ(chosen, (Ids{6, 486}));
}

TEST_F(Drawers, AnAnnouncementOnlyShowsTheItem)
{
    fill(15);
    // The announced number counts from 0, so 11 is item 12. It must move into a slot without being
    // chosen through the callback.
    announce_int("Current Paper", 11);
    EXPECT_TRUE(item(12).slot_button && item(12).slot_button->selected);
    EXPECT_EQ(drawer.name_popup->chosen, 11);
    EXPECT_EQ(chosen, Ids{});
}

TEST_F(Drawers, SavedSlotsAreChecked)
{
    fill(8);
    // Number 99 isn't in the library, the second 7 is a repeat and -1 is no item. Their slots are
    // filled with the first items not yet shown, while 6 keeps the fourth slot and is chosen.
    const SavedSlot saved[] = {{7, false, true}, {99, true}, {7}, {6, true}, {-1}};
    fill_drawer(drawer, saved);
    EXPECT_TRUE(item(7).locked && item(7).slot == 0);
    EXPECT_EQ(slots(), (Ids{7, 1, 2, 6, 3}));
    EXPECT_EQ(chosen, Ids{6});
    fill(2);
    EXPECT_EQ(slots(), (Ids{1, 2, 0, 0, 0}));

    // The numbers are those of another library.
    fill(8);
    chosen.clear();
    current = 1;
    // A mark that doesn't fit the item's name voids the entry together with its request to be
    // chosen. Item 5 has the right mark and keeps the second slot.
    const SavedSlot others[] = {{7, true, false, mark_of_name("Somewhere else")}, {5, false, false, mark_of_name(item(5).name)}};
    fill_drawer(drawer, others);
    EXPECT_EQ(slots(), (Ids{1, 5, 2, 3, 4}));
    EXPECT_EQ(chosen, Ids{});
}

TEST_F(Drawers, FollowTheirLibraries)
{
    PaletteRecord& brushes = *find_palette(brushes_palette);
    Drawer& own = *brushes.drawer;
    tap(*own.toggle);
    new_document(50, 50);
    take_recorded();
    tap(*own.items[6].open_button);
    EXPECT_EQ(brush_choice.brush, own.items[6].name);
    EXPECT_EQ(brushes.window->title, "Brushes:" + brush_choice.brush);
    const std::string recorded = take_recorded();
    // Choosing a brush may record a single line, even though title, slots and popup follow it.
    EXPECT_EQ(std::ranges::count(recorded, '\n'), 1) << recorded;

    const size_t before = own.items.size();
    // The variant's data is fetched from the brush library, so that file has to be the current one
    // during the call.
    const ResFileScope library(brush_library.resources);
    const BrushName added = {brush_library.file, "Broom", current_variant_name()};
    ASSERT_TRUE(add_brush_variant(added, mtb_get_resource(type_code("QVVG"), brush_choice.variants[0].id)->data));
    EXPECT_EQ(own.items.size(), before + 1);
    EXPECT_TRUE(own.is_open && find_drawer_item_by_name(&own, "Broom")->open_button);
    EXPECT_TRUE(find_drawer_item_by_name(&own, brush_choice.brush)->slot_button->selected);

    // Makes the drawer's list wrong on purpose; its size can be right again only if opening the
    // library refills it.
    drawer.items.pop_back();
    ASSERT_TRUE(open_paper_file(paper_choice.library));
    EXPECT_EQ(drawer.items.size(), paper_names().size());
}

TEST_F(Drawers, AnyOrderOfOpeningAndTearingOffLeavesThePageAsItWas)
{
    PaletteRecord& art = art_materials();
    const PaletteState& page = *find_palette_state(art, paper_page);
    // Sorted, so the order of the controls may change but not their places. The page is read
    // through a reference taken at the start, so it must remain the same object while it is torn
    // off and put back.
    const auto places = [&] {
        std::vector<std::tuple<int, int, int>> all;
        for (const auto& control : page.objects)
            all.emplace_back(control->item_number, control->bounds.top, control->visible_bounds.bottom);
        std::ranges::sort(all);
        return all;
    };
    const auto at_first = places();
    const size_t pages = art.states.size();
    // The fixed seed gives the same steps in each run, so a failure can be repeated.
    std::minstd_rand random(7);
    for (int step = 0; step < 300; ++step) {
        // Looked up in each step, because the step before may have torn the page off or put it
        // back.
        PaletteRecord* torn_off = find_torn_off_page(art_materials_palette, paper_page);
        PaletteRecord& holder = torn_off ? *torn_off : art;
        switch (random() % 8) {
        case 0: case 1:
            switch_palette_state(holder, paper_page, false);
            open_drawer(holder, false);
            break;
        case 2: close_open_drawer(holder); break;
        case 3: scroll_open_drawer(holder, int(random() % 9) - 4); break;
        case 4: fill(int(random() % 40)); break;
        case 5: torn_off ? redock_palette_state(*torn_off) : show_palette_page(art, art, paper_page); break;
        case 6: toggle_palette_collapsed(holder); break;
        case 7: announce_int("Current Paper", int(random() % 40)); break;
        }
        handle_events();
    }
    // Whatever state the steps end in, this command has to bring the page home with its drawer
    // closed before the places are compared.
    run("Clean Up Palettes");
    EXPECT_EQ(places(), at_first);
    EXPECT_EQ(art.states.size(), pages);
    EXPECT_TRUE(art.window->controls.empty()) << "no scroll bar is left behind";
}
