#include "comm/service/pass_cipher.h"

#include <gtest/gtest.h>

namespace
{

TEST(PassCipher, writesWhatTheServiceCanRead)
{
    std::array<std::byte, 16> key;
    for (std::size_t i = 0; i < key.size(); ++i)
        key[i] = std::byte(i);

    const std::string first = PassCipherEncode("secret12", key), second = PassCipherEncode("secret12", key);
    EXPECT_EQ(first.size(), kPasswordLength);
    EXPECT_EQ(first.substr(0, 9), ">{sJ} -FN"); // the password and its end mark
    EXPECT_EQ(second.substr(0, 9), first.substr(0, 9));
    EXPECT_NE(second, first);
    EXPECT_EQ(PassCipherDecode(first, key), "secret12");
    EXPECT_EQ(PassCipherDecode(second, key), "secret12");
    for (const char c : first)
        EXPECT_GE(c, 32);

    const std::string longest = "!~ 345678901234567890123456789";
    EXPECT_EQ(PassCipherDecode(PassCipherEncode(longest, key), key), longest);
    EXPECT_TRUE(PassCipherCanEncode(longest));
    EXPECT_FALSE(PassCipherCanEncode(longest + "0"));
    EXPECT_FALSE(PassCipherCanEncode("p\xC3\xA4")); // letters outside ASCII would all be enciphered alike
}

} // namespace
