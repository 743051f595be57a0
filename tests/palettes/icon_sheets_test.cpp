#include "foundation/files/program_files.h"
#include "palettes/icon_sheets.h"
#include "picture/document/object_list.h"
#include "platform/base/bytes.h"
#include "support/whole_program.h"

using namespace canvora;
using IconSheets = WholeProgram;

TEST_F(IconSheets, BecomeResourcesWhenTheirNotesAreRight)
{
    Picture& document = new_document(40, 40);
    Picture& icon = *new_image_floater(document, 0, 0, 6, 4);
    icon.name = "Chalk";
    icon.note = "i 77";
    ResFileScope scope(prefs_res_file);
    const auto fault = [] {
        make_icons_from_picture();
        const Texts messages = take_messages();
        return messages.empty() ? std::string() : messages[0];
    };
    EXPECT_EQ(fault(), "icons expected in icons file background note text");
    document.note = "Icons";
    EXPECT_EQ(fault(), "unrecognized non-group at top level of icons file");
    ASSERT_TRUE(group_selected_floaters());
    EXPECT_EQ(fault(), "syntax: IL #");
    containing_group_of(document, &icon)->note = "il 1";
    EXPECT_EQ(fault(), "");

    const Resource* stored = mtb_get_resource(type_code("QVBI"), 77);
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored->name, "Chalk");
    EXPECT_EQ(stored->data.size(), 8u + 6 * 4 * 4);
}
