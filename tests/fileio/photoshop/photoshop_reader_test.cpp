#include "fileio/documents/file_scripts.h"
#include "fileio/formats/imported_files.h"
#include "fileio/photoshop/image_resources.h"
#include "palettes/rulers/grid.h"
#include "picture/document/object_list.h"
#include "selection/outlines/frisket_geometry.h"
#include "shell/documents/new_picture_dialog.h"
#include "support/whole_program.h"

using namespace canvora;

// Gray files of 2 rows and 4 columns, without compression.
struct Photoshop : ImportedFiles {
    struct Layer {
        Rect area;
        std::vector<std::pair<int, Bytes>> channels;
        const char* key = "norm";
        uint8_t opacity = 255, flags = 0;
        Bytes mask = {}, blocks = {};
    };
    static Bytes sized(const Bytes& bytes) { return big(4, {std::ssize(bytes)}) + bytes; }
    static Bytes rect(const Rect& r) { return big(4, {r.top, r.left, r.bottom, r.right}); }
    static Bytes resource(int id, const Bytes& data)
    {
        return text("8BIM") + big(2, {id}) + text("\1P") + sized(data) + Bytes(data.size() % 2);
    }
    static Bytes file(const Bytes& resources, const std::vector<Layer>& layers, int sign = 1, const Bytes& extra_channels = {})
    {
        Bytes records = big(2, {sign * std::ssize(layers)}), data;
        for (const Layer& layer : layers) {
            records = records + rect(layer.area) + big(2, {std::ssize(layer.channels)});
            for (const auto& [id, bytes] : layer.channels) {
                records = records + big(2, {id}) + big(4, {2 + std::ssize(bytes)});
                data = data + Bytes(2) + bytes;
            }
            records = records + text("8BIM") + text(layer.key) + Bytes{layer.opacity, 0, layer.flags, 0}
                    + sized(sized(layer.mask) + sized(Bytes(8)) + text("\3Sky") + text("8BIMlyid") + sized(Bytes(4))
                            + layer.blocks);
        }
        return text("8BPS") + big(2, {1, 0, 0, 0, 1 + std::ssize(extra_channels) / 8}) + big(4, {2, 4})
             + big(2, {8, 1}) + sized({})
             + sized(resources) + sized(layers.empty() ? Bytes() : sized(records + data))
             + Bytes(2) + Bytes(8, 77) + extra_channels;
    }
    // A closed path; the sides are eighths of the picture.
    static Bytes square(int low, int high)
    {
        Bytes bytes = big(2, {0, 4}) + Bytes(22);
        for (const auto& [x, y] : {std::pair(low, low), {high, low}, {high, high}, {low, high}})
            bytes = bytes + big(2, {2}) + big(4, {y << 21, x << 21, y << 21, x << 21, y << 21, x << 21});
        return bytes;
    }
    static std::vector<Picture*> floaters_of(Picture& document)
    {
        std::vector<Picture*> floaters;
        for (Cruiser& object : list_items<Cruiser>(document.objects))
            floaters.push_back(image_of(&object));
        return floaters;
    }
    static Bytes block(const char* key, const Bytes& data) { return text("8BIM") + text(key) + sized(data); }
    static Layer mark(uint8_t section, uint8_t opacity = 255, uint8_t flags = 0)
    {
        return {{}, {}, "pass", opacity, flags, {}, block("lsct", {0, 0, 0, section})};
    }
    const Layer folder = {{}, {{-1, {}}, {0, {}}}};
};

TEST_F(Photoshop, LayersBecomeFloatersOverAClippedBackground)
{
    new_picture_choice.document.paper_color = 0x555555;
    const Rect row = {1, 0, 2, 4};
    const Owned<Picture> document = import("psd", file({}, {
        {{-1, -1, 1, 2}, {{0, {9, 9, 9, 9, 1, 2}}}},
        folder,
        {row, {{-2, {9, 9, 9, 9, 255, 128}}, {-1, Bytes(4, 255)}, {0, Bytes(4, 3)}}, "diff", 128, 2,
         rect({0, -1, 2, 2}) + Bytes{0, 0, 0, 0}},
        {row, {{0, Bytes(4, 3)}, {-2, {0}}}, "what", 255, 0, rect({1, 3, 2, 4}) + Bytes{255, 0, 0, 0}},
        {row, {{0, Bytes(4, 3)}, {-1, Bytes(4, 255)}, {-2, {0}}}, "norm", 255, 0, rect({1, 3, 2, 4}) + Bytes{0, 2, 0, 0}},
    }));
    ASSERT_TRUE(document);
    EXPECT_EQ(row_of(*document, 0), grays({1, 2, 0x55, 0x55}));
    EXPECT_EQ(row_of(*document, 1), grays({0x55, 0x55, 0x55, 0x55}));
    const std::vector<Picture*> floaters = floaters_of(*document);
    ASSERT_EQ(floaters.size(), 3u);
    const Picture& first = *floaters[0];
    EXPECT_EQ(first.name, "Sky");
    EXPECT_EQ(first.bounds, row);
    EXPECT_TRUE(first.flags & object_hidden && first.look.floater_mask_on);
    EXPECT_EQ(first.look.method, composite_difference);
    EXPECT_EQ(first.look.opacity, 128 * 257);
    EXPECT_EQ(row_of(first, 0), (Pixels{0x00030303, 0x7F030303, 0xFF030303, 0xFF030303}));
    EXPECT_EQ(floaters[1]->look.method, composite_normal);
    EXPECT_EQ(row_of(*floaters[1], 0), (Pixels{0x030303, 0x030303, 0x030303, 0xFF030303}));
    EXPECT_EQ(row_of(*floaters[2], 0), grays({3, 3, 3, 3}, 0)) << "its mask is switched off";
}

TEST_F(Photoshop, AFolderHidesAndFadesWhatIsInIt)
{
    constexpr uint8_t start = 3, open = 1, closed = 2, hidden = 2;
    const auto layer = [](uint8_t opacity, char16_t name) {
        const Bytes long_block = block("PlLd", Bytes(5000));        // comes before the name
        return Layer{{0, 0, 2, 4}, {{-1, Bytes(8, 255)}, {0, Bytes(8, 3)}}, "norm", opacity, 0, {},
                     long_block + block("luni", big(4, {3}) + big(2, {name, 0xD83C, 0xDFA8}))};
    };
    const Owned<Picture> document = import("psd", file({}, {
        mark(start), layer(255, u'ä'), mark(start), layer(102, u'é'), mark(open, 128), mark(closed, 51), layer(255, u'я'),
        mark(start), layer(255, u'λ'), mark(open, 255, hidden),
    }));
    ASSERT_TRUE(document && texts.empty());
    const struct { const char* name; int opacity; bool hidden; } expected[] = {
        {"ä🎨", 0x3333, false}, {"é🎨", 2632, false}, {"я🎨", 0xFFFF, false}, {"λ🎨", 0xFFFF, true}};
    const std::vector<Picture*> floaters = floaters_of(*document);
    ASSERT_EQ(floaters.size(), std::size(expected));
    for (size_t i = 0; i < floaters.size(); ++i) {
        EXPECT_EQ(floaters[i]->name, expected[i].name);
        EXPECT_NEAR(floaters[i]->look.opacity, expected[i].opacity, 1);
        EXPECT_EQ(bool(floaters[i]->flags & object_hidden), expected[i].hidden);
    }
}

TEST_F(Photoshop, OnlyAVisibleOpaqueLayerIsTheCanvas)
{
    new_picture_choice.document.paper_color = 0x555555;
    const Rect all = {0, 0, 2, 4};
    const Layer cases[] = {
        {all, {{0, Bytes(8, 3)}}, "norm", 255, 2},
        {all, {{0, Bytes(8, 3)}}, "norm", 128},
        {all, {{0, Bytes(8, 3)}, {-2, Bytes(8, 255)}}, "norm", 255, 0, rect(all) + Bytes{0, 0, 0, 0}},
    };
    for (const Layer& layer : cases) {
        const Owned<Picture> document = import("psd", file({}, {layer}));
        EXPECT_EQ(row_of(*document, 0), grays({0x55, 0x55, 0x55, 0x55}));
        ASSERT_EQ(floaters_of(*document).size(), 1u);
        EXPECT_EQ(row_of(*floaters_of(*document)[0], 0), grays({3, 3, 3, 3}, 0));
    }
}

TEST_F(Photoshop, WithoutLayersOfPixelsTheCompositeIsRead)
{
    const Owned<Picture> document = import("psd", file({}, {folder}));
    EXPECT_EQ(row_of(*document, 1), grays({77, 77, 77, 77}));
    EXPECT_TRUE(floaters_of(*document).empty());
}

TEST_F(Photoshop, TakesMasksGuidesAndResolution)
{
    const Bytes resources = resource(1005, big(2, {254, 0, 2, 0, 254, 0, 2, 0})) + resource(1006, text("\5Clear\3Sea\4Land"))
                          + resource(1007, Bytes(14) + big(2, {0, 0, 0xFFFF, 0, 0, 25, 0x100}) + big(2, {0, 0, 0, 0, 0, 100, 0}))
                          + resource(1032, big(4, {1, 64, 64, 3, 32}) + Bytes{0} + big(4, {100})
                                           + Bytes{0} + big(4, {64}) + Bytes{1});
    const Owned<Picture> document =
        import("psd", file(resources, {{{0, 0, 1, 1}, {{-1, {5}}}}}, -1, Bytes(8) + Bytes(8, 5) + Bytes(8, 6)));
    ASSERT_TRUE(document);
    EXPECT_EQ(floaters_of(*document).size(), 1u);
    EXPECT_EQ(std::pair(document->resolution, int(document->resolution_unit)), std::pair(254.f, 2));
    ASSERT_EQ(document->masks.planes.size(), 2u);
    const MaskPlane &sea = document->masks.planes.front(), &land = document->masks.planes.back();
    EXPECT_EQ(std::tuple(sea.name, sea.color, int(sea.opacity)), std::tuple("Sea", 0xFF00FF00, 0x4000));
    EXPECT_EQ(std::tuple(land.name, int(land.opacity)), std::tuple("Land", 0xFFFF));
    EXPECT_EQ(mask_row_of(*document, sea, 1), Bytes(4, 250));
    EXPECT_EQ(mask_row_of(*document, land, 1), Bytes(4, 6));
    EXPECT_TRUE(document->guides.shown);
    EXPECT_EQ(document->guides.vertical_guides.at(0).position, 3 * fixed_one);
    EXPECT_EQ(document->guides.horizontal_guides.at(0).position, 2 * fixed_one);
}

TEST_F(Photoshop, ASubpathInsideAnotherIsItsHole)
{
    ImageResources found;
    ASSERT_TRUE(read_image_resources(resource(2000, big(2, {6}) + Bytes(24) + square(1, 4) + square(2, 3) + square(5, 6)),
                                     80, 160, found));
    ASSERT_EQ(found.paths.size(), 2u);
    const Frisket& outer = found.paths.front();
    EXPECT_EQ(outer.name, "P");
    EXPECT_EQ(outer.path.at(1).anchor, (FixedPoint{80 * fixed_one, 10 * fixed_one}));
    EXPECT_EQ(outer.path.at(0).control2, outer.path.at(1).anchor);
    ASSERT_EQ(outer.children.size(), 1u);
    EXPECT_NE(frisket_orientation(outer), frisket_orientation(outer.children.front()));
}

struct OpenedPhotoshop : WholeProgram {
    // With a path, and a grid of 2 x 3 pixels.
    const FileSpec file = Photoshop::file_of("psd", Photoshop::file(Photoshop::resource(2000, Photoshop::square(1, 7))
                                                        + Photoshop::resource(1032, Photoshop::big(4, {1, 64, 96, 0})), {}));
    static size_t shape_count() { return size_t(std::ranges::distance(list_items<Cruiser>(current_picture->objects))); }
};

TEST_F(OpenedPhotoshop, AsksAboutItsPathsAndRecordsTheAnswer)
{
    answer_dialog(1);                   // shapes
    ASSERT_EQ(open_document_file(file), Opening::opened);
    record_opened_document();
    ASSERT_EQ(shape_count(), 1u);
    EXPECT_EQ(layout_grid.spacing_y, 3);
    click({1, 1});
    ASSERT_TRUE(current_picture->changed);
    answer_alert(1);
    answer_dialog(1);
    run("Revert");
    EXPECT_EQ(take_messages().size(), 1u);
    EXPECT_TRUE(shape_count() == 1 && !current_picture->changed);
    const std::string recorded = take_recorded();
    run("Close");
    ASSERT_TRUE(play(recorded));
    EXPECT_TRUE(shape_count() == 1 && !current_picture->changed);
}

TEST_F(OpenedPhotoshop, ChangesNothingElseWhenOnlyItsPixelsAreWanted)
{
    EXPECT_TRUE(open_document_by_type(file));
    EXPECT_EQ(layout_grid.spacing_y, 12);
}

TEST_F(Photoshop, RefusesWhatItCannotRead)
{
    const Bytes plain = file({}, {});
    const struct { const char* what; Bytes bytes; int message; } cases[] = {
        {"version 2", changed(plain, 5, {2}), 31},
        {"CMYK", changed(plain, 25, {4}), 33},
        {"16 bits", changed(plain, 23, {16}), 33},
        {"compression 2", changed(plain, 39, {2}), 209},
        {"too wide", changed(plain, 20, {0x80}), 20},
        {"more rows than bytes", changed(plain, 16, {0x7F}), 31},
        {"more guides than bytes", file(resource(1032, big(4, {1, 0, 0, 1 << 30})), {}), 31},
        {"a knot without a subpath", file(resource(2000, big(2, {1}) + Bytes(24)), {}), 31},
        {"a layer larger than its data", file({}, {{{0, 0, 30000, 30000}, {{-1, {0}}}}}), 31},
    };
    for (const auto& c : cases) {
        EXPECT_FALSE(import("psd", c.bytes)) << c.what;
        EXPECT_TRUE(told(c.message)) << c.what;
    }
}
