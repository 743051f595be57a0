/*
 * Finds the row that describes a token's command, translates between tokens and keywords, and
 * turns field values into a token's body and back. The tables in `registry` start empty and are
 * filled by register_script_commands, so lookups depend on that having run. place_of alone decides
 * where a row lives, which keeps registering and looking up in agreement.
 */
#include "script/tokens/command_registry.h"

#include "foundation/dialogs/messages.h"

#include <array>
#include <cassert>
#include <unordered_map>

namespace canvora {

namespace {
struct Registry {
    std::array<const ScriptCommand*, command_code_count> commands{};
    std::array<const ScriptCommand*, slider_code_count> sliders{};          // 32-bit values
    std::array<const ScriptCommand*, slider_code_count> short_sliders{};
};
Registry registry;
}  // namespace

// Commands other than sliders go by code alone, which lets both keywords of a pair reach one row.
// Sliders go by the low byte of the sub-code: 0x0119 and 0x19 both mean number 25. Null: the
// tables have no such place.
static const ScriptCommand** place_of(uint16_t code, uint16_t sub_code)
{
    if (code != slider_code && code != short_slider_code)
        return code < command_code_count ? &registry.commands[code] : nullptr;
    const size_t slider = sub_code & 0xFF;
    if (slider >= slider_code_count)
        return nullptr;
    return code == slider_code ? &registry.sliders[slider] : &registry.short_sliders[slider];
}

void register_script_commands(std::span<const ScriptCommand> commands)
{
    for (const ScriptCommand& command : commands) {
        const ScriptCommand*& place = *place_of(command.name.code, command.name.sub_code);
        if (place && place != &command)
            debug_message("script command registered twice: " +
                          std::string(keyword_of({command.name.code, command.name.sub_code, {}})));
        else
            place = &command;
    }
}

const ScriptCommand* command_of(const Token& token)
{
    const ScriptCommand** place = place_of(token.code, token.sub_code);
    return place ? *place : nullptr;
}

// A slider is matched by the low byte of its sub-code, another command by the lowest bit: code 7
// gives "color" with 1 and "background_color" with 0. Code 17 has a single keyword and gets it
// with either bit.
std::string_view keyword_of(const Token& token)
{
    const bool slider = token.code == slider_code || token.code == short_slider_code;
    std::string_view found;
    for (const Keyword& keyword : keywords) {
        if (keyword.code != token.code || (slider && keyword.sub_code != (token.sub_code & 0xFF)))
            continue;
        if (slider || keyword.sub_code == (token.sub_code & 1))
            return keyword.word;
        found = keyword.word;           // the only one, whatever its sub-code tells
    }
    return found;
}

const Keyword* lookup_script_keyword(std::string_view word, bool alone)
{
    static const std::unordered_multimap<std::string_view, const Keyword*> words = [] {
        std::unordered_multimap<std::string_view, const Keyword*> all;
        for (const Keyword& keyword : keywords)
            all.emplace(keyword.word, &keyword);
        return all;
    }();
    const Keyword* found = nullptr;
    for (auto [at, end] = words.equal_range(word); at != end; ++at) {
        const ScriptCommand* command = command_of({at->second->code, at->second->sub_code, {}});
        // The first registered match stands unless a later one fits `alone`, so the order of the
        // two doesn't matter, and a word with a single command is found whatever `alone` says.
        if (command && !word.empty() && (!found || (command->line.empty() && !command->parse) == alone))
            found = at->second;
    }
    return found;
}

void write_fields(ByteWriter& out, const ScriptCommand& command, std::span<const FieldValue> values)
{
    assert(values.size() == command.fields.size());
    size_t i = 0;
    for (const ScriptField& field : command.fields) {
        const FieldValue value = i < values.size() ? values[i] : FieldValue();
        // A field left out writes no bytes; read_fields turns the early end of the body back into
        // left_out.
        if (!(field.optional && value.number == left_out))
            write_field(out, field.type, value);
        ++i;
    }
}

bool read_fields(std::span<const uint8_t> body, const ScriptCommand& command, std::vector<FieldValue>& values)
{
    ByteReader in{body};
    values.clear();
    for (const ScriptField& field : command.fields)
        values.push_back(field.optional && in.rest.empty() ? FieldValue(left_out) : read_field(in, field.type));
    return !in.failed;
}

}  // namespace canvora
