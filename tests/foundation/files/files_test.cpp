#include "foundation/dialogs/file_dialogs.h"
#include "foundation/files/folder_search.h"
#include "foundation/files/open_file.h"
#include "foundation/files/text_file.h"
#include "platform/base/bytes.h"
#include "platform/desktop.h"
#include "platform/files/resources.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>

using namespace canvora;
namespace fs = std::filesystem;
using namespace std::literals;

namespace {

std::span<const uint8_t> bytes_of(std::string_view text)
{
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string content(const FileSpec& spec)
{
    TextFile file;
    EXPECT_EQ(load_text_file(spec, file), TextFileResult::good);
    return file.text;
}

void make_file(const std::string& path, std::string_view text)
{
    fs::create_directories(fs::path(path).parent_path());
    ASSERT_TRUE(std::ofstream(path) << text);
}

struct Files : testing::Test {
    std::string folder = user_data_folder() + "files test/";
    Files() { fs::create_directories(folder); }
    ~Files() override { fs::remove_all(folder); }
};

}  // namespace

TEST_F(Files, TheOldFileStaysUntilTheNewOneIsComplete)
{
    make_file(folder + "a.txt", "old");
    const FileSpec spec = path_to_spec(folder + "a.txt");
    std::unique_ptr<OpenFile> file;
    ASSERT_EQ(create_typed_file(spec, file), file_good);
    EXPECT_EQ(write_file_pb(*file, bytes_of("half")), file_good);
    EXPECT_EQ(content(spec), "old");
    file.reset();
    EXPECT_EQ(content(spec), "old");

    ASSERT_EQ(create_typed_file(spec, file), file_good);
    write_file_pb(*file, bytes_of("new "));
    write_file_pb(*file, bytes_of("text"));
    EXPECT_EQ(close_file_pb(std::move(file)), file_good);
    EXPECT_EQ(content(spec), "new text");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(Files, OnlyWritersMakeMissingFiles)
{
    const FileSpec spec = path_to_spec(folder + "new.txt");
    EXPECT_FALSE(open_file_pb(spec, false));
    std::unique_ptr<OpenFile> file = open_file_pb(spec, true);
    ASSERT_TRUE(file);
    EXPECT_EQ(write_file_pb(*file, bytes_of("abc")), file_good);
    seek_file_pb(*file, 1);
    uint8_t out[4];
    EXPECT_EQ(read_file_pb(*file, out), file_end);
    EXPECT_EQ(file->position, 3);
    EXPECT_EQ(out[0], 'b');
    EXPECT_EQ(close_file_pb(std::move(file)), file_good);
}

TEST_F(Files, TextLinesSkipEmptyOnesButTheFirst)
{
    make_file(folder + "lines.txt", "\r\none\r\n\r\ntwo\rthree");
    TextFile file;
    ASSERT_EQ(load_text_file(path_to_spec(folder + "lines.txt"), file), TextFileResult::good);
    std::string all, line;
    while (next_text_line(file, line))
        all += line + '|';
    EXPECT_EQ(all, "|one|two|three|");
    EXPECT_EQ(load_text_file(path_to_spec(folder + "missing"), file), TextFileResult::cannot_open);
}

TEST_F(Files, PathsOfOtherSystemsLeadToThisOne)
{
    const FileSpec here = path_to_spec(folder + "my:file\\1.rif");
    const FileSpec in_program_folder = file_spec_in_app_folder("pic.rif");
    const struct { std::string path; FileSpec spec; } cases[] = {
        {folder + "my:file\\1.rif", here},              // one of ours, so these are no separators
        {folder + "gone/pic.rif", {0, 0, "pic.rif"}},
        {"pic.rif", in_program_folder},
        {"Old Disk:Art:pic.rif", in_program_folder},
        {"C::art:pic.rif", in_program_folder},
        {"C:\\art\\pic.rif", in_program_folder},
    };
    for (const auto& c : cases)
        EXPECT_EQ(file_spec_from_path(c.path), c.spec) << c.path;
}

TEST_F(Files, SearchesWholeTreesButFollowsNoLinks)
{
    const uint32_t types[] = {file_type_from_name("x.rif"), file_type_from_name("x.txt")};
    ASSERT_NE(types[0], 0u);
    ASSERT_NE(types[1], 0u);
    make_file(folder + "a/One.rif", "");
    make_file(folder + "b/deep/two.txt", "");
    make_file(folder + "b/three.xyz", "");
    fs::create_directory_symlink("..", folder + "b/up");

    const FileSpec top = path_to_spec(folder);
    std::string found;
    scan_folder_files(top.volume, top.folder, types,
                      [&](const FileSpec& spec, const FileInfo& info) { found += spec.name + ' ' + info.name + ' '; });
    EXPECT_EQ(found, "One.rif One.rif two.txt two.txt ");

    const auto one = find_file_in_folder_tree(top, "one.RIF", types);       // somewhere in the program's folder
    ASSERT_TRUE(one);
    EXPECT_EQ(file_path(*one), folder + "a/One.rif");
    EXPECT_FALSE(find_file_in_folder_tree(top, "three.xyz", types));
}

TEST_F(Files, VisitsTheFirstSubfoldersOnly)
{
    const uint32_t type = file_type_from_name("x.txt");
    for (int i = 0; i < 201; ++i)
        make_file(folder + std::to_string(1000 + i) + "/x.txt", "");
    const FileSpec top = path_to_spec(folder);
    int count = 0;
    scan_folder_files(top.volume, top.folder, {&type, 1}, [&](const FileSpec&, const FileInfo&) { ++count; });
    EXPECT_EQ(count, 199);
}

TEST_F(Files, TheNewButtonMakesALibraryInTheFolderShown)
{
    Desktop desktop;
    const ResFile texts = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    const FileSpec top = path_to_spec(folder);
    mtb_pb_set_default_dir(top.volume, top.folder);
    for (const char32_t character : U"\t my scripts\r"sv) {
        Desktop::ms += 20;
        Desktop::key(character == '\r' ? key_return : character == ' ' ? key_space : 0, character);
    }
    FileSpec made;
    ASSERT_TRUE(choose_or_create_file("Open a library", {type_code("K4SD")}, made));
    EXPECT_EQ(file_path(made), folder + "my scripts.ssd");
    const ResFile library = mtb_open_res_file(file_path(made), true);
    EXPECT_NE(library, no_res_file);
    mtb_close_res_file(library);
    mtb_close_res_file(texts);
}
