// Nothing stands here yet but the proof that the tests run.
#include <gtest/gtest.h>
TEST(House, stands)
{
    EXPECT_TRUE(true);
}
