/*
 * Gives each test an empty session file that is open for writing, and collects alerts as text
 * instead of showing them. Helpers make random tokens, record whole sessions and read them back,
 * and a separate guard limits file sizes to imitate a full disk. Random data comes from a
 * generator with a fixed seed, so runs repeat.
 */
#pragma once
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "platform/dialogs/dialogs.h"
#include "script/sessions/session_file.h"
#include "script/sessions/session_stream.h"

#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <random>
#include <sys/resource.h>

// A session file in the user's data folder, and messages that are read by the test.
struct Sessions : testing::Test {
    using Bytes = std::vector<uint8_t>;

    // Static, because the alert handler captures nothing and could not reach a member of the
    // fixture.
    static inline std::vector<std::string> shown;
    std::mt19937 random{1};
    canvora::FileSpec spec = new_file("Test.SSD");
    std::shared_ptr<canvora::SessionFile> file;

    Sessions()
    {
        canvora::app_res_file = canvora::mtb_open_res_file(canvora::program_folder() + "Canvora.rsr", false);
        // The 1 returned here is the answer to every question, too.
        canvora::alert_answer = [](int16_t, const std::string& text) { shown.push_back(text); return 1; };
        shown.clear();
        EXPECT_TRUE(canvora::create_session_file(spec));
        file = canvora::open_session_file(spec, true);
    }
    ~Sessions() override
    {
        // The file is released while the alert handler and the message strings are still there, in
        // case closing it has something to tell.
        file.reset();
        canvora::alert_answer = nullptr;
        canvora::mtb_close_res_file(canvora::app_res_file);
        canvora::app_res_file = canvora::no_res_file;
    }

    static canvora::FileSpec new_file(const char* name)
    {
        const std::string path = canvora::user_data_folder() + name;
        // Only the spec is made; the file itself does not exist afterwards.
        std::filesystem::remove(path);
        return canvora::path_to_spec(path);
    }
    std::string path() const { return canvora::file_path(spec); }

    void reopen()
    {
        // Open files are shared, so without letting go first the next line would return the same
        // object and read nothing from disk.
        file.reset();
        file = canvora::open_session_file(spec, true);
    }

    // Gives 0 to below - 1; `below` must be positive, as it is the divisor.
    int any(int below) { return int(random() % unsigned(below)); }

    Bytes random_token(int largest_body)
    {
        Bytes body(size_t(any(largest_body + 1)));
        for (uint8_t& byte : body)
            byte = uint8_t(random());
        Bytes token;
        canvora::append_token(token, {uint16_t(any(canvora::command_code_count)), uint16_t(random()), body});
        return token;
    }
    // Mostly small, at times longer than a block.
    Bytes random_token() { return random_token(any(200) == 0 ? 150'000 : 60); }

    Bytes random_tokens(size_t size)
    {
        Bytes tokens;
        // Tokens stay whole, so the result may exceed `size` by part of the last one; a size of 0
        // gives none.
        while (tokens.size() < size) {
            const Bytes token = random_token(60);
            tokens.insert(tokens.end(), token.begin(), token.end());
        }
        return tokens;
    }

    Bytes stored(int slot)
    {
        const canvora::SessionEntry* entry = canvora::get_session_entry(*file, slot);
        // A slot without an entry, such as a failed search returns, counts as an empty session.
        Bytes bytes(entry ? size_t(entry->length) : 0);
        EXPECT_EQ(canvora::read_session(*file, slot, 0, bytes), int64_t(bytes.size()));
        return bytes;
    }

    int record(std::string_view name, const Bytes& tokens)
    {
        const int slot = canvora::open_session_entry_for_writing(*file, name);
        EXPECT_TRUE(canvora::write_session_data(*file, slot, tokens));
        EXPECT_TRUE(canvora::end_session(*file, slot));
        return slot;
    }
};

// No file may grow beyond `bytes` while this lives: what a full disk looks like.
struct FullDisk {
    rlimit old;
    explicit FullDisk(uint64_t bytes)
    {
        getrlimit(RLIMIT_FSIZE, &old);
        // Only the soft limit is lowered. The hard one stays, since an ordinary process could not
        // raise it again in the destructor.
        const rlimit small = {bytes, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        // By default this signal ends the process; ignored, it lets the write fail with an error
        // that the program can handle.
        signal(SIGXFSZ, SIG_IGN);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &old); }
};
