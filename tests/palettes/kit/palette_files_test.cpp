#include "foundation/files/program_files.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette_files.h"
#include "palettes/kit/palette_format.h"
#include "platform/files/files.h"
#include "shell/preferences/frame_place.h"
#include "support/whole_program.h"

#include <filesystem>
#include <random>

using namespace canvora;
using PaletteFiles = WholeProgram;
using Kind = ControlKind;

namespace {

constexpr int16_t picture_id = 1, side = 20;
constexpr uint32_t picture_color = 0x123456;

// One control of each kind, in rows of six.
PaletteDefinition every_kind()
{
    PaletteDefinition palette;
    palette.palette_id = 3;
    palette.own.name = "Every kind";
    palette.own.width = 400;
    palette.own.height = 200;
    palette.own.groups.push_back({0, int16_t(Kind::radio_button), 1, group_of_radio_buttons, true, "", ""});
    for (int number = 1; number <= control_kind_count; ++number) {
        ControlDefinition& control = palette.own.controls.emplace_back();
        const int top = 10 + (number - 1) / 6 * 36, left = 10 + (number - 1) % 6 * 64;
        control.kind = Kind(number);
        control.item_number = int16_t(number);
        control.bounds = control.visible_bounds = make_rect(top, left, top + side, left + side);
        control.positions = 3;
        control.color = 0xABCDEF;
        control.binding = "Canvas Width";
        for (const Kind pictured : {Kind::color_picker, Kind::icon_button, Kind::shade_picture, Kind::picture_toggle,
                                    Kind::picture_button, Kind::plain_picture_button}) {
            if (control.kind == pictured)
                control.picture_ids[main_picture] = picture_id;
        }
    }
    return palette;
}

ResFile file_with(const std::vector<std::vector<uint8_t>>& palettes)
{
    const std::string path = user_data_folder() + "Test.PAL";
    ResFileScope scope(mtb_current_res_file());
    EXPECT_TRUE(mtb_create_res_file(path));
    const ResFile file = mtb_open_res_file(path, true);
    const Rect bounds = {0, 0, side, side};
    mtb_add_resource(picture_resource_data(Pic{bounds, std::vector(side * side, picture_color)}),
                     palette_picture_type, picture_id, {});
    mtb_add_resource(picture_resource_data(GrayPic{bounds, std::vector<uint8_t>(side * side, 128)}),
                     palette_shade_type, picture_id, {});
    int16_t slot = 3;
    for (const auto& palette : palettes)
        mtb_add_resource(palette, palette_type, slot++, {});
    return file;
}

uint32_t pixel_in(const PaletteRecord& palette, Kind kind)
{
    const Rect& bounds = find_palette_object(palette, int(kind))->bounds;
    return Desktop::pixel(palette.window->origin.h + bounds.left + 10, palette.window->origin.v + bounds.top + 10) & 0xFFFFFF;
}

}  // namespace

TEST(PaletteFormat, HasItsFieldsWhereOtherFilesHaveThem)
{
    constexpr size_t sizes[] = {378, 248, 98, 92, 92, 318, 360, 322, 332, 96, 232, 306, 92, 92,
                                92, 92, 294, 230, 226, 350, 226, 300, 294, 234, 92, 120, 296};
    PaletteDefinition palette = every_kind();
    palette.own.controls[7].slider_maximum = 0x01020304;
    palette.own.controls[7].command = "Go";
    const std::vector<uint8_t> data = write_palette_definition(palette);
    size_t offset = 142 + 154;
    for (int kind = 1; kind <= control_kind_count; offset += sizes[kind++ - 1]) {
        ASSERT_EQ(data.at(offset + 11), kind);
        if (Kind(kind) == Kind::slider) {
            EXPECT_EQ(std::vector(&data[offset + 110], &data[offset + 114]), (std::vector<uint8_t>{1, 2, 3, 4}));
            EXPECT_EQ(std::string(&data[offset + 190], &data[offset + 193]), "\2Go");
        }
    }
    EXPECT_EQ(data.size(), offset);
    EXPECT_EQ(write_palette_definition(*read_palette_definition(data)), data);
}

TEST(PaletteFormat, RefusesWhatCannotBeRight)
{
    const std::vector<uint8_t> good = write_palette_definition(every_kind());
    constexpr size_t first_control = 142 + 154;
    const struct { const char* what; size_t offset; uint8_t value; } cases[] = {
        {"more controls than there are", 31, 28}, {"a negative count", 50, 0x80}, {"a name beyond its field", 62, 64},
        {"kind 0", first_control + 11, 0}, {"kind 28", first_control + 11, 28},
        {"top below bottom", first_control + 28, 1}, {"a huge window", 128, 0x70},
    };
    for (const auto& c : cases) {
        std::vector<uint8_t> data = good;
        data[c.offset] = c.value;
        EXPECT_FALSE(read_palette_definition(data)) << c.what;
    }
    EXPECT_FALSE(read_palette_definition(std::span(good).first(good.size() - 1)));
}

TEST_F(PaletteFiles, KeepEveryKindThroughSavingAndBuilding)
{
    ASSERT_TRUE(build_all_palettes(file_with({write_palette_definition(every_kind())}), {}));
    PaletteRecord* palette = find_custom_palette(3);
    ASSERT_TRUE(palette);
    find_palette_object(*palette, int(Kind::icon_button))->library_rec = {type_code("QVVG"), "Mine.BRS", "Oil", "Thick"};
    mtb_move_window(palette->window, 300, 400, false);
    ASSERT_TRUE(save_custom_palettes());
    ASSERT_TRUE(save_custom_palettes());
    dispose_palette(*palette);
    EXPECT_TRUE(bound_controls("Canvas Width").empty());

    const ResFile saved = mtb_open_res_file(custom_palette_path(), false);
    EXPECT_EQ(mtb_count_resources(palette_picture_type), 5) << "those of the first save are gone";
    ASSERT_TRUE(build_all_palettes(saved, read_layout(saved, palette_layout_id()).value()));
    palette = find_custom_palette(3);
    ASSERT_TRUE(palette);
    EXPECT_EQ(palette->window->origin, (Point{400, 300}));
    ASSERT_EQ(palette->objects.size(), size_t(control_kind_count));
    const LibraryRec record = find_palette_object(*palette, int(Kind::icon_button))->library_rec.value();
    EXPECT_EQ(record.item_type, type_code("QVVG"));
    EXPECT_EQ(record.file_name + record.item_name + record.variant_name, "Mine.BRSOilThick");

    repaint_palettes();
    EXPECT_EQ(pixel_in(*palette, Kind::plain_picture_button), picture_color);
    EXPECT_EQ(pixel_in(*palette, Kind::color_fill), 0xABCDEFu);
    EXPECT_NEAR(pixel_in(*palette, Kind::shade_picture) & 0xFF, 0xB4 / 2, 3) << "half as light as the texture";
}

TEST_F(PaletteFiles, LeaveOutADamagedPaletteAndBuildTheOthers)
{
    PaletteDefinition wrong_size = every_kind();
    wrong_size.own.controls[size_t(Kind::picture_button) - 1].bounds.right += 1;
    const std::vector<uint8_t> good = write_palette_definition(every_kind());
    const size_t windows = window_list().size();
    ASSERT_TRUE(build_all_palettes(file_with({{1, 2, 3}, write_palette_definition(wrong_size)}), {}));
    EXPECT_EQ(take_messages().size(), 2u);
    EXPECT_EQ(window_list().size(), windows);
    EXPECT_TRUE(bound_controls("Canvas Width").empty());

    ASSERT_TRUE(build_all_palettes(file_with({{1, 2, 3}, good}), {}));
    EXPECT_EQ(take_messages(), Texts{"A palette in “Test.PAL” is damaged and was left out."});
    EXPECT_TRUE(find_custom_palette(4));
}

TEST_F(PaletteFiles, SurviveAnyDamage)
{
    const std::vector<uint8_t> good = write_palette_definition(every_kind());
    const ResFile file = file_with({good});
    ResFileScope scope(file);
    std::mt19937 random(1);
    int built = 0;
    for (int round = 0; round < 300; ++round) {
        std::vector<uint8_t>& data = mtb_get_resource(palette_type, 3)->data = good;
        for (int i = 0; i < 20; ++i)
            data[random() % data.size()] = uint8_t(random() % 2 ? random() : random() % 8);
        build_all_palettes(file, {});
        repaint_palettes();
        built += int(custom_palette_ring.size());
        custom_palette_ring.clear();
        take_messages();
    }
    EXPECT_GT(built, 10) << "the damage must often get past the reader";
}

TEST_F(PaletteFiles, TellWhenTheyCannotBeSaved)
{
    std::filesystem::create_directory(custom_palette_path());
    EXPECT_FALSE(save_custom_palettes());
    EXPECT_EQ(take_messages(), Texts{"Your custom palettes could not be saved in “Palettes.PAL”."});
}
