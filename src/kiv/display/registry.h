// The buttons, or the clips that listen to keys and pointer. Who comes first in here hears first and gets the
// focus first, so the choice of a slot is fixed.
#pragma once

#include "kiv/display/object.h"

class KivRegistry
{
public:
    void add(KivDisplayObject& object)
    {
        if (contains(object))
            return;
        if (m_count == m_slots.size())
            m_slots.resize(std::max(kFirstSize, m_count * 2));
        std::size_t slot = ++m_count % m_slots.size();
        while (m_slots[slot])
            slot = (slot + 1) % m_slots.size();
        m_slots[slot] = &object;
    }

    void remove(const KivDisplayObject& object)
    {
        if (const auto slot = std::ranges::find(m_slots, &object); slot != m_slots.end())
        {
            *slot = nullptr;
            --m_count;
        }
    }

    bool contains(const KivDisplayObject& object) const { return std::ranges::count(m_slots, &object); }
    // The registry must not change while the caller goes through it.
    auto all() const
    {
        return m_slots | std::views::filter([](KivDisplayObject* object) { return object != nullptr; });
    }

private:
    static constexpr std::size_t kFirstSize = 512;

    KivVector<KivDisplayObject*> m_slots; // without ownership: an object is removed before it is destroyed
    std::size_t m_count = 0;
};
