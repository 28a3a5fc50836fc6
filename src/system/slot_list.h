// A list with room for a fixed number of elements, for chat lines, messages and highlights. An element keeps
// its address until it is removed.
#pragma once

#include <algorithm>
#include <cstddef>
#include <list>
#include <type_traits>

template<class T>
struct SlotList
{
    explicit SlotList(std::size_t slots) : capacity(slots) {}

    std::size_t capacity;
    std::list<T> elements; // read-only for callers, who add and remove with the functions below
};

// Returns the capacity of a list for which a block of this many bytes was planned: 16 bytes for the list, and
// 8 for each element besides its own size.
constexpr std::size_t SLOTLIST_capacity(std::size_t blockSize, std::size_t elementSize)
{
    return (blockSize - 16) / (elementSize + 8);
}

// These return the new element, or null if the list is full.
template<class T>
T* SLOTLIST_insertbefore(SlotList<T>& list, typename std::list<T>::const_iterator place, T element)
{
    return list.elements.size() < list.capacity ? &*list.elements.insert(place, std::move(element)) : nullptr;
}
template<class T>
T* SLOTLIST_append(SlotList<T>& list, std::type_identity_t<T> element)
{
    return SLOTLIST_insertbefore(list, list.elements.end(), std::move(element));
}
template<class T>
T* SLOTLIST_prepend(SlotList<T>& list, std::type_identity_t<T> element)
{
    return SLOTLIST_insertbefore(list, list.elements.begin(), std::move(element));
}

// Removes the element and returns the one after it; null if there is none, or if the element isn't in the
// list.
template<class T>
T* SLOTLIST_remove(SlotList<T>& list, const T* element)
{
    auto at = std::ranges::find(list.elements, element, [](const T& e) { return &e; });
    if (at != list.elements.end())
        at = list.elements.erase(at);
    return at != list.elements.end() ? &*at : nullptr;
}

template<class T>
T* SLOTLIST_getat(SlotList<T>& list, std::size_t index)
{
    return index < list.elements.size() ? &*std::next(list.elements.begin(), std::ptrdiff_t(index)) : nullptr;
}
