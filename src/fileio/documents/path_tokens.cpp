#include "fileio/documents/path_tokens.h"

#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "script/tokens/text_line.h"

#include <algorithm>
#include <vector>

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

static std::vector<uint8_t> path_body(std::string_view path)
{
    ByteWriter out;
    write_token_path(out, path);
    return out.bytes;
}

void put_path_token(Recording& out, TokenName name, std::string_view path)
{
    put_token(out, {name.code, name.sub_code, path_body(path)});
}

void record_path_token(TokenName name, std::string_view path) { record_token({name.code, name.sub_code, path_body(path)}); }

bool parse_path_token(TextCursor& line, TokenName name, Recording& out)
{
    std::string path;
    if (!parse_string_param(line, path) || !parse_end_of_line(line))
        return false;
    put_path_token(out, name, path);
    return true;
}

bool write_path_token(const Token& token, std::string& lines)
{
    ByteReader in{token.body};
    lines.append(keyword_of(token)) += ' ';
    write_quoted_string(lines, read_token_path(in));
    lines += '\n';
    return !in.failed;
}

}  // namespace canvora
