/*
 * Native files are put together in memory from layer headers, row bytes and chunks, then opened,
 * and the document is compared with what the bytes say. file_of lays the layers out one behind the
 * other and fills in the offsets that link them; a test changes other header fields before that
 * call, or the finished bytes after it. The first layer is the picture itself, the later ones are
 * its objects. The tests cover odd but readable files, content that is left out, and damage that
 * is refused.
 */
#include "fileio/documents.h"

#include "fileio/native/layer_format.h"

using namespace canvora;

namespace {

// Files written by hand, byte for byte, as other programs may have left them.
struct ForeignDocument : NativeDocuments {
    struct Layer {
        LayerHeader header;
        Bytes after_header;         // tree and sections
        std::vector<StoredChunk> chunks;
    };
    // Fills in where the chunks and the next layer are.
    static Bytes file_of(std::vector<Layer> layers)
    {
        ByteWriter out;
        for (Layer& layer : layers) {
            const size_t base = out.bytes.size();
            // Offsets count from the start of the layer they stand in, not from the start of the
            // file. A canvas with 16 bytes of pixels and no chunks has its list at
            // layer_header_size + 16, and the next layer follows chunk_header_size bytes later.
            layer.header.chunks = uint32_t(layer_header_size + layer.after_header.size());
            ByteWriter chunks;
            for (const StoredChunk& chunk : layer.chunks)
                write_chunk(chunks, chunk.type, chunk.id, chunk.data, chunk.name);
            // A zeroed chunk header ends the list, so even a layer without chunks has one.
            write_zeros(chunks, chunk_header_size);
            if (&layer != &layers.back())
                layer.header.next_layer = layer.header.chunks + uint32_t(chunks.bytes.size());
            write_layer_header(out, layer.header);
            write_bytes(out, layer.after_header);
            write_bytes(out, chunks.bytes);
            EXPECT_EQ(out.bytes.size() - base, layer.header.chunks + chunks.bytes.size());
        }
        return out.bytes;
    }
    // 2 x 2 pixels without coding.
    static Layer canvas(Bytes pixels = Bytes(16, 0))
    {
        Layer layer;
        layer.header.height = layer.header.width = 2;
        layer.header.flags = layer_raw_rows | layer_no_level_table;
        layer.header.sections[section_image] = layer_header_size;
        layer.after_header = std::move(pixels);
        return layer;
    }
    // A group has neither size nor rows, while a floater gets those of a canvas. The zeros keep
    // the fields in their places: the method is at byte 12 of the record, the depth at 28 and the
    // name at 32. Tests may change the record afterwards through chunks[0].data.
    static Layer object(int depth, std::string_view name, bool group, int method = 0)
    {
        Layer layer = group ? Layer{} : canvas();
        layer.header.resolution = -1;
        ByteWriter data;
        write_zeros(data, 12);
        write_i16(data, int16_t(method));
        write_zeros(data, 14);
        write_i16(data, int16_t(depth));
        write_u16(data, 0xFFFF);
        write_counted_string(data, name, 256);
        write_zeros(data, 52);
        layer.chunks.push_back({type_code("IPAR"), 0, {}, data.bytes});
        return layer;
    }
    // A group shows its members in brackets and in list order, so g with a inside and b behind it
    // gives g(a)b. The cast relies on the kind checked just before.
    static std::string outline(const Group& group)
    {
        std::string text;
        for (const Cruiser& member : list_items<Cruiser>(group.objects)) {
            text += member.name;
            if (member.kind == ObjectKind::group)
                text += '(' + outline(static_cast<const Group&>(member)) + ')';
        }
        return text;
    }
    static std::vector<uint32_t> pixels_of(const Picture& picture)
    {
        std::vector<uint32_t> pixels(size_t(picture.height) * picture.width);
        for (int y = 0; y < picture.height; ++y)
            read_tiled_row(picture.image, y, 0, std::span(pixels).subspan(size_t(y) * picture.width, picture.width));
        return pixels;
    }
};

TEST_F(ForeignDocument, OpensGrayPictures)
{
    // Zero is white and the highest level black: with 16 levels, 5 becomes 255 - 5 * 255 / 15 =
    // 170, which is 0xAA. The byte 99 is beyond the last level and reads as black.
    Layer gray = canvas({0, 5, 15, 99});
    gray.header.pixel_format = pixels_gray;
    gray.header.levels = 16;
    // The fraction counts in 65536ths, so 0x8000 is one half.
    gray.header.resolution_fraction = 0x8000;
    const Owned<Picture> document = opened(file_of({gray}));
    ASSERT_TRUE(document);
    EXPECT_EQ(pixels_of(*document), (std::vector<uint32_t>{0xFFFFFFFF, 0xFFAAAAAA, 0xFF000000, 0xFF000000}));
    EXPECT_EQ(document->resolution, 0.5f);
    EXPECT_FALSE(document->selection.pixel_selection);
}

TEST_F(ForeignDocument, KeepsMasksOfGrayPictures)
{
    // The first four bytes are the picture's rows, the next four the mask's. The mask has to come
    // back byte for byte, not turned into colors as the picture is.
    Layer gray = canvas({0, 5, 15, 99, 0, 1, 254, 255});
    gray.header.pixel_format = pixels_gray;
    gray.header.directory = uint32_t(layer_header_size + 8);
    gray.after_header.resize(8 + 5 * section_entry_size);
    // The mask's entry begins 24 bytes into the directory. Its second byte is the pixel format,
    // its eighth the low byte of the offset of the rows, which is enough only while that offset is
    // below 256.
    gray.after_header[8 + 24 + 1] = pixels_plane;
    gray.after_header[8 + 24 + 7] = uint8_t(layer_header_size + 4);
    const Owned<Picture> document = opened(file_of({gray}));
    ASSERT_TRUE(document);
    ASSERT_EQ(document->masks.planes.size(), 1u);
    Bytes rows(4);
    read_plane_row(document->masks.planes.front().plane, 0, 0, std::span(rows).first(2));
    read_plane_row(document->masks.planes.front().plane, 1, 0, std::span(rows).last(2));
    EXPECT_EQ(rows, (Bytes{0, 1, 254, 255}));
}

// A tree that is only a leaf, as every row is a run, a wet layer that has no rows, and a mask
// whose rows take more bytes than they have.
TEST_F(ForeignDocument, OpensBlankPictures)
{
    // Four bytes of tree come first: -1 for a leaf, and its byte 0. Each row then takes eight:
    // method 2 for runs, the first byte 0, the length 8, a run of 6 + 1 zeros, and a pad byte. One
    // byte and seven make the eight of two pixels.
    Layer blank = canvas({0xFF, 0xFF, 0, 0, 2, 0, 0, 8, 1, 6, 0, 0, 2, 0, 0, 8, 1, 6, 0, 0});
    blank.header.flags = layer_no_level_table | layer_has_wet_paint;
    blank.header.tree_nodes = 1;
    blank.header.sections[section_image] = uint32_t(layer_header_size + 4);
    // Each mask row is a stored block of 12 bytes for two pixels. The first holds 7 and 2, the
    // second zeros, yet the second reads 7, 9: the bytes are differences, from the left neighbor
    // in the first row and from the row above in the second.
    blank.after_header.insert(blank.after_header.end(),
                              {1, 7, 0, 12, 2, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 12, 0, 0, 0, 0, 0, 0, 0, 0});
    blank.after_header.resize(44 + 5 * section_entry_size);
    blank.after_header[44 + 24 + 1] = pixels_plane;
    blank.after_header[44 + 24 + 7] = uint8_t(layer_header_size + 20);
    blank.header.directory = uint32_t(layer_header_size + 44);
    // The wet section begins where the directory does, so no rows lie there. The document still
    // gets a wet plane, without paint.
    blank.header.sections[section_wet] = blank.header.directory;
    const Owned<Picture> document = opened(file_of({blank}));
    ASSERT_TRUE(document);
    EXPECT_EQ(pixels_of(*document), std::vector<uint32_t>(4, 0xFF000000));
    EXPECT_TRUE(document->wet.plane.table);
    EXPECT_FALSE(document->wet.holds_paint);
    ASSERT_EQ(document->masks.planes.size(), 1u);
    Bytes row(2);
    read_plane_row(document->masks.planes.front().plane, 1, 0, row);
    EXPECT_EQ(row, (Bytes{7, 9}));

    // The other way round is accepted too: a wet area is given, but no section for it.
    blank.header.sections[section_wet] = 0;
    blank.header.wet = {0, 0, 2, 2};
    EXPECT_TRUE(opened(file_of({blank})));
    // This is the method of the first row, 2 until now. Method 0 needs codes, which a tree of one
    // leaf doesn't have.
    blank.after_header[4] = 0;                      // rows that do use the tree
    EXPECT_FALSE(opened(file_of({blank})));
}

TEST_F(ForeignDocument, TellsSelectionsFromTopBytes)
{
    const auto with_top_bytes = [](uint8_t a, uint8_t b, uint8_t c, uint8_t d) {
        return Bytes{a, 0, 0, 1, b, 0, 0, 2, c, 0, 0, 3, d, 0, 0, 4};
    };
    // A top byte of 0 means selected and 255 not selected. If all of them agree and there is no
    // outline, they say nothing: the picture opens opaque and without a selection. An outline
    // chunk is what makes all zeros mean that everything is selected.
    const struct { const char* what; Bytes pixels; bool outlines, selected; uint32_t first, last; } cases[] = {
        {"no selection", with_top_bytes(0, 0, 0, 0), false, false, 0xFF000001, 0xFF000004},
        {"nothing selected", with_top_bytes(255, 255, 255, 255), false, false, 0xFF000001, 0xFF000004},
        {"all but the last", with_top_bytes(0, 0, 0, 255), false, true, 0x00000001, 0xFF000004},
        {"all but the first", with_top_bytes(255, 0, 0, 0), false, true, 0xFF000001, 0x00000004},
        {"all inside an outline", with_top_bytes(0, 0, 0, 0), true, true, 0x00000001, 0x00000004},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Layer layer = canvas(c.pixels);
        if (c.outlines)
            layer.chunks.push_back({type_code("QVKT"), 0, {}, {'Q', 'V', 'K', 'T', 0, 0, 0, 0}});
        const Owned<Picture> document = opened(file_of({layer}));
        ASSERT_TRUE(document);
        EXPECT_EQ(document->selection.pixel_selection, c.selected);
        EXPECT_EQ(pixels_of(*document).front(), c.first);
        EXPECT_EQ(pixels_of(*document).back(), c.last);
        ASSERT_TRUE(save(*document));
        // The selection has to survive a save as well, also where all top bytes are zero and could
        // be taken for none.
        EXPECT_EQ(pixels_of(*open(path)), pixels_of(*document));
    }
}

TEST_F(ForeignDocument, PutsObjectsWhereTheirDepthSays)
{
    // Twenty groups, each inside the one before, and a floater in the last. Fourteen of them are
    // nested; the other six end up side by side in the fourteenth, and the floater goes into the
    // last of these.
    std::vector<Layer> deep = {canvas()};
    for (int depth = 1; depth <= 20; ++depth)
        deep.push_back(object(depth, "g", true));
    deep.push_back(object(21, "f", false));
    // A depth of 1 is the top, and each group around an object adds one. A depth that is too large
    // means the innermost group still open, or the top if there is none, as for a with 9. Depths
    // of 0 and -3 count as the top.
    const struct { std::vector<Layer> layers; std::string_view outline; } cases[] = {
        {{canvas(), object(1, "g", true), object(2, "a", false), object(1, "b", false)}, "g(a)b"},
        {{canvas(), object(1, "g", true), object(2, "h", true), object(3, "a", false), object(2, "b", false)}, "g(h(a)b)"},
        {{canvas(), object(9, "a", false), object(0, "b", false), object(-3, "g", true), object(5, "c", false)}, "abg(c)"},
        {deep, "g(g(g(g(g(g(g(g(g(g(g(g(g(g(g()g()g()g()g()g(f)))))))))))))))"},       // no deeper than walks go
    };
    for (const auto& c : cases) {
        const Owned<Picture> document = opened(file_of(c.layers));
        ASSERT_TRUE(document) << c.outline;
        EXPECT_EQ(outline(*document), c.outline);
    }
}

TEST_F(ForeignDocument, LeavesOutWhatItDoesNotKnow)
{
    // plugin_floater is copied before shape gets the header of a canvas, so it keeps the header of
    // an object.
    Layer shape = object(1, "s", true), plugin_floater = shape, transformed = object(1, "t", false, 25);
    shape.header = canvas().header;                 // its size and rows say nothing
    shape.header.flags = layer_is_shape;
    plugin_floater.header.flags |= layer_is_plugin_floater;
    transformed.chunks[0].data[10] = 1;
    // Both shapes and the plugin floater are left out. The transformed object stays, but the layer
    // behind it, source, goes. That leaves a, t and b, and three messages, as the second shape
    // adds none.
    const Owned<Picture> document =
        opened(file_of({canvas(), object(1, "a", false), shape, shape, plugin_floater, transformed, object(1, "source", false),
                        object(1, "b", false)}));
    ASSERT_TRUE(document);
    EXPECT_EQ(outline(*document), "atb");
    // The second object is t. Its method 25 is not taken over; it is composited normally.
    EXPECT_EQ(image_of(static_cast<Cruiser*>(document->objects.next->next))->look.method, composite_normal);
    EXPECT_TRUE(document->file.incomplete);
    EXPECT_EQ(texts.size(), 3u);            // each is told once
    OpenFile file;
    ASSERT_EQ(open_file(user_data_folder() + "Damaged.RIF", false, file.ref), file_good);
    // The check is stricter than opening: the same file has just given a document.
    EXPECT_FALSE(check_native_document(file)) << "the shapes are damaged";
}

TEST_F(ForeignDocument, TakesChunksThatAreWholeOnly)
{
    Layer layer = canvas();
    // PCOL and the first RULR are too short and change nothing. The second RULR is long enough, so
    // its first byte counts, but the unit 99 is unknown and the default stays. The 85 bytes of
    // ANNO make two annotations and a rest that is dropped. The note promises nine characters and
    // has two, so it stays empty.
    layer.chunks = {
        {type_code("PCOL"), 0, {}, {0, 1}},
        {type_code("RULR"), 0, {}, Bytes(13, 1)},
        {type_code("RULR"), 0, {}, {1, 0, 0, 99, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0}},
        {type_code("ANNO"), 0, {}, Bytes(85, 'x')},
        {type_code("NOTE"), 0, {}, {9, 'a', 'b'}},
        {type_code("MASK"), 1, {}, Bytes(50, 1)},
        {type_code("GUID"), 0, {}, {0, 0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 6, 0, 0, 0, 0, 1}},
    };
    const Owned<Picture> document = opened(file_of({layer}));
    ASSERT_TRUE(document);
    EXPECT_EQ(document->paper_color, -1);
    EXPECT_TRUE(document->rulers.shown);
    EXPECT_EQ(document->rulers.units, RulerRecord{}.units);
    ASSERT_EQ(document->annotations.size(), 2u);
    EXPECT_EQ(document->annotations[0].label, std::string(31, 'x'));
    EXPECT_EQ(document->note, "");
    ASSERT_EQ(document->guides.horizontal_guides.size(), 2u);
    // The later guide of the chunk comes first in the list.
    EXPECT_EQ(document->guides.horizontal_guides[0].position, 6);
    EXPECT_FALSE(document->file.incomplete);
}

// What is wrong, and what the user reads; 0: it opens, but never to be saved over its file.
TEST_F(ForeignDocument, RefusesDamage)
{
    constexpr int rows = 17, format = 210;
    // The damage is done before file_of, which sets only chunks and next_layer, so changes to the
    // other fields reach the file. The second layer is there for the cases that concern an object.
    const struct { const char* what; int message; std::function<void(std::vector<Layer>&)> damage; } cases[] = {
        {"no pixels", rows, [](auto& layers) { layers[0].header.height = layers[0].header.width = 0; }},
        {"negative height", rows, [](auto& layers) { layers[0].header.height = -2; }},
        {"one level", rows, [](auto& layers) { layers[0].header.levels = 1; }},
        {"too many levels", rows, [](auto& layers) { layers[0].header.levels = 257; }},
        {"unknown pixels", format, [](auto& layers) { layers[0].header.pixel_format = 5; }},
        {"higher than the file", rows, [](auto& layers) { layers[0].header.height = 32767; }},
        {"rows outside the file", rows, [](auto& layers) { layers[0].header.sections[0] = 0xFFFFFFF0; }},
        {"coded without a tree", rows, [](auto& layers) { layers[0].header.flags = layer_no_level_table; }},
        {"too large a tree", rows,
         [](auto& layers) {
             layers[0].header.flags = layer_no_level_table;
             // A tree for 256 byte values has at most 256 leaves and 255 inner nodes, 511 in all,
             // so 512 is one too many.
             layers[0].header.tree_nodes = 512;
         }},
        {"wet paint outside", rows,
         [](auto& layers) {
             layers[0].header.flags |= layer_has_wet_paint;
             layers[0].header.sections[section_wet] = layer_header_size;
             // The right edge is 3, one beyond the width of 2.
             layers[0].header.wet = {0, 0, 2, 3};
         }},
        {"pixels as a mask", rows,
         [](auto& layers) {
             layers[0].header.directory = uint32_t(layer_header_size + 16);
             layers[0].after_header.resize(64);
             layers[0].after_header[16 + 24 + 1] = 7;
             layers[0].after_header[16 + 24 + 7] = 64;
         }},
        {"an object without rows", rows, [](auto& layers) { layers[1].header.sections[0] = 0; }},
        {"an object of mask bytes", rows, [](auto& layers) { layers[1].header.pixel_format = pixels_plane; }},
        {"endless chunks", 0, [](auto& layers) { layers[0].after_header.insert(layers[0].after_header.end(), {0, 0, 0, 1}); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        std::vector<Layer> layers = {canvas(), object(1, "a", false)};
        c.damage(layers);
        Bytes bytes = file_of(layers);
        // file_of computes this offset itself, so it can only be changed afterwards. It now points
        // to the four inserted bytes, which are not all zero, and the header that ends the list
        // lies four bytes further on.
        if (c.message == 0)
            bytes[55] = uint8_t(layer_header_size + 16);        // the list begins at the wrong length
        texts.clear();
        const Owned<Picture> document = opened(bytes);
        if (c.message == 0) {
            ASSERT_TRUE(document);
            EXPECT_TRUE(document->file.incomplete);
            continue;
        }
        EXPECT_FALSE(document);
        EXPECT_EQ(texts, std::vector{mtb_get_indexed_string(1, int16_t(c.message))});
    }

    // Layers only follow each other.
    Bytes loop = file_of({canvas(), object(1, "a", false)});
    // Bytes 56 to 59 are the offset of the next layer. 0x20 leads back into the first layer's own
    // header, and a reader that followed it might never reach an end.
    std::copy_n(Bytes{0, 0, 0, 0x20}.begin(), 4, loop.begin() + 56);
    EXPECT_FALSE(opened(loop));
}

}  // namespace
