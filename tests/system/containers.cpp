/*
 * Pins down the order, the limits and the return values of the containers and of the pair sort.
 * The lists hand out addresses of elements, so many checks compare pointers and not values. Null
 * stands for no room, no such element or the end. The locked list is also filled by two threads
 * while a third empties it.
 */
#include "system/hash_table.h"
#include "system/locked_list.h"
#include "system/slot_list.h"
#include "system/sort.h"

#include <gtest/gtest.h>

TEST(HashTable, keepsNamesApartThatShareAHash)
{
    System::HASHTABLE<int> table;
    // The premise of this test: if these two hashes differed, the checks below would prove
    // nothing.
    ASSERT_EQ(NAME_hash("COLR"), NAME_hash("COM1"));
    HASHTABLE_insert(table, "COLR", 1);
    // A missing name gives 0 here, not the value of the other name with that hash.
    EXPECT_EQ(HASHTABLE_find(table, "COM1"), 0);
    HASHTABLE_insert(table, "COM1", 2);
    HASHTABLE_insert(table, "COLR", 3);
    EXPECT_TRUE(HASHTABLE_remove(table, "COM1"));
    EXPECT_FALSE(HASHTABLE_remove(table, "COM1"));
    EXPECT_EQ(HASHTABLE_find(table, "COLR"), 3);
}

TEST(SlotList, keepsOrderAndRefusesWhatExceedsIt)
{
    // A block of 76 bytes is planned for five elements of 4.
    SlotList<int> list(SLOTLIST_capacity(76, 4));
    int* two = SLOTLIST_append(list, 2);
    SLOTLIST_append(list, 4);
    SLOTLIST_prepend(list, 1);
    // Placed before the 4, which is last at this moment.
    int* three = SLOTLIST_insertbefore(list, std::prev(list.elements.end()), 3);
    SLOTLIST_append(list, 5);
    EXPECT_EQ(SLOTLIST_append(list, 6), nullptr);
    EXPECT_EQ(SLOTLIST_prepend(list, 0), nullptr);
    EXPECT_EQ(list.elements, (std::list{1, 2, 3, 4, 5}));

    // Removing gives the element that followed, so a loop can go on from there; for the last one
    // it is null, as checked below.
    EXPECT_EQ(SLOTLIST_remove(list, two), three);
    EXPECT_EQ(SLOTLIST_getat(list, 1), three);
    EXPECT_EQ(SLOTLIST_remove(list, SLOTLIST_getat(list, 3)), nullptr);
    EXPECT_EQ(SLOTLIST_getat(list, 3), nullptr);
}

struct Machine
{
    int id;
    // The list links its elements through this field, so a machine can be in one list at a time
    // and must outlive its stay there.
    Machine* next = nullptr;
};

static std::vector<const Machine*> contents(LockedList<Machine>& list)
{
    std::vector<const Machine*> all;
    LIST_foreach(list, [&](const Machine& machine) { all.push_back(&machine); });
    return all;
}

TEST(LockedList, keepsItsOrderWhateverIsTakenOut)
{
    LockedList<Machine> list([](const Machine& machine) { return machine.id; });
    Machine a{1}, b{2}, c{2}, d{3};
    for (Machine* machine : {&b, &d, &a, &c})
        LIST_insertsorted(list, machine);
    // b and c share the key 2; c came later and stands in front.
    EXPECT_EQ(contents(list), (std::vector<const Machine*>{&a, &c, &b, &d}));

    EXPECT_EQ(LIST_remove(list, &d), &d);
    EXPECT_EQ(LIST_remove(list, &d), nullptr);
    LIST_append(list, &d); // behind b, now that the end has moved there
    // Both c and b match; the one nearer the front is taken.
    EXPECT_EQ(LIST_removematch(list, [](const Machine& machine) { return machine.id == 2; }), &c);
    LIST_prepend(list, &c);
    EXPECT_EQ(contents(list), (std::vector<const Machine*>{&c, &a, &b, &d}));
    EXPECT_EQ(LIST_getat(list, 3), &d);
    EXPECT_EQ(LIST_getat(list, 4), nullptr);

    // Each element is removed during its own visit, so the walk must not depend on its link
    // afterwards, and the call from inside must not lock up.
    LIST_foreach(list, [&](Machine& machine) { LIST_remove(list, &machine); });
    EXPECT_EQ(LIST_popfront(list), nullptr);
    // Appending to an emptied list fails if the old end is still remembered.
    LIST_append(list, &a);
    EXPECT_EQ(LIST_popfront(list), &a);
}

TEST(LockedList, passesElementsBetweenThreads)
{
    std::vector<Machine> machines(2000);
    LockedList<Machine> list;
    const auto send = [&](int first)
    {
        // One thread takes the even places and the other the odd, so no machine is appended twice.
        for (int i = first; i < 2000; i += 2)
            LIST_append(list, &machines[i]);
    };
    std::thread even(send, 0), odd(send, 1);
    int received = 0;
    // Ends once every element has arrived; a lost one would keep it running.
    while (received < 2000)
        received += LIST_popfront(list) != nullptr;
    even.join();
    odd.join();
    EXPECT_EQ(LIST_count(list), 0u);
}

TEST(Sort, leavesEqualKeysInTheOrderMatchesDependOn)
{
    // Worked out on paper. With six keys the gaps are 4 and 1, with fourteen 13, 4 and 1.
    std::vector<int> keys = {5, 5, 7, 5, 9, 5}, values = {0, 1, 2, 3, 4, 5};
    // Gap 4 swaps the 9 with the first 5, sending value 0 behind 1 and 3. Gap 1 then moves the 7
    // forward.
    SORT_shellpairs(keys, values);
    EXPECT_EQ(keys, (std::vector{9, 7, 5, 5, 5, 5}));
    EXPECT_EQ(values, (std::vector{4, 2, 1, 3, 0, 5}));

    keys = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1};
    values = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13};
    // Gap 13 swaps the two ends, and no later step moves value 0 back.
    SORT_shellpairs(keys, values);
    EXPECT_EQ(values, (std::vector{13, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 0}));
}
