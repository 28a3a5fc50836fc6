/*
 * Drives the AsynchLoader that get() hands out through requests, completions, releases and a main
 * archive. Requests wait in a queue, and their completions write into locals of the test, so those
 * must live until loadAll has returned. Memory that a completion or loadNow hands over goes back
 * with release; files fetched without a completion go back with releaseByName. The fixture shuts
 * the loader down after each test, because the next one uses the same object. Files, archives and
 * indexes are made anew in a TestFolder.
 */
#include "file/loader.h"
#include "file/files.h"
#include "file/folder.h"
#include "file/main_index.h"
#include "system/memory.h"
#include "system/pack.h"
#include "system/print.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

using System::AsynchLoader;
using Share = AsynchLoader::Share;

static std::span<const std::byte> bytes(const std::string& text)
{
    return std::as_bytes(std::span(text));
}

// Tells a failed load from an empty file: null gives "none", while a block of size 0 gives "".
static std::string textOf(void* data, std::size_t size)
{
    return data ? std::string(static_cast<char*>(data), size) : "none";
}

// Opening it for reading waits until the test opens it, too: so the worker stands still while the test asks
// for files.
class Gate
{
public:
    // A named pipe blocks whoever opens it for reading until somebody opens it for writing.
    explicit Gate(std::string path) : m_path(std::move(path)) { mkfifo(m_path.c_str(), 0600); }
    // Blocks in turn until the loader has opened the pipe, so it must only be called once the gate
    // has been requested. Closing without writing gives the reader an empty file.
    void open() const { std::ofstream(m_path).close(); }

private:
    std::string m_path;
};

class Loader : public testing::Test
{
protected:
    // Runs after the locals of the test body are gone. A test may have shut the loader down
    // already, so a second shutdown has to do no harm.
    ~Loader() override { loader.shutdown(); }

    AsynchLoader& loader = AsynchLoader::get();
};

// With the worker held at the gate, the requests pile up and their order depends on priority
// alone, not on how fast the worker is. Higher numbers go first, and equal ones in the order they
// were asked for.
TEST_F(Loader, servesByPriorityThenInOrder)
{
    const TestFolder folder;
    const Gate gate(folder.path("gate"));
    std::string order;
    const auto ask = [&](const std::string& name, int priority, Share share = Share::no)
    {
        loader.requestFile(
            "Test", folder.write(name, name), priority, 0,
            [&](void* data, std::size_t size, AsynchLoader::Handle)
            {
                order += textOf(data, size) + " ";
                loader.release(data);
            },
            share);
    };
    // Has the highest priority used here and is asked for first, so even "d" with its 10 comes
    // after it.
    loader.requestFile("Test", folder.path("gate"), 10, 0, nullptr);
    ask("a", 1);
    ask("b", 5);
    ask("c", 5);
    // The file does not exist yet; the ask for "shared" below writes it while the worker still
    // stands at the gate.
    loader.requestFile("Test", folder.path("shared"), 1, 0, nullptr, Share::yes);
    ask("d", 10);
    ask("shared", 7, Share::yes); // takes the one who has less haste along
    loader.update();
    EXPECT_EQ(order, "");
    gate.open();
    loader.loadAll();
    // "d" has 10, "shared" was raised from 1 to 7, "b" and "c" have 5 in the order asked, and "a"
    // has 1. The gate and the first request for "shared" have no completion and leave no trace.
    EXPECT_EQ(order, "d shared b c a ");
    // The completion gave back its own use; this gives back that of the request without one. The
    // name is found in any case.
    loader.releaseByName(folder.path("SHARED"));
    loader.releaseByName(folder.path("gate"));
    EXPECT_EQ(loader.pending(), 0u);
}

// Requests share one block if both allow it and path, scope and flags agree. Of the six, numbers
// 0, 1 and 5 do. Number 2 differs in its flags, 3 in its scope, and 4 wants a copy of its own,
// which makes four blocks.
TEST_F(Loader, sharesAmongThoseWhoOnlyRead)
{
    const TestFolder folder;
    const std::string path = folder.write("File.txt", "text");
    std::vector<void*> got;
    const auto ask = [&](const char* scope, std::uint32_t flags, Share share)
    {
        loader.requestFile(
            scope, path, 1, flags,
            [&](void* data, std::size_t, AsynchLoader::Handle) { got.push_back(data); }, share);
    };
    ask("Test", 0x100, Share::yes);
    ask("Test", 0x100, Share::yes);
    ask("Test", 0x400, Share::yes);
    ask("Other", 0x100, Share::yes);
    ask("Test", 0x100, Share::no);
    loader.loadAll();
    // Asked for after the others were loaded: a block still in use is shared as well, not only a
    // request that waits.
    ask("Test", 0x100, Share::yes);
    loader.loadAll();
    ASSERT_EQ(got.size(), 6u);
    EXPECT_EQ(std::set<void*>(got.begin(), got.end()).size(), 4u);
    EXPECT_EQ(got[0], got[1]);
    EXPECT_EQ(got[0], got[5]);

    // It stays until the last has given it back.
    loader.release(got[0]);
    loader.release(got[1]);
    // Two of the three users have released the block by now, so its 4 bytes must still be there
    // for the third.
    EXPECT_EQ(MEM_getsize(got[5]), 4u);
    for (int i = 2; i < 6; ++i)
        loader.release(got[i]);
    loader.release(got[5]); // releasing the same file once too often is only reported
}

// Own copies are fetched before and after the shared one, so that releaseByName cannot hit the
// right block just by taking the oldest or the newest.
TEST_F(Loader, releasesByNameWhatWasFetchedAndNobodysOwnCopy)
{
    const TestFolder folder;
    const std::string path = folder.write("file", "text");
    void* first = loader.loadNow("Test", path);
    loader.requestFile("Test", path, 1, 0, nullptr, Share::yes);
    loader.loadAll();
    void* last = loader.loadNow("Test", path);
    loader.releaseByName(path);
    for (void* own : {first, last})
    {
        EXPECT_EQ(MEM_getsize(own), 4u);
        loader.release(own);
    }
}

TEST_F(Loader, findsFilesInTheMainArchiveAndOutsideIt)
{
    const TestFolder folder;
    const std::string text(10'000, 't');
    std::vector<std::byte> damaged = PACK_encode(bytes(text));
    damaged.back() ^= std::byte{1};
    damaged.pop_back();
    const auto plain = bytes(text);
    const std::string archives[] = {
        folder.write("one.big", BIG_build(std::vector<ArchiveSource>{
                                    {"data/Plain.bin", {plain.begin(), plain.end()}}, {"data/empty", {}}})),
        folder.write("two.big",
                     BIG_build(std::vector<ArchiveSource>{{"data/cmn/packed.bin", PACK_encode(plain)},
                                                          {"data/damaged.bin", damaged}}))};
    const std::string index = folder.write("main.fat", MainIndex::build(archives));
    const std::string loose = folder.write("loose.bin", "loose");

    EXPECT_FALSE(loader.openMain(folder.path("missing.fat")));
    ASSERT_TRUE(loader.openMain(index));
    // Names are found in any case, with either slash, and without their leading "data/". A path to
    // a file outside the archives works too. "none" stands for a load that must fail.
    const std::pair<std::string, std::string> cases[] = {{"data\\PLAIN.bin", text},
                                                         {"plain.bin", text},
                                                         {"data/cmn/packed.bin", text},
                                                         {"empty", ""},
                                                         {loose, "loose"},
                                                         {"data/damaged.bin", "none"},
                                                         {"missing.bin", "none"},
                                                         {"data/data/none", "none"}};
    for (const auto& [name, content] : cases)
    {
        std::string got, gotNow, gotInto, gotShort;
        const auto into = [](std::string& to)
        { return [&](void* data, std::size_t size, AsynchLoader::Handle) { to = textOf(data, size); }; };
        loader.requestFile("Test", name, 1, 0,
                           [&](void* data, std::size_t size, AsynchLoader::Handle)
                           {
                               got = textOf(data, size);
                               loader.release(data);
                           });
        // At least one byte, so that an empty or missing file still comes with a real address for
        // its buffer.
        std::vector<std::byte> buffer(std::max<std::size_t>(loader.getFileSize(name), 1));
        loader.request(name, buffer.data(), buffer.size(), 1, into(gotInto));
        // Says there is room for 4 bytes only. "loose" with its 5 must fail, while the empty file
        // still succeeds. Where "none" is expected anyway, its own length of 4 keeps the
        // comparison below right.
        loader.request(name, buffer.data(), 4, 1, into(gotShort));
        loader.loadAll();
        std::size_t size = 0;
        void* data = loader.loadNow("Test", name, &size);
        EXPECT_EQ(textOf(data, size), content) << name;
        loader.release(data);
        EXPECT_EQ(got, content) << name;
        EXPECT_EQ(gotInto, content) << name;
        EXPECT_EQ(gotShort, content.size() > 4 ? "none" : content) << name;
        // Only the index is asked here, so the damaged file exists although it cannot be loaded.
        EXPECT_EQ(loader.fileExists(name), content != "none" || name == "data/damaged.bin") << name;
    }

    // Every cut of the index is refused, and no byte flipped in it leads outside.
    PRINT_enablechannel(PrintChannel::general, false);
    const std::string whole = *FILE_readtext(index);
    for (std::size_t size = 0; size < whole.size(); ++size)
        EXPECT_EQ(MainIndex::open(folder.write("cut.fat", whole.substr(0, size))), nullptr) << size;
    // Flips one bit in each byte, bit 0 in byte 0, bit 1 in byte 1 and again bit 0 in byte 8. The
    // index may open or not; if it does, the known names are looked up and unpacked. The results
    // are not compared, as only a read outside the data would be an error.
    for (std::size_t i = 0; i < whole.size(); ++i)
    {
        std::string flipped = whole;
        flipped[i] ^= char(1 << i % 8);
        if (const auto opened = MainIndex::open(folder.write("flipped.fat", flipped)))
            for (const auto& [name, content] : cases)
                if (const MainFile* file = opened->find(name))
                    opened->file(*file, name).unpacked();
    }
    PRINT_enablechannel(PrintChannel::general, true);
    // What is left in cut.fat is the index without its last byte. The failed open also drops the
    // main archive opened before, so its files are no longer found.
    EXPECT_FALSE(loader.openMain(folder.path("cut.fat")));
    EXPECT_FALSE(loader.fileExists("data/plain.bin"));
}

TEST_F(Loader, loadsAllThatCompletionsAskFor)
{
    const TestFolder folder;
    const std::string path = folder.write("file", "x");
    int left = 50;
    // Declared before it is set, so that the lambda can pass itself on. It holds its captures by
    // reference and has to outlive the loads it asks for.
    std::function<void(void*, std::size_t, AsynchLoader::Handle)> again;
    again = [&](void* data, std::size_t, AsynchLoader::Handle)
    {
        EXPECT_TRUE(data);
        loader.release(data);
        // Counts 50 completions: the first request and 49 made from within a completion, all of
        // which the one loadAll has to serve.
        if (--left)
            loader.requestFile("Test", path, 1, 0, again);
    };
    loader.requestFile("Test", path, 1, 0, again);
    loader.loadAll();
    EXPECT_EQ(left, 0);

    // A completion that requests the same file again and again is refused in the end, and other requests
    // still succeed.
    bool other = false, refused = false;
    again = [&](void* data, std::size_t, AsynchLoader::Handle)
    {
        // Null data is the refusal that ends the chain. It goes to release all the same, which has
        // to accept null.
        refused = !data;
        loader.release(data);
        if (!refused)
            loader.requestFile("Test", path, 10, 0, again);
    };
    loader.requestFile("Test", path, 10, 0, again);
    // Has less priority than the chain, so it would wait for good if the chain were never refused.
    loader.requestFile("Test", path, 1, 0,
                       [&](void* data, std::size_t, AsynchLoader::Handle)
                       {
                           other = data;
                           loader.release(data);
                       });
    loader.loadAll();
    EXPECT_TRUE(refused);
    EXPECT_TRUE(other);

    loader.requestFile("Test", path, 1, 0, again);
    loader.shutdown();
    EXPECT_EQ(loader.pending(), 0u);
}
