#pragma once

namespace canvora {

void register_document_commands();      // also calls init_documents
void init_documents();                  // registers their tools, script commands and overlays

}  // namespace canvora
