// A list with room for a fixed number of elements: chat lines, messages, highlights. An element stays at its
// address until it is removed.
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
    std::list<T> elements; // to walk and count; what adds goes through the functions below
};

// How many elements a list holds that was planned as one block of so many bytes: 16 of them are spent on the
// list and 8 on each element.
constexpr std::size_t SLOTLIST_capacity(std::size_t blockSize, std::size_t elementSize)
{
    return (blockSize - 16) / (elementSize + 8);
}

// Each returns the new element, null when the list is full.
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

// Returns the element that followed: null behind the last, and when the list does not hold this one.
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
