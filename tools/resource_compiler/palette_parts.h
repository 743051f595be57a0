#pragma once
#include "palette_rows.h"

#include "palettes/kit/definition.h"

// Makes controls of the parts of a page.

// The page that is being made, and what its parts may need to know.
struct PageMaker {
    Compiled& out;
    canvora::PageDefinition& page;
    bool is_bar = false;                // of the Controls palette: two low rows of fixed cells
    std::map<int, std::string> page_names = {};     // of its palette
    int rest_height = 0;                // of an area that is as high as `rest`
    int16_t next_item = 0;
    bool popup_names_drawer = false;    // the next one
    canvora::Rect last_picture = {};    // what `inside` refers to
};

// Where a part stands: its cell, and the top of its row.
struct Place {
    int left = 0, right = 0, top = 0;
};

// Each returns the height of the part's row.
int add_part(PageMaker& maker, Part part, const Place& place);
int add_picture_part(PageMaker& maker, Part& part, const Place& place);     // -1: it is of another kind
int add_tools(PageMaker& maker, Part head, const std::vector<Row>& rows, int top);

// What the part would like, to share a cell fairly. Texts are guessed: the compiler has no fonts.
int natural_width(const Part& part);

// With the part's binding and tip, and the next item number unless one is given.
canvora::ControlDefinition& add_control(PageMaker& maker, const Part& part, canvora::ControlKind kind,
                                        const canvora::Rect& bounds, int item_number = 0);
std::string command_of(const Part& part, std::string_view verb);        // "Set" or "Toggle"
canvora::Rect grown(canvora::Rect rect, int by);
