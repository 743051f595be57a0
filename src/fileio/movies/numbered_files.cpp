#include "fileio/movies/numbered_files.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/open_document.h"
#include "fileio/formats/file_contents.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "shell/documents/document_scripts.h"
#include "shell/documents/documents.h"

#include <algorithm>

namespace canvora {

constexpr int numbered_files_title = 163, not_a_sequence = 262;
constexpr std::string_view digits = "0123456789";

static bool is_digit(char c) { return c >= '0' && c <= '9'; }

// Where the number begins and ends; equal if there is none.
static std::pair<size_t, size_t> find_number(std::string_view name)
{
    const size_t end = name.find_last_of(digits) + 1;
    return {name.substr(0, end).find_last_not_of(digits) + 1, end};
}

std::optional<int> count_numbered_files(std::string_view first, std::string_view last)
{
    const auto [start, end] = find_number(first);
    if (start == end || !std::ranges::equal(first, last, [](char a, char b) { return a == b || (is_digit(a) && is_digit(b)); }))
        return std::nullopt;
    constexpr int far = 100'000'000;    // numbers may be of any length, and no movie is that long
    int distance = 0;
    for (size_t i = start; i < end; ++i)
        distance = std::clamp(distance * 10 + last[i] - first[i], -far, far);
    return distance >= 0 ? std::optional(distance + 1) : std::nullopt;
}

bool increment_file_number(std::string& name)
{
    const auto [start, end] = find_number(name);
    size_t nines = end;
    while (nines > start && name[nines - 1] == '9')
        --nines;
    if (nines == start)
        return false;
    ++name[nines - 1];
    name.replace(nines, end - nines, end - nines, '0');
    return true;
}

static FileContents read_without_progress(const FileSpec& file)
{
    progress_suppressed = true;
    FileContents contents = read_document_file(file);
    progress_suppressed = false;
    return contents;
}

// Flattened, so that the layers of one file don't lie over all frames.
static bool append_frame(FrameStack& stack, const FileContents& contents)
{
    const WetFringeOfFile fringe(contents.wet_fringe);
    return store_frame(stack, stack.header.frames, *contents.document);
}

bool open_numbered_files_as_movie(const FileSpec& first, std::string_view last_name)
{
    const std::optional<int> count = count_numbered_files(first.name, last_name);
    if (!count) {
        show_message(not_a_sequence);
        return false;
    }
    NewMovie movie;
    if (!ask_new_movie_file(movie.file) || !movie_options_dialog(false, movie))
        return false;
    FileContents contents = read_document_file(first);
    const Picture* picture = contents.document.get();
    if (!picture)
        return false;
    FrameStack* stack = begin_movie_document(movie, {.width = picture->width, .height = picture->height,
                                                     .resolution = picture->resolution,
                                                     .paper_color = uint32_t(picture->paper_color)}, *count);
    if (!stack)
        return false;
    begin_progress(mtb_get_indexed_string(general_strings, numbered_files_title));
    const int& stored = stack->header.frames;
    for (FileSpec file = first; contents.document && append_frame(*stack, contents);) {
        contents = {};
        if (stored < *count && !update_progress(0xFFFF * int64_t(stored) / *count) && increment_file_number(file.name))
            contents = read_without_progress(file);
    }
    end_progress();
    user_abort = false;
    stack->document->file.spec.name = first.name;
    stack->document->name = cut_text(first.name, max_object_name);
    show_frame(*stack, 0);
    record_stand_in();
    ensure_wet_layer();
    return stored == *count;
}

}  // namespace canvora
