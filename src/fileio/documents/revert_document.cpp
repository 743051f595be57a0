#include "fileio/documents/revert_document.h"

#include "fileio/documents/open_document.h"
#include "fileio/movies/frame_navigation.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "selection/wand/magic_wand.h"
#include "shapes/text/text_tool.h"
#include "shell/documents/document_frame.h"
#include "shell/documents/documents.h"
#include "shell/documents/zoom.h"
#include "shell/tools/tools.h"

#include <utility>

namespace canvora {

constexpr int16_t revert_alert = 34;

// All but what belongs to the window: the view, its steps of undo and its place among the documents.
static void exchange_contents(Picture& a, Picture& b)
{
    exchange_objects(a, b);
    std::swap(a.current_cruiser, b.current_cruiser);
    std::swap(a.counters, b.counters);
    std::swap(a.name, b.name);
    std::swap(a.note, b.note);
    std::swap(a.height, b.height);
    std::swap(a.width, b.width);
    std::swap(a.image, b.image);
    std::swap(a.work_plane, b.work_plane);
    std::swap(a.undo_keeps_work_plane, b.undo_keeps_work_plane);
    std::swap(a.wet, b.wet);
    std::swap(a.tiling, b.tiling);
    std::swap(a.look, b.look);
    std::swap(a.selection, b.selection);
    std::swap(a.masks, b.masks);
    std::swap(a.annotations, b.annotations);
    std::swap(a.stored_chunks, b.stored_chunks);
    std::swap(a.resolution, b.resolution);
    std::swap(a.resolution_unit, b.resolution_unit);
    std::swap(a.paper_color, b.paper_color);
    std::swap(a.file, b.file);
    std::swap(a.rulers, b.rulers);
    std::swap(a.guides, b.guides);
}

bool revert_document(Picture& document, std::optional<ConvertPaths> convert_paths)
{
    if (FrameStack* stack = frame_stack_of(&document)) {
        revert_current_frame(*stack);
        adjust_menus();
        return true;
    }
    const Owned<Picture> read = read_document_for_window(document.file.spec, convert_paths);
    if (!read)
        return false;
    leave_text_insertion();
    hide_brush_cursor();
    reset_magic_wand();
    finish_undo_step();
    document.history = {};
    exchange_contents(document, *read);
    document.changed = false;
    fill_tile_margins(document);
    layout_document_scroll_bars(document);
    update_document_title(document);
    refresh_current_document();
    return true;
}

bool script_may_revert(Picture& document)
{
    if (document.changed_before_script && show_caution_alert(revert_alert) != 1)
        return false;
    document.changed_before_script = false;
    return true;
}

void run_revert()
{
    if (!current_picture || show_caution_alert(revert_alert) != 1)
        return;
    const bool movie = is_movie(*current_picture);
    if (revert_document(*current_picture, {}) && !movie)
        record_command("revert", {current_picture->file.convert_paths});
    checkpoint_wanted = true;
}

}  // namespace canvora
