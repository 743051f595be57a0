#include "fileio/documents/stored_paths.h"

#include "foundation/dialogs/dialog_tools.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "shapes/fitting/selection_to_shape.h"

namespace canvora {

int16_t convert_paths = drop_paths;
FrisketList stored_paths;

PathChoice ask_convert_stored_paths()
{
    constexpr int16_t paths_dialog = 158;
    enum { convert_button = 1, drop_button, cancel_button };
    Dialog* dialog = show_dialog(paths_dialog);
    if (!dialog)
        return cancel_opening;
    int item = 0;
    do
        item = next_dialog_hit();
    while (item > cancel_button);
    mtb_dispose_dialog(dialog);
    return item == convert_button ? paths_to_shapes : item == drop_button ? drop_paths : cancel_opening;
}

bool take_stored_paths(Picture& document)
{
    if (stored_paths.empty())
        return true;
    if (!token_is_being_played()) {
        const PathChoice answer = ask_convert_stored_paths();
        if (answer == cancel_opening)       // not kept: it would be recorded with the next file
            return false;
        convert_paths = answer;
    }
    SelectionState& selection = document.selection;
    if (convert_paths == paths_to_shapes)
        convert_friskets_to_shapes(stored_paths, document);
    else if (convert_paths != drop_paths)
        return convert_paths != cancel_opening;
    else if (!selection.friskets.empty())
        selection.marquee_shown = selection.object_target = document.look.mask_on = false;
    selection.friskets.clear();
    return true;
}

}  // namespace canvora
