// Two machines of lab link: processes that share some memory with the one that started them.
#pragma once

#include "lab/link/line.h"
#include "platform/sockets.h"

#include <functional>
#include <new>
#include <sys/mman.h>

namespace Lab
{

// A value that processes share which are started later.
template<class Value>
class Shared
{
public:
    Shared()
        : m_value(new (mmap(nullptr, sizeof(Value), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1,
                            0)) Value{})
    {
    }
    ~Shared() { munmap(m_value, sizeof(Value)); }
    Shared(const Shared&) = delete;
    Shared& operator=(const Shared&) = delete;

    Value* operator->() const { return m_value; }
    Value& operator*() const { return *m_value; }

private:
    Value* m_value;
};

// Starts a process that ends with the function's result as its exit code, 0 for success. It also ends if this
// process does. Call it before this process has started a thread.
int startProcess(const std::function<int()>& run);

// Waits for the processes, calls the function meanwhile, and stops those that run longer. Returns whether all
// have ended with success.
bool finishProcesses(std::vector<int> processes, int seconds, const std::function<void()>& meanwhile);

// Starts both machines, with the network library ready, and carries what they send to each other.
bool runMachines(LinkLine& line, int seconds, const std::function<int()>& host,
                 const std::function<int()>& guest);

// Returns a port that nobody uses, neither for streams nor for datagrams, and that the system gives to no
// other program by itself.
std::uint16_t freePort();

} // namespace Lab
