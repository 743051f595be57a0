/*
 * Tells how long a stored script is and shows a dialog with its name, start time, artist and
 * length. Both functions open the script's stream by number and let it go when the pointer leaves
 * its scope; a script that can't be opened counts as length 0 and brings up no dialog. Artist and
 * start time are read from the tokens near the start of the stream, so the dialog depends on what
 * begin_recording writes there.
 */
#include "script/recorder/script_chooser.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "platform/base/time.h"
#include "platform/windows/events.h"
#include "script/sessions/session_stream.h"
#include "script/tokens/keywords.h"

#include <optional>

namespace canvora {

static constexpr int16_t info_dialog = 84;

int64_t session_size(int number)
{
    const std::unique_ptr<SessionStream> stream = open_session_stream(number, SessionKind::script);
    return stream ? session_length(*stream) : 0;
}

// What stands at the start of a recorded script.
void show_session_info(int number)
{
    static constexpr TokenName artist_token = "artist_name", start_token = "start_time";
    constexpr int tokens_looked_at = 6;
    enum { name_text = 2, time_text, artist_text, size_text };
    std::optional<std::string> artist;
    std::optional<uint32_t> start;
    std::unique_ptr<SessionStream> stream = open_session_stream(number, SessionKind::script);
    if (!stream)
        return;
    Token token;
    for (int i = 0; i < tokens_looked_at && read_token(*stream, token) == TokenResult::good; ++i) {
        ByteReader body{token.body};
        if (token.code == artist_token.code) {
            artist = read_padded_text(body);
        } else if (token.code == start_token.code) {
            // The order is that of put_time: year, month, day, hour, minute, second, weekday.
            int16_t part[7];
            for (int16_t& word : part)
                word = read_i16(body);
            start = mtb_date_to_seconds({part[0], part[1], part[2], part[3], part[4], part[5], part[6]});
        }
    }
    // A script that lacks one of the two gets a beep instead of a half-filled dialog.
    if (!artist || !start) {
        mtb_beep(1);
        return;
    }
    Dialog* dialog = open_dialog(info_dialog);
    if (!dialog) {
        show_message(not_enough_memory);
        return;
    }
    mtb_set_dialog_item_text(dialog, name_text, stream->name);
    mtb_set_dialog_item_text(dialog, time_text,
                             mtb_date_string(*start, DateForm::short_form) + "  " + mtb_time_string(*start, false));
    mtb_set_dialog_item_text(dialog, artist_text, *artist);
    mtb_set_dialog_item_text(dialog, size_text, std::to_string(session_size(number)));
    mtb_show_window(dialog);
    // -1 is neither way out, so the dialog is run at least once.
    int item = -1;
    while (item != 1 && item != 0)
        mtb_modal_dialog(nullptr, item);
    mtb_dispose_dialog(dialog);
}

}  // namespace canvora
