#include "comm/service/tag_message.h"

#include <gtest/gtest.h>

namespace
{

TEST(TagMessage, isPutTogetherFromPieces)
{
    constexpr char kBytes[] = "chat\0\0\0\0\0\0\0\x10N=1";
    std::vector<std::byte> message;
    TagMessageAppend(message, tagCode("chat"), 0, "N=1");
    ASSERT_EQ(message.size(), sizeof kBytes);
    EXPECT_EQ(std::memcmp(message.data(), kBytes, sizeof kBytes), 0);

    for (const std::size_t piece : {1, 5, 100})
    {
        TagMessageReader reader;
        EXPECT_EQ(reader.missing(), 0u);
        for (std::size_t at = 0; at < message.size();)
        {
            ASSERT_FALSE(reader.isComplete());
            const std::span<std::byte> room = reader.room();
            const std::size_t count = std::min(piece, room.size());
            std::memcpy(room.data(), &message[at], count);
            ASSERT_TRUE(reader.add(count));
            at += count;
        }
        ASSERT_TRUE(reader.isComplete());
        EXPECT_TRUE(reader.room().empty());
        EXPECT_EQ(reader.header(), (TagHeader{tagCode("chat"), 0, 16}));
        EXPECT_EQ(reader.text(), "N=1");
    }
}

TEST(TagMessage, refusesImpossibleLengths)
{
    struct Case
    {
        std::uint32_t length;
        bool possible;
    };
    for (const auto& [length, possible] :
         {Case{0, false}, {11, false}, {12, true}, {32768, true}, {32769, false}, {0xFFFFFFFF, false}})
    {
        TagMessageReader reader;
        const auto bytes = TagHeaderBytes({tagCode("chat"), 0, length});
        std::memcpy(reader.room().data(), bytes.data(), bytes.size());
        EXPECT_EQ(reader.add(bytes.size()), possible) << length;
        if (length == kTagHeaderSize)
        {
            EXPECT_TRUE(reader.isComplete());
            EXPECT_EQ(reader.text(), "");
        }
    }
}

} // namespace
