#pragma once
#include "fileio/formats/file_contents.h"
#include "platform/files/files.h"

// The picture files of other programs.
//
// An information reader looks only at the header and shows no message. The file stays the caller's.

namespace canvora {

FileContents read_bmp_file(const FileSpec& spec, FileRef file);
FileContents read_pcx_file(const FileSpec& spec, FileRef file);
FileContents read_targa_file(const FileSpec& spec, FileRef file);     // alpha becomes the selection
FileContents read_gif(const FileSpec& spec, FileRef file);            // all but the transparent color is selected
FileContents read_tiff(const FileSpec& spec, FileRef file);           // alpha becomes a stored mask
FileContents read_pict_file(const FileSpec& spec, FileRef file);      // the same
FileContents read_jpeg(const FileSpec& spec, FileRef file);

PictureInfo read_bmp_info(FileRef file);
PictureInfo read_pcx_info(FileRef file);
PictureInfo read_targa_info(FileRef file);
PictureInfo read_gif_info(FileRef file);
PictureInfo read_tiff_info(FileRef file);
PictureInfo read_pict_info(FileRef file);
PictureInfo read_jpeg_info(FileRef file);

}  // namespace canvora
