#include "fileio/movies/frame_edits.h"

#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "platform/windows/cursors.h"
#include "script/recorder/resuming.h"

#include <algorithm>

namespace canvora {

constexpr int movie_depths_differ = 310, inserted_into_itself = 354, invalid_frame_range = 360;

// Frames that move up take the current one with them, so another frame comes into its place. A new one must
// be in the file before others can come behind it.
static bool begin_insertion(FrameStack& stack, int position)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    return position <= stack.current ? commit_current_frame(stack)
                                     : is_stored_frame(stack, stack.current) || save_current_frame(stack);
}

// A frame that stays keeps its pixels, objects and undo steps.
static bool end_edit(FrameStack& stack, bool another_frame)
{
    if (another_frame)
        return show_frame(stack, stack.current);
    refresh_layer_slots(stack);
    adjust_menus();
    checkpoint_wanted = true;           // after a crash, a file that is newer than the last one would count
    return true;
}

// The file grows first and the last frame moves first, so that a failure on the way loses no frame.
static bool open_gap(FrameStack& stack, int position, int count)
{
    const int old_count = stack.header.frames;
    if (!set_frame_count(stack, old_count + count))
        return false;
    for (int i = old_count - 1; i >= position; --i) {
        if (!read_frame(stack, i) || !write_frame(stack, i + count))
            return false;
    }
    return true;
}

// `pixel` counts in full color only; otherwise all bits are set.
static bool write_blank_frames(FrameStack& stack, int first, int count, uint32_t pixel)
{
    const std::span<uint8_t> bytes = buffered_frame(stack);
    if (stack.header.depth == FrameDepth::full_color)
        std::fill_n(stack.frame_buffer.get(), bytes.size() / 4, stack.header.big_endian ? __builtin_bswap32(pixel) : pixel);
    else
        std::ranges::fill(bytes, 255);
    for (int i = first; i < first + count; ++i) {
        if (!write_frame(stack, i))
            return false;
    }
    return true;
}

bool add_frames(FrameStack& stack, int count, int position)
{
    if (!begin_insertion(stack, position))
        return false;
    const bool added = open_gap(stack, position, count) && write_blank_frames(stack, position, count, blank_frame_pixel(stack));
    return end_edit(stack, position <= stack.current) && added;
}

// `read(index)` gets each frame into the buffer of `from`.
template <class Read> bool copy_frames(FrameFile& from, int count, Read&& read, FrameStack& to, int position)
{
    const std::span<uint8_t> copied = buffered_frame(from), written = buffered_frame(to);
    // Positions within a pixel are mirrored if the byte orders differ.
    const size_t mirror = from.header.big_endian == to.header.big_endian ? 0 : size_t(bytes_per_pixel(to.header.depth) - 1);
    for (int i = 0; i < count; ++i) {
        if (!read(i))
            return false;
        for (size_t at = 0; at < copied.size(); ++at)
            written[at] = copied[at ^ mirror];
        if (!write_frame(to, position + i))
            return false;
    }
    return true;
}

bool insert_movie(FrameStack& stack, const FileSpec& other_file, int position)
{
    if (same_file(other_file, stack.spec)) {
        show_message(inserted_into_itself);
        return false;
    }
    FrameStack* open = frame_stack_of_file(other_file);
    FrameFile closed;
    if (!open && !open_frame_file(closed, other_file, false))
        return false;
    FrameFile& other = open ? *open : closed;
    const bool same_size = other.header.height == stack.header.height && other.header.width == stack.header.width;
    if (!same_size || other.header.depth != stack.header.depth) {
        show_message(same_size ? movie_depths_differ : movie_sizes_differ);
        return false;
    }
    const int count = open ? shown_frame_count(*open) : other.header.frames;
    const auto read = [&](int index) { return open ? buffer_committed_frame(*open, index) : read_frame(other, index); };
    if (!begin_insertion(stack, position))
        return false;
    const bool inserted = open_gap(stack, position, count) && copy_frames(other, count, read, stack, position);
    return end_edit(stack, position <= stack.current) && inserted;
}

static bool is_range_of(const FrameStack& stack, int first, int count, int most)
{
    if (first >= 0 && count > 0 && count <= most && first + count <= shown_frame_count(stack))
        return true;
    show_message(invalid_frame_range);
    return false;
}

bool delete_frames(FrameStack& stack, int first, int count)
{
    if (!is_range_of(stack, first, count, shown_frame_count(stack) - 1))
        return false;
    mtb_set_cursor(get_cursor(busy_cursor));
    const int frames = stack.header.frames, stored = std::min(count, frames - first);      // a new one isn't in the file
    bool deleted = true;
    for (int i = first + stored; deleted && i < frames; ++i)
        deleted = read_frame(stack, i) && write_frame(stack, i - stored);
    deleted = deleted && (stored == 0 || set_frame_count(stack, frames - stored));
    if (!deleted && stack.header.frames == frames) {
        refresh_layer_slots(stack);     // some frames may be there twice now
        return false;
    }
    const bool current_is_deleted = stack.current >= first && stack.current < first + count;
    if (current_is_deleted)
        stack.current = std::min(first, stack.header.frames - 1);
    else if (stack.current >= first)
        stack.current -= count;
    if (!end_edit(stack, current_is_deleted))
        return false;
    follow_with_clone_movie(stack);
    return deleted;
}

bool erase_frames(FrameStack& stack, int first, int count)
{
    if (!is_range_of(stack, first, count, max_movie_frames))
        return false;
    mtb_set_cursor(get_cursor(busy_cursor));
    const bool current_is_erased = stack.current >= first && stack.current < first + count;
    if (current_is_erased && !commit_current_frame(stack))
        return false;
    const bool erased = write_blank_frames(stack, first, count, 0xFFFFFFFF);
    return end_edit(stack, current_is_erased) && erased;
}

}  // namespace canvora
