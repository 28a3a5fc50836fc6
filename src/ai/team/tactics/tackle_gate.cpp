// Whether a defender who is near the ball tries a tackle. His task carries it out.

#include "ai/player/tackle/tackling.h"
#include "ai/team/decide/state.h"
#include "ai/team/tactics/pressing.h"
#include "ai/team/tactics/state.h"
#include "ai/team/tactics/view.h"
#include "match/core/attributes.h"
#include "system/random.h"

// A defender risks a foul only to stop a clear shot, and hardly ever in his own area or with a booking.
static bool risksFoul(const MatchPlayer& defender, const MatchPlayer& attacker)
{
    constexpr int pauseFrames = 100, inAreaPercent = 4;
    const int frame = match().state.clock.frame;
    int& lastTest = match().tactics.foulRiskFrame;
    if (frame - lastTest < pauseFrames)
        return false;
    lastTest = frame;
    const int roll = RAND_percent();
    if (FIELD_isInPenaltyArea(PLAYER_getPosition(attacker), defender.team->defendedEnd) &&
        roll >= inAreaPercent)
        return false;
    const int bookedPercent = PLAYER_getAttribute(defender, Attribute::aggression) * 25 / 100 + 5;
    if (STATS_hasCard(defender) && roll > bookedPercent)
        return false;
    return match().decision.snapshot.clearShot;
}

bool TACTICS_tackleGate(MatchPlayer& defender, MatchPlayer& attacker)
{
    const BallState& ball = match().ball;
    const bool inOwnThird =
        GoalEnd::defendedBy(*defender.team).thirdOf(PLAYER_getPosition(defender)) == Third::defensive;
    // Whoever has just won the ball is left alone for a moment, or it would go back and forth.
    const int graceFrames = inOwnThird ? 30 : 120;
    if (ball.possessor && ball.previousPossessor && ball.previousPossessor->team != ball.possessor->team &&
        TACTICS_possessionAge() < graceFrames)
        return false;
    const int carelessPercent =
        DIFFICULTY_value(DifficultyColumn::cpuBadMarkBallPercent, defender.team->index);
    if (RAND_percent() < carelessPercent)
        return false;
    switch (AI_tryTackle(defender, attacker, TackleTable::conservative, true))
    {
    case TackleProspect::clean:
        return true;
    case TackleProspect::risky:
        return risksFoul(defender, attacker);
    case TackleProspect::reckless:
        return RAND_percent() < carelessPercent && !inOwnThird;
    default:
        return false;
    }
}

void TACTICS_tackleIfInReach(MatchPlayer& defender, MatchPlayer& attacker)
{
    // A defender stands off a shielded ball farther than the low levels' reach. Without this nobody would
    // ever challenge a person who just stands there with the ball.
    constexpr int kReachToBallAtRest = 112;
    const DifficultyColumn column = defender.team->humanControllers ? DifficultyColumn::humanTackleDistance
                                                                    : DifficultyColumn::cpuTackleDistance;
    int reach = DIFFICULTY_value(column, attacker.team->index) * (CONTROL_isAction11Active(attacker) ? 4 : 1);
    if (attacker.controller && match().ball.possessor == attacker && match().ball.horizontalSpeed <= 0)
        reach = std::max(reach, kReachToBallAtRest);
    if (TACTICS_ballDistance(defender) < float(reach) && TACTICS_tackleGate(defender, attacker))
        TACTICS_ordersOf(defender).tackleChance = TACTICS_ordersOf(defender).engaged = true;
}
