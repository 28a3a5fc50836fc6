// Linked lists with a lock, used as queues between threads for packets, events and the machines of a linked
// game. The caller owns the elements. They contain the link (a member `T* next`), so nothing is allocated,
// and an element can be in only one list at a time.
#pragma once

#include "system/threads.h"

#include <cstddef>
#include <functional>

template<class T>
class LockedList
{
public:
    using Key = std::function<int(const T&)>;

    explicit LockedList(Key sortKey = {}) : key(std::move(sortKey)) {}
    LockedList(const LockedList&) = delete;
    LockedList& operator=(const LockedList&) = delete;

    // For the functions below, which take the lock. A position is a pointer to the link that leads to an
    // element.
    const Key key;
    Lock lock;
    T* head = nullptr;
    T** end = &head;

    template<class Accept>
    T** find(Accept accept)
    {
        T** place = &head;
        while (*place && !accept(**place))
            place = &(*place)->next;
        return place;
    }
    void insert(T** place, T* element)
    {
        element->next = *place;
        *place = element;
        if (end == place)
            end = &element->next;
    }
    T* take(T** place)
    {
        T* element = *place;
        if (!element)
            return nullptr;
        *place = element->next;
        if (end == &element->next)
            end = place;
        element->next = nullptr;
        return element;
    }
};

template<class T>
void LIST_append(LockedList<T>& list, T* element)
{
    const std::lock_guard guard(list.lock);
    list.insert(list.end, element);
}
template<class T>
void LIST_prepend(LockedList<T>& list, T* element)
{
    const std::lock_guard guard(list.lock);
    list.insert(&list.head, element);
}
// Inserts before the first element whose key isn't lower.
template<class T>
void LIST_insertsorted(LockedList<T>& list, T* element)
{
    const std::lock_guard guard(list.lock);
    list.insert(list.find([&, key = list.key(*element)](const T& e) { return list.key(e) >= key; }), element);
}

// These remove an element and return it, or null if there is none.
template<class T>
T* LIST_popfront(LockedList<T>& list)
{
    const std::lock_guard guard(list.lock);
    return list.take(&list.head);
}
template<class T, class Accept>
T* LIST_removematch(LockedList<T>& list, Accept accept)
{
    const std::lock_guard guard(list.lock);
    return list.take(list.find(accept));
}
template<class T>
T* LIST_remove(LockedList<T>& list, const T* element)
{
    return LIST_removematch(list, [&](const T& e) { return &e == element; });
}

template<class T, class Accept>
T* LIST_find(LockedList<T>& list, Accept accept)
{
    const std::lock_guard guard(list.lock);
    return *list.find(accept);
}
template<class T>
T* LIST_getat(LockedList<T>& list, std::size_t index)
{
    return LIST_find(list, [&](const T&) { return index-- == 0; });
}

// Calls the callback for each element while the lock is held. The callback may remove the element it gets.
template<class T, class Callback>
void LIST_foreach(LockedList<T>& list, Callback callback)
{
    const std::lock_guard guard(list.lock);
    for (T *element = list.head, *next; element; element = next)
    {
        next = element->next;
        callback(*element);
    }
}
template<class T>
std::size_t LIST_count(LockedList<T>& list)
{
    std::size_t count = 0;
    LIST_foreach(list, [&](const T&) { count++; });
    return count;
}
