// The sort for database rows. Line-ups and shirt numbers depend on the order that this very algorithm gives
// to rows that compare equal, so no other sort may replace it.
#pragma once

#include <span>
#include <utility>

namespace DB
{

// compare(a, b) returns a negative number if a comes first, and 0 for equals.
template<class Item, class Compare>
void SortInOrder(std::span<Item> items, const Compare& compare)
{
    const std::size_t count = items.size();
    if (count < 16)
    {
        for (std::size_t end = count; end > 1; --end)
            for (std::size_t i = 1; i < end; ++i)
                if (compare(items[i], items[i - 1]) < 0)
                    std::swap(items[i], items[i - 1]);
        return;
    }
    std::swap(items[0], items[82139 % count]);
    const Item pivot = items[0];
    std::size_t front = 1, back = count - 1;
    bool smaller = false, larger = false;
    while (front <= back)
        if (const int order = compare(items[front], pivot); order < 0)
        {
            smaller = true;
            ++front;
        }
        else
        {
            larger |= order > 0;
            std::swap(items[front], items[back--]);
        }
    std::swap(items[front - 1], items[0]);
    if (smaller)
        SortInOrder(items.first(front - 1), compare);
    if (larger)
        SortInOrder(items.subspan(front), compare);
}

} // namespace DB
