/*
 * Carries out the commands on the current color set, whether they come from the user or from a
 * script. Commands that honor the lock ask set_to_change for the set, alter it, and call
 * finish_change, which marks it as changed, announces its state and lays out the palette again.
 * Those that scripts can repeat are recorded after they have succeeded. Recorded colors go by
 * their `index`, while the palette and its selection go by the place in `entries`;
 * place_of_recorded_color translates. register_color_sets ties all this to the rest of the
 * program.
 */
#include "materials/color_sets/color_set_commands.h"

#include "color/active_colors.h"
#include "color/color_commands.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "materials/color_sets/color_set_files.h"
#include "materials/color_sets/color_set_window.h"
#include "materials/color_sets/nearest_colors.h"
#include "materials/library_search.h"
#include "materials/recoloring.h"
#include "palettes/register_palettes.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/tokens/command_registry.h"
#include "shell/commands/announcements.h"
#include "shell/commands/command_control.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int posterizing_title = 272, set_is_locked = 287, set_is_empty = 457, posterize_undo_name = 126;
constexpr int16_t rename_dialog = 115, find_dialog = 133, delete_alert = 183;
constexpr int16_t set_label = 480, index_label = 70;

// Without a set nothing is announced. Text and grid are announced as on or off, judged by whether
// their size is 0.
void announce_color_set()
{
    if (!current_color_set)
        return;
    const ColorSet& set = *current_color_set;
    announce_text("Color Set Name", set.name);
    announce_int("Color Set Rows", set.rows);
    announce_int("Color Set Columns", set.columns);
    announce_int("Color Set Square Width", set.square_width);
    announce_int("Color Set Square Height", set.square_height);
    announce_int("Color Set Sort Type", int(set.order));
    announce_state("Color Set Display Text", set.text_height != 0);
    announce_state("Color Set Display Grid", set.spacing != 0);
    announce_state("Color Set Lock", set.locked);
}

// Call this after the set has been altered, since both the announcements and the layout read its
// new state.
void finish_change()
{
    mark_color_set_changed();
    refresh_color_set_palette();
}

// Null without a set, and after a message when it is locked. Scripts ignore the lock.
ColorSet* set_to_change()
{
    if (!current_color_set)
        return nullptr;
    if (!current_color_set->locked || token_is_being_played())
        return &*current_color_set;
    announce_color_set();               // the control that was used shows the old state again
    show_message(set_is_locked);
    return nullptr;
}

// Accepts any number, including the -1 that stands for no selection or nothing found, so callers
// need no check of their own. The pointer holds only until entries are added, removed or replaced.
ColorSetEntry* entry_at(int index)
{
    const bool exists = current_color_set && index >= 0 && index < int(current_color_set->entries.size());
    return exists ? &current_color_set->entries[size_t(index)] : nullptr;
}

// In the order of ColorSetEntry::variances, which pick_color_set_square relies on when it turns
// places into Variability values.
std::array<Fixed, 3> current_variances()
{
    return {color_variability(Variability::hue), color_variability(Variability::saturation),
            color_variability(Variability::value)};
}

// Colors

void add_current_color_to_color_set()
{
    ColorSet* set = set_to_change();
    if (!set)
        return;
    // A color that is already there is refused even if its variances differ. The index left out
    // here is assigned by append_color_set_entry.
    if (std::ranges::count(set->entries, current_color(), &ColorSetEntry::color) ||
        !append_color_set_entry(*set, {current_color(), {}, current_variances()}))
        return mtb_beep(1);
    finish_change();
    // A new color is appended even to a sorted set, so the last place is the right one to select.
    select_color_set_square(int(set->entries.size()) - 1);
    record_command("add_color");
}

// Scripts count the colors as they were before any sorting, which isn't recorded.
int place_of_recorded_color(int index)
{
    if (!current_color_set)
        return -1;
    // If color 2 of 0 to 4 was deleted, a script's 3 still finds the same color, now at place 2. A
    // deleted one gives -1, which entry_at turns into null.
    const auto found = std::ranges::find(current_color_set->entries, index, &ColorSetEntry::index);
    return found == current_color_set->entries.end() ? -1 : int(found - current_color_set->entries.begin());
}

// Leaves the lock to the caller: delete_selected_color has checked it, and scripts ignore it.
void delete_color(int square)
{
    if (!entry_at(square))
        return;
    // Has to be read before the erasing, after which the place belongs to the next color or to
    // none.
    const int index = entry_at(square)->index;
    current_color_set->entries.erase(current_color_set->entries.begin() + square);
    // The selection is dropped before the layout, since its place now means another color.
    select_color_set_square(-1);
    finish_change();
    record_command("color_set_square_delete", {index});
}

void delete_selected_color(const CommandArgs&)
{
    constexpr int go_on = 1;
    // The lock is checked before the selection and the question, so nobody confirms a deletion
    // that is then refused.
    if (!set_to_change())
        return;
    if (!entry_at(selected_color_set_square()))
        return mtb_beep(1);
    // The selection is asked for again after the alert, and delete_color checks that the entry
    // exists.
    if (show_caution_alert(delete_alert) == go_on)
        delete_color(selected_color_set_square());
}

void find_color(const CommandArgs&)
{
    enum { ok = 1, cancel, by_name, by_color, name_field, find_button, result_text };
    constexpr int unnamed_text = 806;
    Dialog* dialog = current_color_set ? open_dialog(find_dialog) : nullptr;
    if (!dialog)
        return;
    choose_dialog_radio(dialog, by_name, by_color, by_color);
    enable_dialog_item(dialog, ok, false);
    // Return first finds, and then accepts what was found.
    const auto make_default = [dialog](int16_t button) {
        // The exchange hands back the former default button, which loses its mark, while the new
        // one is already stored for Return.
        dialog_item(dialog, std::exchange(dialog->default_item, button)).control->is_default = false;
        dialog_item(dialog, button).control->is_default = true;
        invalidate_window(dialog);
    };
    make_default(find_button);
    mtb_show_window(dialog);
    int item = 0, found = -1;
    // OK and Cancel are the two lowest items, so either one ends the loop.
    while ((item = next_dialog_hit()) > cancel) {
        if (item != find_button) {
            // Touching the name field, like its radio button, switches to the search by name. Only
            // a click on the other radio button chooses the color.
            choose_dialog_radio(dialog, by_name, by_color, item == by_color ? by_color : by_name);
            make_default(find_button);
            // Return must search again after any change, so Find becomes the default once more.
            continue;
        }
        const std::string wanted = mtb_get_dialog_item_text(dialog, name_field);
        found = dialog_item_value(dialog, by_color) ? nearest_color_set_index(*current_color_set, current_color())
                                                    : find_color_set_name(*current_color_set, wanted);
        const ColorSetEntry* entry = entry_at(found);
        const std::string unnamed = mtb_get_indexed_string(general_strings, unnamed_text);
        // A color without a name gets a text of its own, so that it can be told from a search that
        // found nothing, which shows an empty result.
        mtb_set_dialog_item_text(dialog, result_text, !entry ? "" : entry->name.empty() ? unnamed : entry->name);
        enable_dialog_item(dialog, ok, entry);
        make_default(entry ? ok : find_button);
    }
    mtb_dispose_dialog(dialog);
    if (item == ok && entry_at(found)) {
        // Only the color is taken over; the variances stay with pick_color_set_square.
        set_active_color(entry_at(found)->color);
        select_color_set_square(found);
    }
}

bool posterize_with_color_set()
{
    // Having no picture or no set counts as done, so a script goes on. Only an empty set returns
    // false.
    if (!current_picture || !current_color_set)
        return true;
    if (current_color_set->entries.empty()) {
        show_message(set_is_empty);
        return false;
    }
    NearestColors nearest(*current_color_set);
    // `nearest` is built once and serves all the pixels handed to the function. The command is
    // recorded only if the recoloring reports success.
    if (recolor_effect_target(posterize_undo_name, posterizing_title,
                              [&](std::span<uint32_t> pixels) { nearest.replace(pixels); }))
        record_command("posterize_using_color_set");
    checkpoint_wanted = true;           // a replay may find another color set
    return true;
}

// The set as a whole

bool open_color_set(const FileSpec* file_or_null)
{
    // Without a file the second argument is true. A failure ends here, before anything is
    // recorded.
    if (!read_color_set_file(file_or_null, !file_or_null))
        return false;
    const std::string& path = current_color_set->path;
    const bool among_own = path.starts_with(user_data_folder()) || path.starts_with(program_folder());
    // A set from the user's data folder or the program's folder is recorded by name, so the script
    // doesn't depend on where these folders lie. Other sets need their full path, unless it is too
    // long for a token.
    record_command("open_color_set", {among_own || path.size() > max_token_text ? current_color_set->name : path});
    return true;
}

void open_color_set_command(const CommandArgs&)
{
    if (open_color_set(nullptr))
        show_color_set_palette();
}

// Only the user's Cancel ends the script. In place of a set that is gone comes the program's own.
bool play_open_color_set(const PlayedToken& token)
{
    if (!ask_save_changed_color_set())
        return false;
    constexpr uint32_t types[] = {type_code("PCST")};
    const std::string& name = token.text(0);
    const std::optional<FileSpec> found = find_file_of_script(name, types, {}, [](const FileSpec&) { return true; });
    if (!found)
        show_message_with(file_not_opened, name);
    // After the message about a missing file the same name is tried in the program's folder. The
    // result of opening is ignored, so the script continues either way.
    const FileSpec file = found.value_or(file_spec_in_app_folder(name));
    (void)open_color_set(&file);
    return true;
}

void set_sort_type(const CommandArgs& args)
{
    if (ColorSet* set = set_to_change()) {
        // The clamp keeps the control's number within the four orders, 0 to 3, before it is cast.
        sort_color_set(*set, ColorSetOrder(std::clamp<int>(command_arg_index(args.control), 0, 3)));
        // Sorting moves the colors to other places, so the selected place would now mean a
        // different one.
        select_color_set_square(-1);
        finish_change();
    }
}

// Doesn't go through set_to_change, which would refuse to unlock a locked set. The lock isn't a
// change to the colors either, so the set isn't marked as changed.
void toggle_lock(const CommandArgs&)
{
    if (current_color_set)
        current_color_set->locked = !current_color_set->locked;
    announce_color_set();
}

// Switching off stores the size and sets it to 0: a text height of 24 becomes 0 with 24 saved, and
// the next call brings 24 back. A set that was read with 0 has nothing saved and gets `standard`.
template <int ColorSet::*shown, int ColorSet::*saved, int standard> void toggle_display(const CommandArgs&)
{
    ColorSet* set = set_to_change();
    if (!set)
        return;
    if (set->*shown)
        set->*saved = std::exchange(set->*shown, 0);
    else
        set->*shown = set->*saved ? set->*saved : standard;
    finish_change();
}

// The values are places in the array `stepped` of change_measure, so the two must keep the same
// order.
enum Step { increment, decrement, twice, half };

template <int ColorSet::*value, Step step> void change_measure(const CommandArgs&)
{
    ColorSet* set = set_to_change();
    if (!set)
        return;
    const int now = set->*value;
    const int limit = value == &ColorSet::rows || value == &ColorSet::columns ? max_grid_side : max_square_side;
    const int stepped[] = {now + 1, now - 1, now * 2, now / 2};
    // Halving 1 gives 0 and is raised to 1 again. Doubling 600 columns stops at 1024, and doubling
    // a width of 200 stops at 256.
    set->*value = std::clamp(stepped[step], 1, limit);
    finish_change();
}

void register_color_set_scripts()
{
    static const ScriptCommand commands[] = {
        {"open_color_set", no_rule, "\"%s\"", {{FieldType::text, {}, value_row(set_label)}}, play_open_color_set},
        {"new_color_set", no_rule, "", {}, [](const PlayedToken&) { return make_new_color_set(); }},
        {"add_color", no_rule, "", {}, [](const PlayedToken&) {
             // A refused color beeps but doesn't end the script, as the result is true in any
             // case.
             add_current_color_to_color_set();
             return true;
         }},
        {"color_set_square_store", no_rule, "index %d",
         {{FieldType::word, {0, max_set_colors}, value_row(index_label, 0, 10000)}},
         [](const PlayedToken& token) {
             const int square = place_of_recorded_color(token.number(0));
             // Both actions share this entry, and the lowest bit of sub_code selects deleting. A
             // place of -1 does nothing in either function.
             token.sub_code & 1 ? delete_color(square) : store_color_set_square(square);
             return true;
         }},
        {"posterize_using_color_set", needs_document, "", {}, [](const PlayedToken&) { return posterize_with_color_set(); }},
    };
    register_script_commands(commands);
}

}  // namespace

void refresh_color_set_palette()
{
    announce_color_set();
    layout_color_set_palette();
}

// Asks nothing about unsaved changes; make_new_color_set does that before it calls this. Pointers
// into the old set's entries are invalid afterwards.
void replace_color_set(ColorSet set)
{
    current_color_set = std::move(set);
    select_color_set_square(-1);
    refresh_color_set_palette();
}

bool make_new_color_set()
{
    if (!ask_save_changed_color_set())
        return false;
    // Unlike a set that was read, a new one is unlocked, so colors can be added at once. From its
    // grid of 1 by 1 append_color_set_entry lets it grow as a single row.
    replace_color_set({.name = untitled_name(), .entries = {}, .rows = 1, .columns = 1,
                       .square_width = 32, .square_height = 32, .text_height = 0, .spacing = 1, .locked = false});
    // Marking has to follow the replacement, as it concerns the set that is current at that
    // moment.
    mark_color_set_changed();
    record_command("new_color_set");
    return true;
}

// Ignores the lock, allows duplicates and records nothing. Without a set, or when it is full,
// nothing happens. The mask keeps the top byte 0, which find_color_set_entry_by_color needs for a
// match.
void add_named_color(uint32_t color, std::string_view name)
{
    if (current_color_set && append_color_set_entry(*current_color_set, {color & 0xFFFFFF, std::string(name)}))
        finish_change();
}

void pick_color_set_square(int index)
{
    const ColorSetEntry* entry = entry_at(index);
    if (!entry)
        return;
    set_active_color(entry->color);
    for (size_t i = 0; i < entry->variances.size(); ++i)
        if (color_variability(Variability(i)) != entry->variances[i])
            set_color_variability(Variability(i), entry->variances[i]);
}

// Replaces the color and its variances, while name and index stay. The index, not the place, is
// recorded, so a sorted palette makes no difference to the script.
void store_color_set_square(int index)
{
    ColorSetEntry* entry = entry_at(index);
    if (!entry)
        return;
    entry->color = current_color();
    entry->variances = current_variances();
    finish_change();
    record_command("color_set_square_store", {entry->index});
}

void rename_color_set_square(int index)
{
    enum { ok = 1, cancel, name_field };
    // The square is checked first, so one without a color brings up no message about the lock.
    Dialog* dialog = entry_at(index) && set_to_change() ? open_dialog(rename_dialog) : nullptr;
    if (!dialog)
        return;
    mtb_set_dialog_item_text(dialog, name_field, entry_at(index)->name);
    select_dialog_text(dialog, name_field);
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    while (item > cancel)
        item = next_dialog_hit();
    // The text must be fetched while the dialog still exists.
    const std::string name = mtb_get_dialog_item_text(dialog, name_field);
    mtb_dispose_dialog(dialog);
    // The entry is looked up anew, because no pointer is kept while the dialog handles events.
    if (item == ok && entry_at(index)) {
        entry_at(index)->name = name;
        finish_change();
    }
}

void register_color_sets()
{
    using S = ColorSet;
    // Commands without a named function use lambdas that capture nothing, which lets the table be
    // constexpr. The standards 18 and 2 repeat the defaults of ColorSet.
    static constexpr Command commands[] = {
        {"Open Color Set", open_color_set_command},
        {"New Color Set", [](const CommandArgs&) {
             if (make_new_color_set())
                 show_color_set_palette();
         }},
        {"Add Current Color To Color Set", [](const CommandArgs&) { add_current_color_to_color_set(); }},
        {"Delete Color From Color Set", delete_selected_color},
        {"Find Color", find_color},
        {"Posterize Using Color Set", [](const CommandArgs&) { (void)posterize_with_color_set(); }},
        {"Set Color Set Sort Type", set_sort_type},
        {"Toggle Color Set Lock", toggle_lock},
        {"Toggle Color Set Palette", [](const CommandArgs&) { toggle_color_set_palette(); }},
        {"Toggle Display Color Set Text", toggle_display<&S::text_height, &S::saved_text_height, 18>},
        {"Toggle Display Color Set Grid", toggle_display<&S::spacing, &S::saved_spacing, 2>},
        {"Increment Color Set Cols By One", change_measure<&S::columns, increment>},
        {"Decrement Color Set Cols By One", change_measure<&S::columns, decrement>},
        {"Double Color Set Cols", change_measure<&S::columns, twice>},
        {"Halve Color Set Cols", change_measure<&S::columns, half>},
        {"Increment Color Set Rows By One", change_measure<&S::rows, increment>},
        {"Decrement Color Set Rows By One", change_measure<&S::rows, decrement>},
        {"Double Color Set Rows", change_measure<&S::rows, twice>},
        {"Halve Color Set Rows", change_measure<&S::rows, half>},
        {"Increment Color Square Width By One", change_measure<&S::square_width, increment>},
        {"Decrement Color Square Width By One", change_measure<&S::square_width, decrement>},
        {"Double Color Square Width", change_measure<&S::square_width, twice>},
        {"Halve Color Square Width", change_measure<&S::square_width, half>},
        {"Increment Color Square Height By One", change_measure<&S::square_height, increment>},
        {"Decrement Color Square Height By One", change_measure<&S::square_height, decrement>},
        {"Double Color Square Height", change_measure<&S::square_height, twice>},
        {"Halve Color Square Height", change_measure<&S::square_height, half>},
    };
    register_commands(commands);
    register_color_set_scripts();
    register_color_set_window();
    // The state is asked for whenever conditions are gathered, so showing or hiding the palette
    // needs no call here.
    add_condition_source([](Conditions& conditions) {
        conditions[Condition::color_set_palette_shown] = color_set_palette_is_shown();
    });
    material_hooks.convert_color_sets = convert_old_color_sets;
    // Lets controls in palettes that open later show the state of the set, which was announced
    // before they existed.
    announce_when_palettes_open(announce_color_set);
}

}  // namespace canvora
