/*
 * Checks that a resource is loaded only if room_maker grants its size. The test writes a resource
 * of 1000 bytes, reopens the file and then varies the room.
 */
#include "foundation/basics/memory_room.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(MemoryRoom, LoadsAResourceOnlyWhenThereIsRoom)
{
    constexpr uint32_t type = 0x524F4F4D;
    const std::string path = user_data_folder() + "room.rsr";
    ASSERT_TRUE(mtb_create_res_file(path));
    ResFile file = mtb_open_res_file(path, true);
    mtb_add_resource(std::vector<uint8_t>(1000, 7), type, 5, "");
    mtb_close_res_file(file);
    file = mtb_open_res_file(path, false);

    // Static, so that the lambda can read it without a capture.
    static int64_t room;
    room = 999;
    room_maker = [](int64_t bytes) { return bytes <= room; };
    EXPECT_FALSE(get_resource_with_room(type, 5));
    EXPECT_FALSE(get_resource_with_room(type, 6));
    room = 1000;
    Resource* resource = get_resource_with_room(type, 5);
    ASSERT_TRUE(resource);
    EXPECT_EQ(resource->data, std::vector<uint8_t>(1000, 7));
    // The data is already loaded, so no room is needed any more.
    room = 0;
    EXPECT_TRUE(load_purged_handle(resource));
    EXPECT_FALSE(load_purged_handle(nullptr));
    room_maker = [](int64_t) { return true; };
    mtb_close_res_file(file);
}
