#include "fileio/documents/file_scripts.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/clone_document.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/path_tokens.h"
#include "fileio/documents/revert_document.h"
#include "foundation/files/folder_search.h"
#include "picture/document/picture.h"
#include "script/recorder/left_out_steps.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"

namespace canvora {

namespace {

// The older word "open" doesn't say what to do with the file's paths, and leaves this bit of the sub-code off.
constexpr TokenName open_command = "canvora5_open";
constexpr uint16_t has_convert_paths = 1;
constexpr TokenName clone_open = "clone_open";
constexpr int16_t convert_paths_label = 435;

struct OpenToken {
    int16_t convert_paths = drop_paths;
    std::string file;
};

bool read_open_token(const Token& token, OpenToken& out)
{
    ByteReader in{token.body};
    out.convert_paths = token.sub_code & has_convert_paths ? read_i16(in) : int16_t(0);
    out.file = read_token_path(in);
    return !in.failed;
}

std::vector<uint8_t> open_token_body(uint16_t sub_code, const OpenToken& open)
{
    ByteWriter out;
    if (sub_code & has_convert_paths)
        write_i16(out, open.convert_paths);
    write_token_path(out, open.file);
    return out.bytes;
}

bool play_open(const PlayedToken& token)
{
    OpenToken wanted;
    if (!read_open_token(token, wanted))
        return false;
    FileSpec file = file_spec_from_path(wanted.file);
    FileInfo info;
    if (!mtb_pb_get_file_info(file, info))
        append_type_extension(file.name, type_code("RIFF"));
    const Opening opening = open_document_file(file, ConvertPaths(wanted.convert_paths));
    if (opening == Opening::failed && token.playback.of_run)
        miss_picture(token.playback, file.name);
    if (opening == Opening::opened)
        record_opened_document();
    else if (opening == Opening::was_open)
        current_picture->made_by_script = true;
    return opening != Opening::failed;
}

bool parse_open(TextCursor& line, TokenName name, Recording& out)
{
    OpenToken open;
    if (name.sub_code == has_convert_paths && !parse_short_param(line, "convert_paths", open.convert_paths, {0, 2}))
        return false;
    if (!parse_string_param(line, open.file) || !parse_end_of_line(line))
        return false;
    put_token(out, {name.code, name.sub_code, open_token_body(name.sub_code, open)});
    return true;
}

bool write_open(const Token& token, std::string& lines)
{
    OpenToken open;
    if (!read_open_token(token, open))
        return false;
    const std::string answer = "canvora5_open convert_paths " + std::to_string(open.convert_paths) + ' ';
    lines += token.sub_code & has_convert_paths ? answer : "open ";
    write_quoted_string(lines, open.file);
    lines += '\n';
    return true;
}

bool describe_open(const Token& token, DescribeRows& rows)
{
    return (!(token.sub_code & has_convert_paths)
            || describe_field(rows, FieldType::word, label_choice_row(convert_paths_label, 3)))
        && describe_field(rows, FieldType::text, value_row(file_name_label));
}

// Older scripts have a bare name, of a file in the folder that was used last.
bool play_clone_open(const PlayedToken& token)
{
    ByteReader in{token.body};
    const std::string path = read_token_path(in);
    FileSpec file;
    mtb_pb_get_default_dir(file.volume, file.folder);
    file.name = path;
    if (in.failed || !open_as_clone(path.starts_with('/') ? file_spec_from_path(path) : file))
        return false;
    current_picture->made_by_script = true;
    return true;
}

// A file that was never opened has nothing to go back to. Older scripts don't tell what became of its paths: the same
// as when it was opened.
bool play_revert(const PlayedToken& token)
{
    Picture& document = *current_picture;
    const int answer = token.number(0) == left_out ? document.file.convert_paths : token.number(0);
    if (!document.changed || !document.file.on_disk)
        return true;
    const bool good = script_may_revert(document) && revert_document(document, ConvertPaths(answer));
    if (good)
        take_up_picture(token.playback);
    return good;
}

constexpr ScriptCommand commands[] = {
    {open_command, leaves_object | refused_on_movies, "", {}, play_open, parse_open, write_open, describe_open},
    {clone_open, needs_document | refused_on_movies | recorded_again, "", {{FieldType::text, {}, value_row(file_name_label)}},
     play_clone_open, parse_path_token, write_path_token},
    {"clone", needs_document | refused_on_movies | recorded_again, "", {}, [](const PlayedToken&) { return clone_document(); }},
    {"revert", needs_document | leaves_object | recorded_again, "convert_paths %d",
     {{FieldType::word, {0, 2}, label_choice_row(convert_paths_label, 3), true}}, play_revert},
};

}  // namespace

void register_file_scripts() { register_script_commands(commands); }

void record_opened_as_clone() { record_path_token(clone_open, file_path(current_picture->file.spec)); }

void record_opened_document()
{
    const DocumentFile& file = current_picture->file;
    const std::vector<uint8_t> body = open_token_body(has_convert_paths, {file.convert_paths, file_path(file.spec)});
    record_token({open_command.code, has_convert_paths, body});
    ensure_wet_layer();
}

}  // namespace canvora
