#include "app/machine_check.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(MachineCheck, TellsWhatIsMissing)
{
    const struct { const char* what; Machine machine; int code; } cases[] = {
        {"true color", {32, 1, false, 0x200000}, 0},
        {"15 bits", {15, 1, false, 0x200000}, 0},
        {"one byte short of memory", {32, 1, false, 0x1FFFFF}, 102},
        {"8 bits with a palette", {8, 1, true, 0x200000}, 0},
        {"8 bits without", {8, 1, false, 0x200000}, 101},
        {"16 colors, and the memory doesn't matter", {1, 4, false, 0}, 100},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(check_display_and_memory(c.machine), c.code);
    }
}
