#include "floaters/list/object_tree.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/base/bytes.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/floating/selection_paths.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr TokenName move_token = "floater_move", attributes_token = "floater_list_attributes";
constexpr TokenName open_group = "floating_open_group", close_group = "floating_close_group";
constexpr int16_t path_label = 121, shown_label = 434, neighbor_label = 703, open_label = 704;
constexpr FieldRange path_sizes = {0, 100'000'000};

void add_rows(std::vector<ObjectRow>& rows, Group& group, int indent)
{
    for (ListLink* link = group.objects.prev; link != &group.objects; link = link->prev) {
        rows.push_back({static_cast<Cruiser*>(link), indent});
        if (Group* inner = group_of(rows.back().object); inner && inner->open)
            add_rows(rows, *inner, indent + 1);
    }
}

// 0 for an object that is no group.
int group_levels(Cruiser& object)
{
    Group* group = group_of(&object);
    if (!group)
        return 0;
    int deepest = 0;
    for (Cruiser& member : list_items<Cruiser>(group->objects))
        deepest = std::max(deepest, group_levels(member));
    return deepest + 1;
}

// Tokens. That of a move holds two lengths and two paths; that of attributes two bytes, a length and a path.

std::string read_path(ByteReader& in, uint32_t size)
{
    const std::span<const uint8_t> text = read_bytes(in, size);
    return {text.begin(), text.end()};
}

void put_paths(Recording* out_or_all, TokenName name, ByteWriter body, std::initializer_list<std::string_view> paths)
{
    for (const std::string_view path : paths)
        write_u32(body, uint32_t(path.size()));
    for (const std::string_view path : paths)
        body.bytes.insert(body.bytes.end(), path.begin(), path.end());
    body.bytes.resize((body.bytes.size() + 1) / 2 * 2);
    const Token token{name.code, name.sub_code, body.bytes};
    out_or_all ? put_token(*out_or_all, token) : record_token(token);
}

struct StoredMove {
    std::string object, neighbor;
};
StoredMove read_move(const Token& token)
{
    ByteReader in{token.body};
    const uint32_t first = read_u32(in), second = read_u32(in);
    return {read_path(in, first), read_path(in, second)};
}

struct StoredAttributes {
    bool open = false, visible = false;
    std::string object;
};
StoredAttributes read_attributes(const Token& token)
{
    ByteReader in{token.body};
    return {read_u8(in) != 0, read_u8(in) != 0, read_path(in, read_u32(in))};
}

// After a wrong path nothing is selected, and that is recorded.
bool play_select(const PlayedToken& token)
{
    if (select_floater_by_path(token.text(0)))
        return true;
    record_command("floating_select", {""});
    return false;
}

bool play_move(const PlayedToken& token)
{
    const StoredMove move = read_move(token);
    Cruiser* object = find_object_by_path(move.object);
    Cruiser* neighbor = object ? find_object_by_path(move.neighbor) : nullptr;
    return !neighbor || !can_move_after(*current_picture, *object, *neighbor) ||
           move_floater_after(*current_picture, *object, *neighbor);
}

bool play_attributes(const PlayedToken& token)
{
    const StoredAttributes stored = read_attributes(token);
    if (Cruiser* object = find_object_by_path(stored.object); object && object != current_picture)
        set_list_attributes(*current_picture, *object, stored.open, stored.visible);
    return true;
}

bool parse_sized_path(TextCursor& line, std::string_view size_keyword, std::string& path)
{
    int32_t size = 0;
    return parse_long_param(line, size_keyword, size, path_sizes) && parse_string_data(line, size_t(size), path);
}

bool parse_move(TextCursor& line, TokenName name, Recording& out)
{
    StoredMove move;
    if (!parse_sized_path(line, "item_size", move.object) || !expect_keyword_line(line, "floater_move2")
        || !parse_sized_path(line, "to_size", move.neighbor))
        return false;
    if (move.object.size() + move.neighbor.size() + 10 > max_token_body)
        return fail_line(line, TextError::no_memory);
    put_paths(&out, name, {}, {move.object, move.neighbor});
    return true;
}

bool parse_attributes(TextCursor& line, TokenName name, Recording& out)
{
    int16_t open = 0, visible = 0;
    std::string path;
    if (!parse_short_param(line, "open", open, {0, 1}) || !parse_short_param(line, "visible", visible, {0, 1})
        || !parse_sized_path(line, "item_size", path))
        return false;
    put_paths(&out, name, {{uint8_t(open), uint8_t(visible)}}, {path});
    return true;
}

bool write_move(const Token& token, std::string& lines)
{
    const StoredMove move = read_move(token);
    return write_string_data(lines, "floater_move item_size ", move.object)
        && write_string_data(lines, "  floater_move2 to_size ", move.neighbor);
}

bool write_attributes(const Token& token, std::string& lines)
{
    const StoredAttributes stored = read_attributes(token);
    const std::string head = "floater_list_attributes open " + std::to_string(stored.open) +
                             " visible " + std::to_string(stored.visible);
    return write_string_data(lines, head + " item_size ", stored.object);
}

bool describe_move(const Token& token, DescribeRows& rows)
{
    const StoredMove move = read_move(token);
    return describe_field(rows, FieldType::whole, {}) && describe_field(rows, FieldType::whole, {})
        && describe_data(rows, path_label, move.object.size()) && describe_data(rows, neighbor_label, move.neighbor.size());
}

bool describe_attributes(const Token& token, DescribeRows& rows)
{
    return describe_field(rows, FieldType::byte, on_off_row(open_label))
        && describe_field(rows, FieldType::byte, on_off_row(shown_label))
        && describe_field(rows, FieldType::whole, {}) && describe_data(rows, path_label, read_attributes(token).object.size());
}

constexpr ScriptCommand script_commands[] = {
    {move_token, needs_document, "", {}, play_move, parse_move, write_move, describe_move},
    {attributes_token, needs_document, "", {}, play_attributes, parse_attributes, write_attributes, describe_attributes},
    {"floating_select", needs_document | recorded_again, "\"%s\"", {{FieldType::text, {}, value_row(path_label)}},
     play_select},
    {open_group, needs_document | needs_floating_selection, "", {}, [](const PlayedToken& token) {
         if (Group* group = group_of(current_picture->current_cruiser)) {
             group->open = token.sub_code & 1;
             record_command(group->open ? open_group : close_group);
         }
         load_object_settings();
         return true;
     }},
};

}  // namespace

std::vector<ObjectRow> object_rows(Picture& document)
{
    std::vector<ObjectRow> rows;
    add_rows(rows, document, 0);
    return rows;
}

bool fits_in_depth(Picture& document, Cruiser& object, const Cruiser& neighbor, int added)
{
    int levels = added + group_levels(object);
    for (Group* group = containing_group_of(document, &neighbor); group && group != &document;
         group = containing_group_of(document, group))
        ++levels;
    return levels < max_walk_levels;
}

ListLink& link_of_neighbor(Picture& document, Cruiser& neighbor)
{
    return &neighbor == &document ? document.objects : static_cast<ListLink&>(neighbor);
}

bool can_move_after(Picture& document, Cruiser& object, Cruiser& neighbor)
{
    for (Cruiser* around = &neighbor; around && around != &document; around = containing_group_of(document, around)) {
        if (around == &object)
            return false;
    }
    return &object != &document;
}

bool move_floater_after(Picture& document, Cruiser& object, Cruiser& neighbor)
{
    if (!fits_in_depth(document, object, neighbor, 0)) {
        show_message(groups_too_deep);
        return false;
    }
    put_paths(nullptr, move_token, {}, {make_selection_path(object), make_selection_path(neighbor)});
    note_cruiser_moved(begin_undo(document, undo_object_restacked, move_token.code), object);
    list_unlink(object);
    list_insert_after(link_of_neighbor(document, neighbor), object);
    redraw_floater(document, object);
    finish_object_change(document);
    return true;
}

void set_list_attributes(Picture& document, Cruiser& object, bool open, bool visible)
{
    const auto show = [&](Cruiser& o) { o.flags = visible ? o.flags & ~object_hidden : o.flags | object_hidden; };
    Group* group = group_of(&object);
    if (group)
        group->open = open;
    if (group && visible == bool(object.flags & object_hidden))
        for_each_cruiser_and_group_in(*group, show);
    show(object);
    put_paths(nullptr, attributes_token, {{uint8_t(group && open), uint8_t(visible)}}, {make_selection_path(object)});
    redraw_floater(document, object);
    finish_object_change(document);
}

void register_object_tree_commands() { register_script_commands(script_commands); }

}  // namespace canvora
