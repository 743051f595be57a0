#pragma once

// Documents, tools and the steps above them in scripts.

namespace canvora {

void register_document_scripts();
void record_new_picture();              // the current document, made as last chosen
void record_wet_paint();                // whether the current document has it now

}  // namespace canvora
