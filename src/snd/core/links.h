// Intrusive doubly linked lists of items in the memory region. An item has the members `next` and `previous`.
#pragma once

#include "system/ref.h"

template<class T>
void SND_linkFirst(Ref<T>& head, T& item)
{
    item.previous = nullptr;
    item.next = head;
    if (head)
        head->previous = &item;
    head = &item;
}

template<class T>
void SND_unlink(Ref<T>& head, T& item)
{
    (item.previous ? item.previous->next : head) = item.next;
    if (item.next)
        item.next->previous = item.previous;
}
