#pragma once
#include "materials/library_kinds.h"
#include "materials/records/item_pictures.h"
#include "platform/base/fixed.h"
#include "script/tokens/command_registry.h"

// What the open libraries of floaters, patterns and nozzles share: opening, the drawer, the current
// item, and their tokens in scripts. Functions that return false have told the user why.

namespace canvora {

struct LibraryEntry;
struct NameRule;

struct RecordLibraryKind {
    LibraryKind kind;
    std::string_view drawer, binding;   // "Pattern", "Current Pattern"
    int default_file;                   // in the list of file names
    int open_prompt, no_such_item;      // messages

    bool (*load)(std::string_view name);    // takes an item of the open library into use
    bool (*in_use)();                       // false once something else has taken the place of what was loaded
    void (*record)();                       // that the current item was chosen

    // The data of a body token is this many words, of which the first are height and width, and then
    // the pixels. The function takes the settings from them; false if they can't be right.
    size_t body_words;
    bool (*read_body)(std::span<const int32_t> words, Picture& picture, NozzleSettings& nozzle);
};

struct RecordLibrary {
    const RecordLibraryKind& kind;
    std::shared_ptr<AttrFile> file = nullptr;   // null while none is open
    std::vector<std::string> names = {};        // in the drawer: the items that have a preview
    std::string current = {};                   // the library may have lost that item since
};

// Another library than the open one also brings its first item.
bool open_record_library(RecordLibrary& library, const FileSpec& file);
// At the start. `preferred` is tried before the program's own; the program also runs without one.
void open_default_record_library(RecordLibrary& library, std::string_view preferred = {});
bool ask_for_record_library(RecordLibrary& library);
void refresh_record_library(RecordLibrary& library);    // after its file was changed; the current item stays

bool library_has_item(const RecordLibrary& library, std::string_view name);
bool library_is_writable(const RecordLibrary& library);
int current_item_index(const RecordLibrary& library);   // from 0; -1 when the library has none of that name
int used_item_index(const RecordLibrary& library);      // the same, and -1 when something else has taken its place
// Loads it and records that, unless it is in use already; its scale then stays.
bool choose_record_item(RecordLibrary& library, std::string_view name);
// From the drawer, or from the name popup, whose last line leads to other libraries. Returns true
// if an item was chosen.
bool choose_record_item_by_index(RecordLibrary& library, int index);

// Returns true if there is no item of that name, or the user agrees to replace it.
bool may_replace_item(const RecordLibrary& library, std::string_view name, int16_t alert);
NameRule name_in_library(const RecordLibrary& library, int16_t replace_alert);      // asks that
// Stores the object and chooses it.
bool add_record_item(RecordLibrary& library, const Cruiser& object, std::string_view name,
                     const NozzleSettings* nozzle_or_null = nullptr);

std::vector<LibraryEntry> list_record_items(const RecordLibrary& library);      // for its drawer

// Scripts

// Returns null if there is no such library with that item. Without a name of an item, any will do.
std::shared_ptr<AttrFile> find_record_library_of_script(const RecordLibrary& library, std::string_view name, std::string_view item);
// Write a token that names the library and the current item.
void put_item_choice(const RecordLibrary& library, TokenName token, Recording& recording);
void record_item_choice(const RecordLibrary& library, TokenName token);
enum class PlayedChoice { chosen, in_use, missing, failed };    // missing: the script goes on with the old item
PlayedChoice play_item_choice(RecordLibrary& library, const PlayedToken& token);
// Adds the item that the token brings along to a library that lacks it, or doesn't exist yet.
bool play_item_body(RecordLibrary& library, const PlayedToken& token);
// With sub-code 1 that token opens the item as a document; otherwise a replay would apply the steps in that
// document to the one before. Returns false if the item can't be made the current one.
bool find_item_to_check_out(RecordLibrary& library, const PlayedToken& token);
bool describe_image_body(const Token& token, DescribeRows& rows);
constexpr int16_t script_library_label = 340, script_item_label = 341;

// Scaled items

constexpr int max_scaled_side = 8191;
Fixed possible_scale(const Picture& image, Fixed scale);        // a smaller one if either side would get too long
int scaled_length(int length, Fixed scale);             // to the nearest pixel, from 1 to max_scaled_side
// Returns the image in that size, as a scratch picture or as a new document that is still without its
// window. Of the settings it has only the name. Null after a message.
Owned<Picture> resized_item(const Picture& image, int height, int width, bool as_document);
bool open_checked_out_item(Owned<Picture> document, const RecordLibrary& library);

}  // namespace canvora
