#include "foundation/basics/memory_room.h"

#include "platform/files/resources.h"

namespace canvora {

bool (*room_maker)(int64_t bytes) = [](int64_t) { return true; };

bool make_room_for(int64_t bytes) { return room_maker(bytes); }

Resource* get_resource_with_room(uint32_t type, int16_t id)
{
    mtb_set_res_load(false);
    Resource* resource = mtb_get_resource(type, id);
    mtb_set_res_load(true);
    return load_purged_handle(resource) ? resource : nullptr;
}

bool load_purged_handle(Resource* resource)
{
    return resource && (resource->loaded || (make_room_for(mtb_resource_size(*resource)) && mtb_load_resource(*resource)));
}

}  // namespace canvora
