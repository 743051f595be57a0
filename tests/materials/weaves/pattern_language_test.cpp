/*
 * Runs tables of pattern texts through the pattern language and compares the symbols or the error
 * number that come out, then checks the stricter getpat, which gives back nothing for a text it
 * refuses.
 */
#include "materials/weaves/pattern_language.h"

#include <gtest/gtest.h>

using namespace canvora;

TEST(PatternLanguage, ExpandsEveryOperator)
{
    // Going up past 8 continues at 1, so 7 up to 2 is 7812; a mirrored 1-4 repeats neither end,
    // 123432.
    const struct { const char *text, *symbols; } cases[] = {
        {"8-1", "87654321"},        {"1-8-1", "123456787654321"},   {"1<'4", "123456781234"},   {"7 UpTo 2", "7812"},
        {"1-4|", "123432"},         {"12 pal", "12"},               {"1-3,5-6|", "12356532"},   {"123->7", "1231231"},
        {"12*3", "121212"},         {"1234`", "4321"},              {"1234#1", "4123"},         {"12~789", "172819"},
        {"123[]213", "112333"},     {"1 block {12}", "111111111111"},   {"[12 3 34 2]", "1112223344"},
        {"[abc 2|]", "aabbccbb"},   {"1-8:12", "1223344556677881"}, {"1234 perm 21", "2143"},   {"312 pbox KWR", "rkw"},
        {"12<>45", "123432345"},    {"4><12", "432123432"},         {"(12*2),(3*2)", "121233"}, {"9-B", "90Ab"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(expand_pattern(c.text, thread_alphabet).symbols, c.symbols) << c.text;
    EXPECT_EQ(getpat("1-8 -> 1023", thread_alphabet)->size(), max_pattern_symbols);
    // Letters typed in the text come out small, while those filled in by the range keep the
    // alphabet's capitals.
    EXPECT_EQ(getpat("K-O", ".KWROYLGCBPM"), "kWRo");
    // Places count from 0: 1 to 9 and 0 come first, so "a" is 10, and a symbol that isn't in the
    // alphabet gives 255.
    EXPECT_EQ(symbols_to_indices("1a.", thread_alphabet), (std::vector<uint8_t>{0, 10, 255}));
}

TEST(PatternLanguage, TellsWhatIsWrong)
{
    const struct { std::string text; int error; } cases[] = {
        {"", 417},          {"12 34", 418},     {"12*", 420},       {"()", 421},        {"(1 2)", 422},     {"1)", 423},
        {"(1", 424},        {"3-3", 425},       {"1[]a", 426},      {"1*2a", 427},      {"1*1020", 428},    {"1->0", 429},
        {"1*65537", 428},   {"[a 128]", 431},   {"[a 1 b]", 432},   {"[a 1", 433},      {"123*400", 436},   {"1<9", 440},
        {"1>9", 441},       {"1)2", 447},       {"*2", 454},        {"1$", 446},        {"(1*999),(1*99)", 443},
        {"1[]{0}", 807},    {"3 pbox 12", 808}, {std::string(300, '('), 430},           {"1*999```````````", 430},
    };
    for (const auto& c : cases)
        EXPECT_EQ(int(expand_pattern(c.text, thread_alphabet).error), c.error) << c.text;
    for (const char* text : {"1–8", "12–", "[1 –2]", "1-8 \xCA"})
        EXPECT_FALSE(getpat(text, thread_alphabet)) << text;
    // getpat refuses stray bytes in the texts above, but here they pass, and eight symbols are
    // repeated up to twelve.
    EXPECT_EQ(expand_pattern("1-8 \xCA-> 1\xB2", thread_alphabet).symbols, "123456781234") << "as an older program wove it";
}
