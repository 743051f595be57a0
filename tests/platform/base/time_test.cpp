/*
 * Checks how dates and times are parsed, written and converted to seconds since the start of 1904,
 * and how input timestamps fit the tick clock. The parsers answer how many bytes they took and
 * fill in a DateTime, so one value can collect its date from one string and its time from another.
 */
#include "platform/base/time.h"

#include <chrono>
#include <gtest/gtest.h>

using namespace canvora;

TEST(Time, DatesAreReadAsPeopleWriteThem)
{
    // A read of 0 means refused. Leading blanks count: " 2/29/04 x" gives 1 + 7 = 8. Weekdays run
    // from 1 for Sunday, so a Thursday is 5.
    const struct { const char* text; size_t read; int year = 0, month = 0, day = 0, weekday = 0; } cases[] = {
        {"Thu, Sep 14, 1995 time 3:45 PM", 17, 1995, 9, 14, 5},
        {"9/14/1995", 9, 1995, 9, 14, 5},
        {" 2/29/04 x", 8, 2004, 2, 29, 1},
        {"1995-09-14", 10, 1995, 9, 14, 5},
        {"14 september 1995", 17, 1995, 9, 14, 5},
        {"2/29/1995", 0}, {"13/1/1995", 0}, {"Sep 14", 0}, {"time 3:45", 0}, {"99999/1/1", 0}, {"", 0},
    };
    for (const auto& c : cases) {
        DateTime date;
        EXPECT_EQ(mtb_string_to_date(c.text, date), c.read) << c.text;
        if (c.read) {
            EXPECT_EQ(date.year, c.year) << c.text;
            EXPECT_EQ(date.month, c.month) << c.text;
            EXPECT_EQ(date.day, c.day) << c.text;
            EXPECT_EQ(date.weekday, c.weekday) << c.text;
        }
    }
}

TEST(Time, TimesAreReadAsPeopleWriteThem)
{
    // The p of "past" isn't taken for PM, so reading stops after the 4 bytes of "7:05".
    const struct { const char* text; size_t read; int hour = 0, minute = 0, second = 0; } cases[] = {
        {"3:45 PM, then", 7, 15, 45, 0}, {" 12:00:09 am", 12, 0, 0, 9}, {"12:30 PM", 8, 12, 30, 0},
        {"23:59", 5, 23, 59, 0}, {"7:05 past", 4, 7, 5, 0},
        {"24:00", 0}, {"13:00 PM", 0}, {"7:60", 0}, {"7", 0}, {"7:", 0}, {"", 0},
    };
    for (const auto& c : cases) {
        DateTime date;
        EXPECT_EQ(mtb_string_to_time(c.text, date), c.read) << c.text;
        if (c.read) {
            EXPECT_EQ(date.hour, c.hour) << c.text;
            EXPECT_EQ(date.minute, c.minute) << c.text;
            EXPECT_EQ(date.second, c.second) << c.text;
        }
    }
}

TEST(Time, WhatIsWrittenIsReadBack)
{
    // The last value is 4294967280, the largest whole minute that 32 bits hold.
    for (const uint32_t seconds : {0u, 60u, 43200u, 2893938300u, 3029529600u, UINT32_MAX - 15}) {
        const uint32_t minute = seconds - seconds % 60;
        DateTime date;
        EXPECT_NE(mtb_string_to_date(mtb_date_string(minute, DateForm::abbreviated), date), 0u);
        EXPECT_NE(mtb_string_to_time(mtb_time_string(minute, false), date), 0u);
        EXPECT_EQ(mtb_date_to_seconds(date), minute);
        // The time read above stays in date, so the day alone is read anew. For 0 the written year
        // must be clear as 1904, since a bare 04 is read as 2004.
        EXPECT_NE(mtb_string_to_date(mtb_date_string(minute, DateForm::short_form), date), 0u);
        EXPECT_EQ(mtb_date_to_seconds(date), minute);
    }
    EXPECT_EQ(mtb_date_string(2893938300u, DateForm::abbreviated), "Thu, Sep 14, 1995");
    EXPECT_EQ(mtb_date_to_seconds({2050, 1, 1}), UINT32_MAX);
    EXPECT_EQ(mtb_date_to_seconds({1900, 1, 1}), 0u);
}

TEST(Time, InputHappenedBeforeNow)
{
    using namespace std::chrono;
    const uint32_t before = mtb_tick_count();
    const uint32_t ms = uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
    // 500 ms are 30 ticks of 1/60 second, so the sum should lie between the two tick readings; the
    // 1 allows for rounding between the clocks.
    const uint32_t half_a_second_later = tick_of_input(ms - 500) + 30;
    EXPECT_LE(before, half_a_second_later + 1);         // however long the machine did something else
    EXPECT_LE(half_a_second_later, mtb_tick_count() + 1);
}
