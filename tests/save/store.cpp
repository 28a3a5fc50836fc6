#include "save/store.h"

#include "save_folder.h"

static SaveImage image(SaveType type, std::u16string_view title, std::size_t size)
{
    SaveImage made{type, WideString(title), 0x1234567890ABCDEF, std::vector<std::byte>(size)};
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
    ASSERT_TRUE(SAVE_write(name, image(SaveType::profile, u"Äda und ihr viel zu langer Titel", 200)));

    const std::vector<SavedFile> files = SAVE_list();
    ASSERT_EQ(files.size(), 1u);
    EXPECT_EQ(files[0].title, u"Äda und ihr viel zu langer Ti");
    EXPECT_FALSE(files[0].damaged);
    const auto loaded = SAVE_load(files[0].name);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->id, 0x1234567890ABCDEFu);
    EXPECT_EQ(loaded->content, image(SaveType::profile, u"", 200).content);

    EXPECT_FALSE(SAVE_write("../escaped", *loaded));
    EXPECT_TRUE(SAVE_delete(name));
    EXPECT_FALSE(SAVE_load(name));
}

TEST(SaveStore, listsDamagedFilesAsSuch)
{
    const SaveFolder folder;
    folder.write("save/user/profile3", "not a profile");
    folder.write("save/user/notes.txt", "not ours");
    ASSERT_EQ(SAVE_list().size(), 1u);
    EXPECT_TRUE(SAVE_list()[0].damaged);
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
        status.AddEntry(SaveType::profile, {}, profile.name, profile.id);
    }
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::none);
    ASSERT_EQ(SAVE_list().size(), 2u);

    // The folder cannot be written: the old file stays, and the profile is still marked.
    std::filesystem::rename(folder.path("save/user"), folder.path("save/kept"));
    folder.write("save/user", "in the way");
    manager.Current()->AddMatchResult({.userGoals = 3});
    guio.UpdateProfileEntry();
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::notWritten);
    EXPECT_FALSE(status.FindById(manager.Current()->id)->current);

    std::filesystem::remove(folder.path("save/user"));
    std::filesystem::rename(folder.path("save/kept"), folder.path("save/user"));
    guio.SaveChanges();
    SAVE_waitForWrites();
    EXPECT_EQ(guio.problem, GUI::SaveProblem::none);
    const std::string saved = status.FindById(manager.Current()->id)->fileName;
    manager = {};
    status = {};
    ASSERT_TRUE(guio.LoadFile(saved));
    ASSERT_EQ(manager.Profiles().size(), 1u);
    EXPECT_EQ(manager.Profiles()[0].name, u"Bo");
    EXPECT_EQ(manager.Profiles()[0].statistics.bestWin.userGoals, 3);
}
