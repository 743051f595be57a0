/*
 * Settles what becomes of the paths that come with a file: they turn into shapes, are dropped, or
 * the user gives up opening. A caller that knows the answer passes it in and no dialog appears.
 */
#include "fileio/documents/stored_paths.h"

#include "foundation/dialogs/dialog_tools.h"
#include "picture/document/picture.h"
#include "shapes/fitting/selection_to_shape.h"

namespace canvora {

ConvertPaths ask_convert_stored_paths()
{
    constexpr int16_t paths_dialog = 158;
    enum { convert_button = 1, drop_button, cancel_button };
    Dialog* dialog = show_dialog(paths_dialog);
    if (!dialog)
        return cancel_opening;
    int item = 0;
    // Hits on items above cancel_button are ignored; the dialog stays until one of the three
    // buttons is hit.
    do
        item = next_dialog_hit();
    while (item > cancel_button);
    mtb_dispose_dialog(dialog);
    return item == convert_button ? paths_to_shapes : item == drop_button ? drop_paths : cancel_opening;
}

bool take_stored_paths(Picture& document, const FrisketList& paths, std::optional<ConvertPaths> answer)
{
    if (!answer)
        answer = paths.empty() ? drop_paths : ask_convert_stored_paths();
    // Stored even if there are no paths, because reverting passes it back as the answer.
    document.file.convert_paths = *answer;
    if (paths.empty())
        return true;
    SelectionState& selection = document.selection;
    if (answer == paths_to_shapes)
        convert_friskets_to_shapes(paths, document);
    else if (answer != drop_paths)
        return answer != cancel_opening;
    else if (!selection.friskets.empty())
        selection.marquee_shown = selection.object_target = false;
    selection.friskets.clear();
    return true;
}

}  // namespace canvora
