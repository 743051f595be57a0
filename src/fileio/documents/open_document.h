#pragma once
#include "fileio/documents/stored_paths.h"
#include "picture/document/cruiser.h"
#include "picture/pixels/pic.h"
#include "platform/files/files.h"

#include <cstdint>
#include <memory>
#include <string>

// The way from a file to a document in its window.

namespace canvora {

struct FileContents;
struct Picture;
struct PictureInfo;

constexpr int16_t native_format = 1;

struct FileFormat {
    uint32_t type;
    int16_t number;                     // stored in DocumentFile::format
    int type_text;                      // the format's name, in string list 1
    FileContents (*read)(const FileSpec& spec, FileRef file);
    PictureInfo (*read_info)(FileRef file);                 // no message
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
    PictureInfo (*read_info)(const FileSpec& spec);         // no message
};
// Null if it is no movie.
const MovieFormat* movie_format_of_type(uint32_t type);
const MovieFormat* movie_format_of_file(const FileSpec& spec);

// Pictures from the web often have the extension of another kind, so a file's first bytes count before its name.
// Returns 0 for some kinds that Canvora can't read.
uint32_t type_of_file(const FileSpec& spec);
// The name of the type's format, in string list 1. 0: none that can be read.
int type_text_of_type(uint32_t type);

// Tries whether the file can be opened, and tells its type. Returns false after a message.
bool get_openable_file_type(const FileSpec& spec, uint32_t& type);

// All read a picture but give it no window. Null after a message, or when the user stopped it.
// The first two are for those who want its pixels: no shapes are made of its paths, and outlines stay outlines.
FileContents read_document_file(const FileSpec& spec);
Owned<Picture> open_document_by_type(const FileSpec& spec);
// This is for a document that will be shown: asks what to do with its paths, unless `convert_paths` tells it, and gives
// the layout grid the spacing that the file has for it.
Owned<Picture> read_document_for_window(const FileSpec& spec, std::optional<ConvertPaths> convert_paths);

// Opens the file in a window in front of the others.
// was_open: its window only came to the front. The opening of a movie is not recorded.
enum class Opening { failed, was_open, opened, opened_movie };
Opening open_document_file(const FileSpec& spec, std::optional<ConvertPaths> convert_paths = {});

void run_open_command();                // "Open File"
void go_to_documents_folder();          // the next file dialog begins where the last document was, first at home
// The Open dialog for one picture. False when the user cancelled.
enum class DocumentChoice { any_format, native_only };      // the second has a folder of its own, that of the nozzles
bool choose_document(FileSpec& out, DocumentChoice choice = DocumentChoice::any_format);

// Adds the extension of a type. A name with another one keeps it, unless `force`: then the
// new one follows it.
void append_type_extension(std::string& name, uint32_t type, bool force = false);

}  // namespace canvora
