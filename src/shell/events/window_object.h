#pragma once
#include "foundation/basics/list.h"
#include "platform/windows/windows.h"

// What the program knows of each of its windows: a record with a fixed table of
// operations that the event loop calls. All of them form one ring behind a head. Its order
// decides who gets idle time first and how mouse regions add up.
//
// The kind of window that owns a record makes it, fills it with init_window_object,
// attaches it to its window, and frees it after detaching.

namespace canvora {

// A class carries the bits of its bases too.
enum WindowClass : uint32_t {
    ring_class = 1,             // every window object
    window_class = 2,
    floating_class = 4,
    document_class = 8,
    modeless_dialog_class = 16,
    color_set_class = 0x20000,
    frame_stack_class = 0x100000,
    palette_class = 0x80000000,
};

enum class MouseRegionUse {
    none,
    exclude,        // the region left in `region` (local) needs its own cursor: wake when the pointer enters it
    whole,          // the region (local) is the mouse region
};

struct WindowObject : ListLink {
    uint32_t class_bits = 0;
    Window* window = nullptr;
    WindowObject* next_of_window = nullptr;     // several may share a window
    bool visible = false;
    bool wants_idle = false;

    void (*attach)(WindowObject* self, Window* window) = nullptr;
    void (*detach)(WindowObject* self) = nullptr;
    int (*idle)(WindowObject* self, Event& event) = nullptr;    // returns the ticks it can sleep
    void (*update)(WindowObject* self, Event& event) = nullptr;
    void (*activate)(WindowObject* self, Event& event) = nullptr;
    void (*click)(WindowObject* self, Event& event) = nullptr;
    void (*mouse_up)(WindowObject* self, Event& event) = nullptr;
    void (*wheel)(WindowObject* self, Event& event) = nullptr;
    void (*adjust_cursor)(WindowObject* self, Event& event) = nullptr;
    MouseRegionUse (*mouse_region)(WindowObject* self, Point local, bool under_mouse, Region& region) = nullptr;
    void (*close)(WindowObject* self) = nullptr;
    void (*drag)(WindowObject* self, Event& event) = nullptr;
    void (*grow)(WindowObject* self, Event& event) = nullptr;
    void (*zoom)(WindowObject* self, bool out) = nullptr;

    // Floating windows.
    int16_t menu_id = 0, menu_item = 0;         // the item that shows and hides it; 0 if none
    bool shown_before_hiding = false;           // Show Palettes will bring it back
    void (*set_visible)(WindowObject* self, bool show) = nullptr;   // keeps the window order
    void (*toggle_shown)(WindowObject* self) = nullptr;

    // Modeless dialogs.
    void (*item_hit)(WindowObject* self, int item, Event& event) = nullptr;
};

extern ListLink window_ring;                    // head of all window objects
extern WindowObject* last_click_object;         // took the last mouse down, gets the mouse up

// Fills the operations of a class. Features add the classes of their own windows.
void init_window_object(WindowObject* object, uint32_t window_class_bit);
void register_window_class(uint32_t window_class_bit, uint32_t base, void (*fill)(WindowObject*));

inline bool window_object_is_class(const WindowObject* object, uint32_t bits) { return object->class_bits & bits; }
WindowObject* window_object_of(const Window* window);   // null for windows without one: alerts, dialogs
bool is_document_window(const Window* window);
bool is_floating_window(const Window* window);
Window* first_document_window();                // the frontmost
Window* last_floating_window();                 // a document window that opens lies beneath it; null without one

void select_window_object(Window* window);      // brings it to the front
void select_document_window(Window* window);    // the same for documents, below floating windows
void move_object_to_front(WindowObject* self);  // moves it to the second place of the ring; the first stays

// The operations that classes share.
void attach_window_object(WindowObject* self, Window* window);
void attach_document_window_object(WindowObject* self, Window* window);
void detach_window_object(WindowObject* self);
void hide_floating_window(WindowObject* self);
void toggle_floating_window(WindowObject* self);

}  // namespace canvora
