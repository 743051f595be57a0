#pragma once
#include "platform/base/bytes.h"

// The chunks of a canvas or an image floater that hold its outlines and the state of its selection.

namespace canvora {

struct Picture;

constexpr uint32_t outlines_chunk = type_code("QVKT"), selection_chunk = type_code("SELS");

void adopt_document_friskets(Picture& owner, ByteReader& in);   // fails the reader when they are damaged
void write_outlines(const Picture& owner, ByteWriter& out);
void read_selection(Picture& owner, ByteReader& in);
void write_selection(const Picture& owner, ByteWriter& out);
// After all chunks of a canvas: makes its flags agree with the outlines that could be read.
void settle_read_selection(Picture& document);

}  // namespace canvora
