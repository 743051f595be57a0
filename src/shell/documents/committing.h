#pragma once

// Groups, shapes and floaters with a pending transform have no pixels that could be edited.
// Committing turns one into a plain image floater. The object may be gone afterwards, so read
// the document's current object again.

namespace canvora {

struct Cruiser;

// The feature that owns a kind of object fills its row at start-up:
//     object_commits[int(ObjectKind::image)] = {commit_free_transform, has_pending_transform};
struct ObjectCommit {
    // Makes one undo step; an image floater takes the object's place, also as the current
    // object. False after a message. Whatever it records is left out. Null: can't be committed.
    bool (*commit)(Cruiser& object) = nullptr;
    bool (*is_pending)(const Cruiser& object) = nullptr;        // for images; the other kinds always are
};
extern ObjectCommit object_commits[4];      // by ObjectKind

bool needs_commit(const Cruiser& object);

// Both return true when the object is a plain image floater, at once if it was one before.
// Only the commit of the current object is recorded: a command that commits others does so
// again when it is played.
bool commit_to_image_floater(Cruiser& object);
bool confirm_commit_before_edit(Cruiser& object);       // asks first, unless the preferences say not to

void register_committing();

}  // namespace canvora
