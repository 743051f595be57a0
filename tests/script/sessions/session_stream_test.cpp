#include "script/sessions.h"

#include "platform/files/resources.h"

using namespace canvora;

namespace {

std::vector<uint8_t> tokens_of(SessionStream& stream)
{
    std::vector<uint8_t> tokens;
    for (Token token; read_token(stream, token) == TokenResult::good;)
        append_token(tokens, token);
    return tokens;
}

}  // namespace

// The same tokens from memory, chunks and blocks, whose borders fall anywhere in them.
TEST_F(Sessions, ReadTheSameTokensFromEverywhere)
{
    Bytes tokens = random_tokens(300'000);
    for (int i = 0; i < 1000; ++i) {
        const Bytes token = random_token();
        tokens.insert(tokens.end(), token.begin(), token.end());
    }
    const std::string library_path = user_data_folder() + "Library.SSK";
    mtb_create_res_file(library_path);
    const ResFile library = mtb_open_res_file(library_path, true);
    EXPECT_EQ(store_session_chunks(library, script_chunks, "Before", {}), 0);
    const int id = store_session_chunks(library, script_chunks, "Test", tokens);
    EXPECT_EQ(id, 1);
    EXPECT_EQ(find_session_chunks(library, script_chunks, "Test"), id);
    const int slot = record("Test", tokens);

    std::unique_ptr<SessionStream> streams[] = {
        open_memory_session(tokens), open_session_chunks(library, script_chunks, int16_t(id)),
        open_session_entry_for_reading(file, slot)};
    for (auto& stream : streams) {
        ASSERT_EQ(session_length(*stream), int64_t(tokens.size()));
        EXPECT_EQ(tokens_of(*stream), tokens);
        // Back to a token in the middle, looked at twice.
        seek_session_stream(*stream, 0);
        Token token, again;
        while (stream->position < 150'000)
            ASSERT_EQ(read_token(*stream, token), TokenResult::good);
        const int64_t position = stream->position;
        ASSERT_EQ(peek_token(*stream, token), TokenResult::good);
        const Bytes body(token.body.begin(), token.body.end());
        tokens_of(*stream);
        seek_session_stream(*stream, position);
        ASSERT_EQ(read_token(*stream, again), TokenResult::good);
        EXPECT_EQ(Bytes(again.body.begin(), again.body.end()), body);
    }

    delete_session_chunks(library, script_chunks, int16_t(id));
    EXPECT_FALSE(open_session_chunks(library, script_chunks, int16_t(id)));
    EXPECT_EQ(open_session_chunks(library, script_chunks, 0)->name, "Before");
    mtb_close_res_file(library);
}

TEST_F(Sessions, ShortHeadersOfOldChunks)
{
    const std::string library_path = user_data_folder() + "Old.SSK";
    mtb_create_res_file(library_path);
    const ResFile library = mtb_open_res_file(library_path, true);
    // Code 5 for slider 13 with a length of 8; code 2 with a length of 32 bits; then a length
    // that can't be.
    mtb_add_resource({5, 13, 0, 8, 0, 0, 0x80, 0, 2, 0, 0xFF, 0xFF, 0, 0, 0, 6}, type_code("RECS"), 3, "Old");
    mtb_add_resource({1, 2, 9, 9, 0, 3}, type_code("RECC"), 4, "");
    auto stream = open_session_chunks(library, script_chunks, 3);
    Token token;
    ASSERT_EQ(read_token(*stream, token), TokenResult::good);
    EXPECT_TRUE(token.code == 5 && token.sub_code == 13 && token.body.size() == 4 && token.body[2] == 0x80);
    ASSERT_EQ(read_token(*stream, token), TokenResult::good);
    EXPECT_TRUE(token.code == 2 && token.body.size() == 2 && token.body[1] == 2);
    EXPECT_EQ(read_token(*stream, token), TokenResult::damaged);
    mtb_close_res_file(library);
}

TEST_F(Sessions, ReaderFollowsARecording)
{
    const int slot = open_session_entry_for_writing(*file, "Live");
    Bytes written = random_tokens(100'000);
    ASSERT_TRUE(write_session_data(*file, slot, written));
    auto follower = open_session_entry_for_reading(file, slot);
    seek_session_stream(*follower, session_length(*follower));
    Token token;
    EXPECT_EQ(read_token(*follower, token), TokenResult::end);
    for (int i = 0; i < 500; ++i) {
        Bytes expected, read;
        for (int count = any(4); count > 0; --count) {
            const Bytes next = random_token();
            expected.insert(expected.end(), next.begin(), next.end());
            ASSERT_TRUE(write_session_data(*file, slot, next));
        }
        read = tokens_of(*follower);
        ASSERT_EQ(read, expected);
    }
}
