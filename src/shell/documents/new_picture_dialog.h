#pragma once
#include "shell/documents/documents.h"

namespace canvora {

// What the user chose last, or a script. The dialog begins with it and stores it.
struct NewPictureChoice {
    NewDocument document = {960, 640};
    bool movie = false;
    int frames = 1;
};
extern NewPictureChoice new_picture_choice;

bool new_picture_dialog();              // false: cancelled
void run_new_file();                    // "New File"
// Makes what is chosen: a picture, or a movie where there are movies.
bool make_new_picture();

}  // namespace canvora
