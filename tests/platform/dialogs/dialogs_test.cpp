/*
 * Plays whole dialogs, alerts and file panels from scripted keys and clicks and checks the items
 * answered, the values kept and the layout. The input is queued before the dialog is run, because
 * running it blocks until it is left. A hook, other_events, sets quit_requested on a null event,
 * so a dialog that has used up its input ends instead of waiting. Dialogs come from a plan built
 * here or from the resource file that the fixture opens. The file panel tests work in a temporary
 * folder, and last_dialog_folder carries the place from one panel to the next.
 */
#include "platform/desktop.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/dialogs/dialogs.h"
#include "platform/dialogs/file_panel.h"
#include "platform/files/resources.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace canvora;

namespace {

struct Dialogs : testing::Test {
    Desktop desk;
    // Opened before a test begins, since the alerts and DLOG resources are looked up in it.
    ResFile resources = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    Dialogs() { press_ticks = 0; }
    ~Dialogs() override
    {
        // Both hooks are global; one left in place would act on the next test's dialogs.
        other_events = nullptr;
        alert_answer = nullptr;
        mtb_close_res_file(resources);
    }

    void keys(const std::u32string& characters, uint8_t modifiers = 0)
    {
        for (const char32_t c : characters) {
            desk.ms += 20;      // at once they would be one key held down
            // Return and Space are sent with their key codes; the other characters go with code 0,
            // so the dialogs have to know them by character.
            desk.key(c == char_return ? key_return : c == ' ' ? key_space : 0, c, modifiers);
        }
    }
    // The items that a modal dialog answers until it is left by item 1 or 2, or the keys are used up.
    static std::vector<int> run(Dialog* dialog)
    {
        mtb_show_window(dialog);
        // A null event means that the queue is empty. Quitting makes the modal call answer 0,
        // which ends the loop below.
        other_events = [](Event& event, Dialog*) { quit_requested = event.kind == null_event; };
        std::vector<int> hits;
        // Items 1 and 2 are OK and Cancel, so anything above them is noted and the dialog goes on.
        for (int item = 0; hits.empty() || item > 2;) {
            mtb_modal_dialog(nullptr, item);
            if (item == 0)
                break;
            hits.push_back(item);
        }
        // Cleared so that the same dialog can be run again.
        quit_requested = false;
        return hits;
    }
};

DialogPart part(PartKind kind, int16_t item, std::string text, uint8_t flags = 0)
{
    DialogPart out;
    out.kind = kind;
    out.item = item;
    out.text = std::move(text);
    out.flags = flags;
    return out;
}

// Two fields, a check box, three radio buttons of which the middle one is off, a popup, and a list.
Dialog* sample_dialog()
{
    DialogPlan plan;
    plan.title = "Sample";
    plan.parts = {
        part(PartKind::label, 0, "Width:"), part(PartKind::edit, 3, "10", part_beside),
        part(PartKind::label, 0, "Resolution:"), part(PartKind::edit, 4, "72", part_beside),
        part(PartKind::check_box, 5, "Keep proportions"),
        part(PartKind::radio_button, 6, "North"), part(PartKind::radio_button, 7, "East", part_inactive),
        part(PartKind::radio_button, 8, "South"),
        part(PartKind::user, 9, ""), part(PartKind::list, 10, ""),
        part(PartKind::buttons, 0, ""), part(PartKind::button, 2, "Cancel"), part(PartKind::button, 1, "OK"),
    };
    // Indexes count the labels too: parts[8] is item 9 and parts[9] is item 10. Both are without
    // text, so their size is given here.
    plan.parts[8].width = plan.parts[9].width = 120;
    plan.parts[8].height = 22;
    plan.parts[9].height = 56;
    Dialog* dialog = new_dialog_from_plan(plan, nullptr);
    auto menu = std::make_unique<Menu>();
    menu->items = {{.text = "Inches"}, {.text = "-"}, {.text = "Pixels"}};
    // Item 9 is a bare user item until this puts the popup into it, set to its first entry.
    mtb_build_popup_control(dialog, 9, std::move(menu), 1);
    dialog_item(dialog, 10).list->rows = {"Chalk", "Oil", "Water"};
    set_dialog_item_value(dialog, 6, 1);
    return dialog;
}

constexpr char32_t tab = char_tab, enter = char_return, escape = char_escape, down = char_down;

}  // namespace

TEST_F(Dialogs, WorkByKeyboardAlone)
{
    // The focus starts in field 3 and Tab goes on to 4, 5, the radio buttons as one stop, the
    // popup, the list, Cancel and OK. In the popup the first Down passes the line to Pixels and is
    // a hit; the second finds nothing further and is none. In the list both Downs choose a row,
    // hence 10 twice.
    const struct { const char* what; std::u32string keys; std::vector<int> hits; } cases[] = {
        {"Return is the default button", {enter}, {1}},
        {"Escape cancels", {escape}, {2}},
        {"typing replaces the first field", {'5', enter}, {3, 1}},
        {"Tab selects the next field", {tab, '9', enter}, {4, 1}},
        {"Space switches a check box", {tab, tab, ' ', enter}, {5, 1}},
        {"arrows choose the next radio button that is on", {tab, tab, tab, down, enter}, {8, 1}},
        {"arrows choose in a popup, past the line", {tab, tab, tab, tab, down, down, enter}, {9, 1}},
        {"arrows choose in a list", {tab, tab, tab, tab, tab, down, down, enter}, {10, 10, 1}},
        {"on to Cancel and OK; Return presses the one with the focus", {tab, tab, tab, tab, tab, tab, enter}, {2}},
        {"Space presses it too", {tab, tab, tab, tab, tab, tab, tab, ' '}, {1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Dialog* dialog = sample_dialog();
        keys(c.keys);
        EXPECT_EQ(run(dialog), c.hits);
        mtb_dispose_dialog(dialog);
    }
}

TEST_F(Dialogs, KeepWhatWasTypedAndChosen)
{
    Dialog* dialog = sample_dialog();
    // Types in field 3, then in 4, passes the check box and the radio buttons, moves the popup to
    // its third entry and the list to its second row. Both values count from 1, and the line in
    // the popup counts as an entry.
    keys({U'é', tab, '9', tab, tab, tab, down, tab, down, down, enter});
    run(dialog);
    EXPECT_EQ(mtb_get_dialog_item_text(dialog, 3), "é");
    EXPECT_EQ(mtb_get_dialog_item_text(dialog, 4), "9");
    EXPECT_EQ(mtb_get_popup_value(dialog, 9), 3);
    EXPECT_EQ(dialog_item_value(dialog, 10), 2);

    hide_dialog_item(dialog, 3);
    enable_dialog_item(dialog, 4, false);
    // The focus stayed in the list when the first run ended, so the second run goes on from there.
    keys({tab}, host::shift);       // from the list back to the popup, which opens
    // Space opens the popup, the first Return chooses what is already chosen, and the second
    // presses OK.
    keys({' ', enter, enter});
    EXPECT_EQ(run(dialog), (std::vector{1})) << "the same choice is no hit";
    // From the popup: the list, Cancel, OK, round to the check box, and then the radio buttons,
    // where 6 is the one that is on.
    keys({tab, tab, tab, tab, tab, enter});
    run(dialog);
    EXPECT_EQ(dialog->focus_item, 6) << "past the hidden and the inactive field";
}

TEST_F(Dialogs, AnswerTheMouseOnlyWhereTheyCan)
{
    Dialog* dialog = sample_dialog();
    const auto click = [&](int item) {
        // Item rectangles are local to the dialog; adding its origin gives the screen position. 6
        // units inside the corner is enough to hit each of these items.
        const Rect r = dialog_item(dialog, item).rect;
        desk.click(dialog->origin.h + r.left + 6, dialog->origin.v + r.top + 6);
    };
    for (const int item : {7, 5, 10, 10, 4, 2})     // 7 is inactive; the second click on the row is a double click
        click(item);
    EXPECT_EQ(run(dialog), (std::vector{5, 10, 10, 4, 2}));
    EXPECT_TRUE(dialog_item(dialog, 10).list->double_clicked);
    // edit_field is the item number less one: the click on field 4 gives 3.
    EXPECT_EQ(dialog->edit_field, 3);
}

// Correct Colors shows the items of one of its four modes at a time, all in the same place. So does
// Customize Controls Palette with the check boxes of each kind of setting.
static bool never_shown_together(int dialog, int a, int b)
{
    // Mode 0 holds the items below 11, which stay visible in each mode and so may not overlap
    // anything. Items 12 and 16 are in modes 1 and 2 and may share a place; 12 and 13 may not.
    const auto mode = [](int item) { return item < 11 ? 0 : item < 15 ? 1 : item < 17 ? 2 : item < 19 ? 3 : 4; };
    // Here the kinds aren't told apart: two items from 6 to 34 pass even if they belong to the
    // same kind.
    if (dialog == 527)
        return std::min(a, b) >= 6 && std::max(a, b) <= 34;
    return dialog == 307 && mode(a) && mode(b) && mode(a) != mode(b);
}

TEST_F(Dialogs, LayPartsOutWithoutOverlap)
{
    // Indexes begin at 1, and the loop ends at the first one without a resource.
    for (int i = 1; Resource* resource = mtb_get_indexed_resource(type_code("DLOG"), i); ++i) {
        SCOPED_TRACE(resource->id);
        std::optional<DialogPlan> plan = get_dialog_plan(resource->id);
        ASSERT_TRUE(plan);
        const std::vector<Rect> rects = place_parts(*plan);
        for (size_t a = 0; a < rects.size(); ++a) {
            EXPECT_LE(rects[a].right, plan->width);
            EXPECT_LE(rects[a].bottom, plan->height);
            Rect shared;
            // Starting below a compares each pair once.
            for (size_t b = 0; b < a; ++b) {
                // Parts without an item number, such as labels, aren't checked. A group may
                // contain what follows it, so it has to come before its contents in the plan: only
                // the earlier part of a pair is tested for being one.
                const bool may_touch = !plan->parts[a].item || !plan->parts[b].item || plan->parts[b].kind == PartKind::group ||
                                       never_shown_together(resource->id, plan->parts[a].item, plan->parts[b].item);
                EXPECT_TRUE(may_touch || !mtb_intersect_rect(rects[a], rects[b], shared))
                    << plan->parts[a].item << " on " << plan->parts[b].item;
            }
        }
    }
    Dialog* dialog = sample_dialog();
    EXPECT_EQ(dialog_item(dialog, 3).rect.left, dialog_item(dialog, 4).rect.left) << "behind the wider label";
}

TEST_F(Dialogs, KeepTheirTitleInReachOnASmallScreen)
{
    // For a resize, the two positions are the new width and height.
    host::inject(desk.input(host::Kind::resize, 400, 200));
    desk.take_all();
    DialogPlan plan;
    plan.width = 300;
    // Centered on a height of 200, this would begin at (200 - 500) / 2 = -150, with the title out
    // of reach.
    plan.height = 500;
    Dialog* dialog = new_dialog_from_plan(plan, nullptr);
    mtb_show_window(dialog);
    EXPECT_EQ(window_frame(dialog).top, look::menu_bar_height);
}

TEST_F(Dialogs, RefuseDamagedResources)
{
    // A copy, so that the shortened views below refer to bytes owned here.
    const std::vector<uint8_t> whole = mtb_get_resource(type_code("DLOG"), 1600)->data;
    EXPECT_TRUE(read_dialog_plan(whole));
    // Cuts the resource after each possible number of bytes, from none to one short of the whole.
    for (size_t size = 0; size < whole.size(); ++size)
        EXPECT_FALSE(read_dialog_plan(std::span(whole).first(size))) << size;
}

TEST_F(Dialogs, AlertsShowNamesAsTheyAreAndAnswerTheirButtons)
{
    // The name itself looks like a placeholder and a format. It has to come through unchanged, so
    // inserted text may not be expanded a second time.
    mtb_set_param_text("100% ^1 %s");
    // With this hook set, an alert answers the hook's result, here 7, without waiting for input.
    // Set to null again below, it lets the keys decide.
    alert_answer = [](int16_t, const std::string& text) {
        EXPECT_EQ(text, "Save the changes to “100% ^1 %s” before closing?");
        return 7;
    };
    EXPECT_EQ(mtb_alert(900, AlertStyle::caution, nullptr), 7);
    alert_answer = nullptr;
    const struct { char32_t key; int item; } cases[] = {{enter, 1}, {escape, 2}};
    for (const auto& c : cases) {
        keys({c.key});
        EXPECT_EQ(mtb_alert(900, AlertStyle::caution, nullptr), c.item);
    }
    keys({tab, ' '});                   // the first one on the screen
    EXPECT_EQ(mtb_alert(900, AlertStyle::caution, nullptr), 3);
    keys({escape});
    EXPECT_EQ(mtb_alert(6, AlertStyle::note, nullptr), 1) << "Escape presses the only button";
    // The click must be swallowed by the alert and not reach the hook. Return afterwards shows
    // that the alert was still open.
    const auto before = std::exchange(other_events, [](Event& event, Dialog*) { EXPECT_NE(event.kind, mouse_down); });
    Desktop::click(3, 590);             // beside it
    keys({enter});
    EXPECT_EQ(mtb_alert(900, AlertStyle::caution, nullptr), 1);
    other_events = before;
    EXPECT_EQ(mtb_alert(30000, AlertStyle::note, nullptr), -1);
    // Every alert has to remove its own window, also after a failure.
    EXPECT_TRUE(window_list().empty());
}

namespace {

// A folder with pictures/lake.rif, notes.txt and lake.rif.
struct FileDialogs : Dialogs {
    // Ends with a slash, so the tests can append a name to get the expected path.
    std::string folder = std::filesystem::temp_directory_path().string() + "/files/";
    FileDialogs()
    {
        std::filesystem::create_directories(folder + "pictures");
        for (const char* name : {"notes.txt", "lake.rif", "pictures/sky.rif"})
            std::ofstream(folder + name) << "x";
        const FileSpec spec = path_to_spec(folder);
        // The first panel of a test opens here.
        mtb_pb_set_default_dir(spec.volume, spec.folder);
        other_events = [](Event& event, Dialog*) { quit_requested = event.kind == null_event; };
    }
    ~FileDialogs() override
    {
        // Moves the default away before the folder is deleted.
        mtb_pb_set_default_dir(0, 0);
        std::filesystem::remove_all(folder);
    }
};

constexpr uint32_t riff = type_code("RIFF");

}  // namespace

TEST_F(FileDialogs, OpenAFileOfTheWantedType)
{
    FileDialogOptions options;
    options.types = {riff};
    // The first Down marks the folder pictures and the second lake.rif, since notes.txt isn't
    // listed.
    keys({down, down, enter});
    FileReply reply = mtb_get_file_dialog(options);
    EXPECT_TRUE(reply.good);
    EXPECT_EQ(file_path(reply.file), folder + "lake.rif") << "the folder comes first, the text file not at all";
    EXPECT_EQ(reply.type, riff);

    // Return on a folder enters it; the second pair chooses sky.rif inside.
    keys({down, enter, down, enter});
    EXPECT_EQ(file_path(mtb_get_file_dialog(options).file), folder + "pictures/sky.rif");
    // The next one begins where this one ended. Backspace goes up and marks the folder.
    keys({char_backspace, down, enter});
    EXPECT_EQ(file_path(mtb_get_file_dialog(options).file), folder + "lake.rif");
    keys({escape});
    EXPECT_FALSE(mtb_get_file_dialog(options).good);

    options.extra_buttons = {"Browse"};
    // Down marks the folder, Tab goes to the extra button and Space presses it. Extra buttons are
    // numbered from 1.
    keys({down, tab, ' '});
    reply = mtb_get_file_dialog(options);
    EXPECT_EQ(reply.button, 1);
    EXPECT_FALSE(reply.good) << "a folder is no file";
    // The reply names the folder that was shown even though good is false.
    EXPECT_EQ(folder_path(reply.file.volume, reply.file.folder), folder);
}

TEST_F(FileDialogs, SaveAddsTheExtensionAndAsksBeforeReplacing)
{
    const struct {
        const char* what;
        const char* offered;
        std::u32string keys;
        int answer, questions;
        const char* name;
    } cases[] = {
        {"the extension is added", "a", U"sea\r", 1, 0, "sea.rif"},
        {"it is there already", "a.RIF", U"\r", 1, 0, "a.RIF"},
        {"another one stays in front of it", "a.tif", U"\r", 1, 0, "a.tif.rif"},
        {"an existing file is replaced", "lake", U"\r", 1, 1, "lake.rif"},
        {"or another name is typed", "lake", {enter, char_end, '2', enter}, 2, 1, "lake2.rif"},
        {"a folder that is missing is told", "none/lake", {enter, escape}, 1, 1, ""},
    };
    // Static, because the hook is a plain function without captures. It counts the questions and
    // answers them with the case's own button: 1 replaces the file, 2 goes back to the panel.
    static int asked, answer;
    alert_answer = [](int16_t, const std::string&) { return ++asked, answer; };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        asked = 0;
        answer = c.answer;
        keys(c.keys);
        const FileReply reply = mtb_put_file_dialog("Save As", c.offered, riff);
        EXPECT_EQ(reply.good ? reply.file.name : "", c.name);
        EXPECT_EQ(asked, c.questions);
        // The panel that ran out of keys may have left this set, and the next case would end at
        // once.
        quit_requested = false;
        desk.take_all();
    }
}

TEST_F(FileDialogs, TakePathsAndEnterFoldersThatAreNamed)
{
    std::filesystem::create_directory(folder + ".hidden");
    std::ofstream(folder + ".hidden/old.rif") << "x";
    // "~/" in the cases below then leads into the test folder.
    setenv("HOME", folder.c_str(), 1);
    // Widens byte by byte, which is right only while the path is plain ASCII.
    const std::u32string absolute(folder.begin(), folder.end());
    // A name that is a folder is entered and the offered file name kept, so the second Return
    // saves "offered" in it. The case that finds pictures with one Down has to come before the one
    // that makes New, which would then take the first row.
    const struct { bool save; std::u32string keys; const char* path; } cases[] = {
        {true, U"pictures/a\r", "pictures/a.rif"},
        {true, U"~/pictures/b\r", "pictures/b.rif"},
        {true, absolute + U"pictures/../c\r", "c.rif"},
        {true, U"pictures\r\r", "pictures/offered.rif"},
        {true, {tab, tab, tab, down, enter, 'e', enter}, "pictures/e.rif"},     // opened in the list, then named
        {true, U"\t\t\t\t New\rd\r", "New/d.rif"},            // New Folder
        {false, U"~/.hidden/old.rif\r", ".hidden/old.rif"},
        {false, absolute + U"pictures\rsky.rif\r", "pictures/sky.rif"},
        {false, U"\t\tpictures/sky.rif\r", "pictures/sky.rif"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        // Each case starts from the same folder, wherever the one before ended.
        last_dialog_folder = folder;
        keys(c.keys);
        const FileReply reply = c.save ? mtb_put_file_dialog("Save As", "offered", riff) : mtb_get_file_dialog({});
        ASSERT_TRUE(reply.good);
        EXPECT_EQ(file_path(reply.file), folder + c.path);
        EXPECT_EQ(reply.type, riff);
    }
}

TEST_F(FileDialogs, GoToAPlaceAgain)
{
    // Without its last slash this time; both spellings of HOME have to work.
    setenv("HOME", folder.substr(0, folder.size() - 1).c_str(), 1);
    last_dialog_folder = folder + "pictures/";
    // Goes back two stops from the list to the places, chooses the first, which is HOME, and
    // returns to the list.
    const auto go_home = [&] {
        keys({tab, tab}, host::shift);
        keys({char_home, tab, tab});
    };
    go_home();
    keys({char_home, enter});           // into pictures again
    // The same place is chosen again after the list has moved on to pictures. It must lead back,
    // although the choice itself hasn't changed.
    go_home();
    keys({down, enter});
    EXPECT_EQ(file_path(mtb_get_file_dialog({}).file), folder + "lake.rif");
}

TEST_F(FileDialogs, KeepTheSelectionWhenTheTypeChanges)
{
    // Static for the hook below, which can't capture.
    static bool done;
    other_events = [](Event& event, Dialog* dialog) {
        if (event.kind != null_event)
            return;
        // The first null event comes when the typed keys are used up, and queues the second half
        // of the input. The next one finds done set and ends the panel if it is still open.
        if (std::exchange(done, true)) {
            quit_requested = true;
            return;
        }
        constexpr int type_item = 10;
        const Rect popup = dialog_item(dialog, type_item).rect;
        // Opens the type popup near its right edge. Down and Return then choose the second type,
        // and the 2 goes to the name.
        Desktop::click(dialog->origin.h + popup.right - 10, dialog->origin.v + popup.top + 8);
        Desktop::key(key_down_arrow, down);
        Desktop::key(key_return, enter);
        Desktop::key(0, U'2');
        // Keeps this Return from counting as the one above still held down.
        Desktop::ms += 20;
        Desktop::key(key_return, enter);
    };
    // While the offered name is still selected the 2 replaces it; after "sea" the caret stands at
    // the end and the 2 is added.
    const struct { const char* what; std::u32string typed; std::string name; } cases[] = {
        {"the offered name is replaced", U"", "2.bmp"},
        {"a typed one goes on", U"sea", "sea2.bmp"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        done = false;
        keys(c.typed);
        const FileReply reply = put_file_dialog_with_types("Save As", "lake.rif", {riff, type_code("BMP ")});
        EXPECT_EQ(reply.file.name, c.name);
    }
}

TEST_F(FileDialogs, ListNamesAsPeopleSortThem)
{
    // In the expected order: accents and case don't separate letters, digits compare as numbers,
    // so 2 comes before 010 and 1999, and Cyrillic follows Latin.
    const std::vector<std::string> names = {"apple", "Ärger", "Été", "sketch 2", "sketch 010", "sketch 1999",
                                            "Zebra", "арка", "Яхта"};
    last_dialog_folder = folder + "names/";
    std::filesystem::create_directory(last_dialog_folder);
    for (const std::string& name : names)
        std::ofstream(last_dialog_folder + name) << "x";
    const FileSpec spec = path_to_spec(last_dialog_folder);
    std::vector<std::string> listed;
    for (const FileInfo& entry : folder_entries(spec.volume, spec.folder))
        listed.push_back(entry.name);
    EXPECT_EQ(listed, names);
    // Typing finds a name by its first letters, in either case and with or without the accent:
    // "ar" finds Ärger.
    for (const auto& [typed, found] : {std::pair{U"é\r", "Été"}, {U"ar\r", "Ärger"}, {U"я\r", "Яхта"}}) {
        keys(typed);
        EXPECT_EQ(mtb_get_file_dialog({}).file.name, found);
    }
}
