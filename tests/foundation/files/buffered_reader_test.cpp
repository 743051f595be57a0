#include "foundation/files/buffered_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

using namespace canvora;

namespace {

// An open file with the given content.
struct TestFile {
    FileSpec spec = path_to_spec(user_data_folder() + "reader test");
    FileRef ref = 0;

    explicit TestFile(std::span<const uint8_t> bytes)
    {
        EXPECT_TRUE(replace_file(new_file_path(spec), bytes));
        EXPECT_EQ(mtb_pb_open(spec, true, ref), file_good);
    }
    explicit TestFile(std::string_view text) : TestFile({reinterpret_cast<const uint8_t*>(text.data()), text.size()}) {}
    ~TestFile()
    {
        mtb_pb_close(ref);
        mtb_pb_delete(spec);
    }
};

}  // namespace

TEST(BufferedReader, GivesWhatPlainReadingGives)
{
    std::mt19937 random(4);
    std::vector<uint8_t> bytes(300001);
    for (uint8_t& byte : bytes)
        byte = uint8_t(random());
    TestFile file(bytes);
    BufferedReader reader;
    ASSERT_EQ(begin_buffered_read(reader, file.ref, 100), 300001);
    int64_t position = 100;
    for (int i = 0; i < 20000; ++i) {
        switch (random() % 8) {
        case 0: position = int64_t(random() % 310000); seek_buffered(reader, position); break;
        case 1: position = std::max<int64_t>(0, position - int64_t(random() % 3000)); seek_buffered(reader, position); break;
        case 2: {
            const int64_t count = int64_t(random() % 70000);
            position += count;
            ASSERT_EQ(skip_buffered(reader, count), position < int64_t(bytes.size()));
            break;
        }
        default: {
            std::vector<uint8_t> out(random() % 20 == 0 ? random() % 140000 : random() % 9 + 1);
            const size_t left = size_t(std::max<int64_t>(0, int64_t(bytes.size()) - position));
            const size_t expected = std::min(out.size(), left);
            const ReadResult result = read_buffered(reader, out);
            ASSERT_EQ(result, expected == out.size() ? ReadResult::good
                              : expected > 0 ? ReadResult::cut_off : ReadResult::nothing);
            ASSERT_TRUE(std::equal(out.begin(), out.begin() + long(expected),
                                   bytes.begin() + long(std::min<int64_t>(position, 300001))));
            position += int64_t(expected);
        }
        }
        ASSERT_EQ(buffered_position(reader), position);
    }
    EXPECT_EQ(reader.error, file_good);
}

TEST(BufferedReader, DamagedFilesCannotLeadItAstray)
{
    TestFile file("0123456789");
    uint8_t byte;
    for (int64_t bad : {int64_t(-1), INT64_MIN, INT64_MAX}) {
        BufferedReader reader;
        begin_buffered_read(reader, file.ref);
        EXPECT_EQ(read_buffered(reader, {&byte, 1}), ReadResult::good);
        EXPECT_FALSE(skip_buffered(reader, bad));
        EXPECT_EQ(reader.error, file_refused);
        seek_buffered(reader, 3);
        EXPECT_EQ(read_buffered(reader, {&byte, 1}), ReadResult::nothing);
    }
    // Another program cuts the file while it is read.
    BufferedReader reader;
    begin_buffered_read(reader, file.ref, 5);
    mtb_pb_set_eof(file.ref, 5);
    EXPECT_EQ(read_buffered(reader, {&byte, 1}), ReadResult::nothing);
    EXPECT_EQ(reader.error, file_end);
}

TEST(BufferedReader, LinesEndInEveryFashion)
{
    TestFile file(std::string_view("one\r\ntwo\n\rthree\r\r12345678\n123456789\nlast"));
    BufferedReader reader;
    begin_buffered_read(reader, file.ref);
    std::string line;
    for (const char* expected : {"one", "two", "three", "", "12345678"}) {
        EXPECT_EQ(read_buffered_line(reader, line, 8), LineResult::good);
        EXPECT_EQ(line, expected);
    }
    EXPECT_EQ(read_buffered_line(reader, line, 8), LineResult::too_long);
    EXPECT_EQ(line, "12345678");
    EXPECT_EQ(read_buffered_line(reader, line, 8), LineResult::good);
    EXPECT_EQ(line, "9");
    EXPECT_EQ(read_buffered_line(reader, line, 8), LineResult::good);
    EXPECT_EQ(line, "last");
    EXPECT_EQ(read_buffered_line(reader, line, 8), LineResult::end);
}

TEST(BufferedReader, LinesAcrossLoadsStayWhole)
{
    // The line end of two characters falls between two loads.
    const std::string long_line(65535, 'x');
    TestFile file(long_line + "\r\n" + "next");
    BufferedReader reader;
    begin_buffered_read(reader, file.ref);
    std::string line;
    EXPECT_EQ(read_buffered_line(reader, line, 70000), LineResult::good);
    EXPECT_EQ(line, long_line);
    EXPECT_EQ(read_buffered_line(reader, line, 70000), LineResult::good);
    EXPECT_EQ(line, "next");
}
