/*
 * Keeps the program's menus and answers questions about them. One list owns the menus read from
 * resources or made empty, while two lists of plain pointers say which menus are inserted, in the
 * bar or as submenus and popups. A menu has to be inserted before a search by handle or by
 * shortcut can find it, and deleting it by id only takes it out of those two lists. Reading or
 * changing an item goes through one bounds check, so a number out of range reads as empty or
 * disabled and changes nothing.
 */
#include "platform/controls/menus.h"

#include "platform/base/bytes.h"
#include "platform/base/does_nothing.h"
#include "platform/files/resources.h"

#include <algorithm>

namespace canvora {

void (*before_menu_use)() = does_nothing;

// Owning each menu through a pointer keeps its address when the vector grows; the two lists below
// and the callers hold such addresses.
static std::vector<std::unique_ptr<Menu>> all_menus;
static std::vector<Menu*> bar_menus;
static std::vector<Menu*> other_menus;          // submenus and popups

// A 'MENU' resource: i16 id, title (length byte, then text), i16 number of items; for each
// item a byte of flags (1 enabled, 2 checked), u32 key character, i16 submenu id, u16 length
// and text. Text is UTF-8.
static std::unique_ptr<Menu> read_menu(std::span<const uint8_t> data)
{
    ByteReader in{data};
    const auto read_text = [&](size_t length) {
        const std::span<const uint8_t> text = read_bytes(in, length);
        return std::string(text.begin(), text.end());
    };
    auto menu = std::make_unique<Menu>();
    menu->id = read_i16(in);
    menu->title = read_text(read_u8(in));
    const int count = read_i16(in);
    // A count larger than the data ends at the first failed read, and the half-read menu is then
    // dropped for null. A negative count gives no items.
    for (int i = 0; i < count && !in.failed; ++i) {
        MenuItem item;
        const uint8_t flags = read_u8(in);
        item.enabled = flags & 1;
        item.checked = flags & 2;
        item.key = read_u32(in);
        item.submenu = read_i16(in);
        item.text = read_text(read_u16(in));
        menu->items.push_back(std::move(item));
    }
    return in.failed ? nullptr : std::move(menu);
}

std::unique_ptr<Menu> copy_menu_resource(int16_t id)
{
    // The copy is not entered in all_menus, so the caller owns it and changes to it don't reach
    // the menu shared under that id.
    const Resource* resource = mtb_get_resource_any(type_code("MENU"), id);
    return resource ? read_menu(resource->data) : nullptr;
}

Menu* mtb_get_menu(int16_t id)
{
    const auto known = std::ranges::find(all_menus, id, [](const auto& menu) { return menu->id; });
    if (known != all_menus.end())
        return known->get();
    std::unique_ptr<Menu> menu = copy_menu_resource(id);
    return menu ? all_menus.emplace_back(std::move(menu)).get() : nullptr;
}

Menu* mtb_new_menu(int16_t id, std::string_view title)
{
    auto menu = std::make_unique<Menu>();
    menu->id = id;
    menu->title = title;
    return all_menus.emplace_back(std::move(menu)).get();
}

void mtb_dispose_menu(Menu* menu)
{
    // The plain pointers go first, so that neither list still names the menu once all_menus frees
    // it.
    std::erase(bar_menus, menu);
    std::erase(other_menus, menu);
    std::erase_if(all_menus, [&](const auto& owned) { return owned.get() == menu; });
}

void mtb_insert_menu(Menu* menu, int16_t before)
{
    // Taken out of both lists first, a menu stands in one place at most, and inserting it again
    // moves it.
    std::erase(bar_menus, menu);
    std::erase(other_menus, menu);
    if (before == -1) {
        other_menus.push_back(menu);
        return;
    }
    // With ids 1, 2, 3 in the bar, before 2 gives 1, new, 2, 3. An id that is not in the bar finds
    // the end, so the menu goes last.
    const auto place = std::ranges::find(bar_menus, before, &Menu::id);
    bar_menus.insert(before == 0 ? bar_menus.end() : place, menu);
}

void mtb_delete_menu(int16_t id)
{
    const auto has_id = [&](const Menu* menu) { return menu->id == id; };
    std::erase_if(bar_menus, has_id);
    std::erase_if(other_menus, has_id);
}

static Menu* find_inserted(auto matches)
{
    for (const std::vector<Menu*>* menus : {&bar_menus, &other_menus}) {
        const auto found = std::ranges::find_if(*menus, matches);
        if (found != menus->end())
            return *found;
    }
    return nullptr;
}

Menu* mtb_get_menu_handle(int16_t id)
{
    return find_inserted([&](const Menu* menu) { return menu->id == id; });
}

const std::vector<Menu*>& menu_bar_menus()
{
    return bar_menus;
}

int mtb_count_menu_items(const Menu* menu)
{
    return int(menu->items.size());
}

static MenuItem* item_of(Menu* menu, int item)
{
    return item >= 1 && size_t(item) <= menu->items.size() ? &menu->items[size_t(item) - 1] : nullptr;
}

void append_menu_item(Menu* menu, MenuItem item)
{
    menu->items.push_back(std::move(item));
}

void insert_menu_item(Menu* menu, MenuItem item, int after)
{
    const int place = std::clamp(after, 0, int(menu->items.size()));
    menu->items.insert(menu->items.begin() + place, std::move(item));
}

std::string mtb_get_menu_item_text(const Menu* menu, int item)
{
    const MenuItem* found = item_of(const_cast<Menu*>(menu), item);
    return found ? found->text : std::string();
}

void mtb_set_menu_item_text(Menu* menu, int item, std::string_view text)
{
    if (MenuItem* found = item_of(menu, item))
        found->text = text;
}

void mtb_check_menu_item(Menu* menu, int item, bool on)
{
    if (MenuItem* found = item_of(menu, item))
        found->checked = on;
}

static void enable(Menu* menu, int item, bool on)
{
    // The menu's flag is separate from those of its items, so enabling the menu again brings back
    // each item's own state.
    if (item == 0)
        menu->enabled = on;
    else if (MenuItem* found = item_of(menu, item))
        found->enabled = on;
}

void mtb_enable_menu_item(Menu* menu, int item)
{
    enable(menu, item, true);
}

void mtb_disable_menu_item(Menu* menu, int item)
{
    enable(menu, item, false);
}

bool mtb_is_menu_item_enabled(const Menu* menu, int item)
{
    if (item == 0)
        return menu->enabled;
    const MenuItem* found = item_of(const_cast<Menu*>(menu), item);
    return found && menu->enabled && found->enabled && found->text != "-";
}

static char32_t fold_case(char32_t c)
{
    return c >= 'A' && c <= 'Z' ? c + 32 : c;
}

MenuChoice mtb_menu_key(char32_t character)
{
    before_menu_use();
    MenuChoice choice;
    // The search is used for its side effect: the test fills in the choice and returns true to
    // stop. A disabled match does not stop it, so a later item with the same key can still be
    // taken. Character 0 matches nothing.
    find_inserted([&](const Menu* menu) {
        for (int item = 1; item <= mtb_count_menu_items(menu) && character; ++item) {
            const MenuItem& entry = menu->items[size_t(item) - 1];
            if (entry.key && !entry.submenu && fold_case(entry.key) == fold_case(character) &&
                mtb_is_menu_item_enabled(menu, item)) {
                choice = {menu->id, int16_t(item)};
                return true;
            }
        }
        return false;
    });
    return choice;
}

}  // namespace canvora
