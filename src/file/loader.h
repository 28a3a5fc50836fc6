// The game's way to its data: files are read and unpacked in the background, shared between all who ask for
// them, and handed over on the main thread at one place in the frame.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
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
    // the disk.
    bool openMain(std::string_view index);

    // A higher priority goes first. `flags` are those of the allocation; the block's tag is scope::name.
    // Whoever changes a file in place (relocation) asks for a copy of its own.
    enum class Share
    {
        yes,
        no
    };
    Handle requestFile(std::string_view scope, std::string_view name, int priority, std::uint32_t flags,
                       Completion completion, Share share = Share::yes);
    // Into the caller's buffer; the completion gets null when the file does not fit.
    Handle request(std::string_view name, void* buffer, std::size_t size, int priority,
                   Completion completion);
    void* loadNow(std::string_view scope, std::string_view name, std::size_t* size = nullptr);

    // Drops one reference; the file is freed when the last one goes.
    void release(void* data);
    void releaseByName(std::string_view name);

    bool fileExists(std::string_view name);
    // Room that a buffer for request() needs: a little more than the size when the file is packed. 0 when
    // absent.
    std::size_t getFileSize(std::string_view name);

    // Runs completions that are due, until `microseconds` have passed (at least one). The frame loop's place.
    void update(int microseconds = 500);
    // Passes until nothing is pending, completions that ask for more included.
    void loadAll();
    void finishLoad(); // ends the pass: frees scratch memory
    std::size_t pending() const;
    void shutdown();

private:
    struct State;
    State* m_state = nullptr;
    AsynchLoader();
};

} // namespace System
