#include "system/name_hash.h"

#include <gtest/gtest.h>

TEST(NameHash, neverChanges)
{
    EXPECT_EQ(NAME_hash(""), 0x0002B5A5u);
    EXPECT_EQ(NAME_hash("A"), 0x005972A6u);
    EXPECT_EQ(NAME_hash("OPTIONS/HALF_LENGTH"), 0x117707DCu);
    EXPECT_EQ(NAME_hash("PHASE_MOVEGROUP"), 0xE357A639u);
    EXPECT_EQ(NAME_hash("COLR"), NAME_hash("COM1"));
    // A byte above 127 counts as 0 to 255, never as a negative number.
    EXPECT_EQ(NAME_hash("\xFF"), (5381u * 33 + 255) * 33);
}
