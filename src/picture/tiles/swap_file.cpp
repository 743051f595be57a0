#include "picture/tiles/swap_file.h"

#include "foundation/dialogs/messages.h"
#include "picture/tiles/tile_pool.h"
#include "platform/base/bytes.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <string>
#include <unistd.h>
#include <vector>

namespace canvora {

constexpr int16_t swap_file_name = 17;

std::string swap_volume_name;
bool disk_error_pending = false, undo_error_pending = false;
SwapFileCalls swap_file_calls = {pwrite, pread, posix_fallocate};

static int file = -1;
static uint32_t swap_slot_count = 0;             // slot 0 included, which stands for "none"
// One bit each; those beyond swap_slot_count are 0. Never destroyed: a buffer may live until the very end.
static std::vector<uint64_t>& swap_slot_map = *new std::vector<uint64_t>;
static size_t first_free_word = 0;          // no free slot lies in the words before it

bool swap_file_is_open() { return file >= 0; }

static bool create_swap_file(const std::string& folder)
{
    const std::string name = mtb_get_indexed_string(file_name_strings, swap_file_name);
    const std::string path = folder + (name.empty() ? "Canvora.TMP" : name);
    // An older version of the program may have left one behind.
    unlink(path.c_str());
    // The file holds the user's pictures: nobody else may read it.
    file = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (file >= 0)
        unlink(path.c_str());       // its space returns when the program ends, however it ends
    return file >= 0;
}

static bool create_swap_file()
{
    // A limit on file sizes must look like a full disk, not end the program.
    std::signal(SIGXFSZ, SIG_IGN);

    bool created = false;
    for (const Volume& volume : writable_volumes()) {
        if (!created && !swap_volume_name.empty() && cut_text(volume.name, 31) == swap_volume_name)
            created = create_swap_file(volume.work_folder);
    }
    if (!created && !create_swap_file(user_cache_folder()))
        return false;
    swap_slot_count = 1;
    swap_slot_map.assign(1, 1);
    first_free_word = 0;
    return true;
}

bool grow_swap_file(int64_t tiles)
{
    if (!swap_file_is_open() && !create_swap_file())
        return false;
    const int64_t needed = tiles + 1;
    if (needed <= swap_slot_count)
        return true;
    if (needed > UINT32_MAX)
        return false;
    const int64_t size = swap_slot_count * swap_slot_size;
    int error = EINTR;      // retry when a signal interrupts
    while (error == EINTR)
        error = swap_file_calls.reserve(file, size, needed * swap_slot_size - size);
    if (error != 0) {
        // Give back the space of a failed reservation, or the disk stays full.
        [[maybe_unused]] const int result = ftruncate(file, size);
        return false;
    }
    swap_slot_count = uint32_t(needed);
    swap_slot_map.resize(needed / 64 + 1);
    return true;
}

bool shrink_swap_file()
{
    if (!swap_file_is_open())
        return false;
    constexpr uint32_t most_at_once = 1000;     // slots: so many bytes leave the disk within some milliseconds
    size_t last_word = swap_slot_map.size() - 1;
    while (swap_slot_map[last_word] == 0)       // slot 0 is never free
        --last_word;
    const uint32_t needed = uint32_t(last_word * 64 + std::bit_width(swap_slot_map[last_word]));
    const uint32_t count = swap_slot_count - std::min(swap_slot_count - needed, most_at_once);
    if (count == swap_slot_count || ftruncate(file, count * swap_slot_size) != 0)
        return false;
    swap_slot_count = count;
    swap_slot_map.resize(count / 64 + 1);
    return count > needed;
}

void delete_swap_file()
{
    if (!swap_file_is_open())
        return;
    close(file);
    file = -1;
    swap_slot_count = 0;
    swap_slot_map.clear();
}

uint32_t take_swap_slot()
{
    for (; first_free_word < swap_slot_map.size(); ++first_free_word) {
        uint64_t& word = swap_slot_map[first_free_word];
        const uint64_t slot = first_free_word * 64 + std::countr_one(word);
        if (word != UINT64_MAX && slot < swap_slot_count) {
            word |= word + 1;       // its lowest bit that was 0
            return uint32_t(slot);
        }
        if (slot >= swap_slot_count)
            break;
    }
    return swap_file_is_open() && grow_swap_file(swap_slot_count + 10) ? take_swap_slot() : 0;
}

void free_swap_slot(uint32_t slot)
{
    if (slot == 0 || slot >= swap_slot_count)
        return;
    swap_slot_map[slot / 64] &= ~(uint64_t(1) << slot % 64);
    first_free_word = std::min<size_t>(first_free_word, slot / 64);
}

// Moves one tile, also when the system hands it over in parts or fails now and then.
template <typename Byte, typename Call>
static bool move_slot(Call call, uint32_t slot, Byte* bytes)
{
    int attempts_left = 4;
    for (int64_t done = 0; done < tile_pixel_bytes;) {
        const ssize_t count = call(file, bytes + done, tile_pixel_bytes - done, slot * swap_slot_size + done);
        if (count > 0)
            done += count;
        else if ((count == 0 || errno != EINTR) && --attempts_left == 0)
            return false;
    }
    return true;
}

// The user hears of the first failure, not of each one while the disk is away.
static bool report_result(bool good, bool& failing)
{
    if (!good && !failing)
        disk_error_pending = true;
    failing = !good;
    return good;
}

bool write_tile_to_slot(uint32_t slot, const uint32_t* pixels)
{
    static bool failing = false;
    return report_result(move_slot(swap_file_calls.write, slot, reinterpret_cast<const char*>(pixels)), failing);
}

bool read_tile_from_slot(uint32_t slot, uint32_t* pixels)
{
    static bool failing = false;
    return report_result(move_slot(swap_file_calls.read, slot, reinterpret_cast<char*>(pixels)), failing);
}

}  // namespace canvora
