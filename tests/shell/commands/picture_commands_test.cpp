/*
 * Records new floaters, undos and redos as a script in memory, plays it on a second picture and
 * expects the same result there. Recorded calls and playback both act on the current picture,
 * which open() sets, so the picture opened last is the one that changes.
 */
#include "shell/commands/picture_commands.h"

#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/small_pool.h"
#include "picture/undo/undo.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"

using namespace canvora;

class PictureCommands : public SmallPool {
protected:
    static void SetUpTestSuite() { register_picture_commands(); }

    // current_picture is a plain pointer, so the caller must keep the returned owner for as long
    // as the picture is used.
    Owned<Picture> open()
    {
        Owned<Picture> picture = new_document_picture(100, 100, {});
        current_picture = picture.get();
        return picture;
    }
};

TEST_F(PictureCommands, AScriptRepeatsNewFloatersUndoAndRedo)
{
    const Owned<Picture> original = open();
    const std::unique_ptr<Recording> recording = create_memory_recording();
    recording->active = true;
    create_floater(-3, 4, 20, 30);
    create_floater(5, 5, 7, 7);
    run_undo();
    run_undo();
    run_redo();
    recording->active = false;
    // Made after recording stopped. Had it reached the script, the copy would end up with two
    // objects.
    create_floater(0, 0, 9, 9);

    const Owned<Picture> copy = open();
    ASSERT_TRUE(play_now(open_memory_session(recording->tokens), SessionKind::script));
    ASSERT_EQ(list_count(copy->objects), 1);
    // Arguments are across, down, width, height, but the rectangle is top, left, bottom, right:
    // -3, 4, 20, 30 gives 4, -3, 34, 17.
    EXPECT_EQ(static_cast<Cruiser*>(copy->objects.next)->bounds, make_rect(4, -3, 34, 17));
    // Two creations, two undos and one redo leave the first floater, with one step to undo and the
    // second creation to redo.
    EXPECT_EQ(copy->history.undo.size(), 1u);
    EXPECT_EQ(copy->history.redo.size(), 1u);
}
