// How a session's polls turn the lobby's reply into an answer for a screen. Only for the session's own files.
#pragma once

#include "comm/lobby/session.h"
#include "system/timer.h"

namespace Comm
{

inline std::uint32_t deadlineAfter(int ticks)
{
    return TIMER_getticks() + std::uint32_t(ticks);
}

inline bool hasPassed(std::uint32_t deadline)
{
    return std::int32_t(TIMER_getticks() - deadline) >= 0;
}

template<class Result>
struct Failure
{
    TagCode status;
    Result result;
};

template<class Result>
struct CommLobby::Poll
{
    LobbyState waits;                          // while the reply is awaited
    LobbyState succeeded, failed;              // the state that follows
    std::span<const Failure<Result>> failures; // any other status is Result::failed
};

template<class Result>
Result resultOf(TagCode status, std::span<const Failure<Result>> failures)
{
    const auto found = std::ranges::find(failures, status, &Failure<Result>::status);
    return found == failures.end() ? Result::failed : found->result;
}

// Calls `succeed` with the reply's text.
template<class Result, class Succeed>
Result CommLobby::poll(const Poll<Result>& poll, Succeed succeed)
{
    if (!checkConnection())
        return Result::disconnected;
    if (m_state != poll.waits)
        return Result::none;
    const std::optional<Reply> reply = takeReply(m_pendingCommand);
    if (!reply && !hasPassed(m_deadline))
        return Result::pending;
    m_state = reply && reply->status == 0 ? poll.succeeded : poll.failed;
    if (!reply)
        return Result::timedOut;
    if (reply->status)
        return resultOf(reply->status, poll.failures);
    succeed(reply->text);
    return Result::done;
}

} // namespace Comm
