/*
 * Claims one name three times in a single process: the first succeeds, and both refused claims
 * together leave one notice, which reading clears.
 */
#include "platform/instance.h"
#include "platform/files.h"

#include <gtest/gtest.h>

TEST(Instance, theFirstKeepsTheNameAndHearsOfOthers)
{
    const std::string name = "test " + std::to_string(PLATFORM_processId());
    EXPECT_TRUE(INSTANCE_claim(name));
    EXPECT_FALSE(INSTANCE_wasCalled());
    EXPECT_FALSE(INSTANCE_claim(name));
    EXPECT_FALSE(INSTANCE_claim(name));
    EXPECT_TRUE(INSTANCE_wasCalled());
    EXPECT_FALSE(INSTANCE_wasCalled());
}
