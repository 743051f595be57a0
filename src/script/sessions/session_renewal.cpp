#include "script/sessions/session_blocks.h"

#include <algorithm>
#include <chrono>
#include <utility>

// Other programs may replace, delete or write over a session file while it is open, and a run records into it all
// the time. Slots of recordings never change, since others hold them.

namespace canvora {

namespace {

using Clock = std::chrono::steady_clock;

bool has_session(const SessionFile& file, const SessionEntry& wanted)
{
    return std::ranges::any_of(file.entries, [&](const SessionEntry& entry) {
        return entry.created == wanted.created && entry.name == wanted.name && entry.length == wanted.length;
    });
}

// Both files keep all that they have.
void add_sessions_of(SessionFile& other, SessionFile& file)
{
    for (const int slot : used_session_entries(other)) {
        const SessionEntry& entry = *get_session_entry(other, slot);
        const std::string name =
            unused_session_name(entry.name, [&](std::string_view taken) { return find_session_entry(file, taken); });
        if (has_session(file, entry) || !copy_session_entry(other, slot, file, name))
            continue;
        SessionEntry& copy = *get_session_entry(file, find_session_entry(file, name));
        copy.flags = entry.flags;
        copy.created = entry.created;
        file.changed = true;
    }
}

bool copy_whole_file(FileRef from, const std::string& path)
{
    FileRef to;
    if (open_replacement(path, to) != file_good)
        return false;
    std::vector<uint8_t> piece(1 << 20);
    FileResult result = file_good;
    for (int64_t offset = 0; result == file_good;) {
        int64_t count = 0;
        result = mtb_pb_read(from, offset, piece, count);
        if (mtb_pb_write(to, offset, std::span(piece).first(size_t(count))) != file_good)
            result = file_disk_full;
        offset += count;
    }
    if (result == file_end)
        return mtb_pb_close(to) == file_good;
    discard_file(to);
    return false;
}

// The reference still reads the old file, which has lost its name.
void put_file_back(SessionFile& file)
{
    static Clock::time_point next_try;          // a full disk would be asked at every idle moment
    const std::string path = new_file_path(file.spec);
    if (Clock::now() < next_try)
        return;
    next_try = Clock::now() + std::chrono::minutes(1);
    SessionFile other;
    const bool is_replaced = open_file(path, false, other.file) == file_good && read_session_header(other) == 0;
    FileRef back = 0;
    if (!copy_whole_file(file.file, path) || open_file(path, true, back) != file_good)
        return;
    (void)lock_file(back);
    mtb_pb_close(std::exchange(file.file, back));
    next_try = {};
    if (is_replaced)
        add_sessions_of(other, file);
}

// Cut off with the end of the file. What is still in `tail` will be written again.
bool lacks_recorded_blocks(const SessionFile& file)
{
    int64_t size = 0;
    mtb_pb_get_eof(file.file, size);
    return std::ranges::any_of(file.entries, [&](const SessionEntry& entry) {
        const auto stored = std::span(entry.blocks).first((size_t(entry.length) - entry.tail.size()) / session_block_size);
        return entry.flags & session_in_recording && std::ranges::any_of(stored, [&](const SessionBlock& block) {
            return block_offset(block.number + 1) > size;
        });
    });
}

// A touch, or the same bytes written again, changes the time of the file and nothing else.
bool has_other_content(const SessionFile& file)
{
    std::vector<uint8_t> header(file.header_on_disk.size());
    int64_t count = 0;
    return mtb_pb_read(file.file, 0, header, count) != file_good || header != file.header_on_disk || lacks_recorded_blocks(file);
}

// What was recorded is gone with the blocks that it lay in. The places of recordings stay, ended and empty.
bool take_new_content(SessionFile& file)
{
    std::vector<std::pair<size_t, SessionEntry>> ended;
    for (size_t slot = 0; slot < file.entries.size(); ++slot) {
        SessionEntry& entry = file.entries[slot];
        if (!(entry.flags & session_in_recording))
            continue;
        entry.overwritten = true;
        ended.push_back({slot, {.name = entry.name, .flags = uint16_t(entry.flags & ~session_in_recording),
                                .created = entry.created, .blocks = {}, .tail = {}, .overwritten = true}});
    }
    if (read_session_header(file) != 0)
        return false;
    for (auto& [slot, entry] : ended) {
        file.entries.resize(std::max(file.entries.size(), slot + 1));
        const SessionEntry there = std::exchange(file.entries[slot], std::move(entry));
        if (there.created == 0)
            continue;
        const auto free = std::ranges::find(file.entries, 0u, &SessionEntry::created);
        (free == file.entries.end() ? file.entries.emplace_back() : *free) = there;
    }
    file.freed_blocks.clear();
    file.changed = true;
    return write_session_header(file);
}

}  // namespace

bool renew_session_file(SessionFile& file)
{
    if (!file.writable)
        return true;
    const FileOnDisk state = file_on_disk(file.file);
    if (state == FileOnDisk::overwritten && has_other_content(file))
        return take_new_content(file);
    if (state == FileOnDisk::overwritten)
        file.changed = true;            // the next write makes the new time known
    else if (state != FileOnDisk::same)
        put_file_back(file);
    return true;
}

}  // namespace canvora
