#include "ai/team/tactics/support.h"

// Stand-in: waits for support play.
bool SUPPORT_tryStart(MatchPlayer&)
{
    return false;
}

// Stand-in: waits for support play.
std::optional<SupportOrder> SUPPORT_order(const MatchPlayer&)
{
    return {};
}
