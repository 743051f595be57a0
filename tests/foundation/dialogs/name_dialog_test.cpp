/*
 * Checks the limits on names: 31 characters in general, and also a number of bytes where a record
 * stores the name.
 */
#include "foundation/dialogs/name_dialog.h"

#include "platform/base/bytes.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(Names, AreCountedInCharactersAndLimitedInBytesOnlyByStoredFields)
{
    const auto repeat = [](std::string_view letter, int count) {
        std::string text;
        while (count-- > 0)
            text += letter;
        return text;
    };
    // In UTF-8 21 of the three-byte letters take 63 bytes and fit a record, while 31 take 93 and
    // don't, though both pass the count of characters.
    const struct { const char* letter; int count; bool fits, fits_in_record; } cases[] = {
        {"a", 31, true, true}, {"a", 32, false, false}, {"ж", 31, true, true}, {"ж", 32, false, false},
        {"語", 21, true, true}, {"語", 31, true, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.letter) + std::to_string(c.count));
        const std::string name = repeat(c.letter, c.count);
        EXPECT_EQ(name_fits(name), c.fits);
        EXPECT_EQ(name_fits(name, record_name_bytes), c.fits_in_record);
    }
    // Cuts after two whole letters, which are four bytes here.
    EXPECT_EQ(cut_characters("жбв", 2), "жб");
    EXPECT_EQ(cut_characters("ab", 2), "ab");
}
