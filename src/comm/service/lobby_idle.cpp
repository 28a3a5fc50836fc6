#include "comm/service/lobby_idle.h"

#include "comm/net/address.h"

namespace
{

struct IdleFunction
{
    LobbyIdleCallback callback;
    void* context;
    friend bool operator==(const IdleFunction&, const IdleFunction&) = default;
};

constexpr std::size_t kMostIdleFunctions = 16;
std::vector<IdleFunction> s_idleFunctions;

} // namespace

int LobbyIdleAdd(LobbyIdleCallback callback, void* context)
{
    if (s_idleFunctions.size() == kMostIdleFunctions)
        return -1;
    s_idleFunctions.push_back({callback, context});
    return int(s_idleFunctions.size());
}

int LobbyIdleRemove(LobbyIdleCallback callback, void* context)
{
    const auto at = std::ranges::find(s_idleFunctions, IdleFunction{callback, context});
    if (at == s_idleFunctions.end())
        return -1;
    s_idleFunctions.erase(at);
    return int(s_idleFunctions.size());
}

void LobbyIdleRun(NetTick now)
{
    const std::vector<IdleFunction> functions = s_idleFunctions; // one may remove itself
    for (const IdleFunction& one : functions)
        one.callback(one.context, now);
}

std::int32_t LobbyNetStatus(TagCode selector)
{
    switch (selector)
    {
    case tagCode("addr"):
        return std::int32_t(NetAddrLocal());
    case tagCode("plug"):
        return NetAddrLocal() != 0;
    case tagCode("conn"):
    case tagCode("onln"):
    case tagCode("open"):
        return 0;
    default:
        return -1;
    }
}
