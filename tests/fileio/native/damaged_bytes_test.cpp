/*
 * Two valid native files, one with coded and one with raw rows, are the stock from which each
 * round takes a copy, damages it in up to four steps and opens it. The same bytes then go through
 * the readers of file information and previews, even if the document was refused. A message to the
 * user is a normal outcome.
 */
#include "fileio/documents.h"
#include "support/damaged_bytes.h"

using namespace canvora;

namespace {

// Native files with random damage. Whatever comes of it, nothing may crash, hang or read
// outside. What it finds becomes a case of damaged_document_test.cpp.
struct DamagedBytes : NativeDocuments {
    // The document has guides, notes, masks, wet paint, a group and a stored chunk, so that damage
    // can reach the code that reads each of them.
    Bytes seed(bool raw)
    {
        Owned<Picture> document = painted(23, 37);
        document->file.raw_rows = raw;
        document->note = "note";
        document->annotations = {{{5, 6}, {70, -8}, "Sky*"}};
        document->guides.vertical_guides = {{5, 6, true}};
        document->stored_chunks = {{type_code("MOSA"), 0, {'n', 'a'}, {1, 2, 3}}};
        document->wet.active_rect = {3, 4, 20, 30};
        document->wet.holds_paint = true;
        EXPECT_TRUE(new_tiled_buffer(document->wet.plane, document->width, document->height));
        paint(document->wet.plane, document->wet.active_rect, 0xFF000000);
        paint_mask(*document, "Mask");
        Group& group = add_group(*document, "Group");
        paint_mask(add_floater(group, -2, 5, 9, 14, "Floater"), "Mask");
        add_floater(*document, 1, 2, 3, 4, "Small");
        EXPECT_TRUE(save(*document));
        return saved_bytes();
    }

    // A number of the file's own size, an edge value, a copied piece, a single byte, a cut.
    void damage(Bytes& bytes)
    {
        // The place has room bytes from it to the end, so place(4) needs a file of at least four
        // bytes. The cut below keeps that many.
        const auto place = [&](size_t room) { return random() % (bytes.size() - room + 1); };
        // Headers and chunks are small beside the rows, and decide more.
        const size_t at = any(3) ? place(4) : std::min(place(4), size_t(any(200)));
        const uint32_t edges[] = {0, 1, 0x7F, 0x80, 0xFF, 0x7FFF, 0x8000, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF,
                                  uint32_t(bytes.size()), uint32_t(bytes.size() - at), uint32_t(at)};
        // From two less to two more than the edge, wrapping around: 0 may become 0xFFFFFFFE.
        const uint32_t edge = edges[any(int(std::size(edges)))] + uint32_t(any(5)) - 2;
        switch (any(6)) {
        case 0: bytes[at] ^= uint8_t(1 << any(8)); break;
        case 1: bytes[at] = uint8_t(random()); break;
        case 2:
        case 3:
            // Numbers are written big-endian. Starting at 2 writes just the low half, so 0x8000
            // puts 0x80 and 0x00 at at + 2 and at + 3.
            for (int i = any(2) ? 2 : 0; i < 4; ++i)
                bytes[at + i] = uint8_t(edge >> (24 - 8 * i));
            break;
        case 4: {
            const size_t size = std::min(size_t(1 + any(64)), bytes.size()), from = place(size), to = place(size);
            std::memmove(&bytes[to], &bytes[from], size);
            break;
        }
        default:
            if (any(20) == 0)
                bytes.resize(std::max<size_t>(4, place(0)));
        }
    }

    void open_and_save_again(const Bytes& bytes)
    {
        // This leaves the bytes in Damaged.RIF, which the readers below open by name, so it has to
        // come first.
        const Owned<Picture> document = opened(bytes);
        FileRef file;
        ASSERT_EQ(open_file(user_data_folder() + "Damaged.RIF", false, file), file_good);
        read_native_file_info(file);
        read_native_preview(file, 120);
        mtb_pb_close(file);
        if (document && any(20) == 0) {
            EXPECT_TRUE(save(*document));
        }
    }
};

TEST_F(DamagedBytes, NeverHarm)
{
    const RandomDamage settings;
    const Bytes seeds[] = {seed(false), seed(true)};
    random = settings.random;
    int opened_files = 0, files = 0;
    for (; settings.goes_on(files, 500) && !HasFailure(); ++files) {
        Bytes bytes = seeds[any(2)];
        for (int faults = 1 + any(4); faults > 0; --faults)
            damage(bytes);
        texts.clear();
        open_and_save_again(bytes);
        opened_files += texts.empty();
    }
    std::printf("%d files, %d of them opened\n", files, opened_files);
}

}  // namespace
