#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"
#include "shell/commands/command_control.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>

// The slider of palettes and dialogs: a track with a thumb, a step box at each end, a label at
// the left and a read-out at the right. It shows and writes a 16.16 variable of its creator.

namespace canvora {

struct PaletteObject;
struct Window;

// The text of a read-out. Without `with_unit` it has no % or degree sign, as it is typed.
using ReadoutFormatter = std::string (*)(Fixed value, bool with_unit);

struct Slider {
    Window* window = nullptr;
    Rect frame;                         // the track and both step boxes
    Rect track, thumb;
    int thumb_pos = 0, span = 0;        // the thumb stands at 0 to `span`
    std::string label;
    Fixed minimum = 0, maximum = 0, step = 0;
    Fixed* value = nullptr;
    std::function<void()> change_proc;  // after the user changed the value
    ReadoutFormatter readout_proc = nullptr;
    Fixed shown_value = 0;              // by the read-out
    int readout_chars = 4;
    PaletteObject* owner = nullptr;     // on a palette, whose texture lies behind it
    bool disabled = false;
};

// With a value it is drawn at once.
std::unique_ptr<Slider> new_slider(const Rect& rect, Fixed minimum, Fixed maximum, Fixed* value, Window* window,
                                   std::function<void()> change_proc, std::string_view label,
                                   ReadoutFormatter readout_proc, Fixed step);
void offset_slider(Slider& slider, int dh, int dv);

bool point_in_slider(Point local, const Slider& slider);
void track_slider(Slider& slider, Point local);         // until the button is released
// Both clamp and store the value without calling change_proc; only the first draws.
void set_slider_value(Slider& slider, Fixed value);
void set_slider_value_quietly(Slider& slider, Fixed value);
void redraw_slider(Slider& slider);                     // after others changed the value

// Dialogs set this to 0, measure their labels, and place their sliders right of the widest.
extern int widest_slider_label;
void measure_slider_text(int16_t list, int index, int16_t font, int16_t size);
int slider_text_width(std::string_view text, int16_t font, int16_t size);

std::string percent_readout(Fixed value, bool with_unit);
std::string fixed1_readout(Fixed value, bool with_unit);
std::string fixed2_readout(Fixed value, bool with_unit);
std::string fixed3_readout(Fixed value, bool with_unit);
std::string exp_readout(Fixed value, bool with_unit);
std::string integer_readout(Fixed value, bool with_unit);
std::string format_angle_degrees(Fixed value, bool with_unit);
std::string format_brush_size(Fixed value, bool with_unit);
std::string format_size_ratio(Fixed value, bool with_unit);
std::string format_size_step_percent(Fixed value, bool with_unit);
ReadoutFormatter readout_formatter(SliderDisplay display);      // null for other numbers

}  // namespace canvora
