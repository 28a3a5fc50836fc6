/*
 * Two layers: FILE_queueop gives each device a queue and a thread that works through it, and the
 * ASYNCFILE functions put their reads on kRequestDevice and keep a table of open handles. start
 * enters a request and queues its read; the device's thread fills it in; the caller polls with
 * ASYNCFILE_status and ends it with ASYNCFILE_release or ASYNCFILE_cancel. The table's lock guards
 * the handles and each request's state, but is not held while a file is read.
 */
#include "file/requests.h"

#include "file/files.h"
#include "file/storage.h"
#include "system/memory.h"
#include "system/print.h"

static constexpr std::size_t kMostRequests = 256;

namespace
{

class Device
{
public:
    void queue(DeviceWork operation)
    {
        const std::lock_guard guard(m_lock);
        m_operations.push_back(std::move(operation));
        // The thread starts with the first operation, so devices that are not used cost none. If
        // it is not waiting yet, the notice is lost, but it finds the queue filled.
        if (!std::exchange(m_running, true))
            std::thread(&Device::run, this).detach();
        m_queued.notify_one();
    }

private:
    void run()
    {
        std::unique_lock guard(m_lock);
        while (true)
        {
            m_queued.wait(guard, [this] { return !m_operations.empty(); });
            DeviceWork operation = std::move(m_operations.front());
            m_operations.pop_front();
            // Work runs without the lock, so it may queue more, and others need not wait for it.
            // start also takes this lock while holding the table's, which work takes in turn;
            // holding both here could block the two threads for ever.
            guard.unlock();
            operation.work();
            operation = {}; // what it holds goes before the next begins
            guard.lock();
        }
    }

    std::mutex m_lock;
    std::condition_variable m_queued;
    std::deque<DeviceWork> m_operations;
    bool m_running = false;
};

} // namespace

void FILE_queueop(int device, DeviceWork operation)
{
    // Never taken down: the threads use it until the process ends.
    static auto& devices = *new std::array<Device, kDevices>;
    if (device < 0 || device >= kDevices)
        ERROR_report("FILE_queueop - no device %d\n", device);
    devices[device].queue(std::move(operation));
}

namespace
{

// The device's thread writes data, size and block without a lock while the state is reading.
// Others may look at them only once they have seen finished under the table's lock.
struct AsyncRequest
{
    enum class State
    {
        queued,
        reading,
        finished,
        cancelled
    };
    State state = State::queued;
    void* data = nullptr; // null when the read failed
    std::size_t size = 0;
    bool intoBlock = false; // ASYNCFILE_load, which keeps the block until it is handed over
    std::unique_ptr<void, void (*)(void*)> block{nullptr, MEM_free};
};

struct AsyncRequests
{
    std::mutex lock;
    std::condition_variable read;
    // The queued work holds a second reference, so a request outlives its entry here when it is
    // cancelled.
    std::map<AsyncFile, std::shared_ptr<AsyncRequest>> open;
    AsyncFile last = 0;
};

} // namespace

static AsyncRequests& requests()
{
    static auto& all = *new AsyncRequests;
    return all;
}

// `read` fills data and size, on the device's thread.
static AsyncFile start(bool intoBlock, std::function<void(AsyncRequest&)> read)
{
    AsyncRequests& all = requests();
    const std::lock_guard guard(all.lock);
    // Finished requests count too, until they are released or cancelled.
    if (all.open.size() == kMostRequests)
    {
        PRINT_message("ASYNCFILE_init - too many async requests specified (max 256)\n");
        return 0;
    }
    const auto work = [&all, read = std::move(read)](AsyncRequest& request)
    {
        std::unique_lock working(all.lock);
        // Cancelled while still in the queue: the file is not touched.
        if (request.state == AsyncRequest::State::cancelled)
            return;
        request.state = AsyncRequest::State::reading;
        working.unlock();
        read(request);
        working.lock();
        request.state = AsyncRequest::State::finished;
        all.read.notify_all();
    };
    auto request = std::make_shared<AsyncRequest>();
    request->intoBlock = intoBlock;
    // The thread may begin at once, but it waits for the table's lock until the handle has been
    // entered below.
    FILE_queueop(kRequestDevice, {[work, request] { work(*request); }});
    // After 4294967295 comes 0, which means no handle, so 1 follows.
    if (++all.last == 0)
        ++all.last;
    all.open.emplace(all.last, std::move(request));
    return all.last;
}

AsyncFile ASYNCFILE_load(std::string_view path, std::uint32_t memoryFlags)
{
    // The path is copied, as the caller's text may be gone when the thread gets to it.
    return start(true,
                 [path = std::string(path), memoryFlags](AsyncRequest& request)
                 {
                     const LoadedFile loaded = APP_loadfile({}, path, {.flags = memoryFlags});
                     // block owns the memory and data is what gets handed over; both are the same
                     // address.
                     request.block.reset(loaded.data);
                     request.data = loaded.data;
                     request.size = loaded.size;
                 });
}

AsyncFile ASYNCFILE_loadat(std::string_view name, void* buffer, std::size_t maximum)
{
    // The buffer has to stay until the request is finished or ASYNCFILE_cancel has returned.
    return start(
        false,
        [name = std::string(name), buffer, maximum](AsyncRequest& request)
        {
            if (const auto size = APP_loadintobuffer(name, {static_cast<std::byte*>(buffer), maximum}))
            {
                request.data = buffer;
                request.size = *size;
            }
        });
}

AsyncFile ASYNCFILE_read(std::string_view path, std::uint64_t offset, void* buffer, std::size_t size)
{
    return start(false,
                 [path = std::string(path), offset, buffer, size](AsyncRequest& request)
                 {
                     if (const auto file = StoredFile::open(path))
                         request.size = file->readStored(offset, {static_cast<std::byte*>(buffer), size});
                     // No bytes read counts as a failure, and data stays null.
                     if (request.size)
                         request.data = buffer;
                 });
}

AsyncStatus ASYNCFILE_status(AsyncFile handle)
{
    AsyncRequests& all = requests();
    const std::lock_guard guard(all.lock);
    const auto found = all.open.find(handle);
    if (found == all.open.end())
        return AsyncStatus::unknown;
    return found->second->state == AsyncRequest::State::finished ? AsyncStatus::finished
                                                                 : AsyncStatus::pending;
}

// With a null `buffer` nobody takes the block, and it is freed with the request.
bool ASYNCFILE_release(AsyncFile handle, void** buffer, std::size_t* size)
{
    AsyncRequests& all = requests();
    const std::lock_guard guard(all.lock);
    const auto found = all.open.find(handle);
    if (found == all.open.end() || found->second->state != AsyncRequest::State::finished)
        return false;
    AsyncRequest& request = *found->second;
    if (size)
        *size = request.size;
    if (buffer)
    {
        *buffer = request.data;
        // Gives up ownership without freeing. For reads into the caller's buffer block is empty,
        // and this does nothing.
        if (request.data)
            request.block.release(); // else it goes with the request
    }
    all.open.erase(found);
    return true;
}

bool ASYNCFILE_cancel(AsyncFile handle)
{
    AsyncRequests& all = requests();
    std::unique_lock guard(all.lock);
    const auto found = all.open.find(handle);
    if (found == all.open.end())
        return false;
    // The handle goes before the wait, so a second cancel in the meantime finds nothing and
    // returns false.
    const auto request = std::move(found->second);
    all.open.erase(found);
    // A block goes with the request; a buffer is the caller's, who may be about to free it.
    all.read.wait(guard,
                  [&] { return request->intoBlock || request->state != AsyncRequest::State::reading; });
    // Stops a read that is still queued. A load already under way runs on and sets finished over
    // this; its block is freed when the thread lets go of the request.
    request->state = AsyncRequest::State::cancelled;
    return true;
}
