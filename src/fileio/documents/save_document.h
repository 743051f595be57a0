#pragma once
#include "platform/files/files.h"

// Saving. The file on the disk is replaced by a complete new one, or stays as it is. A save is
// recorded, but a script that is played never writes the file.

namespace canvora {

struct DocumentFile;
struct Picture;

// All return false when the user cancelled or the save failed; the error was already shown.

// Saves it to its file. Asks for a name when there is none, or when the file holds more than was read.
bool save_document(Picture& document);
bool save_document_as(Picture& document);       // or a flattened copy as a bitmap, if the user chooses that
// The document belongs to that file from then on.
bool save_document_to(Picture& document, const FileSpec& spec);

// Gives the document the name of a file without saving it. Unless that was its file already, Save then asks for a name.
void rename_document(Picture& document, const FileSpec& spec);
constexpr int changed_by_others = 659;          // message
// Another program has stored something there since it was opened or saved.
bool was_changed_by_others(const DocumentFile& file);
// Two documents never share a file: others that had this one count as never saved.
void take_file_from_others(const Picture& document, const FileSpec& spec);

}  // namespace canvora
