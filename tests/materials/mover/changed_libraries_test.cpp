/*
 * Checks what happens when an item is copied into a library that is open here while another
 * program has changed its file. For nine kinds of library, a file is made with one item and
 * opened, then changed on disk in one of four ways before the copy. The outcome is read twice,
 * through the library still open and from the file once it is closed, since closing must not bring
 * old contents back.
 */
#include "materials/mover/library_file.h"

#include "materials/item_files.h"

#include <filesystem>

using namespace canvora;
using ChangedLibraries = ItemFiles;

namespace fs = std::filesystem;

namespace {

void write_over(const std::string& path, std::span<const uint8_t> bytes)
{
    // The unnamed stream closes at the end of this statement, so its own write can't reset the
    // time that the next line moves.
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    fs::last_write_time(path, fs::last_write_time(path) + std::chrono::hours(1));       // however fast this was
}

std::vector<std::string> sorted_names(const LibraryFile& library)
{
    std::vector<std::string> names = mover_item_names(library);
    std::ranges::sort(names);
    return names;
}

}  // namespace

TEST_F(ChangedLibraries, TakeItemsIntoWhatAnotherProgramLeftThere)
{
    using enum LibraryKind;
    for (const LibraryKind kind : {brush, paper, path, brush_look, floater, gradation, weave, pattern, nozzle}) {
        const std::unique_ptr<LibraryFile> from = open_library_file(kind, *current_library_file(kind));
        const std::vector<std::string> items = mover_item_names(*from);
        // Item 0 goes into the opened library, 2 into the newer file, and 1 is the one copied
        // after the change.
        ASSERT_GE(items.size(), 3u);
        const auto library_with = [&](const std::string& name, const std::string& item) {
            const FileSpec spec = spec_of(name + '.' + extension_of_type(library_file_type(kind)));
            fs::remove(new_file_path(spec));
            EXPECT_TRUE(create_library_file(spec, library_file_type(kind)));
            auto library = open_library_file(kind, spec);
            EXPECT_TRUE(copy_mover_item(*from, item, *library));
            return library;
        };
        // The unnamed library is still open while its bytes are read, so the copy must already
        // have reached the disk.
        const std::vector<uint8_t> newer = bytes_of(library_with("Newer", items[2])->spec), junk(5000, 'x');
        // Item 0 is missing, as it was only in the contents that the other program replaced.
        std::vector<std::string> expected = {items[1], items[2]};
        std::ranges::sort(expected);

        const struct { const char* what; std::function<void(const std::string&)> change; bool takes_items; } cases[] = {
            {"replaced", [&](const std::string& path) { ASSERT_TRUE(replace_file(path, newer)); }, true},
            {"written over", [&](const std::string& path) { write_over(path, newer); }, true},
            {"damaged", [&](const std::string& path) { write_over(path, junk); }, false},
            {"gone", [&](const std::string& path) { fs::remove(path); }, false},
        };
        for (const auto& [what, change, takes_items] : cases) {
            SCOPED_TRACE(std::to_string(int(kind)) + what);
            std::unique_ptr<LibraryFile> library = library_with("Mine", items[0]);
            const FileSpec spec = library->spec;
            change(new_file_path(spec));
            const std::vector<uint8_t> left = bytes_of(spec);
            EXPECT_EQ(copy_mover_item(*from, items[1], *library), takes_items);
            EXPECT_EQ(take_messages().size(), takes_items ? 0u : 1u);
            if (takes_items) {
                EXPECT_EQ(sorted_names(*library), expected);
            }
            library = nullptr;
            if (takes_items)
                EXPECT_EQ(sorted_names(*open_library_file(kind, spec)), expected);
            else
                EXPECT_EQ(bytes_of(spec), left);
        }
    }
}
