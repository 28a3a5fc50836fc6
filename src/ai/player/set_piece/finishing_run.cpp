// How a set play's runner gets away from his marker, or does not: a run at him, and a feint. What comes of
// the feint depends on how the two are placed and on the ways that they choose.

#include "ai/player/set_piece/run_geometry.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/player/tackle/duel_moves.h"
#include "match/control/aim.h"
#include "match/core/attributes.h"
#include "system/random.h"

namespace
{

constexpr int kFeintCategory = 11;
constexpr std::array kRunAngles = {0.25f, 1.0f / 6, 1.0f / 12, 0.0f, -1.0f / 12, -1.0f / 6, -0.25f};
constexpr float kFeintBlend = 15;

FeintOutcome outcomeOf(const Animation::Sequence* feint)
{
    constexpr std::uint32_t kMarkerAhead = 0x2, kRunnerAhead = 0x4, kNoContest = 0x8;
    const std::uint32_t flags = feint ? feint->flags : 0;
    return flags & kMarkerAhead   ? FeintOutcome::markerAhead
           : flags & kRunnerAhead ? FeintOutcome::runnerAhead
           : flags & kNoContest   ? FeintOutcome::noContest
                                  : FeintOutcome::open;
}

// Returns the feint that leads nearest to that angle from the way to the run's end. Feints are made for the
// left and mirrored for the right.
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

// The better the player, the farther he may be from the planned path and still win his part of the duel.
void SETPLAY_attackerBeatsMarker(MatchPlayer& runner)
{
    constexpr std::array kWithin = {0.0f, 15.84f, 31.68f, 48.0f}; // by grade
    const auto grade = std::size_t(
        SETPIECE_tuning().attackerGrade.value_or(PLAYER_getAttributeGrade(runner, Attribute::awareness)));
    SETPIECE_runOf(runner).runnerAway =
        grade < kWithin.size() && PLAYER_distanceTo(runner, SETPIECE_pathPoint(runner)) < kWithin[grade];
}

void SETPLAY_defenderLosesMan(MatchPlayer& marker)
{
    constexpr std::array kWithin = {0.0f, 24.0f, 48.0f, 72.0f}; // by grade
    const auto grade = std::size_t(
        SETPIECE_tuning().defenderGrade.value_or(PLAYER_getAttributeGrade(marker, Attribute::marking)));
    SETPIECE_runOf(marker).runnerAway =
        grade >= kWithin.size() || PLAYER_distanceTo(marker, SETPIECE_pathPoint(marker)) >= kWithin[grade];
}

// The marker's side of a run: he prepares for one way past him, and may have lost his man already.
void SETPLAY_trackRun(MatchPlayer& marker)
{
    SetPlayRun& run = SETPIECE_runOf(marker);
    run.runAngle = SETPLAY_pickRunAngleLow(run);
    SETPLAY_defenderLosesMan(marker);
}

// Returns where the run at the marker ends: before him, and a little to the side on which it will pass him.
Vector3 runTarget(const MatchPlayer& runner, const SetPlayRun& run)
{
    constexpr float kSideShare = 0.25f;
    const float toRunner = DUEL_bearing(*run.partner, runner);
    return PLANE_offset(PLAYER_getPosition(*run.partner), kFeintDistance,
                        toRunner + kSideShare * run.runAngle);
}

// The end of the run at the marker.
void SETPLAY_markRunDone(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    if (run.mode == RunMode::approach)
        run.mode = RunMode::duel;
}

// The end of a feint that nothing has followed.
void SETPIECE_feintDone(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    if (run.mode == RunMode::duel)
        run.mode = run.defender ? RunMode::marking : RunMode::computer;
}

// Returns the way that the runner takes past his marker, as an angle from that to the run's end. He chooses
// it if he has got away, and the marker forces his own way on him if not; a draw decides where their tests
// differ.
float SETPIECE_duelPick(MatchPlayer& runner, MatchPlayer& marker, float heading)
{
    SetPlayRun &attack = SETPIECE_runOf(runner), &defence = SETPIECE_runOf(marker);
    SETPLAY_attackerBeatsMarker(runner);
    SETPLAY_trackRun(marker);
    const bool runnersWay = attack.runnerAway == defence.runnerAway ? attack.runnerAway : RAND_next16() & 1;
    if (const auto aim = CONTROL_getAimHeading((runnersWay ? runner : marker).controller))
        return MATCHMATH_wrapTurn(*aim - heading);
    const float angle = (runnersWay ? attack : defence).runAngle;
    const bool markerOnLeft = MATCHMATH_wrapTurn(DUEL_bearing(runner, marker) - heading) > 0;
    return markerOnLeft ? -angle : angle;
}

void playFeint(MatchPlayer& runner, MatchPlayer& marker, const Animation::Sequence& feint,
               Animation::Playback playback)
{
    const float heading = PLAYER_angleToPoint(runner, SETPIECE_runOf(runner).endPoint);
    ACTOR_of(runner).playSequence(feint, heading, kFeintBlend, playback,
                                  SETPIECE_whenDone<SETPIECE_feintDone>(runner));
    if (const Animation::Sequence* follow = DUEL_chainEntry(feint, 1))
        ACTOR_of(marker).playSequence(
            *follow, SETPIECE_placePaired(feint, *follow, {.facing = heading}, playback.mirror).facing,
            kDuelBlend, playback, SETPIECE_whenDone<SETPIECE_feintDone>(marker));
}

MatchPlayer& SETPIECE_duelOutcome(MatchPlayer& runner, FeintOutcome outcome)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    run.noContest = outcome == FeintOutcome::noContest;
    return outcome == FeintOutcome::markerAhead   ? *run.partner
           : outcome == FeintOutcome::runnerAhead ? runner
                                                  : SETPIECE_contestWinner(runner);
}

// The feint shows which way it goes, and the marker answers.
void SETPIECE_duel(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    MatchPlayer& marker = *run.partner;
    const float angle = SETPIECE_duelPick(runner, marker, PLAYER_angleToPoint(runner, run.endPoint));
    const Animation::Sequence* const feint = SETPIECE_findFeint(angle);
    playFeint(runner, marker, *feint, {.start = AI_moveProgress(runner), .mirror = angle < 0});
    SETPIECE_startContest(SETPIECE_duelOutcome(runner, outcomeOf(feint)));
}

} // namespace

std::optional<int> SETPLAY_planFinishingRun(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    run.runAngle = SETPLAY_pickRunAngleHigh(run);
    const Animation::Sequence* const feint = SETPIECE_findFeint(run.runAngle);
    const Animation::MoveGroup* const group = Animation::ANIM_findMoveGroup(kMarkingGroup);
    if (!run.partner || !feint || !group)
        return {};
    const float heading = PLAYER_angleToPoint(runner, run.endPoint);
    MoveStart end = {run.snapshot.position, heading};
    float frames = 0;
    if (DUEL_distance(runner, *run.partner) > 2 * kFeintDistance)
    {
        Animation::TargetedMoveNode node(*group);
        end.point = runTarget(runner, run);
        if (!SETPIECE_markingMoveTo(node, runner,
                                    {run.snapshot.stride, run.snapshot.position, end.point, heading}))
            return {};
        frames += node.getDuration();
    }
    end = SETPIECE_carry(*feint, end, feint->length());
    return run.arrivalFrame - int(frames + feint->length()) - SETPIECE_framesToFinish(runner, end.point);
}

bool SETPLAY_buildRunMove(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    if (!run.partner || DUEL_distance(runner, *run.partner) <= 2 * kFeintDistance ||
        !SETPIECE_markingMove(runner, runTarget(runner, run), DUEL_bearing(runner, *run.partner), 0,
                              SETPIECE_whenDone<SETPLAY_markRunDone>(runner)))
        return false;
    run.mode = RunMode::approach;
    return true;
}

bool SETPIECE_feintFits(MatchPlayer& runner)
{
    constexpr int kSpareFrames = 8; // he is at speed already, which the estimate of his way does not know
    const SetPlayRun& run = SETPIECE_runOf(runner);
    const Animation::Sequence* const feint = SETPIECE_findFeint(0);
    if (!run.partner || !feint || run.feinted)
        return false;
    const MoveStart start = {PLAYER_getPosition(runner), PLAYER_angleToPoint(runner, run.endPoint)};
    return DUEL_endOf(*feint) +
               SETPIECE_framesToFinish(runner, SETPIECE_carry(*feint, start, feint->length()).point) <=
           run.arrivalFrame + kSpareFrames;
}

void SETPIECE_startFeint(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    const Animation::Sequence& feint = *SETPIECE_findFeint(0);
    const auto* shown = feint.findEvent(Animation::EventKind::partnerContact);
    playFeint(runner, *run.partner, feint, {});
    run.feinted = true;
    run.duelFrame = SETPIECE_now() + (shown ? shown->frame : 0);
    run.mode = SETPIECE_runOf(*run.partner).mode = RunMode::duel;
}

void SETPIECE_duelStep(MatchPlayer& player)
{
    SetPlayRun& run = SETPIECE_runOf(player);
    if (run.defender)
        return;
    if (SETPIECE_feintFits(player))
        SETPIECE_startFeint(player);
    else if (!run.feinted)
        SETPIECE_startContest(SETPIECE_contestWinner(player));
    else if (SETPIECE_now() >= run.duelFrame)
        SETPIECE_duel(player);
}
