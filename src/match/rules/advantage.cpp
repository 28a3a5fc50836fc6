#include "match/rules/advantage.h"

#include "ai/player/receive/reception.h"
#include "ai/team/decide/snapshot.h"
#include "match/ball/predict.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/officials/foul_call.h"
#include "match/officials/referee.h"
#include "match/officials/signals.h"
#include "match/rules/fouls.h"
#include "match/rules/offside_call.h"
#include "match/rules/state.h"

namespace
{
enum class AdvantageVerdict
{
    wait,
    playOn,
    award
};
}

// The foul is called before the ball can go out, unless it is going into the offenders' goal.
static bool isBallLost(const MatchTeam& fouled)
{
    const BallState& ball = match().ball;
    if (!BALL_isFirstPathMarkValid())
        return false;
    if (!BALL_isSecondPathMarkValid())
        return true;
    const int framesToLine = ball.path.marks[PathMark::leftPitch] - ball.pathBase;
    return framesToLine <= 2 && FIELD_isInHalf(fouled.defendedEnd, ball.position.z);
}

// Judges by the player who has the ball at that point, or will receive it there.
static AdvantageVerdict judgeByHolder(const MatchPlayer& holder, Vector3 point)
{
    const FoulRecord& foul = match().foul;
    const bool fouledTeam = holder.team == foul.victim->team;
    if (fouledTeam && RULES_isInAttackingZone(holder, point))
    {
        const ShotLine shot = AI_shotLineBlockers(holder, point);
        return !shot.guard || shot.blockers == 0 ? AdvantageVerdict::playOn : AdvantageVerdict::wait;
    }
    if (fouledTeam && CPUAI_isShotLaneClear(*holder.team, point))
        return AdvantageVerdict::playOn;
    if (foul.card == Card::red)
        return AdvantageVerdict::wait;
    return fouledTeam && (FIELD_isInAnyPenaltyArea(point) || foul.tackleKind == 0) ? AdvantageVerdict::playOn
                                                                                   : AdvantageVerdict::award;
}

static AdvantageVerdict judgeAdvantage()
{
    constexpr int framesToSettle = 20, distantArrival = 100;
    const BallState& ball = match().ball;
    if (isBallLost(*match().foul.victim->team))
        return AdvantageVerdict::award;
    if (match().referee.frames < framesToSettle)
        return AdvantageVerdict::wait;
    const int now = match().state.clock.frame;
    const auto next =
        ball.possessor ? ExpectedReception{ball.possessor, now, ball.position} : AI_pendingReception();
    if (!next)
        return AdvantageVerdict::wait;
    if (RULES_wasOffsideAtPass(*next->receiver))
        return AdvantageVerdict::award;
    if (next->arrivalFrame - now >= distantArrival)
        return AdvantageVerdict::wait;
    return judgeByHolder(*next->receiver, next->point);
}

static void REFEREE_playAdvantage()
{
    const FoulRecord& foul = match().foul;
    REFEREE_endBehaviour();
    OFFICIAL_playSignal(ACTOR_ofReferee(), "REF_ADVANTAGE", ACTOR_ofReferee().getFacing());
    EVENT_post(GameEvent::playedOn, ContactEvent{.offender = foul.offender, .victim = foul.victim});
    EVENT_post(GameEvent::advantageOver);
    if (foul.card)
    {
        RULES_countFoul(foul);
        REFEREE_showOwedCard(); // for an earlier foul since play last stopped
        match().referee.owedCard = {foul.offender, foul.offender->id};
    }
    RULES_announceInjury(foul);
    RULES_clearFoul();
}

void REFEREE_watchAdvantage()
{
    constexpr int longestWatch = 60;
    const AdvantageVerdict verdict = judgeAdvantage();
    if (verdict == AdvantageVerdict::playOn)
        return REFEREE_playAdvantage();
    if (verdict == AdvantageVerdict::wait && match().referee.frames <= longestWatch)
        return;
    REFEREE_endBehaviour();
    EVENT_post(GameEvent::foulAwarded);
}

void RULES_onPossession(MatchPlayer& player)
{
    if (match().state.playState != PlayState::open)
        return;
    if (match().referee.behaviour != RefereeBehaviour::watchAdvantage)
        return EVENT_post(GameEvent::ballTaken, AwardEvent{.player = player});
    RULES_clearOffsideSnapshot();
    EVENT_post(GameEvent::foulAwarded);
}
