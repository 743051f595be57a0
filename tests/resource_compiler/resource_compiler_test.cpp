/*
 * Runs the resource compiler as a program of its own on short texts, and checks either its
 * complaint or the file it writes. Compiled files are read back through the resource functions of
 * the platform, so both sides must agree on every byte tested here. A test compiles, opens the
 * result, reads it and closes it again. All tests write to the same few files in the temporary
 * folder, so two of them mustn't run at the same time.
 */
#include "platform/base/bytes.h"
#include "platform/controls/menus.h"
#include "platform/files/resources.h"
#include "platform/paper.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace canvora;

namespace {

// The slash at the end belongs to it: file names are simply appended, and compile() cuts the whole
// of it from messages. It must stay above `compiled`, which is built from it when the program
// starts.
const std::string folder = std::filesystem::temp_directory_path().string() + "/";
const std::string compiled = folder + "compiled.rsr";

// What the compiler says of a text: nothing when it is good.
std::string compile(const std::string& text)
{
    const std::string source = folder + "text.txt", messages = folder + "messages";
    // The stream is a temporary that closes at the end of this statement, so the text is complete
    // on the disk before the compiler reads it.
    std::ofstream(source) << text;
    // The link leads to the running test, whatever the current folder is. The compiler is expected
    // beside it.
    const std::string compiler = std::filesystem::read_symlink("/proc/self/exe").replace_filename("resource_compiler");
    const int status = std::system((compiler + " " + compiled + " " + source + " 2>" + messages).c_str());
    std::ifstream in(messages);
    const std::string said{std::istreambuf_iterator<char>(in), {}};
    // Silence and a status of zero must go together: a complaint with success fails the test, and
    // so does a failure without a word.
    EXPECT_EQ(status == 0, said.empty());
    // Without the folder a message begins with "text.txt:1:", so the expected texts don't depend
    // on where temporary files lie.
    return said.starts_with(folder) ? said.substr(folder.size()) : said;
}

std::vector<uint8_t> data_of(uint32_t type, int16_t id)
{
    const Resource* resource = mtb_get_resource(type, id);
    // Answers a copy, which stays good after the resource file is closed. A missing resource gives
    // an empty one, so that comparisons fail instead of reading through null.
    return resource ? resource->data : std::vector<uint8_t>{};
}

}  // namespace

TEST(ResourceCompiler, NamesFileAndLineOfEveryMistake)
{
    const struct { const char *text, *message; } cases[] = {
        {"    lost", "text.txt:1: an indented line needs a headline above it"},
        {"poem 3", "text.txt:1: \"poem\" is no kind of resource"},
        {"strings 1\n    6 A\n\n    6 B", "text.txt:4: item 6 of list 1 stands already at"},
        {"strings 1\n    six", "text.txt:2: a number belongs here"},
        {"strings 1\n    6 \"open", "text.txt:2: the closing quote is missing"},
        {"alert 3\n    Really?", "text.txt:1: an alert needs a text and one to three buttons"},
        {"menu 9 A\n    2: B", "text.txt:2: this is item 1"},
        {"menu 9 A\nmenu 9 B", "text.txt:2: MENU 9 stands already at"},
        {"cursor 2 at 16 0", "text.txt:1: 16 is outside 0 to 15"},
        {"cursor 2 at 0 0\n    #", "text.txt:1: this drawing needs 16 rows"},
        {"picture 2\n    ##\n    #x", "text.txt:3: no color is given for 'x'"},
        {"sign \"A\" 4 4\n    blob 1", "text.txt:2: \"blob\" is no part of a sign"},
        {"sign \"A\" 4 4\n    color red", "text.txt:2: a color like 336699 belongs here"},
        {"sign \"A\" 4 4\nsign \"A\" 4 4", "text.txt:2: this sign stands already at"},
        {"dialog 9\n    group 3 \"A\"\n    4 edit\n    end", "text.txt:3: this dialog has an item 4 already"},
        {"paper 1 \"A\" 20 20\n    weave 3", "text.txt:2: the paper must be as wide and as high as an even number of threads"},
        {"palette 1 \"A\" 99\n    check \"B\" [Nothing]", "text.txt:2: [Nothing] is no binding"},
        {"palette 1 \"A\" 246\n    slider [Brush Size] 0..1 miles", "text.txt:2: \"miles\" is no kind of read-out"},
        {"palette 1 \"A\" 99\n    slider [Brush Size] 0..1 whole",
         "text.txt:1: a part of this palette or of its pages has no room"},
        {"palette 1 \"A\" 99\n    use b\nblock b\n    use b", "text.txt:4: there is no block \"b\", or it uses itself"},
        {"page 2 1 \"A\"", "text.txt:1: there is no such palette"},
        {"data NETP 0\n    abc", "text.txt:2: \"abc\" is neither"},
    };
    for (const auto& c : cases) {
        const std::string said = compile(c.text);
        // Only the beginning is compared, because some messages go on with the place of the
        // earlier entry.
        EXPECT_TRUE(said.starts_with(c.message)) << said;
    }
}

TEST(ResourceCompiler, PaintsSignsWithSmoothEdges)
{
    ASSERT_EQ(compile("sign \"half\" 3 1\n    color 336699\n    box 0 0 1.5 1"), "");
    const ResFile file = mtb_open_res_file(compiled, false);
    const Resource* sign = mtb_get_named_resource(type_code("K3PC"), "half");
    ASSERT_TRUE(sign);
    // Four words give the bounds, 0, 0, 1, 3, and then each pixel has four bytes, the first of
    // which is its transparency. The box ends at 1.5: it covers the first pixel fully, which gives
    // 0, half of the second, which gives 127, and nothing of the third, which gives 255.
    const std::vector<uint8_t> expected = {0, 0, 0, 0, 0, 1, 0, 3, 0, 0x33, 0x66, 0x99, 127, 0x33, 0x66, 0x99, 255, 0, 0, 0};
    EXPECT_EQ(sign->data, expected);
    mtb_close_res_file(file);
}

TEST(ResourceCompiler, WritesWhatTheProgramReads)
{
    ASSERT_EQ(compile(R"(
strings 5
    3 " three"
strings 5
    1 one\ntwo
menu 9 File
    1: New…|New File ^N
    Clone >192
data NETP -1 "host"
    01FF i16 -2 fixed 0.5 "ab" field 4 "c" zeros 1  // and so on
density_tables 1 2
patterns 1
    #.......
    ........
    ........
    ........
    ........
    ........
    ........
    .......#
)"), "");
    const ResFile file = mtb_open_res_file(compiled, false);
    // Both headlines with number 5 fill one list, in any order of items. Item 2 was left out and
    // reads as empty, like item 4 behind the end. The quotes keep the blank in front of "three".
    EXPECT_EQ(mtb_get_indexed_string(5, 1), "one\ntwo");
    EXPECT_EQ(mtb_get_indexed_string(5, 2), "");
    EXPECT_EQ(mtb_get_indexed_string(5, 3), " three");
    EXPECT_EQ(mtb_get_indexed_string(5, 4), "");

    const std::unique_ptr<Menu> menu = copy_menu_resource(9);
    ASSERT_TRUE(menu);
    EXPECT_EQ(menu->title, "File");
    ASSERT_EQ(menu->items.size(), 2u);
    EXPECT_EQ(menu->items[0].text, "New…|New File");
    EXPECT_EQ(menu->items[0].key, U'N');
    EXPECT_TRUE(menu->items[0].enabled && !menu->items[0].checked);
    EXPECT_EQ(menu->items[1].text, "Clone");
    EXPECT_EQ(menu->items[1].submenu, 192);

    EXPECT_EQ(mtb_get_resource(type_code("NETP"), -1)->name, "host");
    // In turn: 01FF as it stands, -2 as FF FE, 0.5 as the 16.16 number 00 00 80 00, and the two
    // letters. The field of 4 is a length byte, "c" and two zeros to fill it; the last zero is the
    // one asked for.
    EXPECT_EQ(data_of(type_code("NETP"), -1),
              (std::vector<uint8_t>{1, 0xFF, 0xFF, 0xFE, 0, 0, 0x80, 0, 'a', 'b', 1, 'c', 0, 0, 0}));
    EXPECT_EQ(data_of(type_code("PAT#"), 1), (std::vector<uint8_t>{0, 1, 0x80, 0, 0, 0, 0, 0, 0, 1}));

    // Density and back gives each brightness again.
    const std::vector<uint8_t> density = data_of(type_code("DTAB"), 1), brightness = data_of(type_code("DTAB"), 2);
    ASSERT_EQ(density.size(), 512u);
    ASSERT_EQ(brightness.size(), 10240u);
    for (int value = 0; value < 256; ++value)
        EXPECT_EQ(brightness[size_t(density[2 * value] << 8 | density[2 * value + 1])], value);
    mtb_close_res_file(file);
}

TEST(ResourceCompiler, TurnsAndOutlinesCursors)
{
    std::string text = "cursors 10 11 at 2 3\n";
    for (int row = 0; row < 16; ++row)
        text += row == 3 ? "    ..##............\n" : "    ................\n";
    ASSERT_EQ(compile(text), "");
    const ResFile file = mtb_open_res_file(compiled, false);
    const std::vector<uint8_t> upright = data_of(type_code("CURS"), 10), turned = data_of(type_code("CURS"), 11);
    mtb_close_res_file(file);
    // 32 bytes of black, 32 bytes of mask and two words for the hot spot, y before x. A row takes
    // two bytes, with its leftmost pixel in the highest bit.
    ASSERT_EQ(upright.size(), 68u);
    EXPECT_EQ(upright[6], 0x30);            // row 3, black
    EXPECT_EQ(upright[32 + 4], 0x78);       // row 2, white above it
    EXPECT_EQ(upright[65], 3);
    EXPECT_EQ(upright[67], 2);

    // Row 3 has become column 12, column 2 row 2.
    EXPECT_EQ(turned[5], 0x08);
    // A quarter turn takes (x, y) to (15 - y, x). The pixels at (2, 3) and (3, 3) go to (12, 2)
    // and (12, 3), which is bit 0x08 in the second byte of rows 2 and 3, and the hot spot moves
    // along.
    EXPECT_EQ(turned[7], 0x08);
    EXPECT_EQ(turned[65], 2);
    EXPECT_EQ(turned[67], 12);
}

TEST(ResourceCompiler, DrawsPictures)
{
    ASSERT_EQ(compile("picture 20\n    r = CC0000\n    #.r\n    o..\n"), "");
    const ResFile file = mtb_open_res_file(compiled, false);
    const Paper paper(3, 2);
    EXPECT_TRUE(mtb_draw_picture(data_of(type_code("PICT"), 20), paper.map.bounds));
    mtb_close_res_file(file);
    // The signs #, . and o have colors of their own; only r needed a line to give it one.
    EXPECT_EQ(paper.at(0, 0), 0x222222u);
    EXPECT_EQ(paper.at(1, 0), 0xCCCCCCu);
    EXPECT_EQ(paper.at(2, 0), 0xCC0000u);
    EXPECT_EQ(paper.at(0, 1), 0xFFFFFFu);
}
