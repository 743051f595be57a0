/*
 * Flattens a document's nested groups into rows for a list, and moves, opens, shows, hides and
 * locks its objects in ways a script can repeat. move_floater_after and set_list_attributes do the
 * work both for direct calls and for playback, and each records its own token. Tokens name objects
 * by path, so a path must be made while the object is still where playback will look for it.
 * Playing, writing out and describing a token share one reader, and recording and parsing share
 * one writer; the two must agree on the layout of the body.
 */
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
#include "shell/commands/commands.h"

#include <algorithm>
#include <optional>

namespace canvora {

namespace {

constexpr TokenName move_token = "floater_move", attributes_token = "floater_list_attributes";
constexpr TokenName open_group = "floating_open_group", close_group = "floating_close_group";
constexpr int16_t path_label = 121, shown_label = 434, neighbor_label = 703, open_label = 704, locked_label = 727;
constexpr FieldRange path_sizes = {0, 100'000'000};

void add_rows(std::vector<ObjectRow>& rows, Group& group, int indent)
{
    // The list is walked backwards because its last object is the frontmost. A group's row comes
    // before those of its members: if the list holds A, G and D, and the open group G holds B and
    // C, the rows are D, G, C, B, A with indents 0, 0, 1, 1, 0.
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
    // Closed groups count as well, unlike in add_rows. An empty group gives 1, and a group that
    // holds an empty group gives 2.
    for (Cruiser& member : list_items<Cruiser>(group->objects))
        deepest = std::max(deepest, group_levels(member));
    return deepest + 1;
}

std::string read_path(ByteReader& in, uint32_t size)
{
    // The bytes are copied into the string, so the path doesn't depend on the token body
    // afterwards.
    const std::span<const uint8_t> text = read_bytes(in, size);
    return {text.begin(), text.end()};
}

void put_body(Recording* out_or_all, TokenName name, const ByteWriter& body)
{
    // With a recording the token is added to that, as when script text is parsed. With nullptr it
    // goes to record_token, as when an object has just been changed.
    const Token token{name.code, name.sub_code, body.bytes};
    out_or_all ? put_token(*out_or_all, token) : record_token(token);
}

// The token of a move holds two lengths and two paths.
struct StoredMove {
    std::string object, neighbor;
};
StoredMove read_move(const Token& token)
{
    ByteReader in{token.body};
    // Both lengths stand before the first path, so both must be read before either path is.
    const uint32_t first = read_u32(in), second = read_u32(in);
    return {read_path(in, first), read_path(in, second)};
}
void put_move(Recording* out_or_all, const StoredMove& move)
{
    ByteWriter body;
    write_u32(body, uint32_t(move.object.size()));
    write_u32(body, uint32_t(move.neighbor.size()));
    for (const std::string& path : {move.object, move.neighbor})
        body.bytes.insert(body.bytes.end(), path.begin(), path.end());
    put_body(out_or_all, move_token, body);
}

// That of attributes holds two bytes, a length, a path, and a word for the lock, which older ones don't tell.
struct StoredAttributes {
    bool open = false, visible = false;
    std::string object;
    std::optional<bool> locked = {};
};
StoredAttributes read_attributes(const Token& token)
{
    ByteReader in{token.body};
    // A braced list is evaluated from left to right, so the reads follow the order of the body. As
    // arguments of an ordinary function call they could run in another order.
    StoredAttributes stored = {read_u8(in) != 0, read_u8(in) != 0, read_path(in, read_u32(in))};
    // If the body ends after the path, this read fails and the lock stays empty, which is
    // different from a stored "unlocked".
    if (const uint16_t locked = read_u16(in); !in.failed)
        stored.locked = locked;
    return stored;
}
void put_attributes(Recording* out_or_all, const StoredAttributes& stored)
{
    // A path of 3 bytes gives a body of 2 + 4 + 3 = 9 bytes, or 11 with the word for the lock.
    ByteWriter body{{stored.open, stored.visible}};
    write_u32(body, uint32_t(stored.object.size()));
    body.bytes.insert(body.bytes.end(), stored.object.begin(), stored.object.end());
    if (stored.locked)
        write_u16(body, *stored.locked);
    put_body(out_or_all, attributes_token, body);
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
    // A path that finds nothing, or a move that can_move_after refuses, is skipped and still
    // counts as played. Only a move refused by move_floater_after, for its depth, returns false.
    return !neighbor || !can_move_after(*current_picture, *object, *neighbor) ||
           move_floater_after(*current_picture, *object, *neighbor);
}

bool play_attributes(const PlayedToken& token)
{
    const StoredAttributes stored = read_attributes(token);
    // A path can lead to the document itself, which has no row and is left alone. If the token
    // doesn't tell the lock, the object keeps the one it has.
    if (Cruiser* object = find_object_by_path(stored.object); object && object != current_picture)
        set_list_attributes(*current_picture, *object,
                            {stored.open, stored.visible, stored.locked.value_or(object->flags & object_locked)});
    return true;
}

bool parse_sized_path(TextCursor& line, std::string_view size_keyword, std::string& path)
{
    int32_t size = 0;
    // The size is checked against path_sizes first, so no negative number reaches the conversion
    // to size_t.
    return parse_long_param(line, size_keyword, size, path_sizes) && parse_string_data(line, size_t(size), path);
}

bool parse_move(TextCursor& line, TokenName, Recording& out)
{
    StoredMove move;
    // A move takes two lines of text, one for each path, and the second must start with its own
    // keyword. write_move produces the same two lines.
    if (!parse_sized_path(line, "item_size", move.object) || !expect_keyword_line(line, "floater_move2")
        || !parse_sized_path(line, "to_size", move.neighbor))
        return false;
    // The 10 covers the two lengths of 4 bytes each and leaves 2 bytes over.
    if (move.object.size() + move.neighbor.size() + 10 > max_token_body)
        return fail_line(line, TextError::no_memory);
    put_move(&out, move);
    return true;
}

bool parse_attributes(TextCursor& line, TokenName, Recording& out)
{
    int16_t open = 0, visible = 0, locked = 0;
    bool tells_lock = false;
    std::string path;
    // The lock may be left out. tells_lock remembers whether its keyword was there, so that a line
    // without it becomes a token without it, and not one that unlocks.
    if (!parse_short_param(line, "open", open, {0, 1}) || !parse_short_param(line, "visible", visible, {0, 1})
        || ((tells_lock = parse_optional_keyword(line, "locked")) && !parse_short_param(line, {}, locked, {0, 1}))
        || !parse_sized_path(line, "item_size", path))
        return false;
    put_attributes(&out, {open != 0, visible != 0, path, tells_lock ? std::optional(locked != 0) : std::nullopt});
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
    // The lock is written only if the token tells it, so that parsing the text gives the same
    // token again. An open, hidden, locked group starts with "floater_list_attributes open 1
    // visible 0 locked 1".
    const std::string head = "floater_list_attributes open " + std::to_string(stored.open) + " visible " +
                             std::to_string(stored.visible) + (stored.locked ? *stored.locked ? " locked 1" : " locked 0" : "");
    return write_string_data(lines, head + " item_size ", stored.object);
}

bool describe_move(const Token& token, DescribeRows& rows)
{
    const StoredMove move = read_move(token);
    // The fields are described in the order of the body, so the two lengths come first, without a
    // label, and take up their place.
    return describe_field(rows, FieldType::whole, {}) && describe_field(rows, FieldType::whole, {})
        && describe_data(rows, path_label, move.object.size()) && describe_data(rows, neighbor_label, move.neighbor.size());
}

bool describe_attributes(const Token& token, DescribeRows& rows)
{
    const StoredAttributes stored = read_attributes(token);
    return describe_field(rows, FieldType::byte, on_off_row(open_label))
        && describe_field(rows, FieldType::byte, on_off_row(shown_label))
        && describe_field(rows, FieldType::whole, {}) && describe_data(rows, path_label, stored.object.size())
        && (!stored.locked || describe_field(rows, FieldType::word, on_off_row(locked_label)));
}

constexpr ScriptCommand script_commands[] = {
    {move_token, needs_document, "", {}, play_move, parse_move, write_move, describe_move},
    {attributes_token, needs_document, "", {}, play_attributes, parse_attributes, write_attributes, describe_attributes},
    {"floating_select", needs_document | leaves_object | recorded_again, "\"%s\"", {{FieldType::text, {}, value_row(path_label)}},
     play_select},
    {open_group, needs_document | needs_floating_selection, "", {}, [](const PlayedToken& token) {
         // If the current object is no group, nothing changes and nothing is recorded, but the
         // token still counts as played.
         if (Group* group = group_of(current_picture->current_cruiser)) {
             // The lowest bit of sub_code tells opening from closing, so one function can serve
             // both. The command recorded next is chosen by the state reached.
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
    // The document is passed as the outermost group, so it gets no row itself and its direct
    // members have indent 0.
    add_rows(rows, document, 0);
    return rows;
}

bool fits_in_depth(Picture& document, Cruiser& object, const Cruiser& neighbor, int added)
{
    // Adds the levels inside the object to the groups around the neighbor, leaving out the
    // document. The neighbor itself doesn't count even if it is a group, since the object goes
    // beside it. A group holding a group (2), placed in one group (1) with 1 added, makes 4, which
    // must be less than max_walk_levels.
    int levels = added + group_levels(object);
    for (Group* group = containing_group_of(document, &neighbor); group && group != &document;
         group = containing_group_of(document, group))
        ++levels;
    return levels < max_walk_levels;
}

ListLink& link_of_neighbor(Picture& document, Cruiser& neighbor)
{
    // For the document this is the head of its list. What is inserted after the head comes first
    // in the list, and the first object is the rearmost.
    return &neighbor == &document ? document.objects : static_cast<ListLink&>(neighbor);
}

bool can_move_after(Picture& document, Cruiser& object, Cruiser& neighbor)
{
    // Walks outwards from the neighbor. Meeting the object on the way means that it is the
    // neighbor or a group around it, and linking it there would cut it off from the document in a
    // loop of its own.
    for (Cruiser* around = &neighbor; around && around != &document; around = containing_group_of(document, around)) {
        if (around == &object)
            return false;
    }
    return &object != &document;
}

bool move_floater_after(Picture& document, Cruiser& object, Cruiser& neighbor)
{
    // Checked before anything is recorded or relinked, so a refusal leaves no trace. Whether the
    // object would land in itself is not checked here: callers ask can_move_after first.
    if (!fits_in_depth(document, object, neighbor, 0)) {
        show_message(groups_too_deep);
        return false;
    }
    // Both paths are made before the object is unlinked, since playback looks for it at its old
    // place.
    put_move(nullptr, {make_selection_path(object), make_selection_path(neighbor)});
    // The undo step is told of the object while it is still linked at its old place.
    note_cruiser_moved(begin_undo(document, undo_object_restacked, move_token.code), object);
    list_unlink(object);
    list_insert_after(link_of_neighbor(document, neighbor), object);
    redraw_floater(document, object);
    finish_object_change(document);
    return true;
}

ListAttributes list_attributes_of(Cruiser& object)
{
    const Group* group = group_of(&object);
    return {group && group->open, !(object.flags & object_hidden), bool(object.flags & object_locked)};
}

void set_list_attributes(Picture& document, Cruiser& object, const ListAttributes& attributes)
{
    Group* group = group_of(&object);
    // The members of a group are touched only if the group's own flag changes. Locking a visible
    // group thus leaves a member hidden that was hidden by itself, while hiding and then showing
    // the group shows its members too.
    const auto set_flag = [&](ObjectFlag flag, bool on) {
        const auto apply = [&](Cruiser& o) { o.flags = on ? o.flags | flag : o.flags & ~flag; };
        if (group && on != bool(object.flags & flag))
            for_each_cruiser_and_group_in(*group, apply);
        // The object comes last, because its old flag decides above whether the members follow.
        apply(object);
    };
    if (group)
        group->open = attributes.open;
    set_flag(object_hidden, !attributes.visible);
    set_flag(object_locked, attributes.locked);
    // An object that is no group is recorded as not open, whatever the caller passed.
    put_attributes(nullptr, {group && attributes.open, attributes.visible, make_selection_path(object), attributes.locked});
    redraw_floater(document, object);
    finish_object_change(document);
}

static void change_lock(bool (*change)(bool locked))
{
    // `change` gets the present lock and returns the new one, so one function serves both toggling
    // and unlocking. The other attributes are passed back as they were read. Only the current
    // object is handled, and without one nothing happens.
    Cruiser* object = current_picture ? current_picture->current_cruiser : nullptr;
    if (!object)
        return;
    ListAttributes attributes = list_attributes_of(*object);
    attributes.locked = change(attributes.locked);
    set_list_attributes(*current_picture, *object, attributes);
}

void register_object_tree_commands()
{
    register_script_commands(script_commands);
    static constexpr Command commands[] = {
        {"Toggle Floater Lock", [](const CommandArgs&) { change_lock([](bool locked) { return !locked; }); }},
        {"Unlock Floater", [](const CommandArgs&) { change_lock([](bool) { return false; }); }},
    };
    register_commands(commands);
}

}  // namespace canvora
