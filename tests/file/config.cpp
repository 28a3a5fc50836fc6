/*
 * Writes settings files into the save folder, loads the configuration and checks which value wins
 * and what is reported. Settings are shared by the whole program, so the tests remove their files
 * and clear the command line afterwards.
 */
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
    save("user.ini", "DEMO_MODE = 1\nCONFIG_TEST/A = 1\nCONFIG_TEST/B = 1");
    save("demo.ini", "CONFIG_TEST/C = 1\n?");

    // B is 1 in user.ini and 2 here, and the command line wins. The leading dash is not part of
    // the name.
    CONFIG_load({"-CONFIG_TEST/B=2"});
    EXPECT_EQ(VAR_getint("SAVE_FOLDER_CREATE"), 1);
    EXPECT_EQ(VAR_getint("DEMO_MODE"), 1); // the game's own value is 0
    EXPECT_EQ(VAR_getint("CONFIG_TEST/A"), 1);
    EXPECT_EQ(VAR_getint("CONFIG_TEST/B"), 2);
    EXPECT_FALSE(VAR_exists("CONFIG_TEST/C"));

    // Loading the file once more does not bring back B = 1: the command line outranks files that
    // are read after it.
    EXPECT_TRUE(VAR_loadinifile(APP_getsavefolder() + "/user.ini"));
    EXPECT_EQ(VAR_getint("CONFIG_TEST/B"), 2);
    // The "?" cannot be read as a setting, so the result is false, as for an absent file.
    EXPECT_FALSE(VAR_loadinifile(APP_getsavefolder() + "/demo.ini"));
    EXPECT_FALSE(VAR_loadinifile(APP_getsavefolder() + "/absent.ini"));

    VAR_setcommandline({});
    for (const char* name : {"/user.ini", "/demo.ini"})
        std::filesystem::remove(APP_getsavefolder() + name);
}

TEST(Config, badValuesAndLinesAreReportedAndIgnored)
{
    const std::string file = APP_getsavefolder() + "/user.ini";
    const std::string_view text = "SKIP_BE = 2\n; my settings\nAUTO_EXIT = 5\nSKIP_FEE = 1\n"
                                  "[DISPLAY\nAUTO_EXIT = 6\n[DISPLAY]\nWIDTH = 999";
    ASSERT_TRUE(FILE_save(file, text.data(), text.size()));

    testing::internal::CaptureStdout();
    CONFIG_load({"skip_fee", "AUTO_EXIT=soon", "SKIP_FE=0.5", "INPUT_PLAY=7"});
    const std::string log = testing::internal::GetCapturedStdout();
    // SKIP_FEE in the file and skip_fee on the command line are the same unknown name.
    EXPECT_EQ(std::ranges::count(log, '\n'), 7) << log; // the unknown name only once
    for (const char* fault : {"user.ini:1: SKIP_BE = 2 is not within 0..1", "user.ini:2 ", "user.ini:5 "})
        EXPECT_NE(log.find(fault), std::string::npos) << fault;
    EXPECT_EQ(VAR_getint("SKIP_BE"), 0);
    // The value "soon" does not replace the 5 from the file. Nor does the 6, because it follows a
    // section line without its closing bracket.
    EXPECT_EQ(VAR_getint("AUTO_EXIT"), 5);
    EXPECT_EQ(VAR_getint("DISPLAY/WIDTH"), 999);
    EXPECT_EQ(VAR_getfloat("SKIP_FE"), 0);
    EXPECT_FALSE(VAR_exists("INPUT_PLAY"));

    std::filesystem::remove(file);
    // Comes after the removal, since loading would otherwise read the bad file again.
    CONFIG_load({});
}
