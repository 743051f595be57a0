/*
 * Numbered BMP files and AVI files are turned into movie files here, and the stored frames are
 * compared with known colors. A test writes its source files, queues the answers that the dialogs
 * will take, and only then opens. The frames are read back from the .frm file by name. Damaged AVI
 * data goes the same way, to show which frames remain and which message appears.
 */
#include "fileio/formats/bmp_writer.h"
#include "fileio/formats/file_contents.h"
#include "fileio/movies/avi_import.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/movies/movie_fixture.h"
#include "fileio/movies/numbered_files.h"
#include "fileio/native/native_writer.h"

using namespace canvora;

struct MovieImport : MovieTest {
    static std::string sample(const char* name)
    {
        return bytes_of(std::filesystem::path(__FILE__).parent_path() / "samples" / name);
    }
    // The answer has to wait before the AVI file is opened, because the import asks for the
    // movie's name on the way. Removing a.frm first keeps an earlier movie from being taken for
    // this one.
    static Opening import(const std::string& bytes)
    {
        write("in.avi", bytes);
        std::filesystem::remove(path("a.frm"));
        answer_file_dialog("a.frm");
        return open_document_file(file("in.avi"));
    }
    static void write_picture(const std::string& name, int width, uint32_t color)
    {
        new_document(width, 20, color);
        ASSERT_EQ(write_bmp_file(*current_picture, *open_file_pb(file(name), true)), SaveFailure::none);
        close_document();
    }
};

TEST(NumberedFiles, AreCountedByTheirLastDigits)
{
    // The last group of digits is counted with both ends included. Digits before it may differ
    // (1a09, 2a10), letters may not, and both numbers need the same length, so img9 to img12 has
    // no count. The numbers behind x are beyond a signed 64-bit integer.
    const struct { const char *first, *last; std::optional<int> count; } cases[] = {
        {"walk001.bmp", "walk120.bmp", 120}, {"a01b", "a03b", 3}, {"7", "7", 1}, {"1a09", "2a10", 2},
        {"x99999999999999999998", "x99999999999999999999", 2},
        {"img9", "img12", {}}, {"a2", "a1", {}}, {"a1", "b2", {}}, {"a1", "ab", {}}, {"a", "a", {}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(count_numbered_files(c.first, c.last), c.count) << c.first;
    // A carry stays within the last digits: 099 becomes 100, but 99 has no room for a third digit,
    // so the name stays and the result is false.
    for (const auto& [name, next] : {std::pair{"1a099.b", "1a100.b"}, {"8", "9"}, {"1a99", "1a99"}, {"a", "a"}}) {
        std::string changed = name;
        EXPECT_EQ(increment_file_number(changed), std::string(name) != next);
        EXPECT_EQ(changed, next);
    }
}

TEST_F(MovieImport, NumberedFilesAreChosenInTheOpenDialog)
{
    write_picture("w09.bmp", 130, red);
    write_picture("w10.bmp", 130, green);
    write_picture("w11.bmp", 130, blue);
    answer_dialog(9);
    answer_open_dialog("w09.bmp");
    answer_open_dialog("w11.bmp");
    answer_file_dialog("a.frm");
    answer_dialog(1);
    run("Open File");
    EXPECT_EQ(stored(), Colors({red, green, blue}));
    EXPECT_EQ(pixel(0, 0), red);

    // A wider picture inside the range ends the movie there: w10 and w11 are already in b.frm and
    // stay.
    write_picture("w12.bmp", 500, red);
    answer_file_dialog("b.frm");
    answer_dialog(1);
    EXPECT_FALSE(open_numbered_files_as_movie(file("w10.bmp"), "w19.bmp"));
    expect_message("same height and width");
    EXPECT_EQ(stored("b.frm"), Colors({green, blue}));
    EXPECT_EQ(open_document_file(file("w10.bmp")), Opening::opened);        // the movie only has its name
}

TEST_F(MovieImport, AviFramesComeUprightAndInTheirPlaces)
{
    const struct { const char* name; std::vector<int> reds; int tolerance; uint32_t top_byte; } cases[] = {
        {"gaps.avi", {0, 40, 40, 40, 160, 200}, 0, 255}, {"palette.avi", {0, 40, 80, 120, 160, 200}, 0, 0},
        {"high_color.avi", {0, 40, 80, 120, 160, 200}, 8, 0}, {"mpeg4.avi", {0, 40, 80, 120, 160, 200}, 12, 255},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        ASSERT_EQ(import(sample(c.name)), Opening::opened_movie);
        EXPECT_EQ(current_picture->file.spec, file("a.frm"));
        // Blue is about 200 near the top and 40 near the bottom, so a frame stored upside down
        // would swap the two. Red tells the frames apart.
        const Colors upper = stored("a.frm", 3, 1), lower = stored("a.frm", 3, 14);
        ASSERT_EQ(upper.size(), 6u);
        for (size_t i = 0; i < upper.size(); ++i) {
            EXPECT_NEAR(upper[i] >> 16, c.reds[i], c.tolerance);
            EXPECT_NEAR(upper[i] & 255, 200, c.tolerance);
            EXPECT_NEAR(lower[i] & 255, 40, c.tolerance);
        }
        EXPECT_EQ(load_tile(current_picture->image, 0, 0)->pixels[0] >> 24, c.top_byte);
        const PictureInfo info = read_avi_info(file("in.avi"));
        EXPECT_TRUE(info.height == 16 && info.width == 16 && info.frames == 6);
        EXPECT_EQ(movie().current, 0);
        close_document();
    }
}

TEST_F(MovieImport, OnlyEmptyChunksRepeatTheLastAviFrame)
{
    std::string avi = sample("high_color.avi");
    // The length is 32 bytes into the stream header, behind 8 bytes of chunk type and size.
    // Claiming 100 frames changes nothing: six come out.
    avi[avi.find("strh") + 8 + 32] = 100;       // the stream's count of frames
    import(avi);
    EXPECT_EQ(movie().header.frames, 6);
    close_document();

    import(sample("still_end.avi"));
    EXPECT_EQ(movie().header.frames, 5);
    EXPECT_EQ(stored("a.frm", 3, 1)[4], stored("a.frm", 3, 1)[2]);
}

TEST_F(MovieImport, DamagedAviFilesKeepWhatCanBeRead)
{
    const std::string whole = sample("high_color.avi");
    // A frame chunk is 8 bytes of header and 16 x 16 pixels of two bytes, 520 in all, so the first
    // cut falls exactly behind the second frame.
    const size_t first_frame = whole.find("movi") + 4, chunk = 8 + 16 * 16 * 2;
    import(whole.substr(0, first_frame + 2 * chunk));
    EXPECT_EQ(movie().header.frames, 2);
    close_document();

    import(whole.substr(0, first_frame));
    expect_message("decoded");
    // Even without a frame to decode a movie is open, and what is painted on its first frame is
    // stored on closing.
    EXPECT_EQ(movie().current, 0);
    paint(red);
    close_document();
    EXPECT_EQ(stored("a.frm", 0, 0), Colors({red}));

    std::string unknown = sample("mpeg4.avi");
    for (size_t at; (at = unknown.find("FMP4")) != unknown.npos;)
        unknown.replace(at, 4, "none");
    EXPECT_EQ(import(unknown), Opening::failed);
    expect_message("decoded");

    write("bad.avi", whole.substr(0, 40));
    EXPECT_EQ(open_document_file(file("bad.avi")), Opening::failed);
    expect_message("damaged");
}
