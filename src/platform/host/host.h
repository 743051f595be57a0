#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The seam to the desktop: one frame window that shows one buffer of pixels, a queue of
// input, fonts and the clipboard. Only the host_*.cpp files know the libraries behind it.
//
// Library callbacks only append to the queue and never call the program, so loops may
// nest freely. All positions are device pixels of the frame buffer.

namespace canvora::host {

struct Image {
    uint32_t* pixels = nullptr;     // 0x00RRGGBB, top row first
    int width = 0, height = 0;
    int row = 0;                    // pixels from one row to the next
};

struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;   // right and bottom outside
};

enum class Kind : uint8_t {
    move, down, up, key, key_up, wheel, pen_move, pen_down, pen_up, drop, resize, close, focus, clipboard,
    taken,                  // the desktop took a key or the pointer for something of its own
    open_documents,         // handed over by a second start of the program; an empty list only raises the window
    no_browser,             // there is none for a page that was to open, whose address or path is in the list
};

enum Modifier : uint8_t { shift = 1, control = 2, alt = 4, super = 8, caps_lock = 16, alt_gr = 32 };

struct Event {
    Kind kind = Kind::move;
    uint32_t ms = 0;                // when it happened, steady clock
    double x = 0, y = 0;
    uint8_t modifiers = 0;
    uint8_t button = 0;             // 1 left, 2 right, 3 middle
    uint16_t key = 0;               // toolbox key code of the physical key, see events.h
    char32_t character = 0;         // what the key types, else its KeyCharacter (events.h), 0 for modifiers
    bool repeat = false;
    bool active = false;            // focus: gained
    bool eraser = false;
    double pressure = 0;            // 0 to 1
    double tilt_x = 0, tilt_y = 0;  // degrees, -90 to 90
    double wheel_x = 0, wheel_y = 0;    // notches; away from the user is positive
    std::vector<std::string> paths = {};
};

// Places are the frame's inside, in units of the desktop. An empty one: it fills the display.
Area display();                     // the main one; empty: there is none
// Moved into sight where needed. False, with a reason on standard error, without a display.
bool open(const Area& place, const char* title);
Area place();                       // where it stands when it isn't full screen
void close();                       // also after display()
void raise();
void set_full_screen(bool on);

// Asked from within the library when the user logs out: looks, and changes nothing. False
// calls the logout off, and a close event follows, so that the program can ask its questions.
extern bool (*session_may_end)();

// Called when the display server has gone, which ends the program: stores what would be lost.
// Nothing can be shown any more.
extern void (*display_is_lost)();

// Keeps its size and place until next_event returns a resize event; then ask again. That
// event's x and y are the new size, so an injected one makes a frame without a display.
Image frame();
int scale();                        // device pixels for one unit of the interface, see whole_scale
void present(const Area* damage, int count);

// Returns the whole number nearest to the desktop's scale at which a display of that many
// device pixels still has the units that `room` asks for; from 1 to 4.
struct UnitsNeeded {
    int width = 1280, height = 720;     // all palettes stand in one column
};
constexpr int whole_scale(double desktop_scale, int width, int height, UnitsNeeded room = {})
{
    int scale = desktop_scale < 4 ? int(desktop_scale + 0.5) : 4;
    while (scale > 1 && (width < room.width * scale || height < room.height * scale))
        --scale;
    return scale < 1 ? 1 : scale;
}

bool next_event(Event& out, int timeout_ms);    // 0: only what is there
void inject(const Event& event);                // tests: the same queue, no display needed

// Calls `ready` from the pump whenever the descriptor can be read. It may inject events
// but must not run the program's own code, which may be in the middle of anything.
void watch(int descriptor, void (*ready)(int descriptor));
void unwatch(int descriptor);

void set_cursor(const Image& argb, int hot_x, int hot_y);   // top byte: opacity

bool clip_put(const Image& image);
bool clip_get(std::vector<uint32_t>& pixels, int& width, int& height);
void clip_put_text(std::string_view text);
std::string clip_get_text();

struct Font {
    std::string family;
    int weight = 400;
    int pixels = 13;                // height in device pixels
    bool italic = false;
    bool operator==(const Font&) const = default;
};

// Light hinting, gray edges, no kerning: the same pixels with and without a display.
// The baseline starts at (x, y); x may lie between pixels.
void draw_text(const Image& onto, const Area& clip, const Font& font, double x, int y, std::string_view text,
               uint32_t rgb);
double text_width(const Font& font, std::string_view text);

struct PathSegment {
    enum class Kind : uint8_t { move, line, cubic, close } kind = Kind::move;
    double x[3] = {}, y[3] = {};    // a cubic's two control points, then its end
};
// In pixels from the baseline's start, y down, without hinting. Empty for a space; nothing if no font has an outline of it.
std::optional<std::vector<PathSegment>> glyph_outline(const Font& font, char32_t character, double& advance);
std::vector<std::string> font_families();
bool has_font_style(const std::string& family, bool bold, bool italic);    // as a face of its own

// In the user's browser. Returns false for other addresses or a missing page; a no_browser event tells later if there is none.
bool open_address(const std::string& address);  // http and https only
bool open_page(const std::string& path);        // a page that was installed with the program

}  // namespace canvora::host
