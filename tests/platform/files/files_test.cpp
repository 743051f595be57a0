/*
 * Exercises the file calls on real files in the user's data folder, which the tests share, so they
 * use different names. A FileSpec holds a volume, a folder number and a name; path_to_spec and
 * file_path translate between it and a path, and a FileRef stands for an open file. Beyond plain
 * reading and writing, the tests cover replacing a file as a whole, finding names, the fallback to
 * the program's folder, file types and volumes.
 */
#include "platform/files/files.h"

#include "platform/base/bytes.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace canvora;

namespace {

// The folder path ends in a slash, so an empty name gives the folder itself.
FileSpec user_file(const std::string& name) { return path_to_spec(user_data_folder() + name); }

void write_text(const std::string& path, const std::string& text) { std::ofstream(path, std::ios::binary) << text; }

std::string read_text(const std::string& path)
{
    // A file that can't be opened reads as empty text.
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

// Makes every close() of this process fail from now on, as it can on a network disk.
bool break_closing()
{
    // Loads the number of the system call; if it is close, the next rule returns EIO without
    // closing, otherwise that rule is skipped and the call goes through.
    sock_filter rules[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_close, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EIO),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = {uint16_t(std::size(rules)), rules};
    // Without the first setting an ordinary process may not install a filter. A filter can't be
    // taken off again, so this belongs in a child process.
    return prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}

}  // namespace

TEST(Files, ReadsAndWritesByOffset)
{
    const FileSpec spec = user_file("numbers.TXT");
    FileRef file;
    EXPECT_EQ(mtb_pb_open(spec, true, file), file_not_found);
    EXPECT_EQ(mtb_pb_create(spec), file_good);
    EXPECT_EQ(mtb_pb_create(spec), file_exists);
    ASSERT_EQ(mtb_pb_open(spec, true, file), file_good);

    const uint8_t digits[] = {'1', '2', '3'};
    // Writing past the end fills the gap: the file becomes 0 0 1 2 3, five bytes long.
    EXPECT_EQ(mtb_pb_write(file, 2, digits), file_good);
    uint8_t read[5];
    int64_t count;
    // Five bytes are wanted from offset 1, but there are four. They are still delivered, with
    // their count, along with file_end.
    EXPECT_EQ(mtb_pb_read(file, 1, read, count), file_end);
    EXPECT_EQ(count, 4);
    EXPECT_EQ(read[0], 0);
    EXPECT_EQ(read[3], '3');
    EXPECT_EQ(mtb_pb_read(file, -1, read, count), file_io_error);

    int64_t size;
    EXPECT_EQ(mtb_pb_set_eof(file, 10000), file_good);
    EXPECT_EQ(mtb_pb_get_eof(file, size), file_good);
    EXPECT_EQ(size, 10000);
    EXPECT_EQ(mtb_pb_close(file), file_good);
    // A closed reference is no longer known.
    EXPECT_EQ(mtb_pb_close(file), file_not_found);

    ASSERT_EQ(mtb_pb_open(spec, false, file), file_good);
    EXPECT_EQ(mtb_pb_write(file, 0, digits), file_refused);
    EXPECT_EQ(mtb_pb_set_eof(file, 0), file_refused);
    mtb_pb_close(file);
    EXPECT_EQ(mtb_pb_delete(spec), file_good);
    EXPECT_EQ(mtb_pb_delete(spec), file_not_found);
    // A device exists and could be opened, but isn't accepted as a file.
    EXPECT_EQ(mtb_pb_open(path_to_spec("/dev/zero"), false, file), file_refused);
}

TEST(Files, AReplacementTakesItsPlaceWhenItIsComplete)
{
    const std::string path = user_data_folder() + "letter.TXT", link = user_data_folder() + "link.TXT";
    write_text(path, "old");
    chmod(path.c_str(), 0640);
    std::filesystem::create_symlink("letter.TXT", link);

    const uint8_t text[] = {'n', 'e', 'w'};
    FileRef file;
    // What is written goes elsewhere for now; the old text stays readable under its path, and
    // discarding leaves it there.
    ASSERT_EQ(open_replacement(path, file), file_good);
    mtb_pb_write(file, 0, text);
    EXPECT_EQ(read_text(path), "old");
    discard_file(file);
    EXPECT_EQ(read_text(path), "old");

    // Going through the link must replace the file it points to, not the link, and keep that
    // file's permissions.
    EXPECT_TRUE(replace_file(link, text));
    EXPECT_EQ(read_text(path), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms(0640));
    EXPECT_FALSE(replace_file(user_data_folder() + "missing/letter.TXT", text));
    // A folder can't be replaced by a file.
    EXPECT_FALSE(replace_file(user_data_folder(), text));
}

TEST(Files, AFailedCloseIsNoFailureOnceTheReplacementIsInPlace)
{
    const std::string path = user_data_folder() + "closed.TXT";
    write_text(path, "old");
    const auto save_with_broken_closing = [&] {
        const uint8_t text[] = {'n', 'e', 'w'};
        FileRef plain;
        // The file has to be open before closing is broken, and the order of && sees to that.
        const bool ready = open_file(path, true, plain) == file_good && break_closing();
        const bool plain_fails = ready && mtb_pb_close(plain) != file_good;
        // Leaves at once with the result as exit code. It counts only if a plain close did fail,
        // which proves the filter works.
        _exit(plain_fails && replace_file(path, text) ? 0 : 1);
    };
    // Runs in a child process, so closing still works here afterwards; the new text is seen
    // through the disk.
    EXPECT_EXIT(save_with_broken_closing(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(read_text(path), "new");
}

TEST(Files, NamesMatchInAnyCaseAndNeverLeaveTheirFolder)
{
    const FileSpec folder = user_file("");
    write_text(user_data_folder() + "Sea.RIF", "upper");
    // Without an exact match the name in other case is found. Once both exist, the exact one wins.
    EXPECT_EQ(file_path({folder.volume, folder.folder, "sea.rif"}), user_data_folder() + "Sea.RIF");
    write_text(user_data_folder() + "sea.rif", "lower");
    EXPECT_EQ(read_text(file_path({folder.volume, folder.folder, "sea.rif"})), "lower");
    // Empty names, dot names and names with a slash give no path, so a name can't lead out of its
    // folder.
    for (const char* name : {"", ".", "..", "../secret", "/etc/passwd"})
        EXPECT_EQ(file_path({folder.volume, folder.folder, name}), "") << name;
    // No folder has this number, which gives an empty path too.
    EXPECT_EQ(file_path({0, 30000, "a"}), "");

    // A folder has one number, however it is spelled, and may stand as a volume.
    std::filesystem::create_directory(user_data_folder() + "deep");
    const FileSpec deep = path_to_spec(user_data_folder() + "deep/../deep//x");
    EXPECT_EQ(deep, user_file("deep/x"));
    EXPECT_EQ(folder_path(int16_t(deep.folder), 0), user_data_folder() + "deep/");
    // Volume 0 with folder 0 then means this default folder.
    mtb_pb_set_default_dir(int16_t(deep.folder), 0);
    EXPECT_EQ(file_path({0, 0, "y"}), user_data_folder() + "deep/y");
}

TEST(Files, TheUsersFolderShowsWhatLiesBesideTheProgram)
{
    const FileSpec original = user_file("Canvora.rsr");     // the program's resources
    const std::string beside = program_folder() + "Canvora.rsr";
    // Reading falls back to the program's folder, while a new file goes to the user's.
    EXPECT_EQ(file_path(original), beside);
    EXPECT_EQ(new_file_path(original), user_data_folder() + "Canvora.rsr");
    FileInfo info;
    ASSERT_TRUE(mtb_pb_get_file_info(original, info));
    EXPECT_EQ(info.type, type_code("rsrc"));
    const auto listed = [&] {
        const auto entries = folder_entries(original.volume, original.folder);
        return std::count_if(entries.begin(), entries.end(), [](const FileInfo& i) { return i.name == "Canvora.rsr"; });
    };
    EXPECT_EQ(listed(), 1);

    // Asking for a path to write to makes the user's own copy first, and from then on file_path
    // finds that one.
    EXPECT_EQ(writable_file_path(original), user_data_folder() + "Canvora.rsr");    // copied
    EXPECT_EQ(read_text(file_path(original)), read_text(beside));
    EXPECT_NE(file_path(original), beside);
    // The file now exists in both folders but is listed once.
    EXPECT_EQ(listed(), 1);
}

TEST(Files, TypesComeFromTheExtensionOrTheFirstBytes)
{
    EXPECT_EQ(file_type_from_name("Sea.rif"), type_code("RIFF"));
    EXPECT_EQ(file_type_from_name("logo.Ai"), type_code("ART5"));
    // A name without a dot has no extension, so there is no type.
    EXPECT_EQ(file_type_from_name("rif"), 0u);
    EXPECT_EQ(extension_of_type(type_code("8BPS")), "PSD");
    EXPECT_EQ(extension_of_type(type_code("none")), "");

    write_text(user_data_folder() + "photo.jpeg", "\xFF\xD8\xFF\xE0");
    write_text(user_data_folder() + ".hidden", "");
    FileInfo info;
    ASSERT_TRUE(mtb_pb_get_file_info(user_file("photo.jpeg"), info));
    EXPECT_EQ(info.type, type_code("JPEG"));
    const FileSpec folder = user_file("");
    // Names that begin with a dot are left out of the listing.
    for (const FileInfo& entry : folder_entries(folder.volume, folder.folder))
        EXPECT_NE(entry.name, ".hidden");
}

TEST(Files, TheUsersVolumeComesFirst)
{
    const std::vector<Volume> volumes = writable_volumes();
    // The test must stop here if there is no volume, since the first one is read next.
    ASSERT_FALSE(volumes.empty());
    EXPECT_EQ(volumes[0].work_folder, user_cache_folder());
    EXPECT_GT(volumes[0].free_bytes, 0);
    Volume same;
    // The number alone is enough to find the volume again.
    ASSERT_TRUE(volume_info(volumes[0].number, same));
    EXPECT_EQ(same.path, volumes[0].path);
}
