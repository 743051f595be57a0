/*
 * A fixture for tests that play scripts. It registers a few commands under real keywords, most of
 * which only write down that they were played, and it watches the outcome of each token. The tests
 * then compare `played` and `outcomes` with what they expect. Both lists are static because
 * commands and watcher are functions without a fixture at hand, so the constructor empties them
 * for each test, and the destructor clears the hooks and recordings that tests may have set.
 */
#pragma once
#include "script/sessions.h"

#include "foundation/dialogs/net_hooks.h"
#include "picture/feature_hooks.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/recorder/register_scripts.h"
#include "script/sessions/script_library.h"
#include "script/tokens/command_registry.h"

// The script library is a session file, and some commands note that they were played.
struct Scripts : Sessions {
    static inline std::vector<std::string> played;
    static inline std::vector<std::pair<std::string, canvora::TokenOutcome>> outcomes;

    static bool note(const canvora::PlayedToken& token)
    {
        // Keyword and values are joined by blanks, as in "posterize 9". A value without text is
        // written as its number, so an empty text would show as a number too.
        std::string text(canvora::keyword_of(token));
        for (const canvora::FieldValue& value : token.values)
            text += ' ' + (value.text.empty() ? std::to_string(value.number) : value.text);
        played.push_back(text);
        return true;
    }

    static void SetUpTestSuite()
    {
        using namespace canvora;
        // The rules differ on purpose: "fill" and "posterize" are recorded again when played,
        // "negative" isn't, and "sel_none" and "undo" need something to work on. "trim" always
        // fails.
        static constexpr ScriptCommand commands[] = {
            {"negative", no_rule, "", {}, note},
            {"fill", recorded_again, "", {}, note},
            {"posterize", recorded_again, "levels %d", {{FieldType::word, {2, 255}}}, note},
            {"sel_none", needs_selection, "", {}, note},
            {"undo", needs_document, "", {}, note},
            {"trim", no_rule, "", {}, [](const PlayedToken&) { return false; }},
            {"collapse", refused_on_movies, "", {}, note},
        };
        register_script_commands(commands);
        register_scripts();
    }

    Scripts()
    {
        canvora::script_library.sessions = file;
        canvora::token_watcher = [](const canvora::Token& token, canvora::TokenOutcome outcome) {
            outcomes.push_back({std::string(canvora::keyword_of(token)), outcome});
        };
        played.clear();
        outcomes.clear();
    }
    ~Scripts() override
    {
        end_playback();
        canvora::live_recording.reset();
        canvora::script_recording.reset();
        canvora::script_library = {};
        canvora::brush_hooks = {};
        canvora::file_hooks = {};
        canvora::net_hooks = {};
        canvora::token_watcher = nullptr;
    }

    static void end_playback()
    {
        while (canvora::PlaybackState* playback = canvora::current_playback()) {
            // Playback from the net isn't ended by stop_script_playback, so this loop would never
            // finish without clearing the mark. It repeats because one playback can lie on top of
            // another.
            playback->from_net = false;
            canvora::stop_script_playback(true);
        }
    }

    static std::vector<std::string> words(canvora::SessionStream& stream)
    {
        std::vector<std::string> all;
        for (canvora::Token token; canvora::read_token(stream, token) == canvora::TokenResult::good;)
            all.emplace_back(canvora::keyword_of(token));
        return all;
    }
    static std::vector<std::string> words(const canvora::Recording& recording)
    {
        return words(*canvora::open_memory_session(recording.tokens));
    }
};
