/*
 * Checks file requests that are known by a handle. A request is started, polled until it is no
 * longer pending, and then released, which hands over its result and ends the handle. Cancelling
 * ends the handle as well, but without a result. A block that ASYNCFILE_load made belongs to the
 * caller after the release.
 */
#include "file/requests.h"
#include "file/folder.h"
#include "system/memory.h"
#include "system/pack.h"
#include "system/threads.h"

#include <gtest/gtest.h>

// Also returns at once for a handle that is unknown, as that is not pending.
static void wait(AsyncFile handle)
{
    while (ASYNCFILE_status(handle) == AsyncStatus::pending)
        THREAD_sleep(1);
}

TEST(Requests, bringFilesAndPieces)
{
    const TestFolder folder;
    const std::string text(3000, 'r');
    // Packed on disk, but expected back unpacked.
    const std::string path = folder.write("text", PACK_encode(std::as_bytes(std::span(text))));
    folder.write("plain", "0123456789");

    void* block = nullptr;
    std::size_t size = 0;
    const AsyncFile whole = ASYNCFILE_load(path);
    wait(whole);
    ASSERT_TRUE(ASYNCFILE_release(whole, &block, &size));
    EXPECT_EQ(std::string_view(static_cast<char*>(block), size), text);
    MEM_free(block);
    EXPECT_EQ(ASYNCFILE_status(whole), AsyncStatus::unknown);
    EXPECT_FALSE(ASYNCFILE_release(whole, &block, &size));

    char buffer[4];
    struct Case
    {
        AsyncFile handle;
        std::string_view read;
    };
    // All share one buffer and may be done in any order, so only size and address are compared,
    // not the letters. From 10 bytes, 4 at place 8 give the last 2, and at place 10 none. A whole
    // file does not fit into 4 bytes and gives nothing.
    const Case cases[] = {
        {ASYNCFILE_read(folder.path("plain"), 3, buffer, 4), "3456"},
        {ASYNCFILE_read(folder.path("plain"), 8, buffer, 4), "89"},
        {ASYNCFILE_read(folder.path("plain"), 10, buffer, 4), ""},
        {ASYNCFILE_loadat(folder.path("plain"), buffer, 4), ""},
        {ASYNCFILE_load(folder.path("missing")), ""},
    };
    for (const Case& test : cases)
    {
        wait(test.handle);
        // A request that failed is released like any other and shows it by size 0 and a null
        // block.
        ASSERT_TRUE(ASYNCFILE_release(test.handle, &block, &size));
        EXPECT_EQ(size, test.read.size());
        EXPECT_EQ(block, test.read.empty() ? nullptr : buffer);
    }
}

TEST(Requests, endWhenCancelled)
{
    const TestFolder folder;
    const std::string path = folder.write("text", std::string(300'000, 'x'));
    std::vector<AsyncFile> open;
    for (int i = 0; i < 256; ++i)
    {
        // Gone at the end of each round, so after the cancel nothing may be written to it any
        // more.
        std::vector<char> buffer(300'000);
        open.push_back(i % 2 ? ASYNCFILE_load(path) : ASYNCFILE_loadat(path, buffer.data(), buffer.size()));
        // The sanitizer sees a read that goes on into the buffer.
        if (i % 2 == 0)
        {
            EXPECT_TRUE(ASYNCFILE_cancel(open.back()));
            EXPECT_FALSE(ASYNCFILE_cancel(open.back()));
        }
    }
    while (const AsyncFile more = ASYNCFILE_load(path))
        open.push_back(more);
    // The loop opened 256 and cancelled every second one, which leaves 128 in use. Another 128 fit
    // before a load gives 0, so 256 can be open at once and cancelled ones are free again.
    EXPECT_EQ(open.size(), 128u + 256u);
    for (const AsyncFile handle : open)
        ASYNCFILE_cancel(handle);
    wait(ASYNCFILE_read(path, 0, nullptr, 0)); // the device has done with them all
}
