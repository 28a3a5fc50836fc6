/*
 * Packs a few members into an archive in memory and reads them back in two ways: through an opened
 * Archive and through the BIG functions, which work on the raw bytes. The second test feeds
 * damaged archives to both and expects refusal or consistent sizes.
 */
#include "file/archive.h"
#include "system/print.h"

#include <gtest/gtest.h>
#include <random>

using Bytes = std::vector<std::byte>;

static Bytes bytes(std::string_view text)
{
    const auto data = std::as_bytes(std::span(text));
    return {data.begin(), data.end()};
}

// Chosen for the edges: names out of alphabetical order, a backslash with mixed case, a member
// with no data, and a name of 127 characters, the longest that can be packed.
static const std::vector<ArchiveSource> kMembers = {
    {"zebra.txt", bytes("last in the alphabet, first packed")},
    {"Folder\\Name.bin", bytes("x")},
    {"empty", {}},
    {std::string(127, 'n'), bytes("a name as long as they may be")},
};

TEST(Archive, keepsMembersInTheOrderOfPacking)
{
    const Bytes archive = BIG_build(kMembers);
    const auto directory = Archive::open(archive, "test");
    ASSERT_TRUE(directory);
    // Must stop the test on failure, because the loop below uses this count to index both lists.
    ASSERT_EQ(directory->count(), kMembers.size());
    EXPECT_EQ(BIG_getfilecount(archive), kMembers.size());
    for (std::uint32_t i = 0; i < kMembers.size(); ++i)
    {
        const auto data = BIG_getdatabyindex(archive, i);
        EXPECT_EQ(Bytes(data.begin(), data.end()), kMembers[i].data);
        EXPECT_EQ(directory->member(i).offset % 16, 0u);
        EXPECT_EQ(directory->find(kMembers[i].name), i);
        EXPECT_EQ(BIG_getname(archive, i), kMembers[i].name);
        EXPECT_EQ(BIG_find(archive, kMembers[i].name)->offset, directory->member(i).offset);
    }
    // An opened directory ignores case and the kind of slash, while BIG_find wants the name
    // exactly as it was packed.
    EXPECT_EQ(directory->find("folder/name.BIN"), 1u);
    EXPECT_FALSE(directory->find("folder"));
    EXPECT_FALSE(BIG_find(archive, "folder/name.BIN"));
    EXPECT_EQ(BIG_getname(archive, 4), "");
    EXPECT_TRUE(BIG_getdata(archive, "nothing").empty());

    EXPECT_TRUE(BIG_build(std::vector<ArchiveSource>{{std::string(128, 'n'), {}}}).empty());
}

// The sanitizer sees to it that nothing outside the bytes is read.
TEST(Archive, refusesWhatIsDamaged)
{
    PRINT_enablechannel(PrintChannel::general, false); // thousands of refusals
    const Bytes archive = BIG_build(kMembers);
    const auto lookAt = [](std::span<const std::byte> data)
    {
        // The copy is exactly as long as the data. A shortened span over the full archive would
        // still have valid memory behind it, and reading too far would go unseen.
        const auto exact = std::make_unique<std::byte[]>(data.size());
        std::copy(data.begin(), data.end(), exact.get());
        const std::span whole(exact.get(), data.size());
        const auto directory = Archive::open(whole, "test");
        for (std::uint32_t i = 0; directory && i < directory->count(); ++i)
            EXPECT_EQ(BIG_getdatabyindex(whole, i).size(), directory->member(i).size);
        BIG_getdata(whole, kMembers[3].name);
        return directory.has_value();
    };
    for (std::size_t size = 0; size < archive.size(); ++size)
        EXPECT_FALSE(lookAt(std::span(archive).first(size))) << size;
    // The first literal is split because a hex escape would otherwise swallow the digits that
    // follow it.
    for (const std::string_view other : {"\xC0\xFB"
                                         "0123456789abcdef",
                                         "BIG 0123456789abcdef"})
        EXPECT_FALSE(lookAt(bytes(other)));

    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(3);
    const std::size_t directory = Archive::directorySize(archive);
    for (int round = 0; round < 5000; ++round)
    {
        Bytes damaged = archive;
        // Flips one bit of the directory in a new copy. Some flips leave an archive that still
        // opens, so the result is not checked, but the sizes compared inside lookAt must agree.
        damaged[random() % directory] ^= std::byte(1 << random() % 8);
        lookAt(damaged);
    }
    PRINT_enablechannel(PrintChannel::general, true);
}
