#pragma once
#include "brush/paper/paper.h"
#include "platform/base/fixed.h"
#include "platform/files/files.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A library of papers, and which of them lies under the brush. See paper.h for its grain.

namespace canvora {

struct Recording;

struct PaperChoice {
    FileSpec library;
    std::string name;                   // empty: none is chosen, the paper is even
    Fixed scale = fixed_one;            // the user sets 0.25 to 4.0; scripts played larger or smaller get 1/16 to 16
    bool inverted = false;
};
extern PaperChoice paper_choice;        // changed by the functions below only

// Replaces the open library. Returns false after a message; the old library then stays open.
bool open_paper_file(const FileSpec& file);
void open_default_paper_library();      // the one that the preferences name; chooses its first paper
void refresh_paper_library();           // after its file was changed; the first paper follows one that is gone
bool follow_new_paper_name(std::string_view name, std::string_view new_name);       // before that; true if it is in use
const std::vector<std::string>& paper_names();
std::optional<PaperGrainBytes> read_library_paper(int index);       // from 0; nothing if it is damaged
std::optional<PaperGrainBytes> read_grain(std::span<const uint8_t> resource, bool old);     // old: of a 'QVFP'

bool paper_library_takes_papers();      // false after a message
bool may_replace_paper(const std::string& name);    // asks if there is one
// Takes the place of a paper of that name. Returns false after a message.
bool add_paper_to_library(const PaperGrainBytes& grain, const std::string& name);
// Adds the paper unless one of that name is there, and makes the library if need be. `data` is that of a
// 'QVPG' resource, as mtb_get_resource gives it. Returns false after a message.
bool store_paper_in_library(std::vector<uint8_t> data, const FileSpec& file, const std::string& name);

// These return false after a message and keep the old paper. A newly chosen paper is neither scaled
// nor inverted.
bool set_current_paper(std::string_view name);
bool set_paper_scale(Fixed scale);
void set_grain_inverted(bool inverted);

void choose_paper_item(int index);              // from 0, as the user does: the choice is recorded
void announce_paper_state();                    // to the palettes
void put_texture_token(Recording& recording);   // writes the current paper into a recording that begins

// For whoever moves the grain by hand: records its new origin. `operation`, 0 to 2, only tells readers of the script why.
void record_grain_position(int operation, int row, int column);
void put_grain_position(Recording& recording);      // into a recording that begins, if the grain was moved

void register_papers();
void register_paper_making();
void register_paper_scripts();

}  // namespace canvora
