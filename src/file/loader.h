// The game's way to its data: files are read and unpacked in the background, shared between all who ask for
// them, and handed over on the main thread at one place in the frame. All calls are the main thread's; none
// of them waits for the disk, except loadNow, loadAll, and questions about files that are not in the main
// archive.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

namespace System
{

class AsynchLoader
{
public:
    using Handle = std::uint32_t; // 0 is none
    // Runs on the main thread. `data` is null when the file is missing or damaged; otherwise the receiver
    // owns one reference and gives it back with release.
    using Completion = std::function<void(void* data, std::size_t size, Handle handle)>;

    static AsynchLoader& get();

    // Opens the main archive's index ("data/vorn.fat"). Until then, and for names it lacks, files come from
    // the disk. A name is looked for as it is, then below data/: "camera.dat" is data/camera.dat.
    bool openMain(std::string_view index);

    // Who asks for a file gets a copy of its own and may change it in place, as relocation does. Who only
    // reads can share: all who ask for the file with the same scope and flags, and share, get one copy.
    enum class Share
    {
        no,
        yes
    };
    // A higher priority goes first, equal ones in the order of asking. `flags` are those of the allocation;
    // the block's tag is scope::name. Without a completion the file is only fetched: the next who shares it
    // finds it there, and releaseByName gives it back.
    Handle requestFile(std::string_view scope, std::string_view name, int priority, std::uint32_t flags,
                       Completion completion, Share share = Share::no);
    // Into the caller's buffer, which stays the caller's; the completion gets null when the file does not
    // fit.
    Handle request(std::string_view name, void* buffer, std::size_t size, int priority,
                   Completion completion);
    void* loadNow(std::string_view scope, std::string_view name, std::size_t* size = nullptr);

    // Drops one reference; the file is freed when the last one goes.
    void release(void* data);
    void releaseByName(std::string_view name);

    bool fileExists(std::string_view name);
    std::size_t getFileSize(std::string_view name); // what a buffer for request() needs; 0 when absent

    // Runs completions that are due, until `microseconds` have passed (at least one). The frame loop's place.
    void update(int microseconds = 500);
    // Waits until nothing is pending, completions that ask for more included.
    void loadAll();
    std::size_t pending() const;
    void shutdown();

private:
    struct State;
    std::unique_ptr<State> m_state;
    AsynchLoader();
    ~AsynchLoader();
};

} // namespace System
