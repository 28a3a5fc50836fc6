#include "file/loader.h"

#include "file/main_index.h"
#include "file/paths.h"
#include "platform/clock.h"
#include "system/memory.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/shutdown.h"

#include <queue>

namespace System
{

using Handle = AsynchLoader::Handle;

namespace
{

// The order in which requests are served, by the worker and on the main thread.
struct Turn
{
    std::uint32_t pass; // what completions ask for during a pass of loadAll waits for the next
    int priority;
    Handle handle;
    bool operator<(const Turn& other) const
    {
        return std::tuple(pass, -priority, handle) < std::tuple(other.pass, -other.priority, other.handle);
    }
};

struct Request
{
    Turn turn;
    AsynchLoader::Completion completion;
};

struct File
{
    std::string scope, name;
    std::uint32_t flags = 0;
    std::optional<std::span<std::byte>> buffer; // the caller's

    // The worker's until it hands the file over.
    bool taken = false;
    void* data = nullptr;
    std::size_t size = 0;

    // The main thread's.
    std::string sharedAs; // empty when it is not shared
    bool arrived = false;
    std::size_t references = 0;
    std::vector<Request> waiting;
};
using FilePointer = std::shared_ptr<File>;

} // namespace

struct AsynchLoader::State
{
    struct Order
    {
        Turn turn;
        FilePointer file;
        bool operator<(const Order& other) const { return other.turn < turn; } // the first on top
    };
    struct Due
    {
        Completion completion;
        FilePointer file;
    };

    // Between the threads. The lock is held only to hand something over.
    std::mutex lock;
    std::condition_variable asked, arrived;
    std::vector<Order> orders;
    std::vector<FilePointer> finished;
    std::size_t finishedSize = 0; // bytes
    std::shared_ptr<const MainIndex> main;
    bool stopping = false;
    std::thread worker;

    // The main thread's.
    std::unordered_map<std::string, FilePointer> shared;
    std::unordered_map<void*, FilePointer> loaded;
    std::map<Turn, Due> due;
    std::size_t pending = 0;
    Handle lastHandle = 0;
    std::uint32_t nextPass = 0; // what is asked for now belongs to it
    std::size_t leftInPass = 0; // in the pass that runs
    bool givingUp = false;

    void work();
    Handle ask(FilePointer file, int priority, Completion completion);
    void collect();
    void completeNext();
    void drop(File& file);
};

static std::optional<StoredFile> openFile(const MainIndex* main, const std::string& name)
{
    if (const MainFile* packed = main ? main->find(name) : nullptr)
        return main->file(*packed, name);
    auto file = StoredFile::open(name);
    return file ? file : StoredFile::open("data/" + name);
}

static void load(File& file, const MainIndex* main)
{
    const auto stored = openFile(main, file.name);
    if (!stored)
    {
        PRINT_channelmessage(PrintChannel::file, "AsynchLoader - %s is missing\n", file.name.c_str());
        return;
    }
    const std::size_t size = stored->size();
    void* data = nullptr;
    if (!file.buffer)
        data = MEM_allocscoped(file.scope, file.name, size, file.flags);
    else if (size <= file.buffer->size())
        data = file.buffer->data();
    if (!data)
        PRINT_message("AsynchLoader - no room for %s (%zu bytes)\n", file.name.c_str(), size);
    else if (stored->read({static_cast<std::byte*>(data), size}))
    {
        file.data = data;
        file.size = size;
    }
    else if (!file.buffer)
        MEM_free(data);
}

void AsynchLoader::State::work()
{
    std::priority_queue<Order> queue;
    std::vector<Order> fresh;
    // To wake the main thread takes longer than to load a small file, so it is woken for many, for a large
    // one, or when nothing is left to load.
    constexpr std::size_t kFilesToWakeFor = 32, kBytesToWakeFor = 64 * 1024;
    std::unique_lock guard(lock);
    while (true)
    {
        if (orders.empty() && queue.empty() && !finished.empty())
            arrived.notify_one();
        asked.wait(guard, [&] { return stopping || !orders.empty() || !queue.empty(); });
        if (stopping)
            return;
        fresh.swap(orders);
        const auto index = main;
        guard.unlock();

        for (Order& order : fresh)
            queue.push(std::move(order));
        fresh.clear();
        FilePointer file = queue.top().file;
        queue.pop();
        const bool again = std::exchange(file->taken, true); // for another who shares it
        if (!again)
            load(*file, index.get());

        guard.lock();
        if (again)
            continue;
        finishedSize += file->size;
        finished.push_back(std::move(file));
        if (finished.size() >= kFilesToWakeFor || finishedSize >= kBytesToWakeFor)
            arrived.notify_one();
    }
}

static void endLoader()
{
    AsynchLoader::get().shutdown();
}

// A request for a file that is on its way, or already here.
Handle AsynchLoader::State::ask(FilePointer file, int priority, Completion completion)
{
    if (++lastHandle == 0)
        ++lastHandle;
    const Turn turn{nextPass, priority, lastHandle};
    ++pending;
    ++file->references;
    if (file->arrived)
    {
        due.emplace(turn, Due{std::move(completion), std::move(file)});
        return turn.handle;
    }
    file->waiting.push_back({turn, std::move(completion)});

    if (!worker.joinable())
    {
        worker = std::thread(&State::work, this);
        SHUTDOWN_add(endLoader);
    }
    // Another request for a file that is already waiting may be more urgent: the worker then reads it at the
    // earlier of the two turns.
    {
        const std::lock_guard guard(lock);
        orders.push_back({turn, std::move(file)});
    }
    asked.notify_one();
    return turn.handle;
}

void AsynchLoader::State::collect()
{
    std::vector<FilePointer> files;
    {
        const std::lock_guard guard(lock);
        files.swap(finished);
        finishedSize = 0;
    }
    for (const FilePointer& file : files)
    {
        file->arrived = true;
        if (file->data && !file->buffer)
            loaded.emplace(file->data, file);
        else
            shared.erase(file->sharedAs);
        for (Request& request : file->waiting)
            due.emplace(request.turn, Due{std::move(request.completion), file});
        file->waiting.clear();
    }
}

void AsynchLoader::State::drop(File& file)
{
    if (--file.references || file.buffer || !file.data)
        return;
    shared.erase(file.sharedAs);
    void* data = std::exchange(file.data, nullptr);
    loaded.erase(data);
    MEM_free(data);
}

void AsynchLoader::State::completeNext()
{
    // Taken out first: the completion may ask for files, or wait for them.
    auto next = due.extract(due.begin());
    const Turn turn = next.key();
    const Due request = std::move(next.mapped());
    --pending;
    const bool inPass = turn.pass != nextPass;
    if (inPass)
        --leftInPass;

    void* data = request.file->data;
    std::size_t size = request.file->size;
    if (inPass && givingUp)
    {
        PRINT_message("AsynchLoader::loadAll - gave up %s\n", request.file->name.c_str());
        drop(*request.file);
        data = nullptr;
        size = 0;
    }
    if (request.completion)
        request.completion(data, size, turn.handle);
}

AsynchLoader::AsynchLoader() : m_state(std::make_unique<State>()) {}

AsynchLoader::~AsynchLoader()
{
    shutdown();
}

AsynchLoader& AsynchLoader::get()
{
    static AsynchLoader loader;
    return loader;
}

bool AsynchLoader::openMain(std::string_view index)
{
    auto main = MainIndex::open(index);
    const bool good = main != nullptr;
    const std::lock_guard guard(m_state->lock);
    m_state->main.swap(main);
    return good;
}

Handle AsynchLoader::requestFile(std::string_view scope, std::string_view name, int priority,
                                 std::uint32_t flags, Completion completion, Share share)
{
    auto file = std::make_shared<File>();
    file->scope = scope;
    file->name = name;
    file->flags = flags;
    if (share == Share::yes)
    {
        file->sharedAs = FILE_normalname(name) + "|" + file->scope + "|" + std::to_string(flags);
        file = m_state->shared.try_emplace(file->sharedAs, file).first->second;
    }
    return m_state->ask(std::move(file), priority, std::move(completion));
}

Handle AsynchLoader::request(std::string_view name, void* buffer, std::size_t size, int priority,
                             Completion completion)
{
    auto file = std::make_shared<File>();
    file->name = name;
    file->buffer = {static_cast<std::byte*>(buffer), size};
    return m_state->ask(std::move(file), priority, std::move(completion));
}

void* AsynchLoader::loadNow(std::string_view scope, std::string_view name, std::size_t* size)
{
    auto file = std::make_shared<File>();
    file->scope = scope;
    file->name = name;
    load(*file, m_state->main.get());
    if (size)
        *size = file->size;
    if (!file->data)
        return nullptr;
    file->references = 1;
    return m_state->loaded.emplace(file->data, file).first->first;
}

void AsynchLoader::release(void* data)
{
    if (!data)
        return;
    if (const auto file = m_state->loaded.find(data); file != m_state->loaded.end())
        m_state->drop(*FilePointer(file->second));
    else
        PRINT_message("AsynchLoader::release - %p is no loaded file\n", data);
}

void AsynchLoader::releaseByName(std::string_view name)
{
    // Shared files are released first. A file that isn't shared belongs to a caller who knows its address, so
    // it is released by name only if no shared one has this name.
    for (const bool shared : {true, false})
        for (const auto& [data, file] : m_state->loaded)
            if (file->sharedAs.empty() != shared && FILE_comparenames(file->name, name) == 0)
                return release(data);
    PRINT_message("AsynchLoader::releaseByName - %.*s is not loaded\n", int(name.size()), name.data());
}

bool AsynchLoader::fileExists(std::string_view name)
{
    return (m_state->main && m_state->main->find(name)) || STORAGE_exists(name) ||
           STORAGE_exists("data/" + std::string(name));
}

std::size_t AsynchLoader::getFileSize(std::string_view name)
{
    if (const MainFile* packed = m_state->main ? m_state->main->find(name) : nullptr)
        return packed->size;
    const auto file = openFile(nullptr, std::string(name));
    return file ? file->size() : 0;
}

void AsynchLoader::update(int microseconds)
{
    m_state->collect();
    const std::uint64_t end = PLATFORM_nanoseconds() + std::uint64_t(microseconds) * 1000;
    while (!m_state->due.empty())
    {
        m_state->completeNext();
        if (PLATFORM_nanoseconds() >= end)
            break;
    }
}

void AsynchLoader::loadAll()
{
    // Limit for chains of requests, in which each completed load requests the next one. A longer chain is
    // considered endless.
    static constexpr int kMostPasses = 1000;
    State& state = *m_state;
    for (int pass = 1; state.pending && pass <= kMostPasses; ++pass)
    {
        ++state.nextPass;
        state.leftInPass = state.pending;
        state.givingUp = pass == kMostPasses;
        while (state.leftInPass)
        {
            SYNCTASK_run();
            if (state.due.empty())
            {
                std::unique_lock guard(state.lock);
                state.arrived.wait_for(guard, std::chrono::milliseconds(10),
                                       [&] { return !state.finished.empty(); });
            }
            update(10'000);
        }
    }
    state.givingUp = false;
}

std::size_t AsynchLoader::pending() const
{
    return m_state->pending;
}

void AsynchLoader::shutdown()
{
    State& state = *m_state;
    if (!state.worker.joinable())
        return;
    {
        const std::lock_guard guard(state.lock);
        state.stopping = true;
    }
    state.asked.notify_one();
    state.worker.join();
    SHUTDOWN_remove(endLoader);
    state.collect();
    if (state.pending)
        PRINT_message("AsynchLoader::shutdown - %zu requests were not completed\n", state.pending);
    for (auto& [turn, request] : state.due)
        state.drop(*request.file);
    // What the game still holds can be released later.
    auto fresh = std::make_unique<State>();
    fresh->loaded.swap(state.loaded);
    m_state = std::move(fresh);
}

} // namespace System
