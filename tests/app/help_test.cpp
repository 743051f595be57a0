/*
 * Compares the help pages with the program itself: links with the files in the help folder, menu
 * paths and keys with the menu resources. read_pages() supplies the texts and menu_paths() the
 * paths, which collect_items() gathers by following submenus. A renamed item or page therefore
 * fails here until the help is changed too.
 */
#include "platform/controls/menus.h"
#include "platform/files/files.h"
#include "support/whole_program.h"

#include <filesystem>
#include <fstream>
#include <map>

using namespace canvora;
using Help = WholeProgram;

// By file name, each as one line.
static std::map<std::string, std::string> read_pages()
{
    std::map<std::string, std::string> pages;
    for (const auto& file : std::filesystem::directory_iterator(program_folder() + "help")) {
        if (file.path().extension() == ".png" || file.path().extension() == ".jpg")
            continue;
        std::string& text = pages[file.path().filename()];
        // No page is expected to contain a zero character, so this reads to the end of the file.
        std::getline(std::ifstream(file.path()), text, '\0');
        // A path or link text that is broken over two lines in the file can then be found as one.
        std::ranges::replace(text, '\n', ' ');
    }
    return pages;
}

static const std::string arrow = " › ";

// The items as they are written in the resources, where no toggle has changed its text.
static void collect_items(int16_t menu_id, const std::string& path, std::map<std::string, char32_t>& keys)
{
    const std::unique_ptr<Menu> menu = copy_menu_resource(menu_id);
    for (const MenuItem& item : menu->items) {
        // Cuts the name at "…" or '|', whichever comes first. If neither is there, both finds give
        // npos and substr keeps the whole text.
        const std::string item_path = path + arrow + item.text.substr(0, std::min(item.text.find("…"), item.text.find('|')));
        keys[item_path] = item.key;
        if (item.submenu)
            collect_items(item.submenu, item_path, keys);
    }
}

// Every path such as "File › Preferences › Undo", with its key or 0.
static std::map<std::string, char32_t> menu_paths()
{
    std::map<std::string, char32_t> keys;
    for (const Menu* menu : menu_bar_menus())
        collect_items(menu->id, menu->title, keys);
    return keys;
}

TEST_F(Help, LinksLeadToPagesAndTheIndexToAllOfThem)
{
    const auto pages = read_pages();
    const std::string link = "href=\"";
    for (const auto& [name, text] : pages) {
        EXPECT_NE(pages.at("index.html").find(link + name), std::string::npos) << name;
        for (size_t at = 0; (at = text.find(link, at)) != text.npos;) {
            at += link.size();
            const std::string target = text.substr(at, text.find('"', at) - at);
            EXPECT_TRUE(pages.contains(target)) << name << " links to " << target;
        }
    }
}

TEST_F(Help, NamesOnlyMenuPathsThatExist)
{
    const auto paths = menu_paths();
    // The text is taken by value because the loop below erases parts of it.
    for (auto [name, text] : read_pages()) {
        // Backwards, so that a path is struck out before the shorter ones that it begins with.
        for (auto path = paths.rbegin(); path != paths.rend(); ++path) {
            for (size_t at; (at = text.find(path->first)) != text.npos;)
                text.erase(at, path->first.size());
        }
        // With the known paths struck out, an arrow that is left belongs to a path that no menu
        // has.
        const size_t left = text.find(arrow);
        EXPECT_EQ(left, text.npos) << name << ": " << text.substr(left - 30, 70);
    }
}

TEST_F(Help, ListsTheKeysOfAllMenus)
{
    const std::string page = read_pages().at("keyboard.html");
    for (const auto& [path, key] : menu_paths()) {
        // The pages show the minus key with the longer minus sign. Items without a key have 0 and
        // pass.
        const std::string shown = key == '-' ? "−" : std::string(1, char(key));
        EXPECT_TRUE(!key || page.find("<kbd>Ctrl+" + shown + "</kbd>") != page.npos) << path;
    }
}
