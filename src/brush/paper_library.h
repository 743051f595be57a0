#pragma once
#include "platform/files.h"
#include "platform/fixed.h"

#include <string>
#include <string_view>
#include <vector>

// A library of papers, and which of them lies under the brush. See paper.h for its grain.

namespace canvora {

// Opens it instead of the one that is open. False after a message: that one stays.
bool open_paper_file(const FileSpec& file);
std::vector<std::string> paper_names();

struct PaperChoice {
    std::string library, name;
    Fixed scale = fixed_one;            // 0.25 to 4.0
    bool inverted = false;
    bool operator==(const PaperChoice&) const = default;
};
extern PaperChoice paper_choice;        // changed by the functions below only

// False after a message: the paper before stays.
bool select_paper_by_name(std::string_view name);       // as it is: not scaled, not inverted
bool set_paper_scale(Fixed scale);
void set_grain_inverted(bool inverted);

}  // namespace canvora
