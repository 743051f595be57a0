/*
 * Checks the object list of a picture: walking it both ways, finding objects by path, grouping,
 * copying and moving them, and the bounds that result. Tests write a small tree as text, which
 * `build` turns into groups and 5 by 5 pictures; where the structure changes, `order` writes it
 * back for comparison. The last letter is the front-most object. The fixture makes its document
 * the current picture, because calls such as those for grouping, paths and undo name no document.
 */
#include "picture/document/object_list.h"

#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/small_pool.h"
#include "picture/undo/undo.h"

using namespace canvora;

// Objects as "A (B C) D": back to front, groups in brackets.
static std::string order(const Group& group)
{
    // An empty group gives "()", because the recursion returns an empty string for a list without
    // objects.
    std::string text;
    for (Cruiser& object : list_items<Cruiser>(group.objects))
        text += (text.empty() ? "" : " ") + (group_of(&object) ? '(' + order(*group_of(&object)) + ')' : object.name);
    return text;
}

class ObjectList : public SmallPool {
protected:
    Owned<Picture> document;

    void SetUp() override
    {
        SmallPool::SetUp();
        document = new_document_picture(100, 100, {});
        current_picture = document.get();
    }
    void TearDown() override
    {
        // The document goes first, while the pool that holds its tiles is still set up.
        document.reset();
        SmallPool::TearDown();
    }

    // Builds what `order` writes.
    void add(Group& group, std::string_view& text)
    {
        // The recursion shares one view of the text: each level takes off what it has read, and a
        // closing bracket ends the loop unread, for the caller to drop. `place` counts a group as
        // one and starts again at 0 inside it. A blank counts too, because `continue` still steps
        // it.
        for (int place = 0; !text.empty() && text[0] != ')'; ++place) {
            const char sign = text[0];
            text.remove_prefix(1);
            if (sign == ' ')
                continue;
            Owned<Cruiser> object;
            if (sign == '(') {
                object = Owned<Group>(new Group);
                add(static_cast<Group&>(*object), text);
                text.remove_prefix(1);
            } else {
                object = new_picture(5, 5);
                object->name = sign;
                // The place shifts a picture down and right: in "ABCDE", B gets (1, 1, 6, 6) and D
                // gets (3, 3, 8, 8), so their group spans (1, 1, 8, 8).
                object->bounds = make_rect(place, place, place + 5, place + 5);
            }
            append_object(group, std::move(object));
        }
    }
    void build(std::string_view text) { add(*document, text); }

    Cruiser* named(std::string_view name)
    {
        // Goes through the whole document and keeps the last match. The result is null for an
        // unknown name, so callers must ask for one that was built.
        Cruiser* found = nullptr;
        for_each_cruiser_in(*document, [&](Cruiser& object) { found = object.name == name ? &object : found; });
        return found;
    }
    void select(std::string_view names)
    {
        clear_selected_flags(*document);
        for (char name : names)
            named({&name, 1})->selected = true;
        make_first_selected_current();
    }
};

TEST_F(ObjectList, WalksVisitGroupsInPlaceBothWays)
{
    build("A(B(C)D)()E");
    const auto walk = [&](ObjectWalk walk, auto next) {
        std::string text;
        while (Cruiser* object = next(walk))
            text += (group_of(object) ? "g" : object->name) + std::to_string(object->depth);
        return text;
    };
    // The digit is the depth, 1 for an object directly in the document. Without the extra argument
    // groups are entered but not returned, so the empty one leaves no trace.
    EXPECT_EQ(walk(begin_object_walk(document->objects), next_object_in_walk), "A1B2C3D2E1");
    EXPECT_EQ(walk(begin_object_walk(document->objects, true), next_object_in_walk), "A1g1B2g2C3D2g1E1");
    EXPECT_EQ(walk(begin_object_walk_backward(document->objects), prev_object_in_walk), "E1D2C3B2A1");
    // A group comes before its members in this direction too: the first g1 is the empty group, the
    // second the one around D.
    EXPECT_EQ(walk(begin_object_walk_backward(document->objects, true), prev_object_in_walk), "E1g1g1D2g2C3B2A1");
}

TEST_F(ObjectList, ABackwardWalkKnowsTheGroupsAroundItsObject)
{
    build("A(B(C)D)");
    Group& outer = *group_of(static_cast<Cruiser*>(document->objects.prev));
    Group& inner = *containing_group_of(*document, named("C"));
    outer.open = true;
    ObjectWalk walk = begin_object_walk_backward(document->objects);
    // `closed` is the outermost closed group around the object, or the object itself if there is
    // none; `top` is its ancestor directly in the document. As the outer group is open, only C,
    // inside the closed inner one, is represented by a group.
    const struct { const char* name; Cruiser* closed; Cruiser* top; } cases[] = {
        {"D", named("D"), &outer}, {"C", &inner, &outer}, {"B", named("B"), &outer}, {"A", named("A"), named("A")}};
    for (const auto& c : cases) {
        Cruiser* object = prev_object_in_walk(walk);
        ASSERT_EQ(object->name, c.name);
        EXPECT_EQ(find_closed_group_on_walk(walk, object), c.closed) << c.name;
        EXPECT_EQ(top_level_of_walk(walk, object), c.top) << c.name;
        EXPECT_EQ(find_top_level_cruiser(*document, object), c.top) << c.name;
    }
    EXPECT_EQ(containing_group_of(*document, named("A")), document.get());
    EXPECT_EQ(containing_group_of(*document, document.get()), nullptr);
    outer.open = false;
    walk = begin_object_walk_backward(document->objects);
    // Passes D, so that the next step returns C. Both groups around C are closed now, and the
    // outer one wins.
    prev_object_in_walk(walk);
    EXPECT_EQ(find_closed_group_on_walk(walk, prev_object_in_walk(walk)), &outer);
}

TEST_F(ObjectList, AWalkEndsWhereGroupsAreNestedTooDeep)
{
    // Fifteen groups put A at depth 16, which is still reached. With one more the walk returns
    // null.
    for (const int groups : {15, 16}) {
        while (!list_is_empty(document->objects)) {
            auto* object = static_cast<Cruiser*>(document->objects.next);
            // An object has to leave the list before it is disposed of, or its neighbours would
            // keep pointing at it.
            list_unlink(*object);
            dispose_cruiser(object);
        }
        build(std::string(groups, '(') + 'A' + std::string(groups, ')'));
        ObjectWalk walk = begin_object_walk(document->objects);
        EXPECT_EQ(next_object_in_walk(walk) != nullptr, groups == 15);
    }
}

TEST_F(ObjectList, PathsCountFromTheFrontAndOpenGroups)
{
    build("P(XYZ)R");
    // Number 1 is the front-most object and 0 the back-most, at each level. So "/2/1" enters the
    // group, second from the front, and takes Z, while "/2/2,0" takes Y and X. P answers to 0 but
    // not to 3. Paths that enter something other than a group, carry stray characters or overflow
    // select nothing and fail; the empty path selects nothing and succeeds.
    const struct { const char* path; bool found; const char* selected; } cases[] = {
        {"/1", true, "R"}, {"/0", true, "P"}, {"/1,0", true, "PR"}, {"/2/1", true, "Z"}, {"/2/2,0", true, "XY"},
        {"/3", false, ""}, {"/1/1", false, ""}, {"/1;", false, ""}, {"1", false, ""}, {"/", false, ""},
        {"/99999999999999999999", false, ""}, {"", true, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(select_floater_by_path(c.path), c.found);
        std::string selected;
        for_each_selected_object([&](Cruiser& object) { selected += object.name; });
        EXPECT_EQ(selected, c.selected);
        // With nothing selected, either the current object is unselected, or there is none and the
        // selection doesn't target objects.
        EXPECT_EQ(document->current_cruiser ? document->current_cruiser->selected : document->selection.object_target,
                  !selected.empty());
    }
}

TEST_F(ObjectList, GroupsTakeThePlaceOfTheirFrontMostMemberAndBack)
{
    build("ABCDE");
    select("BD");
    ASSERT_TRUE(group_selected_floaters());
    EXPECT_EQ(order(*document), "A C (B D) E");
    Group& group = *group_of(document->current_cruiser);
    EXPECT_EQ(group.bounds, make_rect(1, 1, 8, 8));
    EXPECT_TRUE(group.selected && !named("B")->selected);
    ungroup_selected_floaters();
    // Ungrouping leaves the members where the group stood, so B stays in front of C. Only undoing
    // the grouping as well brings back the first order.
    EXPECT_EQ(order(*document), "A C B D E");
    perform_undo();
    EXPECT_EQ(order(*document), "A C (B D) E");
    perform_undo();
    EXPECT_EQ(order(*document), "A B C D E");
    EXPECT_TRUE(named("B")->selected && named("D")->selected);
    perform_redo();
    EXPECT_FALSE(named("B")->selected);
    clear_selected_flags(*document);
    EXPECT_FALSE(group_selected_floaters());
}

TEST_F(ObjectList, CopiesAreDeepAndGoWhereTheOriginalWas)
{
    build("A(BC)");
    Picture& image = *image_of(named("B"));
    fill_all_tiles(image, 0x12345678);
    ASSERT_TRUE(new_tiled_buffer(image.work_plane, 5, 5));
    image.note = "note";
    image.look.opacity = 99;
    image.selection.friskets.emplace_back().children.emplace_back().name = "hole";
    // The last item of the list is the group. Its members are copied with it though they aren't
    // selected themselves.
    static_cast<Cruiser*>(document->objects.prev)->selected = true;

    Owned<Picture> other = new_document_picture(50, 50, {});
    copy_selected_cruisers_to_picture(*document, *other);
    ASSERT_EQ(order(*other), "(B C)");
    EXPECT_EQ(other->current_cruiser, other->objects.next);
    const Picture& copy = *image_of(static_cast<Cruiser*>(group_of(other->current_cruiser)->objects.next));
    // Wiping the original after the copy shows whether the copy has pixels of its own.
    fill_all_tiles(image, 0);
    uint32_t pixel;
    read_tiled_row(copy.image, 4, 4, {&pixel, 1});
    EXPECT_EQ(pixel, 0x12345678u);
    EXPECT_EQ(copy.note, "note");
    EXPECT_EQ(copy.look.opacity, 99);
    EXPECT_TRUE(copy.work_plane.table);
    EXPECT_EQ(copy.selection.friskets.front().children.front().name, "hole");
    EXPECT_EQ(other->history.undo.size(), 1u);

    named("A")->selected = true;
    copy_selected_cruisers_to_picture(*document, *other);
    EXPECT_EQ(order(*other), "(B C) A (B C)");
    EXPECT_EQ(other->history.undo.size(), 2u) << "one step for both";
}

TEST_F(ObjectList, NewFloatersAreClearAndStayWithinCoordinates)
{
    // 32760 + 8 goes beyond 32767. At the other end -32768 is refused although 16 bits could hold
    // it.
    const struct { int x, y, width, height; bool made; } cases[] = {
        {-10, 3, 20, 30, true}, {0, 0, 0, 5, false}, {0, 0, 5, -1, false}, {32760, 0, 8, 5, false}, {0, -32768, 5, 5, false}};
    for (const auto& c : cases)
        EXPECT_EQ(new_image_floater(*document, c.x, c.y, c.width, c.height) != nullptr, c.made) << c.x << ' ' << c.width;
    // The calls that failed have left the first floater current.
    const Picture& floater = *image_of(document->current_cruiser);
    EXPECT_EQ(floater.bounds, make_rect(3, -10, 33, 10));
    uint32_t pixel;
    // Row 29, column 19 is the last pixel of a floater 20 wide and 30 high.
    read_tiled_row(floater.image, 29, 19, {&pixel, 1});
    EXPECT_EQ(pixel, 0xFFFFFFFFu);
    EXPECT_TRUE(query_selection(document.get()).floating);
}

TEST_F(ObjectList, AGroupThatLostItsLastMemberCountsForNothingInItsParent)
{
    build("(A((B)))");
    auto& outer = static_cast<Group&>(*document->objects.next);
    offset_floater(*named("B"), 50, 50);
    compute_group_bounds(*document);
    ASSERT_EQ(outer.bounds, make_rect(0, 0, 55, 55));

    // `lost` takes ownership, because the document no longer disposes of B once it is off the
    // list.
    const Owned<Cruiser> lost(named("B"));
    list_unlink(*lost);
    compute_group_bounds(*document);
    EXPECT_EQ(outer.bounds, named("A")->bounds);
    // The nested groups are empty now. They don't spoil the answer for the group around them, but
    // an empty group asked by itself says no.
    EXPECT_TRUE(group_is_all_images(outer)) << "else it can't be rotated";
    EXPECT_FALSE(group_is_all_images(static_cast<Cruiser&>(*outer.objects.prev)));
}

TEST_F(ObjectList, StopsWithItsSizeWhereTheCoordinatesEnd)
{
    build("(AB)");
    auto& group = static_cast<Cruiser&>(*document->objects.next);
    compute_group_bounds(*document);
    offset_floater(group, 32'700, -32'700);
    const Rect before[] = {group.bounds, named("A")->bounds};
    EXPECT_EQ(before[0], make_rect(-32'700, 32'700, -32'694, 32'706));

    UndoRecord* record = begin_object_undo(*document, 32);
    note_cruiser_offset(record, group, 100, -100);
    offset_floater(group, 100, -100);
    // The room left is 61 to the right (32706 + 61 = 32767) and 67 up (-32700 - 67 = -32767). Each
    // axis stops there, the group stays 6 by 6, and A moves by the same amounts. Undo therefore
    // has to take back 61 and 67, not the 100 that was noted.
    EXPECT_EQ(group.bounds, make_rect(-32'767, 32'761, -32'761, 32'767));
    EXPECT_EQ(named("A")->bounds, make_rect(-32'767, 32'761, -32'762, 32'766));
    perform_undo();
    EXPECT_EQ(group.bounds, before[0]);
    EXPECT_EQ(named("A")->bounds, before[1]);
}

TEST_F(ObjectList, OutlinesLimitWhatIsSeenOfAFloater)
{
    build("A");
    Picture& image = *image_of(named("A"));
    image.bounds = make_rect(100, 200, 150, 250);
    const auto outline = [](uint16_t flags, Fixed left, Fixed right) {
        Frisket frisket;
        frisket.flags = flags;
        frisket.polygon = {{left, 2 * fixed_one}, {right, 9 * fixed_one}};
        return frisket;
    };
    image.selection.friskets = {outline(frisket_active, fixed_one + 1, 5 * fixed_one), outline(0, 0, 40 * fixed_one)};
    // The outline is relative to the picture's corner: the left edge, just over 1, rounds down to
    // 200 + 1, and the right one is 200 + 5. The outline without the active flag is ignored, or
    // the right edge would be 240.
    EXPECT_EQ(get_object_bounds(image), make_rect(102, 201, 109, 205));
    image.selection.feather = fixed_one / 2;
    // Feathering widens the outline by half a pixel on each side before rounding outward: 9.5
    // becomes 10, so the bottom is 110.
    EXPECT_EQ(get_object_bounds(image), make_rect(101, 200, 110, 206));
    image.selection.friskets.push_back(outline(frisket_excluded, 0, 0));
    // An excluded outline lifts the limit, and the whole picture counts.
    EXPECT_EQ(get_object_bounds(image), image.bounds);
}

TEST_F(ObjectList, KindsWithoutAFeatureCannotBeCopied)
{
    // The test sets up no operations for shapes, so the copy has to come back empty.
    Cruiser shape(ObjectKind::shape);
    EXPECT_FALSE(duplicate_cruiser(shape));
}
