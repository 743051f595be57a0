#include "fileio/documents/file_scripts.h"

#include "brush/settings/method_choice.h"
#include "fileio/documents/clone_document.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/recovery/checkpoint_files.h"
#include "fileio/recovery/document_state.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/folder_search.h"
#include "picture/document/picture.h"
#include "script/recorder/left_out_steps.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/sessions/session_file.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "script/tokens/tokens.h"
#include "shell/documents/documents.h"

namespace canvora {

// Of a path that is too long for one text the first text is the file's name, and the folder follows in further texts.
void write_token_path(ByteWriter& out, std::string_view path)
{
    const size_t name_start = path.size() <= max_token_text ? 0 : path.rfind('/') + 1;
    write_padded_text(out, path.substr(name_start));
    for (std::string_view folder = path.substr(0, name_start); !folder.empty();) {
        const size_t slash = folder.rfind('/', max_token_text - 1);       // never inside a character
        const std::string_view piece = slash == folder.npos ? cut_text(folder, max_token_text) : folder.substr(0, slash + 1);
        write_padded_text(out, piece);
        folder.remove_prefix(std::max<size_t>(piece.size(), 1));
    }
}

std::string read_token_path(ByteReader& in)
{
    const std::string name = read_padded_text(in);
    std::string folder;
    while (!in.rest.empty())
        folder += read_padded_text(in);
    return folder + name;
}

namespace {

// The older word "open" doesn't say what to do with the file's paths, and leaves this bit of the sub-code off.
constexpr TokenName open_command = "canvora5_open";
constexpr uint16_t has_convert_paths = 1;
constexpr TokenName clone_open = "clone_open";
constexpr int16_t file_name_label = 93, convert_paths_label = 435;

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

// Commands whose only field is a path.

std::vector<uint8_t> path_body(std::string_view path)
{
    ByteWriter out;
    write_token_path(out, path);
    return out.bytes;
}

void put_path(Recording& out, TokenName name, std::string_view path)
{
    put_token(out, {name.code, name.sub_code, path_body(path)});
}

void record_path(TokenName name, std::string_view path) { record_token({name.code, name.sub_code, path_body(path)}); }

bool parse_path(TextCursor& line, TokenName name, Recording& out)
{
    std::string path;
    if (!parse_string_param(line, path) || !parse_end_of_line(line))
        return false;
    put_path(out, name, path);
    return true;
}

bool write_path(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines.append(keyword_of(token)) += ' ';
    write_quoted_string(lines, read_token_path(in));
    lines += '\n';
    return !in.failed;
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

// Saves. A file holds only the last save to it, so a replay reads it there; the steps before it
// may have been played onto that same file, and no longer count.

constexpr TokenName saved_as = "saved_as", renamed_as = "renamed_as";
constexpr int file_saved_over = 663;
// Of saved_as, beside its first bit. Both are only in the session of a run.
constexpr uint16_t save_is_copy = 2;        // a bitmap, to which the document doesn't belong
constexpr uint16_t save_has_state = 4;      // before the path: the file's time, and what the file doesn't hold

struct SaveToken {
    std::string path;
    int64_t time = 0;
    std::vector<uint8_t> state = {};        // see document_state.h; empty: it isn't known
};

std::optional<SaveToken> read_save_token(const Token& token)
{
    ByteReader in{token.body};
    SaveToken save;
    if (token.sub_code & save_has_state) {
        save.time = read_i64(in);
        const auto state = read_bytes(in, read_u32(in));
        save.state.assign(state.begin(), state.end());
    }
    save.path = read_token_path(in);
    return in.failed ? std::nullopt : std::optional(save);
}

// A script that the user records is meant to be played again, not to restore this picture.
void record_save(const std::string& path)
{
    if (live_recording) {
        ByteWriter state, body;
        write_document_state(state, *current_picture);
        state.bytes.resize((state.bytes.size() + 1) / 2 * 2);
        write_i64(body, file_time(path));
        write_u32(body, uint32_t(state.bytes.size()));
        write_bytes(body, state.bytes);
        write_token_path(body, path);
        put_token(*live_recording, {saved_as.code, uint16_t(saved_as.sub_code | save_has_state), body.bytes});
    }
    if (script_recording)
        put_path(*script_recording, renamed_as, path);
}

bool is_saved_again(SessionStream& stream, std::string_view path)
{
    const int64_t position = stream.position;
    bool found = false;
    for (Token token; !found && read_token(stream, token) == TokenResult::good;) {
        const bool saves = token.code == saved_as.code && token.sub_code & saved_as.sub_code;
        found = saves && read_save_token(token).value_or(SaveToken{}).path == path;
    }
    seek_session_stream(stream, position);
    return found;
}

// The script opened this file before it was saved over, and works on what it read.
bool later_state_was_used(const FileSpec& file, const Picture* except_or_null)
{
    for (const Picture& other : list_items<Picture>(picture_list)) {
        if (other.made_by_script && other.file.on_disk && same_file(other.file.spec, file)
            && (&other != except_or_null || &other == clone_source_picture))
            return true;
    }
    return false;
}

// Files don't hold what is selected and how, but the next steps depend on that.
void restore_state(Picture& document, const SaveToken& save, const SelectionState& replayed, const Rect& size)
{
    if (!save.state.empty() && save.time == file_time(save.path)) {
        const PictureView view = document.view;
        ByteReader in{save.state};
        read_document_state(in, document);
        document.view = view;
        refresh_current_document();
    } else if (size == whole_picture(document) && !document.selection.pixel_selection) {
        document.selection = replayed;
    }
}

bool restore_saved_document(Picture& document, const SaveToken& save)
{
    const FileSpec file = path_to_spec(save.path);
    if (!script_may_revert(document))
        return false;
    if (later_state_was_used(file, &document))
        show_message_with(file_saved_over, file.name);
    const SelectionState selection = document.selection;
    const Rect size = whole_picture(document);
    rename_document(document, file);
    if (!revert_document(document, ConvertPaths(document.file.convert_paths)))
        return false;
    restore_state(document, save, selection, size);
    take_file_from_others(document, file);
    document.restored_from_save = true;
    return true;
}

// Returns whether the picture that the replay misses is there again.
bool open_missing_picture(PlaybackState& playback, const SaveToken& save)
{
    const FileSpec file = path_to_spec(save.path);
    rename_missing_picture(playback, file.name);
    if (open_document_file(file, drop_paths) != Opening::opened)
        return false;
    record_opened_document();
    restore_state(*current_picture, save, current_picture->selection, whole_picture(*current_picture));
    current_picture->restored_from_save = true;
    return true;
}

void record_copy(std::string_view path)
{
    if (live_recording)
        put_token(*live_recording, {saved_as.code, uint16_t(saved_as.sub_code | save_is_copy), path_body(path)});
}

bool play_save(const PlayedToken& token)
{
    const std::optional<SaveToken> save = read_save_token(token);
    if (!save)
        return false;
    PlaybackState& playback = token.playback;
    const FileSpec file = path_to_spec(save->path);
    if (token.sub_code & save_is_copy) {
        if (!playback.missing_picture && later_state_was_used(file, nullptr))
            show_message_with(file_saved_over, file.name);
        record_copy(save->path);
        return true;
    }
    // After a checkpoint the steps before the save count: they were played onto the picture of that moment.
    const bool restores = token.sub_code & saved_as.sub_code && !playback.after_checkpoint;
    FileInfo info;
    const bool has_file = restores && mtb_pb_get_file_info(file, info) && !is_saved_again(*playback.stream, save->path);
    if (playback.missing_picture) {
        if (!has_file)
            rename_missing_picture(playback, file.name);
        else if (open_missing_picture(playback, *save))
            take_up_picture(playback);
        return true;
    }
    Picture& document = *current_picture;
    if (!document.made_by_script)
        return true;
    if (!has_file)
        rename_document(document, file);
    else if (!restore_saved_document(document, *save))
        return false;
    else
        take_up_picture(playback);
    restores ? record_save(save->path) : record_path(renamed_as, save->path);
    return true;
}

// Text scripts are for others, who have neither the file nor its state.
bool write_save(const Token& token, std::string& lines)
{
    const std::optional<SaveToken> save = read_save_token(token);
    lines.append(keyword_of(token)) += token.sub_code & save_is_copy ? " copy " : " ";
    write_quoted_string(lines, save ? save->path : "");
    lines += '\n';
    return save.has_value();
}

bool parse_save(TextCursor& line, TokenName name, Recording& out)
{
    const bool copy = name.sub_code && parse_optional_keyword(line, "copy");
    name.sub_code |= copy ? save_is_copy : 0;
    return parse_path(line, name, out);
}

bool describe_save(const Token& token, DescribeRows& rows)
{
    if (token.sub_code & save_has_state) {
        const std::span<const uint8_t> whole = rows.body.rest;
        skip_bytes(rows.body, sizeof(int64_t));
        skip_bytes(rows.body, read_u32(rows.body));
        rows.offset += whole.size() - rows.body.rest.size();
    }
    return !rows.body.failed && describe_field(rows, FieldType::text, value_row(file_name_label));
}

constexpr ScriptCommand commands[] = {
    {open_command, refused_on_movies, "", {}, play_open, parse_open, write_open, describe_open},
    {clone_open, needs_document | refused_on_movies | recorded_again, "", {{FieldType::text, {}, value_row(file_name_label)}},
     play_clone_open, parse_path, write_path},
    {"clone", needs_document | refused_on_movies | recorded_again, "", {}, [](const PlayedToken&) { return clone_document(); }},
    {"revert", needs_document | recorded_again, "convert_paths %d",
     {{FieldType::word, {0, 2}, label_choice_row(convert_paths_label, 3), true}}, play_revert},
    {saved_as, needs_document | refused_on_movies, "", {}, play_save, parse_save, write_save, describe_save},
};

}  // namespace

void register_file_scripts() { register_script_commands(commands); }

void record_saved_document(const FileSpec& file)
{
    record_save(file_path(file));
    // At once: without this token a replay would paint the saved steps again. A failure is told when idle.
    if (live_recording && live_recording->file)
        (void)store_session(*live_recording->file, live_recording->slot);
    checkpoint_wanted = true;
}

void record_bitmap_copy(const FileSpec& file) { record_copy(file_path(file)); }

void record_next_free_name() { record_path(renamed_as, file_path(current_picture->file.spec)); }

void record_opened_as_clone() { record_path(clone_open, file_path(current_picture->file.spec)); }

void record_opened_document()
{
    const DocumentFile& file = current_picture->file;
    const std::vector<uint8_t> body = open_token_body(has_convert_paths, {file.convert_paths, file_path(file.spec)});
    record_token({open_command.code, has_convert_paths, body});
    ensure_wet_layer();
}

}  // namespace canvora
