#include "fileio/documents/save_scripts.h"

#include "fileio/documents/file_scripts.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/path_tokens.h"
#include "fileio/documents/revert_document.h"
#include "fileio/documents/save_document.h"
#include "fileio/recovery/checkpoint_files.h"
#include "fileio/recovery/document_state.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "script/recorder/left_out_steps.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/resuming.h"
#include "script/sessions/session_file.h"
#include "script/tokens/describe_rows.h"
#include "script/tokens/text_line.h"
#include "shell/documents/documents.h"

// A file holds only the last save to it, so a replay reads it there; the steps before it
// may have been played onto that same file, and no longer count.

namespace canvora {

namespace {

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
        put_path_token(*script_recording, renamed_as, path);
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
    TokenName copy = saved_as;
    copy.sub_code |= save_is_copy;
    if (live_recording)
        put_path_token(*live_recording, copy, path);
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
    restores ? record_save(save->path) : record_path_token(renamed_as, save->path);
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
    return parse_path_token(line, name, out);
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
    {saved_as, needs_document | refused_on_movies, "", {}, play_save, parse_save, write_save, describe_save},
};

}  // namespace

void register_save_scripts() { register_script_commands(commands); }

void record_saved_document(const FileSpec& file)
{
    record_save(file_path(file));
    // At once: without this token a replay would paint the saved steps again. A failure is told when idle.
    if (live_recording && live_recording->file)
        (void)store_session(*live_recording->file, live_recording->slot);
    checkpoint_wanted = true;
}

void record_bitmap_copy(const FileSpec& file) { record_copy(file_path(file)); }

void record_next_free_name() { record_path_token(renamed_as, file_path(current_picture->file.spec)); }

}  // namespace canvora
