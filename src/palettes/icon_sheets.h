#pragma once

namespace canvora {

// For developers: stores the floaters of the current document as 'QVBI' icons in the current
// resource file. The document's note begins with "icons", that of each group with "il" and a
// number, and that of each floater with "i" and the icon's id.
void make_icons_from_picture();

}  // namespace canvora
