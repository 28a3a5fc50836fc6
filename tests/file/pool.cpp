/*
 * Checks a memory pool that holds one file after Load and lends the same room to others after
 * Reset. The arena is 0 until the first Load.
 */
#include "file/pool.h"
#include "file/folder.h"
#include "system/memory.h"

#include <gtest/gtest.h>

TEST(FilePool, lendsItsRoomWhileNoFileIsLoaded)
{
    const TestFolder folder;
    FileMemPoolReuser missing(folder.path("missing.big"));
    EXPECT_FALSE(missing.Load());

    const std::string text(100'001, 'm');
    FileMemPoolReuser pool(folder.write("menu.big", text));
    EXPECT_EQ(pool.arena(), 0u);
    for (int round = 0; round < 2; round++)
    {
        ASSERT_TRUE(pool.Load());
        EXPECT_TRUE(pool.range().data() < pool.file() && pool.file() < &pool.range().back());
        EXPECT_EQ(std::string(static_cast<char*>(pool.file()), MEM_getsize(pool.file())), text);
        EXPECT_LT(MEM_largestfree(pool.arena()), 1000u);

        pool.Reset();
        EXPECT_EQ(pool.file(), nullptr);
        // Never freed, yet the second round must be able to load the file over it.
        EXPECT_NE(MEM_alloc("Test::Lent", text.size(), pool.arena()), nullptr);
    }
}
