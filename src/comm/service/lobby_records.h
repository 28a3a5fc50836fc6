// What the lobby's client knows of rooms, people, rankings and the arranged match, and the lists in which a
// screen shows them.
#pragma once

#include "comm/service/key_table.h"
#include "comm/service/messages.h"
#include "comm/service/sorted_list.h"

#include <cstdint>
#include <functional>
#include <string>

struct LobbyRoom
{
    std::int32_t id = 0;
    std::uint32_t flags = 0; // LobbyFlag
    std::int32_t places = 0;
    std::int32_t people = 0;
    std::string name, host;
    std::string ping; // "45ms" measured, "~45ms" as the service says, or "---"
    std::uint32_t address = 0;

    bool isOpen() const { return !(flags & LobbyFlag::kPrivate); }
};

struct LobbyUser
{
    std::int32_t id = 0;
    std::uint32_t flags = 0; // LobbyFlag
    std::string name;
    std::string ping; // as a room's
    std::uint32_t address = 0;
    std::int32_t rank = 0;
    std::string statistics, extra;
};

// A row of the ranking or of one of its snapshots.
struct LobbyRanking
{
    std::int32_t place = 0;
    std::int32_t rank = 0; // in snapshots
    std::string name, statistics;
};

struct LobbyMatch
{
    std::string name, self, host, opponent;
    std::string session;                   // the same text on both machines
    std::array<std::string, 4> parameters; // P1 to P4
    std::uint32_t address = 0;             // of the other machine
    std::uint32_t from = 0;                // of this one
    std::int32_t seed = 0;
    std::uint32_t when = 0; // seconds since 1970
    std::string authority;  // goes with the match's result
};

// A list is kept up to date while it is open.
template<class Item, class Table>
class LobbyList
{
public:
    LobbyList() = default;
    LobbyList(const LobbyList&) = delete; // the sorted list refers to the items

    // The function is called at the end of LobbyApi::update() if the list has changed.
    void open(std::function<void()> changed = {})
    {
        m_open = true;
        m_changed = std::move(changed);
    }
    void close()
    {
        clear();
        m_open = false;
        m_changed = {};
    }
    bool isOpen() const { return m_open; }

    SortedList<Item>& sorted() { return m_sorted; } // to order, filter and show it

    template<class Key>
    Item* find(const Key& key)
    {
        return KeyTableFind(m_items, key);
    }

    // The rest is for LobbyApi.
    template<class Key>
    void put(const Key& key, Item item)
    {
        if (Item* const known = find(key))
            m_sorted.replace(*known, std::move(item));
        else if (m_items.size() < kMostListed)
            m_sorted.add(m_items.emplace(key, std::move(item)).first->second);
    }
    template<class Key>
    void remove(const Key& key)
    {
        if (const auto at = m_items.find(key); at != m_items.end())
        {
            m_sorted.remove(at->second);
            m_items.erase(at);
        }
    }
    void clear()
    {
        m_sorted.clear();
        m_items.clear();
    }
    void tellChanges()
    {
        if (m_changed && m_sorted.refresh() != ListChange::none)
            m_changed();
    }

private:
    bool m_open = false;
    Table m_items;
    SortedList<Item> m_sorted;
    std::function<void()> m_changed;
};

using LobbyRooms = LobbyList<LobbyRoom, NumberTable<LobbyRoom>>;
using LobbyUsers = LobbyList<LobbyUser, NumberTable<LobbyUser>>;
using LobbyRankings = LobbyList<LobbyRanking, KeyTable<LobbyRanking>>;
