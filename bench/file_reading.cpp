/*
 * Compares reading a file through BufferedReader, four bytes at a time, with reading it in plain
 * blocks. Both use the same temporary file of 100 million bytes, which is written and opened
 * before the runs and deleted after them.
 */
#include "bench.h"
#include "foundation/files/buffered_reader.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <unistd.h>
#include <vector>

namespace canvora::bench {

constexpr double megabytes = 100;
static std::string path;
static FileRef file = 0;

static bool make_file()
{
    path = (std::filesystem::temp_directory_path() / ("canvora_bench." + std::to_string(getpid()))).string();
    std::ofstream out(path, std::ios::binary);
    const std::vector<char> piece(1'000'000, 'x');
    for (int i = 0; i < int(megabytes); ++i)
        out.write(piece.data(), std::streamsize(piece.size()));
    out.close();
    // Checked after close, since bytes still in the stream's buffer may fail to reach a full disk
    // only then.
    if (out && open_file(path, false, file) == file_good)
        return true;
    std::fprintf(stderr, "read: no room for %s\n", path.c_str());
    std::filesystem::remove(path);
    return false;
}

static void remove_file()
{
    mtb_pb_close(file);
    std::filesystem::remove(path);
}

// The yardstick: the same bytes in blocks of the reader's size.
static double read_blocks()
{
    std::vector<uint8_t> block(65536);
    return megabytes / seconds_of([&] {
        int64_t count = 0;
        // The loop has no other exit than an answer that isn't file_good, which the end of the
        // file must give.
        for (int64_t offset = 0; mtb_pb_read(file, offset, block, count) == file_good;)
            offset += count;
    });
}

static double read_words()
{
    BufferedReader reader;
    begin_buffered_read(reader, file);
    int64_t sum = 0;
    const double seconds = seconds_of([&] {
        uint8_t word[4];
        while (read_buffered(reader, word) == ReadResult::good)
            sum += word[0] + word[3];
    });
    // 25 million words add two bytes each, so 50 million times 'x', or 6 billion: too much for 32
    // bits.
    if (sum != int64_t(megabytes) * 500'000 * 'x')
        std::fputs("read.buffered: wrong bytes came\n", stderr);
    return megabytes / seconds;
}

static constexpr Workload workloads[] = {
    {"read.blocks", "MB/s", read_blocks, make_file, remove_file},
    {"read.buffered", "MB/s", read_words, make_file, remove_file},
};

std::span<const Workload> file_workloads() { return workloads; }

}  // namespace canvora::bench
