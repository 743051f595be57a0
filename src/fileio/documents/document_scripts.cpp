#include "fileio/documents/document_scripts.h"

#include "fileio/documents/clone_document.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "foundation/files/folder_search.h"
#include "picture/document/picture.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "script/tokens/tokens.h"
#include "shell/documents/document_hooks.h"

namespace canvora {

namespace {

// The older word "open" has no choice, and leaves this bit of the sub-code off.
constexpr TokenName open_command = "canvora5_open";
constexpr uint16_t has_path_choice = 1;
constexpr int16_t file_name_label = 93, first_path_choice_label = 435;

// What becomes of selection outlines in files that are opened: 0 dropped, 1 made to shapes.
// Kept for the feature that reads them.
int16_t path_choice = 0;

struct OpenToken {
    int16_t path_choice = 0;
    std::string path;
};

bool read_open_token(const Token& token, OpenToken& out)
{
    ByteReader in{token.body};
    out.path_choice = token.sub_code & has_path_choice ? read_i16(in) : int16_t(0);
    out.path = read_padded_text(in);
    return !in.failed;
}

std::vector<uint8_t> open_token_body(uint16_t sub_code, int16_t choice, std::string_view path)
{
    ByteWriter out;
    if (sub_code & has_path_choice)
        write_i16(out, choice);
    write_padded_text(out, path);
    return out.bytes;
}

bool play_open(const PlayedToken& token)
{
    OpenToken wanted;
    if (!read_open_token(token, wanted))
        return false;
    path_choice = wanted.path_choice;
    FileSpec file = file_spec_from_path(wanted.path);
    FileInfo info;
    if (!mtb_pb_get_file_info(file, info))
        append_type_extension(file.name, type_code("RIFF"));
    const Opening opening = open_document_file(file);
    if (opening == Opening::opened)
        record_opened_document();
    return opening != Opening::failed;
}

bool parse_open(TextCursor& line, TokenName name, Recording& out)
{
    int16_t choice = 0;
    std::string path;
    if (name.sub_code == has_path_choice && !parse_short_param(line, "convert_paths", choice, {0, 2}))
        return false;
    if (!parse_string_param(line, path) || !parse_end_of_line(line))
        return false;
    put_token(out, {name.code, name.sub_code, open_token_body(name.sub_code, choice, path)});
    return true;
}

bool write_open(const Token& token, std::string& lines)
{
    OpenToken open;
    if (!read_open_token(token, open))
        return false;
    lines += token.sub_code & has_path_choice ? "canvora5_open convert_paths " + std::to_string(open.path_choice) + ' ' : "open ";
    write_quoted_string(lines, open.path);
    lines += '\n';
    return true;
}

bool describe_open(const Token& token, DescribeRows& rows)
{
    return (!(token.sub_code & has_path_choice) || describe_field(rows, FieldType::word, label_choice_row(first_path_choice_label, 3)))
        && describe_field(rows, FieldType::text, value_row(file_name_label));
}

// A file that was never opened has nothing to go back to.
bool play_revert(const PlayedToken&)
{
    return !current_picture->changed || !current_picture->file.on_disk || revert_document(*current_picture);
}

constexpr ScriptCommand commands[] = {
    {open_command, refused_on_movies, "", {}, play_open, parse_open, write_open, describe_open},
    {"clone_open", needs_document | refused_on_movies | recorded_again, "\"%s\"", {{FieldType::text, {}, value_row(file_name_label)}},
     [](const PlayedToken& token) {
         FileSpec file;
         mtb_pb_get_default_dir(file.volume, file.folder);
         file.name = token.text(0);
         return open_as_clone(file);
     }},
    {"clone", needs_document | refused_on_movies | recorded_again, "", {}, [](const PlayedToken&) { return clone_document(); }},
    {"revert", needs_document | recorded_again, "", {}, play_revert},
};

}  // namespace

void register_file_scripts() { register_script_commands(commands); }

void record_opened_document()
{
    const std::string path = file_path(current_picture->file.spec);
    record_token({open_command.code, has_path_choice, open_token_body(has_path_choice, path_choice, path)});
    brush_hooks.prepare_document();
}

}  // namespace canvora
