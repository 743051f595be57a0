#pragma once

// The script commands for documents, tools, Delete, Wet Paint and delays.

namespace canvora {

void register_document_scripts();
void record_new_picture();              // the current document, made as last chosen
void record_wet_paint();                // records whether wet paint is on in the current document

}  // namespace canvora
