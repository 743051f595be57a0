#pragma once
#include "shell/commands/conditions.h"

#include <span>
#include <string_view>

// Every command that menus, function keys, palettes and saved settings may name, and what
// it waits for. What runs it is registered by the feature that owns it, see commands.h.

namespace canvora {

enum class CommandKind : uint8_t {
    plain,
    value, item, state,         // run only from a control that holds such a thing; items also from menus
    effect,                     // remembered as the last effect
    submenu,                    // names an item that opens a menu
    empty,                      // known from older settings; does nothing
};

// How a condition shows in the items and buttons of a command.
struct Requirement {
    enum Use : uint8_t { none, on, off, check, label } use = none;  // on, off: enabled only while it is so
    Condition condition{};

    constexpr Requirement() = default;
    constexpr Requirement(Condition c) : use(on), condition(c) {}
    constexpr Requirement(Use u, Condition c) : use(u), condition(c) {}
};
constexpr Requirement operator!(Condition c) { return {Requirement::off, c}; }
constexpr Requirement check(Condition c) { return {Requirement::check, c}; }    // a check mark
constexpr Requirement label(Condition c) { return {Requirement::label, c}; }    // Show ..., Hide ...

struct CommandEntry {
    std::string_view name;
    CommandKind kind = CommandKind::plain;
    Requirement requirements[6] = {};
};
std::span<const CommandEntry> command_table();

// Commands are numbered from 1 in the order of the table; the numbers mean nothing outside
// one run. 0: there is no such command.
int command_number(std::string_view name);
const CommandEntry& command_entry(int number);

}  // namespace canvora
