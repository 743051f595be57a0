#pragma once
#include "script/sessions/session_file.h"

#include <functional>

// What the store itself knows of its blocks and its header.

namespace canvora {

constexpr int session_thumbnail_size = 8 + 4 * session_thumbnail_pixels;    // a rectangle, then pixels
constexpr int thumbnails_in_block = 3;

inline int64_t block_offset(int number) { return int64_t(number) * session_block_size; }

int alloc_session_block(SessionFile& file);                  // its number, or 0: the file is full
void free_session_block(SessionFile& file, int number);
bool link_session_block(SessionFile& file, SessionBlock& block);
void free_linked_blocks(SessionFile& file, std::span<const SessionBlock> blocks);
void free_thumbnail(SessionFile& file, SessionEntry& entry);
inline uint32_t first_free_thumbnail(const SessionFile& file)
{
    return file.free_thumbnails.empty() ? 0 : file.free_thumbnails.back();
}

int read_session_header(SessionFile& file);         // 0, or the fault
bool write_session_header(SessionFile& file);       // shows no message on failure
std::vector<uint8_t> stored_session_header(const SessionFile& file);
uint32_t session_clock();                           // seconds since 1904 for SessionEntry::created, never 0

// Call before looking up what is to be changed. If another program has replaced, deleted or changed the file, what both
// have comes together again; only recordings that were written over have ended. False: nothing may be written.
bool renew_session_file(SessionFile& file);

// Perhaps with " (2)" at its end. `find` returns -1 for a name that is free.
std::string unused_session_name(std::string_view wanted, const std::function<int(std::string_view name)>& find);

}  // namespace canvora
