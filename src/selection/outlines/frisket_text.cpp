#include "selection/outlines/frisket_text.h"

#include "foundation/basics/fixed_math.h"
#include "script/tokens/text_line.h"
#include "selection/outlines/packed_friskets.h"

namespace canvora {

constexpr struct { std::string_view word; FrisketFlag flag; } last_flag_words[] = {
    {"bezier_closed", frisket_path_closed}, {"control_points", frisket_polygon_stale}, {"winding", frisket_winding},
};

static void print_point(std::string& lines, std::string_view prefix, FixedPoint point, int width, int precision)
{
    for (const auto& [axis, value] : {std::pair{"x ", point.x}, {"y ", point.y}}) {
        lines.append(" ").append(prefix).append(axis);
        write_number(lines, fixed_to_real(value), width, precision);
    }
}

static void print_header(const Frisket& frisket, std::string& lines)
{
    lines += frisket.polygon.empty() ? "frisket cpoints " + std::to_string(frisket.path.size())
                                     : "frisket points " + std::to_string(frisket.polygon.size());
    lines += " holes " + std::to_string(frisket.children.size());
    if (frisket.group_level != 0)
        lines += " grouplevel " + std::to_string(frisket.group_level);
    if (frisket.opacity != 0xFFFF)
        lines += " opacity " + std::to_string(frisket.opacity);
    if (frisket.feather != 0)
        lines += " feather_radius " + std::to_string(frisket.feather);
    if (!frisket.name.empty()) {
        lines += " name ";
        write_quoted_string(lines, frisket.name);
    }
    lines += frisket.flags & frisket_inverted ? " inverted" : "";
    lines += frisket.open ? " open" : "";
    lines += frisket.group ? " group" : "";
    for (const auto& [word, flag] : last_flag_words) {
        if (frisket.flags & flag)
            lines.append(" ").append(word);
    }
    lines += '\n';
}

void print_frisket_record(const Frisket& frisket, std::string& lines)
{
    print_header(frisket, lines);
    lines += "frisket_start_points\n";
    for (const FixedPoint& point : frisket.polygon) {
        lines += "  fpnt";
        print_point(lines, "", point, 7, 2);
        lines += '\n';
    }
    if (frisket.polygon.empty()) {
        for (const PathPoint& point : frisket.path) {
            lines += "cpt fl " + std::to_string(point.flags);
            print_point(lines, "", point.anchor, 8, 3);
            print_point(lines, "c1", point.control1, 8, 3);
            print_point(lines, "c2", point.control2, 8, 3);
            lines += '\n';
        }
    }
    lines += "frisket_end_points\n";
    int index = 0;
    for (const Frisket& child : frisket.children) {
        lines += "frisket_hole " + std::to_string(index) + '\n';
        print_frisket_record(child, lines);
        lines += "frisket_end_hole " + std::to_string(index++) + '\n';
    }
    lines += "end_frisket\n";
}

static bool parse_point(TextCursor& line, const std::string& prefix, FixedPoint& point)
{
    return parse_fixed_param(line, prefix + 'x', point.x) && parse_fixed_param(line, prefix + 'y', point.y);
}

static bool parse_settings(TextCursor& line, Frisket& frisket)
{
    const auto optional = [&](std::string_view word, int32_t& value, double max) {
        return !parse_optional_keyword(line, word) || parse_long_param(line, {}, value, {0, max});
    };
    int32_t level = 0, opacity = 0xFFFF;
    if (!optional("grouplevel", level, max_frisket_levels) || !optional("opacity", opacity, 0x10000) ||
        !optional("feather_radius", frisket.feather, INT32_MAX) ||
        (parse_optional_keyword(line, "name") && !parse_string_param(line, frisket.name)))
        return false;
    frisket.group_level = int16_t(level);
    frisket.opacity = uint16_t(std::min(opacity, 0xFFFF));
    frisket.flags |= parse_optional_keyword(line, "inverted") ? frisket_inverted : 0;
    frisket.open = parse_optional_keyword(line, "open");
    frisket.group = parse_optional_keyword(line, "group");
    for (const auto& [word, flag] : last_flag_words)
        frisket.flags |= parse_optional_keyword(line, word) ? flag : 0;
    return parse_end_of_line(line);
}

static bool parse_point_line(TextCursor& line, Frisket& frisket, bool of_path)
{
    if (!of_path)
        return expect_keyword_line(line, "fpnt") && parse_point(line, "", frisket.polygon.emplace_back());
    PathPoint& point = frisket.path.emplace_back();
    return expect_keyword_line(line, "cpt") && parse_long_param(line, "fl", point.flags) &&
           parse_point(line, "", point.anchor) && parse_point(line, "c1", point.control1) &&
           parse_point(line, "c2", point.control2);
}

static bool parse_word_line(TextCursor& line, std::string_view word)
{
    return expect_keyword_line(line, word) && parse_end_of_line(line);
}

static bool parse_index_line(TextCursor& line, std::string_view word, int32_t index)
{
    return expect_keyword_line(line, word) && parse_long_param(line, {}, index, {double(index), double(index)}) &&
           parse_end_of_line(line);
}

bool parse_frisket_record(TextCursor& line, Frisket& frisket, int level)
{
    if (!expect_keyword_line(line, "frisket"))
        return false;
    if (level > max_frisket_levels)
        return fail_line(line, TextError::bad_data);
    const bool of_path = parse_optional_keyword(line, "cpoints");
    int32_t points = 0, holes = 0;
    if (!parse_long_param(line, of_path ? "" : "points", points, {0, 10'000'000}) ||
        !parse_long_param(line, "holes", holes, {0, 32767}) || !parse_settings(line, frisket) ||
        !parse_word_line(line, "frisket_start_points"))
        return false;
    for (int32_t i = 0; i < points; ++i) {
        if (!parse_point_line(line, frisket, of_path) || !parse_end_of_line(line))
            return false;
    }
    if (!parse_word_line(line, "frisket_end_points"))
        return false;
    for (int32_t i = 0; i < holes; ++i) {
        if (!parse_index_line(line, "frisket_hole", i) ||
            !parse_frisket_record(line, frisket.children.emplace_back(), level + 1) ||
            !parse_index_line(line, "frisket_end_hole", i))
            return false;
    }
    return parse_word_line(line, "end_frisket");
}

}  // namespace canvora
