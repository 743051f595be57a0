/*
 * Builds the records that stand for windows, keeps them in one ring and supplies the operations
 * they share. init_window_object fills the function pointers by class, so it must come before the
 * record's attach operation is called, which ties the record to a window and puts it in the ring.
 * From then on window_object_of finds the record by searching the ring for the window's ref_value,
 * and the class tests and window searches rest on that. The ring has an order of its own, apart
 * from the window list, so the selecting functions change both.
 */
#include "shell/events/window_object.h"

#include "foundation/dialogs/dialog_tools.h"
#include "platform/controls/menus.h"
#include "platform/dialogs/dialogs.h"
#include "platform/windows/cursors.h"
#include "shell/events/hidden_palettes.h"

#include <vector>

namespace canvora {

WindowObject* last_click_object = nullptr;

ListLink window_ring;

void attach_window_object(WindowObject* self, Window* window)
{
    self->window = window;
    self->visible = false;
    self->wants_idle = false;
    // Read before ref_value is overwritten, so the newest object heads the window's chain. A
    // foreign value in ref_value is not in the ring and gives null here.
    self->next_of_window = window_object_of(window);
    window->ref_value = self;
    list_insert_after(*window_ring.prev, *self);
}

// Documents get idle time from front to back.
static void put_before_documents(WindowObject* self)
{
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (&object != self && window_object_is_class(&object, document_class)) {
            // Unlinked first, since self may stand just before the object, and object.prev would
            // then be self. With a palette and documents A and B in the ring, selecting B gives
            // palette, B, A.
            list_unlink(*self);
            list_insert_after(*object.prev, *self);
            return;
        }
    }
}

void attach_document_window_object(WindowObject* self, Window* window)
{
    attach_window_object(self, window);
    put_before_documents(self);
}

static void attach_floating_window_object(WindowObject* self, Window* window)
{
    attach_window_object(self, window);
    // Attaching clears the menu item, so an owner that wants one sets it afterwards.
    self->menu_item = 0;
    self->shown_before_hiding = false;
}

void detach_window_object(WindowObject* self)
{
    // A record that is not attached is left alone, so a second detach does nothing.
    if (!self->window)
        return;
    list_unlink(*self);
    // A pending mouse up must not go to a record that its owner may free next.
    if (last_click_object == self)
        last_click_object = nullptr;
    // The window must not lead to a freed record, whichever of its objects goes first.
    WindowObject* first = window_object_of(self->window);
    if (first == self) {
        self->window->ref_value = self->next_of_window;
    } else {
        while (first && first->next_of_window != self)
            first = first->next_of_window;
        if (first)
            first->next_of_window = self->next_of_window;
    }
    self->window = nullptr;
    self->next_of_window = nullptr;
}

void move_object_to_front(WindowObject* self)
{
    list_unlink(*self);
    list_insert_after(*window_ring.next, *self);
}

static int default_idle_ticks(WindowObject*, Event&) { return 100; }

static void default_window_update(WindowObject* self, Event&)
{
    // The empty pair clears the update region, without which the same update event would keep
    // coming.
    mtb_begin_update(self->window);
    mtb_end_update(self->window);
}

static void default_adjust_cursor(WindowObject*, Event&) { mtb_init_cursor(); }
static MouseRegionUse default_mouse_region(WindowObject*, Point, bool, Region&) { return MouseRegionUse::none; }

static void default_window_drag(WindowObject* self, Event& event)
{
    mtb_init_cursor();
    mtb_drag_window(self->window, event.where, screen_rect());
    move_object_to_front(self);
}

static void ignore_event(WindowObject*, Event&) {}
static void ignore_close(WindowObject*) {}
static void ignore_zoom(WindowObject*, bool) {}

void hide_floating_window(WindowObject* self)
{
    if (self->menu_item > 0) {
        if (Menu* menu = mtb_get_menu_handle(self->menu_id))
            mtb_check_menu_item(menu, self->menu_item, false);
    }
    if (self->visible)
        mtb_show_hide_window(self->window, false);
    // Without this, Show Palettes would bring back a palette that has since been closed.
    self->shown_before_hiding = false;
    self->visible = false;
}

static void set_floating_window_visible(WindowObject* self, bool show) { mtb_show_hide_window(self->window, show); }

void toggle_floating_window(WindowObject* self)
{
    if (self->window->visible) {
        self->close(self);
        return;
    }
    // Must come before the window is shown: if this palette is among the hidden ones, it may be
    // closed here too, and the lines below then show and mark it again.
    show_palettes_again();
    mtb_bring_to_front(self->window);
    move_object_to_front(self);
    mtb_show_window(self->window);
    self->shown_before_hiding = true;
    self->visible = true;
}

static void draw_dialog_window(WindowObject* self, Event&) { mtb_draw_dialog(static_cast<Dialog*>(self->window)); }

static void click_dialog_window(WindowObject* self, Event& event)
{
    // A click with the command key only raises the window; no item is hit.
    if (event.kind == mouse_down && event.modifiers & command_key) {
        mtb_bring_to_front(self->window);
        move_object_to_front(self);
        return;
    }
    // The loop has made the point local, but dialogs take global ones.
    Event global = event;
    mtb_local_to_global(global.where);
    int item = 0;
    if (modeless_dialog_select(global, static_cast<Dialog*>(self->window), item))
        self->item_hit(self, item, event);
}

static void fill_window(WindowObject* o)
{
    o->attach = attach_window_object;
    o->detach = detach_window_object;
    o->idle = default_idle_ticks;
    o->update = default_window_update;
    o->activate = o->click = o->mouse_up = o->wheel = o->grow = ignore_event;
    o->adjust_cursor = default_adjust_cursor;
    o->mouse_region = default_mouse_region;
    o->close = ignore_close;
    o->drag = default_window_drag;
    o->zoom = ignore_zoom;
}

static void fill_floating(WindowObject* o)
{
    o->attach = attach_floating_window_object;
    o->close = hide_floating_window;
    o->set_visible = set_floating_window_visible;
    o->toggle_shown = toggle_floating_window;
}

// Document windows put their own operations in place of these.
static void fill_document(WindowObject* o)
{
    // The class table gives documents ring_class as base, not window_class, so the plain
    // operations are filled in here and documents do not carry the window_class bit.
    fill_window(o);
    o->attach = attach_document_window_object;
}

static void fill_modeless_dialog(WindowObject* o)
{
    o->update = draw_dialog_window;
    o->click = click_dialog_window;
    o->item_hit = [](WindowObject*, int, Event&) {};
}

namespace {
struct ClassRow {
    uint32_t bit, base;
    void (*fill)(WindowObject*);
};
}  // namespace

static std::vector<ClassRow>& class_rows()
{
    static std::vector<ClassRow> rows = {
        {window_class, ring_class, fill_window},
        {floating_class, window_class, fill_floating},
        {document_class, ring_class, fill_document},
        {modeless_dialog_class, floating_class, fill_modeless_dialog},
    };
    return rows;
}

void register_window_class(uint32_t bit, uint32_t base, void (*fill)(WindowObject*))
{
    class_rows().push_back({bit, base, fill});
}

static void fill_class(WindowObject* object, uint32_t bit)
{
    object->class_bits |= ring_class;
    for (const ClassRow& row : class_rows()) {
        if (row.bit != bit)
            continue;
        // Bases go first so that the class can replace their operations. For modeless_dialog_class
        // the calls go 16, 4, 2, 1; ring_class has no row and ends them. The fills then run from
        // window to dialog, leaving bits 1 + 2 + 4 + 16 = 23. A fill function must not register a
        // class, since a growing vector may move the row in use.
        fill_class(object, row.base);
        object->class_bits |= bit;
        row.fill(object);
        return;
    }
}

void init_window_object(WindowObject* object, uint32_t window_class_bit)
{
    object->class_bits = 0;
    fill_class(object, window_class_bit);
}

WindowObject* window_object_of(const Window* window)
{
    // Other windows keep numbers or records of their own in the reference field, so it is compared, never followed.
    if (!window || !window->ref_value)
        return nullptr;
    for (WindowObject& object : list_items<WindowObject>(window_ring)) {
        if (&object == window->ref_value)
            return object.window == window ? &object : nullptr;
    }
    return nullptr;
}

bool is_document_window(const Window* window)
{
    const WindowObject* object = window_object_of(window);
    return object && window_object_is_class(object, document_class);
}

bool is_floating_window(const Window* window)
{
    const WindowObject* object = window_object_of(window);
    return object && window_object_is_class(object, floating_class);
}

Window* first_document_window()
{
    for (Window* window : window_list()) {
        if (is_document_window(window))
            return window;
    }
    return nullptr;
}

Window* last_floating_window()
{
    Window* last = nullptr;
    for (Window* window : window_list()) {
        // Floating windows behind a document do not count: for palette A, palette B, document,
        // palette C the result is B.
        if (is_document_window(window))
            break;
        if (is_floating_window(window))
            last = window;
    }
    return last;
}

void select_document_window(Window* window)
{
    mtb_bring_to_front(window);
    // The window must have an object here, unlike in select_window_object.
    put_before_documents(window_object_of(window));
}

void select_window_object(Window* window)
{
    mtb_bring_to_front(window);
    if (WindowObject* object = window_object_of(window))
        move_object_to_front(object);
}

}  // namespace canvora
