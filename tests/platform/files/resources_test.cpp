/*
 * Takes small resource files through creating, updating, closing and reopening, and checks what
 * memory and disk hold afterwards. make_library writes the same three resources at the start of
 * every test, and file_bytes reads a file back past the library, so that raw bytes can be
 * compared. The calls work on shared state: the open files, the current one among them, the load
 * switch and the byte order hook. A test therefore closes the files it opened and puts back what
 * it switched.
 */
#include "platform/files/resources.h"

#include "platform/base/bytes.h"
#include "platform/base/does_nothing.h"
#include "platform/files/files.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace canvora;

namespace {

constexpr uint32_t note = type_code("NOTE"), path_type = type_code("QVKT");

std::string test_file(const std::string& name) { return user_data_folder() + name; }

std::vector<uint8_t> file_bytes(const std::string& path)
{
    std::ifstream in(path, std::ios::binary);
    // The empty braces become the end-of-stream iterator, so the vector takes everything up to the
    // end. A file that can't be opened gives an empty vector.
    return {std::istreambuf_iterator<char>(in), {}};
}

// A new, open file with two notes and a path.
ResFile make_library(const std::string& path)
{
    // A file left by an earlier run would otherwise bring its own resources along.
    std::filesystem::remove(path);
    EXPECT_TRUE(mtb_create_res_file(path));
    const ResFile file = mtb_open_res_file(path, true);
    EXPECT_NE(file, no_res_file);
    // Adding names no file: the resources go to the one just opened. Id 128 is used for both
    // types, since an id need only be unique within its type, and note 7 has neither bytes nor a
    // name, to cover the empty case.
    mtb_add_resource({1, 2, 3}, note, 128, "Möwe");
    mtb_add_resource({}, note, 7, "");
    mtb_add_resource({9, 8}, path_type, 128, "Line");
    return file;
}

}  // namespace

TEST(Resources, AreThereAgainAfterClosing)
{
    const std::string path = test_file("again.BRS");
    EXPECT_TRUE(mtb_close_res_file(make_library(path)));

    const ResFile file = mtb_open_res_file(path, true);
    EXPECT_EQ(mtb_count_resources(note), 2);
    // Indexes begin at 1 and follow the order of adding, so 128 comes before 7. One past the count
    // gives null.
    EXPECT_EQ(mtb_get_indexed_resource(note, 1)->name, "Möwe");
    EXPECT_EQ(mtb_get_indexed_resource(note, 2)->id, 7);
    EXPECT_EQ(mtb_get_indexed_resource(note, 3), nullptr);

    // One changes, one goes, one takes the place of another; the untouched one is copied.
    mtb_set_res_load(false);
    Resource* gull = mtb_get_resource(note, 128);
    // With loading switched off the bytes may be absent, but then the resource must not claim to
    // be loaded: it would pass for one of no bytes. Its size is known either way.
    EXPECT_FALSE(gull->data.empty() && gull->loaded);
    EXPECT_EQ(mtb_resource_size(*gull), 3u);
    mtb_set_res_load(true);
    mtb_remove_resource(mtb_get_resource(note, 7));
    mtb_add_resource({5, 5, 5, 5}, path_type, 128, "Curve");
    EXPECT_TRUE(mtb_update_res_file(file));
    // The pointer taken before the update must stay valid, and this lookup, with loading on again,
    // must leave the three bytes in it.
    EXPECT_EQ(mtb_get_resource(note, 128), gull);
    EXPECT_EQ(gull->data, (std::vector<uint8_t>{1, 2, 3}));
    gull->data[0] = 77;
    // After this call closing alone has to bring the 77 to the disk; there is no update in
    // between.
    mtb_changed_resource(*gull);
    EXPECT_TRUE(mtb_close_res_file(file));

    mtb_open_res_file(path, false);
    EXPECT_EQ(mtb_count_resources(note), 1);
    EXPECT_EQ(mtb_get_resource(note, 128)->data[0], 77);
    EXPECT_EQ(mtb_get_named_resource(path_type, "Curve")->data.size(), 4u);
    EXPECT_EQ(mtb_add_resource({1}, note, 9, ""), nullptr);     // opened for reading
    mtb_close_res_file(mtb_current_res_file());
}

TEST(Resources, AreLookedUpInTheRightFiles)
{
    const ResFile first = make_library(test_file("first.BRS"));
    const ResFile second = make_library(test_file("second.BRS"));
    mtb_add_resource({42}, note, 500, "Only here");

    mtb_use_res_file(first);
    // Lookups that begin at the first file don't see the second one, which was opened after it.
    // The "any" variant searches both, and for id 128, which both have, it gives the current
    // file's.
    EXPECT_EQ(mtb_get_resource(note, 500), nullptr);
    EXPECT_EQ(mtb_get_named_resource(note, "Only here"), nullptr);      // opened later
    EXPECT_EQ(mtb_get_resource_any(note, 500)->file, second);
    EXPECT_EQ(mtb_get_resource_any(note, 128)->file, first);
    // A new id has to be free in both open files, not only in the current one.
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(mtb_get_resource_any(note, mtb_unique_id(note)), nullptr);

    // One user closes the library, the other goes on.
    EXPECT_EQ(mtb_open_res_file(test_file("second.BRS"), true), second);
    // The file was opened twice under one reference, so it takes two closes. Opening it again also
    // made it current, which is why 500 is found without mtb_use_res_file. After the second close
    // the first file is current again.
    EXPECT_TRUE(mtb_close_res_file(second));
    EXPECT_EQ(mtb_get_resource(note, 500)->data[0], 42);
    EXPECT_TRUE(mtb_close_res_file(second));
    EXPECT_EQ(mtb_current_res_file(), first);
    EXPECT_TRUE(mtb_close_res_file(first));
    EXPECT_EQ(mtb_current_res_file(), no_res_file);
}

TEST(Resources, PassTheByteOrderOnlyOnTheirWayToAndFromTheDisk)
{
    // Swaps the first two bytes of a path whichever way it goes, so passing the hook twice
    // restores them. The paths here have two bytes, as the swap needs.
    resource_byte_order = [](uint32_t type, int16_t, std::vector<uint8_t>& data, bool) {
        if (type == path_type)
            std::swap(data[0], data[1]);
    };
    const std::string path = test_file("order.BRS");
    const ResFile file = make_library(path);
    Resource* line = mtb_get_resource(path_type, 128);
    EXPECT_TRUE(mtb_update_res_file(file));
    // The update writes 8, 9 to the disk, but the bytes in memory must keep their order.
    EXPECT_EQ(line->data, (std::vector<uint8_t>{9, 8}));
    // Once released, the path has to be fetched again, and the hook turns 8, 9 back into 9, 8.
    mtb_release_resource(*line);
    EXPECT_EQ(mtb_get_resource(path_type, 128)->data, (std::vector<uint8_t>{9, 8}));
    mtb_close_res_file(file);
    // Without the hook, the reopened file shows the bytes as they lie on the disk. The hook is
    // global, so later tests need it reset as well.
    resource_byte_order = does_nothing;

    mtb_open_res_file(path, false);
    EXPECT_EQ(mtb_get_resource(path_type, 128)->data, (std::vector<uint8_t>{8, 9}));
    mtb_close_res_file(mtb_current_res_file());
}

TEST(Resources, DamagedFilesAreRefusedAndStayAsTheyAre)
{
    const std::string path = test_file("damaged.BRS");
    mtb_close_res_file(make_library(path));
    const std::vector<uint8_t> good = file_bytes(path);

    // Puts the bytes in place of the file, opens it, fetches each resource it counts and closes
    // it. Whether the file was accepted or refused, its bytes must be the same afterwards. Returns
    // true if it was accepted.
    const auto try_file = [&](const std::vector<uint8_t>& bytes) {
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        const ResFile file = mtb_open_res_file(path, true);
        for (uint32_t type : {note, path_type})
            for (int i = 1; i <= mtb_count_resources(type); ++i)
                EXPECT_TRUE(mtb_get_indexed_resource(type, i));
        mtb_close_res_file(file);
        EXPECT_EQ(file_bytes(path), bytes);
        return file != no_res_file;
    };
    // A file cut off at any length, from nothing to one byte short, has to be refused.
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_FALSE(try_file({good.begin(), good.begin() + length})) << length;
    for (size_t place = 0; place < good.size(); ++place) {
        // Flips the lowest bit, the highest bit and then the whole byte.
        for (uint8_t bits : {0x01, 0x80, 0xFF}) {
            std::vector<uint8_t> bytes = good;
            bytes[place] ^= bits;
            // Of the header and the first entry, only type, id and name may be anything.
            const bool may_differ = place >= 12 && (place < 18 || place >= 27);
            // A change at place 12 to 17 or from 27 on may be accepted but needn't be; anywhere
            // else it must be refused. Place 17 may pass, place 18 may not.
            EXPECT_FALSE(try_file(bytes) && !may_differ) << place;
        }
    }
    // Shows that the refusals came from the damage and not from the way the file is rewritten
    // here.
    EXPECT_TRUE(try_file(good));

    std::ofstream(path) << "a letter to a friend";
    // Creating must not replace a file that holds something else: its 20 characters stay.
    EXPECT_FALSE(mtb_create_res_file(path));
    EXPECT_EQ(file_bytes(path).size(), 20u);
}

TEST(Resources, AFailedWriteKeepsTheOldFile)
{
    const std::string path = test_file("full.BRS");
    const ResFile file = make_library(path);
    // Brings the three resources to the disk first, so that there is a complete file to compare
    // with.
    EXPECT_TRUE(mtb_update_res_file(file));
    const std::vector<uint8_t> before = file_bytes(path);
    mtb_add_resource(std::vector<uint8_t>(100000), note, 1000, "Large");

    // Files may not grow beyond 50,000 bytes, as on a full disk.
    rlimit old_limit;
    getrlimit(RLIMIT_FSIZE, &old_limit);
    // By default this signal ends the process. Ignored, it lets the write fail with an error that
    // the library can report.
    const auto old_handler = signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. The hard one stays, since an ordinary process couldn't raise
    // it again.
    const rlimit small{50000, old_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(mtb_update_res_file(file));
    setrlimit(RLIMIT_FSIZE, &old_limit);
    signal(SIGXFSZ, old_handler);

    EXPECT_EQ(file_bytes(path), before);
    for (const auto& entry : std::filesystem::directory_iterator(user_data_folder()))
        EXPECT_FALSE(entry.path().filename().string().starts_with(".canvora")) << "left behind: " << entry.path();
    EXPECT_TRUE(mtb_close_res_file(file));      // with room again, nothing is lost
    EXPECT_GT(file_bytes(path).size(), 100000u);
}
