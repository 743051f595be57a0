#pragma once
#include <cstdlib>
#include <filesystem>
#include <string>

// For tools that start the whole program: a home for this run and no display, so that none of the
// user's preferences, brushes or libraries take part. `path` is empty if it could not be made.
struct PrivateFolder {
    std::filesystem::path path;

    PrivateFolder()
    {
        std::string name = std::filesystem::temp_directory_path() / "canvora-XXXXXX";
        if (!mkdtemp(name.data()))
            return;
        path = name;
        const char* const variables[] = {"HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR"};
        for (const char* variable : variables) {
            const std::filesystem::path folder = path / variable;
            std::filesystem::create_directory(folder);
            std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
            setenv(variable, folder.c_str(), 1);
        }
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }
    ~PrivateFolder()
    {
        std::error_code ignored;
        if (!path.empty())
            std::filesystem::remove_all(path, ignored);
    }
};
