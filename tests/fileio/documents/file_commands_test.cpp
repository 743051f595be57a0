#include "fileio/documents/file_preview.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/object_list.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/files/resources.h"
#include "script/sessions/session_file.h"
#include "support/whole_program.h"

#include <filesystem>
#include <fstream>

using namespace canvora;

struct FileCommands : WholeProgram {
    const std::string folder = user_data_folder() + "pictures/";

    FileCommands()
    {
        std::filesystem::create_directories(folder);
        const std::filesystem::path samples = std::filesystem::path(__FILE__).parent_path() / "../formats/samples";
        for (const char* name : {"progressive.jpg", "rgb.bmp", "README"})
            std::filesystem::copy(samples / name, folder + name);
        setenv("HOME", folder.c_str(), true);
    }
};

TEST_F(FileCommands, ABrowsedPictureOpensAndIsNeverSavedOver)
{
    enum { browse_button = 13, cells = 3, save_types = 10 };
    for (const char* movie : {"take.avi", "take.frm"})      // only the first kind is listed
        std::filesystem::copy(folder + "README", folder + movie);
    answer_dialog(browse_button);
    answer_dialog(2);                   // back to the Open dialog
    answer_dialog(browse_button);
    answer_dialog([](Dialog* dialog) {
        ListBox& list = *dialog_item(dialog, cells).list;
        EXPECT_EQ(list.rows, (Texts{"progressive.jpg", "rgb.bmp", "take.avi"}));
        EXPECT_EQ(dialog_item(dialog, 1).control->highlight, control_inactive);
        list.selected = 0;
        enable_dialog_item(dialog, 1, true);
        return 1;
    });
    run("Open File");
    ASSERT_TRUE(current_picture);
    EXPECT_NE(take_recorded().find(folder + "progressive.jpg"), std::string::npos);

    const auto size = std::filesystem::file_size(folder + "progressive.jpg");
    current_picture->changed = true;
    answer_dialog([](Dialog* dialog) {
        EXPECT_FALSE(dialog_item(dialog, save_types).control);
        return 1;
    });
    run("Save File");
    EXPECT_EQ(current_picture->file.spec.name, "progressive.jpg.rif");
    EXPECT_EQ(std::filesystem::file_size(folder + "progressive.jpg"), size);
}

TEST_F(FileCommands, APreviewAndOpeningGoByTheFirstBytesOfAFile)
{
    std::filesystem::copy(folder + "progressive.jpg", folder + "photo.tif");
    std::filesystem::copy(folder + "rgb.bmp", folder + "film.avi");
    std::ofstream(folder + "web.jpg") << "\x89PNG\r\n";
    for (const auto& [name, original] : {std::pair{"photo.tif", "progressive.jpg"}, {"film.avi", "rgb.bmp"}}) {
        const FileSpec file = path_to_spec(folder + name), same = path_to_spec(folder + original);
        EXPECT_EQ(type_of_file(file), type_of_file(same));
        const PictureInfo info = read_picture_info(file);
        EXPECT_GT(info.width, 0) << name;
        ASSERT_EQ(open_document_file(file), Opening::opened) << name;
        EXPECT_EQ(std::pair(info.height, info.width), std::pair(current_picture->height, current_picture->width));
    }
    const FileSpec foreign = path_to_spec(folder + "web.jpg");
    EXPECT_EQ(type_of_file(foreign), 0);
    EXPECT_EQ(read_picture_info(foreign).width, 0);
    EXPECT_EQ(open_document_file(foreign), Opening::failed);
    EXPECT_EQ(take_messages().size(), 1u);
}

TEST_F(FileCommands, ABitmapIsAFlattenedCopy)
{
    Picture& document = new_document(131, 125, 0x102030);
    ASSERT_TRUE(save_document_to(document, path_to_spec(folder + "lake.rif")));
    fill_all_tiles(*new_image_floater(document, 100, 2, 50, 9), 0x00FF8000);
    document.resolution = 300;
    const std::vector<uint32_t> seen = pixels();
    answer_dialog([](Dialog* dialog) {
        enum { name_label = 7, save_types = 10 };
        set_dialog_focus(dialog, save_types);
        mtb_post_event(key_down, char_down);
        return name_label;
    });
    answer_dialog(1);
    run("Save As File");
    EXPECT_TRUE(document.changed);
    EXPECT_EQ(document.file.spec.name, "lake.rif");
    ASSERT_EQ(open_document_file(path_to_spec(folder + "lake.bmp")), Opening::opened);
    EXPECT_EQ(pixels(), seen);
    EXPECT_EQ(pixel(130, 2), 0xFF8000u);
    EXPECT_NEAR(current_picture->resolution, 300, 0.02);
}

TEST_F(FileCommands, GetInfoChangesTheNoteOnlyOnOk)
{
    Picture& document = new_document(20, 20);
    for (const int button : {2, 1}) {
        answer_dialog([&](Dialog* dialog) {
            EXPECT_EQ(mtb_get_dialog_item_text(dialog, 4), document.file.spec.name);
            mtb_set_dialog_item_text(dialog, 3, "Morning");
            return button;
        });
        run("Get Info");
        EXPECT_EQ(document.note, button == 1 ? "Morning" : "");
        EXPECT_EQ(document.changed, button == 1);
    }
}

TEST_F(FileCommands, AStoredThumbnailIsScaledToFit)
{
    const ResFile before = mtb_current_res_file();
    ASSERT_TRUE(mtb_create_res_file(folder + "Thumbnails.RSR"));
    const ResFile thumbnails = mtb_open_res_file(folder + "Thumbnails.RSR", true);
    mtb_add_resource(make_stored_picture(std::vector<uint32_t>(10 * 20, 0x336699), 10, 20), type_code("PICT"), 1, "RGB.BMP");
    mtb_close_res_file(thumbnails);
    mtb_use_res_file(before);
    const std::unique_ptr<Pic> pic = read_thumbnail(path_to_spec(folder + "rgb.bmp"));
    ASSERT_TRUE(pic);
    EXPECT_EQ(pic->pixels, std::vector<uint32_t>(60 * 120, 0x336699));
    EXPECT_FALSE(read_thumbnail(path_to_spec(folder + "progressive.jpg")));
    EXPECT_EQ(mtb_current_res_file(), before);
}

TEST_F(FileCommands, TheThumbnailOfASessionIsCenteredAndShowsFloaters)
{
    // 200 wide is reduced by 4, to 50 x 25 at 7, 19.
    fill_all_tiles(*new_image_floater(new_document(200, 100, 0x102030), 160, 0, 40, 4), 0x00FF8000);
    std::array<uint32_t, session_thumbnail_pixels> thumbnail;
    ASSERT_TRUE(draw_session_thumbnail(thumbnail));
    const struct { size_t x, y; uint32_t color; } cases[] = {
        {6, 19, 0xFFFFFF}, {7, 18, 0xFFFFFF}, {7, 19, 0x102030}, {46, 19, 0x102030}, {47, 19, 0xFF8000},
        {56, 43, 0x102030}, {57, 43, 0xFFFFFF},
    };
    for (const auto& [x, y, color] : cases)
        EXPECT_EQ(thumbnail[y * session_thumbnail_side + x] & 0xFFFFFF, color) << x << ' ' << y;
}

TEST_F(FileCommands, WetPaintLooksAsItDidWhenItWasSaved)
{
    constexpr Fixed usual = fixed_one, saved = fixed_one / 4;
    const FileSpec file = path_to_spec(folder + "wet.rif");
    Picture& document = new_document(40, 40);
    ASSERT_TRUE(play("wet_paint on"));
    write_tiled_row(document.wet.plane, 20, 0, std::vector<uint32_t>(40, 0x80102030));
    document.wet.holds_paint = true;
    document.wet.active_rect = whole_picture(document);
    wet_fringe_value = saved;
    ASSERT_TRUE(save_document_to(document, file));
    document.changed = false;
    run("Close");

    wet_fringe_value = usual;
    EXPECT_TRUE(open_document_by_type(file));
    EXPECT_EQ(wet_fringe_value, usual) << "only documents with a window count";
    ASSERT_EQ(open_document_file(file), Opening::opened);
    EXPECT_EQ(wet_fringe_value, saved);
    wet_fringe_value = usual;
    current_picture->changed = true;
    answer_alert(1);
    run("Revert");
    EXPECT_EQ(wet_fringe_value, saved);
    take_messages();
}
