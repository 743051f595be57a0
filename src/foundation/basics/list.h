#pragma once
#include <cstddef>
#include <iterator>

// Circular lists whose links live in the records themselves: `struct Floater : ListLink`.
// The head is a bare ListLink; the first record is head.next, the last head.prev, and an
// empty head points to itself. A list owns nothing.

namespace canvora {

struct ListLink {
    ListLink* next = this;
    ListLink* prev = this;

    ListLink() = default;
    // A copied record is in no list, and one that is assigned to keeps its place.
    ListLink(const ListLink&) {}
    ListLink& operator=(const ListLink&) { return *this; }
};

inline void list_init(ListLink& head) { head.next = head.prev = &head; }        // for a list whose items went together

// After the head it becomes the first, after head.prev the last.
inline void list_insert_after(ListLink& position, ListLink& node)
{
    node.next = position.next;
    node.prev = &position;
    position.next->prev = &node;
    position.next = &node;
}

// The node's own links stay as they were: Undo puts it back after its former prev, which
// is also returned.
inline ListLink* list_unlink(ListLink& node)
{
    node.prev->next = node.next;
    node.next->prev = node.prev;
    return node.prev;
}

inline bool list_is_empty(const ListLink& head) { return head.next == &head; }

inline int list_count(const ListLink& head)
{
    int count = 0;
    for (const ListLink* node = head.next; node != &head; node = node->next)
        ++count;
    return count;
}

// The records of a list, first to last: `for (Floater& floater : list_items<Floater>(head))`.
// The body may unlink the record it is given, but must not free it.
template <class Record>
struct ListItems {
    struct Iterator {
        using iterator_category = std::forward_iterator_tag;
        using value_type = Record;
        using difference_type = std::ptrdiff_t;
        using pointer = Record*;
        using reference = Record&;

        ListLink* node = nullptr;

        Record& operator*() const { return static_cast<Record&>(*node); }
        Record* operator->() const { return static_cast<Record*>(node); }
        Iterator& operator++() { node = node->next; return *this; }
        Iterator operator++(int) { Iterator old = *this; node = node->next; return old; }
        bool operator==(const Iterator&) const = default;
    };

    const ListLink& head;
    Iterator begin() const { return {head.next}; }
    Iterator end() const { return {const_cast<ListLink*>(&head)}; }
};

template <class Record>
ListItems<Record> list_items(const ListLink& head) { return {head}; }

}  // namespace canvora
