#include "audio/commentary/passes.h"

// These lines are still to be written.
bool COMMENTARY_sayBallWon(const MatchPlayer&)
{
    return false;
}
void COMMENTARY_sayPossessionPlay(const MatchPlayer&) {}
PlayerRef COMMENTARY_findNearestOpponent(int, std::array<PlayerRef, 2>, int, int)
{
    return {};
}
SkillMove COMMENTARY_skillMoveKind(const MatchPlayer&)
{
    return SkillMove::none;
}
