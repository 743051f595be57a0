#pragma once
#include "fileio/formats/file_contents.h"
#include "picture/pixels/pic.h"
#include "platform/files/files.h"

// What the Open dialog and the browser show of a file before it is opened.

namespace canvora {

constexpr int thumbnail_side = 120;

// From the folder's file of thumbnails, or else from the file itself if its format allows it. Null when there is none.
std::unique_ptr<Pic> read_thumbnail(const FileSpec& file);
// Both draw into the current port. The first centers it in the box, or says that there is none.
void draw_thumbnail(Pic* thumbnail_or_null, const Rect& box);
void draw_file_preview(const FileSpec& file, const Rect& rect);

// Of a picture or a movie. Its size is 0 when the file can't be read.
PictureInfo read_picture_info(const FileSpec& file);

}  // namespace canvora
