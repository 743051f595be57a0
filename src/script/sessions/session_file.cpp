/*
 * Lets all holders of one session file share a single SessionFile, whose table of entries stays in
 * memory. Opening looks among the weak references first and otherwise reads the header; when the
 * last holder lets go, the destructor stores the header and closes the file. Functions that change
 * an entry work on the table and set `changed`. flush_session_header brings that to disk, after
 * renew_session_file has looked at what other programs did to the file.
 */
#include "script/sessions/session_file.h"

#include "foundation/dialogs/messages.h"
#include "platform/base/bytes.h"
#include "platform/base/time.h"
#include "script/sessions/session_blocks.h"

#include <algorithm>
#include <utility>

namespace canvora {

static constexpr int header_not_saved = 601;

// Weak, so that the list itself keeps no file open.
static std::vector<std::weak_ptr<SessionFile>>& open_files()
{
    static std::vector<std::weak_ptr<SessionFile>> files;
    return files;
}

// Never 0, since a `created` of 0 marks a free slot.
uint32_t session_clock() { return std::max(1u, mtb_date_to_seconds(mtb_get_time())); }

static std::shared_ptr<SessionFile> known_file(const FileSpec& spec)
{
    // Expired ones must go first: the loop uses what lock() gives without a test for null.
    std::erase_if(open_files(), [](const auto& file) { return file.expired(); });
    for (const auto& known : open_files()) {
        if (auto file = known.lock(); same_file(file->spec, spec))
            return file;
    }
    return nullptr;
}

bool session_file_is_open(const FileSpec& spec) { return known_file(spec) != nullptr; }

static FileResult open_locked(const FileSpec& spec, FileRef& file)
{
    const FileResult result = mtb_pb_open(spec, true, file);
    if (result != file_good || lock_file(file))
        return result;
    // Zeroed, so that nobody closes the reference a second time.
    mtb_pb_close(std::exchange(file, 0));
    return file_busy;
}

bool session_file_is_locked(const FileSpec& spec)
{
    const auto known = known_file(spec);
    FileRef file = 0;
    // A lock that this process holds through its own writable file doesn't count, and a file that
    // can't be opened counts as not locked.
    if ((known && known->writable) || mtb_pb_open(spec, false, file) != file_good)
        return false;
    const bool locked = !lock_file(file);
    mtb_pb_close(file);
    return locked;
}

std::shared_ptr<SessionFile> open_session_file(const FileSpec& spec, bool writable)
{
    if (auto file = known_file(spec)) {
        if (writable && !file->writable) {
            FileRef reopened = 0;
            if (open_locked(spec, reopened) != file_good)
                return nullptr;                         // it stays open for reading
            mtb_pb_close(file->file);
            file->file = reopened;
            if (read_session_header(*file) != 0)                // another process may have changed it meanwhile
                return nullptr;
            file->writable = true;
        }
        return file;
    }
    auto file = std::make_shared<SessionFile>();
    file->spec = spec;
    if ((writable ? open_locked(spec, file->file) : mtb_pb_open(spec, false, file->file)) != file_good)
        return nullptr;
    if (const int fault = read_session_header(*file)) {
        debug_message_by_index(fault);
        return nullptr;
    }
    // Set only now: while it is false, the destructor closes a file with a faulty header and
    // writes nothing.
    file->writable = writable;
    open_files().push_back(file);
    return file;
}

SessionFile::~SessionFile()
{
    if (file == 0)
        return;
    flush_session_header(*this);
    mtb_pb_close(file);
}

bool flush_session_header(SessionFile& file)
{
    // Renewal comes first, as it may put another file in place or set `changed`, which decides
    // whether write_session_header writes at all.
    if (renew_session_file(file) && write_session_header(file))
        return true;
    if (!file.failure_told)
        show_message_with(header_not_saved, file.spec.name);
    file.failure_told = true;
    return false;
}

bool create_session_file(const FileSpec& spec)
{
    FileInfo info;
    if (mtb_pb_get_file_info(spec, info) && info.size > 0)
        return false;
    return replace_file(new_file_path(spec), stored_session_header(SessionFile()));
}

// Entries

SessionEntry* get_session_entry(SessionFile& file, int slot)
{
    const bool used = slot >= 0 && slot < int(file.entries.size()) && file.entries[size_t(slot)].created != 0;
    return used ? &file.entries[size_t(slot)] : nullptr;
}

std::vector<int> used_session_entries(const SessionFile& file)
{
    std::vector<int> slots;
    for (size_t slot = 0; slot < file.entries.size(); ++slot) {
        if (file.entries[slot].created != 0)
            slots.push_back(int(slot));
    }
    return slots;
}

int find_session_entry(const SessionFile& file, std::string_view name)
{
    for (int slot : used_session_entries(file)) {
        if (file.entries[size_t(slot)].name == name)
            return slot;
    }
    return -1;
}

int open_session_entry_for_writing(SessionFile& file, std::string_view name)
{
    // Renewal can read the entries anew, so the slot is chosen after it.
    if (!file.writable || !renew_session_file(file))
        return -1;
    size_t slot = 0;
    while (slot < file.entries.size() && file.entries[slot].created != 0)
        ++slot;
    if (slot == size_t(file.capacity))
        return -1;
    if (slot == file.entries.size())
        file.entries.emplace_back();
    SessionEntry& entry = file.entries[slot];
    entry = {};
    entry.name = cut_text(name, 31);
    entry.flags = session_in_recording;
    entry.created = session_clock();
    file.changed = true;
    return int(slot);
}

void set_session_entry_name(SessionFile& file, int slot, std::string_view name)
{
    if (SessionEntry* entry = get_session_entry(file, slot)) {
        entry->name = cut_text(name, 31);
        file.changed = true;
    }
}

void delete_session_entry(SessionFile& file, int slot)
{
    SessionEntry* entry = get_session_entry(file, slot);
    if (!entry || !file.writable)
        return;
    // Both need the entry's blocks and thumbnail, so it is cleared after them.
    free_linked_blocks(file, entry->blocks);
    free_thumbnail(file, *entry);
    *entry = {};
    file.changed = true;
    // Only free slots at the end go, so the others keep their numbers: with 0 and 3 in use,
    // deleting 3 leaves one entry, deleting 0 leaves four.
    while (!file.entries.empty() && file.entries.back().created == 0)
        file.entries.pop_back();
}

}  // namespace canvora
