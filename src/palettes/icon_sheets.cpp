/*
 * Turns the notes of a picture's groups and their members into numbered icon resources. A note is
 * parsed by consuming a string_view word by word. The first fault ends the walk and is shown as a
 * debug message, and the palette windows are then invalidated whatever the outcome.
 */
#include "palettes/icon_sheets.h"

#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "palettes/kit/palette_files.h"
#include "palettes/kit/palette_pictures.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "script/tokens/text_line.h"

namespace canvora {

static bool take_keyword(std::string_view& note, std::string_view keyword)
{
    std::string_view word;
    skip_blanks(note);
    return read_word(note, word) && equal_ignoring_case(word, keyword);
}

// The note is taken by value, so the caller's text isn't consumed. With the keyword "i", the note
// "I 128" gives 128.
static bool read_numbered_note(std::string_view note, std::string_view keyword, int16_t& number)
{
    if (!take_keyword(note, keyword))
        return false;
    skip_blanks(note);
    return read_short(note, number);
}

// Returns what is wrong, or nothing.
static std::string_view store_icons(Picture& document)
{
    if (std::string_view note = document.note; !take_keyword(note, "icons"))
        return "icons expected in icons file background note text";
    for (Cruiser& object : list_items<Cruiser>(document.objects)) {
        Group* group = group_of(&object);
        int16_t number = 0;
        if (!group)
            return "unrecognized non-group at top level of icons file";
        // The group's number must be there but isn't stored; the same variable then receives the
        // icon id of each member.
        if (!read_numbered_note(group->note, "il", number))
            return "syntax: IL #";
        for (Cruiser& member : list_items<Cruiser>(group->objects)) {
            const Picture* image = image_of(&member);
            if (!image || !read_numbered_note(member.note, "i", number))
                return "syntax: I #";
            const std::unique_ptr<Pic> icon = copy_picture_to_pic(*image);
            // A failure here ends the walk with an empty text, so make_icons_from_picture shows no
            // fault. Icons added before it stay.
            if (!icon || !add_resource_checked(picture_resource_data(*icon), type_code("QVBI"), number, member.name))
                return {};
        }
    }
    return {};
}

void make_icons_from_picture()
{
    if (!current_picture || list_count(current_picture->objects) == 0)
        return;
    if (const std::string_view fault = store_icons(*current_picture); !fault.empty())
        debug_message(fault);
    for (const auto& palette : palette_ring)
        invalidate_window(palette->window);
}

}  // namespace canvora
