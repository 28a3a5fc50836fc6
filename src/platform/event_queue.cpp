#include "platform/event_queue.h"

#include <algorithm>
#include <array>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <unistd.h>

static constexpr std::uint64_t kWakeNumber = ~std::uint64_t(0);

static bool addTo(int queue, int descriptor, std::uint64_t number)
{
    epoll_event event{};
    event.events = EPOLLIN | EPOLLOUT | EPOLLRDHUP | EPOLLET;
    event.data.u64 = number;
    return epoll_ctl(queue, EPOLL_CTL_ADD, descriptor, &event) == 0;
}

EventQueue::EventQueue()
    : m_queue(epoll_create1(EPOLL_CLOEXEC)), m_wake(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
{
    addTo(m_queue, m_wake, kWakeNumber);
}

EventQueue::~EventQueue()
{
    close(m_wake);
    close(m_queue);
}

bool EventQueue::add(int descriptor, std::uint64_t number)
{
    return addTo(m_queue, descriptor, number);
}

std::span<const std::uint64_t> EventQueue::wait(std::span<std::uint64_t> numbers, int milliseconds)
{
    std::array<epoll_event, 256> events;
    const int most = int(std::min(events.size(), numbers.size()));
    const int count = epoll_wait(m_queue, events.data(), most, milliseconds);
    std::size_t written = 0;
    for (int i = 0; i < count; ++i)
        if (events[i].data.u64 != kWakeNumber)
            numbers[written++] = events[i].data.u64;
        else
        {
            std::uint64_t calls = 0;
            [[maybe_unused]] const auto size = read(m_wake, &calls, sizeof calls);
        }
    return numbers.first(written);
}

void EventQueue::wake()
{
    const std::uint64_t once = 1;
    [[maybe_unused]] const auto size = write(m_wake, &once, sizeof once);
}

int PLATFORM_raiseOpenFiles()
{
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
    getrlimit(RLIMIT_NOFILE, &limit);
    return int(std::min<rlim_t>(limit.rlim_cur, 1'000'000));
}
