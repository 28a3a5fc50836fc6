/*
 * Builds a small tree of tagged records in memory, relocates it and looks up groups and data by
 * id; then damages single words and expects a refusal. A record is four words, 16 bytes: the id, a
 * word with the number of groups from bit 5 up, the size or number of data, and the distance to
 * the contents, counted from the record itself. GLOB, at byte 48, thus has its numbers at 48 + 32
 * = 80.
 */
#include "system/ugroup.h"
#include "system/memory.h"

#include <gtest/gtest.h>

using System::UData;
using System::UGroup;

// A root with two groups and a data record; the second group holds a record of its own.
static constexpr std::uint32_t kFile[][4] = {
    {UGROUP_id("ROOT"), 2 << 5 | 2, 1, 16},
    {UGROUP_id("GR"), 2, 0, 0},
    {UGROUP_id("PART"), 2, 1, 32},
    {UGROUP_id("GLOB"), 2, 12, 32},
    {UGROUP_id("DA"), 2, 4, 32},
    {7, 8, 9, 0},
    {42, 0, 0, 0},
};

class TaggedTree : public testing::Test
{
protected:
    std::uint32_t (*file)[4] = static_cast<std::uint32_t (*)[4]>(MEM_allocaligned("Test::Tree", sizeof kFile,
                                                                                  16));

    // Writes the whole tree anew; the damage test calls this between its cases, so that they don't
    // add up.
    void SetUp() override { std::memcpy(file, kFile, sizeof kFile); }
    void TearDown() override { MEM_free(file); }

    const UGroup* relocate(std::size_t size = sizeof kFile)
    {
        return UGroup::Relocate({reinterpret_cast<std::byte*>(file), size}, "test.tvb");
    }
};

TEST_F(TaggedTree, isFoundById)
{
    for (int pass = 0; pass < 2; pass++) // whoever uses a tree next may relocate it again
    {
        const UGroup* root = relocate();
        ASSERT_TRUE(root);
        // The first letter of an id is its highest byte, and shorter ids end in zero bytes: DA is
        // 0x44410000.
        EXPECT_EQ(root->id, 0x524F4F54u);
        const UData* globals = root->FindData(UGROUP_id("GLOB"));
        ASSERT_TRUE(globals);
        EXPECT_EQ(globals->values<int>().size(), 3u);
        EXPECT_EQ(globals->values<int>()[2], 9);
        EXPECT_EQ(root->FindData(UGROUP_id("PART")), nullptr);
        EXPECT_EQ(root->FindGroup(UGROUP_id("GLOB")), nullptr);
        const UGroup* part = root->FindGroup(UGROUP_id("PART"));
        ASSERT_TRUE(part);
        EXPECT_EQ(part->FindData(0x44410000)->values<int>()[0], 42);
        EXPECT_EQ(root->FindGroup(UGROUP_id("GR"))->FindData(0), nullptr);
    }
}

TEST_F(TaggedTree, isRefusedWhenDamaged)
{
    struct Damage
    {
        const char* what;
        int record, word;
        std::uint32_t value;
    };
    // The file has 112 bytes. Record 4 starts at 64, so a distance of 64 leads to 128; a distance
    // of 24 from record 2 leads to 56, into the middle of record 3.
    for (const auto& [what, record, word, value] : {
             Damage{"contents behind the file's end", 4, 3, 64},
             Damage{"more bytes than the file has", 3, 2, 1000},
             Damage{"more records than the file has", 0, 2, 0xFFFFFFFF},
             Damage{"a group inside itself", 2, 3, 0},
             Damage{"a group that leads back", 2, 3, std::uint32_t(-32)},
             Damage{"records that overlap", 2, 3, 24},
             Damage{"an address that the file brings along", 0, 1, 2 << 5},
         })
    {
        SetUp();
        file[record][word] = value;
        EXPECT_EQ(relocate(), nullptr) << what;
    }
    SetUp();
    EXPECT_EQ(relocate(0), nullptr);
    SetUp();
    // The 42 that DA points to lies at byte 96, just where the file now ends.
    EXPECT_EQ(relocate(6 * 16), nullptr) << "cut";
}

TEST_F(TaggedTree, keepsAGroupThatIsNamedAsEmptyDataToo)
{
    file[1][2] = 1, file[1][3] = 48;         // GR has record 4 as data,
    file[2][1] = 1 << 5 | 2, file[2][2] = 0; // PART has it as a group,
    file[4][1] = 1 << 5 | 2, file[4][2] = 0; // and it has a group of its own
    const UGroup* root = relocate();
    ASSERT_TRUE(root);
    // Record 4 is reached first through GR, as data, and must still have its own group pointer set
    // when PART leads to it.
    EXPECT_TRUE(root->groups()[1].groups()[0].groups().data());
}
