#pragma once
#include "script/tokens/describe_rows.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

// A script of a session file as rows: one for each token, one for each field of an open token, and
// one for a whole stroke that is closed. Which tokens are open and selected is stored in the script.
//
// The outline holds a copy of the script, so drawing reads no file. Of a session that is still being
// recorded that is what was there when it was opened. Every change is stored at once; when that fails
// the user is told, the function returns false and nothing has changed. Changes make the rows anew.

namespace canvora {

struct SessionFile;

struct ScriptRow {
    uint32_t address = 0;               // of the token; of a field that of its token
    uint32_t size = 0;                  // of the token; of the first one of a stroke that of the whole stroke
    int32_t field = -1;                 // which row of describe_token; -1 for the token's own row
    uint8_t level = 1;                  // of indentation
    bool open = false, selected = false;

    bool is_token() const { return field < 0; }
    uint32_t end() const { return address + size; }
};

// Why the rows end before the script does; items of string list 32.
enum class OutlineFault : int16_t {
    none = 0,
    unknown_slider = 17, unknown_short_slider = 18, unknown_command = 19, damaged_fields = 20, damaged_token = 23,
};

struct ScriptSelection {
    int first = -1, last = -1, count = 0;       // rows
};

struct ScriptOutline {
    std::shared_ptr<SessionFile> file;  // null: no script is open
    int slot = -1;
    uint32_t created = 0;               // tells the script from a later one in its slot
    std::vector<uint8_t> bytes;
    std::vector<ScriptRow> rows;
    ScriptSelection selection;
    OutlineFault fault = OutlineFault::none;
};

// After a message the outline has no file: the script can't be read, or a token of it is damaged.
ScriptOutline open_script_outline(std::shared_ptr<SessionFile> file, int slot);

Token token_of_row(const ScriptOutline& outline, const ScriptRow& row);
DescribeRow field_of_row(const ScriptOutline& outline, const ScriptRow& row);
FieldValue value_of_row(const ScriptOutline& outline, const ScriptRow& row);
bool is_closed_stroke(const ScriptOutline& outline, const ScriptRow& row);

// Rows of fields have no marks, and are passed over. With `first` above `last` nothing is selected.
bool toggle_token_expanded(ScriptOutline& outline, int row);
bool select_script_rows(ScriptOutline& outline, int first, int last, bool deselect_others);
inline bool deselect_script_rows(ScriptOutline& outline) { return select_script_rows(outline, 0, -1, true); }

// These first stop a paused playback of the script.
bool set_field_value(ScriptOutline& outline, int row, const FieldValue& value);
bool insert_script_items(ScriptOutline& outline, uint32_t address, std::span<const uint8_t> tokens);
bool delete_selected_script_items(ScriptOutline& outline, int last_row);        // none after that row

}  // namespace canvora
