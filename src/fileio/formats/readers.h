#pragma once
#include "picture/document/cruiser.h"
#include "platform/files/files.h"

// The picture files of other programs.
//
// A reader returns a document without a window. It returns null after a message, or when the user
// stopped it. An information reader looks only at the header, shows no message, and returns false
// when that tells no size. The file stays the caller's.

namespace canvora {

struct Picture;

Owned<Picture> read_bmp_file(const FileSpec& spec, FileRef file);
Owned<Picture> read_pcx_file(const FileSpec& spec, FileRef file);
Owned<Picture> read_targa_file(const FileSpec& spec, FileRef file);     // alpha becomes the selection
Owned<Picture> read_gif(const FileSpec& spec, FileRef file);            // all but the transparent color is selected
Owned<Picture> read_tiff(const FileSpec& spec, FileRef file);           // alpha becomes a stored mask
Owned<Picture> read_pict_file(const FileSpec& spec, FileRef file);      // the same
Owned<Picture> read_jpeg(const FileSpec& spec, FileRef file);

bool read_bmp_info(FileRef file, int& height, int& width);
bool read_pcx_info(FileRef file, int& height, int& width);
bool read_targa_info(FileRef file, int& height, int& width);
bool read_gif_info(FileRef file, int& height, int& width);
bool read_tiff_info(FileRef file, int& height, int& width);
bool read_pict_info(FileRef file, int& height, int& width);
bool read_jpeg_info(FileRef file, int& height, int& width);

}  // namespace canvora
