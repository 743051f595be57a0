/*
 * Checks how movies are kept in frame files: pixel encodings, header, limits, locking, and what
 * happens when a read or write fails. Many tests make a small movie, damage the file or swap its
 * reference, run a command, and then look at the message, the current frame and the bytes on disk.
 * A painting has to survive a failed write until it is stored or reverted.
 */
#include "fileio/movies/frame_edits.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/movie_fixture.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

using namespace canvora;
using namespace std::string_literals;
using FrameFiles = MovieTest;

TEST(FramePixels, FollowTheirDepth)
{
    // High color keeps the top bit of alpha and five bits per channel: 0x80FF8007 gives 1, 31, 16,
    // 0, or 0xFE00, and 16 comes back as 0x84. The cube rounds to steps of 0x33, so 0x19 falls to
    // 0 while 0x1A rises to 0x33. Grays come back with a top byte of 0.
    const struct { FrameDepth depth; bool big_endian; uint32_t pixel; std::vector<uint8_t> stored; uint32_t back; } cases[] = {
        {FrameDepth::full_color, false, 0x01020304, {4, 3, 2, 1}, 0x01020304},
        {FrameDepth::full_color, true,  0x01020304, {1, 2, 3, 4}, 0x01020304},
        {FrameDepth::high_color, false, 0x80FF8007, {0x00, 0xFE}, 0xFFFF8400},
        {FrameDepth::high_color, true,  0x7F0000FF, {0x00, 0x1F}, 0x000000FF},
        {FrameDepth::color_cube, false, 0x00000000, {255},        0xFF000000},
        {FrameDepth::color_cube, false, 0x00FFFFFF, {0},          0xFFFFFFFF},
        {FrameDepth::color_cube, false, 0x00191AE5, {205},        0xFF0033CC},
        {FrameDepth::gray,       false, 0xFF010203, {2},          0x00020202},
        {FrameDepth::gray,       false, 0xFF000002, {1},          0x00010101},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.pixel);
        std::vector<uint8_t> stored(size_t(bytes_per_pixel(c.depth)));
        uint32_t back = 0;
        encode_frame_pixels(c.depth, c.big_endian, &c.pixel, 1, stored.data());
        decode_frame_pixels(c.depth, c.big_endian, c.stored.data(), 1, &back);
        EXPECT_EQ(stored, c.stored);
        EXPECT_EQ(back, c.back);
    }
}

// One pixel of 16 bits in each frame.
static std::string big_endian_movie(char frames, const std::string& pixels)
{
    // The header has 20 bytes: frame count, height, width, two zero bytes, depth, header size and
    // bytes per frame. The s suffix keeps the zeros, at which a plain literal would end as a
    // string.
    return "\0\0\0"s + frames + "\0\1\0\1\0\0\0\2\0\0\0\x14\0\0\0\2"s + pixels;
}

TEST_F(FrameFiles, AreWrittenLittleEndianWithoutPadding)
{
    new_movie(3, "a.frm", {8});
    const std::string bytes = bytes_of(path("a.frm"));
    // 0x82 is the width of 130, and 0x1450 = 5200 = 130 * 20 * 2 the bytes of a frame.
    EXPECT_EQ(bytes.substr(0, 22), "\3\0\0\0\x14\0\x82\0\xFF\xFF\2\0\x14\0\0\0\x50\x14\0\0\xB9\xFF"s);
    EXPECT_EQ(bytes.size(), 20u + 3 * 130 * 20 * 2);
    EXPECT_EQ(movie().thumb_width, 89);
    EXPECT_EQ(movie().thumb_height, 13);
}

TEST_F(FrameFiles, KeepTheirByteOrderAlsoForInsertedFrames)
{
    write("big.frm", big_endian_movie(1, "\xFC\x00"s));
    // The header size is 22 here, so the two dots before the pixel must be skipped.
    write("little.frm", "\1\0\0\0\1\0\1\0\xFF\xFF\2\0\x16\0\0\0\2\0\0\0..\x1F\x80"s);
    ASSERT_EQ(open_movie("big.frm"), Opening::opened_movie);
    EXPECT_EQ(pixel(0, 0), red);
    EXPECT_FALSE(movie().clear_new_frames);
    next_frame(movie(), true);
    paint(green);
    EXPECT_TRUE(insert_movie(movie(), file("little.frm"), 1));
    // The inserted pixel turns from 1F 80 into 80 1F and lands between red and green.
    EXPECT_EQ(bytes_of(path("big.frm")), big_endian_movie(3, "\xFC\x00\x80\x1F\x83\xE0"s));
}

TEST_F(FrameFiles, AreRefusedWithADamagedHeader)
{
    // Each case overwrites part of a valid file: 0x80 at 2 makes the count 0x8001 = 32769, and 1
    // at 14 makes the header size 0x0114 = 276. The last header agrees with itself, as 0x4000 *
    // 0x4000 * 2 = 0x20000000, but just two bytes of data follow.
    const struct { const char* what; size_t offset; std::string bytes; } cases[] = {
        {"negative count", 0, "\x80"}, {"too many frames", 2, "\x80"}, {"no height", 5, "\0"s}, {"negative width", 6, "\xFF"},
        {"depth 5", 11, "\5"}, {"short header", 15, "\x13"}, {"header beyond the end", 14, "\1"}, {"small frames", 19, "\1"},
        {"huge and empty", 4, "\x40\0\x40\0\0\0\0\2\0\0\0\x14\x20\0\0\0"s},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        write("bad.frm", big_endian_movie(1, "ab").replace(c.offset, c.bytes.size(), c.bytes));
        EXPECT_EQ(open_document_file(file("bad.frm")), Opening::failed);
        expect_message("damaged");
        EXPECT_EQ(current_picture, nullptr);
    }
    // Five bytes hold two whole frames of 2 bytes, and the count of 9 gives way to that.
    write("short.frm", big_endian_movie(9, "abcde"));
    open_movie("short.frm");
    EXPECT_EQ(movie().header.frames, 2);
}

TEST_F(FrameFiles, NeverGrowPastTheirLimits)
{
    write("long.frm", big_endian_movie(0, std::string(2 * 32767, 'a')).replace(2, 2, "\x7F\xFF"));
    open_movie("long.frm");
    ASSERT_TRUE(last_frame(movie()));
    EXPECT_FALSE(next_frame(movie(), true));
    expect_message("only 32767 frames");
    EXPECT_FALSE(add_frames(movie(), 1, 0));
    expect_message("only 32767 frames");
    EXPECT_EQ(movie().current, 32766);
    // At 4 bytes a pixel this frame would take 2147549180 bytes, just over the 2147483647 of a
    // signed 32-bit number.
    EXPECT_FALSE(movie_fits({.frames = 1, .height = 32767, .width = 16385}, file("").volume));
    expect_message("only 0 frames");
}

TEST_F(FrameFiles, AFailedWriteStopsEveryCommandAndKeepsThePainting)
{
    FrameStack& stack = movie_of({red, green});
    paint(blue);
    const auto read_only = open_file_pb(file("a.frm"), false);
    // The movie now uses a reference opened for reading, so its writes fail until the references
    // are swapped back.
    std::swap(stack.file.ref, read_only->ref);
    const std::function<bool()> commands[] = {
        [&] { return next_frame(stack, true); }, [&] { return add_frames(stack, 1, 0); },
        [&] { return delete_frames(stack, 0, 1); }, [&] { return erase_frames(stack, 0, 1); }, close_document,
    };
    for (const auto& command : commands) {
        EXPECT_FALSE(command());
        expect_message("can't be written");
        ASSERT_TRUE(current_picture && current_picture->changed);
        EXPECT_EQ(pixel(0, 0), blue);
    }
    std::swap(stack.file.ref, read_only->ref);
    EXPECT_TRUE(close_document());
    EXPECT_EQ(stored(), Colors({blue, green}));
}

TEST_F(FrameFiles, AMovieWhoseDiskIsGoneCanBeClosedAfterRevert)
{
    FrameStack& stack = movie_of({red});
    paint(blue);
    const FileRef real = std::exchange(stack.file.ref, 0);      // neither reads nor writes
    ASSERT_FALSE(close_document());
    answer_alert(1);
    run("Revert");
    EXPECT_EQ(take_messages().size(), 3u) << "not stored, the question, not read";
    EXPECT_TRUE(close_document());
    expect_message("disk failed");      // earlier frames may not have reached it
    // The movie lost this reference above, so the test has to close it.
    mtb_pb_close(real);
    EXPECT_EQ(stored(), Colors({red}));
}

TEST_F(FrameFiles, ANewFrameWithoutRoomOnTheDiskCanBeGivenUp)
{
    FrameStack& stack = movie_of({red});
    ASSERT_TRUE(go_to_frame(stack, 1, true));
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // This leaves 100 bytes of growth, where a new frame needs 130 * 20 * 4 = 10400.
    const rlim_t before = std::exchange(limit.rlim_cur, bytes_of(path("a.frm")).size() + 100);
    setrlimit(RLIMIT_FSIZE, &limit);
    const bool closed = close_document();
    limit.rlim_cur = before;
    // Put back before an assertion can leave the test, since the limit holds for the whole
    // process.
    setrlimit(RLIMIT_FSIZE, &limit);
    ASSERT_FALSE(closed);
    expect_message("disk is full");
    ASSERT_TRUE(is_enabled("Revert"));
    answer_alert(1);
    run("Revert");
    take_messages();
    EXPECT_TRUE(close_document());
    EXPECT_EQ(bytes_of(path("a.frm")).size(), 20u + 130 * 20 * 4);
}

TEST_F(FrameFiles, OneProgramAtATimeChangesAMovie)
{
    movie_of({red});
    const int other = open(path("a.frm").c_str(), O_RDWR);
    // flock belongs to an open file, not to a process, so this second open meets the movie's lock
    // even here.
    EXPECT_NE(flock(other, LOCK_EX | LOCK_NB), 0);
    EXPECT_TRUE(close_document());
    EXPECT_EQ(flock(other, LOCK_EX | LOCK_NB), 0);
    EXPECT_EQ(open_movie("a.frm"), Opening::failed);
    expect_message("another Canvora");
    close(other);
    EXPECT_EQ(open_movie("a.frm"), Opening::opened_movie);
}

TEST_F(FrameFiles, AFrameThatCannotBeReadNeverBecomesCurrent)
{
    FrameStack& stack = movie_of({red, green});
    // With 4 bytes a pixel, frame 0 stays whole and frame 1 is cut in half.
    std::filesystem::resize_file(path("a.frm"), 20 + 130 * 20 * 6);
    EXPECT_FALSE(next_frame(stack, false));
    expect_message("damaged");
    play_movie(stack);
    expect_message("damaged");
    EXPECT_EQ(stack.current, 0);
    EXPECT_EQ(pixel(0, 0), red);
}

TEST_F(FrameFiles, TakeNoPictureOfAnotherSize)
{
    movie_of({red});
    ASSERT_TRUE(resize_current_picture(300, 300, false));
    paint(blue);
    // Frames of a movie share one size, so the resized picture can't be stored, and Revert has to
    // bring back the width of 130.
    run("Save File");
    expect_message("same height and width");
    answer_alert(1);
    run("Revert");
    take_messages();
    EXPECT_EQ(current_picture->width, 130);
    EXPECT_EQ(pixel(0, 0), red);
}
