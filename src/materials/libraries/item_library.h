#pragma once
#include "materials/libraries/resource_items.h"
#include "script/tokens/keywords.h"

// The open library of gradations, and that of weaves: how items are chosen from it, saved into it
// and named in scripts. At the start it is the preferences file. The current item is a copy, and
// stays when its library changes or goes. Functions that return false have told the user why.

namespace canvora {

struct DescribeRows;
struct NameRule;
struct PlayedToken;
struct Recording;
struct TextCursor;
enum class FillWith : int16_t;

struct ItemLibraryKind {
    const ItemFormat& format;
    std::string_view drawer, binding;   // "Grad", "Current Grad"
    FillWith fill_source;
    TokenName token;                    // names the library and an item
    int16_t library_label;              // of the script list; the item's label follows it
    int open_prompt, cannot_open, no_such_item;     // messages
    int16_t replace_alert;

    std::string& (*current_name)();
    bool (*make_current)(std::string_view name, std::span<const uint8_t> data);     // false if it is damaged
};

struct ItemLibrary {
    const ItemLibraryKind& kind;
    FileSpec spec = {};
    ResFile file = no_res_file;
    std::vector<std::string> names = {};

    ItemFile items() const { return {kind.format, file}; }
};

// Another library than the open one also brings its first item, and records it.
bool open_item_library(ItemLibrary& library, const FileSpec& file);
void open_default_item_library(ItemLibrary& library);
bool ask_for_item_library(ItemLibrary& library);
// Call after its file was changed: lists the items again, also in the drawer.
void refresh_item_library(ItemLibrary& library);

void rename_current_item(ItemLibrary& library, std::string_view name);     // after the stored one was renamed
int current_item_index(const ItemLibrary& library);     // from 0; -1 when the library has none of that name
// Makes it current and what fills pour, and records that.
bool choose_library_item(ItemLibrary& library, std::string_view name);
// From the name popup, whose last lines lead to other libraries.
void choose_library_item_by_index(ItemLibrary& library, int index);
void choose_drawer_item(ItemLibrary& library, int id);

NameRule name_in_library(const ItemLibrary& library);      // asks before a namesake is replaced
// Stores it in the place of a namesake, and chooses it.
bool save_library_item(ItemLibrary& library, std::string_view name, std::span<const uint8_t> data);

// Scripts. A body token brings an item along for a library that may lack it, or not exist yet.
void record_item_choice(const ItemLibrary& library);
void put_item_choice(const ItemLibrary& library, Recording& recording);
bool play_item_choice(ItemLibrary& library, const PlayedToken& token);
bool parse_item_choice(TextCursor& line, TokenName name, Recording& out);
bool play_item_body(ItemLibrary& library, const PlayedToken& token);
bool parse_item_body(TextCursor& line, TokenName name, Recording& out);
bool write_item_body(const Token& token, std::string& lines);
bool describe_item_body(const ItemLibrary& library, DescribeRows& rows);

struct ItemBody {
    std::string library, name;
    std::span<const uint8_t> data;      // in the token
};
std::optional<ItemBody> read_item_body(const Token& token);
// For bodies of 32-bit words, which have their low byte first in text.
bool parse_image_body(TextCursor& line, TokenName name, Recording& out);
bool write_image_body(const Token& token, std::string& lines);

}  // namespace canvora
