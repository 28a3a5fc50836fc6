/*
 * Tests saving from the bottom up: the store, which writes, lists, loads and deletes single files,
 * and above it the profile manager, the status list and GUIO, which decide what has to be written
 * and keep the last problem. Files are written in the background, so a test calls
 * SAVE_waitForWrites before it looks at the disk or at the problem. Each test has a SaveFolder,
 * whose destructor waits for writes still under way and then resets these global objects.
 */
#include "save/store.h"

#include "save_folder.h"
#include "shell/requests/handlers.h"

#include <sys/stat.h>

static SaveImage image(SaveType type, std::u16string_view title, std::size_t size)
{
    SaveImage made{type, WideString(title), 0x1234567890ABCDEF, std::vector<std::byte>(size)};
    // The bytes count up by 7 and wrap at 256, so byte 37 is 259 - 256 = 3. Shifted or missing
    // content is noticed, and two images of one size have equal content whatever their titles.
    for (std::size_t i = 0; i < size; ++i)
        made.content[i] = std::byte(i * 7);
    return made;
}

TEST(SaveStore, listsLoadsReplacesAndDeletesFiles)
{
    const SaveFolder folder;
    EXPECT_TRUE(SAVE_list().empty());
    const std::string name = SAVE_findFreeName("profile");
    SAVE_writeInBackground(name, image(SaveType::profile, u"Äda", 300),
                           [](bool written) { EXPECT_TRUE(written); });
    EXPECT_NE(SAVE_findFreeName("profile"), name); // whether it is on the disk already or not
    SAVE_waitForWrites();
    // Shorter than the first version, 200 bytes after 300, so that a remainder of the old file
    // would show in the content compared below.
    ASSERT_TRUE(SAVE_write(name, image(SaveType::profile, u"Äda und ihr viel zu langer Titel", 200)));

    const std::vector<SavedFile> files = SAVE_list();
    ASSERT_EQ(files.size(), 1u);
    // The title is cut after 29 characters, which does not make the file count as damaged.
    EXPECT_EQ(files[0].title, u"Äda und ihr viel zu langer Ti");
    EXPECT_FALSE(files[0].damaged);
    const auto loaded = SAVE_load(files[0].name);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->id, 0x1234567890ABCDEFu);
    EXPECT_EQ(loaded->content, image(SaveType::profile, u"", 200).content);

    // The name would lead out of the save folder.
    EXPECT_FALSE(SAVE_write("../escaped", *loaded));
    EXPECT_TRUE(SAVE_delete(name));
    EXPECT_FALSE(SAVE_load(name));
}

TEST(SaveStore, refusesDamagedFilesByTheirHeaders)
{
    const SaveFolder folder;
    folder.write("save/user/profile3", "not a profile");
    folder.write("save/user/notes.txt", "not ours");
    constexpr std::uintmax_t kMoreThanMemory = std::uintmax_t(1) << 40;
    // The file claims a size of 2^40 bytes. Anything that reads files whole in order to list them
    // would fail here.
    std::filesystem::resize_file(folder.write("save/user/profile4", "no profile either"), kMoreThanMemory);
    // Opening a named pipe for reading normally blocks until somebody writes to it, so the store
    // must not open it like a regular file.
    mkfifo(folder.path("save/user/profile5").c_str(), 0600);
    const std::vector<SavedFile> files = SAVE_list();
    // The three files named like profiles are listed, though damaged; notes.txt is not listed at
    // all.
    ASSERT_EQ(files.size(), 3u);
    for (const SavedFile& file : files)
    {
        EXPECT_TRUE(file.damaged) << file.name;
        EXPECT_FALSE(SAVE_load(file.name)) << file.name;
    }
}

TEST(SavedFiles, writesOnlyWhatHasChangedAndReportsFailure)
{
    const SaveFolder folder;
    auto& manager = GUI::ProfileManager::Get();
    auto& status = GUI::GuioStatus::Get();
    auto& guio = GUI::GUIO::Get();
    for (const char* name : {"Ada", "Bo"})
    {
        GUI::UserProfile profile;
        profile.SetName(name);
        ASSERT_TRUE(manager.AddOrUpdate(profile));
        // The manager holds the profile, while the status entry, tied to it by the id, says
        // whether its file is up to date.
        status.AddEntry(SaveType::profile, {}, profile.name, profile.id);
    }
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::none);
    ASSERT_EQ(SAVE_list().size(), 2u);

    // The folder cannot be written: the old file stays, and the profile is still marked.
    std::filesystem::rename(folder.path("save/user"), folder.path("save/kept"));
    // A plain file now stands where the folder should be, so no save can be created below it.
    folder.write("save/user", "in the way");
    manager.Current()->AddMatchResult({.userGoals = 3});
    guio.UpdateProfileEntry();
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::notWritten);
    // The failed write must not set the mark, because the next SaveChanges goes by it. That call,
    // once the folder is back, writes the profile without a further change.
    EXPECT_FALSE(status.FindById(manager.Current()->id)->current);

    std::filesystem::remove(folder.path("save/user"));
    std::filesystem::rename(folder.path("save/kept"), folder.path("save/user"));
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::none);
    // Fetched before the status list is emptied, as the list is what knows the file name.
    const std::string saved = status.FindById(manager.Current()->id)->fileName;
    // With both lists empty, whatever is found afterwards can only come from the file. The 3 goals
    // prove that the second attempt wrote the result.
    manager = {};
    status = {};
    ASSERT_TRUE(guio.LoadFile(saved));
    ASSERT_EQ(manager.Profiles().size(), 1u);
    EXPECT_EQ(manager.Profiles()[0].name, u"Bo");
    EXPECT_EQ(manager.Profiles()[0].statistics.bestWin.userGoals, 3);
}

TEST(SavedFiles, bringBackTheirOptionsAndRememberWhoPlayedLast)
{
    const SaveFolder folder;
    auto& manager = GUI::ProfileManager::Get();
    // Both profiles are saved with a half length of 6. Bo was added last and is the current one,
    // in the file profile1.
    VAR_setint("OPTIONS/HALF_LENGTH", 6);
    KIVINTEGRATION_doCommand("set_profile", "profileName=Ada");
    KIVINTEGRATION_doCommand("set_profile", "profileName=Bo");
    KIVINTEGRATION_doCommand("loadsave_autosave", "");
    SAVE_waitForWrites();

    // Bo's file is loaded once more: it counts, and not what has been set since.
    VAR_setint("OPTIONS/HALF_LENGTH", 10);
    KIVINTEGRATION_doCommand("loadsave_load", "type=0&file=profile1");
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 6);

    // Both sides of a change of profile are saved: Bo's options, and that Ada plays.
    VAR_setint("OPTIONS/HALF_LENGTH", 8);
    KIVINTEGRATION_doCommand("loadsave_load", "type=0&file=profile0");
    KIVINTEGRATION_doCommand("loadsave_autosave", "");
    KIVINTEGRATION_doCommand("loadsave_autoload", "");
    EXPECT_EQ(manager.Current()->name, u"Ada");
    // Ada's own 6 is back. The 8 was set while Bo played and went into his profile, where the next
    // request finds it.
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 6);
    KIVINTEGRATION_doCommand("set_active_profile", "activeProfile=1");
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 8);
    VAR_unset("OPTIONS/HALF_LENGTH");
}

TEST(SavedFiles, areOnlyLoadedAndDeletedAsWhatTheyAre)
{
    const SaveFolder folder;
    auto& guio = GUI::GUIO::Get();
    // One file for each type, named with the stem of its format and the number of the type.
    const auto name = [](int type)
    { return std::string(SAVE_findFormat(SaveType(type))->fileStem) + std::to_string(type); };
    const auto ask = [&](const char* command, int file, const std::string& type)
    { KIVINTEGRATION_doCommand(command, type + "file=" + name(file)); };
    constexpr int kTypes = int(SaveType::count);
    for (int type = 0; type < kTypes; ++type)
        ASSERT_TRUE(SAVE_write(name(type), image(SaveType(type), u"Ada", 10)));

    // Asks for each file under every wrong type, including -1, which is no type. A refused
    // deletion must leave the file there, so the number of files is checked after each pair of
    // requests.
    for (int file = 0; file < kTypes; ++file)
        for (int type = -1; type <= kTypes; ++type)
        {
            if (type == file)
                continue;
            // The last round names no type at all.
            const std::string argument = type < kTypes ? "type=" + std::to_string(type) + "&" : "";
            ask("loadsave_delete", file, argument);
            EXPECT_EQ(guio.problem, GUI::SaveProblem::notDeleted) << file << argument;
            ask("loadsave_load", file, argument);
            EXPECT_EQ(guio.problem, GUI::SaveProblem::refused) << file << argument;
            EXPECT_EQ(SAVE_list().size(), std::size_t(kTypes)) << file << argument;
        }
    for (int type = 0; type < kTypes; ++type)
    {
        // Under its own type each file goes. After type 0 there are kTypes - 1 left, and after the
        // last none.
        ask("loadsave_delete", type, "type=" + std::to_string(type) + "&");
        EXPECT_EQ(guio.problem, GUI::SaveProblem::none);
        EXPECT_EQ(SAVE_list().size(), std::size_t(kTypes - 1 - type));
    }
}

TEST(SavedFiles, keepAProblemUntilItIsTold)
{
    const SaveFolder folder;
    auto& manager = GUI::ProfileManager::Get();
    KIVINTEGRATION_doCommand("set_profile", "profileName=Ada");
    KIVINTEGRATION_doCommand("set_profile", "profileName=Bo");
    KIVINTEGRATION_doCommand("loadsave_autosave", "");
    SAVE_waitForWrites();

    // Ada's file cannot be deleted, so Bo must not take the name.
    std::filesystem::remove(folder.path("save/user/profile0"));
    // The name now belongs to a directory with something in it, which cannot be removed the way a
    // file is.
    folder.write("save/user/profile0/in the way", "");
    // The index counts from 1, so this would rename Bo to Ada and replace her profile, whose file
    // would have to go first. As that fails, both profiles stay as they were.
    KIVINTEGRATION_doCommand("data_userprofile", "profileindex=2&profilename=Ada");
    KIVINTEGRATION_doCommand("loadsave_autosave", "");
    EXPECT_EQ(manager.Profiles().size(), 2u);
    EXPECT_EQ(manager.Profiles()[1].name, u"Bo");
    // The autosave in between did not wipe out the problem. It is cleared once the dialog that
    // tells it returns.
    EXPECT_EQ(GUI::GUIO::Get().problem, GUI::SaveProblem::notDeleted);
    KIVINTEGRATION_doCommand("load_save_dialog_return", "");
    EXPECT_EQ(GUI::GUIO::Get().problem, GUI::SaveProblem::none);
}
