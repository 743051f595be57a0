#pragma once
#include "platform/drawing/drawing.h"
#include "platform/windows/events.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>

// Windows inside the frame. Each keeps its own pixels, so moving or uncovering one never
// asks for a redraw; update events come only from what the program itself invalidated,
// and from new or larger windows. Floating windows stay above documents, dialogs and plain
// boxes above all.
//
// The window that the user works in is the frontmost one that doesn't float. When another
// one takes its place, both get activate events. Dialogs are highlighted by themselves, a
// document window by the program, which also draws scroll bars and cells into it.

namespace canvora {

struct Control;

enum WindowProc : int16_t {
    plain_box = 3, document_proc = 8,           // with grow and zoom box
    dialog_proc = 1, movable_dialog_proc = 5,
    palette_proc = 48, palette_zoom_proc = 56,
};

// Where a window belongs: its content's corner, told from the edges of the screen that it goes with.
struct WindowHome {
    bool at_right = false, at_bottom = false;
    int16_t h = 0, v = 0;               // from the left or right edge, and from the top or bottom
};

struct Window : Port {
    virtual ~Window() = default;    // dialogs are larger records

    int16_t proc = document_proc;
    int16_t kind = 8;               // 2 dialogs, 8 and above the program's; negative: the toolbox's own
    std::string title;
    bool visible = false, highlighted = false, floating = false;
    bool has_close_box = false, zoomed = false;
    // What others don't cover; global. For the pointer, not for drawing: covered parts keep
    // their pixels too, so an update draws all that is invalid.
    Region visible_region;
    Region update_region;           // invalid, local
    Rect user_frame, standard_frame;    // content rectangles the zoom box switches between; global
    // While `origin` is `pushed_to`, the window stands there for lack of room, and goes back to
    // `home` when there is room. See home_of.
    WindowHome home;
    Point pushed_to;
    // The same for documents and dialogs, by their contents; global. See fit_on_screen.
    Rect chosen_place, fitted_place;
    void* ref_value = nullptr;      // for the caller's use; values below 256 are numbers, not pointers
    std::vector<Control*> controls; // topmost last
    PixMap content;                 // its pixels
    std::array<Region, 2> marks;    // by WindowMark; local. See show_window_mark.
    PixMap title_bar;               // drawn by the toolbox
};

// `bounds` is the content in global coordinates. Behind null: in front of all of its kind.
// `record` is filled and kept instead of a plain Window: for dialogs, which carry more.
Window* mtb_new_window(const Rect& bounds, std::string_view title, bool visible, int16_t proc, Window* behind,
                       bool close_box, void* ref_value, std::unique_ptr<Window> record = nullptr);
void mtb_close_window(Window* window);          // frees its controls too

// Front to back.
const std::vector<Window*>& window_list();
Window* mtb_front_window();
bool dialog_is_open();                          // floating dialogs don't count

void mtb_show_window(Window* window);
void mtb_hide_window(Window* window);                   // keeps its place in the order
void mtb_show_hide_window(Window* window, bool show);   // keeps the order
void mtb_set_window_title(Window* window, std::string_view title);
void mtb_move_window(Window* window, int h, int v, bool to_front);
// Whoever moves a window gives it a new home; pushing it, or sending it home, doesn't.
WindowHome home_of(const Window& window);
WindowHome home_of(const Rect& content, const Rect& screen);
Point corner_on_screen(const WindowHome& home);
void push_window(Window& window, int h, int v);
void send_home(Window& window, const WindowHome& home);     // as near as the screen has room for all of it
void mtb_size_window(Window* window, int width, int height, bool update);
void mtb_zoom_window(Window* window, int part, bool to_front);  // 7 user frame, 8 standard frame

enum WindowPart {
    in_nothing = 0, in_menu_bar = 1, in_content = 3, in_drag = 4, in_grow = 5, in_go_away = 6, in_zoom_in = 7,
    in_zoom_out = 8,
};
int mtb_find_window(Point global, Window*& out);
void mtb_drag_window(Window* window, Point start, const Rect& limit);
// New size, or 0 x 0 when it did not change. Limits: smallest height and width, then largest.
struct WindowSize { int height = 0, width = 0; };
WindowSize mtb_grow_window(Window* window, Point start, const Rect& limits);
// Drags an outline. False when released outside `limit` grown by `slop`.
enum class DragAxis { both, horizontal, vertical };
bool mtb_drag_gray_region(const Region& outline, Point start, const Rect& limit, const Rect& slop, DragAxis axis,
                          int& dh, int& dv);
// The outline of such a drag, as long as the program tracks it itself; global.
void show_drag_outline(const Region& outline);
void hide_drag_outline();
// Marks that come and go invert what lies beneath them, only on the screen: drawing into the window can't spoil them, and
// they leave nothing behind. Local; an empty region takes the mark away.
enum class WindowMark { caret, clone_source };
void show_window_mark(Window& window, WindowMark mark, const Region& area);
bool mtb_track_go_away(Window* window, Point start);
bool mtb_track_box(Window* window, Point start, int part);

void mtb_select_window(Window* window);         // to the front, highlighted, with activate events
void mtb_bring_to_front(Window* window);
void mtb_send_behind(Window* window, Window* behind);   // so that it opens beneath the palettes
void mtb_highlight_window(Window* window, bool on);
void mtb_set_floating_window(Window* window);           // from now on it lies above documents

// The corner of a document window and the lines of its scroll bar strips.
void mtb_draw_grow_icon(Window* window);

// Every update event must be handled with this pair, or it comes again for ever.
void mtb_begin_update(Window* window);
void mtb_end_update(Window* window);
void mtb_invalidate_rect(const Rect& local);    // of the current port's window
void invalidate_window(Window* window);

Rect window_frame(const Window* window);        // with title bar and outlines, global
// The window fills the whole display below the menu bar, without a frame, until null brings all back.
void set_full_screen(Window* window);
Window* full_screen_window();

Rect screen_rect();                             // the frame window's inside, global
Region mtb_get_desktop_region();                // the same, without the menu bar

// What document windows are filled with before the program draws into them.
extern uint32_t desk_color;

}  // namespace canvora
