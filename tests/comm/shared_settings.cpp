#include "comm/shared_settings.h"

#include "file/config.h"
#include "system/settings.h"

#include <gtest/gtest.h>

TEST(SharedSettings, areTheHostsUntilTheyAreRestored)
{
    CONFIG_load({});
    VAR_setint("OPTIONS/HALF_LENGTH", 3);
    const std::string hosts = SHAREDSETTINGS_describe();
    VAR_setint("OPTIONS/HALF_LENGTH", 9);
    SHAREDSETTINGS_follow(hosts);
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 3);
    SHAREDSETTINGS_restore();
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 9);
    CONFIG_load({});
}
