/*
 * Exercises reading, writing and finding files on disk and inside archives, where "|" in a path
 * steps into an archive. The tests work in a TestFolder and compare contents, sizes and found
 * names with what they wrote. One test runs threads that replace a file while it is read, and the
 * last one follows packed members through archives that are packed themselves.
 */
#include "file/files.h"
#include "file/archive.h"
#include "file/folder.h"
#include "system/memory.h"
#include "system/pack.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

static std::vector<std::byte> bytes(std::string_view text)
{
    const auto data = std::as_bytes(std::span(text));
    return {data.begin(), data.end()};
}

TEST(Files, areWrittenAndRead)
{
    const TestFolder folder;
    const std::string path = folder.path("log.txt");
    EXPECT_EQ(FILE_open(path), nullptr);
    // The order matters: write starts the file afresh and append adds to it, which gives the line
    // twice.
    for (const FileMode mode : {FileMode::write, FileMode::append})
    {
        FileHandle* file = FILE_open(path, mode);
        ASSERT_TRUE(file);
        EXPECT_EQ(FILE_print(file, "%d and ", 11), 7);
        EXPECT_EQ(FILE_write(file, "more\n", 5), 5u);
        EXPECT_TRUE(FILE_close(file));
    }
    EXPECT_EQ(FILE_readtext(path), "11 and more\n11 and more\n");

    FileHandle* file = FILE_open(path);
    // Zeroed, so that three characters read into it end in a null for the string comparison.
    char text[8] = {};
    EXPECT_EQ(FILE_read(file, text, 3), 3u);
    EXPECT_EQ(FILE_read(file, text, 3), 3u);
    EXPECT_STREQ(text, "and");
    char rest[20];
    // The file has 24 bytes and 6 are read already, so 18 come back although 20 were asked for.
    EXPECT_EQ(FILE_read(file, rest, 20), 18u);
    EXPECT_TRUE(FILE_close(file));

    EXPECT_TRUE(FILE_save(path, "new", 3));
    EXPECT_EQ(FILE_readtext(path), "new");
    EXPECT_FALSE(FILE_save(folder.path("missing/file"), "new", 3));
    EXPECT_FALSE(FILE_save(std::string(600, 'x'), "new", 3));
    // A path of nothing but archive steps must simply be answered with false, however deep it
    // goes.
    EXPECT_FALSE(FILE_exists(std::string(100'000, '|')));
    // Names come without their folder. That log.txt stands alone also shows that saving leaves no
    // helper files behind.
    EXPECT_EQ(FILE_find(folder.path("*")), std::vector<std::string>{"log.txt"});

    ASSERT_EQ(mkfifo(folder.path("user.ini").c_str(), 0600), 0);
    EXPECT_FALSE(FILE_readtext(folder.path("user.ini"))); // and does not wait for somebody who writes
}

TEST(Files, areReadWholeWhileTheyAreReplaced)
{
    const TestFolder folder;
    const std::string path = folder.path("saved"), texts[] = {"short", std::string(10'000, 'l')};
    ASSERT_TRUE(FILE_save(path, texts[0].data(), texts[0].size()));
    // Counts the threads still saving; the reader goes on until both are done.
    std::atomic<int> saving = 2;
    const auto save = [&]
    {
        for (int i = 0; i < 300; ++i)
            FILE_save(path, texts[i % 2].data(), texts[i % 2].size());
        --saving;
    };
    // Two writers share one path, so their saves can collide with each other as well as with the
    // reader.
    std::thread writer(save), other(save);
    int cut = 0;
    while (saving)
    {
        const auto text = FILE_readtext(path);
        // A failed read counts as a fault too, since an empty optional equals neither text. The
        // file exists before the threads start, so it must be readable throughout.
        cut += text != texts[0] && text != texts[1];
    }
    writer.join();
    other.join();
    EXPECT_EQ(cut, 0);
}

TEST(Files, areFoundByPattern)
{
    const TestFolder folder;
    const std::string name(100, 'a');
    folder.write(name, bytes("1"));
    // Forty stars followed by a letter that is not there would keep a matcher that tries all
    // combinations busy practically for ever.
    std::string manyStars;
    for (int i = 0; i < 40; ++i)
        manyStars += "a*";
    const std::pair<std::string, bool> kPatterns[] = {
        {"*", true},   {"a*", true},       {"*a", true},       {"*?a?*", true},
        {"b*", false}, {"*b", false},      {manyStars, true},  {manyStars + "b", false},
        {name, true},  {name + "*", true}, {name + "?", false}};
    for (const auto& [pattern, fits] : kPatterns)
        EXPECT_EQ(FILE_find(folder.path(pattern)).size(), fits) << pattern;
}

TEST(Files, areFoundInArchivesInsideArchives)
{
    const TestFolder folder;
    const std::string text(5000, 'v');
    const auto inner = BIG_build(std::vector<ArchiveSource>{
        {"Text.txt", bytes(text)}, {"packed.txt", PACK_encode(bytes(text))}, {"sub/other.txt", bytes("1")}});
    // The same inner archive is stored plainly, packed, and cut to its first 40 bytes.
    const std::string outer = folder.write(
        "outer.big",
        BIG_build(std::vector<ArchiveSource>{{"plain.big", inner},
                                             {"packed.big", PACK_encode(inner)},
                                             {"cut.big", std::vector(inner.begin(), inner.begin() + 40)}}));
    for (const std::string archive : {"|plain.big", "|PACKED.big"})
        for (const std::string member : {"|text.txt", "|packed.txt"})
        {
            const std::string path = outer + archive + member;
            EXPECT_TRUE(FILE_exists(path));
            // The size is that of the unpacked text, even if the member, its archive or both are
            // packed.
            EXPECT_EQ(FILE_sizeof(path), 5000);
            EXPECT_EQ(FILE_readtext(path), text);
        }
    EXPECT_EQ(FILE_find(outer + "|plain.big|T*.T?T"), std::vector<std::string>{"Text.txt"});
    EXPECT_EQ(FILE_find(outer + "|plain.big|sub/*"), std::vector<std::string>{"sub/other.txt"});
    for (const std::string wrong : {"|plain.big|none", "|none|text.txt", "|cut.big|text.txt"})
        EXPECT_FALSE(FILE_exists(outer + wrong)) << wrong;

    // By name alone while the archive is open.
    EXPECT_FALSE(FILE_exists("packed.txt"));
    const StoredArchive* archive = APP_openresolved(outer + "|packed.big");
    // Loaded while the archive is open but compared after it is closed, so the data must be a copy
    // of its own. The three extra bytes are zero and not counted in size, and the caller frees the
    // block.
    const LoadedFile loaded = APP_loadfile("Test", "packed.txt", {.extraBytes = 3});
    FILE_closebig(archive);
    EXPECT_FALSE(FILE_exists("packed.txt"));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(std::string(static_cast<char*>(loaded.data), loaded.size + 3), text + std::string(3, '\0'));
    MEM_free(loaded.data);

    // An archive that was made anew is read anew.
    folder.write("outer.big", BIG_build(std::vector<ArchiveSource>{{"fresh", bytes("1")}}));
    EXPECT_TRUE(FILE_exists(outer + "|fresh"));

    // One byte less than the unpacked text needs: loading fails instead of cutting the text short.
    std::vector<std::byte> small(4999);
    folder.write("alone", PACK_encode(bytes(text)));
    EXPECT_FALSE(APP_loadintobuffer(folder.path("alone"), small));
}
