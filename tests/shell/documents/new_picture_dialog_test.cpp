/*
 * Runs the dialog for a new picture with keys that are queued before it opens, because the call
 * doesn't return until the dialog is closed. Tab goes from width to height to resolution, Return
 * accepts and Escape cancels. Accepted values arrive in new_picture_choice and are also kept in
 * the preferences, which is why the fixture opens a preferences file for each test.
 */
#include "shell/documents/new_picture_dialog.h"

#include "foundation/files/program_files.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_file.h"

#include "shell/document_fixture.h"

using namespace canvora;

namespace {

struct NewPictureDialog : DocumentTest {
    NewPictureDialog()
    {
        std::string kept_as;
        EXPECT_EQ(open_preferences(kept_as), PreferencesState::good);
        new_picture_choice = {};
        press_ticks = 0;
    }
    // The preferences file is closed and its number cleared, so that no later test uses a closed
    // file.
    ~NewPictureDialog() override
    {
        general_prefs.size_unit = unit_pixels;
        mtb_close_res_file(prefs_res_file);
        prefs_res_file = no_res_file;
    }
    void type(std::string_view text)
    {
        for (const char c : text)
            Desktop::key(++code, char32_t(c));
    }
    uint16_t code = 0;
};

}  // namespace

TEST_F(NewPictureDialog, TakesOnlyWhatAPictureCanBe)
{
    // 32767 is the largest 16-bit size. Return is refused for the bad entries and leaves the
    // dialog open, so an Escape follows to end it; without that the call would wait for more keys.
    const struct { const char* what; std::string typed; bool good; int width = 0, height = 0; double resolution = 0; } cases[] = {
        {"as it is", "\r", true, 960, 640, 72},
        {"as wide as can be", "32767\t10\r", true, 32767, 10, 72},
        {"another size", "100\t80\t300\r", true, 100, 80, 300},
        {"too wide", "40000\r\x1B", false},
        {"nothing", "0\r\x1B", false},
        {"no number", "wide\r\x1B", false},
        {"cancelled", "100\x1B", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        type(c.typed);
        EXPECT_EQ(new_picture_dialog(), c.good);
        // Keys that the dialog didn't use would otherwise be typed into the next one.
        Desktop::take_all();
        if (!c.good)
            continue;
        EXPECT_EQ(new_picture_choice.document.width, c.width);
        EXPECT_EQ(new_picture_choice.document.height, c.height);
        EXPECT_EQ(new_picture_choice.document.resolution, c.resolution);
    }
    // The next start begins with the last choice, in the unit that the user likes.
    new_picture_choice = {};
    general_prefs.size_unit = unit_inches;
    type("\r");
    EXPECT_TRUE(new_picture_dialog());
    EXPECT_EQ(new_picture_choice.document.width, 100);
    EXPECT_EQ(new_picture_choice.document.height_unit, unit_inches);
    EXPECT_TRUE(alerts.empty());
}
