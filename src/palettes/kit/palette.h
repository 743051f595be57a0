#pragma once
#include "palettes/kit/definition.h"
#include "picture/pixels/pic.h"
#include "platform/files/resources.h"
#include "shell/events/window_object.h"

#include <memory>
#include <vector>

// Live palettes. A palette owns its pages, a page its controls, groups and drawer; all other
// pointers only refer. Freeing a record undoes all that building it did: a control leaves its
// binding, a palette closes its window. A command may free its own control.

namespace canvora {

struct Control;
struct Drawer;
struct Menu;
struct PaletteRecord;
struct PaletteState;
struct RadioButtonGroup;
struct Slider;
struct TextEdit;

enum StandardPalette : int16_t {
    tools_palette = 1, brushes_palette, art_materials_palette, brush_controls_palette, controls_palette,
    objects_palette, more_brush_controls_palette,
};
// The pages that the first tab of Art Materials stands for.
enum ColorPage : int16_t { standard_color_page = 1, compact_color_page = 6, rgb_color_page = 7 };
constexpr int custom_palette_limit = 16;

struct PaletteObject : ControlDefinition {
    explicit PaletteObject(const ControlDefinition& definition);
    ~PaletteObject();

    PaletteRecord* palette = nullptr;
    PaletteState* state = nullptr;          // null: it belongs to the palette itself

    // By PictureRole; a top byte of 0xFF is transparent. Those of pickers, picture areas and push
    // buttons are the control's own and may be drawn into; others may be shared.
    std::shared_ptr<Pic> pictures[picture_role_count];
    std::unique_ptr<GrayPic> shade;         // a shade picture, or the shadow of a push button

    bool pressed = false;                   // the mouse is down on it
    bool scrolled_out = false;              // an item of an open drawer that is not in view
    RadioButtonGroup* group = nullptr;      // icon buttons and radio buttons
    RadioButtonGroup* stack = nullptr;      // icon buttons that share their place
    std::optional<LibraryRec> library_rec;

    std::unique_ptr<Slider> slider;         // shows `value`
    std::unique_ptr<Menu> menu;             // a popup's own, never null; it shows item `chosen` + 1
    std::unique_ptr<TextEdit> edit;         // of a numeric field; of a slider while a value is typed
    Control* scroll_bar = nullptr;          // kept by the window, freed with this control

    // A choice control whose knob is dragged.
    bool dragging = false;
    int16_t drag_offset = 0;

    int32_t picture_key = -1;               // for its procedures: what its picture was last made for
};

struct RadioButtonGroup : GroupDefinition {
    PaletteObject* current_member = nullptr;
    Drawer* drawer = nullptr;               // its members are the slots of this drawer
};

// What a palette itself and each of its pages hold.
struct PageContent : PageMeasures {
    PageContent();
    ~PageContent();

    std::vector<std::unique_ptr<RadioButtonGroup>> groups;
    std::unique_ptr<Drawer> drawer;
    std::vector<std::unique_ptr<PaletteObject>> objects;    // the last one lies on top
};

struct PaletteState : PageContent {
    int16_t state_number = 0;
    int16_t menu_id = 0;                    // shown above it when it is torn off; 0 none
    PaletteRecord* palette = nullptr;
};

struct PaletteWindowObject : WindowObject {
    PaletteRecord* palette = nullptr;
};

struct PaletteRecord : PageContent {
    ~PaletteRecord();

    int16_t palette_id = 0;                 // a StandardPalette, minus it for a torn-off page, or a custom slot
    bool is_custom = false, is_torn_off_page = false;
    bool wide_frame = false;                // its title bar has the triangle that folds it
    bool resizable = false;
    std::vector<std::unique_ptr<PaletteState>> states;
    int16_t current_state_number = 0;       // 0: only its own controls are shown
    PaletteState* current_state = nullptr;
    Window* window = nullptr;
    PaletteWindowObject window_object;
    ResFile source_file = no_res_file;
};

using PaletteRing = std::vector<std::unique_ptr<PaletteRecord>>;
extern PaletteRing& palette_ring;           // the standard palettes, then the torn-off pages
extern PaletteRing& custom_palette_ring;
std::vector<PaletteRecord*> all_palettes();     // of both rings

// Null where there is none.
PaletteRecord* find_palette(int palette_id);    // a standard one
PaletteRecord* find_custom_palette(int slot);
PaletteState* find_palette_state(const PaletteRecord& palette, int state_number);
PaletteRecord* find_torn_off_page(int palette_id, int state_number);
PaletteObject* find_palette_object(const PageContent& page, int item_number);
PaletteObject* find_page_tab(const PaletteRecord& palette, int state_number);   // the color pages share one

inline bool is_custom_palette(const PaletteRecord& palette) { return palette.is_custom; }      // the user built it
int first_free_custom_slot();               // -1 when all are taken
inline PaletteRecord& palette_of(const WindowObject* object) { return *static_cast<const PaletteWindowObject*>(object)->palette; }
PageContent& page_of(const PaletteObject& control);     // its page, or its palette

// Gives a record that has its name its window, hidden, and attaches the window object. `bounds` is global.
void open_palette_window(PaletteRecord& palette, const Rect& bounds);
void dispose_palette(PaletteRecord& palette);           // takes it out of its ring and frees it

// Makes it a control of the page, or with null of the palette itself, on top of the others.
PaletteObject& add_palette_object(PaletteRecord& palette, PaletteState* state, std::unique_ptr<PaletteObject> control);
std::unique_ptr<PaletteObject> take_palette_object(PaletteObject& control);     // out of its page
void lower_palette_object(PaletteObject& control, int dv);         // with its slider, text edit and scroll bar

// Whether its page is the one shown. The palette's own controls are shown on every page.
bool control_is_shown(const PaletteObject& control);
// Changes only mark what must be drawn again; see repaint_palettes. The current port stays.
void invalidate_palette_rect(PaletteRecord& palette, const Rect& rect);
void invalidate_control(PaletteObject& control);        // its visible bounds, if it is shown

}  // namespace canvora
