#include "foundation/files/byte_order.h"

#include "platform/base/bytes.h"

#include <gtest/gtest.h>
#include <memory>
#include <random>

using namespace canvora;

namespace {

constexpr const char* types[] = {
    "nrct", "SLDS", "QVVG", "QVPG", "PLOC", "PTRP", "NEWP", "CPHR", "PGIN", "DTAB", "ARPL", "PBDF", "RECS",
    "RECC", "ENCV", "SCRE", "FHUF", "FENC", "BSDP", "PST2", "LITP", "LITE", "BLKS", "BLKC", "BIWP", "QVEP", "QVMX",
    "SVSF", "ANNO", "FLOT", "FLO2", "IPAR", "ITEM", "PCOL", "EMAP", "PPIC", "K3BS", "K3BB", "K3PC", "K3P8", "X3IN",
    "QVBI", "QVPI", "QVRI", "SESP", "QVRA", "K3BP", "NOTE", "K3PA", "SCDA", "WEAV", "QVWI", "QVCM", "K3IN", "UNPR",
    "RULR", "GUID", "NETP", "SHPF", "K5RE", "POBJ", "PGFL", "K5LB", "PFKY", "MASK", "INET", "PICH", "PLYT", "PGDF",
    "WRAP",
};

uint32_t code_of(const char* type)
{
    ByteReader in{{reinterpret_cast<const uint8_t*>(type), 4}};
    return read_u32(in);
}

std::vector<uint8_t> to_memory(const char* type, std::vector<uint8_t> data)
{
    convert_record(code_of(type), data, RecordWay::to_memory);
    return data;
}

// Bytes 0, 1, 2 ...: a converted field is seen by its numbers running backwards.
std::vector<uint8_t> counting(size_t size)
{
    std::vector<uint8_t> data(size);
    for (size_t i = 0; i < size; ++i)
        data[i] = uint8_t(i);
    return data;
}

}  // namespace

TEST(ByteOrder, ThereAndBackGivesTheSameBytesWhateverIsMissing)
{
    std::mt19937 random(7);
    for (const char* type : types) {
        SCOPED_TRACE(type);
        for (int round = 0; round < 400; ++round) {
            // Of its own exact size, so that the sanitizer sees a byte too far.
            const size_t size = round < 100 ? size_t(round) : random() % 6500;
            const std::unique_ptr<uint8_t[]> data(new uint8_t[size]);
            std::generate_n(data.get(), size, [&] { return uint8_t(random()); });
            for (size_t i = 0; i < std::min<size_t>(size, 4) && round % 2; ++i)
                data[i] = uint8_t(i % 2 ? random() % 12 : 0);       // small counts and known kinds
            const std::vector<uint8_t> stored(data.get(), data.get() + size);
            convert_record(code_of(type), {data.get(), size}, RecordWay::to_memory);
            convert_record(code_of(type), {data.get(), size}, RecordWay::to_disk);
            ASSERT_EQ(stored, std::vector<uint8_t>(data.get(), data.get() + size)) << size;
        }
    }
}

TEST(ByteOrder, ConvertsWhatSizeAndCountsSay)
{
    // Tables of words below 1,000 bytes, of single bytes above.
    EXPECT_EQ(to_memory("DTAB", counting(999))[996], uint8_t(997));
    EXPECT_EQ(to_memory("DTAB", counting(999))[998], uint8_t(998));
    EXPECT_EQ(to_memory("DTAB", counting(1000)), counting(1000));

    // Three guides and a piece of a fourth; two annotations and half of one.
    const std::vector<uint8_t> guides = to_memory("GUID", counting(37));
    for (int guide = 0; guide < 3; ++guide) {
        EXPECT_EQ(guides[10 * guide + 1], 10 * guide + 4);
        EXPECT_EQ(guides[10 * guide + 5], 10 * guide + 8);
    }
    EXPECT_EQ(guides[31], 31);
    const std::vector<uint8_t> notes = to_memory("ANNO", counting(100));
    EXPECT_EQ(notes[40], 41);
    EXPECT_EQ(notes[80], 80);

    // One entry counted, room for two.
    std::vector<uint8_t> entries = counting(44);
    entries[0] = 0, entries[1] = 1;
    entries = to_memory("ENCV", entries);
    EXPECT_EQ(get_field<int16_t>(entries, 0), 1);
    EXPECT_EQ(entries[12], 15);
    EXPECT_EQ(entries[32], 32);
}

TEST(ByteOrder, PicturesTellTheirPixelsByTheirNumber)
{
    const struct { size_t bytes; int first; } cases[] = {{6 * 4, 11}, {6 * 4 - 1, 9}, {6 * 2, 9}, {6 * 2 - 1, 8}, {0, 0}};
    for (const auto& c : cases) {
        std::vector<uint8_t> picture = counting(8 + c.bytes);
        const uint8_t bounds[] = {0, 0, 0, 0, 0, 2, 0, 3};      // 3 wide, 2 high
        std::copy(std::begin(bounds), std::end(bounds), picture.begin());
        picture = to_memory("QVBI", picture);
        EXPECT_EQ(get_field<int16_t>(picture, 6), 3);
        EXPECT_EQ(get_field<uint8_t>(picture, 8), c.first) << c.bytes;
    }
}

TEST(ByteOrder, GradationsOfPointsHaveTheirOwnLayout)
{
    std::vector<uint8_t> gradation = counting(24 + 2 * 24);     // two points and what lies between them
    gradation[0] = 0, gradation[1] = 3;
    gradation = to_memory("QVRA", gradation);
    EXPECT_EQ(gradation[32], 33);
    EXPECT_EQ(gradation[36], 39);
    EXPECT_EQ(gradation[64], 65);
    EXPECT_EQ(gradation[68], 71);

    gradation = counting(72);
    EXPECT_EQ(to_memory("QVRA", gradation)[32], 35);
}
