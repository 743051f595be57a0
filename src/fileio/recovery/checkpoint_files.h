#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The files of checkpoints. Each run has a folder beside its script library, which only the user can read. There
// "Picture N.RIF" is a copy of a picture, "Tip N" one of the captured dab, and "List N" names the copies of one
// checkpoint. Numbers are never used again, so a crash while files are written harms none that counts.

namespace canvora {

struct ByteReader;
struct ByteWriter;
struct SessionFile;

struct StoredPicture {
    uint32_t copy = 0;                  // its number
    std::string path;                   // of the picture's own file, or the name that it has without one
    int64_t file_time = 0;              // when that file was changed last; 0: it isn't the picture's file
    bool changed = false;               // since it was saved
    bool incomplete = false;            // as in DocumentFile
    int16_t format = 0;

    std::string movie;                  // the path of its file, if the picture shows a frame of one
    int64_t movie_time = 0;             // when that was changed last
    int32_t frame = 0;
    uint8_t movie_layers = 0;

    std::vector<uint8_t> state;         // see document_state.h
};

struct Checkpoint {
    int64_t position = 0;               // of the step that follows, in the run's session
    int32_t current = -1, clone_source = -1;    // indices; -1: none
    std::optional<int32_t> clone_movie_frame;   // see frame_navigation.h
    std::vector<StoredPicture> pictures;        // in the order in which they were opened
    std::vector<uint8_t> settings;      // tokens that choose brush, colors and so on
    uint32_t clipboard = 0;             // its copy; 0: it was empty
    std::vector<uint8_t> wand_run;      // see magic_wand.h
    uint32_t captured_dab = 0;          // its copy; 0: nothing was captured
    std::vector<uint8_t> brush_progress;        // see brush_state.h
};

// All folders end in '/'.
std::string checkpoints_of_library(const SessionFile& library);
std::string checkpoint_folder(const SessionFile& library, int slot);
std::string copy_path(const std::string& folder, uint32_t number);
std::string list_path(const std::string& folder, uint32_t number);
std::string tip_path(const std::string& folder, uint32_t number);

// Other files than pictures end with a check value. Nothing is read from one that is damaged.
[[nodiscard]] bool write_checked_file(const std::string& path, std::vector<uint8_t> bytes);
std::optional<std::vector<uint8_t>> read_checked_file(const std::string& path);

std::vector<std::string> names_in(const std::string& folder);       // as far as it can be read; not in order
[[nodiscard]] bool write_checkpoint(const std::string& folder, uint32_t number, const Checkpoint& checkpoint);
std::optional<Checkpoint> read_checkpoint(const std::string& folder, uint32_t number);      // nothing: it is damaged
std::vector<uint32_t> stored_checkpoints(const std::string& folder);        // the newest first

void write_i64(ByteWriter& out, int64_t value);
int64_t read_i64(ByteReader& in);

int64_t file_time(const std::string& path);         // in units of the disk; 0: there is no such file

}  // namespace canvora
