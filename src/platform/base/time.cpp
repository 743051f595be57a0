/*
 * Counts ticks of 1/60 second and turns calendar dates into seconds since 1904, into English text
 * and back. Ticks come from the steady clock until set_tick_source puts another function in its
 * place; mtb_tick_count and tick_of_input both look at that pointer, so their results stay
 * comparable. Month lengths and leap years are left to std::chrono. The two parsers share
 * TextReader, fill separate fields of a DateTime and leave it untouched when they return 0.
 */
#include "platform/base/time.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <optional>

namespace canvora {
namespace {

uint32_t (*tick_source)() = nullptr;
void (*tick_passer)(uint32_t ticks) = nullptr;

int64_t steady_milliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// Multiplies before dividing, in 64 bits: 50 ms give 3000 / 1000 = 3 ticks, 16 ms give 0. The cast
// keeps the low 32 bits, so the count wraps.
uint32_t ticks_of(int64_t milliseconds) { return uint32_t(milliseconds * 60 / 1000); }

constexpr std::array months = {"January", "February", "March",     "April",   "May",      "June",
                               "July",    "August",   "September", "October", "November", "December"};
constexpr std::array weekdays = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

const std::chrono::sys_days first_day = std::chrono::year{1904} / 1 / 1;

std::optional<std::chrono::sys_days> day_of(int year, int month, int day)
{
    const std::chrono::year_month_day date{std::chrono::year{year}, std::chrono::month{unsigned(month)},
                                           std::chrono::day{unsigned(day)}};
    // The sign is tested on the integers, since the unsigned casts above could turn a negative
    // number into a valid month or day. ok() refuses days such as 31 April.
    if (month < 1 || day < 1 || !date.ok())
        return std::nullopt;
    return std::chrono::sys_days{date};
}

// Reads dates and times as people write them; `read` counts what was understood.
struct TextReader {
    std::string_view text;
    size_t read = 0;

    char next() const { return read < text.size() ? text[read] : 0; }
    bool take(char c)
    {
        const bool there = next() == c;
        read += there;
        return there;
    }
    void skip(std::string_view characters)
    {
        while (next() && characters.find(next()) != characters.npos)
            ++read;
    }
    // A longer run of digits fails and isn't cut: number(2) on "123" takes two digits, meets the
    // third and gives nothing. `read` has moved by then, so the caller must give up and not try
    // another form.
    std::optional<int> number(size_t most_digits)
    {
        const size_t start = read;
        int value = 0;
        for (; std::isdigit(uint8_t(next())); ++read) {
            if (read - start == most_digits)
                return std::nullopt;
            value = value * 10 + (next() - '0');
        }
        return read > start ? std::optional(value) : std::nullopt;
    }
    // From 1: the name that the next word begins, by three letters or more. 0: none, and nothing is taken.
    template <size_t count> int name(const std::array<const char*, count>& names)
    {
        size_t length = 0;
        while (read + length < text.size() && std::isalpha(uint8_t(text[read + length])))
            ++length;
        const std::string_view word = text.substr(read, length);
        // "Sept" fits September and gives 9, "Sepx" gives 0. Three letters tell the names of
        // either list apart. The length is tested first, because std::equal walks the whole word
        // and would run past a shorter name.
        for (size_t i = 0; i < count && length >= 3; ++i) {
            const std::string_view full = names[i];
            if (length <= full.size() && std::equal(word.begin(), word.end(), full.begin(), [](char a, char b) {
                    return std::tolower(uint8_t(a)) == std::tolower(uint8_t(b));
                })) {
                read += length;
                return int(i) + 1;
            }
        }
        return 0;
    }
};

}  // namespace

uint32_t mtb_tick_count() { return tick_source ? tick_source() : ticks_of(steady_milliseconds()); }

void set_tick_source(uint32_t (*ticks)(), void (*pass)(uint32_t ticks))
{
    tick_source = ticks;
    tick_passer = pass;
}

bool pass_ticks(uint32_t ticks)
{
    if (tick_passer)
        tick_passer(ticks);
    return tick_passer != nullptr;
}

uint32_t tick_of_input(uint32_t ms)
{
    if (tick_source)
        return ticks_of(ms);
    // Input counts milliseconds in 32 bits, which end after 49 days; it is never that old.
    const int64_t now = steady_milliseconds();
    // The unsigned difference stays right across the wrap; taken as signed, it also allows an
    // event slightly ahead of `now`. With now = 4294967300, whose low half is 4, and ms =
    // 4294967290, the age is 10 ms.
    return ticks_of(now - int32_t(uint32_t(now) - ms));
}

DateTime mtb_get_time()
{
    const time_t now = time(nullptr);
    tm local = {};
    localtime_r(&now, &local);
    // tm counts years from 1900, months and weekdays from 0. A leap second may arrive as 60 and is
    // held at 59.
    return {int16_t(local.tm_year + 1900), int16_t(local.tm_mon + 1), int16_t(local.tm_mday), int16_t(local.tm_hour),
            int16_t(local.tm_min), int16_t(std::min(local.tm_sec, 59)), int16_t(local.tm_wday + 1)};
}

uint32_t mtb_date_to_seconds(const DateTime& date)
{
    const auto day = day_of(date.year, date.month, date.day);
    if (!day)
        return 0;
    const int64_t days = (*day - first_day).count();
    // Hour, minute and second aren't checked but carry over: 2 January 1904 at 01:00:00 gives 25 *
    // 3600 = 90000, and so does 1 January with hour 25. Dates before 1904 come out negative and
    // become 0.
    const int64_t seconds = ((days * 24 + date.hour) * 60 + date.minute) * 60 + date.second;
    return uint32_t(std::clamp<int64_t>(seconds, 0, UINT32_MAX));   // the count ends in February 2040
}

DateTime seconds_to_date(uint32_t seconds)
{
    // 90061 is 1 day and 3661 seconds, thus 2 January 1904, 01:01:01, a Saturday.
    const std::chrono::sys_days day = first_day + std::chrono::days{seconds / 86400};
    const std::chrono::year_month_day date{day};
    const int second = int(seconds % 86400);
    return {int16_t(int(date.year())), int16_t(unsigned(date.month())), int16_t(unsigned(date.day())),
            int16_t(second / 3600), int16_t(second / 60 % 60), int16_t(second % 60),
            int16_t(std::chrono::weekday{day}.c_encoding() + 1)};
}

std::string mtb_date_string(uint32_t seconds, DateForm form)
{
    const DateTime date = seconds_to_date(seconds);
    char text[40];
    if (form == DateForm::short_form)
        snprintf(text, sizeof text, "%d/%d/%d", date.month, date.day, date.year);
    else
        snprintf(text, sizeof text, "%.3s, %.3s %d, %d", weekdays[date.weekday - 1], months[date.month - 1], date.day,
                 date.year);
    return text;
}

std::string mtb_time_string(uint32_t seconds, bool with_seconds)
{
    const DateTime date = seconds_to_date(seconds);
    // 00:05 reads as 12:05 AM, 12:05 as 12:05 PM and 13:05 as 1:05 PM.
    const int hour = date.hour % 12 == 0 ? 12 : date.hour % 12;
    const char* half = date.hour < 12 ? "AM" : "PM";
    char text[40];
    if (with_seconds)
        snprintf(text, sizeof text, "%d:%02d:%02d %s", hour, date.minute, date.second, half);
    else
        snprintf(text, sizeof text, "%d:%02d %s", hour, date.minute, half);
    return text;
}

size_t mtb_string_to_date(std::string_view text, DateTime& date)
{
    TextReader in{text};
    in.skip(" ");
    if (in.name(weekdays))
        in.skip("., ");
    std::optional<int> year, day;
    int month = in.name(months);
    if (month) {                                    // Sep 14, 1995
        in.skip(". ");
        day = in.number(2);
        in.skip(", ");
        year = in.number(4);
    } else if (const auto first = in.number(4)) {
        // Kept before skip passes over it, because it decides below whether the first number is a
        // month or a day.
        const char between = in.next();
        in.skip(" /-.");
        // No day or month exceeds 31, so a larger number must be the year; "95-09-14" is read this
        // way too.
        if (*first > 31) {                          // 1995-09-14
            year = first;
            month = in.number(2).value_or(0);
            in.skip("/-.");
            day = in.number(2);
        } else if (between == '/' || between == '-') {  // 9/14/1995
            month = *first;
            day = in.number(2);
            in.skip("/-");
            year = in.number(4);
        } else {                                    // 14 September 1995
            day = first;
            month = in.name(months);
            in.skip("., ");
            year = in.number(4);
        }
    }
    if (!year || !day)
        return 0;
    // Two-digit years fall between 1940 and 2039: 39 becomes 2039, 40 becomes 1940.
    if (*year < 100)
        *year += *year < 40 ? 2000 : 1900;
    const auto found = day_of(*year, month, *day);
    if (!found)
        return 0;
    date.year = int16_t(*year);
    date.month = int16_t(month);
    date.day = int16_t(*day);
    date.weekday = int16_t(std::chrono::weekday{*found}.c_encoding() + 1);
    return in.read;
}

size_t mtb_string_to_time(std::string_view text, DateTime& date)
{
    TextReader in{text};
    in.skip(" ");
    const auto hour = in.number(2);
    if (!hour || !in.take(':'))
        return 0;
    const auto minute = in.number(2);
    const auto second = in.take(':') ? in.number(2) : 0;
    if (!minute || !second || *minute > 59 || *second > 59)
        return 0;
    // Taken before the spaces, so that these count as read only when AM or PM follows: "9:30 x"
    // gives 4.
    size_t end = in.read;
    in.skip(" ");
    const char half = char(std::toupper(uint8_t(in.next())));
    int shift = 0;
    if ((half == 'A' || half == 'P') && in.read + 1 < text.size() && std::toupper(uint8_t(text[in.read + 1])) == 'M') {
        if (*hour < 1 || *hour > 12)
            return 0;
        // 12 AM is 12 - 12 = 0, 12 PM is 12 + 12 - 12 = 12, and 3 PM is 3 + 12 = 15.
        shift = (half == 'P' ? 12 : 0) - (*hour == 12 ? 12 : 0);
        end = in.read + 2;
    }
    if (*hour > 23)
        return 0;
    date.hour = int16_t(*hour + shift);
    date.minute = int16_t(*minute);
    date.second = int16_t(*second);
    return end;
}

}  // namespace canvora
