/*
 * Documents are saved, opened again and compared with the original through describe. A Python
 * script lists the same file on its own, so a mistake that writer and reader share would still
 * show. It reads whatever lies at path, so it has to run after the save it is to judge. Other
 * tests drive LayerWriter directly to reach the limits of file size, or read previews and file
 * information from a saved file.
 */
#include "fileio/described_document.h"
#include "fileio/documents.h"
#include "fileio/native/native_writer.h"

#include <cstdio>

using namespace canvora;

namespace {

struct NativeDocument : NativeDocuments {
    // Everything that a file holds, with objects that lie in groups and beyond the edges.
    Owned<Picture> full_document()
    {
        Owned<Picture> owned = painted(150, 260);
        Picture& document = *owned;
        document.resolution = 300;
        document.resolution_unit = 2;
        document.paper_color = 0x123456;
        document.note = "Über den Wolken";
        document.tiling = {true, TilingMode::shifted_rows, 17, {3, -4}};
        document.annotations = {{{5, 6}, {70, -8}, "Sky*"}, {{1, 2}, {3, 4}, std::string(31, 'x')}};
        document.rulers = {true, 3, 5 * fixed_one, -fixed_one, true};
        document.guides = {true, true, {{90 * fixed_one, 0xFF0000, true}, {-7, 1, false}}, {{12345, 2, false}}};
        document.stored_chunks = {{type_code("MOSA"), 0, {'n', 'a'}, {1, 2, 3}}, {type_code("MOSA"), 7, {}, {}}};

        document.wet.active_rect = {20, 130, 140, 250};
        document.wet.holds_paint = true;
        EXPECT_TRUE(new_tiled_buffer(document.wet.plane, document.width, document.height));
        paint(document.wet.plane, document.wet.active_rect, 0xFF000000);
        EXPECT_TRUE(new_tiled_buffer(document.work_plane, document.width, document.height));
        paint(document.work_plane, whole_picture(document), 0xFF000000);
        paint_mask(document, "Mask of the sky");
        paint_mask(document, "Other");

        add_floater(document, -20, 100, 60, 300, "Wide");
        Group& group = add_group(document, "Group");
        Group& inner = add_group(group, "Inner");
        // A single pixel, two groups deep. The mask it gets below has rows of one byte, which
        // can't be coded.
        Picture& dot = add_floater(inner, 30, 30, 1, 1, "Dot");
        add_floater(group, 10, 10, 130, 5, "Strip");
        add_floater(document, 0, 0, 40, 40, "Front").flags = object_hidden;

        group.note = "of two";
        dot.look = {composite_multiply, 0x8001, true, true, true, true, false};
        dot.selection.feather = 3 * fixed_one;
        dot.selection.feather_margin = 16 * fixed_one;
        dot.selected = group.selected = true;
        dot.note = "small";
        dot.annotations = {{{0, 0}, {9, 9}, "Dot"}};
        dot.stored_chunks = {{type_code("XTRA"), 0, {}, {'Q', 'V', 'K', 'T', 0, 0, 0, 0}}};
        paint_mask(dot, "Of the dot");
        // Group bounds depend on the members, so they are computed once all objects are in place.
        compute_group_bounds(document);
        target_object(document, &dot);
        return owned;
    }

    std::string listed_by_script() const
    {
        std::string text;
        // The shell expands CANVORA_TESTS. The character is kept as an int so that EOF differs
        // from a byte of 0xFF, and the exit status is known only after the output has been read.
        FILE* script = popen(("/usr/bin/python3 \"$CANVORA_TESTS\"/fileio/read_document.py " + path).c_str(), "r");
        for (int c; script && (c = std::fgetc(script)) != EOF;)
            text += char(c);
        EXPECT_EQ(pclose(script), 0);
        return text;
    }
};

TEST_F(NativeDocument, KeepsAllThatItHolds)
{
    const Owned<Picture> document = full_document();
    for (const bool raw : {false, true}) {
        SCOPED_TRACE(raw);
        document->file.raw_rows = raw;
        const Owned<Picture> copy = reopened(*document);
        ASSERT_TRUE(copy);
        EXPECT_EQ(listed_by_script(), describe(*document));
        EXPECT_EQ(describe(*copy), describe(*document));
        EXPECT_FALSE(copy->file.incomplete);
        EXPECT_EQ(copy->file.raw_rows, raw);
        EXPECT_TRUE(copy->current_cruiser);
        EXPECT_TRUE(texts.empty());
        // Saving the copy writes to the same path, so the first bytes are taken before that. Equal
        // bytes also cover what the description may leave out.
        const Bytes first = saved_bytes();
        ASSERT_TRUE(save(*copy));
        EXPECT_EQ(saved_bytes(), first);
    }
}

// Rows that can't be coded: too long, or masks of a single pixel.
TEST_F(NativeDocument, StoresWhatCannotBeCodedAsItIs)
{
    // A width of 1 gives mask rows of one byte. At four bytes a pixel, 8190 makes rows of 32760
    // bytes and 8191 rows of 32764. 32767 is the largest signed 16-bit number.
    for (const int width : {1, 8190, 8191, 32767}) {
        SCOPED_TRACE(width);
        start_pool(400);
        const Owned<Picture> document = painted(3, width);
        paint_mask(*document, "Mask");
        const Owned<Picture> copy = reopened(*document);
        ASSERT_TRUE(copy);
        EXPECT_EQ(listed_by_script(), describe(*document));
        EXPECT_EQ(describe(*copy), describe(*document));
    }
}

TEST_F(NativeDocument, MayBeLongerThanItsLayers)
{
    const Owned<Picture> document = painted(50, 80);
    std::unique_ptr<OpenFile> file;
    ASSERT_EQ(create_typed_file(path_to_spec(path), file), file_good);
    LayerWriter out;
    out.file = file.get();
    const LayerSection image = {section_image, &document->image, whole_picture(*document)};
    // Three layers with 2,000,000,000 bytes behind each make the file longer than 32 bits can
    // count, while the step from one layer to the next still fits a signed 32-bit number.
    for (int layer = 0; layer < 3; ++layer) {
        ASSERT_EQ(write_layer(out, {.height = 50, .width = 80}, {&image, 1}, {}), SaveFailure::none);
        out.position += 2'000'000'000;      // a hole, which takes no space on the disk
        // The writer's position was moved by hand, so the file has to be moved to match before the
        // next layer is written.
        seek_file_pb(*file, out.position);
    }
    EXPECT_TRUE(check_native_document(*file));

    // One byte more than INT32_MAX behind the last layer is too far for an offset.
    out.position = out.last_layer + INT32_MAX + int64_t(1);
    EXPECT_EQ(flush_layers(out), SaveFailure::too_large);

    out.position = out.last_layer;
    // 25000 x 25000 pixels of four bytes are 2,500,000,000 bytes, more than 2,147,483,647. The
    // size is refused before rows are written, so the small image can be given for the large area.
    const LayerSection huge = {section_image, &document->image, make_rect(0, 0, 25000, 25000)};
    EXPECT_EQ(write_layer(out, {.height = 25000, .width = 25000}, {&huge, 1}, {}), SaveFailure::too_large);
    EXPECT_EQ(out.position, out.last_layer) << "nothing was written first";
}

TEST_F(NativeDocument, APreviewLeavesOutWhatTakesLong)
{
    const Owned<Picture> document = new_document_picture(90, 250, path_to_spec(path));
    fill_picture_rect(*document, whole_picture(*document), 0xFF804020, true, false);
    // Over 50 million pixels, which would cover the document in black. The preview shows the
    // document's own color, so the floater was passed over.
    Owned<Picture> floater = new_picture(7100, 7100);       // black, and small in the file
    floater->bounds = whole_picture(*floater);
    append_object(*document, std::move(floater));
    ASSERT_TRUE(save(*document));
    const std::unique_ptr<OpenFile> file = open_file_pb(path_to_spec(path), false);
    const std::unique_ptr<Pic> pic = read_native_preview(file->ref, 100);
    ASSERT_TRUE(pic);
    EXPECT_EQ(pic->pixels.front(), 0x804020u);
}

TEST_F(NativeDocument, PreviewsAreMeansOfWhatIsSeen)
{
    const Owned<Picture> document = new_document_picture(90, 250, path_to_spec(path));
    fill_picture_rect(*document, whole_picture(*document), 0xFF804020, true, false);
    // These are three of the nine pixels behind the first preview pixel. The mean leaves two
    // thirds of 128, 64 and 32, cut to 85, 42 and 21, which is 0x552A15.
    fill_picture_rect(*document, {0, 0, 1, 3}, 0xFF000000, true, false);
    Owned<Picture> floater = new_picture(9, 9);
    floater->bounds = {30, 60, 39, 69};
    fill_picture_rect(*floater, whole_picture(*floater), 0x0000FF00, true, false);
    append_object(*document, std::move(floater));
    ASSERT_TRUE(save(*document));
    FileRef file;
    ASSERT_EQ(open_file(path, false, file), file_good);
    const std::unique_ptr<Pic> pic = read_native_preview(file, 100);
    ASSERT_TRUE(pic);
    // The scale is 3, as 250 / 2 would still be over 100, and 250 / 3 is rounded up to 84. The
    // last preview column has a single column of pixels behind it and averages only those, so its
    // color isn't darkened.
    EXPECT_EQ(pic->bounds, make_rect(0, 0, 30, 84));
    EXPECT_EQ(pic->pixels.front(), 0x552A15u);          // a third of its square is black
    EXPECT_EQ(pic->pixels.back(), 0x804020u);
    // Rows 30 to 38 and columns 60 to 68 shrink to rows 10 to 12 and columns 20 to 22, so this is
    // the middle.
    EXPECT_EQ(pic->pixels[11 * 84 + 21], 0x00FF00u);    // the floater
    const PictureInfo info = read_native_file_info(file);
    EXPECT_EQ(std::pair(info.height, info.width), std::pair(90, 250));
    mtb_pb_close(file);
}

}  // namespace
