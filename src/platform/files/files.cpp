/*
 * Opens, reads, writes and closes files through a table that maps reference numbers to
 * descriptors, and turns system errors into FileResult. open_file and open_replacement add an
 * entry, the other calls look it up, and mtb_pb_close or discard_file removes it. A replacement is
 * written under a temporary name in the folder of its target, and the close renames it over the
 * target if no write has failed. Files opened by path also keep their last known state, by which
 * file_on_disk recognizes changes made by others.
 */
#include "platform/files/files.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <map>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace canvora {

namespace {

// An entry is one of two kinds. A replacement has `temporary` and `target` but no `path`; a file
// opened by path has `path` and `known` but no `temporary`. The functions below tell them apart by
// which string is empty.
struct OpenFile {
    int descriptor = -1;
    std::string temporary;      // of a replacement: its path until it is complete
    std::string target;         // and the path it takes then
    FileResult failure = file_good;     // first failed write
    std::string path = {};      // under which it was opened
    struct stat known = {};     // as it was opened, or as this process left it
};

// Never destroyed: global objects that hold a file close it when the program ends, in any order.
auto& open_files = *new std::map<FileRef, OpenFile>;
// Counts up before use, so the first reference is 1 and 0 stays free for none. Numbers aren't
// given out again after a close, so an old reference finds nothing instead of somebody else's
// file.
FileRef last_reference;

FileResult result_of(int error)
{
    // Takes an error number and not errno itself, since posix_fallocate returns its error
    // directly. A file beyond the size limit counts as a full disk.
    switch (error) {
    case 0: return file_good;
    case ENOSPC: case EDQUOT: case EFBIG: return file_disk_full;
    case EMFILE: case ENFILE: return file_too_many_open;
    case ENOENT: case ENOTDIR: return file_not_found;
    case EEXIST: return file_exists;
    case EBUSY: case ETXTBSY: return file_busy;
    case EACCES: case EPERM: case EROFS: case EISDIR: case ELOOP: return file_refused;
    default: return file_io_error;
    }
}

FileRef keep(OpenFile file)
{
    open_files[++last_reference] = std::move(file);
    return last_reference;
}

// The pointer stays good while other files are opened and closed, because a map doesn't move its
// entries. It ends with the erase of its own entry.
OpenFile* find(FileRef file)
{
    const auto found = open_files.find(file);
    return found == open_files.end() ? nullptr : &found->second;
}

// Remembers the first failure, so that a replacement with a hole never takes its place.
FileResult note_failure(OpenFile& file, FileResult result)
{
    if (result != file_good && file.failure == file_good)
        file.failure = result;
    return result;
}

// Takes the new size and time into `known`, or file_on_disk would report the program's own writes
// as foreign. This happens after a failed write too, as part of it may have arrived. Replacements
// have no path and are left out.
FileResult note_change(OpenFile& file, FileResult result)
{
    if (!file.path.empty())
        fstat(file.descriptor, &file.known);
    return note_failure(file, result);
}

bool same_inode(const struct stat& a, const struct stat& b) { return a.st_dev == b.st_dev && a.st_ino == b.st_ino; }

std::string parent_folder(const std::string& path)
{
    // "a/b" gives "a", "/b" gives "/" and "b" gives ".".
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "." : slash == 0 ? "/" : path.substr(0, slash);
}

// A new name survives a power failure only when its folder has been written too. Not every
// file system can do that, and the file itself is safe by then.
void sync_folder(const std::string& folder)
{
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

constexpr std::string_view temporary_prefix = ".canvora-";      // then the process id, a hyphen and a number

// Removes the unfinished replacements of processes that were killed. One that is being written
// is locked, which also protects those of other machines in a shared folder.
void remove_leftovers(const std::string& folder)
{
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr) {
        int process = 0, number = 0, end = 0;
        if (!std::string_view(entry->d_name).starts_with(temporary_prefix))
            continue;
        const char* numbers = entry->d_name + temporary_prefix.size();
        // For ".canvora-1234-0" this reads 1234 and 0, and `end` must then stand at the end of the
        // name. Nine digits can't overflow an int. Numbers up to 0 are turned away because kill
        // takes them for groups of processes. Signal 0 only asks whether the process exists, and
        // only ESRCH says that it doesn't; a process of another user gives EPERM and keeps its
        // file.
        if (std::sscanf(numbers, "%9d-%9d%n", &process, &number, &end) != 2 || numbers[end] != 0 || process <= 0
            || kill(process, 0) == 0 || errno != ESRCH)
            continue;
        const int descriptor = openat(dirfd(entries.get()), entry->d_name, O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
        if (descriptor < 0)
            continue;
        // EWOULDBLOCK means that somebody still holds the file. Any other error, as on a file
        // system without locks, leaves the decision to the process test above.
        if (flock(descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
            unlinkat(dirfd(entries.get()), entry->d_name, 0);
        close(descriptor);
    }
}

FileResult finish_replacement(const OpenFile& file)
{
    if (file.failure != file_good)
        return file.failure;
    // The data must be on the disk before the name changes, or a power failure could leave the
    // target's name on an incomplete file. The rename swaps old and new in one step.
    if (fsync(file.descriptor) != 0 || rename(file.temporary.c_str(), file.target.c_str()) != 0)
        return result_of(errno);
    return file_good;
}

}  // namespace

FileResult open_file(const std::string& path, bool writable, FileRef& out)
{
    // Cleared first, so that after any failure the caller holds 0 and not an old reference.
    out = 0;
    if (path.empty())
        return file_not_found;
    // Without O_NONBLOCK a pipe would wait here for its other end.
    const int descriptor = open(path.c_str(), (writable ? O_RDWR : O_RDONLY) | O_CLOEXEC | O_NONBLOCK);
    if (descriptor < 0)
        return result_of(errno);
    struct stat info;
    // A folder can be opened for reading without an error, so the kind is checked on the
    // descriptor. Asking the descriptor and not the path also makes sure that it is the opened
    // file that was checked.
    if (fstat(descriptor, &info) != 0 || !S_ISREG(info.st_mode)) {
        close(descriptor);
        return file_refused;
    }
    out = keep({descriptor, {}, {}, file_good, path, info});
    return file_good;
}

FileResult mtb_pb_open(const FileSpec& spec, bool writable, FileRef& out)
{
    // The two paths can differ: opening for writing may first copy an original from beside the
    // program to the user's data folder. An empty path comes back as file_not_found.
    return open_file(writable ? writable_file_path(spec) : file_path(spec), writable, out);
}

FileResult mtb_pb_create(const FileSpec& spec, bool for_user_only)
{
    // This may return an existing file whose name differs only in case. O_EXCL then fails, so
    // "Photo.RIF" isn't created next to "photo.rif".
    const std::string path = new_file_path(spec);
    if (path.empty())
        return file_not_found;
    const int descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, for_user_only ? 0600 : 0666);
    if (descriptor < 0)
        return result_of(errno);
    close(descriptor);
    return file_good;
}

FileResult mtb_pb_delete(const FileSpec& spec)
{
    // With file_path instead, deleting a file that the user's folder lacks would reach the
    // original beside the program.
    const std::string path = new_file_path(spec);
    if (path.empty())
        return file_not_found;
    return unlink(path.c_str()) == 0 ? file_good : result_of(errno);
}

FileResult open_replacement(const std::string& path, FileRef& out)
{
    out = 0;
    if (path.empty())
        return file_not_found;
    // The file behind a link is replaced, not the link.
    const std::unique_ptr<char, decltype(&free)> real(realpath(path.c_str(), nullptr), free);
    OpenFile file;
    // realpath gives null when nothing exists at the path yet, and the path itself is then the
    // target.
    file.target = real ? real.get() : path;

    struct stat old;
    const bool exists = stat(file.target.c_str(), &old) == 0;
    // A rename asks only for rights on the folder, so without the access test a write-protected
    // file would be replaced.
    if (exists && (!S_ISREG(old.st_mode) || access(file.target.c_str(), W_OK) != 0))
        return file_refused;

    const std::string folder = parent_folder(file.target);
    remove_leftovers(folder);
    const std::string stem = folder + '/' + std::string(temporary_prefix) + std::to_string(getpid()) + "-";
    // With process 1234 the names tried are ".canvora-1234-0", then "-1" and so on. O_EXCL makes
    // sure that each replacement gets a file of its own. Only a name already taken leads to the
    // next number; any other error ends the search.
    for (int number = 0; number < 10000; ++number) {
        file.temporary = stem + std::to_string(number);
        file.descriptor = open(file.temporary.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file.descriptor >= 0 || errno != EEXIST)
            break;
    }
    if (file.descriptor < 0)
        return result_of(errno);
    // remove_leftovers tests for this lock before it deletes. The result isn't needed, because on
    // this machine the running process protects the file as well.
    flock(file.descriptor, LOCK_EX | LOCK_NB);
    // Each step may fail without harm to the replacement. Group and owner are set by separate
    // calls, since an ordinary user may often change the group but not the owner; in one call both
    // would fail.
    if (exists) {                                               // readable by the same people as before
        (void)!fchmod(file.descriptor, old.st_mode & 0777);
        (void)!fchown(file.descriptor, uid_t(-1), old.st_gid);
        (void)!fchown(file.descriptor, old.st_uid, gid_t(-1));
    }
    out = keep(std::move(file));
    return file_good;
}

FileResult mtb_pb_close(FileRef reference)
{
    const OpenFile* file = find(reference);
    if (!file)
        return file_not_found;
    FileResult result = file_good;
    // This comes before the close because fsync needs the descriptor. On failure only the
    // temporary file goes, and the target keeps its old contents.
    if (!file->temporary.empty()) {
        result = finish_replacement(*file);
        if (result == file_good)
            sync_folder(parent_folder(file->target));
        else
            unlink(file->temporary.c_str());
    }
    // A replacement has reached the disk by now, whatever closing it says.
    if (close(file->descriptor) != 0 && errno != EINTR && file->temporary.empty())
        result = result_of(errno);
    // The entry goes even when the close failed, since Linux has released the descriptor by then.
    // `file` points into the entry and must not be used after this.
    open_files.erase(reference);
    return result;
}

void discard_file(FileRef reference)
{
    if (OpenFile* file = find(reference)) {
        if (!file->temporary.empty())
            unlink(file->temporary.c_str());
        close(file->descriptor);
        open_files.erase(reference);
    }
}

FileResult mtb_pb_read(FileRef reference, int64_t offset, std::span<uint8_t> out, int64_t& count)
{
    count = 0;
    const OpenFile* file = find(reference);
    if (!file || offset < 0)
        return file_io_error;
    // One pread may deliver less than asked, so the loop goes on until `out` is full or the file
    // ends. Reading 64 bytes at offset 64 of a 100-byte file gives 36, then 0: file_end with a
    // count of 36.
    while (count < int64_t(out.size())) {
        const ssize_t got = pread(file->descriptor, out.data() + count, out.size() - count, offset + count);
        if (got > 0)
            count += got;
        else if (got == 0)
            return file_end;
        else if (errno != EINTR)
            return result_of(errno);
    }
    return file_good;
}

FileResult mtb_pb_write(FileRef reference, int64_t offset, std::span<const uint8_t> bytes)
{
    OpenFile* file = find(reference);
    if (!file || offset < 0)
        return file_io_error;
    size_t done = 0;
    // A partial write goes on with the rest, and an interrupted one is repeated. EBADF is what a
    // file opened for reading gives, hence file_refused.
    while (done < bytes.size()) {
        const ssize_t put = pwrite(file->descriptor, bytes.data() + done, bytes.size() - done, offset + int64_t(done));
        if (put >= 0)
            done += size_t(put);
        else if (errno != EINTR)
            return note_change(*file, errno == EBADF ? file_refused : result_of(errno));
    }
    return note_change(*file, file_good);
}

FileResult mtb_pb_get_eof(FileRef reference, int64_t& size)
{
    size = 0;
    const OpenFile* file = find(reference);
    struct stat info;
    if (!file || fstat(file->descriptor, &info) != 0)
        return file_io_error;
    size = info.st_size;
    return file_good;
}

FileResult mtb_pb_set_eof(FileRef reference, int64_t size)
{
    OpenFile* file = find(reference);
    int64_t old_size;
    if (!file || size < 0 || mtb_pb_get_eof(reference, old_size) != file_good)
        return file_io_error;
    if (size > old_size) {
        // Only the new part is asked for: from 100 to 150 bytes it is 50 at offset 100. Unlike
        // ftruncate, this fails at once when the space is lacking, and not at a later write.
        const int error = posix_fallocate(file->descriptor, old_size, size - old_size);
        if (error != 0)
            (void)!ftruncate(file->descriptor, old_size);       // gives back the part that was found
        return note_change(*file, error == EBADF ? file_refused : result_of(error));
    }
    if (ftruncate(file->descriptor, size) == 0)
        return note_change(*file, file_good);
    // A file opened for reading gives EINVAL.
    return note_failure(*file, errno == EINVAL || errno == EBADF ? file_refused : result_of(errno));
}

FileResult mtb_pb_flush(FileRef reference)
{
    OpenFile* file = find(reference);
    if (!file)
        return file_io_error;
    // A failed flush is remembered too, so a replacement whose data may be lost isn't put in place
    // by the close.
    return note_failure(*file, fdatasync(file->descriptor) == 0 ? file_good : result_of(errno));
}

bool lock_file(FileRef reference)
{
    const OpenFile* file = find(reference);
    // flock locks belong to the opening and not to the process, so a second reference to the same
    // file in this program is refused as well.
    return file && (flock(file->descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK);
}

bool same_open_file(FileRef a, FileRef b)
{
    const OpenFile* first = find(a);
    const OpenFile* second = find(b);
    struct stat info_a, info_b;
    return first && second && fstat(first->descriptor, &info_a) == 0 && fstat(second->descriptor, &info_b) == 0
        && same_inode(info_a, info_b);
}

FileOnDisk file_on_disk(FileRef reference)
{
    const OpenFile* file = find(reference);
    struct stat now;
    // Asks by path, because the descriptor would go on showing the old file after another took its
    // name. A replacement has an empty path and so counts as gone.
    if (!file || stat(file->path.c_str(), &now) != 0)
        return FileOnDisk::gone;
    const struct stat& known = file->known;
    if (!same_inode(now, known))
        return FileOnDisk::replaced;
    const bool same = now.st_size == known.st_size && now.st_mtim.tv_sec == known.st_mtim.tv_sec
        && now.st_mtim.tv_nsec == known.st_mtim.tv_nsec;
    return same ? FileOnDisk::same : FileOnDisk::overwritten;
}

bool replace_file(const std::string& path, std::span<const uint8_t> bytes)
{
    FileRef file;
    if (open_replacement(path, file) != file_good)
        return false;
    mtb_pb_write(file, 0, bytes);       // a failure is kept and returned by the close
    return mtb_pb_close(file) == file_good;
}

}  // namespace canvora
