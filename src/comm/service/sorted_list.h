// A list for display: it can be filtered, is sorted when it is next looked at, and tells whether it has
// changed. The items belong to somebody else, who keeps them in place while they are on the list
// (key_table.h).
#pragma once

#include <algorithm>
#include <functional>
#include <span>
#include <vector>

// How many rooms, people or friends a client lists. Whatever a service sends, it can't fill this machine's
// memory.
constexpr std::size_t kMostListed = 10'000;

enum class ListChange
{
    none,
    touched, // an item shows something else, but the order is the same
    sorted
};

template<class Item>
class SortedList
{
public:
    using Filter = std::function<bool(const Item&)>;
    using Order =
        std::function<int(const Item&, const Item&)>; // positive if the first comes after the second

    void setFilter(Filter filter)
    {
        m_filter = std::move(filter);
        m_needsSort = m_needsSort || !m_items.empty();
    }
    void setOrder(Order order)
    {
        m_order = std::move(order);
        m_needsSort = m_needsSort || !m_items.empty();
    }

    void add(Item& item)
    {
        m_items.push_back(&item);
        m_needsSort = m_needsSort || passes(item);
    }

    // Gives an item of the list another value.
    void replace(Item& item, Item value)
    {
        const bool wasVisible = passes(item);
        item = std::move(value);
        m_needsSort = m_needsSort || wasVisible || passes(item);
    }

    // Returns false, and changes nothing, if the item isn't on the list.
    bool remove(const Item& item)
    {
        const auto at = std::find(m_items.begin(), m_items.end(), &item);
        if (at == m_items.end())
            return false;
        const bool wasVisible = std::size_t(at - m_items.begin()) < m_visible;
        m_visible -= wasVisible;
        m_needsSort = m_needsSort || wasVisible;
        m_items.erase(at);
        return true;
    }

    void clear()
    {
        m_needsSort = m_needsSort || m_visible > 0;
        m_items.clear();
        m_visible = 0;
    }

    // An item on the list shows something else, but keeps its place.
    void touch(const Item& item) { m_touched = m_touched || passes(item); }

    bool hasChanged() const { return m_needsSort || m_touched; }

    // Sorts the items that pass the filter to the front, if that is necessary, and tells what has changed
    // since the last call.
    ListChange refresh()
    {
        const ListChange change = m_needsSort ? ListChange::sorted
                                  : m_touched ? ListChange::touched
                                              : ListChange::none;
        if (m_needsSort)
        {
            const auto end = std::stable_partition(m_items.begin(), m_items.end(),
                                                   [&](const Item* one) { return passes(*one); });
            m_visible = std::size_t(end - m_items.begin());
            if (m_order)
                std::stable_sort(m_items.begin(), end,
                                 [&](const Item* a, const Item* b) { return m_order(*b, *a) > 0; });
        }
        m_needsSort = m_touched = false;
        return change;
    }

    // Those that passed the filter at the last refresh, in their order. Items that were added since come
    // behind them in all().
    std::span<Item* const> visible() const { return std::span(m_items).first(m_visible); }
    std::span<Item* const> all() const { return m_items; }

private:
    bool passes(const Item& item) const { return !m_filter || m_filter(item); }

    std::vector<Item*> m_items;
    std::size_t m_visible = 0; // the first so many
    Filter m_filter;
    Order m_order;
    bool m_needsSort = false, m_touched = false;
};
