#pragma once
#include "platform/base/does_nothing.h"
#include "platform/base/geometry.h"
#include "platform/drawing/region.h"

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

// The toolbox's event queue. Every call takes new input from the desktop. Waiting for events
// and asking for button or pointer also bring what was drawn to the screen, so a tracking
// loop stays alive and visible; a redraw that asks in between still appears as a whole.
//
// However late the program asks, it sees the pointer as it was: the pointer stands still at
// a press or release that waits in the queue, and moves on when the program has taken it.

namespace canvora {

struct Window;

enum EventKind : uint16_t {
    null_event = 0, mouse_down = 1, mouse_up = 2, key_down = 3, auto_key = 5, update_event = 6,
    activate_event = 8, wheel_event = 10, os_event = 15,
};
constexpr uint16_t event_bit(EventKind kind) { return uint16_t(1 << kind); }
constexpr uint16_t every_event = 0xFFFF;

// Command is Ctrl, Option is Alt or AltGr, Control is Super.
enum Modifiers : uint16_t {
    active_flag = 0x0001,       // activate events: the window becomes active
    command_key = 0x0100, shift_key = 0x0200, caps_lock_key = 0x0400, option_key = 0x0800, control_key = 0x1000,
    chord_keys = 0x1B00,        // all but caps lock
};

// Key codes of physical keys, in the second byte of a key event's message. Modifier keys
// make no events; but Option, pressed and released alone, is a key_down: it opens the menus.
// With a button, the pointer or other modifiers it belongs to a tool.
enum KeyCode : uint8_t {
    key_return = 0x24, key_tab = 0x30, key_space = 0x31, key_backspace = 0x33, key_escape = 0x35,
    key_command = 0x37, key_shift = 0x38, key_caps_lock = 0x39, key_option = 0x3A, key_control = 0x3B,
    key_f1 = 0x7A, key_f2 = 0x78, key_f3 = 0x63, key_f4 = 0x76, key_f5 = 0x60, key_f6 = 0x61, key_f7 = 0x62,
    key_f8 = 0x64, key_f9 = 0x65, key_f10 = 0x6D, key_f11 = 0x67, key_f12 = 0x6F,
    key_home = 0x73, key_end = 0x77, key_page_up = 0x74, key_page_down = 0x79, key_delete = 0x75,
    key_left = 0x7B, key_right = 0x7C, key_down_arrow = 0x7D, key_up_arrow = 0x7E, key_enter = 0x4C,
};

// Characters of keys that type nothing.
enum KeyCharacter : uint8_t {
    char_home = 1, char_enter = 3, char_end = 4, char_backspace = 8, char_tab = 9, char_page_up = 11,
    char_page_down = 12, char_return = 13, char_function = 16, char_escape = 27, char_left = 28, char_right = 29,
    char_up = 30, char_down = 31, char_delete = 127,
};

// Messages of os_event. The second one has pen_end_eraser or nothing added.
constexpr uint32_t pointer_left_region = 0xFA000000;
constexpr uint32_t pen_end_changed = 0xFA00000C;
constexpr uint32_t pen_end_eraser = 0x30;

struct Event {
    uint16_t kind = null_event;
    uint32_t message = 0;       // keys: character below 128, key code in the next byte
    uint32_t when = 0;          // ticks
    Point where;                // global
    uint16_t modifiers = 0;
    Window* window = nullptr;   // update and activate events
    char32_t character = 0;     // keys: any character
    int16_t wheel_h = 0, wheel_v = 0;   // notches x 120; away from the user is positive
    uint32_t order = 0;         // arrival number, counted together with pointer reports
};

constexpr char32_t event_character(const Event& e) { return e.character ? e.character : e.message & 0xFF; }
constexpr uint8_t event_key_code(const Event& e) { return uint8_t(e.message >> 8); }

// Returns at an event or after `sleep` ticks; true for an event. A pointer that moves outside
// `region` (null: none) is an event too. Returns at once when the program is to quit.
bool mtb_wait_next_event(uint16_t mask, Event& out, uint32_t sleep, const Region* region);
// A null event still tells time, pointer and modifiers.
bool mtb_get_next_event(uint16_t mask, Event& out);
bool mtb_event_available(uint16_t mask, Event& out);    // looks without taking
const std::deque<Event>& mtb_get_event_queue();         // all that waits, oldest first
void mtb_flush_events(uint16_t mask, uint16_t stop_mask);
void mtb_post_event(uint16_t kind, uint32_t message, uint16_t modifiers = 0);   // as if the user had done it

bool mtb_still_down();                      // the button is held since the last press
void mtb_yield();                           // for loops that wait: sleeps shortly unless input comes
void mtb_get_mouse(Point& out);             // local to the current port
std::array<uint8_t, 16> mtb_get_keys();     // key k: bit k % 8 of byte k / 8
inline bool is_key_pressed(uint8_t key) { return key < 128 && mtb_get_keys()[key / 8] >> key % 8 & 1; }    // for drags
uint16_t current_modifiers();
uint32_t mtb_get_double_click_time();       // ticks
uint32_t mtb_get_caret_time();
void mtb_beep(int count);

// Brings what was drawn to the screen now, in the middle of long work.
void present_screen();

// Set when the program is to end. Every loop, modal ones too, returns when it sees it.
extern bool quit_requested;

// Suspend, resume (with "the clipboard changed"), dropped files and the frame's close box
// reach the program from here, between events: only from a call that also takes activate
// events, as the event loop and dialogs do. Work that looks for a key or a click in between
// is never surprised by a document that opens or closes. Files wait until no dialog is open.
struct AppHooks {
    void (*suspend)() = does_nothing;
    void (*resume)(bool clipboard_changed) = does_nothing;
    void (*open_files)(const std::vector<std::string>& paths) = does_nothing;
    void (*no_browser)(const std::string& page) = does_nothing;     // that could open it
    void (*close_request)() = [] { quit_requested = true; };
    void (*screen_resized)() = does_nothing;
    bool (*files_must_wait)() = [] { return false; };       // open_files is put off while this is true
};
extern AppHooks app_hooks;

}  // namespace canvora
