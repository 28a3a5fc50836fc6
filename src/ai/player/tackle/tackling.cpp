#include "ai/player/tackle/tackling.h"

#include "match/ball/possession.h"

// Stand-in: waits for tackles, after which a player must pause, and for the keeper's tasks with the ball.
bool AI_keeperInPossession(const MatchPlayer&)
{
    return !BALL_isInKeepersHands();
}
