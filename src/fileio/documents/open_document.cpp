#include "fileio/documents/open_document.h"

#include "fileio/documents/document_scripts.h"
#include "fileio/native/native_reader.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/base/bytes.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "shell/documents/documents.h"
#include "shell/documents/new_picture_dialog.h"
#include "shell/preferences/saved_folders.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

namespace {

constexpr int16_t texts = 1;
constexpr int open_prompt = 8, native_type_text = 105;
constexpr int16_t native_format = 1;
constexpr int too_many_files = 18, unknown_type = 19, could_not_open = 347;

// Readers of other formats add their rows.
constexpr FileFormat formats[] = {
    {type_code("RIFF"), native_format, native_type_text, read_native_document, read_native_file_info, read_native_preview},
};

bool open_for_reading(const FileSpec& spec, FileRef& file)
{
    const FileResult result = mtb_pb_open(spec, false, file);
    if (result == file_too_many_open)
        show_message(too_many_files);
    else if (result != file_good)
        show_message_with(could_not_open, spec.name);
    return result == file_good;
}

// The document whose window shows the file, or null.
Picture* find_open_document(const FileSpec& spec)
{
    for (Picture& document : list_items<Picture>(picture_list)) {
        if (document.file.on_disk && (document.file.spec == spec || same_file(document.file.spec, spec)))
            return &document;
    }
    return nullptr;
}

}  // namespace

const FileFormat* format_of_file(const FileSpec& spec)
{
    FileInfo info;
    mtb_pb_get_file_info(spec, info);
    const auto format = std::ranges::find(formats, info.type, &FileFormat::type);
    return format == std::end(formats) ? nullptr : format;
}

Owned<Picture> open_document_by_type(const FileSpec& spec)
{
    FileRef file;
    if (!open_for_reading(spec, file))
        return nullptr;
    const FileFormat* format = format_of_file(spec);
    if (!format) {
        mtb_pb_close(file);
        show_message(unknown_type);
        return nullptr;
    }
    mtb_set_cursor(get_cursor(busy_cursor));
    Owned<Picture> picture = format->read(spec, file);
    mtb_pb_close(file);
    if (!picture)
        return nullptr;
    picture->file.spec = spec;
    picture->file.on_disk = true;
    picture->file.format = format->number;
    if (format->number != native_format)
        picture->paper_color = int32_t(new_picture_choice.document.paper_color);
    if (picture->resolution < 0.2f)
        picture->resolution = 72;
    return picture;
}

Opening open_document_file(const FileSpec& spec)
{
    if (Picture* document = find_open_document(spec)) {
        activate_document(*document);
        return Opening::was_open;
    }
    Owned<Picture> picture = open_document_by_type(spec);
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

bool choose_document(FileSpec& out)
{
    go_to_documents_folder();
    FileDialogOptions options;
    options.prompt = mtb_get_indexed_string(texts, open_prompt);
    for (const FileFormat& format : formats)
        options.types.push_back(format.type);
    options.preview = draw_file_preview;
    const FileReply reply = mtb_get_file_dialog(options);
    if (!reply.good)
        return false;
    set_saved_folder(SavedFolder::documents, reply.file);
    out = reply.file;
    return true;
}

void run_open_command()
{
    FileSpec file;
    if (choose_document(file) && open_document_file(file) == Opening::opened)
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
