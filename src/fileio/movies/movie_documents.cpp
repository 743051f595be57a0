#include "fileio/movies/movie_documents.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/open_document.h"
#include "fileio/formats/file_contents.h"
#include "fileio/movies/frame_stack.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/file_dialogs.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"
#include "shell/preferences/saved_folders.h"

namespace canvora {

constexpr int movie_is_open = 673;

void go_to_movie_folder()
{
    if (const FileSpec folder = saved_folder(SavedFolder::movies); folder != FileSpec{})
        mtb_pb_set_default_dir(folder.volume, folder.folder);
    else
        go_to_documents_folder();
}

bool ask_new_movie_file(FileSpec& out)
{
    go_to_movie_folder();
    if (!ask_save_file(mtb_get_indexed_string(general_strings, save_movie_prompt), untitled_name(), frame_stack_type, out))
        return false;
    set_saved_folder(SavedFolder::movies, out);
    if (!frame_stack_of_file(out))
        return true;
    show_message_with(movie_is_open, out.name);
    return false;
}

bool movie_options_dialog(bool opening, NewMovie& movie)
{
    enum { ok = 1, cancel, two_layers, five_layers = 6, first_depth, last_depth = 10 };
    Dialog* dialog = show_dialog(opening ? open_movie_dialog : new_movie_dialog);
    if (!dialog) {
        show_message(not_enough_memory);
        return false;
    }
    int item = 0;
    do {
        if (item >= first_depth && item <= last_depth)
            movie.depth = FrameDepth(item - first_depth + 1);
        else if (item >= two_layers && item <= five_layers)
            movie.layer_count = item - two_layers + 2;
        choose_dialog_radio(dialog, two_layers, five_layers, two_layers + movie.layer_count - 2);
        if (!opening)
            choose_dialog_radio(dialog, first_depth, last_depth, first_depth + int(movie.depth) - 1);
    } while ((item = next_dialog_hit()) > cancel);
    mtb_dispose_dialog(dialog);
    return item == ok;
}

static bool fits_on_disk(const NewMovie& movie, int height, int width, int frames)
{
    return movie_fits({.frames = frames, .height = height, .width = width, .depth = movie.depth}, movie.file.volume);
}

static bool new_document_for(const FileSpec& movie_file, const NewDocument& wanted)
{
    if (!new_untitled_document(wanted))
        return false;
    current_picture->file.spec = movie_file;
    current_picture->name = cut_text(movie_file.name, max_object_name);
    return true;
}

static FrameStack* give_document_a_movie(const NewMovie& movie)
{
    if (!create_frame_stack_file(movie.file, current_picture->height, current_picture->width, movie.depth))
        return nullptr;
    std::unique_ptr<FrameStack> stack = open_frame_stack(movie.file, movie.layer_count);
    return stack ? &attach_frame_stack(std::move(stack)) : nullptr;
}

FrameStack* begin_movie_document(const NewMovie& movie, const NewDocument& wanted, int frames)
{
    if (!fits_on_disk(movie, wanted.height, wanted.width, frames) || !new_document_for(movie.file, wanted))
        return nullptr;
    FrameStack* stack = give_document_a_movie(movie);
    if (!stack)
        close_document();
    return stack;
}

static bool append_paper_frames(FrameStack& stack, int frames)
{
    const Owned<Picture> paper = new_picture(stack.header.height, stack.header.width);
    if (!paper) {
        show_message(not_enough_memory);
        return false;
    }
    fill_all_tiles(*paper, blank_frame_pixel(stack));
    while (stack.header.frames < frames) {
        if (!store_frame(stack, stack.header.frames, *paper))
            return false;
    }
    refresh_layer_slots(stack);
    return true;
}

// The document is the first frame; the others are paper.
static bool store_first_frames(FrameStack& stack, int frames)
{
    stack.clear_new_frames = true;
    mtb_set_cursor(get_cursor(busy_cursor));
    finish_undo_step();
    stack.document->history = {};       // its steps may bring back another size
    const bool stored = save_current_frame(stack) && (frames == 1 || append_paper_frames(stack, frames));
    mtb_init_cursor();
    return stored;
}

bool new_movie_document(const NewDocument& wanted, int frames)
{
    NewMovie movie;
    if (!ask_new_movie_file(movie.file) || !movie_options_dialog(false, movie))
        return false;
    FrameStack* stack = begin_movie_document(movie, wanted, frames);
    return stack && store_first_frames(*stack, frames);
}

bool make_movie_from_document(int frames)
{
    NewMovie movie;
    if (!current_picture || !ask_new_movie_file(movie.file) || !movie_options_dialog(false, movie)
        || !fits_on_disk(movie, current_picture->height, current_picture->width, frames))
        return false;
    FrameStack* stack = give_document_a_movie(movie);
    return stack && store_first_frames(*stack, frames);
}

PictureInfo read_movie_info(const FileSpec& spec)
{
    const std::unique_ptr<OpenFile> file = open_file_pb(spec, false);
    const std::optional<FrameStackHeader> header = file ? read_frame_stack_info(file->ref) : std::nullopt;
    return header ? PictureInfo{header->height, header->width, header->frames} : PictureInfo{};
}

bool open_frame_stack_document(const FileSpec& spec)
{
    // A file without frames proves nothing of its size, so it may not ask for a huge picture.
    constexpr int64_t most_pixels_without_frames = 4096 * 4096;
    if (uint32_t type; !get_openable_file_type(spec, type))
        return false;
    const PictureInfo info = read_movie_info(spec);
    if (info.height == 0 || (info.frames == 0 && int64_t(info.height) * info.width > most_pixels_without_frames)) {
        show_message(damaged_movie);
        return false;
    }
    NewMovie movie;
    std::unique_ptr<FrameStack> opened = movie_options_dialog(true, movie) ? open_frame_stack(spec, movie.layer_count) : nullptr;
    if (!opened || !new_document_for(spec, {.width = opened->header.width, .height = opened->header.height}))
        return false;
    if (!show_frame(attach_frame_stack(std::move(opened)), 0)) {
        close_document();
        return false;
    }
    record_stand_in();
    ensure_wet_layer();
    return true;
}

}  // namespace canvora
