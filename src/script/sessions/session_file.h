#pragma once
#include "platform/files/files.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A session file holds many recorded sessions side by side, each with a name and perhaps a
// small picture. Its header, kept in memory while the file is open, tells which blocks of
// 64 KB belong to whom. Blocks that the header on disk still names are never overwritten,
// so a crash costs at most what was not stored yet. What is damaged when a file is opened
// is left out; the rest of it can be used. Main thread only.

namespace canvora {

constexpr int session_block_size = 65536;
constexpr int session_thumbnail_side = 64;
constexpr int session_thumbnail_pixels = session_thumbnail_side * session_thumbnail_side;

enum SessionFlag : uint16_t {
    automatic_session = 1,              // deleted after session_keep_days
    session_in_recording = 0x100,
    crashed_session = 0x200,            // of a run that didn't end by Quit
    edited_session = 0x400,             // its steps don't lie any more where they were recorded
};

struct SessionBlock {
    uint16_t link = 0;                  // its place in the header's table of links
    uint16_t number = 0;                // it lies in the file at number x 64 KB
};

struct SessionEntry {
    std::string name;                   // at most 31 bytes
    uint16_t flags = 0;
    uint32_t created = 0;               // seconds since 1904; 0: the slot is free
    int64_t length = 0;                 // bytes
    int64_t stored_length = 0;          // bytes that are on disk; always whole tokens
    std::vector<SessionBlock> blocks;
    std::vector<uint8_t> tail;          // while recording: the bytes after the last full block
    uint32_t thumbnail = 0;             // offset in the file; 0 if none
    bool overwritten = false;           // by another program, while it was recorded: all of it is gone
};

struct SessionFile {
    FileSpec spec;
    FileRef file = 0;
    bool writable = false;
    std::vector<SessionEntry> entries;  // by slot, to the last used one
    std::vector<uint8_t> header_on_disk;        // as it was last read or written here
    bool changed = false;               // entries differ from the header on disk
    bool failure_told = false;          // the user has seen that the header could not be written

    // The header's parts, in bytes from its start.
    int header_blocks = 1;
    int directory = 30, capacity = 796;
    int link_table = 41422, link_count = 3980;

    std::vector<bool> links_taken, blocks_taken;
    std::vector<uint16_t> freed_blocks; // not to be reused yet: the header on disk still names them

    std::vector<uint32_t> free_thumbnails;  // offsets of unused thumbnail places; the head of their chain is last

    SessionFile() = default;
    SessionFile(const SessionFile&) = delete;
    SessionFile& operator=(const SessionFile&) = delete;
    ~SessionFile();                     // stores the header
};

// A file stays open as long as anyone holds it; opening it again gives the same one. Null
// when it can't be opened or, after a message, is not a session file.
std::shared_ptr<SessionFile> open_session_file(const FileSpec& spec, bool writable);
bool session_file_is_open(const FileSpec& spec);
// Only one process may have a file open for writing. Returns true when another one has.
bool session_file_is_locked(const FileSpec& spec);
// Creates an empty session file. Refuses to replace a file that is not empty.
[[nodiscard]] bool create_session_file(const FileSpec& spec);
// Writes the header if `entries` changed. A failure is reported once and tried again next
// time; for the script library that is the next idle moment.
bool flush_session_header(SessionFile& file);

// Entries by slot. Asking for one that isn't there returns null, -1, false or does nothing.
SessionEntry* get_session_entry(SessionFile& file, int slot);
std::vector<int> used_session_entries(const SessionFile& file);     // as lists show them
int find_session_entry(const SessionFile& file, std::string_view name);     // the first of that name
void set_session_entry_name(SessionFile& file, int slot, std::string_view name);
void delete_session_entry(SessionFile& file, int slot);
// Copies an entry with its thumbnail, replacing one of that name. On failure `to` is unchanged.
[[nodiscard]] bool copy_session_entry(SessionFile& from, int slot, SessionFile& to, std::string_view name);

// A new entry takes data until it is ended. All of it can be read at once; it reaches the
// disk block by block, and when it is stored. When that fails, these return false and the
// session has ended with its last whole token on disk.
int open_session_entry_for_writing(SessionFile& file, std::string_view name);        // -1: all slots are taken
[[nodiscard]] bool write_session_data(SessionFile& file, int slot, std::span<const uint8_t> whole_tokens);
[[nodiscard]] bool store_session(SessionFile& file, int slot);
bool end_session(SessionFile& file, int slot);                      // stores it first

int64_t read_session(SessionFile& file, int slot, int64_t offset, std::span<uint8_t> out);  // returns the bytes read
// Puts `bytes` in the place of `count` others and stores them. False: nothing has changed.
[[nodiscard]] bool replace_in_session(SessionFile& file, int slot, int64_t offset, int64_t count, std::span<const uint8_t> bytes);

// Thumbnails have 64 x 64 pixels, 0x00RRGGBB.
bool draw_session_thumbnail(std::span<uint32_t, session_thumbnail_pixels> pixels);      // false without a current document
bool read_session_thumbnail(SessionFile& file, int slot, std::span<uint32_t, session_thumbnail_pixels> pixels);
bool store_session_thumbnail(SessionFile& file, int slot, std::span<const uint32_t, session_thumbnail_pixels> pixels);

}  // namespace canvora
