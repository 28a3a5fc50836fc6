// Waits for thousands of sockets at once, for services. Programs with a handful use
// PLATFORM_waitForSockets().
#pragma once

#include <cstdint>
#include <span>

// Everything but wake() belongs to one thread.
class EventQueue
{
public:
    EventQueue();
    ~EventQueue();
    EventQueue(const EventQueue&) = delete;
    EventQueue& operator=(const EventQueue&) = delete;

    // From now on, wait() reports this number each time that data arrives on the socket, there is room to
    // send again, or the connection ends. What is there already is reported only once: the owner must receive
    // and send until kSocketNothing comes back. Closing the descriptor removes it. Returns false on failure.
    bool add(int descriptor, std::uint64_t number);

    // Waits until something is to be reported, and fills in the sockets' numbers. Returns those that were
    // written, which may be none: after the time, a wake() or a signal.
    std::span<const std::uint64_t> wait(std::span<std::uint64_t> numbers, int milliseconds);

    // Ends the present or the next wait(). From any thread.
    void wake();

private:
    int m_queue = -1;
    int m_wake = -1;
};

// Returns how many files and sockets this process may have open, which is raised as far as the system allows.
int PLATFORM_raiseOpenFiles();
