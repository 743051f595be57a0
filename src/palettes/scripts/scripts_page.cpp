/*
 * Keeps the list of scripts that the drawer shows and which of them is current, and connects both
 * to commands, the drawer and the buttons of custom palettes. refresh_script_drawer fills `listed`
 * from the library and carries `current` over; choosing, starting and renaming a script work on
 * these two. Indexes count from 0 and the drawer's item ids from 1, with 0 for none. A refresh can
 * shift or shorten the list, so an index doesn't outlive one: the script's number and name are
 * kept instead and looked up again.
 */
#include "palettes/scripts/scripts_page.h"

#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/drawers/drawer.h"
#include "palettes/scripts/script_list.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/script_chooser.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr std::string_view drawer_name = "Script", binding = "Current Script";
constexpr int no_such_item = 350;

// Compared at a refresh, to tell a changed list from that of another library.
FileSpec listed_library;
std::vector<ScriptName> listed;         // as the drawer has them
int current = -1;                       // in `listed`

// Thumbnails

// The stored form is a rectangle and its pixels. Older ones have 16 bits: five each for red, green and blue.
std::unique_ptr<Pic> widen_thumbnail_pixels(std::span<const uint8_t> data)
{
    // The rectangle is stored as top, left, bottom, right. One of 0, 0, 40, 60 gives 40 rows of 60
    // pixels and needs at least 8 + 2 * 2400 = 4808 bytes. Sides of zero or less are turned away
    // before they are converted to an unsigned size.
    const int height = get_field<int16_t>(data, 4) - get_field<int16_t>(data, 0);
    const int width = get_field<int16_t>(data, 6) - get_field<int16_t>(data, 2);
    if (height <= 0 || width <= 0 || data.size() < 8 + 2 * size_t(height) * size_t(width))
        return nullptr;
    std::unique_ptr<Pic> pic = new_pic(height, width);
    if (!pic)
        return nullptr;
    // The length alone tells the two forms apart: 2400 pixels of 32 bits take 9608 bytes with the
    // rectangle.
    const bool is_wide = data.size() >= 8 + 4 * pic->pixels.size();
    for (size_t i = 0; i < pic->pixels.size(); ++i) {
        const uint32_t narrow = get_field<uint16_t>(data, 8 + 2 * i);
        // Spreads five bits over eight, so that full stays full: 31 * 33 >> 2 is 255, and 16
        // becomes 132. Place 2 is red, which ends up in bits 16 to 23.
        const auto channel = [&](int place) { return (narrow >> 5 * place & 31) * 33 >> 2 << 8 * place; };
        pic->pixels[i] = is_wide ? get_field<uint32_t>(data, 8 + 4 * i) : channel(2) | channel(1) | channel(0);
    }
    return pic;
}

// Null when the script has none.
std::unique_ptr<Pic> read_thumbnail(int number)
{
    // Without a session file the library is one of resources, and the thumbnail is a resource with
    // the script's number.
    if (!script_library.sessions) {
        const ResFileScope scope(script_library.resources);
        const Resource* stored = mtb_get_resource(script_thumbnail_type, int16_t(number));
        return stored ? widen_thumbnail_pixels(stored->data) : nullptr;
    }
    std::unique_ptr<Pic> pic = new_pic(session_thumbnail_side, session_thumbnail_side);
    if (!pic ||
        !read_session_thumbnail(*script_library.sessions, number, std::span(pic->pixels).first<session_thumbnail_pixels>()))
        return nullptr;
    return pic;
}

// A script without a picture shows an empty frame.
std::shared_ptr<Pic> script_icon(int number)
{
    constexpr uint32_t white = 0xFFFFFF;
    std::shared_ptr<Pic> icon = read_thumbnail(number);
    if (icon) {
        for (uint32_t& pixel : icon->pixels)
            pixel &= white;             // a drawer would take the top byte for transparency
        return icon;
    }
    // The white stops one pixel short of each side, which leaves the frame. Without memory for the
    // picture the icon is null.
    if ((icon = new_pic(drawer_icon_size, drawer_icon_size)))
        fill_pic_rect(*icon, make_rect(1, 1, drawer_icon_size - 1, drawer_icon_size - 1), white);
    return icon;
}

// The drawer

// Two scripts may have one name, and a number is used again after its script was deleted. A script
// that was recorded anew has only its name. Returns -1 when it is gone.
int find_listed(const ScriptName& script)
{
    // Callers that know just a name pass -1 as the number and rely on the second search, which
    // takes the first of equal names.
    auto found = std::ranges::find_if(listed, [&](const ScriptName& other) {
        return other.number == script.number && other.name == script.name;
    });
    if (found == listed.end())
        found = std::ranges::find(listed, script.name, &ScriptName::name);
    return found == listed.end() ? -1 : int(found - listed.begin());
}

bool is_being_recorded(const ScriptName& script)
{
    return script_library.sessions && get_session_entry(*script_library.sessions, script.number)->flags & session_in_recording;
}

// Within one library the current script and the slots stay, and a playback goes on.
void refresh_script_drawer()
{
    // The old list is kept because `current` and the ids in the drawer still refer to it.
    std::vector<ScriptName> before = std::exchange(listed, script_names());
    std::erase_if(listed, is_being_recorded);
    // With another library the old indexes mean nothing. Clearing the old list makes new_index
    // return -1 for them, so the first script becomes current and the slots are emptied.
    if (std::exchange(listed_library, script_library.spec) != script_library.spec)
        before.clear();
    const auto new_index = [&](int old) { return old >= 0 && old < int(before.size()) ? find_listed(before[size_t(old)]) : -1; };
    // With A, B and C listed and C current, deleting B moves `current` from 2 to 1. Deleting C
    // instead gives -1, which is raised to 0, the first script.
    current = listed.empty() ? -1 : std::max(0, new_index(current));

    Drawer* drawer = find_library_drawer(drawer_name);
    SavedSlots slots;
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        // An id is an index plus 1, and a script that is gone gives -1 + 1 = 0, an empty slot. The
        // slot's lock is kept.
        if (const DrawerItem* item = find_drawer_item_in_slot(drawer, int(slot)))
            slots[slot] = {int16_t(new_index(item->id - 1) + 1), false, item->locked};
    }
    refresh_library_drawer(drawer, slots);
}

std::vector<LibraryEntry> script_drawer_list()
{
    std::vector<LibraryEntry> entries;
    // The order must be that of `listed`, since the drawer's ids are turned back into indexes of
    // it.
    for (const ScriptName& script : listed)
        entries.push_back({script.name, script_icon(script.number)});
    return entries;
}

void select_script_item(int index)
{
    // A copy, because the refill replaces `listed`, and the index may then stand for another
    // script or none.
    const ScriptName script = listed[size_t(index)];
    stop_script_playback(true);         // may store a thumbnail, which refills the drawer
    current = find_listed(script);
    announce_int(binding, current);
}

void open_script_library_command(const CommandArgs&)
{
    stop_script_playback(true);
    ask_for_script_library(true);
}

// The scripts are followed by a line and by the item that leads to other libraries.
void set_script_command(const CommandArgs& args)
{
    // With 5 scripts, 0 to 4 choose one, 5 is the line and does nothing, and 6 opens another
    // library.
    const int index = command_arg_index(args.control), count = int(listed.size());
    if (index > count)
        open_script_library_command(args);
    else if (index >= 0 && index < count)
        select_script_item(index);
    announce_int(binding, current);
}

// Buttons of custom palettes

bool library_holds_script(const FileSpec& library, const LibraryRec& item)
{
    FileInfo info;
    // A library is either a session file, searched through its entries, or a resource file,
    // searched through its chunks.
    if (mtb_pb_get_file_info(library, info) && info.type == library_file_type(LibraryKind::script)) {
        const std::shared_ptr<SessionFile> file = open_session_file(library, false);
        return file && find_session_entry(*file, item.item_name) >= 0;
    }
    const ResFileScope scope(mtb_current_res_file());
    const ResFile file = mtb_open_res_file(file_path(library), false);
    const bool found = find_session_chunks(file, script_chunks, item.item_name) >= 0;
    if (file != no_res_file)
        mtb_close_res_file(file);
    return found;
}

LibraryButtonKind script_buttons()
{
    // The open library is asked for at each call, since it can change after registration. Choosing
    // an item looks the script up by its name and leaves the library it is given unused.
    return {.item_type = script_chunks.first,
            .library = LibraryKind::script,
            .open_library = [] { return script_library.spec; },
            .open = open_script_library_file,
            .choose = [](const FileSpec&, const LibraryRec& item) { play_script(find_script(item.item_name)); },
            .holds = library_holds_script};
}

}  // namespace

int current_script_index() { return current; }

bool select_script_by_name(std::string_view name)
{
    const int index = find_listed({-1, std::string(name)});
    if (index < 0)
        show_message_with(no_such_item, name);
    else
        select_script_item(index);
    return index >= 0;
}

void show_recorded_script(int number)
{
    // Here the number alone decides. A script that isn't listed changes nothing, and unlike
    // select_script_item this stops no playback.
    const auto found = std::ranges::find(listed, number, &ScriptName::number);
    if (found == listed.end())
        return;
    current = int(found - listed.begin());
    announce_int(binding, current);
    if (Drawer* drawer = find_library_drawer(drawer_name))
        show_drawer_item(*drawer, current + 1);
}

bool start_current_script() { return current >= 0 && play_script(listed[size_t(current)].number); }

void follow_new_script_name(std::string_view name, std::string_view new_name)
{
    // The list is renamed ahead of the library so that the next refresh finds the script by number
    // and name. With the old name neither search would find it, and a current script would lose
    // its place to the first one.
    if (const int index = find_listed({-1, std::string(name)}); index >= 0)
        listed[size_t(index)].name = new_name;
}

void show_changed_script_library()
{
    refresh_script_drawer();
    close_script_if_gone();
}

void register_scripts_page()
{
    // Ids are indexes plus 1, so having no current script, -1, is reported as 0.
    register_drawer_kind({drawer_name, script_chunks.first, "Open Script Library", script_drawer_list,
                          [] { return current + 1; }, [](int id) { select_script_item(id - 1); }});
    static constexpr Command commands[] = {{"Open Script Library", open_script_library_command},
                                           {"Set Script", set_script_command}};
    register_commands(commands);
    register_library_button_kind(script_buttons());
    register_script_buttons();
    palette_hooks.script_library_changed = show_changed_script_library;
}

}  // namespace canvora
