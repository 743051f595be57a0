#include "fileio/documents/open_document.h"

#include "brush/settings/brush_settings.h"
#include "fileio/documents/file_preview.h"
#include "fileio/documents/file_scripts.h"
#include "fileio/documents/save_document.h"
#include "fileio/documents/thumbnail_browser.h"
#include "fileio/formats/readers.h"
#include "fileio/movies/avi_import.h"
#include "fileio/movies/frame_stack.h"
#include "fileio/movies/movie_documents.h"
#include "fileio/movies/numbered_files.h"
#include "fileio/native/native_reader.h"
#include "fileio/photoshop/photoshop_reader.h"
#include "fileio/recovery/checkpoint_files.h"
#include "floaters/transforms/pyramid_document.h"
#include "floaters/transforms/transform_source.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/open_file.h"
#include "palettes/rulers/grid.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/view/canvas_overlays.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "shell/documents/documents.h"
#include "shell/documents/new_picture_dialog.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace canvora {

namespace {

constexpr int open_prompt = 8, browse_title = 672, numbered_files_title = 675;
constexpr int first_file_note = 305, last_file_note = 306;
constexpr int unknown_type = 19;
enum TypeText {
    native_text = 105, tiff_text = 106, pict_text = 107, pyramid_text = 763, bmp_text = 109, pcx_text = 110, targa_text = 111,
    photoshop_text = 208, gif_text = 407, jpeg_text = 414, frame_stack_text = 303, avi_text = 361,
};

FileContents read_pyramid(const FileSpec& spec, FileRef file) { return {.document = read_pyramid_document(spec, file)}; }

PictureInfo read_pyramid_info(FileRef file)
{
    PictureInfo info;
    read_pyramid_size(file, info.height, info.width);
    return info;
}

// In the order in which the Open dialog offers them.
constexpr FileFormat formats[] = {
    {type_code("RIFF"), native_format, native_text, read_native_document, read_native_file_info, read_native_preview},
    {type_code("TIFF"), 2,  tiff_text,      read_tiff,       read_tiff_info},
    {type_code("8BPS"), 4,  photoshop_text, read_photoshop,  read_photoshop_info},
    {type_code("BMP "), 6,  bmp_text,       read_bmp_file,   read_bmp_info},
    {type_code("PCX "), 7,  pcx_text,       read_pcx_file,   read_pcx_info},
    {type_code("TPIC"), 8,  targa_text,     read_targa_file, read_targa_info},
    {type_code("GIFf"), 9,  gif_text,       read_gif,        read_gif_info},
    {type_code("JPEG"), 10, jpeg_text,      read_jpeg,       read_jpeg_info},
    {type_code("PICT"), 3,  pict_text,      read_pict_file,  read_pict_info},
    {type_code("PYRA"), 12, pyramid_text,   read_pyramid,    read_pyramid_info},
};

constexpr MovieFormat movie_formats[] = {
    {frame_stack_type,  frame_stack_text, open_frame_stack_document, read_movie_info},
    {type_code("AVI "), avi_text,         import_avi_movie,          read_avi_info},
};

template <typename Format> const Format* find_format(std::span<const Format> rows, uint32_t type)
{
    const auto format = std::ranges::find(rows, type, &Format::type);
    return format == rows.end() ? nullptr : &*format;
}

// The document whose window shows the file, or null.
Picture* find_open_document(const FileSpec& spec)
{
    if (const FrameStack* stack = frame_stack_of_file(spec))
        return stack->document;
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (document.file.on_disk && !frame_stack_of(&document) &&
            (document.file.spec == spec || same_file(document.file.spec, spec)) && !was_changed_by_others(document.file))
            return &document;
    }
    return nullptr;
}

// The user may name a row of numbered files instead of one: the dialog stays open after the first, and takes the last.
void offer_numbered_files(FileDialogOptions& options, std::optional<FileSpec>& first_file)
{
    options.check_box = mtb_get_indexed_string(general_strings, numbered_files_title);
    options.check_changed = [&](FileChoice& choice) {
        first_file.reset();
        choice.buttons_on = !choice.checked;
        choice.note = choice.checked ? mtb_get_indexed_string(general_strings, first_file_note) : "";
    };
    options.accept = [&](FileChoice& choice) {
        if (!choice.checked || first_file)
            return true;
        first_file = choice.file;
        choice.note = mtb_get_indexed_string(general_strings, last_file_note);
        return false;
    };
}

}  // namespace

const FileFormat* format_of_type(uint32_t type) { return find_format<FileFormat>(formats, type); }
const FileFormat* format_of_file(const FileSpec& spec) { return format_of_type(type_of_file(spec)); }
const MovieFormat* movie_format_of_type(uint32_t type) { return find_format<MovieFormat>(movie_formats, type); }
const MovieFormat* movie_format_of_file(const FileSpec& spec) { return movie_format_of_type(type_of_file(spec)); }

int type_text_of_type(uint32_t type)
{
    const FileFormat* format = format_of_type(type);
    const MovieFormat* movie = movie_format_of_type(type);
    return format ? format->type_text : movie ? movie->type_text : 0;
}

uint32_t type_of_file(const FileSpec& spec)
{
    constexpr struct { size_t offset; std::string_view signature; } foreign_kinds[] = {
        {0, "\x89PNG"}, {8, "WEBP"}, {4, "ftyp"}, {0, "gimp xcf"}, {0, "PK\3\4"}, {0, "%PDF"},
    };
    std::array<uint8_t, 12> bytes{};        // too few to take a file without a signature for another kind
    if (const std::unique_ptr<OpenFile> file = open_file_pb(spec, false))
        read_file_pb(*file, bytes);
    const std::string_view start(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    for (const auto& [offset, signature] : foreign_kinds) {
        if (start.substr(offset).starts_with(signature))
            return 0;
    }
    if (const uint32_t type = file_type_from_bytes(bytes); format_of_type(type) || movie_format_of_type(type))
        return type;
    FileInfo info;
    mtb_pb_get_file_info(spec, info);
    return info.type;
}

bool get_openable_file_type(const FileSpec& spec, uint32_t& type)
{
    FileRef file;
    if (!open_file_or_tell(spec, false, file))
        return false;
    mtb_pb_close(file);
    type = type_of_file(spec);
    return true;
}

FileContents read_document_file(const FileSpec& spec)
{
    FileRef file;
    if (!open_file_or_tell(spec, false, file))
        return {};
    const FileFormat* format = format_of_file(spec);
    if (!format) {
        mtb_pb_close(file);
        show_message_with(unknown_type, spec.name);
        return {};
    }
    mtb_set_cursor(get_cursor(busy_cursor));
    const int64_t time = file_time(file_path(spec));
    FileContents contents = format->read(spec, file);
    mtb_pb_close(file);
    if (Picture* document = contents.document.get()) {
        document->file.spec = spec;
        document->file.on_disk = true;
        document->file.time = time;
        document->file.format = format->number;
        if (format->number != native_format)
            document->paper_color = int32_t(usual_paper_color());
        if (document->resolution < 0.2f)
            document->resolution = 72;
    }
    return contents;
}

Owned<Picture> open_document_by_type(const FileSpec& spec) { return read_document_file(spec).document; }

static void take_grid(const GridSpacing& grid)
{
    layout_grid.spacing_x = float(grid.horizontal);
    layout_grid.spacing_y = float(grid.vertical);
    if (canvas_grid_shown)
        invalidate_document_windows();
}

// All wet paint is shown with one fringe: that of the wet brush in hand, or of other paint which is in sight already.
static void take_wet_fringe(Fixed fringe, const Picture* reverted_or_null)
{
    const auto is_other_wet = [&](const Picture& other) { return &other != reverted_or_null && other.wet.holds_paint; };
    if (!is_wet_method(current_brush.method.method) && std::ranges::none_of(list_items<Picture>(picture_list), is_other_wet))
        wet_fringe_value = fringe;
}

Owned<Picture> read_document_for_window(const FileSpec& spec, std::optional<ConvertPaths> convert_paths)
{
    FileContents contents = read_document_file(spec);
    if (!contents.document || !take_stored_paths(*contents.document, contents.paths, convert_paths))
        return nullptr;
    if (contents.grid)
        take_grid(*contents.grid);
    if (contents.wet_fringe)
        take_wet_fringe(*contents.wet_fringe, find_open_document(spec));
    return std::move(contents.document);
}

Opening open_document_file(const FileSpec& spec, std::optional<ConvertPaths> convert_paths)
{
    if (Picture* document = find_open_document(spec)) {
        activate_document(*document);
        return Opening::was_open;
    }
    if (const MovieFormat* format = movie_format_of_file(spec))
        return format->open(spec) ? Opening::opened_movie : Opening::failed;
    Owned<Picture> picture = read_document_for_window(spec, convert_paths);
    return picture && open_document_window(picture.release()) ? Opening::opened : Opening::failed;
}

void go_to_documents_folder()
{
    FileSpec folder = saved_folder(SavedFolder::documents);
    const char* home = std::getenv("HOME");
    if (folder == FileSpec{} && home)
        folder = path_to_spec(std::string(home) + '/');
    mtb_pb_set_default_dir(folder.volume, folder.folder);
}

static FileDialogOptions open_dialog_options(DocumentChoice choice)
{
    FileDialogOptions options;
    options.prompt = mtb_get_indexed_string(general_strings, open_prompt);
    for (const FileFormat& format : std::span(formats).first(choice == DocumentChoice::native_only ? 1 : std::size(formats)))
        options.types.push_back(format.type);
    options.extra_buttons = {mtb_get_indexed_string(general_strings, browse_title)};
    options.preview = draw_file_preview;
    return options;
}

static bool run_open_dialog(const FileDialogOptions& options, DocumentChoice choice, FileSpec& out)
{
    const bool native_only = choice == DocumentChoice::native_only;
    const SavedFolder kept_folder = native_only ? SavedFolder::nozzles : SavedFolder::documents;
    if (const FileSpec folder = saved_folder(kept_folder); folder != FileSpec{})
        mtb_pb_set_default_dir(folder.volume, folder.folder);
    else
        go_to_documents_folder();
    FileReply reply = mtb_get_file_dialog(options);
    while (reply.button != 0 && !browse_thumbnails(reply.file, native_only)) {
        mtb_pb_set_default_dir(reply.file.volume, reply.file.folder);
        reply = mtb_get_file_dialog(options);
    }
    if (reply.button == 0 && !reply.good)
        return false;
    set_saved_folder(kept_folder, reply.file);
    out = reply.file;
    return true;
}

bool choose_document(FileSpec& out, DocumentChoice choice)
{
    return run_open_dialog(open_dialog_options(choice), choice, out);
}

void run_open_command()
{
    FileSpec file;
    std::optional<FileSpec> first_file;
    FileDialogOptions options = open_dialog_options(DocumentChoice::any_format);
    for (const MovieFormat& format : movie_formats)
        options.types.push_back(format.type);
    offer_numbered_files(options, first_file);
    if (!run_open_dialog(options, DocumentChoice::any_format, file))
        return;
    if (first_file)
        open_numbered_files_as_movie(*first_file, file.name);
    else if (open_document_file(file) == Opening::opened)
        record_opened_document();
}

void append_type_extension(std::string& name, uint32_t type, bool force)
{
    const std::string extension = extension_of_type(type);
    const size_t dot = name.rfind('.');
    const std::string_view old = dot == name.npos ? "" : std::string_view(name).substr(dot + 1);
    if (extension.empty() || equal_ignoring_case(old, extension) || (!old.empty() && !force))
        return;
    name += '.' + extension;
}

}  // namespace canvora
