/*
 * Checks how names are turned into paths, first for files below the install folder and then for
 * files in the save folder. The first test lays out real files and asks for them in other
 * spellings. The second sets SAVE_FOLDER, which both APP_getsavefolder and APP_savepath go by, and
 * must unset it at the end, because the variable outlives the test. In both, an empty path means
 * the name was refused.
 */
#include "file/paths.h"
#include "file/folder.h"
#include "platform/folders.h"
#include "system/settings.h"

#include <gtest/gtest.h>

TEST(Paths, areFoundInAnyCaseBelowTheInstallFolder)
{
    // Lies in the install folder, since names without a root are looked up from there.
    const TestFolder folder(PLATFORM_installFolder());
    folder.write("Data/Cmn/Ini.BIG", "x");
    const std::string top = PLATFORM_installFolder() + "/" + folder.name();

    // The part that exists takes its spelling from the disk, and the rest stays as asked:
    // "/DATA/new/File.txt" becomes "/Data/new/File.txt", as there is no "new" yet.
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
    // The length of 3 keeps the zero byte and the "b" in the name; without it the view would end
    // after "a".
    EXPECT_EQ(APP_resolvepath(std::string_view("a\0b", 3)), "");
}

TEST(Paths, fromOthersStayInTheSaveFolder)
{
    const TestFolder folder;
    VAR_setstring("SAVE_FOLDER", folder.path("saves/"));
    const std::string top = folder.path("saves");
    // Asking for the folder also creates it, and the slash at the end of the setting is dropped.
    EXPECT_EQ(APP_getsavefolder(), top);
    EXPECT_TRUE(std::filesystem::is_directory(top));

    struct Case
    {
        std::string folder, name, path;
    };
    // The folder may have several levels and either slash, but the name must be a single part:
    // "a\\b" is refused as a name, "user\\ditty" is fine as a folder. Only ".." itself is refused,
    // not a name that begins with it.
    const Case cases[] = {
        {"", "career 1.sav", top + "/career 1.sav"},
        {"user/ditty/", "song.asf", top + "/user/ditty/song.asf"},
        {"user\\ditty", "..song", top + "/user/ditty/..song"},
        {"", "", ""},
        {"", "..", ""},
        {"", "../x", ""},
        {"", "a\\b", ""},
        {"", "/etc/passwd", ""},
        {"", "a.big|b", ""},
        {"", "a\nb", ""},
        {"..", "x", ""},
        {"/user", "x", ""},
        {"", std::string(256, 'n'), ""},
    };
    for (const Case& test : cases)
        EXPECT_EQ(APP_savepath(test.folder, test.name), test.path) << test.folder << " " << test.name;

    VAR_setstring("SAVE_FOLDER", "here");
    EXPECT_EQ(APP_getsavefolder(), (std::filesystem::current_path() / "here").string());
    // A relative setting counts from the current folder, outside the TestFolder, so nothing else
    // would remove this one.
    std::filesystem::remove("here");
    VAR_unset("SAVE_FOLDER");
}
