#pragma once
#include "color/effects/effect.h"
#include "picture/pixels/color_luts.h"

// Effects that send each channel through a table. Those without a preview box show the tables
// on the document itself.

namespace canvora {

struct ColorLookupTables {
    ColorLut red, green, blue, mask;
    bool operator==(const ColorLookupTables&) const = default;
};
inline ColorLookupTables same_tables(const ColorLut& table) { return {table, table, table, table}; }
ColorLut identity_table();

Engine table_engine(const ColorLookupTables& tables, const Target& target);

// While it lives the document is drawn through the tables, and a stored mask that is the target is shown alone.
class TablePreview {
public:
    explicit TablePreview(const Target& target);
    ~TablePreview();
    TablePreview(const TablePreview&) = delete;

    void show(const ColorLookupTables& tables);     // draws at once, so that it follows a drag
    void show_on_entire_image(bool on);             // whatever is selected

private:
    const Target& target;
    bool forces_mask_view = false, marquee_was_shown = false;
    Rect area;                                      // of the document
};

}  // namespace canvora
