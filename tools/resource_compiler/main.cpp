/*
 * Compiles the texts named after the first argument into one Compiled and writes that as the
 * resource file named by the first. read_blocks cuts a text into blocks, and the first word of a
 * headline picks the function in kinds that compiles the block. String lists and palettes are
 * finished once the texts have been read, before anything is written. A CompileError is printed
 * and remembered instead of ending the run, so one run can show several errors, and after such an
 * error the old output file is left as it was.
 */
#include "compilers.h"

#include "platform/files/resources.h"

#include <cstdio>
#include <filesystem>

// resource_compiler OUTPUT TEXT...
//
// Builds one resource file from readable texts. docs/resources.md tells how to write them.

namespace {

constexpr struct {
    std::string_view kind;
    void (*compile)(const Block& block, Words& headline, Compiled& out);
} kinds[] = {
    {"strings", compile_strings},
    {"cursor", compile_cursor},
    {"cursors", compile_cursor},
    {"color_cursor", compile_color_cursor},
    {"picture", compile_picture},
    {"sign", compile_sign},
    {"button_face", compile_button_face},
    {"knob", compile_knob},
    {"patterns", compile_patterns},
    {"density_tables", compile_density_tables},
    {"points", compile_points},
    {"menu", compile_menu},
    {"dialog", compile_dialog},
    {"alert", compile_alert},
    {"paper", compile_paper},
    {"palette", compile_palette},
    {"page", compile_page},
    {"block", compile_palette_block},
    {"data", compile_data},
};

void compile_block(const Block& block, Compiled& out)
{
    Words headline(block.headline);
    // The kind is taken off the headline here, so for "menu 187 Edit" compile_menu reads 187
    // first.
    const std::string kind = next_word(headline);
    for (const auto& row : kinds)
        if (row.kind == kind)
            return row.compile(block, headline, out);
    fail(block.headline, "\"" + kind + "\" is no kind of resource");
}

bool write_resources(const std::string& path, const Compiled& compiled)
{
    // The old file is of no use: it may come from another version of this program.
    std::error_code error;
    // With an error code given, remove doesn't throw; whether the program goes on depends on the
    // creation that follows.
    std::filesystem::remove(path, error);
    if (!canvora::mtb_create_res_file(path))
        return false;
    const canvora::ResFile file = canvora::mtb_open_res_file(path, true);
    for (const auto& [key, entry] : compiled.entries)
        if (!canvora::mtb_add_resource(entry.data, key.first, key.second, entry.name))
            return false;
    return canvora::mtb_close_res_file(file);
}

}  // namespace

int main(int count, char** arguments)
{
    if (count < 2) {
        std::fprintf(stderr, "usage: resource_compiler OUTPUT TEXT...\n");
        return 2;
    }
    Compiled compiled;
    bool failed = false;
    const auto report = [&](const CompileError& error) {
        std::fprintf(stderr, "%s\n", error.what());
        failed = true;
    };
    for (int i = 2; i < count; ++i) {
        try {
            // An error in reading gives up the rest of this text, one in a block gives up that
            // block alone.
            for (const Block& block : read_blocks(arguments[i])) {
                try {
                    compile_block(block, compiled);
                } catch (const CompileError& error) {
                    report(error);
                }
            }
        } catch (const CompileError& error) {
            report(error);
        }
    }
    try {
        // Tried after errors above as well; an error in the first call skips the second.
        finish_string_lists(compiled);
        finish_palettes(compiled);
    } catch (const CompileError& error) {
        report(error);
    }
    if (failed)
        return 1;
    if (!write_resources(arguments[1], compiled)) {
        std::fprintf(stderr, "%s: can't be written\n", arguments[1]);
        return 1;
    }
    return 0;
}
