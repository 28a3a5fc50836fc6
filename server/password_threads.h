// Computes password hashes on threads of its own, since each takes 70 ms, in which nobody else would be
// served. Addresses take turns: whoever asks for a hundred hashes at once delays those of others by one.
#pragma once

#include "platform/password_hash.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

namespace Server
{

class PasswordThreads
{
public:
    // `wake` is called, on another thread, whenever deliver() has something to do.
    PasswordThreads(HashCost cost, std::function<void()> wake);
    ~PasswordThreads();

    // `address` is that of the client for whom it is done.
    void hash(std::uint32_t address, std::string password, std::function<void(const std::string& hash)> done);
    void compare(std::uint32_t address, std::string password, std::string hash,
                 std::function<void(bool same)> done);

    // Calls `done` of what has been computed, on the caller's thread.
    void deliver();

private:
    // Work that returns what is left to do on the main thread.
    using Task = std::function<std::function<void()>()>;

    void add(std::uint32_t address, Task task);
    Task takeNext();
    void run();

    HashCost m_cost;
    std::function<void()> m_wake;
    std::mutex m_lock;
    std::condition_variable m_added;
    std::map<std::uint32_t, std::deque<Task>> m_tasks; // by address; no queue is empty
    std::uint32_t m_lastAddress = 0;                   // whose turn was the last one
    std::vector<std::function<void()>> m_done;
    bool m_ends = false;
    std::vector<std::jthread> m_threads;
};

} // namespace Server
