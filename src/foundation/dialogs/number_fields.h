#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Numbers in dialogs. They show the user's decimal separator and accept '.' as well;
// numbers in files and scripts always have '.' and don't come here.
//
// With a range (min <= max), a reader tells the user what is wrong, selects the field and returns
// false; with none it only returns false. The value then stays as it was.

namespace canvora {

struct Dialog;

constexpr int not_a_whole_number = 12, number_out_of_range = 13, not_a_number = 87;      // messages
void tell_number_is_wrong(int message, double min, double max);     // with the range, if the message has room for it

char decimal_separator();
void set_decimal_separator(char separator);     // for tests of other countries; 0: ask the system again

// The text of numbers as dialogs show them.
std::string real_text(double value, int digits);            // always that many decimals
std::string measure_text(double value, int unit);           // whole pixels; else up to 3 decimals, at least 1
void localize_decimal_point(std::string& text);

void set_item_text_int(Dialog* dialog, int item, int64_t value);
void set_item_text_real(Dialog* dialog, int item, double value, int digits = 1);
void set_item_text_measure(Dialog* dialog, int item, double value, int unit);

bool get_item_short(Dialog* dialog, int item, int16_t& value, int min = 1, int max = 0);
bool get_item_long(Dialog* dialog, int item, int32_t& value, int32_t min = 1, int32_t max = 0);
bool get_item_real_in_range(Dialog* dialog, int item, double& value, double min = 1, double max = 0);
double get_item_real(Dialog* dialog, int item);             // 0 unless the text begins with a digit

// What the readers above do with an item's text.
bool parse_long_in_range(std::string_view text, int32_t& value, int32_t min = 1, int32_t max = 0);
bool parse_real_in_range(std::string_view text, double& value, double min = 1, double max = 0);
double read_real(std::string_view text);

}  // namespace canvora
