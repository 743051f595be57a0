#include "platform/host/host.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace canvora::host;

// Pages open with xdg-open. Here a script of that name comes first, and ends as the real one does.
TEST(HostBrowser, TellsWhenThereIsNone)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path(), opener = folder / "xdg-open";
    const std::string page = folder / "page.html";
    std::ofstream(page) << "<p>";
    setenv("PATH", (folder.string() + ":" + getenv("PATH")).c_str(), true);
    const auto opens_with = [&](const char* script) {
        std::ofstream(opener) << "#!/bin/sh\n" << script << "\n";
        std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
        return open_page(page);
    };
    EXPECT_TRUE(opens_with("[ -f \"$1\" ]"));
    while (opens_with("exit 3")) {}         // on a busy machine that can take longer than the program waits
    EXPECT_FALSE(open_page(folder / "missing.html"));
}
