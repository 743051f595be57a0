#pragma once

// An AVI file is never a document itself: its video is copied into a new movie.

namespace canvora {

struct FileSpec;
struct PictureInfo;

PictureInfo read_avi_info(const FileSpec& spec);        // no message

// Frames that were stored before a failure or a cancel stay in the movie. False after a message, or
// if the user gave no name.
bool import_avi_movie(const FileSpec& spec);

}  // namespace canvora
