#pragma once
#include "platform/files/files.h"

#include <string>
#include <string_view>
#include <vector>

// A look is a brush with all its settings and materials, kept as a short script. Three resources of the
// library share its name: the script, a picture, and the sample stroke that the picture shows. Until the
// user opens another library, the preferences file is the library.

namespace canvora {

void open_default_look_library();       // also takes the sample stroke of the last run
void save_sample_stroke();              // into the preferences, at Quit
bool open_brush_look_file(const FileSpec& file);        // false after a message; the old library stays open

std::vector<std::string> brush_look_names();
int current_brush_look_index();         // -1: the brush is no look, or was changed since
bool select_brush_look_by_name(std::string_view name);  // false after a message
void follow_new_look_name(std::string_view name, std::string_view new_name);    // in the open library

// Adds the picture and the sample stroke to the script of that id. Returns false after a message.
bool store_brush_look_picture(int id, const std::string& name);

// To be called after a change of the brush or the paper: it is then no longer the look that was chosen.
void deselect_brush_look();

void register_look_library();
void register_look_editor();

}  // namespace canvora
