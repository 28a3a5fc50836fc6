// The feint with which a set play's runner tries to get past his marker. Each of the two picks a way by his
// style, and the one who has read the other better gets his way.

#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/player/tackle/duel_moves.h"
#include "geom2d/geometry.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

constexpr int kFeintCategory = 11;
constexpr std::array kRunAngles = {0.25f, 1.0f / 6, 1.0f / 12, 0.0f, -1.0f / 12, -1.0f / 6, -0.25f};

// Returns the feint that leads nearest to that angle. Feints are made for the left and mirrored for the
// right.
const Animation::Sequence* SETPIECE_findFeint(float angle)
{
    const Animation::Sequence* best = nullptr;
    float least = 1;
    DUEL_forEachSequence({.category = kFeintCategory},
                         [&](const Animation::Sequence& feint)
                         {
                             const auto* way = feint.findEvent(Animation::EventKind::way);
                             const float miss = way ? std::fabs(way->way.direction - std::fabs(angle)) : 1;
                             if (miss < least)
                                 best = &feint, least = miss;
                         });
    return best;
}

FeintOutcome outcomeOf(const Animation::Sequence* feint)
{
    constexpr std::uint32_t kMarkerAhead = 0x2, kRunnerAhead = 0x4, kNoContest = 0x8;
    const std::uint32_t flags = feint ? feint->flags : 0;
    return flags & kMarkerAhead   ? FeintOutcome::markerAhead
           : flags & kRunnerAhead ? FeintOutcome::runnerAhead
           : flags & kNoContest   ? FeintOutcome::noContest
                                  : FeintOutcome::open;
}

// Returns the first angle whose outcome lies nearest to the limit without passing it. `direction` is 1 for a
// ceiling and -1 for a floor.
float pickRunAngle(FeintOutcome limit, int direction)
{
    float best = kRunAngles.front();
    int least = std::numeric_limits<int>::max();
    for (const float angle : kRunAngles)
        if (const int room = (int(limit) - int(outcomeOf(SETPIECE_findFeint(angle)))) * direction;
            room >= 0 && room < least)
            best = angle, least = room;
    return best;
}

float SETPLAY_pickRunAngleHigh(const SetPlayRun& runner)
{
    using enum FeintOutcome;
    return pickRunAngle(std::array{markerAhead, runnerAhead, open, noContest}[runner.style], 1);
}

float SETPLAY_pickRunAngleLow(const SetPlayRun& marker)
{
    using enum FeintOutcome;
    return pickRunAngle(std::array{runnerAhead, markerAhead, open, noContest}[marker.style], -1);
}

// Returns how far the player is from the straight way between his opponent and the end of the run.
float distanceFromDuelLine(const MatchPlayer& player, const SetPlayRun& run)
{
    return PLAYER_distanceTo(
        player, AI_projectOnLine(PLAYER_getPosition(player), PLAYER_getPosition(*run.partner), run.endPoint));
}

bool SETPLAY_attackerBeatsMarker(const MatchPlayer& runner, const SetPlayRun& run)
{
    constexpr std::array kWithin = {0.0f, 48.0f, 31.68f, 15.84f};
    const auto grade = std::size_t(
        SETPIECE_tuning().attackerGrade.value_or(PLAYER_getAttributeGrade(runner, Attribute::awareness)));
    return grade < kWithin.size() && distanceFromDuelLine(runner, run) < kWithin[grade];
}

bool SETPLAY_defenderLosesMan(const MatchPlayer& marker, const SetPlayRun& run)
{
    constexpr std::array kWithin = {72.0f, 48.0f, 24.0f};
    const auto grade = std::size_t(
        SETPIECE_tuning().defenderGrade.value_or(PLAYER_getAttributeGrade(marker, Attribute::marking)));
    return grade >= kWithin.size() || distanceFromDuelLine(marker, run) > kWithin[grade];
}

// Returns the way that the feint takes, relative to the run.
float chooseFeintAngle(MatchPlayer& runner, MatchPlayer& marker, float heading)
{
    const SetPlayRun &attack = SETPIECE_runOf(runner), &defence = SETPIECE_runOf(marker);
    const bool beats = SETPLAY_attackerBeatsMarker(runner, attack);
    const bool runnersWay = beats == SETPLAY_defenderLosesMan(marker, defence) ? beats : RAND_next16() & 1;
    if (const auto stick = CONTROL_getStickDirection((runnersWay ? runner : marker).controller))
        return MATCHMATH_wrapTurn(*stick - heading);
    const float angle = runnersWay ? SETPLAY_pickRunAngleHigh(attack) : SETPLAY_pickRunAngleLow(defence);
    return MATCHMATH_wrapTurn(DUEL_bearing(runner, marker) - heading) > 0 ? -angle
                                                                          : angle; // away from the marker
}

} // namespace

bool SETPIECE_startFeint(MatchPlayer& runner)
{
    constexpr int kSpareFrames = 8; // he is at speed already, which the estimate of his way does not know
    SetPlayRun& run = SETPIECE_runOf(runner);
    if (!run.partner)
        return false;
    MatchPlayer& marker = *run.partner;
    const float heading = PLAYER_angleToPoint(runner, run.endPoint);
    const float angle = chooseFeintAngle(runner, marker, heading);
    const bool mirror = angle < 0;
    const Animation::Sequence* const feint = SETPIECE_findFeint(angle);
    if (!feint)
        return false;
    const Vector3 end = PLAYER_getPosition(runner) + DUEL_travel(*feint, heading, mirror);
    if (DUEL_endOf(*feint) + SETPIECE_framesToFinish(runner, end) > run.arrivalFrame + kSpareFrames)
        return false;
    ACTOR_of(runner).playSequence(*feint, heading, kDuelBlend, {.mirror = mirror});
    if (const Animation::Sequence* follow = DUEL_chainEntry(*feint, 1))
    {
        const float turn = feint->bank->getTurnBetween(feint->id, follow->id);
        ACTOR_of(marker).playSequence(*follow, MATCHMATH_wrapTurn(heading + (mirror ? -turn : turn)),
                                      kDuelBlend, {.mirror = mirror});
    }
    run.outcome = outcomeOf(feint);
    run.noContest = run.outcome == FeintOutcome::noContest;
    run.endFrame = DUEL_endOf(*feint);
    run.mode = SETPIECE_runOf(marker).mode = RunMode::feint;
    return true;
}
