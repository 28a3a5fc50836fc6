#include "system/memory.h"

#include "system/ref.h"

#include <gtest/gtest.h>

TEST(Memory, blocksLieInTheRegionAlignedAndApart)
{
    std::vector<std::byte*> blocks;
    for (const auto& [size, alignment, offset] : {std::array<std::size_t, 3>{0, 0, 0},
                                                  {1, 0, 0},
                                                  {100, 16, 0},
                                                  {5000, 4096, 16},
                                                  {100'000, 128, 112}})
    {
        auto* block = static_cast<std::byte*>(MEM_allocaligned("Test::Block", size, alignment, offset));
        ASSERT_TRUE(MEM_contains(block, size));
        EXPECT_EQ((reinterpret_cast<std::uintptr_t>(block) + offset) % std::max<std::size_t>(alignment, 16),
                  0);
        EXPECT_EQ(MEM_getsize(block), size);
        EXPECT_EQ(Ref<std::byte>(block).get(), block);
        std::memset(block, int(blocks.size()), size);
        blocks.push_back(block);
    }
    for (std::size_t i = 0; i < blocks.size(); i++)
    {
        const std::size_t size = MEM_getsize(blocks[i]);
        EXPECT_TRUE(std::all_of(blocks[i], blocks[i] + size, [&](std::byte b) { return b == std::byte(i); }));
        MEM_free(blocks[i]);
    }
}
