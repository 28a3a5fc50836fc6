/*
 * Exercises the arena allocator: placement, growth, nested arenas, leak lists, misuse and threads,
 * and also the memory fill and the free list. The low bits of the flags carry an arena number, the
 * others say how to place a block. Default flags, the out-of-memory handler and the arenas are
 * shared by the whole process, so each test must put back what it changes and free what it takes.
 * Nested arenas live inside a block of the main arena, which has to be freed after they are
 * destroyed.
 */
#include "system/memory.h"
#include "system/free_list.h"
#include "system/ref.h"

#include <gtest/gtest.h>

// The random filling of arenas, nested ones too, is tested by arenas.sh.

struct Placement
{
    // Alignment 0 asks for the default: 16, or 128 with kMemSecondAlignment. An alignment of 1 is
    // raised to 16, and size 0 still yields a block.
    std::size_t size, alignment, offset;
    std::uint32_t flags;
    std::size_t expected; // what (block + offset) is a multiple of
};

TEST(Memory, blocksLieWhereTheyAreAskedFor)
{
    const Placement placements[] = {{0, 0, 0, 0, 16},
                                    {1, 1, 0, kMemTop, 16},
                                    {100, 0, 16, kMemSecondAlignment, 128},
                                    {5000, 4096, 16, 0, 4096},
                                    {100'000, 1 << 20, 0, kMemData, 1 << 20},
                                    {100, 0, 0, kMemLargest, 16}};
    std::vector<std::byte*> blocks;
    for (const Placement& asked : placements)
    {
        auto* block = static_cast<std::byte*>(
            MEM_allocaligned("Test::Block", asked.size, asked.alignment, asked.offset, asked.flags));
        ASSERT_TRUE(MEM_contains(block, asked.size));
        // It is the address plus offset that is aligned: with 4096 and offset 16, the block itself
        // starts 16 bytes before a multiple of 4096.
        EXPECT_EQ((reinterpret_cast<std::uintptr_t>(block) + asked.offset) % asked.expected, 0) << asked.size;
        EXPECT_EQ(MEM_getsize(block), asked.size);
        EXPECT_EQ(Ref<std::byte>(block).get(), block);
        blocks.push_back(block);
    }
    EXPECT_GT(blocks[1], blocks[0]); // allocated from the top
    EXPECT_TRUE(MEM_checkall());
    // Freed after all were placed, so that no block could take over the place of an earlier one.
    for (std::byte* block : blocks)
        MEM_free(block);
}

// The handler captures nothing, so it leaves the tag of the failed request here.
static std::string s_missed;

TEST(Memory, whatFindsNoRoomIsNull)
{
    MEM_setoutofmemory([](std::string_view tag, std::size_t, std::uint32_t) { s_missed = tag; });
    // Cut to 32 bits the first size would be 0, and adding any header to the second would wrap
    // round to a small number.
    for (const std::size_t size : {std::size_t(1) << 32, ~std::size_t(0), (std::size_t(1) << 32) - 1})
    {
        // Otherwise the tag of the previous round could pass for this one's.
        s_missed.clear();
        EXPECT_EQ(MEM_alloc("Test::Huge", size), nullptr) << size;
        EXPECT_EQ(s_missed, "Test::Huge") << size;
    }
    EXPECT_EQ(MEM_allocaligned("Test::Huge", 16, std::size_t(1) << 63), nullptr);
    // Arena 63 was not created, so there is nowhere to allocate from.
    EXPECT_EQ(MEM_alloc("Test::Nowhere", 16, 63), nullptr);
    MEM_setoutofmemory(nullptr);
}

TEST(Memory, theMainArenaGrows)
{
    void* top = MEM_alloc("Test::Top", 1000, kMemTop);
    // Takes the largest hole whole, so the next request can be met only by growing.
    void* first = MEM_alloc("Test::First", MEM_largestfree());
    void* second = MEM_alloc("Test::Second", MEM_largestfree() + 100'000); // too large for any hole
    void* above = MEM_alloc("Test::Top", 1000, kMemTop);
    ASSERT_TRUE(first && second);
    // The new room is added above the old end, so what used to be the top now lies below.
    EXPECT_LT(top, second);
    EXPECT_LT(second, above);
    EXPECT_TRUE(MEM_checkall());
    for (void* block : {top, first, second})
        MEM_free(block);
    EXPECT_TRUE(MEM_checkall());
    const std::size_t whole = MEM_largestfree();
    // Its room joins the free space beside it, so the largest hole must grow; hence the
    // measurement just before.
    MEM_free(above);
    EXPECT_GT(MEM_largestfree(), whole);
}

TEST(Memory, defaultFlagsStandForNone)
{
    void* base = MEM_alloc("Test::Arena", 10'000);
    const int number = MEM_findfreearena();
    ASSERT_TRUE(MEM_createarena(number, "Small", base, 10'000));
    // The number is taken until the arena is destroyed.
    EXPECT_FALSE(MEM_createarena(number, "Small", base, 10'000));
    std::array<std::byte, 1000> outside;
    // An arena's memory must come from the allocator itself; a local array is refused.
    EXPECT_FALSE(MEM_createarena(number + 1, "Outside", outside.data(), outside.size()));

    const std::uint32_t before = MEM_setdefaultflags(std::uint32_t(number));
    // Passes no flags, so the defaults set above send it to the small arena.
    void* block = MEM_allocscoped("Test", "Inside", 100);
    // Setting returns the previous flags. Without this step later allocations would still go to
    // the small arena.
    EXPECT_EQ(MEM_setdefaultflags(before), std::uint32_t(number));
    EXPECT_TRUE(base < block && block < static_cast<std::byte*>(base) + 10'000);
    MEM_free(block);
    MEM_destroyarena(number);
    EXPECT_EQ(MEM_findfreearena(), number);
    MEM_free(base);
}

TEST(Memory, aReopenedArenaKnowsNoOldBlocks)
{
    void* base = MEM_alloc("Test::Arena", 10'000);
    const int number = MEM_findfreearena();
    ASSERT_TRUE(MEM_createarena(number, "Old", base, 10'000));
    // Left allocated on purpose when its arena is destroyed.
    void* old = MEM_alloc("Test::Old", 100, std::uint32_t(number) | kMemTop);
    MEM_destroyarena(number);

    ASSERT_TRUE(MEM_createarena(number, "New", base, 10'000));
    const std::size_t whole = MEM_largestfree(std::uint32_t(number));
    void* block = MEM_alloc("Test::New", whole, std::uint32_t(number)); // all that was promised
    EXPECT_TRUE(block);
    // This address now lies within the block that fills the new arena. Freeing it must release
    // nothing, which the failing request below proves.
    MEM_free(old);
    EXPECT_EQ(MEM_alloc("Test::New", 100, std::uint32_t(number) | kMemTop), nullptr);
    MEM_destroyarena(number);
    MEM_free(base);
}

TEST(Memory, leaksAreListedByOwner)
{
    std::vector<void*> blocks;
    for (const std::size_t size : {30, 20, 10})
        blocks.push_back(MEM_allocscoped("Test", size == 20 ? "One" : "Two", size));
    std::vector<MemUse> uses = MEM_uses();
    // Other blocks may be in use as well. The tag joins scope and name as Test::One.
    std::erase_if(uses, [](const MemUse& use) { return !use.tag.starts_with("Test::"); });
    ASSERT_EQ(uses.size(), 2u);
    EXPECT_EQ(uses[0].tag, "Test::Two");
    EXPECT_EQ(uses[0].blocks, 2u);
    // Two owns 30 + 10 bytes: sizes count as requested, without the allocator's own share.
    EXPECT_EQ(uses[0].bytes, 40u);
    for (void* block : blocks)
        MEM_free(block);
}

// Writes as a faulty owner would. The sanitizer must not report it.
__attribute__((no_sanitize_address)) static void flip(volatile std::uint8_t* byte)
{
    *byte = std::uint8_t(~*byte);
}

TEST(Memory, misuseIsReportedAndDoesNoHarm)
{
    auto* freed = static_cast<std::uint8_t*>(MEM_alloc("Test::Freed", 100));
    auto* block = static_cast<std::uint8_t*>(MEM_alloc("Test::Owner", 100));
    auto* behind = static_cast<std::uint8_t*>(MEM_alloc("Test::Behind", 100));
    MEM_free(freed);
    std::fill_n(block, 100, std::uint8_t(0)); // or an earlier block's header might stand at block + 16

    // The first byte beyond the 100 requested. Flipping it a second time, further down, restores
    // it.
    flip(block + 100);
    std::uint8_t local;
    const std::pair<void*, const char*> cases[] = {
        {&local, "is no allocated block"},
        {block + 1, "is no allocated block"},
        {block + 16, "is no allocated block"},
        {freed, "(Test::Freed, arena main) was freed already"},
        {block, "(Test::Owner, arena main) was written past its end"}};
    // Each of these calls must report and free nothing; the block has to survive so that the check
    // after the loop can still name it.
    for (const auto& [pointer, message] : cases)
    {
        testing::internal::CaptureStdout();
        MEM_free(pointer);
        EXPECT_NE(testing::internal::GetCapturedStdout().find(message), std::string::npos) << message;
    }
    testing::internal::CaptureStdout();
    EXPECT_FALSE(MEM_checkall());
    EXPECT_NE(testing::internal::GetCapturedStdout().find("Test::Owner, arena main"), std::string::npos);

    flip(block + 100);
    // With the byte restored the block counts as sound again and can be freed normally.
    EXPECT_TRUE(MEM_checkall());
    MEM_free(block);
    MEM_free(behind);
}

#ifdef __SANITIZE_ADDRESS__
TEST(MemoryDeathTest, theSanitizerSeesEachStrayByte)
{
    const auto read = [](volatile std::uint8_t* byte) { return std::uint8_t(*byte); };
    // 1001 is no multiple of 8, so the last group of 8 bytes is only partly readable and the limit
    // must hold to the byte.
    auto* block = static_cast<std::uint8_t*>(MEM_alloc("Test::File", 1001));
    read(block + 1000);
    EXPECT_DEATH(read(block + 1001), "use-after-poison");
    EXPECT_DEATH(read(block - 1), "use-after-poison");
    MEM_free(block);
    EXPECT_DEATH(read(block), "use-after-poison");
}
#endif

TEST(Memory, threadsFreeEachOthersBlocks)
{
    std::array<std::atomic<std::uint32_t*>, 64> shared{};
    std::atomic<int> damaged = 0;
    const auto release = [&](std::uint32_t* block)
    {
        // The owner wrote the size twice at the start; a difference means that someone else wrote
        // there or the block was handed out twice.
        if (block && (MEM_getsize(block) != block[0] || block[0] != block[1]))
            ++damaged;
        MEM_free(block);
    };
    const auto work = [&](std::uint32_t seed)
    {
        for (int i = 0; i < 50'000; i++)
        {
            seed = seed * 1664525 + 1013904223;
            // Gives 8 to 2007 bytes, and up to 200007 in every hundredth round. At least 8 are
            // needed for the two marks.
            const std::uint32_t size = 8 + (seed >> 8) % (i % 100 ? 2000 : 200'000);
            auto* block =
                static_cast<std::uint32_t*>(MEM_alloc("Test::Shared", size, seed >> 31 ? kMemTop : 0));
            block[0] = block[1] = size;
            // The marks are written before the block is shared. The exchange hands the old block
            // to exactly one thread, often not the one that allocated it.
            release(shared[seed >> 10 & 63].exchange(block));
        }
    };
    {
        // The threads are joined where this scope closes, before the remaining blocks are
        // released.
        const std::jthread one(work, 1), two(work, 2), three(work, 3);
    }
    for (auto& block : shared)
        release(block);
    EXPECT_EQ(damaged, 0);
    EXPECT_TRUE(MEM_checkall());
}

TEST(Memory, fillRepeatsTheValueAtAlignedAddresses)
{
    // From address 1 on, as many bytes; the value is 0x44332211.
    const std::pair<std::size_t, const char*> cases[] = {{0, "........"}, {1, ".1......"}, {2, ".11....."},
                                                         {3, ".112...."}, {4, ".1121..."}, {7, ".1121234"}};
    for (const auto& [bytes, expected] : cases)
    {
        alignas(4) char text[9] = "........";
        // In memory the value reads 1234. Seven bytes from address 1 are written as a single byte
        // 1, a pair 12 at address 2 and the whole 1234 at address 4; a short end is cut down the
        // same way.
        MEM_fill(text + 1, 0x34333231, bytes);
        EXPECT_STREQ(text, expected);
    }
}

TEST(FreeList, givesEachBlockOnceAndTheLatestFirst)
{
    std::array<std::byte, 100> buffer;
    FreeList list;
    // 100 bytes hold three blocks of 30; the last 10 stay unused.
    FREELIST_init(list, buffer, 30);
    void* blocks[] = {FREELIST_take(list), FREELIST_take(list), FREELIST_take(list)};
    EXPECT_EQ(blocks[0], &buffer[0]);
    EXPECT_EQ(blocks[2], &buffer[60]);
    EXPECT_EQ(FREELIST_take(list), nullptr);
    FREELIST_return(list, blocks[2]);
    FREELIST_return(list, blocks[0]);
    // The block returned last is given out first.
    EXPECT_EQ(FREELIST_take(list), blocks[0]);
    EXPECT_EQ(FREELIST_take(list), blocks[2]);
}
