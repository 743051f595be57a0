/*
 * Checks how papers are chosen from a library, scaled, inverted, recorded and replayed. The
 * current paper, the choice and the open library are global, so the fixture opens the program's
 * library and chooses its first paper before each test, and puts the former paper back afterwards.
 * Libraries with damaged or old papers are built byte by byte in the user data folder. Scripts
 * become tokens in a recording in memory, and what was recorded is turned back into text for
 * comparison.
 */
#include "brush/messages.h"
#include "brush/paper/paper.h"
#include "brush/paper/paper_library.h"
#include "foundation/basics/memory_room.h"
#include "foundation/files/byte_order.h"
#include "foundation/files/folder_search.h"
#include "picture/pixels/pic.h"
#include "platform/base/bytes.h"
#include "script/play_lines.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/script_text.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"
#include "shell/commands/commands.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>

using namespace canvora;

namespace {

struct Papers : testing::Test {
    // As a member it is built before the constructor body runs, so alerts are already answered
    // when the library is opened there.
    Messages messages;
    const PaperTexture even = current_paper;

    static void SetUpTestSuite()
    {
        register_papers();
        register_paper_scripts();
    }
    Papers()
    {
        resource_byte_order = swap_resource_bytes;
        EXPECT_TRUE(open_paper_file(file_spec_in_app_folder("Canvora.PAP")));
        EXPECT_TRUE(set_current_paper(paper_names().front()));
    }
    ~Papers() override { current_paper = even; }

    // Gives the grain row by row without the padding of the stored rows, so that two results can
    // be compared directly.
    static std::vector<uint8_t> grain()
    {
        std::vector<uint8_t> all(size_t(current_paper.width) * current_paper.height);
        for (int y = 0; y < current_paper.height; ++y)
            read_paper_grain_row(y, 0, std::span(all).subspan(size_t(y) * current_paper.width, size_t(current_paper.width)));
        return all;
    }
};

// Makes a library holding one paper named Mine, or none when the data is empty. The file is closed
// again before the caller opens it as a library.
FileSpec library_with(uint32_t type, const char* name, const std::vector<uint8_t>& data)
{
    const std::string path = user_data_folder() + name;
    EXPECT_TRUE(mtb_create_res_file(path));
    const ResFile file = mtb_open_res_file(path, true);
    if (!data.empty())
        mtb_add_resource(data, type, 1, "Mine");
    mtb_close_res_file(file);
    return path_to_spec(path);
}

}  // namespace

// Brushes reach down to a gray: each must be as frequent as any other. And nobody may see where
// the paper begins anew.
TEST_F(Papers, ThatComeWithTheProgramAreEvenAndWithoutSeams)
{
    EXPECT_GE(paper_names().size(), 6u);
    for (const std::string& name : paper_names()) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(set_current_paper(name));
        const std::vector<uint8_t> grays = grain();
        const int width = current_paper.width, height = current_paper.height;
        std::array<int, 256> counts{};
        for (uint8_t gray : grays)
            ++counts[gray];
        const auto [fewest, most] = std::ranges::minmax(counts);
        // The pixels seldom divide evenly by 256, hence the 1: a paper of 100 x 100 would have 39
        // or 40 pixels of each gray.
        EXPECT_LE(most - fewest, 1);

        const auto step_after = [&](int column) {       // mean difference between it and the next one
            int sum = 0;
            for (int y = 0; y < height; ++y)
                sum += std::abs(grays[size_t(y * width + column)] - grays[size_t(y * width + (column + 1) % width)]);
            return sum / height;
        };
        int largest = 0;
        for (int column = 0; column + 1 < width; ++column)
            largest = std::max(largest, step_after(column));
        // After the last column comes the first, through the remainder in step_after. That step
        // may be as large as the largest inside the paper, but no larger, or the seam would show.
        EXPECT_LE(step_after(width - 1), largest);
    }
}

TEST_F(Papers, AreScaledAndInvertedUntilAnotherIsChosen)
{
    const std::vector<uint8_t> before = grain();
    const int width = current_paper.width;
    set_grain_inverted(true);
    // A paper is inverted between its own darkest and lightest gray. This one reaches from 0 to
    // 255, so the result is 255 minus the gray.
    EXPECT_EQ(grain()[5], 255 - before[5]);
    EXPECT_TRUE(set_paper_scale(2 * fixed_one));
    EXPECT_EQ(current_paper.width, 2 * width);
    // At twice the size, column 10 shows what was in column 5; the 1 allows for rounding between
    // neighbors.
    EXPECT_NEAR(grain()[10], 255 - before[5], 1) << "still inverted";
    set_grain_inverted(false);
    EXPECT_TRUE(set_paper_scale(fixed_one / 1000));
    EXPECT_EQ(current_paper.width, width / 16) << "the smallest there is";
    // Choosing a paper by name also brings it back to its own size.
    EXPECT_TRUE(set_current_paper(paper_names().front()));
    EXPECT_EQ(grain(), before);

    EXPECT_FALSE(set_current_paper("Velvet"));
    EXPECT_EQ(Messages::told.size(), 1u);
    EXPECT_EQ(grain(), before);

    // A quarter of one pixel would be none, so the size has to stop at 1 x 1 and keep its gray.
    const PaperGrainBytes dot = rescale_paper_grain({1, 1, {77}}, fixed_one / 4).value();
    EXPECT_EQ(dot.width * dot.height, 1);
    EXPECT_EQ(dot.bytes[0], 77);
}

TEST_F(Papers, OfDamagedAndOldLibraries)
{
    const std::vector<uint8_t> before = grain();
    // The header takes 22 bytes, with the width at 2, the height at 4 and the start of the grain
    // at 18. Sizes and start are given freely so that they can contradict the number of bytes.
    const auto paper = [](int width, int height, int start, size_t bytes) {
        std::vector<uint8_t> data(22 + bytes, 9);
        set_field<int16_t>(data, 2, int16_t(width));
        set_field<int16_t>(data, 4, int16_t(height));
        set_field<int32_t>(data, 18, start);
        return data;
    };
    constexpr uint32_t now = type_code("QVPG"), old = type_code("QVFP");
    EXPECT_FALSE(open_paper_file(library_with(now, "Empty.PAP", {})));
    EXPECT_TRUE(set_current_paper(paper_names().front())) << "the library before is still open";

    Messages::told.clear();
    // In turn: one byte too few for 10 x 10, no width, two negative sides whose product is a
    // plausible 9, a start far behind the data, a start before it, and data shorter than the
    // header.
    const std::pair<const char*, std::vector<uint8_t>> damaged[] = {
        {"A.PAP", paper(10, 10, 22, 99)}, {"B.PAP", paper(0, 10, 22, 99)}, {"C.PAP", paper(-3, -3, 22, 99)},
        {"D.PAP", paper(3, 3, 1 << 30, 99)}, {"E.PAP", paper(3, 3, -5, 99)}, {"F.PAP", {0, 2, 0}},
    };
    for (const auto& [name, data] : damaged) {
        SCOPED_TRACE(name);
        // Opening succeeds because the library does list a paper; the damage is found when that
        // paper is chosen.
        EXPECT_TRUE(open_paper_file(library_with(now, name, data)));
        EXPECT_FALSE(set_current_paper("Mine"));
    }
    EXPECT_EQ(Messages::told.size(), std::size(damaged));
    EXPECT_EQ(grain(), before);
    set_grain_inverted(true);
    // Inverting works on the grain in memory and does not need the library it came from.
    EXPECT_EQ(grain()[5], 255 - before[5]) << "though its library is closed";

    EXPECT_TRUE(open_paper_file(library_with(now, "Long.PAP", paper(9000, 1, 22, 9000))));
    EXPECT_TRUE(set_current_paper("Mine"));
    // Four times 9000 would be 36,000 columns. Twice is 18,000, which fails below only because
    // room_maker finds no memory.
    EXPECT_FALSE(set_paper_scale(4 * fixed_one)) << "too wide";
    room_maker = [](int64_t) { return false; };
    EXPECT_FALSE(set_paper_scale(2 * fixed_one));
    // The hook is global, so later tests need one that grants room again.
    room_maker = [](int64_t) { return true; };
    EXPECT_EQ(Messages::told.size(), std::size(damaged) + 2);
    // Neither refusal may leave the paper or the remembered scale half changed.
    EXPECT_EQ(current_paper.width, 9000);
    EXPECT_EQ(paper_choice.scale, fixed_one);

    const std::vector<uint8_t> pixels = {0, 1, 0, 2, 0, 1, 0, 0, 0, 1, 0, 72, 0, 0, 0, 0, 0, 0, 0, 0, 0, 22,
                                         10, 20, 31, 0, 255, 255, 255, 0};
    EXPECT_TRUE(open_paper_file(library_with(old, "Old.PAP", pixels)));
    EXPECT_TRUE(set_current_paper("Mine"));
    // The old type has four bytes to a pixel, so the eight bytes behind the header become two
    // grays.
    EXPECT_EQ(grain(), (std::vector<uint8_t>{20, 255}));
}

TEST_F(Papers, AreChosenByScriptsAndRecorded)
{
    const auto recording = create_memory_recording();
    recording->active = true;
    run_command_by_name("Toggle Invert Paper Grain");
    const std::string text = "texture \"Paper Textures\" \"" + paper_names()[2] +
                             "\"\ngrain_inverted checked\nscale_slider    0.50000\n";
    const auto script = create_memory_recording();
    // The last line must end in a newline: without one, find() gives npos, npos + 1 is 0, nothing
    // is removed and the loop does not end.
    for (std::string_view rest = text; !rest.empty(); rest.remove_prefix(rest.find('\n') + 1)) {
        TextCursor line;
        line.rest = rest.substr(0, rest.find('\n'));
        ASSERT_TRUE(put_script_line(line, *script)) << rest;
    }
    EXPECT_TRUE(play_now(open_memory_session(script->tokens), SessionKind::script));
    EXPECT_EQ(paper_choice.name, paper_names()[2]);
    EXPECT_EQ(paper_choice.scale, fixed_one / 2);
    EXPECT_TRUE(paper_choice.inverted);

    put_texture_token(*recording);
    std::string recorded;
    const auto stream = open_memory_session(recording->tokens);
    for (Token token; read_token(*stream, token) == TokenResult::good;)
        EXPECT_TRUE(write_script_lines(token, recorded));
    // Three sources in order: the command that toggled the inversion, the script, recorded again
    // while it played, and put_texture_token(), which writes the whole state of the paper.
    EXPECT_EQ(recorded, "grain_inverted checked\n" + text + text);

    // An unknown paper does not stop the script. What gets recorded is the paper that stayed
    // current, so a replay does not ask for the lost one.
    EXPECT_EQ(play_lines("texture \"Paper Textures\" \"Lost\""), text.substr(0, text.find('\n') + 1))
        << "the user goes on with the current paper";
    EXPECT_EQ(Messages::told.size(), 1u);
}

TEST_F(Papers, GrowWithTheAreaOfAScriptAndAreRecordedSo)
{
    const auto recording = create_memory_recording();
    recording->active = true;
    PlaybackState playback;
    playback.maps_coordinates = true;
    // The script is played three times as wide, and its papers have to grow alike.
    playback.mapping.scale_x = 3 * fixed_one;
    const auto play = [&](TokenName name, std::vector<FieldValue> values) {
        const Token token{name.code, name.sub_code, {}};
        EXPECT_TRUE(command_of(token)->execute({token, playback, values}));
    };
    const int width = current_paper.width;
    play("texture", {"Paper Textures", paper_choice.name});
    play("scale_slider", {2 * fixed_one});
    // The 2 of the script times the 3 of the mapping. The record holds the product, 6, so it
    // replays without a mapping.
    EXPECT_EQ(current_paper.width, 6 * width);
    EXPECT_TRUE(recorded_lines(*recording).ends_with("\"\nscale_slider    3.00000\nscale_slider    6.00000\n"));
}

TEST_F(Papers, ComeWithAScriptAndLieWhereItSays)
{
    const auto bring = [](const std::string& names, const std::string& grays) {
        const std::string path = user_data_folder() + "paper.txt";
        // Two hex digits make a byte, so 0A141E counts as 3 and the size becomes 25. The stream is
        // a temporary and closes the file at the end of this statement, before the script is read.
        std::ofstream(path) << "paper_body " << names << " size " << 22 + grays.size() / 2
                            << "\n  hex_data  00020003000100000001004800000000000000000016" << grays << '\n';
        const auto script = create_memory_recording();
        EXPECT_TRUE(play_text_script(path_to_spec(path), *script));
        return play_now(open_memory_session(script->tokens), SessionKind::script);
    };
    EXPECT_TRUE(bring(R"("Brought" "Three")", "0A141E"));
    play_lines("grain_position oper 0 row 0 column 2\ngrain_position oper 0 row 0 col 1\ntexture \"Brought\" \"Three\"\n");
    // The later position counts and moves the grain 10, 20, 30 one column to the right, so the
    // last gray wraps to the front. Were the two positions added, the shift of 3 would change
    // nothing.
    EXPECT_EQ(grain(), (std::vector<uint8_t>{30, 10, 20}));
    // The header still promises 3 x 1 pixels, but no grain follows.
    EXPECT_FALSE(bring(R"("Brought" "Cut short")", ""));
    EXPECT_FALSE(bring(R"("../Outside" "Three")", "0A141E"));
    // Neither refused paper has left an entry in the library.
    EXPECT_EQ(paper_names(), std::vector<std::string>{"Three"});
}
