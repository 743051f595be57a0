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

// The paper that the user chose last, also in an earlier run: for pictures whose file tells none.
uint32_t usual_paper_color();

bool new_picture_dialog();              // false: cancelled
void run_new_file();                    // "New File"
// Makes what is chosen: a picture, or a movie where there are movies.
bool make_new_picture();

}  // namespace canvora
