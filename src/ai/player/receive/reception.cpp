#include "ai/player/receive/reception.h"

#include "match/core/match.h"

std::optional<ExpectedReception> AI_pendingReception()
{
    const ExpectedReception& expected = match().state.expected;
    if (!expected.receiver || expected.arrivalFrame < match().state.clock.frame)
        return {};
    return expected;
}
