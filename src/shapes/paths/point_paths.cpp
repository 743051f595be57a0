/*
 * Turns point marks and point positions into script text and back. The writers recurse through
 * sub-paths or document lists and join the pieces from the inside out. The parsers share one
 * string_view and take what they recognise off its front, so what is left tells the next step
 * where to go on. Parsed marks are only collected as functions, so the caller can drop them all if
 * a later part of the text turns out wrong. Clearing and selecting change the flags directly.
 */
#include "shapes/paths/point_paths.h"

#include "foundation/dialogs/messages.h"
#include "shapes/paths/shape_changes.h"

namespace canvora {

constexpr uint32_t both_marks = point_selected | handles_shown;

// Shortens `text` only on a match, so a caller can try one alternative after another at the same
// place.
static bool take(std::string_view& text, std::string_view expected)
{
    const bool found = text.starts_with(expected);
    text.remove_prefix(found ? expected.size() : 0);
    return found;
}

static std::optional<int> take_number(std::string_view& text)
{
    std::optional<int> number;
    // The cap is applied after each digit, so the largest value in between is 1,000,000,009, which
    // still fits an int. Longer numbers are taken off whole and end as 100,000,000.
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
        number = std::min(number.value_or(0) * 10 + (text[0] - '0'), 100'000'000);
    return number;
}

static Cruiser* member_at(const ListLink& list, int index)
{
    for (Cruiser& member : list_items<Cruiser>(list)) {
        if (index-- == 0)
            return &member;
    }
    return nullptr;
}

std::string write_selected_shape(const Shape& shape)
{
    std::string digits, sub_paths;
    for (const ControlPoint& point : shape.points)
        digits += char('0' + ((point.flags & point_selected) != 0) + 2 * ((point.flags & handles_shown) != 0));
    int index = 0;
    for (const Shape& sub_path : list_items<Shape>(shape.sub_paths)) {
        // A sub-path is listed if it is selected or has a mark anywhere below. The star says that
        // it isn't selected itself. With sub-path 1 selected but unmarked, and 2 unselected with
        // all points fully marked, the result is "[1,2*{all+}]".
        if (const std::string body = write_selected_shape(sub_path); sub_path.selected || !body.empty())
            sub_paths.append(1, sub_paths.empty() ? '[' : ',').append(std::to_string(index)).append(!sub_path.selected,
                                                                                                    '*').append(body);
        ++index;
    }
    // True also for no digits at all, so a path without points gets no braces. Only all 3s are
    // shortened to "all+"; all 1s are written out, though the parser takes "all" for them too.
    const auto all_are = [&](char digit) { return digits.find_first_not_of(digit) == std::string::npos; };
    std::string body;
    if (!all_are('0'))
        body.append(1, '{').append(all_are('3') ? "all+" : digits).append(1, '}');
    return body.append(sub_paths).append(!sub_paths.empty(), ']');
}

// After an error `marks` still holds what was added before it, so the caller must then run none of
// them. The functions refer to the shapes themselves, which have to live until they have run.
int parse_shape_body(std::string_view& text, Shape& shape, std::vector<std::function<void()>>& marks)
{
    if (take(text, "{")) {
        std::string digits;
        if (take(text, "all")) {
            digits.assign(shape.points.size(), take(text, "+") ? '3' : '1');
        } else {
            for (; !text.empty() && text[0] >= '0' && text[0] <= '3'; text.remove_prefix(1))
                digits += text[0];
        }
        // Fewer digits than points are accepted, and the remaining points keep their flags.
        if (digits.size() > shape.points.size())
            return no_such_object;
        if (!take(text, "}"))
            return bad_path;
        marks.push_back([&shape, digits] {
            // The two low bits of the characters '0' to '3' equal their digits: '2' is 50, binary
            // 110010, and sets only handles_shown. Marks are added, so old ones stay unless they
            // were cleared before.
            for (size_t i = 0; i < digits.size(); ++i)
                shape.points[i].flags |= (digits[i] & 1) * point_selected | (digits[i] >> 1 & 1) * handles_shown;
        });
    }
    if (!take(text, "["))
        return 0;
    // Ends at the first thing that is no number, which must then be the closing bracket. "[1,]"
    // therefore reads like "[1]".
    while (const std::optional<int> index = take_number(text)) {
        Shape* sub_path = shape_of(member_at(shape.sub_paths, *index));
        if (!sub_path)
            return no_such_object;
        if (!take(text, "*"))
            marks.push_back([sub_path] { sub_path->selected = true; });
        if (const int error = parse_shape_body(text, *sub_path, marks))
            return error;
        take(text, ",");
    }
    return take(text, "]") ? 0 : bad_path;
}

void clear_all_point_marks(Picture& document) { clear_points_of(document, document); }

void clear_points_of(Picture& document, Cruiser& object)
{
    for_each_shape_in(object, [&](Shape& shape) {
        uint32_t marks = 0;
        walk_shape(shape, [&](Shape& path) {
            // Sub-paths are deselected, but the top-level shape keeps its own state.
            path.selected &= &path == &shape;
            for (ControlPoint& point : path.points) {
                // Gathers the marks before they are cleared, so shapes that had none aren't
                // redrawn.
                marks |= point.flags & both_marks;
                point.flags &= ~both_marks;
            }
        });
        if (marks != 0)
            update_shape_bounds(document, shape);
    });
}

void select_all_points(Shape& shape)
{
    walk_shape(shape, [](Shape& path) {
        for (ControlPoint& point : path.points)
            point.flags = (point.flags & ~both_marks) | point_selected;
    });
}

void select_all_shape_points(Picture& document)
{
    for_each_shape_in(document, [&](Shape& shape) {
        select_all_points(shape);
        update_shape_bounds(document, shape);
    });
}

// Empty when `path` is not in the list at any depth.
static std::string write_point_path_levels(const ListLink& list, char mark, const Shape& path)
{
    int index = 0;
    for (Cruiser& member : list_items<Cruiser>(list)) {
        // Text from below means that the path was found there. For "/2/0:1" the calls return ":1",
        // then "/0:1", then the whole.
        const std::string deeper = shape_of(&member)   ? write_point_path_levels(shape_of(&member)->sub_paths, ':', path)
                                   : group_of(&member) ? write_point_path_levels(group_of(&member)->objects, '/', path) : "";
        if (&member == &path || !deeper.empty())
            return mark + std::to_string(index) + deeper;
        ++index;
    }
    return {};
}

std::string point_path(const Shape& path, int first, int second)
{
    std::string text = write_point_path_levels(current_picture->objects, '/', path);
    if (text.empty())
        return text;
    text += ';' + std::to_string(first) + '.' + std::to_string(second);
    // Pads to an even length with at least one tilde: "/0;15.3" has 7 characters and gets one,
    // "/0;5.3" has 6 and gets two. The parser asks only for the first.
    return text.append(text.size() % 2 ? 1 : 2, '~');
}

std::optional<PointPath> parse_point_path(std::string_view text)
{
    const auto fail = [](int message) {
        show_message(message);
        return std::nullopt;
    };
    PointPath found;
    // In a group or the document the next step needs "/", in a shape ":". After any other object
    // both pointers are null, so the loop ends and the check of found.path below fails.
    for (Group* group = current_picture; group ? take(text, "/") : found.path && take(text, ":");) {
        const std::optional<int> index = take_number(text);
        Cruiser* member = index ? member_at(group ? group->objects : found.path->sub_paths, *index) : nullptr;
        if (!member)
            return fail(index ? no_such_object : bad_path);
        found.path = shape_of(member);
        // Set only on a step out of a group, so steps into sub-paths leave the top-level shape as
        // it is.
        found.shape = group ? found.path : found.shape;
        group = group_of(member);
    }
    // Neither number is compared with the points of the path; that is left to the caller.
    const std::optional<int> first = take(text, ";") ? take_number(text) : std::nullopt;
    const std::optional<int> second = take(text, ".") ? take_number(text) : std::nullopt;
    if (!found.path || !first || !second || !take(text, "~"))
        return fail(bad_path);
    return PointPath{found.shape, found.path, *first, *second};
}

}  // namespace canvora
