/*
 * Runs the registration functions for the brush, nozzle, clone, expression and color commands,
 * once per test program however many suites call in.
 */
#pragma once
#include "brush/cloning/clone_commands.h"
#include "brush/nozzles/nozzle_commands.h"
#include "brush/settings/brush_choice.h"
#include "brush/settings/brush_controls.h"
#include "brush/settings/brush_sliders.h"
#include "brush/settings/brush_state.h"
#include "brush/dabs/expressions.h"
#include "brush/settings/method_choice.h"
#include "brush/strokes/pen_ends.h"
#include "color/register_colors.h"

// For all test suites together: a command may be registered once.
inline void register_brush_commands()
{
    using namespace canvora;
    // A static local of an inline function is one object for the whole program, so its initializer
    // runs at the first call only.
    static const bool registered = [] {
        register_brush_sliders();
        register_brush_controls();
        register_method_choice();
        register_brush_choice();
        register_variant_scripts();
        register_brush_state();
        register_nozzle_commands();
        register_clone_commands();
        register_expression_commands();
        register_color_scripts();
        return true;
    }();
    (void)registered;
    // Stands outside the initializer, so it runs at every call.
    register_pen_ends();
}
