#pragma once
#include "brush/settings/brush_settings.h"
#include "resource_compiler/source.h"

// Changes the settings that the words of a line name: "size=3..10:pressure opacity=0.22". The
// head of resources/libraries/brushes.txt tells them all.
void read_settings(Words& words, canvora::BrushVariant& variant);
