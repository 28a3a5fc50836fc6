#include "file/paths.h"
#include "file/folder.h"
#include "platform/folders.h"

#include <gtest/gtest.h>

TEST(Paths, are_found_in_any_case_below_the_install_folder)
{
    const TestFolder folder(PLATFORM_installFolder());
    folder.write("Data/Cmn/Ini.BIG", "x");
    const std::string top = PLATFORM_installFolder() + "/" + folder.name();

    const std::pair<std::string, std::string> cases[] = {
        {"/Data/Cmn/Ini.BIG", "/Data/Cmn/Ini.BIG"},
        {"\\data\\cmn\\INI.big", "/Data/Cmn/Ini.BIG"},
        {"/DATA/new/File.txt", "/Data/new/File.txt"},
    };
    for (const auto& [asked, found] : cases)
        EXPECT_EQ(std::filesystem::absolute(APP_resolvepath(folder.name() + asked)), top + found);

    // A file that appears right after a look is found by the next.
    folder.write("Data/NEW/other.txt", "x");
    EXPECT_EQ(APP_resolvepath(folder.name() + "/data/new/OTHER.TXT"), top + "/Data/NEW/other.txt");

    EXPECT_EQ(APP_resolvepath(top + "/nowhere"), top + "/nowhere");
    EXPECT_EQ(APP_resolvepath("some.big|Member"), "some.big|Member");
    EXPECT_EQ(APP_resolvepath(std::string(521, 'a')), "");
    EXPECT_EQ(APP_resolvepath(std::string_view("a\0b", 3)), "");
}
