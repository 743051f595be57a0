#include "platform/host/host.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace canvora::host;

// Pages open with xdg-open. Here a script of that name comes first, which finds a browser for only one of them.
TEST(HostBrowser, TellsWhenThereIsNone)
{
    setenv("QT_QPA_PLATFORM", "offscreen", true);
    ASSERT_GT(display().right, 0);              // starts what brings events
    const std::filesystem::path folder = std::filesystem::temp_directory_path(), opener = folder / "xdg-open";
    std::ofstream(opener) << "#!/bin/sh\ncase \"$1\" in *known.html) ;; *) exit 3 ;; esac\n";
    std::filesystem::permissions(opener, std::filesystem::perms::owner_all);
    setenv("PATH", (folder.string() + ":" + getenv("PATH")).c_str(), true);
    for (const char* name : {"known.html", "strange.html"}) {
        std::ofstream(folder / name) << "<p>";
        EXPECT_TRUE(open_page(folder / name));
    }
    Event event;
    while (!next_event(event, 100)) {}
    EXPECT_EQ(event.kind, Kind::no_browser);
    EXPECT_EQ(event.paths, std::vector{std::filesystem::canonical(folder / "strange.html").string()});
    EXPECT_FALSE(open_page(folder / "missing.html"));
    std::filesystem::remove(opener);            // now nothing can open pages
    setenv("PATH", folder.c_str(), true);
    EXPECT_TRUE(open_page(folder / "known.html"));
    event = {};
    for (int tries = 0; tries < 100 && !next_event(event, 100); ++tries) {}
    EXPECT_EQ(event.kind, Kind::no_browser);
    close();
}
