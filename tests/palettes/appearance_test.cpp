/*
 * Tests how the look of the palettes is kept in files and how textures are made. AppearanceTest
 * saves the global appearance, replaces records in the file and loads it again: a damaged
 * interface file is refused as a whole, while the preferences lose just the damaged part.
 * NewTexture makes textures from a paper and from a picture. Both fixtures set global hooks and
 * reset them after each test.
 */
#include "palettes/appearance.h"

#include "color/active_colors.h"
#include "foundation/files/byte_order.h"
#include "foundation/files/program_files.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/pixels/pic.h"
#include "picture/small_pool.h"
#include "platform/base/bytes.h"
#include "platform/base/does_nothing.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"
#include "shell/menus.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

int alerts = 0;

struct AppearanceTest : testing::Test {
    FileSpec file = path_to_spec(user_data_folder() + "Mine.IFC");

    void SetUp() override
    {
        open_menus();
        resource_byte_order = swap_resource_bytes;
        alerts = 0;
        alert_answer = [](int16_t, const std::string&) { return ++alerts; };
        // appearance is global, so each test begins with the factory one rather than with what the
        // last test left.
        appearance = factory_appearance();
    }
    void TearDown() override
    {
        resource_byte_order = does_nothing;
        alert_answer = nullptr;
    }
};

// Two rows of three pixels: with unequal sides and no pixel twice, swapped sides or a wrong order
// show up.
Texture colored_texture()
{
    return {false, 0x112233, 0x445566, 2, 3, {0xFF0000, 0x00FF00, 0x0000FF, 0x123456, 0, 0xFFFFFF}};
}

void replace_record(const FileSpec& spec, uint32_t type, int16_t id, std::vector<uint8_t> data)
{
    const ResFile file = mtb_open_res_file(file_path(spec), true);
    ASSERT_TRUE(mtb_add_resource(std::move(data), type, id, ""));
    ASSERT_TRUE(mtb_close_res_file(file));
}

std::vector<uint8_t> record(const FileSpec& spec, uint32_t type, int16_t id)
{
    const ResFile file = mtb_open_res_file(file_path(spec), false);
    const Resource* found = mtb_get_resource(type, id);
    // Copied while the file is open, since found points to a resource of that file. A record that
    // isn't there gives an empty vector.
    std::vector<uint8_t> data = found ? found->data : std::vector<uint8_t>();
    mtb_close_res_file(file);
    return data;
}

constexpr uint32_t texture = type_code("K3BP"), info = type_code("K3IN");

}  // namespace

TEST_F(AppearanceTest, IsHandedOnInAFile)
{
    appearance.palette = colored_texture();
    appearance.measures[4] = -7;
    appearance.desk_color = 0x802010;
    ASSERT_TRUE(save_interface_file(file));
    // Emptied so that what is checked below can only come from the file.
    appearance = {};
    ASSERT_TRUE(load_interface_file(file));
    EXPECT_EQ(appearance.palette.pixels, colored_texture().pixels);
    EXPECT_EQ(appearance.palette.second_color, 0x445566u);
    EXPECT_EQ(appearance.drawer.pixels, factory_appearance().drawer.pixels);
    EXPECT_EQ(appearance.measures[4], -7);
    EXPECT_EQ(paper_color, 0x802010u);
    EXPECT_EQ(alerts, 0);
}

TEST_F(AppearanceTest, DamagedFilesChangeNothing)
{
    appearance.drawer = colored_texture();
    ASSERT_TRUE(save_interface_file(file));
    const std::vector<uint8_t> good = record(file, texture, 7);
    const auto with_byte = [&](size_t place, uint8_t value) {
        std::vector<uint8_t> data = good;
        data[place] = value;
        return data;
    };
    std::vector<uint8_t> longer = good, shorter = good;
    longer.push_back(0);
    shorter.pop_back();
    // One thing is wrong in each. With byte 12 at 4 the width is a column more than 3, so 2 rows
    // would need 8 pixels where the record has 6.
    const struct { const char* what; uint32_t type; int16_t id; std::vector<uint8_t> data; } cases[] = {
        {"a byte more", texture, 7, longer},
        {"a byte less", texture, 7, shorter},
        {"a column more", texture, 7, with_byte(12, 4)},
        {"other pixels than it says", texture, 7, with_byte(0, 1)},
        {"a negative height", texture, 7, with_byte(11, 0x80)},
        {"only a part of the header", texture, 7, {1, 0, 0}},
        {"too few measures", info, 0, std::vector<uint8_t>(18)},
    };
    // Set after the file was saved, so it differs from the value there and would change if a
    // refused file were loaded in part.
    appearance.desk_color = 0x123456;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const std::vector<uint8_t> before = record(file, c.type, c.id);
        replace_record(file, c.type, c.id, c.data);
        alerts = 0;
        EXPECT_FALSE(load_interface_file(file));
        EXPECT_EQ(alerts, 1);
        EXPECT_EQ(appearance.desk_color, 0x123456u);
        // With the good record back, the next case has a single fault, and the load after the loop
        // can succeed.
        replace_record(file, c.type, c.id, before);
    }
    EXPECT_TRUE(load_interface_file(file));
    EXPECT_FALSE(load_interface_file(path_to_spec("/nowhere/at all.IFC")));
    EXPECT_FALSE(save_interface_file(path_to_spec("/nowhere/at all.IFC")));
}

TEST_F(AppearanceTest, StaysInThePreferencesButForDamagedParts)
{
    const FileSpec preferences = path_to_spec(user_data_folder() + "preferences");
    ASSERT_TRUE(mtb_create_res_file(file_path(preferences)));
    prefs_res_file = mtb_open_res_file(file_path(preferences), true);
    appearance.palette = appearance.drawer = colored_texture();
    appearance.highlight_color = 0xFFFF00;
    ASSERT_TRUE(save_appearance());
    // Two bytes are no texture, so the drawer falls back to the factory one while the palette and
    // the highlight color are kept.
    replace_record(preferences, texture, 7, {0, 1});
    load_appearance();
    EXPECT_EQ(appearance.palette.pixels, colored_texture().pixels);
    EXPECT_EQ(appearance.drawer.pixels, factory_appearance().drawer.pixels);
    EXPECT_EQ(appearance.highlight_color, 0xFFFF00u);
    mtb_close_res_file(prefs_res_file);
    // The handle is closed but the variable is global, so later tests mustn't find it there.
    prefs_res_file = no_res_file;
}

struct NewTexture : SmallPool {
    void TearDown() override
    {
        brush_hooks = {};
        active_colors = {};
    }
};

TEST_F(NewTexture, ComesFromThePaperAndTheCurrentColors)
{
    start_pool(60);
    const Texture ground = {true, 0, 0, 1, 1, {0xB4B4B4}};
    EXPECT_FALSE(texture_of_paper(false, ground)) << "there is no paper";
    brush_hooks.get_paper_size = [](int& height, int& width) { height = 1, width = 3; };
    brush_hooks.read_paper_row = [](int, int, std::span<uint8_t> out) { out[0] = 0, out[1] = 128, out[2] = 255; };
    active_colors.current.rgb = 0xFF0000;
    active_colors.background.rgb = 0x0000FF;
    // Paper values of 0, 128 and 255 shift the ground of 0xB4 by -4, 0 and 4 in each channel.
    EXPECT_EQ(texture_of_paper(false, ground)->pixels, (std::vector<uint32_t>{0xB0B0B0, 0xB4B4B4, 0xB8B8B8}));
    const Texture colored = texture_of_paper(true, ground).value();
    // In color, a paper value of 0 gives the current color and 255 the background; 128 lies about
    // halfway, give or take 2.
    EXPECT_EQ(colored.pixels[0], 0xFF0000u);
    EXPECT_NEAR(int(colored.pixels[1] & 0xFF), 128, 2);
    EXPECT_EQ(colored.pixels[2], 0x0000FFu);
    EXPECT_EQ(colored.second_color, 0x0000FFu);
}

TEST_F(NewTexture, TakesThePartOfAPictureThatPalettesCanShow)
{
    start_pool(60);
    const Owned<Picture> picture = new_picture(2, 2000);
    ASSERT_TRUE(picture);
    fill_picture_rect(*picture, whole_picture(*picture), 0x80336699, true, false);      // half selected
    const Texture made = texture_of_picture(*picture).value();
    EXPECT_EQ(made.height, 2);
    EXPECT_EQ(made.width, 1024);
    // Of 2000 columns 1024 are used, which makes 2 * 1024 = 2048 pixels. The 0x80 in the top byte
    // isn't carried over.
    EXPECT_EQ(made.pixels, std::vector<uint32_t>(2048, 0x336699));
}
