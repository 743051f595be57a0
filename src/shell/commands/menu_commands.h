#pragma once
#include "platform/controls/menus.h"

#include <cstdint>

// Menu choices, and the states in which menus are off.

namespace canvora {

struct CommandControl;
struct Dialog;
struct Event;

// Runs the command of a chosen item. A choice of {0, 0} only takes the highlight off.
void do_menu_command(MenuChoice choice, uint16_t modifiers, CommandControl* control = nullptr);

void update_menus();                    // enables, checks and names the items, if adjust_menus asked for it

void set_menus_modal(bool on);          // while a script or a movie plays
bool menus_modal();                     // they are off: by that call, or beneath a dialog
void restrict_menus_for_net_session(bool on);       // while one paints over a network and another has the floor

// A dialog lets the user point out a command: choices are handed to it and run nothing.
// Null ends that.
void capture_menu_choices(void (*captured)(MenuChoice choice));
bool menu_choices_are_captured();
bool menu_capture_filter(Dialog* dialog, Event& event, int& item);      // for that dialog: Alt and F10 open the menus
std::string lasting_item_text(const MenuItem& item);    // its text; a fixed one for those that name the last step

}  // namespace canvora
