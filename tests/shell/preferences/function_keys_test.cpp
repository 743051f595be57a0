/*
 * Saves the function key assignments as resources in a preferences file made for the test and
 * loads them back, then tries to save them when the folder is gone. Every test starts with empty
 * assignments and no alerts counted.
 */
#include "shell/preferences/function_keys.h"

#include "foundation/files/program_files.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"
#include "platform/files/resources.h"

#include <gtest/gtest.h>

#include <filesystem>

using namespace canvora;

namespace {

int alerts = 0;

struct FunctionKeys : testing::Test {
    void SetUp() override
    {
        app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
        alerts = 0;
        // Counts the alerts instead of showing them; the count also serves as the answer.
        alert_answer = [](int16_t, const std::string&) { return ++alerts; };
        std::filesystem::create_directories(user_data_folder());
        const std::string path = user_data_folder() + "keys";
        ASSERT_TRUE(mtb_create_res_file(path));
        prefs_res_file = mtb_open_res_file(path, true);
        for (auto& pair : function_keys)
            pair[0] = pair[1] = {};
    }
    void TearDown() override
    {
        mtb_close_res_file(prefs_res_file);
        prefs_res_file = no_res_file;
        alert_answer = nullptr;
    }
};

}  // namespace

TEST_F(FunctionKeys, StayInThePreferences)
{
    function_keys[4][0] = {"Fill…", "Fill"};
    // 70 characters are more than the record holds, and 63 of them come back.
    function_keys[4][1] = {std::string(70, 'x'), "Zoom In"};
    function_keys[11][1] = {"Soften…", "Soften"};
    ASSERT_TRUE(save_function_keys());
    {
        // Makes the preferences the file in which resources are looked up and added, until the
        // block ends.
        ResFileScope preferences(prefs_res_file);
        // Key index 4 is stored under number 5, both of its entries in one record.
        EXPECT_EQ(mtb_get_resource(type_code("PFKY"), 5)->data.size(), 256u);
        // Two bytes take the place of the record for index 11. Loading must not read past them,
        // and it clears the entry that is still in memory.
        mtb_add_resource({1, 'x'}, type_code("PFKY"), 12, "");      // not as the program writes it
    }
    load_function_keys();
    EXPECT_EQ(function_keys[4][0].text, "Fill…");
    EXPECT_EQ(function_keys[4][0].command, "Fill");
    EXPECT_EQ(function_keys[4][1].text, std::string(63, 'x'));
    EXPECT_EQ(function_keys[4][1].command, "Zoom In");
    EXPECT_EQ(function_keys[11][1].command, "");
    EXPECT_EQ(alerts, 0);
}

TEST_F(FunctionKeys, TellWhenTheyCanNotBeSaved)
{
    // The file has no folder to be written to now, so saving fails and tells the user once.
    std::filesystem::remove_all(user_data_folder());
    EXPECT_FALSE(save_function_keys());
    EXPECT_EQ(alerts, 1);
}
