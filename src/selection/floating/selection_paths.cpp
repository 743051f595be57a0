#include "selection/floating/selection_paths.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "shapes/paths/point_paths.h"
#include "shapes/paths/shape_changes.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t length_label = 349, text_label = 350;
constexpr double longest_path = 100'000'000;

// Writing

// Returns the container "(...)", or nothing if `is_named` accepts no object in the group.
template <class Test>
std::string write_container(const Group& group, bool as_items, Test&& is_named, bool with_points = false)
{
    std::string text;
    int index = -1;
    for (Cruiser& object : list_items<Cruiser>(group.objects)) {
        ++index;
        const Group* inner = group_of(&object);
        const std::string members = inner ? write_container(*inner, as_items, is_named, with_points)
                                    : with_points && shape_of(&object) ? write_selected_shape(*shape_of(&object)) : "";
        const bool named = is_named(object);
        if (!named && members.empty())
            continue;
        text += text.empty() ? '(' : ',';
        text += std::to_string(index);
        text.append(!named, '*');
        text.append(as_items && &object == current_picture->current_cruiser, '#');
        text += members;
    }
    return text.empty() ? text : text + ')';
}

// Reading

struct PathReader {
    std::string_view rest;
    bool as_items = false;
    int error = 0;                      // the message
    std::vector<Cruiser*> named = {};
    Cruiser* current = nullptr;
    std::vector<std::function<void()>> point_marks = {};
};

bool take(PathReader& in, char expected)
{
    const bool found = in.rest.starts_with(expected);
    in.rest.remove_prefix(found);
    return found;
}

bool fail(PathReader& in, int message)
{
    in.error = message;
    return false;
}

bool at_digit(const PathReader& in) { return !in.rest.empty() && in.rest[0] >= '0' && in.rest[0] <= '9'; }

Cruiser* take_member(PathReader& in, const Group& group)
{
    int index = 0;
    for (; at_digit(in); in.rest.remove_prefix(1))
        index = std::min(index * 10 + (in.rest[0] - '0'), 100'000'000);
    for (Cruiser& object : list_items<Cruiser>(group.objects)) {
        if (index-- == 0)
            return &object;
    }
    return nullptr;
}

bool parse_selection_container(PathReader& in, const Group& group)
{
    if (!take(in, '('))
        return fail(in, bad_path);
    while (at_digit(in)) {
        Cruiser* object = take_member(in, group);
        if (!object)
            return fail(in, no_such_object);
        if (!take(in, '*'))
            in.named.push_back(object);
        if (in.as_items && take(in, '#'))
            in.current = object;
        if (group_of(object) && in.rest.starts_with('(') && !parse_selection_container(in, *group_of(object)))
            return false;
        if (shape_of(object) && !in.as_items && (in.error = parse_shape_body(in.rest, *shape_of(object), in.point_marks)))
            return false;
        if (take(in, ','))
            take(in, ' ');
    }
    return take(in, ')') || fail(in, bad_path);
}

bool parse_path(PathReader& in)
{
    return take(in, '~') || (parse_selection_container(in, *current_picture) && (take(in, '~') || fail(in, bad_path)));
}

bool apply_path(PathReader in, bool all_control_points)
{
    if (!parse_path(in)) {
        show_message(in.error);
        return false;
    }
    Picture& document = *current_picture;
    clear_selected_flags(document);
    if (!in.as_items || all_control_points)
        clear_all_point_marks(document);
    for (const auto& mark : in.point_marks)
        mark();
    for (Cruiser* object : in.named) {
        object->selected = true;
        if (Shape* shape = shape_of(object)) {
            if (all_control_points)
                select_all_points(*shape);
            update_shape_bounds(document, *shape);
        }
    }
    if (find_selected_objects() || document.current_cruiser || in.as_items)
        make_first_selected_current(in.current ? in.current : document.current_cruiser);
    return true;
}

constexpr ScriptCommand script_commands[] = {
    {"full_selection_path", needs_document | leaves_object | recorded_again, "", {},
     [](const PlayedToken& token) { return apply_full_selection_path(path_of(token)); },
     parse_path_lines, write_path_lines, describe_path},
    {"item_selection_path", needs_document | leaves_object | recorded_again, "", {},
     [](const PlayedToken& token) { return apply_item_selection_path(path_of(token), token.sub_code & 1); },
     parse_path_lines, write_path_lines, describe_path},
};

}  // namespace

std::string end_path_text(std::string text) { return text.append(text.size() % 2 ? 1 : 2, '~'); }

std::string full_selection_path()
{
    return end_path_text(write_container(*current_picture, false, [](const Cruiser& object) { return object.selected; }, true));
}

std::string item_selection_path()
{
    return end_path_text(write_container(*current_picture, true, [](const Cruiser& object) {
        return object.selected && object.kind != ObjectKind::plugin_floater;
    }));
}

std::string make_selection_path(const Cruiser& object)
{
    if (&object == current_picture)
        return end_path_text("@");
    return end_path_text(write_container(*current_picture, false, [&](const Cruiser& other) { return &other == &object; }));
}

bool apply_full_selection_path(std::string_view path) { return apply_path({path, false}, false); }
bool apply_item_selection_path(std::string_view path, bool all_control_points)
{
    return apply_path({path, true}, all_control_points);
}

bool parse_string_data(TextCursor& line, size_t size, std::string& path)
{
    if (!parse_end_of_line(line))
        return false;
    if (size + 8 > max_token_body)
        return fail_line(line, TextError::no_memory);
    while (path.size() < size) {
        if (!expect_keyword_line(line, "string_data"))
            return false;
        for (; path.size() < size && !line.rest.empty(); line.rest.remove_prefix(1)) {
            if (uint8_t(line.rest[0]) < ' ')
                return fail_line(line, TextError::bad_data);
            path.append(line.rest[0] != ' ', line.rest[0]);
        }
    }
    return parse_end_of_line(line);
}

bool write_string_data(std::string& lines, std::string_view head, std::string path)
{
    constexpr size_t line_length = 64;
    std::erase(path, ' ');              // reading skips blanks, so they must not be counted
    if (path.empty() || std::ranges::any_of(path, [](uint8_t c) { return c < ' '; }))
        return false;
    lines.append(head) += std::to_string(path.size()) + '\n';
    for (size_t start = 0; start < path.size(); start += line_length)
        lines += "  string_data  " + path.substr(start, line_length) + '\n';
    return true;
}

void write_path_token(Recording* only_or_null, TokenName name, std::string_view path, bool flag)
{
    ByteWriter body;
    write_u32(body, uint32_t(path.size()));
    body.bytes.insert(body.bytes.end(), path.begin(), path.end());
    const Token token{name.code, flag, body.bytes};
    if (only_or_null)
        put_token(*only_or_null, token);
    else
        record_token(token);
}

std::string_view path_of(const Token& token)
{
    ByteReader in{token.body};
    const std::span<const uint8_t> text = read_bytes(in, read_u32(in));
    return {reinterpret_cast<const char*>(text.data()), text.size()};
}

static bool is_item_path(uint16_t code) { return code == TokenName("item_selection_path").code; }

bool parse_path_lines(TextCursor& line, TokenName name, Recording& out)
{
    const bool all_points = is_item_path(name.code) && parse_optional_keyword(line, "all_cpts");
    int32_t size = 0;
    std::string path;
    if (!parse_long_param(line, "size", size, {0, longest_path}) || !parse_string_data(line, size_t(size), path))
        return false;
    write_path_token(&out, name, path, all_points);
    return true;
}

bool write_path_lines(const Token& token, std::string& lines)
{
    const char* size = is_item_path(token.code) && token.sub_code & 1 ? " all_cpts size " : " size ";
    return write_string_data(lines, std::string(keyword_of(token)) + size, std::string(path_of(token)));
}

bool describe_path(const Token& token, DescribeRows& rows)
{
    constexpr size_t row_length = 20;
    bool good = describe_field(rows, FieldType::whole, value_row(length_label, 1, longest_path));
    for (size_t left = path_of(token).size(); good && left > 0; left -= std::min(left, row_length))
        good = describe_data(rows, text_label, std::min(left, row_length));
    return good;
}

Cruiser* find_object_by_path(std::string_view path)
{
    if (path.starts_with("@~"))
        return current_picture;
    PathReader in{path};
    if (parse_path(in) && in.named.size() == 1)
        return in.named.front();
    show_message(in.error ? in.error : in.named.empty() ? no_such_object : bad_path);
    return nullptr;
}

void record_full_selection_path() { write_path_token(nullptr, "full_selection_path", full_selection_path(), false); }

void record_item_selection_path(bool all_control_points)
{
    write_path_token(nullptr, "item_selection_path", item_selection_path(), all_control_points);
}

void register_selection_paths() { register_script_commands(script_commands); }

}  // namespace canvora
