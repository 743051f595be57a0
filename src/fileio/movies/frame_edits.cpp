#include "fileio/movies/frame_edits.h"

#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/messages.h"
#include "platform/windows/cursors.h"

#include <algorithm>

namespace canvora {

constexpr int movie_depths_differ = 310, inserted_into_itself = 354, invalid_frame_range = 360;

static bool begin_edit(FrameStack& stack)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    return commit_current_frame(stack);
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
    if (!begin_edit(stack))
        return false;
    const bool added = open_gap(stack, position, count) && write_blank_frames(stack, position, count, blank_frame_pixel(stack));
    return show_frame(stack, stack.current) && added;
}

static bool copy_frames(FrameFile& from, FrameStack& to, int position)
{
    const std::span<uint8_t> read = buffered_frame(from), written = buffered_frame(to);
    // Positions within a pixel are mirrored if the byte orders differ.
    const size_t mirror = from.header.big_endian == to.header.big_endian ? 0 : size_t(bytes_per_pixel(to.header.depth) - 1);
    for (int i = 0; i < from.header.frames; ++i) {
        if (!read_frame(from, i))
            return false;
        for (size_t at = 0; at < read.size(); ++at)
            written[at] = read[at ^ mirror];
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
    if (FrameStack* open = frame_stack_of_file(other_file); open && !commit_current_frame(*open))
        return false;
    FrameFile other;
    if (!open_frame_file(other, other_file, false))
        return false;
    const bool same_size = other.header.height == stack.header.height && other.header.width == stack.header.width;
    if (!same_size || other.header.depth != stack.header.depth) {
        show_message(same_size ? movie_depths_differ : movie_sizes_differ);
        return false;
    }
    if (!begin_edit(stack))
        return false;
    const bool inserted = open_gap(stack, position, other.header.frames) && copy_frames(other, stack, position);
    return show_frame(stack, stack.current) && inserted;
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
    if (!is_range_of(stack, first, count, shown_frame_count(stack) - 1) || !begin_edit(stack))
        return false;
    bool deleted = true;
    for (int i = first + count; deleted && i < stack.header.frames; ++i)
        deleted = read_frame(stack, i) && write_frame(stack, i - count);
    deleted = deleted && set_frame_count(stack, stack.header.frames - count);
    if (deleted && stack.current >= first)
        stack.current = std::max(stack.current - count, first);
    stack.current = std::min(stack.current, stack.header.frames - 1);
    if (!show_frame(stack, stack.current))
        return false;
    follow_with_clone_movie(stack);
    return deleted;
}

bool erase_frames(FrameStack& stack, int first, int count)
{
    if (!is_range_of(stack, first, count, max_movie_frames) || !begin_edit(stack))
        return false;
    const bool erased = write_blank_frames(stack, first, count, 0xFFFFFFFF);
    return show_frame(stack, stack.current) && erased;
}

}  // namespace canvora
