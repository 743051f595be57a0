/*
 * Gathers changes to a resource file and keeps what each put or remove replaced. write commits
 * them all, or else take_back restores the earlier state.
 */
#include "brush/saving/resource_changes.h"

#include "script/recorder/resuming.h"

namespace canvora {

void ResourceChanges::remember(uint32_t type, int16_t id)
{
    const Resource* old = mtb_get_resource(type, id);
    // An entry that isn't loaded stands for a resource that wasn't there, and undoing it means
    // removing the new one.
    before.push_back(old ? *old : Resource{.type = type, .id = id, .name = {}, .data = {}});
}

void ResourceChanges::put(std::vector<uint8_t> data, uint32_t type, int16_t id, std::string_view name)
{
    if (failed)
        return;
    remember(type, id);
    failed = !mtb_add_resource(std::move(data), type, id, name);
}

void ResourceChanges::remove(uint32_t type, int16_t id)
{
    if (Resource* resource = failed ? nullptr : mtb_get_resource(type, id)) {
        remember(type, id);
        mtb_remove_resource(resource);
    }
}

bool ResourceChanges::write()
{
    checkpoint_wanted = true;           // a replay would paint earlier strokes with the new brush
    const bool written = !failed && mtb_update_res_file(file);
    if (written)
        before.clear();
    // Finds nothing to undo after a successful write, as the list is empty.
    take_back();
    return written;
}

void ResourceChanges::take_back()
{
    const ResFileScope own(file);
    // Newest first, so an id changed twice ends with its oldest state.
    for (; !before.empty(); before.pop_back()) {
        Resource& old = before.back();
        if (old.loaded)
            mtb_add_resource(std::move(old.data), old.type, old.id, old.name);
        else if (Resource* added = mtb_get_resource(old.type, old.id))
            mtb_remove_resource(added);
    }
}

}  // namespace canvora
