/*
 * Lets worker threads compute hashes from one queue of tasks per address. A task returns a closure
 * that holds the result; the worker puts it into m_done and calls m_wake, and deliver() runs the
 * closures on its caller's thread, so `done` isn't called on a worker. m_lock guards the queues,
 * m_lastAddress, m_done and m_ends.
 */
#include "server/password_threads.h"

namespace Server
{

PasswordThreads::PasswordThreads(HashCost cost, std::function<void()> wake)
    : m_cost(cost), m_wake(std::move(wake))
{
    // Half of the processors, so that a crowd that logs in at once doesn't slow down those who are there.
    const unsigned count = std::max(std::thread::hardware_concurrency() / 2, 1u);
    for (unsigned i = 0; i < count; ++i)
        m_threads.emplace_back([this] { run(); });
}

PasswordThreads::~PasswordThreads()
{
    {
        const std::lock_guard lock(m_lock);
        m_ends = true;
    }
    m_added.notify_all();
    // Joins the threads. Each still finishes the task it has; those in the queues are dropped.
    m_threads.clear();
}

void PasswordThreads::hash(std::uint32_t address, std::string password,
                           std::function<void(const std::string&)> done)
{
    add(address, [this, password = std::move(password), done = std::move(done)]
        { return [done, hash = PASSWORD_hash(password, m_cost)] { done(hash); }; });
}

void PasswordThreads::compare(std::uint32_t address, std::string password, std::string hash,
                              std::function<void(bool)> done)
{
    add(address, [password = std::move(password), hash = std::move(hash), done = std::move(done)]
        { return [done, same = PASSWORD_matches(password, hash)] { done(same); }; });
}

void PasswordThreads::add(std::uint32_t address, Task task)
{
    {
        const std::lock_guard lock(m_lock);
        m_tasks[address].push_back(std::move(task));
    }
    m_added.notify_one();
}

// The caller holds the lock.
PasswordThreads::Task PasswordThreads::takeNext()
{
    // With tasks for 10, 20 and 30 and the last turn at 20, 30 is next, then 10.
    auto next = m_tasks.upper_bound(m_lastAddress);
    if (next == m_tasks.end())
        next = m_tasks.begin();
    auto& [address, queue] = *next;
    m_lastAddress = address;
    Task task = std::move(queue.front());
    queue.pop_front();
    // front() above and the wait in run() count on there being no empty queue.
    if (queue.empty())
        m_tasks.erase(next);
    return task;
}

void PasswordThreads::deliver()
{
    std::vector<std::function<void()>> done;
    {
        const std::lock_guard lock(m_lock);
        // Swapped out so that `done` runs without the lock and may itself call hash() or
        // compare().
        done.swap(m_done);
    }
    for (const auto& finish : done)
        finish();
}

void PasswordThreads::run()
{
    std::unique_lock lock(m_lock);
    for (;;)
    {
        m_added.wait(lock, [this] { return m_ends || !m_tasks.empty(); });
        if (m_ends)
            return;
        const Task task = takeNext();
        // Under the lock, the threads would hash one after another.
        lock.unlock();
        auto finish = task();
        lock.lock();
        m_done.push_back(std::move(finish));
        // The lock is held here, so m_wake must not call deliver() itself.
        m_wake();
    }
}

} // namespace Server
