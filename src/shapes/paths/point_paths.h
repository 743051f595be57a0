#pragma once
#include "shapes/paths/shape.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How scripts name the points and sub-paths of shapes in the current document; for whole objects see
// selection_paths.h.

namespace canvora {

constexpr int bad_path = 551, no_such_object = 552;         // messages

// In a full selection path a shape is followed by its body: "{0130}[1*{all+}]". Each digit is a point,
// 1 for point_selected plus 2 for handles_shown; the brackets list sub-paths. Empty when nothing is marked.
std::string write_selected_shape(const Shape& shape);
// Takes a body off `text`, and adds to `marks` what sets the marks that it names. Returns 0 or the message.
int parse_shape_body(std::string_view& text, Shape& shape, std::vector<std::function<void()>>& marks);

void clear_all_point_marks(Picture& document);      // point_selected and handles_shown of all points; redraws
void clear_points_of(Picture& document, Cruiser& object);       // the same for one shape or group
void select_all_points(Shape& shape);               // also of its sub-paths
void select_all_shape_points(Picture& document);    // selects every shape with all its points; redraws

// "/2/0:1;5.3~" is sub-path 1 of member 0 of object 2, and the numbers 5 and 3.
struct PointPath {
    Shape* shape = nullptr;         // the top-level shape
    Shape* path = nullptr;          // that shape, or one of its sub-paths
    int first = 0, second = 0;
};
std::string point_path(const Shape& path, int first, int second);       // empty if it is not in the document
std::optional<PointPath> parse_point_path(std::string_view text);       // none after a message

}  // namespace canvora
