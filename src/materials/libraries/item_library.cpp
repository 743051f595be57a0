/*
 * Keeps one open library of named items in step with its drawer, the current item and the script
 * tokens. Choices by name, index or drawer id meet in choose_library_item, which loads the item,
 * makes it what fills pour and records the choice. A newly opened file is swapped in and listed
 * again before an item is loaded, because the announced index is looked up in that list. Played
 * choice tokens end in the same functions, while a body token only adds its item to a file and
 * leaves the current item alone.
 */
#include "materials/libraries/item_library.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/name_dialog.h"
#include "foundation/files/folder_search.h"
#include "materials/library_search.h"
#include "palettes/drawers/drawer.h"
#include "palettes/register_palettes.h"
#include "platform/dialogs/dialogs.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "selection/fills/fill_source.h"
#include "shell/commands/announcements.h"
#include "shell/preferences/preferences_file.h"

#include <algorithm>

namespace canvora {

// Accepts no_res_file and then closes nothing, so callers can pass on the result of a failed open
// or the file of a library that was never opened.
static void close_library_file(ResFile file)
{
    const ResFileScope scope(mtb_current_res_file());
    if (file != no_res_file)
        mtb_close_res_file(file);
}

int current_item_index(const ItemLibrary& library)
{
    // The match is by name alone, so after another library is opened, the current item can be
    // found at the place of a namesake there.
    const auto found = std::ranges::find(library.names, library.kind.current_name());
    return found == library.names.end() ? -1 : int(found - library.names.begin());
}

void rename_current_item(ItemLibrary& library, std::string_view name)
{
    // The list of names isn't touched here. Until refresh_item_library reads the file again,
    // current_item_index finds the new name only if it was listed before.
    library.kind.current_name() = name;
    announce_text(std::string(library.kind.drawer) + " Name", name);
}

void refresh_item_library(ItemLibrary& library)
{
    // The icons are brought up to date first, so that the drawer, refreshed last, doesn't miss
    // those that were only now drawn.
    update_library_icons(library.items());
    library.names = library_item_names(library.items());
    refresh_library_drawer(find_library_drawer(library.kind.drawer));
}

static bool load_item(ItemLibrary& library, std::string_view name)
{
    const auto data = read_library_item(library.items(), name);
    // make_current is called only with data that could be read. This separates the two messages
    // below: no data means there is no such item, and data that was refused means it is damaged.
    const bool good = data && library.kind.make_current(name, *data);
    if (!good)
        show_message_with(data ? item_is_damaged : library.kind.no_such_item, name);
    // Announced after a failure too. The index comes from the name that is current now, so a popup
    // that already shows the rejected line can go back.
    announce_int(library.kind.binding, current_item_index(library));
    adjust_menus();
    return good;
}

// Returns whether it is another one.
static bool take_library_file(ItemLibrary& library, const FileSpec& spec, ResFile file)
{
    // The old file is closed even when it equals the new one: each open is paired with one close,
    // and the caller has just opened the file once more. The list is read again in that case too.
    const ResFile before = std::exchange(library.file, file);
    close_library_file(before);
    library.spec = spec;
    refresh_item_library(library);
    return before != file;
}

bool open_item_library(ItemLibrary& library, const FileSpec& spec)
{
    // A file that can't be opened leaves the library, its list and the current item as they were.
    const ResFile file = open_library_res_file(spec, library.kind.cannot_open);
    if (file == no_res_file)
        return false;
    // The first item is loaded only from a different file that has items, so opening the same
    // library again keeps the current one. It goes through load_item, which leaves the fill source
    // alone. If that item is damaged the result is still true, because the library itself is open.
    if (take_library_file(library, spec, file) && !library.names.empty() && load_item(library, library.names.front()))
        record_item_choice(library);
    return true;
}

void open_default_item_library(ItemLibrary& library)
{
    (void)open_item_library(library, file_spec_in_app_folder(preferences_name()));
}

bool ask_for_item_library(ItemLibrary& library)
{
    FileSpec spec;
    const std::string prompt = mtb_get_indexed_string(general_strings, library.kind.open_prompt);
    const bool opened = choose_library_file(library.kind.format.kind, prompt, spec) && open_item_library(library, spec);
    // Also after a cancel or a failure, because the popup line that leads here is no item and the
    // popup has to show the current one again.
    announce_int(library.kind.binding, current_item_index(library));
    return opened;
}

bool choose_library_item(ItemLibrary& library, std::string_view name)
{
    // A failed load ends here, before the fill source is changed or anything is recorded.
    if (!load_item(library, name))
        return false;
    set_fill_with(library.kind.fill_source);
    record_item_choice(library);
    return true;
}

void choose_library_item_by_index(ItemLibrary& library, int index)
{
    // With three names, indexes 0 to 2 choose an item, 3 does nothing, and 4 or more asks for
    // another library. Negative indexes do nothing either.
    const int count = int(library.names.size());
    if (index > count)
        (void)ask_for_item_library(library);
    else if (index >= 0 && index < count)
        (void)choose_library_item(library, library.names[size_t(index)]);
}

void choose_drawer_item(ItemLibrary& library, int id)
{
    // Read before the choice, since choose_library_item changes it. Drawer ids start at 1, so id 1
    // becomes index 0, and id 0 becomes -1, which is ignored.
    const FillWith before = get_fill_with();
    choose_library_item_by_index(library, id - 1);
    if (!palettes_are_open())           // it is only the item of the last run
        set_fill_with(before);
}

NameRule name_in_library(const ItemLibrary& library)
{
    // The rule holds a reference to the library and must not outlive it. It looks in the file
    // rather than in the listed names, and asks only when there is a namesake.
    return {any_name_bytes, [&library](const std::string& name) {
                constexpr int replace = 1;
                mtb_set_param_text(name);
                return !has_library_item(library.items(), name) || show_caution_alert(library.kind.replace_alert) == replace;
            }};
}

bool save_library_item(ItemLibrary& library, std::string_view name, std::span<const uint8_t> data)
{
    // The order below matters: the list must contain the new item before it is chosen, or the
    // announced index would be -1. Choosing it also loads the new data when a namesake was
    // replaced, as the current item is a copy.
    if (!store_library_item(library.items(), name, data))
        return false;
    refresh_item_library(library);
    return choose_library_item(library, name);
}

// Scripts

// An item that no library has would only make the replay ask for it.
void put_item_choice(const ItemLibrary& library, Recording& recording)
{
    // The texts are the library and then the item, which play_item_choice reads back as text 0 and
    // text 1.
    if (current_item_index(library) >= 0)
        put_command(recording, library.kind.token, {library_name_in(recording, library.spec), library.kind.current_name()});
}

void record_item_choice(const ItemLibrary& library)
{
    record_in_each([&](Recording& recording) { put_item_choice(library, recording); });
}

static bool library_holds(const ItemLibrary& library, const FileSpec& spec, std::string_view name)
{
    const ResFileScope scope(mtb_current_res_file());
    // Opened for reading only, as this is just a test of a candidate. A file that doesn't open
    // counts as one without the item.
    const ResFile file = mtb_open_res_file(file_path(spec), false);
    const bool holds = has_library_item({library.kind.format, file}, name);
    close_library_file(file);
    return holds;
}

bool play_item_choice(ItemLibrary& library, const PlayedToken& token)
{
    const std::string& name = token.text(1);
    const std::optional<FileSpec> spec =
        find_library_of_script(token.text(0), library.kind.format.kind, library.spec,
                               [&](const FileSpec& file) { return library_holds(library, file, name); });
    if (!spec) {
        // Refusing stops the whole replay through user_abort. Agreeing goes on with the item that
        // is current already, and counts as success.
        user_abort = !ask_missing_library_item(library.kind.format.kind, name);
        if (!user_abort)
            record_item_choice(library);        // the one that takes its place
        return !user_abort;
    }
    // take_library_file is used instead of open_item_library, which would first load and record
    // the first item of that library, a choice the script doesn't contain.
    if (!is_same_library(*spec, library.spec)) {
        const ResFile file = open_library_res_file(*spec, library.kind.cannot_open);
        if (file == no_res_file)
            return false;
        (void)take_library_file(library, *spec, file);
    }
    return choose_library_item(library, name);
}

static bool parse_names(TextCursor& line, ByteWriter& out)
{
    std::string library, item;
    if (!parse_string_param(line, library) || !parse_string_param(line, item))
        return false;
    // The library name is brought into its script form here, so a script that uses the present
    // file name of a renamed library gives the same token as one with the old name.
    write_padded_text(out, library_name_for_scripts(library));
    write_padded_text(out, item);
    return true;
}

bool parse_item_choice(TextCursor& line, TokenName name, Recording& out)
{
    ByteWriter names;
    // Nothing is put into the recording until the whole line has been read.
    if (!parse_names(line, names) || !parse_end_of_line(line))
        return false;
    put_token(out, {name.code, name.sub_code, names.bytes});
    return true;
}

std::optional<ItemBody> read_item_body(const Token& token)
{
    ByteReader in{token.body};
    // The length isn't needed here: the two names are read one after the other, and all that
    // follows them is the data. That data points into the token, so the result must not outlive
    // it.
    skip_bytes(in, 2);                  // the length of the names
    ItemBody body;
    body.library = read_padded_text(in);
    body.name = read_padded_text(in);
    body.data = in.rest;
    return in.failed ? std::nullopt : std::optional(body);
}

bool play_item_body(ItemLibrary& library, const PlayedToken& token)
{
    const std::optional<ItemBody> body = read_item_body(token);
    // The item is checked in full, even by drawing it, before a file is created or opened. A
    // damaged token therefore leaves no empty library behind.
    if (!body || body->name.empty() || !name_fits(body->name) || !library.kind.format.draw_sample(body->data)) {
        show_message_with(item_is_damaged, body ? body->name : "");
        return false;
    }
    const FileSpec spec = library_for_item_of_script(body->library, library.kind.format.kind, library.spec);
    // A missing library is created first because the call below only opens files. If creating
    // fails, that call shows the message.
    if (FileInfo info; !mtb_pb_get_file_info(spec, info))
        (void)create_resource_file(spec);
    const ItemFile items{library.kind.format, open_library_res_file(spec, library.kind.cannot_open)};
    if (items.file == no_res_file)
        return false;
    // An item of that name is kept and not replaced, so playing the script again doesn't overwrite
    // it.
    const bool good = has_library_item(items, body->name) || store_library_item(items, body->name, body->data);
    close_library_file(items.file);
    // The handle is only compared after the close. The open library needs a new list when the item
    // went into its own file.
    if (items.file == library.file)
        refresh_item_library(library);
    return good;
}

static void reverse_words(std::vector<uint8_t>& data)
{
    // One to three bytes left over at the end stay in place: 01 02 03 04 05 06 becomes 04 03 02 01
    // 05 06. Doing it twice restores the data, so reading and writing share it.
    for (auto word = data.begin(); data.end() - word >= 4; word += 4)
        std::reverse(word, word + 4);
}

static bool parse_body(TextCursor& line, TokenName name, bool low_byte_first, Recording& out)
{
    constexpr FieldRange sizes = {0, 1000000};
    ByteWriter names, body;
    int32_t size = 0;
    std::vector<uint8_t> data;
    // The order is that of the text: names, size, end of line, then the hex block. The size counts
    // bytes and is held to the limit before the block is read.
    if (!parse_names(line, names) || !parse_long_param(line, "size", size, sizes) || !parse_end_of_line(line) ||
        !read_hex_data_block(line, size_t(size), data))
        return false;
    if (low_byte_first)
        reverse_words(data);
    // This is the layout that read_item_body expects: a 16-bit length of both names, the names,
    // then the data up to the end of the token.
    write_u16(body, uint16_t(names.bytes.size()));
    write_bytes(body, names.bytes);
    write_bytes(body, data);
    put_token(out, {name.code, 0, body.bytes});
    return true;
}

static bool write_body(const Token& token, bool low_byte_first, std::string& lines)
{
    const std::optional<ItemBody> body = read_item_body(token);
    if (!body)
        return false;
    lines += std::string(keyword_of(token)) + ' ';
    write_quoted_string(lines, body->library);
    lines += ' ';
    write_quoted_string(lines, body->name);
    lines += " size " + std::to_string(body->data.size()) + '\n';
    // Turned round in a copy, because the span points into the token, which has to keep its own
    // byte order.
    std::vector<uint8_t> data(body->data.begin(), body->data.end());
    if (low_byte_first)
        reverse_words(data);
    write_hex_data_block(lines, data);
    return true;
}

bool parse_item_body(TextCursor& line, TokenName name, Recording& out) { return parse_body(line, name, false, out); }
bool parse_image_body(TextCursor& line, TokenName name, Recording& out) { return parse_body(line, name, true, out); }
bool write_item_body(const Token& token, std::string& lines) { return write_body(token, false, lines); }
bool write_image_body(const Token& token, std::string& lines) { return write_body(token, true, lines); }

bool describe_item_body(const ItemLibrary& library, DescribeRows& rows)
{
    // The rows follow the layout of the body: the length word gets no label, then come the library
    // and the item, whose label is the next number.
    const int16_t label = library.kind.library_label;
    return describe_field(rows, FieldType::word, {}) && describe_field(rows, FieldType::text, value_row(label)) &&
           describe_field(rows, FieldType::text, value_row(int16_t(label + 1)));
}

}  // namespace canvora
