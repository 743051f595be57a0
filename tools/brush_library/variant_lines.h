#pragma once
#include "brush/dabs/captured_dab.h"
#include "brush/settings/brush_settings.h"
#include "resource_compiler/source.h"

struct ListedVariant : canvora::BrushVariant {
    canvora::CapturedDab captured;
};

// Changes the settings that the words of a line name: "size=3..10:pressure opacity=0.22". The
// head of resources/libraries/brushes.txt tells them all.
void read_settings(Words& words, ListedVariant& variant);
uint32_t read_color(Words& words);      // RRGGBB
