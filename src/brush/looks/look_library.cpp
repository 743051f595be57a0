#include "brush/looks/look_library.h"

#include "brush/looks/look_sample.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/paper_library.h"
#include "brush/saving/resource_changes.h"
#include "brush/settings/brush_state.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/pixmaps.h"
#include "foundation/files/program_files.h"
#include "materials/library_kinds.h"
#include "palettes/drawers/drawer.h"
#include "palettes/drawers/item_tools.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "script/recorder/playback.h"
#include "script/sessions/script_library.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <utility>

namespace canvora {

static constexpr uint32_t picture_type = type_code("PICT"), sample_type = type_code("BSDP");
static constexpr int16_t last_sample_id = 0;        // in the preferences
static constexpr std::string_view drawer_kind = "Brush Look", binding = "Current Brush Look";

namespace {
// What a look sets, as it is now.
struct LookSettings {
    BrushSettings brush = current_brush;
    std::string paper = paper_choice.name, nozzle_name = nozzle.picture ? nozzle.picture->name : "";
    Fixed paper_scale = paper_choice.scale;
    bool inverted = paper_choice.inverted, use_brush_grid = nozzle_use_brush_grid, add_to_mask = nozzle_add_to_mask;
    bool operator==(const LookSettings&) const = default;
};

struct ChosenLook {
    std::string name;                   // empty: none
    std::optional<LookSettings> settings;           // as it left them
};
}  // namespace
static ChosenLook chosen;

// The library

void open_default_look_library()
{
    brush_look_library = prefs_res_file;
    const ResFileScope scope(prefs_res_file);
    if (const Resource* sample = mtb_get_resource(sample_type, last_sample_id))
        look_sample = unpack_look_sample(sample->data);
}

void save_sample_stroke()
{
    const ResFileScope scope(prefs_res_file);
    mtb_add_resource(pack_look_sample(look_sample), sample_type, last_sample_id, "");
}

bool open_brush_look_file(const FileSpec& file)
{
    const auto is_open_as = [&](ResFile open) {
        return open != no_res_file && same_file(file, path_to_spec(res_file_path(open)));
    };
    const ResFileScope scope(app_res_file);
    const ResFile opened = is_open_as(brush_look_library) ? brush_look_library
                           : is_open_as(prefs_res_file)   ? prefs_res_file
                                                          : open_library_res_file(file);
    if (opened == no_res_file)
        return false;
    if (const ResFile old = std::exchange(brush_look_library, opened);
        old != opened && old != prefs_res_file && old != no_res_file)
        mtb_close_res_file(old);
    chosen = {};
    refresh_library_drawer(find_library_drawer(drawer_kind));
    return true;
}

template <class Visit> static void for_each_look_picture(Visit visit)
{
    if (brush_look_library == no_res_file)
        return;
    const ResFileScope scope(brush_look_library);
    for (int i = 1; i <= mtb_count_resources(picture_type); ++i)
        if (const Resource* picture = mtb_get_indexed_resource(picture_type, i))
            visit(*picture);
}

std::vector<std::string> brush_look_names()
{
    std::vector<std::string> names;
    for_each_look_picture([&](const Resource& picture) { names.push_back(picture.name); });
    return names;
}

static bool write_picture_and_sample(const Picture& sample, int16_t id, const std::string& name)
{
    ResourceChanges changes(brush_look_library);
    for (const uint32_t type : {picture_type, sample_type})
        if (const Resource* old = mtb_get_named_resource(type, name))
            changes.remove(type, old->id);
    changes.put(make_brush_look_picture(sample), picture_type, mtb_unique_id(picture_type), name);
    changes.put(pack_look_sample(look_sample), sample_type, id, name);
    return changes.write();
}

bool store_brush_look_picture(int id, const std::string& name)
{
    constexpr int library_not_written = 630;
    const Owned<Picture> sample = paint_look_sample();
    if (!sample) {
        show_message(not_enough_memory);
        return false;
    }
    if (!write_picture_and_sample(*sample, int16_t(id), name)) {
        show_library_failure(library_not_written, path_to_spec(res_file_path(brush_look_library)));
        return false;
    }
    chosen = {name, LookSettings{}};
    refresh_library_drawer(find_library_drawer(drawer_kind));
    return true;
}

// The current look

int current_brush_look_index()
{
    if (chosen.name.empty())
        return -1;
    const std::vector<std::string> names = brush_look_names();
    const auto found = std::ranges::find(names, chosen.name);
    return found == names.end() ? -1 : int(found - names.begin());
}

static void show_current_look()
{
    const int index = current_brush_look_index();
    announce_int(binding, index);
    if (Drawer* drawer = find_library_drawer(drawer_kind))
        show_drawer_item(*drawer, index + 1);
}

void follow_new_look_name(std::string_view name, std::string_view new_name)
{
    if (chosen.name == name)
        chosen.name = new_name;
}

void deselect_brush_look()
{
    if (chosen.name.empty() || chosen.settings == LookSettings{})
        return;
    chosen = {};
    show_current_look();
}

static void load_sample_stroke(std::string_view name)
{
    const ResFileScope scope(brush_look_library);
    if (const Resource* sample = mtb_get_named_resource(sample_type, name))
        look_sample = unpack_look_sample(sample->data);
}

static bool choose_brush_look(const std::string& name)
{
    chosen = {};
    const int id = find_session_chunks(brush_look_library, brush_look_chunks, name);
    const bool on_frames = std::exchange(script_options.play_on_movie_frames, false);
    const FillWith filled_with = get_fill_with();       // each of its materials makes itself what the paint bucket pours
    const bool played = id >= 0 && play_session_now(id, SessionKind::brush_look);
    set_fill_with(filled_with);
    script_options.play_on_movie_frames = on_frames;
    if (played) {
        load_sample_stroke(name);
        chosen = {name, LookSettings{}};
    }
    record_brush_state();
    show_current_look();
    return played;
}

bool select_brush_look_by_name(std::string_view name)
{
    constexpr int look_not_there = 350;
    const std::vector<std::string> names = brush_look_names();
    const auto found = std::ranges::find(names, name);
    if (found == names.end())
        show_message_with(look_not_there, name);
    return found != names.end() && choose_brush_look(*found);
}

// The page

static std::shared_ptr<Pic> make_brush_look_icon(std::span<const uint8_t> picture)
{
    constexpr int height = 64, width = 65;
    return icon_of_stored_picture(picture, height, width);
}

static std::vector<LibraryEntry> build_brush_look_drawer()
{
    std::vector<LibraryEntry> entries;
    for_each_look_picture([&](const Resource& picture) {
        entries.push_back({picture.name, make_brush_look_icon(picture.data)});
    });
    return entries;
}

static void open_brush_looks_library_command(const CommandArgs&)
{
    constexpr int16_t look_strings = 202;
    if (FileSpec file; choose_library_file(LibraryKind::brush_look, mtb_get_indexed_string(look_strings, 1), file))
        open_brush_look_file(file);
    show_current_look();
}

static void choose_item(int index)
{
    if (const std::vector<std::string> names = brush_look_names(); index >= 0 && index < int(names.size()))
        choose_brush_look(names[size_t(index)]);
}

// The item after the last look leads to other libraries.
static void set_brush_look_command(const CommandArgs& args)
{
    if (!command_arg_has_index(args.control))
        return;
    if (const int index = command_arg_index(args.control); index < int(brush_look_names().size()))
        choose_item(index);
    else
        open_brush_looks_library_command(args);
}

void register_look_library()
{
    static constexpr Command commands[] = {
        {"Open Brush Looks Library", open_brush_looks_library_command},
        {"Set Brush Look", set_brush_look_command},
    };
    register_commands(commands);
    register_drawer_kind({drawer_kind, brush_look_chunks.first, "Open Brush Looks Library", build_brush_look_drawer,
                          [] { return current_brush_look_index() + 1; }, [](int id) { choose_item(id - 1); }});
}

}  // namespace canvora
