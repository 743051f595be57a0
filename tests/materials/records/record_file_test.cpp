/*
 * Checks the file of records down to its bytes: where records go in free space, what survives
 * copying, a full disk or a crash, and which damaged fields are refused. The fixture keeps one
 * open file and its place on disk; tests write through the open file and read either the raw bytes
 * or, after reopen, what a new opening makes of them. The crash test also needs the pwrite below,
 * which calls a shared hook before it writes.
 */
#include "brush/nozzles/nozzle.h"
#include "picture/compositing/sampling.h"

#include "materials/item_files.h"
#include "script/sessions.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>

using namespace canvora;

// Takes the place of the system's function, so that a test can see a file as a crash would leave it.
static std::function<void()> before_each_write;
extern "C" ssize_t pwrite(int descriptor, const void* bytes, size_t count, off_t offset)
{
    // The hook is taken out while it runs and put back afterwards, so setting or clearing it from
    // inside has no lasting effect.
    if (auto look = std::exchange(before_each_write, nullptr)) {        // not for its own writes
        look();
        before_each_write = std::move(look);
    }
    // The system call is made directly, since a call to pwrite would end up here again.
    return syscall(SYS_pwrite64, descriptor, bytes, count, offset);
}

namespace {

struct RecordFile : ItemFiles {
    const FileSpec spec = spec_of("Test.POR");
    // Members are initialized in the order they are declared, so spec has to stay above.
    std::shared_ptr<AttrFile> file = create_attr_file(spec, floater_file_type);

    AttrRef add(size_t size) { return add_attr_record(*file, std::vector<uint8_t>(size, 7), preview_tag); }
    std::vector<uint32_t> words_at(size_t offset, size_t count) const
    {
        const std::vector<uint8_t> bytes = bytes_of(spec);
        ByteReader in{std::span(bytes).subspan(offset)};
        std::vector<uint32_t> words(count);
        std::ranges::generate(words, [&] { return read_u32(in); });
        return words;
    }
    void reopen()
    {
        file = nullptr;
        file = open_item_file(spec, floater_file_type);
    }
};

constexpr uint32_t none = 0xFFFFFFFF;
// A record begins with 16 bytes of its own before the data: 100 bytes take 116 and so begin at
// 57856 - 116 = 57740.
size_t field_of(AttrRef record, size_t offset) { return size_t(record.block) * attr_block_size + record.offset + 16 + offset; }

}  // namespace

TEST_F(RecordFile, TakesRecordsFromTheEndOfFreeSpaceThatFits)
{
    EXPECT_EQ(bytes_of(spec).size(), 57856u);
    EXPECT_EQ(words_at(0, 9), (std::vector<uint32_t>{type_code("PICD"), none, 0, none, 0, 164, 1, 0, 1}));
    EXPECT_EQ(words_at(164, 6), (std::vector<uint32_t>{57692, type_code("FREE"), 0, 0, none, 0}));
    const AttrRef first = add(100);
    EXPECT_EQ(first, (AttrRef{0, 57740}));
    EXPECT_EQ(words_at(164, 1)[0], 57576u);

    ASSERT_TRUE(free_attr_record(*file, first));
    // The freed piece has 116 bytes. It is used if nothing is left over or more than 24 bytes are:
    // 99 + 16 leaves 1 and goes elsewhere, 75 + 16 leaves 25 and begins at 57740 + 25 = 57765.
    EXPECT_LT(add(99), first);
    EXPECT_LT(add(76), first) << "would leave 24 bytes";
    EXPECT_EQ(add(100), first);
    ASSERT_TRUE(free_attr_record(*file, first));
    EXPECT_EQ(add(75), (AttrRef{0, 57765}));

    // A new block has 57856 - 24 = 57832 bytes to give. With the 16 added, 57792 would leave 24
    // and 57815 would leave 1, so both are refused; 57816 fits exactly and 57791 leaves 25.
    EXPECT_FALSE(add(57792));
    EXPECT_FALSE(add(57815));
    EXPECT_EQ(bytes_of(spec).size(), 57856u);
    EXPECT_EQ(add(57816), (AttrRef{1, 24}));
    EXPECT_EQ(add(57791), (AttrRef{2, 49}));
    reopen();
    EXPECT_EQ(find_attr_records(*file, preview_tag).size(), 5u);
}

TEST_F(RecordFile, KeepsPixelsSettingsAndUnpaintedTilesAlsoInACopy)
{
    const Owned<Picture> image = new_picture(1, 300);
    const uint32_t last_pixel[] = {0x80123456};
    ASSERT_TRUE(write_tiled_row(image->image, 0, 299, last_pixel));
    image->look = {3, 0x8000, true, true};
    image->selection.feather = 5 * fixed_one;
    ASSERT_TRUE(write_floater_record(*file, *image, "Thin"));
    // Tiles are 120 pixels wide, so pixel 299 is number 59 of the third, 299 - 240. The two
    // unpainted tiles before it are stored as -1 and take no block.
    EXPECT_EQ(words_at(attr_block_size + 59 * 4, 1)[0], last_pixel[0]);
    ASSERT_TRUE(write_floater_record(*file, *two_squares(), "Group"));
    reopen();

    const std::shared_ptr<AttrFile> other = create_attr_file(spec_of("Other.POR"), floater_file_type);
    ASSERT_TRUE(copy_attr_item(*file, *other, "Thin") && copy_attr_item(*file, *other, "Group"));
    EXPECT_EQ(other->header.items, 2u);
    EXPECT_EQ(find_item_record(*other, "Thin")->tiles, (std::vector<int32_t>{-1, -1, 1}));
    EXPECT_TRUE(read_item_preview(*other, *find_item_ref(*other, "Thin")));
    const Owned<Picture> read = read_item_image(*other, "Thin");
    EXPECT_EQ(get_picture_pixel(*read, 299, 0), last_pixel[0]);
    EXPECT_EQ(std::tie(read->look.method, read->look.opacity, read->look.floater_mask_inverted, read->selection.feather),
              std::tuple(3, 0x8000, true, 5 * fixed_one));
    EXPECT_EQ(read_floater_record(*other, "Group")->bounds, make_rect(0, 0, 30, 40));

    ASSERT_TRUE(delete_named_item(*other, "Group") && delete_named_item(*other, "Thin"));
    EXPECT_EQ(other->header.free_blocks, 3u);
    EXPECT_TRUE(find_attr_records(*other, floater_tag).empty() && find_attr_records(*other, preview_tag).empty());
}

TEST_F(RecordFile, KeepsTheOldItemWhenTheDiskIsFull)
{
    ASSERT_TRUE(write_floater_record(*file, *numbered_picture(20, 20, 1), "Leaf"));
    const Owned<Picture> larger = numbered_picture(200, 200, 2);
    {
        // A block has room for 120 rows of 120 pixels, so a picture of 200 by 200 needs four
        // blocks, one more than there are.
        const FullDisk full(3 * attr_block_size);
        EXPECT_FALSE(write_floater_record(*file, *larger, "Leaf"));
    }
    EXPECT_EQ(take_messages().size(), 1u);
    reopen();
    EXPECT_EQ(read_item_image(*file, "Leaf")->width, 20);

    ASSERT_TRUE(write_floater_record(*file, *larger, "Leaf"));
    reopen();
    EXPECT_EQ(file->header.items, 1u);
    EXPECT_EQ(get_picture_pixel(*read_item_image(*file, "Leaf"), 150, 130), color_at(150, 130, 2));
}

TEST_F(RecordFile, LosesNoItemByACrashBetweenAnyTwoWrites)
{
    ASSERT_TRUE(write_floater_record(*file, *numbered_picture(20, 130, 1), "Leaf"));
    const Owned<Picture> larger = numbered_picture(130, 130, 2);
    const FileSpec copy = spec_of("Crashed.POR");
    int crashes = 0;
    // Each round looks at the file as it would be if the program ended just before this write.
    // Writing "Later" into the copy tests its free space too: a block counted as free while "Leaf"
    // still used it would be overwritten.
    before_each_write = [&] {
        SCOPED_TRACE(++crashes);
        std::filesystem::copy(file_path(spec), new_file_path(copy), std::filesystem::copy_options::overwrite_existing);
        const std::shared_ptr<AttrFile> crashed = open_item_file(copy, floater_file_type);
        ASSERT_TRUE(crashed && write_floater_record(*crashed, *two_squares(), "Later"));
        for (const AttrItem& item : crashed->items)
            EXPECT_TRUE(read_floater_record(*crashed, item.name)) << item.name;
        const Owned<Picture> leaf = read_item_image(*crashed, "Leaf");
        ASSERT_TRUE(leaf);
        // Pixel 125 is in the second tile in both versions, and the height tells which version it
        // must match, so a mix of old and new fails.
        EXPECT_EQ(get_picture_pixel(*leaf, 125, 10), color_at(125, 10, leaf->height == 20 ? 1 : 2));
    };
    EXPECT_TRUE(write_floater_record(*file, *larger, "Leaf") && write_floater_record(*file, *two_squares(), "Group") &&
                delete_named_item(*file, "Group"));
    // The hook refers to variables of this test and must be gone before they are.
    before_each_write = nullptr;
    // Without this, the test would pass even if the hook were never called.
    EXPECT_GT(crashes, 20);
}

TEST_F(RecordFile, RefusesWhatCannotBeRight)
{
    ASSERT_TRUE(write_floater_record(*file, *numbered_picture(20, 130), "Image"));
    ASSERT_TRUE(write_floater_record(*file, *two_squares(), "Group"));
    const uint32_t chain = uint32_t(add(57816).block);
    const AttrRef image = find_item_ref(*file, "Image")->place, group = find_item_ref(*file, "Group")->place;
    // Without an item the file must fail to open; with one, it opens and only that item can't be
    // read.
    const struct { const char *what, *item; size_t at; uint32_t word; } cases[] = {
        {"another type", nullptr, 0, type_code("NOZL")},
        {"more blocks than the file has", nullptr, 32, 99},
        {"chain beyond the file", nullptr, 12, 99},
        {"chain that loops", nullptr, chain * attr_block_size, chain},
        {"tile beyond the file", "Image", field_of(image, 248), 99},
        {"tile in a block of records", "Image", field_of(image, 248), chain},
        {"tiles that don't fit the size", "Image", field_of(image, 4), 200 << 16 | 130},
        {"no height", "Image", field_of(image, 4), 130},
        {"group in itself", "Group", field_of(group, 252), group.offset},
        {"members beyond the record", "Group", field_of(group, 8), 3 << 16},
    };
    const std::vector<uint8_t> good = bytes_of(spec);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        file = nullptr;
        std::vector<uint8_t> bytes = good;
        set_field<uint32_t>(bytes, c.at, __builtin_bswap32(c.word));
        ASSERT_TRUE(replace_file(file_path(spec), bytes));
        reopen();
        ASSERT_EQ(file != nullptr, c.item != nullptr);
        if (!c.item)
            continue;
        EXPECT_FALSE(read_floater_record(*file, c.item));
        EXPECT_EQ(take_messages().size(), 1u);
        EXPECT_TRUE(delete_named_item(*file, c.item));
        EXPECT_TRUE(read_floater_record(*file, file->items.at(0).name));
    }
}
