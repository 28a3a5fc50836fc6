#include "file/config.h"

#include "file/files.h"
#include "file/paths.h"
#include "system/settings.h"

#include <filesystem>
#include <gtest/gtest.h>

TEST(Config, laterSourcesWin)
{
    const auto save = [](const char* name, std::string_view text)
    { ASSERT_TRUE(FILE_save(APP_getsavefolder() + "/" + name, text.data(), text.size())); };
    save("user.ini", "DEMO_MODE = 7\nCONFIG_TEST/A = 1\nCONFIG_TEST/B = 1");
    save("demo.ini", "CONFIG_TEST/C = 1\n?");

    CONFIG_load({"-CONFIG_TEST/B=2"});
    EXPECT_EQ(VAR_getint("SAVE_FOLDER_CREATE"), 1);
    EXPECT_EQ(VAR_getint("DEMO_MODE"), 7); // the game's own value is 0
    EXPECT_EQ(VAR_getint("CONFIG_TEST/A"), 1);
    EXPECT_EQ(VAR_getint("CONFIG_TEST/B"), 2);
    EXPECT_FALSE(VAR_exists("CONFIG_TEST/C"));

    EXPECT_TRUE(VAR_loadinifile(APP_getsavefolder() + "/user.ini"));
    EXPECT_EQ(VAR_getint("CONFIG_TEST/B"), 2);
    EXPECT_FALSE(VAR_loadinifile(APP_getsavefolder() + "/demo.ini"));
    EXPECT_FALSE(VAR_loadinifile(APP_getsavefolder() + "/absent.ini"));

    VAR_setcommandline({});
    for (const char* name : {"/user.ini", "/demo.ini"})
        std::filesystem::remove(APP_getsavefolder() + name);
}
