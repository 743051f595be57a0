#include "floaters/list/annotations.h"

#include "floaters/geometry/outline_dialog.h"
#include "floaters/geometry/selected_floaters.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/sliders/palette_font.h"
#include "materials/color_sets/color_set.h"
#include "picture/compositing/compositing.h"
#include "picture/compositing/sampling.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_redraw.h"
#include "picture/view/scrolling.h"
#include "platform/base/bytes.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/floating/object_picking.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"
#include "shell/documents/zoom.h"

#include <algorithm>
#include <optional>

namespace canvora {

namespace {

constexpr int16_t annotate_dialog = 119, hand_cursor = 205, zoom_in_cursor = 208, zoom_out_cursor = 209;
constexpr int16_t source_x_label = 4, source_y_label = 5, label_x_label = 6, label_y_label = 7;
constexpr size_t max_label = 31;

bool annotations_shown = true;

// While the dialog is open.
struct Place {
    Picture* owner = nullptr;
    size_t index = 0;
};
Place selected;
std::optional<Annotation> dragged;      // in the document's pixels

Point moved(Point point, int dh, int dv) { return {to_coordinate(point.v + dv), to_coordinate(point.h + dh)}; }
Point origin_of(const Picture& document, const Picture& owner)
{
    return &owner == &document ? Point{} : Point{owner.bounds.top, owner.bounds.left};
}

// Whatever its label says.
std::vector<Annotation>::iterator find_line(std::vector<Annotation>& annotations, const Annotation& line)
{
    return std::ranges::find_if(annotations, [&](const Annotation& other) {
        return other.source == line.source && other.destination == line.destination;
    });
}

std::string label_of_color(uint32_t color)
{
    color &= 0xFFFFFF;
    const ColorSetEntry* entry = current_color_set ? find_nearest_color_set_entry(*current_color_set, color) : nullptr;
    const bool exact = entry && entry->color == color;
    return std::string(cut_text(entry ? std::string_view(entry->name) : "", max_label - !exact)) + (exact ? "" : "*");
}

// In the window. The label lies beyond the line's end. Needs the palette font.
struct Layout {
    Point source, destination;
    Rect box;
};
Layout lay_out(const Picture& document, const Picture& owner, const Annotation& annotation)
{
    const Point origin = origin_of(document, owner);
    const Point s = picture_to_window_point(document.view, moved(annotation.source, origin.h, origin.v));
    const Point d = picture_to_window_point(document.view, moved(annotation.destination, origin.h, origin.v));
    const int width = mtb_string_width(annotation.label), dv = d.v - s.v, dh = d.h - s.h;
    const bool flat = std::abs(dv) < std::abs(dh);
    const int top = flat ? d.v - 9 : dv <= 0 ? d.v - 14 : d.v + 2;
    const int left = !flat ? d.h - width / 2 - 2 : dh <= 0 ? d.h - width - 4 : d.h;
    return {s, d, make_rect(top, left, top + 12, left + width + 4)};
}

// Those of the document, then those of its floaters at any depth.
void for_each_annotation(Picture& document, const std::function<void(Place place, const Layout& layout)>& visit)
{
    const auto visit_owner = [&](Picture& owner) {
        for (size_t i = 0; i < owner.annotations.size(); ++i)
            visit({&owner, i}, lay_out(document, owner, owner.annotations[i]));
    };
    visit_owner(document);
    for_each_cruiser_in(document, [&](Cruiser& object) {
        if (Picture* floater = image_of(&object))
            visit_owner(*floater);
    });
}

void draw_leader(const Layout& layout)
{
    mtb_move_to(layout.source.h, layout.source.v);
    mtb_line_to(layout.destination.h, layout.destination.v);
}

bool has_any(Picture& document)
{
    bool found = !document.annotations.empty() || dragged;
    for_each_cruiser_in(document, [&](Cruiser& object) { found |= image_of(&object) && !image_of(&object)->annotations.empty(); });
    return found;
}

void draw_annotations(Picture& document)
{
    if (!annotations_shown || !has_any(document))
        return;
    const PortScope port(document.window);
    mtb_clip_rect(picture_area(document));
    mtb_pen_normal();
    set_fore_color(0);
    set_palette_font();
    for_each_annotation(document, [](Place place, const Layout& layout) {
        draw_leader(layout);
        mtb_move_to(layout.box.left + 2, layout.box.top + 9);
        mtb_draw_string(place.owner->annotations[place.index].label);
        if (place.owner == selected.owner && place.index == selected.index)
            mtb_invert_rect(layout.box);
    });
    if (dragged && &document == current_picture)
        draw_leader(lay_out(document, document, *dragged));
    mtb_text_font(0);
    mtb_text_size(12);
    mtb_clip_rect(document.window->port_rect);
}

Place annotation_at(Picture& document, Point window_point)
{
    const PortScope port(document.window);
    set_palette_font();
    Place found;
    for_each_annotation(document, [&](Place place, const Layout& layout) {
        if (!found.owner && mtb_point_in_rect(window_point, layout.box))
            found = place;
    });
    return found;
}

Picture& owner_at(Picture& document, Point point)
{
    ObjectWalk walk = begin_object_walk_backward(document.objects);
    while (Picture* floater = prev_image_floater_in_walk(walk)) {
        if (mtb_point_in_rect(point, floater->bounds) && image_shows_at(document, *floater, point))
            return *floater;
    }
    return document;
}

void redraw(Picture& document)
{
    if (document.window)
        invalidate_window(document.window);
}

bool space_is_down() { return mtb_get_keys()[key_space / 8] & 1 << key_space % 8; }

void delete_selected_annotation(const Event& event)
{
    const char32_t key = event_character(event);
    if (!selected.owner || (key != char_backspace && key != char_delete))
        return;
    selected.owner->annotations.erase(selected.owner->annotations.begin() + ptrdiff_t(selected.index));
    selected = {};
    current_picture->changed = true;
    redraw(*current_picture);
}

// Returns true when a drag begins: of a new line, or with the space bar of the view.
bool press_in_picture(const Event& event, int&)
{
    Picture& document = *current_picture;
    if (space_is_down() && event.modifiers & command_key) {
        const int zoom = document.view.zoom_index + (event.modifiers & option_key ? -1 : 1);
        if (std::abs(zoom) <= max_zoom_index)
            set_document_zoom(zoom, &event.where);
        return false;
    }
    if (space_is_down()) {
        begin_grabber_scroll(event);
        return true;
    }
    if (const Place hit = annotation_at(document, event.where); hit.owner) {
        selected = hit;
        redraw(document);
        return false;
    }
    const Point point = window_point_to_picture_point(document.view, event.where);
    dragged = Annotation{point, point, {}};
    return true;
}

void drag_in_picture(const Event& event)
{
    if (!dragged)
        return track_grabber_scroll();
    const Point point = window_point_to_picture_point(current_picture->view, event.where);
    if (std::exchange(dragged->destination, point) != point)
        redraw(*current_picture);
}

void release_in_picture()
{
    Picture& document = *current_picture;
    if (const std::optional<Annotation> line = std::exchange(dragged, std::nullopt); !line) {
        end_grabber_scroll();
    } else if (line->source != line->destination) {
        Picture& owner = owner_at(document, line->source);
        add_annotation(document, owner, line->source, line->destination);
        selected = {&owner, owner.annotations.size() - 1};
    }
    redraw(document);
}

void show_cursor(const Event& event, bool over_picture)
{
    if (!over_picture || !space_is_down())
        return mtb_init_cursor();
    const bool zooms = event.modifiers & command_key;
    mtb_set_cursor(get_cursor(!zooms ? hand_cursor : event.modifiers & option_key ? zoom_out_cursor : zoom_in_cursor));
}

void run_annotate_dialog()
{
    Dialog* dialog = current_picture ? open_dialog_at(annotate_dialog, nullptr, near_the_top) : nullptr;
    if (!dialog)
        return;
    annotations_shown = true;
    redraw(*current_picture);
    mtb_show_window(dialog);
    const OutlineTracker tracker{press_in_picture, drag_in_picture, release_in_picture, show_cursor, delete_selected_annotation};
    while (next_hit_with_outline(tracker) > 1) {}
    mtb_dispose_dialog(dialog);
    selected = {};
    dragged.reset();
    redraw(*current_picture);
}

bool play_annotation(const PlayedToken& token)
{
    Picture& document = *current_picture;
    const auto point = [&](int field) {
        return played_point(token.playback, {int16_t(token.number(field + 1)), int16_t(token.number(field))});
    };
    if (Picture* owner = document.current_cruiser ? image_of(document.current_cruiser) : &document)
        add_annotation(document, *owner, point(0), point(2));
    return true;
}

constexpr ScriptField coordinate(int16_t label) { return {FieldType::word, {}, value_row(label)}; }

constexpr ScriptCommand script_commands[] = {
    {"annotation", needs_document, "source x %d y %d dest x %d y %d",
     {coordinate(source_x_label), coordinate(source_y_label), coordinate(label_x_label), coordinate(label_y_label)},
     play_annotation},
};

constexpr Command commands[] = {
    {"Annotate", [](const CommandArgs&) { run_annotate_dialog(); }},
    {"Toggle Annotations", [](const CommandArgs&) {
        annotations_shown = !annotations_shown;
        for (Picture& document : list_items<Picture>(picture_list))
            redraw(document);
    }},
};

}  // namespace

void add_annotation(Picture& document, Picture& owner, Point source, Point destination)
{
    const Point origin = origin_of(document, owner);
    owner.annotations.push_back({moved(source, -origin.h, -origin.v), moved(destination, -origin.h, -origin.v),
                                 label_of_color(get_visible_pixel(document, source.h, source.v))});
    document.changed = true;
    redraw(document);
    record_command("annotation", {source.h, source.v, destination.h, destination.v});
}

void relabel_annotations(Picture& document, Picture& owner, UndoRecord* record_or_null,
                         const std::function<bool(Point)>& filled)
{
    std::vector<Annotation> before;
    for (Annotation& annotation : owner.annotations) {
        if (mtb_point_in_rect(annotation.source, whole_picture(owner)) && filled(annotation.source)) {
            before.push_back(annotation);
            annotation.label = label_of_color(get_picture_pixel(owner, annotation.source.h, annotation.source.v));
        }
    }
    if (before.empty())
        return;
    redraw(document);
    // Others may have come or gone when the fill is taken back.
    note_cruiser_exchange(record_or_null, owner, [&document, &owner, before]() mutable {
        for (Annotation& saved : before) {
            if (const auto found = find_line(owner.annotations, saved); found != owner.annotations.end())
                found->label.swap(saved.label);
        }
        redraw(document);
    });
}

// With the points that they have in a picture whose corner lies at `origin`.
static std::vector<Annotation> annotations_in(Cruiser& object, Point origin)
{
    std::vector<Annotation> all;
    for (const Picture* floater : images_in(object)) {
        const int dh = floater->bounds.left - origin.h, dv = floater->bounds.top - origin.v;
        for (const auto& [source, destination, label] : floater->annotations)
            all.push_back({moved(source, dh, dv), moved(destination, dh, dv), label});
    }
    return all;
}

void copy_annotations(Cruiser& object, Picture& floater)
{
    std::ranges::move(annotations_in(object, {floater.bounds.top, floater.bounds.left}), std::back_inserter(floater.annotations));
}

void drop_annotations(Picture& document, Cruiser& object, UndoRecord* record_or_null)
{
    const std::vector<Annotation> dropped = annotations_in(object, {});
    if (dropped.empty())
        return;
    auto exchange = [&document, dropped, are_there = false]() mutable {
        redraw(document);
        are_there = !are_there;
        if (are_there) {
            document.annotations.insert(document.annotations.end(), dropped.begin(), dropped.end());
            return;
        }
        for (const Annotation& one : dropped) {
            if (const auto found = find_line(document.annotations, one); found != document.annotations.end())
                document.annotations.erase(found);
        }
    };
    exchange();
    note_cruiser_exchange(record_or_null, document, std::move(exchange));
}

void register_annotations()
{
    register_commands(commands);
    register_script_commands(script_commands);
    floater_hooks.draw_annotations = draw_annotations;
    add_condition_source([](Conditions& conditions) { conditions[Condition::annotations_shown] = annotations_shown; });
}

}  // namespace canvora
