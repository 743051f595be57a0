/*
 * Tests the session file against its stored bytes and against plain copies kept in memory. The
 * file has a header block with entries, a table of links and a map of used blocks, followed by
 * data blocks that links chain into sessions. Some tests change sessions in random order; others
 * damage header fields, cut the file, fill the disk or let another program alter it. To look at
 * the disk or change it, most of them release the file first and reopen it afterwards, since an
 * open file is shared and keeps its state in memory.
 */
#include "script/sessions.h"

#include <fstream>

using namespace canvora;

namespace {

using Bytes = Sessions::Bytes;

uint32_t number_at(const Bytes& bytes, size_t offset, size_t size)
{
    ByteReader in{std::span(bytes).subspan(offset)};
    return read_big_endian(in, size);
}

void set_number(Bytes& bytes, size_t offset, uint32_t value, size_t size)
{
    ByteWriter out;
    write_big_endian(out, value, size);
    // Writes over the bytes in place, so offset + size must lie within `bytes`.
    std::copy(out.bytes.begin(), out.bytes.end(), bytes.begin() + std::ptrdiff_t(offset));
}

Bytes file_bytes(const std::string& path)
{
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

void write_file(const std::string& path, const Bytes& bytes)
{
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
}

bool begins_with(const Bytes& whole, const Bytes& part)
{
    return part.size() <= whole.size() && std::equal(part.begin(), part.end(), whole.begin());
}

// The size of the whole tokens at the beginning.
size_t whole_tokens(const Bytes& bytes)
{
    // The stream's position stops behind the last good token, so a result smaller than the input
    // means that a token was cut off.
    auto stream = open_memory_session(bytes);
    for (Token token; read_token(*stream, token) == TokenResult::good;) {}
    return size_t(stream->position);
}

// Offsets in the header. 796 entries of 52 bytes from 30 on end at 41,422, where the links begin;
// 3,980 links of 4 bytes end at 57,342, and the map of blocks follows two bytes later.
constexpr size_t entries = 30, links = 41422, bits = 57344;

}  // namespace

TEST_F(Sessions, NewFileHasTheStoredLayout)
{
    const Bytes bytes = file_bytes(path());
    // A new file is just the header block.
    ASSERT_EQ(bytes.size(), 65536u);
    // Numbers are stored high byte first. A link holds the offset of the next link and then a
    // block number, so the first free one has links + 4 in its upper half, and the last has 0 to
    // end the chain. The single bit set in the map is for the header block itself.
    const struct { size_t offset, size; uint32_t value; } fields[] = {
        {0, 2, 0}, {2, 2, 796}, {4, 2, 3980}, {6, 2, 1}, {8, 2, 1}, {10, 4, entries}, {14, 4, links}, {18, 4, bits},
        {22, 4, links}, {26, 4, 0}, {links, 4, (links + 4) << 16}, {links + 3979 * 4, 4, 0}, {bits, 4, 0x01000000},
    };
    for (const auto& field : fields)
        EXPECT_EQ(number_at(bytes, field.offset, field.size), field.value) << field.offset;
    EXPECT_FALSE(create_session_file(spec)) << "a file with content must stay";
}

// Everything that changes sessions, in any order, against plain byte arrays.
TEST_F(Sessions, KeepWhatWasPutIntoThem)
{
    struct Model { int slot; std::string name; Bytes bytes; bool recording; };
    std::vector<Model> models;
    for (int step = 0; step < 4000; ++step) {
        const int action = any(100);
        // Two steps in a hundred begin a session while there are fewer than six; with six, those
        // steps write instead.
        if (models.empty() || (action < 2 && models.size() < 6)) {
            const std::string name = "Session " + std::to_string(step);
            models.push_back({open_session_entry_for_writing(*file, name), name, {}, true});
            continue;
        }
        const size_t chosen = size_t(any(int(models.size())));
        Model& model = models[chosen];
        if (action < 90) {
            const Bytes token = random_token();
            // Writing to a session that has ended must return false and change nothing, so the
            // model grows only while it records.
            if (model.recording)
                model.bytes.insert(model.bytes.end(), token.begin(), token.end());
            ASSERT_EQ(write_session_data(*file, model.slot, token), model.recording);
        } else if (action < 94) {
            const int64_t offset = any(int(model.bytes.size()) + 1);
            // Half of the replacements cover at most 8 bytes, the others up to 99,999, both cut to
            // what the session still has behind the offset.
            const int64_t count = std::min<int64_t>(any(2) ? 8 : any(100'000), int64_t(model.bytes.size()) - offset);
            // Either the same number of bytes, which leaves the length alone, or a token of
            // another size, which makes the session grow or shrink in the middle.
            const Bytes bytes = any(2) ? Bytes(size_t(count), 7) : random_token();
            ASSERT_TRUE(replace_in_session(*file, model.slot, offset, count, bytes));
            const auto at = model.bytes.begin() + offset;
            // erase returns the place where the removed bytes were, and the new ones go in there.
            model.bytes.insert(model.bytes.erase(at, at + count), bytes.begin(), bytes.end());
        } else if (action < 96) {
            ASSERT_EQ(store_session(*file, model.slot), model.recording);
        } else if (action < 97) {
            ASSERT_EQ(end_session(*file, model.slot), model.recording);
            model.recording = false;
        } else if (action < 98) {
            delete_session_entry(*file, model.slot);
            models.erase(models.begin() + std::ptrdiff_t(chosen));
        } else {
            // Sessions still being recorded are copied as well. The copy is deleted at once, so
            // that its name is free for the next one.
            ASSERT_TRUE(copy_session_entry(*file, model.slot, *file, "Copy"));
            ASSERT_EQ(stored(find_session_entry(*file, "Copy")), model.bytes);
            delete_session_entry(*file, find_session_entry(*file, "Copy"));
        }
        if (step % 100 == 0) {
            for (const Model& known : models)
                ASSERT_EQ(stored(known.slot), known.bytes);
        }
    }
    // Some have ended already and give false here, so the result is not checked.
    for (const Model& model : models)
        end_session(*file, model.slot);
    reopen();
    ASSERT_EQ(used_session_entries(*file).size(), models.size());
    for (const Model& model : models) {
        EXPECT_EQ(find_session_entry(*file, model.name), model.slot);
        EXPECT_EQ(stored(model.slot), model.bytes);
    }
    EXPECT_TRUE(shown.empty());
}

TEST_F(Sessions, CrashLosesOnlyWhatWasNotStored)
{
    const int slot = open_session_entry_for_writing(*file, "Live");
    Bytes recorded;
    // The length at the last successful store: a crash may leave more than this, but not less.
    size_t stored_size = 0;
    for (int i = 0; i < 3000; ++i) {
        const Bytes token = random_token();
        recorded.insert(recorded.end(), token.begin(), token.end());
        ASSERT_TRUE(write_session_data(*file, slot, token));
        if (any(50) == 0) {
            ASSERT_TRUE(store_session(*file, slot));
            stored_size = recorded.size();
        }
        if (any(40) != 0)
            continue;
        // What is on disk now is what a crash leaves.
        const FileSpec copy = new_file("Crash.SSD");
        std::filesystem::copy_file(path(), new_file_path(copy));
        const auto left = open_session_file(copy, true);
        const SessionEntry* entry = get_session_entry(*left, slot);
        // Before the first store the entry may be missing on disk. Nothing is kept then, which is
        // right as long as `stored_size` is 0.
        Bytes kept(entry ? size_t(entry->length) : 0);
        read_session(*left, slot, 0, kept);
        ASSERT_TRUE(begins_with(recorded, kept));
        // Blocks that reached the disk may end in the middle of a token; what is opened must not.
        ASSERT_EQ(whole_tokens(kept), kept.size());
        ASSERT_GE(kept.size(), stored_size);
        // Opening the copy has to end the session, as nobody records into it any longer.
        EXPECT_FALSE(entry && entry->flags & session_in_recording);
    }
}

// Else a crash between the two writes would leave a session with the data of another.
TEST_F(Sessions, BlocksServeAgainOnlyWhenTheHeaderForgotThem)
{
    // Less than 65,536 bytes even with the last token, so each session here fills a single block.
    const Bytes data = random_tokens(60'000);
    const auto first_block = [&](int slot) { return get_session_entry(*file, slot)->blocks.at(0).number; };
    const int old = record("Old", data), old_block = first_block(old);
    delete_session_entry(*file, old);
    const int next = record("Next", data);
    // The block of "Old" is free in memory, but the header on disk may still name it. It can be
    // used once the header has been written without it, which is the case for "Last".
    EXPECT_NE(first_block(next), old_block);
    EXPECT_EQ(first_block(record("Last", data)), old_block);
}

TEST_F(Sessions, FullDiskEndsARecordingAtAWholeToken)
{
    const Bytes first = random_token();
    const int old = record("Old", first), slot = open_session_entry_for_writing(*file, "New");
    Bytes recorded;
    {
        // The limit lies 1,000 bytes into block 6, so a write fails within a block and not at its
        // edge.
        FullDisk disk(6 * 65536 + 1000);
        // The token that fails is not added to `recorded`. The check in the loop ends the test if
        // the limit has no effect.
        for (Bytes token; write_session_data(*file, slot, token = random_token());) {
            recorded.insert(recorded.end(), token.begin(), token.end());
            ASSERT_LT(recorded.size(), 1'000'000u);
        }
    }
    // The limit is gone by now, so the refusal comes from the session's own state.
    EXPECT_FALSE(write_session_data(*file, slot, first)) << "it has ended";
    reopen();
    const Bytes kept = stored(slot);
    EXPECT_TRUE(begins_with(recorded, kept));
    EXPECT_EQ(whole_tokens(kept), kept.size());
    EXPECT_GT(kept.size(), 2u * 65536);
    EXPECT_EQ(stored(old), first);
}

TEST_F(Sessions, FullLibraryRefusesAndHarmsNothing)
{
    for (int i = 0; i < 796; ++i)
        ASSERT_EQ(open_session_entry_for_writing(*file, std::to_string(i)), i);
    EXPECT_EQ(open_session_entry_for_writing(*file, "one more"), -1);
    for (int i = 1; i < 796; ++i)
        delete_session_entry(*file, i);
    // Slots at the end that are no longer used are dropped, and slot 0 alone remains.
    EXPECT_EQ(file->entries.size(), 1u);
    delete_session_entry(*file, 0);

    // 3,980 blocks of data, shared by two sessions.
    const Bytes token = random_token();
    const int small = record("Small", token), large = open_session_entry_for_writing(*file, "Large");
    Bytes megabyte;
    // With its 8 bytes of header each token fills one block of 65,536 exactly. A different value
    // in each makes exchanged blocks visible.
    for (int i = 0; i < 16; ++i)
        append_token(megabyte, {1, 0, Bytes(65528, uint8_t(i))});
    int blocks = 0;
    while (write_session_data(*file, large, megabyte))
        blocks += 16;
    // "Small" takes one of the 3,980 blocks. Of the other 3,979, 248 whole megabytes of 16 blocks
    // fit, which makes 3,968; the next one fails with 11 blocks left.
    EXPECT_EQ(blocks, 3979 / 16 * 16);
    EXPECT_EQ(stored(small), token);
    delete_session_entry(*file, large);
    EXPECT_EQ(stored(record("Again", megabyte)), megabyte) << "freed blocks serve again";
}

TEST_F(Sessions, DamageCostsOnlyWhatItHits)
{
    Bytes data[3];                      // in blocks 1 to 4, 5 to 8, 9 to 12
    for (int i = 0; i < 3; ++i)
        record("ABC" + std::to_string(i), data[i] = random_tokens(200'000));
    // Letting go of the file first brings the header on disk up to date before it is read.
    file.reset();
    const Bytes good = file_bytes(path());
    // The second entry starts 52 bytes behind the first. Within it, the offset of the first link
    // is at 32, the length at 36 and the place of the thumbnail at 40.
    const size_t middle = entries + 52, link = number_at(good, middle + 32, 2);

    // `left` is the least that must remain of the middle session. At `link` is the offset of the
    // next link and at link + 2 the block number; link + 4 and link + 6 are the same for the
    // second link. A chain broken after its first block leaves 65,536 bytes, and one that returns
    // from the second link to the first leaves two blocks.
    const struct { const char* what; size_t offset, size; uint32_t value; size_t left; } cases[] = {
        {"number of entries", 0, 2, 1, 200'000},
        {"chain that ends early", link, 2, 0, 65536},
        {"chain that bites its tail", link + 4, 2, uint32_t(link), 131'072},
        {"chain into another session", link, 2, links, 65536},
        {"chain out of the table", link, 2, 20, 65536},
        {"chain between two links", link, 2, uint32_t(link) + 6, 65536},
        {"no first link", middle + 32, 2, 0, 0},
        {"block of another session", link + 6, 2, 1, 65536},
        {"block of the header", link + 6, 2, 0, 65536},
        {"block beyond the file", link + 6, 2, 9999, 65536},
        {"negative length", middle + 36, 4, 0x80000000, 200'000},
        {"huge length", middle + 36, 4, 0x7FFFFFFF, 200'000},
        {"picture in a session's data", middle + 40, 4, 65536, 200'000},
        {"long name", middle, 1, 200, 200'000},
        {"free links", 22, 4, 3, 200'000},
        {"all blocks free", bits, 4, 0, 200'000},
    };
    const auto others_are_good = [&] { return stored(0) == data[0] && stored(2) == data[2]; };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Bytes bytes = good;
        set_number(bytes, c.offset, c.value, c.size);
        write_file(path(), bytes);
        reopen();
        ASSERT_TRUE(file);
        EXPECT_TRUE(others_are_good());
        const Bytes left = stored(1);
        // A wrong length can make the session shorter or longer than it was, but the bytes that
        // both have must agree.
        EXPECT_TRUE(begins_with(data[1], left) || begins_with(left, data[1]));
        EXPECT_GE(left.size(), c.left);
        EXPECT_EQ(find_session_entry(*file, "ABC1"), 1);
        // New data must not land in blocks that other sessions use, even when the map calls them
        // free.
        EXPECT_EQ(stored(record("New", data[1])), data[1]);
        EXPECT_TRUE(others_are_good());
    }

    // Keeps blocks 0 to 5 and 100 bytes of block 6. The first session lies in blocks 1 to 4 and is
    // whole, the second has block 5 and those 100 bytes, and the third began at block 9.
    write_file(path(), Bytes(good.begin(), good.begin() + 6 * 65536 + 100));
    reopen();
    EXPECT_EQ(stored(0), data[0]);
    EXPECT_EQ(stored(1), Bytes(data[1].begin(), data[1].begin() + 65536 + 100)) << "all before the cut";
    EXPECT_EQ(stored(2), Bytes());
}

TEST_F(Sessions, HeaderWithoutSenseIsRefusedAndStays)
{
    file.reset();
    const Bytes good = file_bytes(path());
    // `fault` is the number of the message in list 32. Entries moved to 41,000 would need 41,392
    // bytes and run into the links at 41,422.
    const struct { const char* what; size_t offset, size; uint32_t value; int fault; } cases[] = {
        {"header size", 6, 2, 200, 3}, {"capacity", 2, 2, 0, 6}, {"links", 4, 2, 9000, 8}, {"bits", 18, 4, bits - 1, 9},
        {"entries over the links", 10, 4, 41000, 9}, {"links before the start", 14, 4, 0x80000000, 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Bytes bytes = good;
        set_number(bytes, c.offset, c.value, c.size);
        write_file(path(), bytes);
        shown.clear();
        EXPECT_FALSE(open_session_file(spec, true));
        EXPECT_EQ(shown, std::vector{mtb_get_indexed_string(32, c.fault)});
        // A refused file must not be repaired or rewritten on the way.
        EXPECT_EQ(file_bytes(path()), bytes);
    }
}

TEST_F(Sessions, RandomDamageNeverHurtsTheReader)
{
    for (int i = 0; i < 5; ++i)
        record(std::to_string(i), random_tokens(size_t(i) * 40'000));
    file.reset();
    const Bytes good = file_bytes(path());
    for (int round = 0; round < 300; ++round) {
        Bytes bytes = good;
        // One to ten bytes are changed.
        for (int i = any(10); i >= 0; --i) {
            // Three of the four choices lie in the header: its fields, the first entries and the
            // first 15 links. Evenly spread damage would mostly hit data, which has little effect
            // on the structure.
            const int places[] = {any(entries), any(300), int(links) + any(60), any(int(bytes.size()))};
            bytes[size_t(places[any(4)])] = uint8_t(random());
        }
        write_file(path(), bytes);
        reopen();
        // A header without sense may be refused; that is a valid outcome.
        if (!file)
            continue;
        for (int slot : used_session_entries(*file)) {
            auto stream = open_session_entry_for_reading(file, slot);
            // The content is open after such damage; what counts is that reading comes to an end.
            for (Token token; read_token(*stream, token) == TokenResult::good;) {}
        }
        const Bytes token = random_token();
        EXPECT_EQ(stored(record("New", token)), token);
    }
}

TEST_F(Sessions, ThumbnailsShareBlocks)
{
    std::vector<uint32_t> pixels(session_thumbnail_pixels), read(session_thumbnail_pixels);
    const std::span<uint32_t, session_thumbnail_pixels> in(pixels), out(read);
    const auto blocks = [&] { return std::count(file->blocks_taken.begin(), file->blocks_taken.end(), true); };
    for (int i = 0; i < 4; ++i)
        record(std::to_string(i), {});
    const auto before = blocks();
    EXPECT_FALSE(read_session_thumbnail(*file, 0, out));
    for (int i = 0; i < 4; ++i) {
        std::fill(pixels.begin(), pixels.end(), 0x010203u * uint32_t(i + 1));
        ASSERT_TRUE(store_session_thumbnail(*file, i, in));
        // Three thumbnails go into a block, so the first adds one block and the fourth another.
        EXPECT_EQ(blocks(), before + 1 + i / 3);
        // Places of 16,392 bytes are handed out from the back of a block: 32,784, then 16,392,
        // then 0, and the fourth starts again at 32,784 in a new block.
        EXPECT_EQ(file->entries[size_t(i)].thumbnail % session_block_size, (2u - i % 3) * 16392);
        int64_t size = 0;
        mtb_pb_get_eof(file->file, size);
        EXPECT_EQ(size % session_block_size, 0);
    }
    delete_session_entry(*file, 1);
    reopen();
    ASSERT_TRUE(read_session_thumbnail(*file, 2, out));
    EXPECT_EQ(read[4095], 0x030609u);
    // Two blocks have six places; three of the four thumbnails are left after the deletion, and so
    // are three free places.
    EXPECT_EQ(file->free_thumbnails.size(), 3u) << "the chain is read back";
    ASSERT_TRUE(store_session_thumbnail(*file, record("New", {}), in));
    EXPECT_EQ(blocks(), before + 2) << "it takes the place that has become free";
    ASSERT_TRUE(read_session_thumbnail(*file, 0, out));
    EXPECT_EQ(read[0], 0x010203u);
}

TEST_F(Sessions, OpenFilesAreShared)
{
    // Asking for less access gives the object that is already open, with its right to write.
    EXPECT_EQ(open_session_file(spec, false), file);
    file.reset();
    file = open_session_file(spec, false);
    EXPECT_EQ(open_session_entry_for_writing(*file, "refused"), -1);
    // The same object becomes writable, so those who opened it for reading share the change.
    EXPECT_EQ(open_session_file(spec, true), file);
    EXPECT_EQ(open_session_entry_for_writing(*file, "good"), 0);
    EXPECT_FALSE(open_session_file(new_file("Missing.SSD"), true));
    EXPECT_TRUE(shown.empty());
}

TEST_F(Sessions, HeaderIsTriedAgainAndItsFailureToldOnce)
{
    const int slot = record("Old", {});
    {
        // With a limit of 0 even writing over existing bytes fails, so the new name stays in
        // memory alone.
        FullDisk disk(0);
        set_session_entry_name(*file, slot, "New");
        EXPECT_FALSE(flush_session_header(*file));
        EXPECT_FALSE(flush_session_header(*file));
        EXPECT_EQ(shown.size(), 1u);
    }
    // The failed change was kept as still to be written, so it gets to disk as soon as that is
    // possible.
    EXPECT_TRUE(flush_session_header(*file));
    reopen();
    EXPECT_EQ(find_session_entry(*file, "New"), slot);
}

// Another program may replace, delete or write over the file while a run records into it.
TEST_F(Sessions, ComeTogetherWithWhatOthersLeftThere)
{
    const Bytes first = random_tokens(70'000), later = random_tokens(70'000), theirs = random_tokens(500);
    record("Theirs", theirs);
    record("Namesake", theirs);
    file.reset();
    // This is the file of the other program, with a session of its own and one whose name the test
    // uses, too.
    const Bytes newer = file_bytes(path());

    enum Change { replaced, deleted, written_over, cut, touched };
    for (const Change change : {replaced, deleted, written_over, cut, touched}) {
        SCOPED_TRACE(change);
        std::filesystem::remove(path());
        ASSERT_TRUE(create_session_file(spec));
        file = open_session_file(spec, true);
        record("Namesake", first);
        const int slot = open_session_entry_for_writing(*file, "Running");
        // Stored before the change, so that the other program's action meets sessions that are
        // really on disk.
        EXPECT_TRUE(write_session_data(*file, slot, first) && store_session(*file, slot));
        if (change == replaced) {
            EXPECT_TRUE(replace_file(path(), newer));
        } else if (change == deleted) {
            std::filesystem::remove(path());
        } else {
            if (change == written_over)
                write_file(path(), newer);
            // Three blocks are the header and the two of "Namesake", so the running session loses
            // its data.
            if (change == cut)
                std::filesystem::resize_file(path(), 3 * session_block_size);
            // The time of change is moved by a whole hour, because two writes in quick succession
            // could carry the same time.
            std::filesystem::last_write_time(path(), std::filesystem::last_write_time(path()) + std::chrono::hours(1));
        }
        // After a replacement or deletion the open file still leads to the old data, which can be
        // carried over. Writing over or cutting destroys that data itself.
        const bool lost = change == written_over || change == cut;
        EXPECT_EQ(write_session_data(*file, slot, later) && end_session(*file, slot), !lost);
        // The search finds nothing, and deleting such a slot must do no harm.
        delete_session_entry(*file, find_session_entry(*file, "No such session"));
        reopen();
        ASSERT_TRUE(file);
        const auto bytes_of = [&](std::string_view name) { return stored(find_session_entry(*file, name)); };
        Bytes all = first;
        all.insert(all.end(), later.begin(), later.end());
        EXPECT_EQ(bytes_of("Running"), lost ? Bytes{} : all);
        EXPECT_EQ(bytes_of("Theirs"), change == replaced || change == written_over ? theirs : Bytes{});
        EXPECT_EQ(bytes_of("Namesake"), change == written_over ? theirs : first);
        // The session recorded here keeps its name, and the one from the other file is renamed so
        // that both survive.
        EXPECT_EQ(bytes_of("Namesake (2)"), change == replaced ? theirs : Bytes{});
        EXPECT_TRUE(shown.empty());
        file.reset();
    }
}
