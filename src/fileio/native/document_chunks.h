#pragma once
#include "foundation/basics/rects.h"
#include "picture/document/floater_transform.h"
#include "platform/base/bytes.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// The settings of documents and their objects as chunks of native files. What no feature
// reads is kept with the picture and written back as it came.

namespace canvora {

struct Cruiser;
struct MaskPlane;
struct Picture;
struct StoredChunk;

// A chunk that is too short for its record is left out. Returns false when outlines were damaged.
bool read_document_chunks(Picture& document, std::vector<StoredChunk> chunks);
std::optional<int32_t> find_wet_fringe(std::span<const StoredChunk> chunks);
void write_document_chunks(ByteWriter& out, const Picture& document);

// What the chunks of an image floater or a group say about its place in the file.
struct ObjectChunks {
    int depth = 1;                  // 1: in the document itself
    bool transformed = false;       // the next layer holds the untransformed pixels
    bool with_pyramid = false;
    TransformSettings transform;
    bool outlines_damaged = false;
};
ObjectChunks take_object_chunks(Cruiser& object, std::vector<StoredChunk> chunks);
void write_object_chunks(ByteWriter& out, const Cruiser& object, int depth);

}  // namespace canvora
