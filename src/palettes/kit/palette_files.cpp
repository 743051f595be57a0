/*
 * Turns live palettes into stored resources and reads library records back. Saving goes from
 * save_custom_palettes through write_custom_palettes to pack_palette, which copies a palette into
 * a PaletteDefinition, adds its pictures, shades and library records as resources of their own,
 * and puts their ids in the definition. A Packer carries the last id and a lasting failure flag
 * through those steps, so pack_palette needs to look at the flag just once, before it stores the
 * definition. Resource calls act on the current file, which is why functions that are given a file
 * open a ResFileScope first.
 */
#include "palettes/kit/palette_files.h"

#include "foundation/dialogs/messages.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_format.h"
#include "palettes/kit/palette_pictures.h"
#include "platform/files/files.h"
#include "shell/preferences/frame_place.h"

namespace canvora {

namespace {

constexpr int palettes_not_saved = 682;
constexpr size_t library_names_offset = 8, library_name_size = 64;

// Stores what a palette's records refer to in the current file.
struct Packer {
    int16_t last_id = 0;
    bool failed = false;
};

// Tries ids upward from last_id + 1 until one is free for this type. The counter is shared by all
// types: if pictures 1 and 2 exist, the first picture gets 3, and a library record stored next
// starts at 4.
int16_t store(Packer& packer, uint32_t type, std::vector<uint8_t> data, std::string_view name = {})
{
    do {
        // Tested before each increment, so last_id can't run past 32767. A failure also ends every
        // later call here, so that the assignment below can't clear the flag.
        if (packer.failed || packer.last_id == INT16_MAX) {
            packer.failed = true;
            return no_picture;
        }
    } while (mtb_get_resource(type, ++packer.last_id));
    packer.failed = !add_resource_checked(std::move(data), type, packer.last_id, name);
    return packer.last_id;
}

int16_t store_picture(Packer& packer, const Pic* picture, std::string_view name = {})
{
    return picture ? store(packer, palette_picture_type, picture_resource_data(*picture), name) : no_picture;
}

// load_library_rec reads the same layout, so the order and size of the names must change in both.
std::vector<uint8_t> pack_library_rec(const LibraryRec& record)
{
    ByteWriter out;
    write_zeros(out, library_names_offset);
    for (const std::string* name : {&record.file_name, &record.item_name, &record.variant_name})
        write_counted_string(out, *name, library_name_size);
    // Goes into the zeros written first. Bytes 4 to 7 stay zero.
    set_field<uint32_t>(out.bytes, 0, record.item_type);
    return std::move(out.bytes);
}

// The copy keeps just the ControlDefinition part of the live control; its pointers are then
// replaced by resource ids.
ControlDefinition pack_palette_obj(Packer& packer, const PaletteObject& control)
{
    ControlDefinition packed = control;
    const bool made_when_built = control.kind == ControlKind::picture_area || control.kind == ControlKind::push_button;
    for (int role = 0; role < picture_role_count; ++role)
        packed.picture_ids[role] = made_when_built ? no_picture : store_picture(packer, control.pictures[role].get());
    // The shade has its own resource type, and its id takes the place of the one that the loop
    // set.
    if (control.kind == ControlKind::shade_picture && control.shade)
        packed.picture_ids[main_picture] = store(packer, palette_shade_type, picture_resource_data(*control.shade));
    packed.library_rec_id = control.library_rec ? store(packer, library_rec_type, pack_library_rec(*control.library_rec)) : -1;
    return packed;
}

PageDefinition pack_page(Packer& packer, const PageContent& page)
{
    PageDefinition packed;
    // Assigning through the base copies the measures alone. The lists are filled below, because
    // they need conversion.
    static_cast<PageMeasures&>(packed) = page;
    for (const auto& group : page.groups)
        packed.groups.push_back(*group);
    if (page.drawer) {
        packed.drawer = *page.drawer;
        for (const DrawerItem& item : page.drawer->items)
            packed.drawer_items.emplace_back(item).picture_id = store_picture(packer, item.picture.get(), item.name);
    }
    for (const auto& control : page.objects)
        packed.controls.push_back(pack_palette_obj(packer, *control));
    return packed;
}

// Goes from the highest index down, so that a removal can't shift the resources still to come.
// Loading is switched off meanwhile, as the contents aren't needed.
void remove_all(uint32_t type)
{
    mtb_set_res_load(false);
    for (int index = mtb_count_resources(type); index > 0; --index)
        mtb_remove_resource(mtb_get_indexed_resource(type, index));
    mtb_set_res_load(true);
}

bool write_custom_palettes(const std::string& path)
{
    const ResFile file = mtb_create_res_file(path) ? mtb_open_res_file(path, true) : no_res_file;
    if (file == no_res_file)
        return false;
    clear_palette_file(file, true);
    write_custom_layout(file, palette_layout_id(), "Custom Palette Default Locations", false);
    bool packed = true;
    // After the first failure the remaining palettes are skipped.
    for (const auto& palette : custom_palette_ring)
        packed = packed && pack_palette(*palette, file);
    // The close stands first so that it also happens when a palette couldn't be packed.
    return mtb_close_res_file(file) && packed;
}

}  // namespace

bool add_resource_checked(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name)
{
    constexpr size_t longest_name = 255;
    if (mtb_add_resource(std::move(data), type, id, cut_text(name, longest_name)))
        return true;
    debug_message(fill_format("AddResource error %d\n type '%s', id %d",
                              {std::to_string(file_refused), type_code_text(type), std::to_string(id)}));
    return false;
}

bool pack_palette(const PaletteRecord& palette, ResFile file)
{
    ResFileScope scope(file);
    Packer packer;
    // The palette's own contents are packed like a page; its states follow as further pages with a
    // number and a menu. All this comes before the definition is written, since the definition
    // holds the ids given on the way.
    PaletteDefinition packed = {palette.palette_id, palette.wide_frame, palette.resizable, palette.current_state_number,
                                pack_page(packer, palette), {}};
    for (const auto& state : palette.states) {
        PageDefinition& page = packed.pages.emplace_back(pack_page(packer, *state));
        page.state_number = state->state_number;
        page.menu_id = state->menu_id;
    }
    if (packer.failed)
        return false;
    std::vector<uint8_t> data = write_palette_definition(packed);
    // Empty means that the definition was refused, for example because two states have the same
    // number.
    if (data.empty()) {
        debug_message("pack_palette mismatch");
        return false;
    }
    return add_resource_checked(std::move(data), palette_type, palette.palette_id, palette.name);
}

void clear_palette_file(ResFile file, bool keep_layout)
{
    ResFileScope scope(file);
    for (const uint32_t type : {palette_type, palette_picture_type, palette_shade_type, library_rec_type})
        remove_all(type);
    if (!keep_layout)
        remove_all(layout_type);
}

std::string custom_palette_path()
{
    constexpr int custom_palette_file = 45;
    return user_data_folder() + mtb_get_indexed_string(file_name_strings, custom_palette_file);
}

bool save_custom_palettes()
{
    // Saving opens and closes another file, so the scope holds on to the file that is current now.
    ResFileScope scope(mtb_current_res_file());
    const std::string path = custom_palette_path();
    if (write_custom_palettes(path))
        return true;
    show_message_with(palettes_not_saved, path_to_spec(path).name);
    return false;
}

std::optional<LibraryRec> load_library_rec(ResFile file, int16_t id)
{
    ResFileScope scope(file);
    const Resource* resource = mtb_get_resource(library_rec_type, id);
    if (!resource)
        return std::nullopt;
    LibraryRec record;
    record.item_type = get_field<uint32_t>(resource->data, 0);
    ByteReader in{resource->data};
    skip_bytes(in, library_names_offset);
    for (std::string* name : {&record.file_name, &record.item_name, &record.variant_name})
        *name = read_counted_string(in, library_name_size);
    // A reader that has failed stays failed, so one test covers all three names.
    return in.failed ? std::nullopt : std::optional(record);
}

}  // namespace canvora
