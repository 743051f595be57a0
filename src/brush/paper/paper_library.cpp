/*
 * Holds the open paper library and turns a paper in it into the texture that strokes use. Opening
 * a file fills library with its resource type and names; choosing a name then reads the grain,
 * rescales it, builds current_paper and inverts it if asked. library.names keeps the order of the
 * resources, so a position in it is also the index for read_library_paper. New papers go in
 * through ResourceChanges, and after a successful write to the open library its names are read
 * again.
 */
#include "brush/paper/paper_library.h"

#include "brush/looks/look_library.h"
#include "brush/paper/paper.h"
#include "brush/saving/resource_changes.h"
#include "foundation/basics/memory_room.h"
#include "foundation/dialogs/messages.h"
#include "materials/library_kinds.h"
#include "palettes/pages/paper_page.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "shell/commands/announcements.h"
#include "shell/preferences/preferences.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace canvora {

PaperChoice paper_choice;

static constexpr uint32_t paper_type = type_code("QVPG"), old_paper_type = type_code("QVFP");
static constexpr int cannot_open = 14, paper_missing = 15, paper_is_empty = 91, no_papers_here = 143, paper_not_added = 562;

// The open library.
struct PaperLibrary {
    ResFile file = no_res_file;
    uint32_t type = paper_type;         // old ones have pixels instead of grain, and are never scaled
    std::vector<std::string> names;
};
static PaperLibrary library;

const std::vector<std::string>& paper_names() { return library.names; }

// Returns the names in the current resource file.
static std::vector<std::string> names_of(uint32_t type)
{
    std::vector<std::string> names;
    // Only the names are wanted, so loading is off during the loop. It has to be on again
    // afterwards, as read_library_paper needs the data. Resource indexes start at 1.
    mtb_set_res_load(false);
    for (int i = 1; i <= mtb_count_resources(type); ++i)
        names.push_back(mtb_get_indexed_resource(type, i)->name);
    mtb_set_res_load(true);
    return names;
}

bool open_paper_file(const FileSpec& file)
{
    const ResFileScope before(mtb_current_res_file());
    // The new library is put together here first, so a file that can't be opened or has no papers
    // leaves the present library and choice as they were.
    PaperLibrary opened;
    opened.file = open_library_res_file(file, cannot_open);
    if (opened.file == no_res_file)
        return false;
    mtb_use_res_file(opened.file);
    // Old papers count only when the file has no new ones; in a file with both, the old ones
    // aren't listed.
    if (mtb_count_resources(paper_type) == 0)
        opened.type = old_paper_type;
    opened.names = names_of(opened.type);
    if (opened.names.empty()) {
        mtb_close_res_file(opened.file);
        show_message(no_papers_here);
        return false;
    }
    if (library.file != no_res_file)
        mtb_close_res_file(library.file);
    library = std::move(opened);
    paper_choice.library = file;
    refresh_paper_drawer();
    return true;
}

void refresh_paper_library()
{
    {
        const ResFileScope scope(library.file);
        library.names = names_of(library.type);
    }
    refresh_paper_drawer();
    // If the chosen paper is gone, the first one takes its place, and choose_paper_item records
    // that. With no papers left nothing is chosen, since index 0 is out of range.
    if (!std::ranges::count(library.names, paper_choice.name))
        choose_paper_item(0);
}

bool follow_new_paper_name(std::string_view name, std::string_view new_name)
{
    if (paper_choice.name != name)
        return false;
    paper_choice.name = new_name;
    announce_text("Paper Name", new_name);
    return true;
}

// Loading converts the byte order of new papers only: old ones come as they are stored.
template <class T> static T head_field(std::span<const uint8_t> data, size_t offset, bool old)
{
    ByteReader in{data};
    skip_bytes(in, offset);
    return old ? T(read_big_endian(in, sizeof(T))) : get_field<T>(data, offset);
}

// Its head tells how large the grain is and where it begins.
std::optional<PaperGrainBytes> read_grain(std::span<const uint8_t> data, bool old)
{
    PaperGrainBytes grain{head_field<int16_t>(data, 2, old), head_field<int16_t>(data, 4, old), {}};
    const int32_t start = head_field<int32_t>(data, 18, old);
    const size_t pixel_size = old ? 4 : 1;
    if (grain.width <= 0 || grain.height <= 0 || start < 0 || size_t(start) > data.size())
        return {};
    const size_t count = size_t(grain.width) * size_t(grain.height);
    data = data.subspan(size_t(start));
    // Division drops a pixel that is cut short: 11 bytes of 4-byte pixels hold 2. A start right at
    // the end of the data passes the test above but fails here, as count is at least 1.
    if (data.size() / pixel_size < count)
        return {};
    grain.bytes.resize(count);
    for (size_t i = 0; i < count; ++i) {
        const uint8_t* pixel = &data[i * pixel_size];
        // An old pixel becomes the mean of its first three bytes. Adding 1 rounds to the nearest,
        // so 10, 11 and 11 give 33 / 3 = 11 rather than 10.
        grain.bytes[i] = old ? uint8_t((pixel[0] + pixel[1] + pixel[2] + 1) / 3) : pixel[0];
    }
    return grain;
}

std::optional<PaperGrainBytes> read_library_paper(int index)
{
    const ResFileScope scope(library.file);
    Resource* resource = mtb_get_indexed_resource(library.type, index + 1);
    if (!resource)
        return {};
    std::optional<PaperGrainBytes> grain = read_grain(resource->data, library.type == old_paper_type);
    mtb_release_resource(*resource);
    return grain;
}

bool paper_library_takes_papers()
{
    constexpr int library_is_locked = 563;
    // A library of the old type is refused because papers are written as the new type: with one
    // new paper in it, open_paper_file would list that one alone at the next opening.
    const bool takes = library.file != no_res_file && library.type == paper_type && res_file_writable(library.file);
    if (!takes)
        show_message(library_is_locked);
    return takes;
}

static std::vector<uint8_t> paper_resource(const PaperGrainBytes& grain)
{
    constexpr int32_t head_size = 22, resolution = 72 * fixed_one;
    std::vector<uint8_t> data(head_size + grain.bytes.size());
    set_field<int16_t>(data, 0, 2);     // the format
    set_field<int16_t>(data, 2, int16_t(grain.width));
    set_field<int16_t>(data, 4, int16_t(grain.height));
    set_field<int16_t>(data, 8, 1);
    set_field<int32_t>(data, 10, resolution);
    // read_grain looks here for the start of the grain. A paper of 64 x 64 takes 22 + 4096 = 4118
    // bytes, and head bytes not set here stay 0.
    set_field<int32_t>(data, 18, head_size);
    std::ranges::copy(grain.bytes, data.begin() + head_size);
    return data;
}

// In the current resource file.
static const Resource* find_paper(std::string_view name)
{
    const Resource* found = mtb_get_named_resource(paper_type, name);
    return found && found->file == mtb_current_res_file() ? found : nullptr;
}

bool may_replace_paper(const std::string& name)
{
    constexpr int16_t replace_paper = 97;
    constexpr int replace = 1;
    const ResFileScope scope(library.file);
    return !find_paper(name) || show_caution_alert(replace_paper) == replace;
}

bool add_paper_to_library(const PaperGrainBytes& grain, const std::string& name)
{
    {
        ResourceChanges changes(library.file);
        const Resource* old = find_paper(name);
        // A paper of the same name passes on its id, so the new grain replaces it instead of
        // standing beside it.
        const int16_t id = old ? old->id : mtb_unique_id(paper_type);
        changes.put(paper_resource(grain), paper_type, id, name);
        changes.remove(type_code("QVPI"), id);      // the icon of the old one
        if (!changes.write()) {
            show_library_failure(paper_not_added, paper_choice.library);
            return false;
        }
        library.names = names_of(paper_type);
    }
    refresh_paper_drawer();
    return true;
}

static bool add_missing_paper(ResFile file, std::vector<uint8_t> data, const std::string& name)
{
    constexpr int16_t end_of_ids = 1024;
    ResourceChanges changes(file);
    // A paper of this name that is already there counts as success and is left as it is, unlike in
    // add_paper_to_library.
    if (find_paper(name))
        return true;
    int16_t id = 1;
    // Takes the lowest free id from 1 to 1023. When none is free, id ends at 1024 and nothing is
    // written.
    while (id < end_of_ids && mtb_get_resource(paper_type, id))
        ++id;
    if (id == end_of_ids)
        return false;
    changes.put(std::move(data), paper_type, id, name);
    return changes.write();
}

bool store_paper_in_library(std::vector<uint8_t> data, const FileSpec& file, const std::string& name)
{
    const bool is_open = library.file != no_res_file && is_same_library(file, paper_choice.library);
    const ResFileScope scope(is_open ? library.file : mtb_current_res_file());
    bool stored = read_grain(data, false).has_value();
    if (stored && is_open) {
        stored = library.type == paper_type && add_missing_paper(library.file, std::move(data), name);
        library.names = names_of(library.type);
        refresh_paper_drawer();
    } else if (stored) {
        const std::string path = writable_file_path(file);
        const ResFile other = mtb_create_res_file(path) ? mtb_open_res_file(path, true) : no_res_file;
        stored = other != no_res_file && add_missing_paper(other, std::move(data), name);
        if (other != no_res_file)
            mtb_close_res_file(other);
    }
    if (!stored && is_open)
        show_library_failure(paper_not_added, file);
    else if (!stored)
        show_message(paper_not_added);
    return stored;
}

// Returns nothing after a message.
static std::optional<PaperGrainBytes> load_grain(std::string_view name)
{
    const auto found = std::ranges::find(library.names, name);
    if (found == library.names.end()) {
        show_message_with(paper_missing, name);
        return {};
    }
    std::optional<PaperGrainBytes> grain = read_library_paper(int(found - library.names.begin()));
    if (!grain)
        show_message_with(paper_is_empty, name);
    return grain;
}

void announce_paper_state()
{
    const auto place = std::ranges::find(library.names, paper_choice.name);
    announce_int("Current Paper", int(place - library.names.begin()));
    announce_int("Paper Columns", current_paper.width);
    announce_int("Paper Rows", current_paper.height);
    announce_fixed("Paper Scale", paper_choice.scale);
    announce_state("Paper Invert Grain", paper_choice.inverted);
    announce_text("Paper Name", paper_choice.name);
    announce_redraw("Paper Preview");
    deselect_brush_look();
}

static bool load_paper_grain(const PaperChoice& choice)
{
    std::optional<PaperGrainBytes> grain = load_grain(choice.name);
    if (!grain)
        return false;
    // The grain comes fresh from the library each time, so scales don't build on each other: 2
    // followed by 3 gives 3, not 6.
    if (choice.scale != fixed_one && library.type != old_paper_type)
        grain = rescale_paper_grain(*grain, choice.scale);
    // A grain too large to rescale ends here too, with the same message. Up to this point neither
    // current_paper nor paper_choice has changed, so a failed load keeps the old paper.
    if (!grain || !make_room_for(int64_t(paper_stride(grain->width)) * grain->height)) {
        show_message(not_enough_memory);
        return false;
    }
    // A new texture has its origin at 0, so the origin of the paper before is carried over.
    const PaperTexture old = std::exchange(current_paper, make_paper_texture(grain->width, grain->height, grain->bytes));
    current_paper.origin_row = old.origin_row;
    current_paper.origin_column = old.origin_column;
    if (choice.inverted)
        invert_paper_grain(current_paper);
    paper_choice = choice;
    announce_paper_state();
    return true;
}

bool set_current_paper(std::string_view name)
{
    // Scale and inversion are not given and so start from their defaults; only the library is
    // kept.
    return load_paper_grain({paper_choice.library, std::string(name)});
}

bool set_paper_scale(Fixed scale)
{
    PaperChoice choice = paper_choice;
    choice.scale = std::clamp(scale, fixed_one / 16, 16 * fixed_one);
    return choice.name.empty() || load_paper_grain(choice);
}

void set_grain_inverted(bool inverted)
{
    // Inverting twice gives the first grays back, so the grain is turned only when the state
    // really changes, and no reload is needed.
    if (std::exchange(paper_choice.inverted, inverted) != inverted)
        invert_paper_grain(current_paper);
    announce_paper_state();
}

void open_default_paper_library()
{
    constexpr int own_library = 4;
    // Opening a library loads no grain, so a paper is chosen as a second step. open_paper_file
    // accepts only libraries with at least one paper, which front() relies on.
    if (open_first_library(general_prefs.paper_library, own_library, open_paper_file))
        (void)set_current_paper(library.names.front());
}

}  // namespace canvora
