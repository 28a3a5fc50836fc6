// A standing receiver and his marker fight for the spot on which the ball will drop: they lean on each other
// in a tug of war, and a shove at the right moment moves the other off it.

#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/player/tackle/leaning.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

constexpr float kOnDuelPoint = 16, kJostleGap = 31.84f;

// What a member puts into one frame of the tug of war.
struct JostlePush
{
    float push = 0, weight = 1;
    bool decided = false; // his shove has started the push moves
};

// Both distances are measured to the same point and the comparison is strict, so at equal
// distances neither of the two counts as nearer.
bool isNearerThanPartner(const MatchPlayer& player, const SetPlayRun& run)
{
    return PLAYER_distanceTo(player, run.endPoint) < PLAYER_distanceTo(*run.partner, run.endPoint);
}

// --- Shoves

const Animation::Sequence* SETPLAY_matchPushMove(const MatchPlayer& player, float direction,
                                                 std::int32_t flags)
{
    // Angles are in turns, so a miss is at most 0.5. A move without a way event gets a miss of 1,
    // which is not below the starting value, and is therefore never chosen. Null means that no
    // move with these flags has a way.
    constexpr int kPushCategory = 10;
    const Animation::Sequence* best = nullptr;
    float least = 1;
    DUEL_forEachSequence({.category = kPushCategory, .flags = flags},
                         [&](const Animation::Sequence& move)
                         {
                             const auto* way = move.findEvent(Animation::EventKind::way);
                             const float miss = way ? MATCHMATH_absWrapTurn(PLAYER_getFacing(player) +
                                                                            way->way.direction - direction)
                                                    : 1;
                             if (miss < least)
                                 best = &move, least = miss;
                         });
    return best;
}

// The state is checked first because the duel may have gone on to another state by the time the
// move ends, and that must not be thrown back to standing.
void SETPLAY_pushMoveEnded(MatchPlayer& member)
{
    if (SetPlayRun& run = SETPIECE_runOf(member); run.duelState == DuelState::push)
        run.duelState = DuelState::stand;
}

// Besides playing the move, this records when and where it will end. awaitCross relies on both: it
// leaves the player alone until endFrame and then walks him to duelPosition.
void startPushMove(MatchPlayer& member, const Animation::Sequence& move)
{
    SetPlayRun& run = SETPIECE_runOf(member);
    const float facing = DUEL_bearing(member, *run.partner);
    run.duelState = DuelState::push;
    run.endFrame = DUEL_endOf(move);
    run.duelPosition = PLAYER_getPosition(member) + DUEL_travel(move, facing);
    ACTOR_of(member).playSequence(move, facing, kDuelBlend, {},
                                  SETPIECE_whenDone<SETPLAY_pushMoveEnded>(member));
}

// The stronger one can push through his opponent; the weaker one can step aside and let him stumble on.
bool SETPLAY_duelDecided(MatchPlayer& player, float direction)
{
    constexpr std::int32_t kThrough = 0x1, kAside = 0x2;
    const SetPlayRun& run = SETPIECE_runOf(player);
    const float fulcrum = SETPIECE_tuning().fulcrum;
    const bool towards = MATCHMATH_absWrapTurn(direction - DUEL_bearing(player, *run.partner)) < 0.25f;
    if (towards ? run.balance <= kWholePush - fulcrum : run.balance >= fulcrum)
        return false;
    const Animation::Sequence* const move =
        SETPLAY_matchPushMove(player, direction, towards ? kThrough : kAside);
    // Both moves must be found before either starts, or one player would go into his move while
    // the other is still leaning on him.
    const Animation::Sequence* const answer = move ? DUEL_chainEntry(*move, 1) : nullptr;
    if (!answer)
        return false;
    startPushMove(player, *move);
    startPushMove(*run.partner, *answer);
    return true;
}

// Counts the time since the last shove, and returns whether the next one may be made.
bool updateShoveTimer(SetPlayRun& run)
{
    // Has to run once a frame for each member. The bonus decays while the timer runs and is
    // dropped in the frame in which the timer reaches 0, so it can't outlast the shove that earned
    // it.
    run.pushTimer = std::max(run.pushTimer - 1, 0);
    run.jostleBonus =
        run.pushTimer > 0 ? std::max(run.jostleBonus - SETPIECE_tuning().shoveBonusDecay, 0.0f) : 0;
    return run.pushTimer == 0;
}

bool shove(MatchPlayer& player, SetPlayRun& run, float direction)
{
    // The bonus falls with the angle between the shove and the opponent: straight at him it is 0.5
    // of shoveBonus, an eighth of a turn off 0.375, and directly away from him 0. The timeout
    // starts even if the shove decides nothing.
    const float error = MATCHMATH_absWrapTurn(DUEL_bearing(player, *run.partner) - direction);
    run.pushTimer = SETPIECE_tuning().shoveTimeout;
    run.jostleBonus = (0.5f - error) * SETPIECE_tuning().shoveBonus;
    run.framesSincePush = 0;
    const bool decided = SETPLAY_duelDecided(player, direction);
    run.hasPushed = run.hasPushed || decided;
    return decided;
}

JostlePush SETPLAY_humanPush(MatchPlayer& player, SetPlayRun& run)
{
    // A stick towards the opponent, or one left alone, gives 0.5, and one pulled directly away
    // gives 0. A loser has a floor: with a balance 2 below kEvenPush it is 0.4, which replaces the
    // 0.25 of a stick held sideways. For a winner the floor is negative and has no effect.
    constexpr float kLosersFloor = 0.2f;
    const float bearing = DUEL_bearing(player, *run.partner);
    const float stick = CONTROL_getStickDirection(player.controller).value_or(bearing);
    JostlePush result = {.push = std::max(0.5f - MATCHMATH_absWrapTurn(stick - bearing),
                                          (kEvenPush - run.balance) * kLosersFloor)};
    if (const auto second = CONTROL_getSecondStickPolar(player.controller))
        run.shoveAngle = second->angle;
    // The timer call stands first so that it counts down even when no shove is wanted. An angle
    // given too early stays in shoveAngle until the timeout is over, unless a newer one replaces
    // it.
    if (updateShoveTimer(run) && run.shoveAngle)
    {
        const float direction = *std::exchange(run.shoveAngle, {});
        // A shove may miss the line through both players by an eighth of a turn. One that goes to
        // the side is used up by the exchange above, but costs no timeout.
        if (const float error = MATCHMATH_absWrapTurn(bearing - direction); error < 0.125f || error > 0.375f)
            result.decided = shove(player, run, direction);
    }
    return result;
}

bool SETPIECE_jostleLateEnough(const SetPlayRun& run)
{
    // The more aggressive he is, the longer he holds back: with 100 frames from timedFrame to the
    // kick and an aggression of 0.75, fewer than 25 must be left. Once a shove of his has decided
    // a duel this stays false.
    return !run.hasPushed && float(run.kickFrame - SETPIECE_now()) <
                                 (1 - run.aggression) * float(run.kickFrame - run.timedFrame);
}

bool SETPIECE_cpuMayPush(const SetPlayRun& run)
{
    constexpr int kLastChance = 5, kSpread = 5;
    const SetPieceTuning& tuning = SETPIECE_tuning();
    // Shortly before the kick no wait applies. Earlier, aggression shortens it: a share of 0.2 and
    // an aggression of 0.5 take 10 frames off cpuMoveTimer. The random part is drawn anew at each
    // call and keeps the shoves from coming at a fixed beat.
    return SETPIECE_now() >= run.kickFrame - kLastChance ||
           run.framesSincePush > RAND_next16() % kSpread -
                                     int(tuning.cpuAggressionShare * run.aggression * 100) +
                                     tuning.cpuMoveTimer;
}

// Returns the computer's push. The player nearer to the spot shoves only when his balance is very low or very
// high; the other one shoves whenever his timer allows it.
JostlePush SETPIECE_jostleDecide(MatchPlayer& player, SetPlayRun& run)
{
    // With a share of 0.2 and an aggression of 0.5 the push is 0.4 and the weight 0.9, or 1.26 for
    // the player nearer to the spot. Full aggression gives 0.5 and 1 before that factor.
    constexpr float kWeak = 3, kStrong = 7;
    constexpr float kFirmStand = 1.4f; // the weight of one who stands on the spot against one who must win it
    const float share = SETPIECE_tuning().cpuAggressionShare;
    JostlePush result = {.push = 0.5f - share + share * run.aggression,
                         .weight = 1 - share + share * run.aggression};
    run.framesSincePush++;
    if (isNearerThanPartner(player, run))
        result.weight *= kFirmStand;
    bool wanted = false;
    if (!isNearerThanPartner(player, run))
        wanted = SETPIECE_cpuMayPush(run);
    else if (run.balance < kWeak)
        wanted = !run.hasPushed && SETPIECE_cpuMayPush(run);
    else if (run.balance > kStrong)
        wanted = SETPIECE_cpuMayPush(run) && SETPIECE_jostleLateEnough(run);
    else
        run.framesSincePush = 0;
    // Half a turn away from the opponent is a direction that SETPLAY_duelDecided takes as stepping
    // aside. A weak player for whom it is too early shoves straight at the other instead, which
    // still earns him the bonus.
    const bool aside = run.balance < kWeak && SETPIECE_jostleLateEnough(run);
    if (updateShoveTimer(run) && wanted)
        result.decided = shove(player, run, DUEL_bearing(player, *run.partner) + (aside ? 0.5f : 0));
    return result;
}

// --- The jostle

JostlePush pushOf(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    return player.controller ? SETPLAY_humanPush(player, run) : SETPIECE_jostleDecide(player, run);
}

// Returns false once a shove has decided it.
bool SETPLAY_tugOfWar(MatchPlayer& a, MatchPlayer& b)
{
    constexpr float kLosing = 6.8f, kWinning = 3.2f;
    constexpr int kIgnoresBalancePercent = 35;
    const SetPieceTuning& tuning = SETPIECE_tuning();
    SetPlayRun &runA = SETPIECE_runOf(a), &runB = SETPIECE_runOf(b);
    // pushOf changes timers and bonuses, so it may be called just once a frame for each member. If
    // the shove of a decides the duel, b is not asked any more, since startPushMove has already
    // put both into their moves.
    const JostlePush pushA = pushOf(a);
    if (pushA.decided)
        return false;
    JostlePush pushB = pushOf(b);
    if (pushB.decided)
        return false;
    const bool bothHuman = a.team->humanControllers > 0 && b.team->humanControllers > 0;
    const int lead =
        PLAYER_getAttribute(a, Attribute::strength) - PLAYER_getAttribute(b, Attribute::strength);
    const float edge =
        tuning.strengthWeight * tuning.strengthDifference.value_or(bothHuman ? 0 : float(lead) * 0.01f);
    // The computer's marker gives everything when he is losing, and saves his strength when he is winning.
    if (!b.controller && !isNearerThanPartner(b, runB) && RAND_percent() > kIgnoresBalancePercent)
        pushB.push = runA.balance > kLosing ? 1 : runA.balance < kWinning ? 0 : pushB.push;
    // With pushes of 0.5, weights of 1, an edge of 0.1 and no bonuses, a gains 0.55 - 0.45 = 0.1
    // in one frame. The other balance is derived from this one so that the two keep adding up to
    // kWholePush.
    runA.balance = std::clamp(runA.balance + (pushA.push * (1 + edge) + runA.jostleBonus) * pushA.weight -
                                  (pushB.push * (1 - edge) + runB.jostleBonus) * pushB.weight,
                              0.0f, kWholePush);
    runB.balance = kWholePush - runA.balance;
    return true;
}

// The attacker's task moves both.
void stepBoxJostle(MatchPlayer& attacker, MatchPlayer& marker)
{
    constexpr float kGivenGround = 0.12f;
    if (!SETPLAY_tugOfWar(attacker, marker))
        return;
    const float balance = SETPIECE_runOf(attacker).balance, fulcrum = SETPIECE_tuning().fulcrum;
    const float bearing = DUEL_bearing(attacker, marker);
    // The pair drifts towards the one who is clearly losing. If the attacker wins, he is set 15.8
    // behind the old middle and the marker 16.04 beyond it: the gap stays the same while the
    // middle moves by 0.12 a frame.
    const float shift = balance > kWholePush - fulcrum ? kGivenGround : balance < fulcrum ? -kGivenGround : 0;
    const Vector3 middle = (PLAYER_getPosition(attacker) + PLAYER_getPosition(marker)) * 0.5f;
    ACTOR_of(attacker).setPosition(PLANE_offset(middle, shift - kJostleGap / 2, bearing));
    ACTOR_of(marker).setPosition(PLANE_offset(middle, shift + kJostleGap / 2, bearing));
    LEAN_push(attacker, bearing, bearing, balance);
    LEAN_push(marker, bearing + 0.5f, bearing + 0.5f, kWholePush - balance);
}

bool isPullingAway(const MatchPlayer& player, const MatchPlayer& partner)
{
    const auto stick = CONTROL_getStickDirection(player.controller);
    return stick && MATCHMATH_absWrapTurn(*stick - DUEL_bearing(player, partner)) > 0.25f;
}

void startBoxJostle(MatchPlayer& member, SetPlayRun& run)
{
    run.duelState = DuelState::jostle;
    run.balance = kEvenPush;
    run.jostleBonus = 0;
    LEAN_start(member, DUEL_bearing(member, *run.partner), kEvenPush, kDuelBlend);
}

void checkDuelState(MatchPlayer& player, SetPlayRun& run)
{
    if (!run.partner)
        return;
    SetPlayRun& other = SETPIECE_runOf(*run.partner);
    const bool parting = isPullingAway(player, *run.partner) || isPullingAway(*run.partner, player);
    if (run.duelState == DuelState::jostle && other.duelState == DuelState::jostle && !parting)
        return;
    // One member's check starts the jostle for both, and the partner's own check then finds it
    // running. A partner who is past this stage, for example in a push move, must not be drawn
    // back into it.
    if (other.duelState <= DuelState::jostle && !parting &&
        DUEL_distance(player, *run.partner) < kLeaningDistance)
    {
        startBoxJostle(player, run);
        return startBoxJostle(*run.partner, other);
    }
    const bool walks = player.controller ? CONTROL_getStickDirection(player.controller).has_value()
                                         : PLAYER_distanceTo(player, run.endPoint) > kOnDuelPoint;
    run.duelState = walks ? DuelState::approach : DuelState::stand;
}

void approachInBox(const MatchPlayer& player, Vector3 target, Vector3 duelPoint)
{
    constexpr std::string_view kGroup = "CORNER_KICK_MG";
    constexpr float kSlowWithin = 80, kSpeedUpPerUnit = 0.00625f, kPitchMargin = 32;
    SETPIECE_runInGroup(player, kGroup, kDuelBlend);
    // The speed depends on the distance to the duel point, not to the target: up to 80 units it is
    // the minimum, at 160 halfway between the two, and from 240 on the maximum.
    const float share =
        std::clamp((PLAYER_distanceTo(player, duelPoint) - kSlowWithin) * kSpeedUpPerUnit, 0.0f, 1.0f);
    AI_setSpeed(player, std::lerp(SETPIECE_tuning().jostleMinSpeed, SETPIECE_tuning().jostleMaxSpeed, share));
    ACTOR_of(player).setMoveTarget(AI_clampToPitch(target, kPitchMargin),
                                   PLAYER_distanceTo(player, target) < kOnDuelPoint);
    AI_faceBall(player);
}

// Between the kick and the jump both turn to the ball, and the beaten one closes up to the winner.
void awaitCross(const MatchPlayer& player, const SetPlayRun& run)
{
    if (LEAN_isLeaning(player))
        return LEAN_push(player, PLAYER_angleToBall(player), DUEL_bearing(player, *run.partner), kEvenPush);
    if (SETPIECE_now() >= run.endFrame)
        approachInBox(player, run.duelPosition, run.duelPosition);
}

} // namespace

void SETPLAY_updateDuel(MatchPlayer& player)
{
    constexpr float kLookAhead = 160, kStandBlend = 20;
    SetPlayRun& run = SETPIECE_runOf(player);
    const int now = SETPIECE_now();
    // duelPosition follows the player only while the duel is open. After a shove it holds the end
    // of the push move, which awaitCross still needs, so it must not be overwritten then.
    if (run.duelState <= DuelState::jostle)
    {
        checkDuelState(player, run);
        run.duelPosition = PLAYER_getPosition(player);
    }
    switch (run.duelState)
    {
    case DuelState::approach:
    {
        const auto stick = CONTROL_getStickDirection(player.controller);
        return approachInBox(
            player, stick ? PLANE_offset(run.duelPosition, kLookAhead, *stick) : run.endPoint, run.endPoint);
    }
    case DuelState::stand:
        return SETPIECE_playStand(player, SETPIECE_standGroup(run), PLAYER_angleToBall(player), kStandBlend);
    case DuelState::jostle:
        return run.defender ? void() : stepBoxJostle(player, *run.partner);
    case DuelState::waitForBall:
        // The winner starts as late as his move allows: if it meets the ball in its frame 18 and
        // the ball arrives in frame 100, he starts in frame 82, or at readyFrame if that is later.
        if (run.winner && now >= run.readyFrame &&
            run.arrivalFrame - now <= SETPIECE_contactFrame(SETPIECE_sequence(run.duelMove)))
            return SETPLAY_startContestPlay(player);
        return awaitCross(player, run);
    case DuelState::jump:
        return now >= run.moveFrame ? SETPLAY_playContest(player) : void();
    case DuelState::contest:
        if (now < run.arrivalFrame)
            return;
        run.mode = RunMode::over;
        return run.winner ? SETPIECE_strike(player) : void();
    case DuelState::push:
    case DuelState::out:
        return;
    }
}
