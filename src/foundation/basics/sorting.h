#pragma once
#include <cstddef>
#include <span>
#include <utility>

namespace canvora {

// Sorts an array in place. `goes_after(a, b)` tells whether a must come after b: for
// ascending order, a > b. It may say so of equal elements too, or contradict itself, which
// std::sort does not survive. Equal elements end up in no particular order, but always in
// the same one.
template <class Array, class GoesAfter>
void quick_sort(Array&& array, GoesAfter goes_after)
{
    const std::span elements(array);
    const auto count = std::ptrdiff_t(elements.size());
    constexpr std::ptrdiff_t small = 10;        // parts of this size are left to the last pass
    using std::swap;

    struct Part { std::ptrdiff_t first, last; };
    Part waiting[64];       // the larger of two parts waits, so each is at most half of the one below
    int waiting_count = 0;
    Part part{0, count - 1};
    while (count > small) {
        const auto [first, last] = part;
        // The median of first, middle and last element becomes the pivot, in second place.
        auto& pivot = elements[first + 1];
        swap(elements[first + (last - first) / 2], pivot);
        if (goes_after(elements[first], elements[last]))
            swap(elements[first], elements[last]);
        if (goes_after(pivot, elements[last]))
            swap(pivot, elements[last]);
        if (goes_after(elements[first], pivot))
            swap(elements[first], pivot);

        std::ptrdiff_t left = first + 1, right = last;
        for (;;) {
            do
                ++left;
            while (left < last && goes_after(pivot, elements[left]));
            do
                --right;
            while (right > first + 1 && goes_after(elements[right], pivot));
            if (left > right)
                break;
            swap(elements[left], elements[right]);
        }
        swap(pivot, elements[right]);

        Part smaller{first, right - 1}, larger{right + 1, last};
        if (smaller.last - smaller.first > larger.last - larger.first)
            swap(smaller, larger);
        if (smaller.last - smaller.first >= small) {
            waiting[waiting_count++] = larger;
            part = smaller;
        } else if (larger.last - larger.first >= small) {
            part = larger;
        } else if (waiting_count > 0) {
            part = waiting[--waiting_count];
        } else {
            break;
        }
    }

    for (std::ptrdiff_t i = count - 2; i >= 0; --i) {
        auto element = std::move(elements[i]);
        std::ptrdiff_t place = i;
        for (; place + 1 < count && goes_after(element, elements[place + 1]); ++place)
            elements[place] = std::move(elements[place + 1]);
        elements[place] = std::move(element);
    }
}

}  // namespace canvora
