#pragma once

namespace canvora {

void register_document_commands();      // and all that documents need at start-up
void init_documents();                  // their part of tools, scripts and the event loop, without commands

}  // namespace canvora
