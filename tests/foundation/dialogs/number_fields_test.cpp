#include "foundation/dialogs/number_fields.h"

#include "foundation/dialogs/units.h"
#include "foundation/files/program_files.h"
#include "platform/dialogs/dialogs.h"

#include <gtest/gtest.h>

using namespace canvora;

namespace {

std::string shown;      // by the last message

struct NumberFields : testing::Test {
    NumberFields()
    {
        app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
        alert_answer = [](int16_t, const std::string& text) { shown = text; return 1; };
    }
    ~NumberFields() override
    {
        alert_answer = nullptr;
        mtb_close_res_file(app_res_file);
        app_res_file = no_res_file;
        set_decimal_separator(0);
    }

    void expect_message(int message)
    {
        const std::string text = message ? mtb_get_indexed_string(1, message) : "";
        EXPECT_EQ(shown.substr(0, text.find('^')), text.substr(0, text.find('^')));
        shown.clear();
    }
};

constexpr int not_whole = 12, out_of_range = 13, no_number = 87;

}  // namespace

TEST_F(NumberFields, WholeNumbers)
{
    const struct { const char* text; int32_t min, max; bool good; int32_t value; int message; } cases[] = {
        {" - 12 ", 1, 0, true, -12, 0},
        {"1 000", 1, 0, true, 1000, 0},
        {"5-", 1, 0, false, 0, 0},
        {"5-", 1, 10, false, 0, not_whole},
        {"", 1, 10, false, 0, not_whole},
        {"12px", 1, 0, false, 0, 0},
        {"0", 1, 10, false, 0, out_of_range},
        {"10", 1, 10, true, 10, 0},
        {"4294967297", 1, 10, false, 0, out_of_range},     // 1 when it wraps
        {"4294967297", 1, 0, false, 0, 0},
        {"99999999999999999999999", 1, 10, false, 0, out_of_range},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        int32_t value = 0;
        EXPECT_EQ(parse_long_in_range(c.text, value, c.min, c.max), c.good);
        EXPECT_EQ(value, c.value);
        expect_message(c.message);
    }
}

TEST_F(NumberFields, RealNumbersWithADecimalComma)
{
    set_decimal_separator(',');
    const struct { const char* text; double min, max; bool good; double value; int message; } cases[] = {
        {" 1,5", 1, 0, true, 1.5, 0},
        {"1.5", 1, 2, true, 1.5, 0},
        {"+1e-1", 1, 0, true, 0.1, 0},
        {"2,5", 1, 2, false, 0, out_of_range},
        {".", 1, 2, false, 0, no_number},
        {"-", 1, 0, false, 0, 0},
        {"e", 1, 2, false, 0, no_number},
        {"1.5.2", 1, 2, false, 0, no_number},
        {"+-1", -5, 5, false, 0, no_number},
        {"1 ", 1, 2, false, 0, no_number},
        {"inf", 1, 0, false, 0, 0},
        {"1e999", 1, 2, false, 0, out_of_range},
    };
    double far = 3;
    EXPECT_FALSE(parse_real_in_range("3", far, 0.25, 2));
    EXPECT_EQ(std::exchange(shown, {}), "Please type a number from 0,25 to 2.");
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        double value = 0;
        EXPECT_EQ(parse_real_in_range(c.text, value, c.min, c.max), c.good);
        EXPECT_EQ(value, c.value);
        expect_message(c.message);
    }
    EXPECT_EQ(read_real(" 2,5 cm"), 2.5);
    EXPECT_EQ(read_real("-2,5"), 0);
}

TEST_F(NumberFields, ShownWithoutEmptyDecimals)
{
    set_decimal_separator(',');
    EXPECT_EQ(real_text(72, 1), "72,0");
    EXPECT_EQ(real_text(-0.126, 2), "-0,13");
    const struct { double value; int unit; const char* text; } cases[] = {
        {2.0, unit_inches, "2,0"}, {0.125, unit_cm, "0,125"}, {100.5, unit_cm, "100,5"},
        {2.5, unit_pixels, "3"}, {-2.5, unit_pixels, "-3"}, {70000, unit_pixels, "70000"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(measure_text(c.value, c.unit), c.text);
}
