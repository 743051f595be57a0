/*
 * Checks a circular list whose links are part of the records themselves. An unlinked record keeps
 * its own links, which is what lets an undo put it back. Copying a record takes its value but not
 * its place.
 */
#include "foundation/basics/list.h"

#include <gtest/gtest.h>

#include <vector>

using namespace canvora;

namespace {

struct Node : ListLink {
    int value = 0;
};

std::vector<int> values(const ListLink& head)
{
    std::vector<int> out;
    for (const Node& node : list_items<Node>(head))
        out.push_back(node.value);
    return out;
}

}  // namespace

TEST(List, UndoPutsARecordBackByItsOwnLinks)
{
    ListLink head;
    EXPECT_TRUE(list_is_empty(head));
    Node nodes[3];
    for (int i = 0; i < 3; ++i) {
        nodes[i].value = i;
        // The head closes the ring, so head.prev is the last record, or the head itself while the
        // list is empty, and this appends.
        list_insert_after(*head.prev, nodes[i]);
    }
    EXPECT_EQ(values(head), (std::vector{0, 1, 2}));

    EXPECT_EQ(list_unlink(nodes[1]), &nodes[0]);
    EXPECT_EQ(values(head), (std::vector{0, 2}));
    list_insert_after(*nodes[1].prev, nodes[1]);
    EXPECT_EQ(values(head), (std::vector{0, 1, 2}));

    for (Node& node : list_items<Node>(head))
        list_unlink(node);
    EXPECT_TRUE(list_is_empty(head));
    EXPECT_EQ(list_count(head), 0);
}

TEST(List, CopiesOfARecordStayOutOfItsList)
{
    ListLink head;
    Node first, second;
    list_insert_after(head, first);
    second.value = 7;
    // Assignment leaves the links of first alone, so it stays in the list with the new value.
    first = second;
    const Node copy = first;
    EXPECT_EQ(copy.value, 7);
    EXPECT_TRUE(list_is_empty(copy));
    EXPECT_EQ(values(head), std::vector{7});
}
