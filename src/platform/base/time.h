#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Ticks of 1/60 second and calendar dates.

namespace canvora {

uint32_t mtb_tick_count();              // steady; wraps, so subtract
// Tests and replays move the clock themselves; null = real time. Where `pass` is given,
// mtb_delay calls it and doesn't wait.
void set_tick_source(uint32_t (*ticks)(), void (*pass)(uint32_t ticks) = nullptr);
bool pass_ticks(uint32_t ticks);        // false if no `pass` was given
// The tick at which an input event happened, from its milliseconds. With a tick source of a
// test these count from its tick 0.
uint32_t tick_of_input(uint32_t ms);

// Waits while windows stay alive; ends early when the user aborts.
void mtb_delay(uint32_t ticks);

struct DateTime {
    int16_t year = 1904, month = 1, day = 1, hour = 0, minute = 0, second = 0;
    int16_t weekday = 1;    // 1 Sunday to 7
};

DateTime mtb_get_time();                // local time
uint32_t mtb_date_to_seconds(const DateTime& date);     // since 1 January 1904
DateTime seconds_to_date(uint32_t seconds);

// Fixed English forms, so that scripts read the same everywhere.
enum class DateForm { short_form = 0, abbreviated = 2 };
std::string mtb_date_string(uint32_t seconds, DateForm form);
std::string mtb_time_string(uint32_t seconds, bool with_seconds);

// What was read of `text`, or 0 when it is no date or time.
size_t mtb_string_to_date(std::string_view text, DateTime& date);
size_t mtb_string_to_time(std::string_view text, DateTime& date);

}  // namespace canvora
