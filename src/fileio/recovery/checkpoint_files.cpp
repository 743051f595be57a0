/*
 * Turns a Checkpoint into a numbered list file and back, and builds the paths of all that lies in
 * a run's folder. Writing goes from write_checkpoint, which lays the fields end to end in memory,
 * to write_checked_file, which adds a check value and stores the bytes. Reading runs the same way
 * back, and gives nothing if the file, its mark or its indices are wrong. The fields carry no
 * names or tags, so each reader must take them in exactly the order and width of its writer. The
 * functions share no state but the folder on disk.
 */
#include "fileio/recovery/checkpoint_files.h"

#include "foundation/files/open_file.h"
#include "platform/base/bytes.h"
#include "script/sessions/session_file.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

namespace canvora {

namespace {

// Stands first in a list. A file with another mark is refused as a whole, so changing this gives
// up the lists already on disk.
constexpr uint32_t list_mark = type_code("CHK3");
// Used both to build the name of a list and to find lists in a folder; the space belongs to it, as
// the number follows directly.
constexpr std::string_view list_name = "List ";

void write_part(ByteWriter& out, std::span<const uint8_t> bytes)
{
    write_u32(out, uint32_t(bytes.size()));
    write_bytes(out, bytes);
}

std::vector<uint8_t> read_part(ByteReader& in)
{
    const uint32_t size = read_u32(in);
    const auto bytes = read_bytes(in, size);
    return {bytes.begin(), bytes.end()};
}

// A new field here would shift all that follows it in the list, as nothing tells read_picture
// where a picture ends. Only the end of the whole list can grow without a new mark.
void write_picture(ByteWriter& out, const StoredPicture& picture)
{
    write_u32(out, picture.copy);
    write_text(out, picture.path);
    write_i64(out, picture.file_time);
    write_u8(out, picture.changed);
    write_u8(out, picture.incomplete);
    write_i16(out, picture.format);
    write_text(out, picture.movie);
    write_i64(out, picture.movie_time);
    write_i32(out, picture.frame);
    write_u8(out, picture.movie_layers);
    write_part(out, picture.state);
}

StoredPicture read_picture(ByteReader& in)
{
    StoredPicture picture;
    picture.copy = read_u32(in);
    picture.path = read_text(in);
    picture.file_time = read_i64(in);
    picture.changed = read_u8(in);
    picture.incomplete = read_u8(in);
    picture.format = read_i16(in);
    picture.movie = read_text(in);
    picture.movie_time = read_i64(in);
    picture.frame = read_i32(in);
    picture.movie_layers = read_u8(in);
    picture.state = read_part(in);
    return picture;
}

// After a power cut a file may have its length, but not its bytes.
uint32_t check_value(std::span<const uint8_t> bytes)
{
    // Starting from 1 matters for a file that holds only zeros: the factor is odd, so zero bytes
    // never bring the value to 0, and the zeros stored as check value don't match. A single zero
    // byte gives 16777619. Overflow wraps, as the type is unsigned.
    uint32_t value = 1;
    for (const uint8_t byte : bytes)
        value = (value ^ byte) * 16777619;
    return value;
}

// The count is cast to a signed type because -1, which means none, would otherwise turn into a
// huge number. With two pictures, -1, 0 and 1 pass and 2 fails.
bool is_index(int32_t index, size_t count) { return index >= -1 && index < int64_t(count); }

}  // namespace

std::string checkpoints_of_library(const SessionFile& library)
{
    return folder_path(library.spec.volume, library.spec.folder) + "Recovery/" + library.spec.name + '/';
}

// Slot 3 gives a path that ends in "/3/". The slash is needed, since the functions below just
// append a file name.
std::string checkpoint_folder(const SessionFile& library, int slot)
{
    return checkpoints_of_library(library) + std::to_string(slot) + '/';
}

std::string copy_path(const std::string& folder, uint32_t number) { return folder + "Picture " + std::to_string(number) + ".RIF"; }
std::string list_path(const std::string& folder, uint32_t number) { return folder + std::string(list_name) + std::to_string(number); }
std::string tip_path(const std::string& folder, uint32_t number) { return folder + "Tip " + std::to_string(number); }

bool write_checked_file(const std::string& path, std::vector<uint8_t> bytes)
{
    ByteWriter out{std::move(bytes)};
    // The value is computed before it is appended, so it covers the content but not itself.
    write_u32(out, check_value(out.bytes));
    const FileSpec spec = path_to_spec(path);
    if (mtb_pb_create(spec, true) != file_good)
        return false;
    const std::unique_ptr<OpenFile> file = open_file_pb(spec, true);
    // Closing is part of the test, since an error may show only then. The reference is exchanged
    // for 0, so the OpenFile no longer holds it when it goes away.
    return file && write_file_pb(*file, out.bytes) == file_good && mtb_pb_close(std::exchange(file->ref, 0)) == file_good;
}

std::optional<std::vector<uint8_t>> read_checked_file(const std::string& path)
{
    constexpr int64_t longest = INT32_MAX;
    const std::unique_ptr<OpenFile> file = open_file_pb(path_to_spec(path), false);
    int64_t size = 0;
    // The least size is four bytes of content and four of check value. A file of 12 bytes thus
    // yields 8.
    if (!file || mtb_pb_get_eof(file->ref, size) != file_good || size < 8 || size > longest)
        return {};
    std::vector<uint8_t> bytes(static_cast<size_t>(size));
    if (read_file_pb(*file, bytes) != file_good)
        return {};
    ByteReader end{std::span<const uint8_t>(bytes).last(4)};
    bytes.resize(bytes.size() - 4);
    return read_u32(end) == check_value(bytes) ? std::optional(std::move(bytes)) : std::nullopt;
}

bool write_checkpoint(const std::string& folder, uint32_t number, const Checkpoint& checkpoint)
{
    ByteWriter out;
    write_u32(out, list_mark);
    write_i64(out, checkpoint.position);
    write_i32(out, checkpoint.current);
    write_i32(out, checkpoint.clone_source);
    write_u32(out, uint32_t(checkpoint.pictures.size()));
    for (const StoredPicture& picture : checkpoint.pictures)
        write_picture(out, picture);
    write_part(out, checkpoint.settings);
    write_u32(out, checkpoint.clipboard);
    write_part(out, checkpoint.wand_run);
    // Flag and frame are both written even when there is no frame, so the length stays the same
    // and frame 0 can be told from none.
    write_u8(out, checkpoint.clone_movie_frame.has_value());
    write_i32(out, checkpoint.clone_movie_frame.value_or(0));
    write_u32(out, checkpoint.captured_dab);
    write_part(out, checkpoint.brush_progress);
    return write_checked_file(list_path(folder, number), std::move(out.bytes));
}

std::optional<Checkpoint> read_checkpoint(const std::string& folder, uint32_t number)
{
    const std::optional<std::vector<uint8_t>> bytes = read_checked_file(list_path(folder, number));
    // A list that couldn't be read goes on as empty input, to the test of the mark.
    ByteReader in{bytes ? std::span<const uint8_t>(*bytes) : std::span<const uint8_t>()};
    if (read_u32(in) != list_mark)
        return {};
    Checkpoint checkpoint;
    checkpoint.position = read_i64(in);
    checkpoint.current = read_i32(in);
    checkpoint.clone_source = read_i32(in);
    // The count comes from the file, so the loop also ends once the input runs out. A picture read
    // only in part may then be in the vector, but the failed flag makes the whole checkpoint be
    // refused below.
    for (uint32_t left = read_u32(in); left > 0 && !in.failed; --left)
        checkpoint.pictures.push_back(read_picture(in));
    checkpoint.settings = read_part(in);
    checkpoint.clipboard = read_u32(in);
    checkpoint.wand_run = read_part(in);
    // Further fields can be added only at the end, each behind such a test and in the order of
    // write_checkpoint. One that is missing keeps its default from Checkpoint.
    if (!in.rest.empty()) {                     // older lists end here
        const bool clones_movie = read_u8(in);
        // Read even if the flag is 0, to get past it to the next field.
        const int32_t frame = read_i32(in);
        if (clones_movie)
            checkpoint.clone_movie_frame = frame;
    }
    if (!in.rest.empty())                       // or here
        checkpoint.captured_dab = read_u32(in);
    if (!in.rest.empty())                       // or here
        checkpoint.brush_progress = read_part(in);
    // The indices can be checked only now, when all pictures are there.
    const size_t count = checkpoint.pictures.size();
    const bool whole = !in.failed && is_index(checkpoint.current, count) && is_index(checkpoint.clone_source, count);
    return whole ? std::optional(std::move(checkpoint)) : std::nullopt;
}

std::vector<std::string> names_in(const std::string& folder)
{
    // An error makes the iterator equal to the end, so a missing folder gives no names, and a
    // failure halfway keeps those found before it.
    std::vector<std::string> names;
    std::error_code error;
    // Not the short form of the loop, which throws when the disk fails on the way.
    for (std::filesystem::directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        names.push_back(entry->path().filename());
    return names;
}

std::vector<uint32_t> stored_checkpoints(const std::string& folder)
{
    std::vector<uint32_t> numbers;
    for (const std::string& name : names_in(folder)) {
        // "List 12" gives 12; copies of pictures and dabs are passed over. The content isn't
        // looked at, so a number here may belong to a list that read_checkpoint refuses.
        if (name.starts_with(list_name))
            numbers.push_back(uint32_t(std::strtoul(name.c_str() + list_name.size(), nullptr, 10)));
    }
    // Sorted as numbers, not as names: 10 comes before 9.
    std::ranges::sort(numbers, std::greater());
    return numbers;
}

void write_i64(ByteWriter& out, int64_t value)
{
    // The high half goes first: 4294967301 is written as 1, then 5.
    write_u32(out, uint32_t(value >> 32));
    write_u32(out, uint32_t(value));
}

int64_t read_i64(ByteReader& in)
{
    // Read in a statement of its own, because C++ doesn't fix which side of the | below is
    // evaluated first, and the halves could be swapped.
    const uint32_t high = read_u32(in);
    return int64_t(uint64_t(high) << 32 | read_u32(in));
}

int64_t file_time(const std::string& path)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    // Any error gives 0, not only a missing file. The count is that of the file system's clock, so
    // it is fit for comparing with other values from here, not for showing as a date.
    return error ? 0 : int64_t(time.time_since_epoch().count());
}

}  // namespace canvora
