#pragma once
#include "picture/document/cruiser.h"
#include "picture/pixels/pic.h"
#include "platform/files/files.h"

#include <cstdint>
#include <memory>
#include <string>

// The way from a file to a document in its window.

namespace canvora {

struct MovieInfo;
struct Picture;

constexpr int16_t native_format = 1;

struct FileFormat {
    uint32_t type;
    int16_t number;                     // stored in DocumentFile::format
    int type_text;                      // the format's name, in string list 1
    Owned<Picture> (*read)(const FileSpec& spec, FileRef file);     // null after a message, or on a cancel
    bool (*read_size)(FileRef file, int& height, int& width);
    // If the format has previews: a picture of at most that many pixels a side, or null.
    std::unique_ptr<Pic> (*read_preview)(FileRef file, int longest_side) = nullptr;
};
// Null: none that can be read.
const FileFormat* format_of_type(uint32_t type);
const FileFormat* format_of_file(const FileSpec& spec);

// Movies open by themselves, and are never read as a picture.
struct MovieFormat {
    uint32_t type;
    int type_text;
    bool (*open)(const FileSpec& spec);                 // false after a message, or on a cancel
    bool (*read_info)(const FileSpec& spec, MovieInfo& info);
};
// Null if it is no movie.
const MovieFormat* movie_format_of_type(uint32_t type);
const MovieFormat* movie_format_of_file(const FileSpec& spec);

// Tries whether the file can be opened, and tells its type. Returns false after a message.
bool get_openable_file_type(const FileSpec& spec, uint32_t& type);

// Reads a picture but gives it no window. Null after a message, or when the user stopped it.
// Without the question of stored_paths.h no shapes are made, and outlines stay outlines.
Owned<Picture> open_document_by_type(const FileSpec& spec, bool ask_about_paths = false);

// Opens the file in a window in front of the others.
// was_open: its window only came to the front. The opening of a movie is not recorded.
enum class Opening { failed, was_open, opened, opened_movie };
Opening open_document_file(const FileSpec& spec);

void run_open_command();                // "Open File"
void go_to_documents_folder();          // the next file dialog begins where the last document was, first at home
// The Open dialog for one picture. False when the user cancelled.
enum class DocumentChoice { any_format, native_only };      // the second has a folder of its own, that of the nozzles
bool choose_document(FileSpec& out, DocumentChoice choice = DocumentChoice::any_format);

// Adds the extension of a type. A name with another one keeps it, unless `force`: then the
// new one follows it.
void append_type_extension(std::string& name, uint32_t type, bool force = false);

}  // namespace canvora
