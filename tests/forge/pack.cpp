/*
 * Runs the "pack" format on a temporary folder and reads the files back through the index it
 * writes. The folder is source and target at once, as the format packs what earlier builds have
 * left under data. The test packs three times: at first, again with nothing changed, and after one
 * file was changed and another removed.
 */
#include "file/folder.h"
#include "file/main_index.h"
#include "forge/forge.h"

#include <gtest/gtest.h>

TEST(ForgePack, followsWhatTheBuildMade)
{
    const TestFolder folder;
    const auto pack = [&]
    {
        const auto format = std::ranges::find(Forge::formats(), "pack", &Forge::Format::name);
        (*format)->build(Forge::Place(folder.path(""), folder.path("")));
        // The time of the index serves as the sign of work done: if it stays the same, the
        // archives were not written again.
        return std::filesystem::last_write_time(folder.path("data/vorn.fat"));
    };
    const auto contentOf = [&](const std::string& name) -> std::string
    {
        // The index is opened anew for each question, since a pack in between may have replaced
        // it.
        const auto index = MainIndex::open(folder.path("data/vorn.fat"));
        const MainFile* entry = index->find(name);
        if (!entry)
            return "none";
        std::string text(entry->size, '\0');
        EXPECT_TRUE(index->file(*entry, name).read(std::as_writable_bytes(std::span(text))));
        return text;
    };

    folder.write("data/Top.bin", "top");
    folder.write("data/cmn/be/long.txt", std::string(1000, 'l'));
    folder.write("data/gui/old.big", "old");
    folder.write("data/audio/song.asf", "song");
    const auto first = pack();
    // A file directly in data is found without the folder and in small letters, while those in
    // deeper folders keep their path from data on.
    EXPECT_EQ(contentOf("top.bin"), "top");
    EXPECT_EQ(contentOf("data/cmn/be/long.txt"), std::string(1000, 'l'));
    EXPECT_EQ(contentOf("data/gui/old.big"), "old");
    EXPECT_EQ(contentOf("data/audio/song.asf"), "none");
    // A thousand equal letters take less than 200 bytes, so the archive is compressed.
    EXPECT_LT(std::filesystem::file_size(folder.path("data/vorn-cmn.big")), 200u);
    EXPECT_EQ(pack(), first); // nothing to do

    folder.write("data/cmn/be/long.txt", "short");
    std::filesystem::remove(folder.path("data/gui/old.big"));
    pack();
    EXPECT_EQ(contentOf("data/cmn/be/long.txt"), "short");
    EXPECT_EQ(contentOf("data/gui/old.big"), "none");
    // Its only file is gone, and the archive must go with it: an old one left behind would still
    // hold the removed file.
    EXPECT_FALSE(std::filesystem::exists(folder.path("data/vorn-gui.big")));
}
