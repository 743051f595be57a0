#pragma once
#include <string>
#include <string_view>

// F1 to F12 run a command each, and another one with Shift. The user assigns them; they are
// kept in the preferences.

namespace canvora {

constexpr int function_key_count = 12;

struct FunctionKey {
    std::string text;           // as its menu item read
    std::string command;        // empty: none
};
extern FunctionKey function_keys[function_key_count][2];       // second: with Shift

void load_function_keys();
bool save_function_keys();      // false after a message

// True when it ran something. A command whose menu item is off now stays off.
bool run_function_key(int key, bool shift);     // key from 1
bool run_command_by_key(std::string_view command, uint16_t modifiers = 0);    // for other keys that stand for one

void run_function_keys_dialog();
void register_function_key_commands();

}  // namespace canvora
