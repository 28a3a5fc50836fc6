/*
 * Checks a table whose keys match loosely and a list that shows its items filtered and sorted.
 * Changes to the list add up until refresh, which tells what kind has happened since the last
 * call.
 */
#include "comm/service/key_table.h"
#include "comm/service/sorted_list.h"

#include <gtest/gtest.h>

namespace
{

TEST(KeyTable, takesNamesForOneThatLookAlike)
{
    KeyTable<int> table;
    table["Ann B"] = 1;
    // Case and spaces don't count, so both spellings come down to the same letters, yet a shorter
    // or longer name is another key.
    EXPECT_EQ(*KeyTableFind(table, "  aNNb"), 1);
    EXPECT_EQ(KeyTableFind(table, "Ann"), nullptr);
    EXPECT_EQ(KeyTableFind(table, "Ann B2"), nullptr);
    EXPECT_EQ(table.erase(table.find("ANNB")), table.end());
}

TEST(SortedList, showsWhatPassesInOrder)
{
    struct Item
    {
        int key;
        char name;
    };
    std::array<Item, 5> items{{{3, 'a'}, {1, 'b'}, {3, 'c'}, {2, 'd'}, {9, 'e'}}};
    SortedList<Item> list;
    const auto names = [&]
    {
        std::string text;
        for (const Item* item : list.visible())
            text += item->name;
        return text;
    };
    EXPECT_EQ(list.refresh(), ListChange::none);
    for (Item& item : items)
        list.add(item);
    list.setFilter([](const Item& item) { return item.key < 5; });
    EXPECT_EQ(list.refresh(), ListChange::sorted);
    EXPECT_EQ(names(), "abcd"); // no sort function is set
    // A positive result puts b first, so the keys run downwards: 3, 3, 2, 1.
    list.setOrder([](const Item& a, const Item& b) { return b.key - a.key; });
    EXPECT_EQ(list.refresh(), ListChange::sorted);
    EXPECT_EQ(names(), "acdb"); // equals stay as they were
    EXPECT_EQ(list.refresh(), ListChange::none);

    list.touch(items[4]); // hidden
    EXPECT_EQ(list.refresh(), ListChange::none);
    list.touch(items[0]);
    EXPECT_EQ(list.refresh(), ListChange::touched);
    list.replace(items[4], {8, 'e'}); // hidden before and after
    EXPECT_EQ(list.refresh(), ListChange::none);
    // The key falls from 8 to 4, below the filter's limit of 5, so the item appears, and as the
    // highest key it comes first.
    list.replace(items[4], {4, 'e'});
    EXPECT_EQ(list.refresh(), ListChange::sorted);
    EXPECT_EQ(names(), "eacdb");
    EXPECT_TRUE(list.remove(items[0]));
    EXPECT_FALSE(list.remove(items[0]));
    // The item is gone from the view at once, before refresh reports it.
    EXPECT_EQ(names(), "ecdb");
    EXPECT_EQ(list.refresh(), ListChange::sorted);
    EXPECT_EQ(list.all().size(), 4u);
}

} // namespace
