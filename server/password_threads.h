// Computes password hashes on threads of its own, since each takes 70 ms, in which nobody else would be
// served.
#pragma once

#include "platform/password_hash.h"

#include <condition_variable>
#include <deque>
#include <functional>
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

    void hash(std::string password, std::function<void(const std::string& hash)> done);
    void compare(std::string password, std::string hash, std::function<void(bool same)> done);

    // Calls `done` of what has been computed, on the caller's thread.
    void deliver();

private:
    // Work that returns what is left to do on the main thread.
    using Task = std::function<std::function<void()>()>;

    void add(Task task);
    void run();

    HashCost m_cost;
    std::function<void()> m_wake;
    std::mutex m_lock;
    std::condition_variable m_added;
    std::deque<Task> m_tasks;
    std::vector<std::function<void()>> m_done;
    bool m_ends = false;
    std::vector<std::jthread> m_threads;
};

} // namespace Server
