#pragma once
#include "fileio/movies/frame_pixels.h"
#include "platform/files/files.h"

// How a movie comes into being, and becomes the current document. All return false, or null,
// after a message or on a cancel. No frame is recorded in a session.

namespace canvora {

struct FrameStack;
struct NewDocument;
struct PictureInfo;

constexpr int16_t new_movie_dialog = 169, open_movie_dialog = 170;

struct NewMovie {
    FileSpec file;
    int layer_count = 2;
    FrameDepth depth = FrameDepth::full_color;
};
void go_to_movie_folder();                      // the next file dialog begins where the last movie was
bool ask_new_movie_file(FileSpec& out);         // refuses the file of a movie that is open
bool movie_options_dialog(bool opening, NewMovie& movie);

// Makes the file and a new document, whose first frame is not stored yet. `frames` must fit on the disk.
FrameStack* begin_movie_document(const NewMovie& movie, const NewDocument& wanted, int frames);

bool new_movie_document(const NewDocument& wanted, int frames);     // "New"
bool make_movie_from_document(int frames);      // the current one becomes the first frame
bool open_frame_stack_document(const FileSpec& spec);

PictureInfo read_movie_info(const FileSpec& spec);          // for the preview of the Open dialog; no message

}  // namespace canvora
