/*
 * Carries each runner and marker of a set play from his stand to the end of his part.
 * SETPIECE_startRun fills his SetPlayRun, SETPIECE_engageRunner marks the chosen pair, and
 * SETPIECE_timeRuns sets the frames and releases everybody from waiting. From then on the task's
 * step sends an unengaged player through his rehearsed move and the engaged pair into the
 * finishing step, where the running or the jostling code takes over. The two members hold separate
 * SetPlayRun data, so frames, contact point and engagement are written to both.
 */
#include "ai/player/set_piece/run.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/player/tackle/duel_moves.h"
#include "ai/team/levels.h"
#include "match/control/controllers.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/core/search.h"
#include "system/random.h"

namespace
{

constexpr float kRunBlend = 10;

// Players start in waitForKick, and SETPIECE_timeRuns moves them to timed. From there the engaged
// pair goes to finishing and the others to decoy.
enum class RunStep
{
    waitForKick,
    timed,
    finishing,
    decoy
};

// The grade picks the row and must be 0 to 3. Grade 2 gives insidePost when accurate and overBar
// when not.
FinishChoice attackersFinish(int grade, bool accurate)
{
    using enum FinishChoice;
    constexpr FinishChoice kChoices[4][2] = {
        {wide, overBar}, {wide, atMarker}, {overBar, insidePost}, {atMarker, insidePost}};
    return kChoices[grade][accurate];
}

FinishChoice defendersFinish(int grade, bool cautious)
{
    using enum FinishChoice;
    constexpr FinishChoice kChoices[4][2] = {
        {overOwnBar, upField}, {toWing, upField}, {toWing, upField}, {toWing, behindForCorner}};
    const FinishChoice choice = kChoices[grade][cautious];
    // A draw below the limit turns the table's choice into toWing. Grade 3 and cautious keeps
    // behindForCorner only on a draw of 75 or more, while upField already survives from 50.
    return RAND_percent() < (choice == upField ? 50 : 75) ? toWing : choice;
}

// Reads run.defender and run.moves, so both must be set before the call.
void SETPIECE_cpuRunChoices(const MatchPlayer& player, SetPlayRun& run)
{
    // By grade, for a bold and for a cautious player.
    constexpr int kMarkerStyles[4][2] = {{0, 0}, {2, 0}, {1, 2}, {3, 2}};
    constexpr int kRunnerStyles[4][2] = {{2, 3}, {2, 3}, {1, 0}, {1, 2}};
    run.aggression = DIFFICULTY_leadScaledFactorB(player);
    run.accuracy = DIFFICULTY_leadScaledFactor(player);
    // With an aggression of 0.7, draws from 70 up make him cautious. In a jostling pair about half
    // of those are then made bold again.
    run.cautious = RAND_next16() % 100 >= int(run.aggression * 100);
    if (!run.moves && RAND_percent() < 50)
        run.cautious = false;
    if (run.defender)
    {
        const int grade = PLAYER_getAttributeGrade(player, Attribute::marking);
        run.style = kMarkerStyles[grade][run.cautious];
        run.finishChoice = defendersFinish(grade, run.cautious);
        return;
    }
    run.style = kRunnerStyles[PLAYER_getAttributeGrade(player, Attribute::pace)][run.cautious];
    run.finishChoice = attackersFinish(PLAYER_getAttributeGrade(player, Attribute::shotAccuracy),
                                       RAND_next16() % 100 < int(run.accuracy * 100));
}

// The way into the finishing step for both kinds of pair. The mode matters to a running pair, the
// duel position to a jostling one, and both are set whichever it is.
void SETPIECE_prepareFinish(MatchPlayer& player)
{
    constexpr int kFirstRest = 40;
    SetPlayRun& run = SETPIECE_runOf(player);
    run.mode = run.defender ? RunMode::marking : RunMode::computer;
    run.restFrames = kFirstRest;
    run.duelPosition = PLAYER_getPosition(player);
    AI_standStill(player);
    AITASK_goToStep(player, RunStep::finishing);
}

// The chosen runner backs away from his marker, to have a run at him, for as long as the time allows.
void retreatForRun(MatchPlayer& runner, SetPlayRun& run)
{
    constexpr float kRunUp = 336, kInPlace = 16, kSpeed = 4.5f;
    constexpr int kFramesForDuel = 45;
    const Vector3 position = PLAYER_getPosition(runner);
    // The time left must exceed his way to the ball from here plus 45 frames. If he needs 70, he
    // goes on backing away with 116 frames left and stops with 115.
    const bool hasTime =
        run.arrivalFrame - SETPIECE_now() > SETPIECE_framesToFinish(runner, position) + kFramesForDuel;
    // Backing away ends at 336 - 16 = 320 units from the marker, as he may never reach the exact
    // target.
    if (run.partner && hasTime && DUEL_distance(runner, *run.partner) < kRunUp - kInPlace)
    {
        const Vector3 marker = PLAYER_getPosition(*run.partner);
        const float away = MATCHMATH_heading(run.endPoint, SETPIECE_positionOf(runner).point);
        SETPIECE_runInGroup(runner, kMarkingGroup, kRunBlend);
        // The runner steers his marker's gait and facing too, because an engaged marker does
        // nothing by himself in the timed step.
        SETPIECE_runInGroup(*run.partner, kMarkingGroup, kRunBlend);
        // The clamp can leave the target nearer than 320 units to the marker; then only the time
        // test ends the retreat.
        AI_setSteerTarget(runner, FIELD_clampToPitch(PLANE_offset(marker, kRunUp, away)));
        AI_setSpeed(runner, kSpeed);
        AI_faceToward(runner, marker);
        AI_faceToward(*run.partner, position);
        return;
    }
    // Both change step together; otherwise the marker would stay behind in the timed step.
    SETPIECE_prepareFinish(runner);
    if (run.partner)
        SETPIECE_prepareFinish(*run.partner);
}

void SETPIECE_runNodeDone(MatchPlayer& player)
{
    SETPIECE_runOf(player).mode = RunMode::over;
}

void startTimedRun(MatchPlayer& player, SetPlayRun& run)
{
    // Each member of a jostling pair goes on by himself. In a running pair the runner decides when
    // both do, so his marker falls through to the return below.
    if (run.engaged && !run.moves)
        return SETPIECE_prepareFinish(player);
    if (run.engaged && !run.defender)
        return retreatForRun(player, run);
    if (run.engaged || SETPIECE_now() < run.timedFrame + run.timing.delay)
        return;
    const SetPiecePosition& place = SETPIECE_positionOf(player);
    ACTOR_of(player).playSequence(SETPIECE_moveOf(player), place.facing, kRunBlend,
                                  {.rate = run.timing.rate, .mirror = place.mirrored},
                                  SETPIECE_whenDone<SETPIECE_runNodeDone>(player));
    AITASK_goToStep(player, RunStep::decoy);
}

bool isRunOver(const SetPlayRun& run)
{
    return run.mode == RunMode::over || (run.duelState == DuelState::out && run.decided);
}

void AITASK_setPlayRun(MatchPlayer& player)
{
    constexpr int kGivesUpAfter = 5;
    SetPlayRun& run = SETPIECE_runOf(player);
    // A player whose part is over still plays out his move until endFrame. This test comes before
    // the break-up test, so a settled run is not marked as decided afterwards.
    if (isRunOver(run))
        return SETPIECE_now() >= run.endFrame ? SETPIECE_endRun(player) : void();
    // The ball may have flown past everybody.
    const bool missed = run.arrivalFrame > 0 && SETPIECE_now() > run.arrivalFrame + kGivesUpAfter;
    // A partner who has left the task ends this run as well, so neither stays on alone.
    if (missed || SETPIECE_isBrokenUp() || (run.partner && run.partner->task != Task::setPlayRun))
    {
        // Set before SETPIECE_endRun, which then posts the decided event for an engaged player,
        // not the won one.
        run.decided = true;
        return SETPIECE_endRun(player);
    }
    ACTOR_of(player).lookAt(match().ball.position);
    switch (AITASK_step<RunStep>(player))
    {
    case RunStep::waitForKick:
        return SETPIECE_playStand(player, SETPIECE_standGroup(run), SETPIECE_positionOf(player).facing,
                                  kRunBlend);
    case RunStep::timed:
        return startTimedRun(player, run);
    case RunStep::finishing:
        if (!run.pushedOff && !player.controller)
            CONTROL_switchToTeamController(player, player.team->restartController);
        return run.moves ? SETPIECE_stepRunMode(player) : SETPLAY_updateDuel(player);
    case RunStep::decoy:
        // Ends a rehearsed move that is still playing when the ball arrives. One that finishes
        // earlier has already set the mode to over.
        if (SETPIECE_now() >= run.arrivalFrame)
            SETPIECE_endRun(player);
        return;
    }
}

void leaveSetPlayRun(MatchPlayer& player)
{
    AI_cancelPendingReception(player);
    SETPIECE_returnToPhase(player);
}

const TaskRegistration kSetPlayRunTask(Task::setPlayRun,
                                       {.run = AITASK_setPlayRun, .leave = leaveSetPlayRun});

} // namespace

void SETPIECE_startRun(MatchPlayer& player)
{
    constexpr float kShortestRun = 96;
    AITASK_start(player, Task::setPlayRun);
    // Clears whatever an earlier run left behind; the fields below are then filled in the order in
    // which they are needed.
    SetPlayRun& run = SETPIECE_runOf(player) = {};
    run.partner = SETPIECE_opponentAtSpot(player);
    run.defender = player.team->index != match().state.restartTeam;
    // A marker goes by his man's move, so that the two always play the same kind of duel.
    const MatchPlayer& runner = run.defender && run.partner ? *run.partner : player;
    const SetPiecePosition& place = SETPIECE_positionOf(runner);
    const Vector3 travel = DUEL_travel(SETPIECE_moveOf(runner), place.facing, place.mirrored);
    run.endPoint = place.point + travel;
    // A rehearsed move that travels 96 units or more makes a running pair, a shorter one a
    // jostling pair.
    run.moves = MATCHMATH_planarLength(travel) >= kShortestRun;
    SETPIECE_cpuRunChoices(player, run);
    SETPIECE_placeAtPosition(player);
}

void SETPIECE_setRunVariant(RunVariant variant)
{
    SETPIECE_forEachInTask(Task::setPlayRun,
                           [&](MatchPlayer& player) { SETPIECE_runOf(player).variant = variant; });
}

// Rehearsed moves are to end as the ball arrives. At frame 1000, with 30 frames to the kick and 50
// of flight, the arrival is frame 1080, and a 60-frame move gets a delay of 20. Everyone in the
// task is put back to the timed step, so a call after the pair has begun finishing would restart
// it.
void SETPIECE_timeRuns(int framesToKick, int flightFrames)
{
    SETPIECE_forEachInTask(Task::setPlayRun,
                           [&](MatchPlayer& player)
                           {
                               SetPlayRun& run = SETPIECE_runOf(player);
                               run.timing =
                                   SETPIECE_timeMove(SETPIECE_moveOf(player), framesToKick + flightFrames);
                               run.timedFrame = SETPIECE_now();
                               run.kickFrame = run.timedFrame + framesToKick;
                               run.arrivalFrame = run.kickFrame + flightFrames;
                               AITASK_goToStep(player, RunStep::timed);
                           });
}

Vector3 SETPIECE_engageRunner(MatchPlayer& runner)
{
    SetPlayRun& run = SETPIECE_runOf(runner);
    const Animation::Sequence* const move =
        run.moves ? SETPIECE_finishMove(run) : Animation::ANIM_findSequence("B_JOSTLE_BACK");
    const auto* contact = move ? move->findEvent(Animation::EventKind::ballContact) : nullptr;
    // Without a contact event nobody is engaged: the pair keeps its decoy runs, and
    // SETPIECE_runnerReceive will return false.
    if (!contact)
        return run.endPoint;
    const Vector3 point = {run.endPoint.x, float(contact->contact.height), run.endPoint.z};
    // A marker who has left the task is dropped first, since the loop below writes to his
    // SetPlayRun.
    if (run.partner && run.partner->task != Task::setPlayRun)
        run.partner = nullptr;
    for (const PlayerRef member : {PlayerRef(runner), run.partner})
        if (member)
        {
            SETPIECE_runOf(*member).engaged = true;
            SETPIECE_runOf(*member).contactPoint = point;
        }
    return point;
}

// The apex grows with the distance: about 128 + 80 = 208 for a cross of 1300 units.
int SETPIECE_crossFrames(Vector3 from, Vector3 to)
{
    constexpr float kLowestApex = 128, kApexPerUnit = 0.00032051283f * 192;
    return BALL_framesForLob(from, to, kLowestApex + kApexPerUnit * MATCHMATH_planarDistance(from, to));
}

// Only a jostling pair can change the point and the frames; a running pair gets the frames by
// value and fits itself to them. A runner who is not engaged leaves both as they are.
void SETPIECE_runnerTarget(MatchPlayer& runner, Vector3& point, int& frames)
{
    const SetPlayRun& run = SETPIECE_runOf(runner);
    if (run.engaged && run.moves)
        SETPIECE_contestTiming(runner, frames);
    else if (run.engaged)
        SETPLAY_setUpPairMoves(runner, point, frames);
}

bool SETPIECE_runnerReceive(MatchPlayer& runner, Vector3 point, int frames)
{
    const SetPlayRun& run = SETPIECE_runOf(runner);
    if (!run.engaged || run.decided)
        return false;
    for (const PlayerRef member : {PlayerRef(runner), run.partner})
        if (member)
        {
            // The flight's real frames replace the estimate of SETPIECE_timeRuns, for both
            // members, because each tests his own arrival frame.
            SetPlayRun& own = SETPIECE_runOf(*member);
            own.arrivalFrame = SETPIECE_now() + frames;
            own.contactPoint = point;
        }
    SETPIECE_contestReceive(runner, point, frames);
    return true;
}

bool SETPIECE_anyFinishingRun()
{
    bool found = false;
    SETPIECE_forEachInTask(Task::setPlayRun,
                           [&](MatchPlayer& player)
                           {
                               const SetPlayRun& run = SETPIECE_runOf(player);
                               found = found || (run.engaged && !isRunOver(run));
                           });
    return found;
}

// Pace moves the speed from the tuned minimum, at fraction 0, to 9, at fraction 1.
float SETPIECE_runSpeed(const MatchPlayer& player)
{
    constexpr float kFastest = 9;
    return std::lerp(SETPIECE_tuning().runMinSpeed, kFastest,
                     PLAYER_getAttributeGradeFraction(player, Attribute::pace));
}

std::string_view SETPIECE_standGroup(const SetPlayRun& run)
{
    return !run.moves ? "CORNER_KICK_STAND" : run.defender ? "SP_STAND_DEFENDER" : "SP_STAND_ATTACKER";
}

bool SETPIECE_isStanding(MatchPlayer& player)
{
    return ACTOR_of(player).currentNode().getItem()->name == SETPIECE_standGroup(SETPIECE_runOf(player));
}

// Draws whether the keeper may come for the cross; the better he is, the more often he may. He always stays
// on his line when the marker is the computer's, cautious in this play and of an aggression above one half.
void SETPIECE_keeperReacts(MatchPlayer& runner)
{
    const PlayerRef marker = SETPIECE_runOf(runner).partner;
    const PlayerRef keeper = TEAM_getGoalkeeper(runner.team->opponent->index);
    // Without a marker nothing is drawn, and the keeper's ignored kick stays as it was.
    if (!marker || !keeper)
        return;
    const SetPlayRun& run = SETPIECE_runOf(*marker);
    // A mean of 80 gives 80 * 0.25 + 15 = 35, so draws from 0 to 35 let him come.
    const float percent =
        float(PLAYER_meanAttribute(*keeper, Attribute::rushing, Attribute::awareness)) * 0.25f + 15;
    const bool mayCome = marker->controller || !run.cautious || run.aggression <= 0.5f;
    // The present kick count is what he ignores, so this has to run after the delivery has been
    // counted and before another kick.
    if (!mayCome || float(RAND_next16() % 100) > percent)
        match().keepers[keeper->team->index].ignoredKick = match().ball.kickCount;
}

void SETPIECE_endRun(MatchPlayer& player)
{
    const SetPlayRun run = SETPIECE_runOf(player);
    // A decided run takes precedence over a won one. A winning marker posts the won event even if
    // he has struck the ball, a winning runner only if he has not; decoys post nothing.
    if (run.engaged && run.decided)
        EVENT_post(GameEvent::setPlayRunDecided);
    else if (run.engaged && run.winner && (run.defender || !run.struck))
        EVENT_post(GameEvent::setPlayRunWon);
    AITASK_finish(player);
}
