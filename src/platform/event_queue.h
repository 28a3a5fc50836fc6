// Waits for thousands of sockets at once, for services. Programs with a handful of sockets use
// PLATFORM_waitForSockets().
#pragma once

#include <cstdint>
#include <span>

// All functions but wake() must be called by one and the same thread.
class EventQueue
{
public:
    EventQueue();
    ~EventQueue();
    EventQueue(const EventQueue&) = delete;
    EventQueue& operator=(const EventQueue&) = delete;

    // From now on, wait() reports this number each time that data arrives on the socket, there is room to
    // send again, or the connection ends. Each change is reported only once: the owner must then receive and
    // send until kSocketNothing comes back. Closing the descriptor removes it. Returns false on failure.
    bool add(int descriptor, std::uint64_t number);

    // Waits until a socket has something to report, and writes the numbers of such sockets into `numbers`.
    // Returns the part that was written. It is empty after the given time, a wake() or a signal.
    std::span<const std::uint64_t> wait(std::span<std::uint64_t> numbers, int milliseconds);

    // Ends the wait() that is running, or else the next one. Any thread may call this.
    void wake();

private:
    int m_queue = -1;
    int m_wake = -1;
};

// Raises the number of files and sockets that this process may have open as far as the system allows, and
// returns it.
int PLATFORM_raiseOpenFiles();
