#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// What the program tells the user: messages by number, alerts, and the progress of long
// work. Whoever finds a failure reports it once and returns it.

namespace canvora {

constexpr int16_t general_strings = 1;          // the string list of messages and progress titles
constexpr int16_t interface_strings = 400;      // the string list of default names and changing menu items
constexpr int16_t file_name_strings = 3;        // the string list of the names of the program's files
constexpr int not_enough_memory = 11;           // the message of every failed allocation
constexpr int no_memory_for_picture = 73, file_not_opened = 251;      // messages; the second takes a name

std::string untitled_name();                    // of what the user hasn't named yet

// Text `message` of string list 1 in the generic alert. All return the item hit.
int show_message(int message);                  // stop style
int show_note_message(int message);
int show_caution_message(int message);
// The same with names for ^1 to ^3 of the message's text.
int show_message_with(int message, std::string_view p1, std::string_view p2 = {}, std::string_view p3 = {});

// Reads the messages and their alert into memory, so that they can be shown when the disk fails.
void load_messages();

int show_alert_by_id(int16_t alert);            // note style
int show_stop_alert(int16_t alert);
int show_caution_alert(int16_t alert);

// For what plug-ins report and ask for: format `message` of string list 25 takes the code's characters; `text` is appended.
int show_code_message(int message, uint32_t code, std::string_view text = {});
uint32_t report_not_implemented(int message, uint32_t code, std::string_view routine);   // '!IMP'
void debug_message(std::string_view text);      // an inner fault; the program goes on
void debug_message_by_index(int index);         // of string list 32

// Fills %s and %d in order. Texts of resources never reach printf.
std::string fill_format(std::string_view format, std::initializer_list<std::string> values);

// The one flag by which the user stops long work. Command-period sets it; it stays until
// its owner clears it.
extern bool user_abort;
bool user_cancelled();                          // looks at waiting keys too

// One progress runs at a time; beginning another ends it. A deferred one shows its dialog
// only when the work turns out to be long.
void begin_progress(std::string_view title);
void begin_progress_ex(std::string_view title, bool deferred);
bool update_progress(int value);                // 0 to 0xFFFF; true when the user wants to stop
void end_progress();
extern bool progress_suppressed;                // while one operation is repeated over many frames

}  // namespace canvora
