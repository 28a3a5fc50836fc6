// The taker of a corner or an indirect free kick (Task::setPieceReceiver). He chooses one of three runners,
// counts down while they start, and crosses to the point where that runner's pair will meet the ball.

#include "ai/player/receive/reception.h"
#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/set_pieces.h"
#include "ai/player/set_piece/takers.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/team/messages.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/ball/tables.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/core/events.h"
#include "match/restarts/kick_displays.h"
#include "system/random.h"

namespace
{

// The order matters: AITASK_setPlayKicker compares steps with <= and < to decide about the
// controller and about where the taker looks.
enum class CrossStep
{
    waitForReferee,
    choose,
    countdown,
    runUp,
    followThrough
};

struct CrossTask
{
    RunUp runUp;
    Vector3 aim;
    int flightFrames;
    bool chosen;
    PlayerRef receiver; // none if the side has no runner
    std::array<PlayerRef, kSetPlayRunners> candidates;
    int countdown;  // frames from the choice to the run-up
    int timedFrame; // in which the countdown began
};

PlayerRef findCrossTaker()
{
    // The task is checked because the data of a taker may be read as a CrossTask only while he has
    // this task. Another kind of taker gives null.
    const PlayerRef taker = match().state.marker.taker;
    return taker && taker->task == Task::setPieceReceiver ? taker : nullptr;
}

void collectCandidates(const MatchPlayer& taker, CrossTask& task)
{
    // The slot comes from the kind of the runner's spot, so the runner kinds must follow each
    // other from firstRunner on. If two mates had the same kind, the later one would take the
    // slot.
    for (const PlayerRef mate : taker.team->onPitch())
        if (mate->task == Task::setPlayRun)
            task.candidates[int(SETPIECE_positionOf(*mate).kind) - int(SpotKind::firstRunner)] = mate;
}

// An index without a runner is replaced by one of those that have one.
PlayerRef candidateFor(const CrossTask& task, int index)
{
    if (index >= 0 && index < kSetPlayRunners && task.candidates[index])
        return task.candidates[index];
    PlayerRef drawn;
    int seen = 0;
    // Draws evenly in one pass: the second runner replaces the first with a chance of 1/2 and the
    // third replaces either with 1/3, which leaves each of three with 1/3. Empty slots are not
    // counted, and without any runner the result is null.
    for (const PlayerRef candidate : task.candidates)
        if (candidate && RAND_next16() % ++seen == 0)
            drawn = candidate;
    return drawn;
}

bool SETPIECE_kickDecision(const MatchPlayer& taker, const CrossTask& task)
{
    constexpr int kComputerChooses = 100, kComputerKicks = 180, kHumanPatience = 1500;
    const bool human = taker.team->humanControllers > 0;
    // The pick reaches this same task through the match state and sets chosen, which is why the
    // return reads it afterwards. A human's cross goes ahead as soon as a receiver is chosen,
    // while the computer still waits for its second limit.
    if (!task.chosen && taker.subStateFrames >= (human ? kHumanPatience : kComputerChooses))
        SETPIECE_pickKickReceiver(RAND_next16() % kSetPlayRunners);
    return task.chosen && (human || taker.subStateFrames >= kComputerKicks);
}

void promptForReceiver(const MatchPlayer& taker, const CrossTask& task)
{
    if (taker.team->humanControllers == 0)
        return;
    for (int index = 0; index < kSetPlayRunners; index++)
        if (task.candidates[index])
            AIMSG_post(task.candidates[index], 1, AiMessageType::passChoice, float(index));
}

int framesFromChoiceToKick(const CrossTask& task)
{
    return task.countdown + SETPIECE_contactFrame(SETPIECE_sequence(task.runUp.move));
}

void startCountdown(MatchPlayer& taker, CrossTask& task)
{
    const int frames = framesFromChoiceToKick(task);
    // The stands and the runs are timed once, from the values of this frame. A later change of
    // countdown or flightFrames would make the pair and the ball miss each other.
    task.timedFrame = SETPIECE_now();
    match().state.restartWaiting = false;
    match().kickCountdown = {taker.team->index == 0 ? CountdownOwner::team0 : CountdownOwner::team1, 100};
    EVENT_post(GameEvent::setPieceKicked);
    SETPIECE_timeStandMoves(frames + task.flightFrames);
    SETPIECE_timeRuns(frames, task.flightFrames);
    SETPIECE_releaseSecondTaker(frames);
    AITASK_goToStep(taker, CrossStep::countdown);
}

void showKickTarget(const MatchPlayer& taker, const CrossTask& task, int frames)
{
    AIMSG_cancel(taker, AiMessageType::kickTarget);
    AIMSG_post(taker, frames, AiMessageType::kickTarget, task.aim.x, task.aim.z);
}

void showCountdown(const MatchPlayer& taker, const CrossTask& task)
{
    // At least 1, since the number is a divisor. With 80 frames in all and 20 of them gone, 75
    // percent are shown; the run-up is part of the count.
    const int frames = std::max(framesFromChoiceToKick(task), 1);
    match().kickCountdown.percent = float(frames - (SETPIECE_now() - task.timedFrame)) * 100 / float(frames);
    showKickTarget(taker, task, 1);
}

// A corner's curl is reduced until the ball no longer starts towards the goal line, where it would be out.
float SETPIECE_setPlayCurl(const CrossTask& task)
{
    constexpr float kCurl = 0.05f, kReduction = 5.0f / 6;
    constexpr int kTries = 25;
    const std::uint32_t flags = SETPIECE_sequence(task.runUp.move).flags;
    float curl = flags & kRunUpCurlsLeft ? kCurl : flags & kRunUpCurlsRight ? -kCurl : 0;
    curl = task.runUp.mirrored ? -curl : curl;
    if (match().state.playState != PlayState::cornerKick)
        return curl;
    // The curl is tried first and reduced afterwards: 0.05, then 0.0417, then 0.0347. A launch
    // passes if its z doesn't point to the side of the pitch on which the ball lies. If no try
    // passes, the cross is hit straight.
    for (int i = 0; i < kTries; i++, curl *= kReduction)
        if (const auto launch = BALL_velocityFromBall(task.aim, task.flightFrames, curl);
            launch && launch->z * match().ball.position.z <= 0)
            return curl;
    return 0;
}

void deliverCross(MatchPlayer& taker, CrossTask& task)
{
    constexpr std::uint32_t kKickCross = 0x1;
    constexpr int kReportedPower = 50;
    const bool freeKick = match().state.playState == PlayState::freeKick;
    const PlayEvent kick = {.player = taker,
                            .subKind = int(KickKind::lofted),
                            .value = kReportedPower,
                            .team = taker.team->index,
                            .position = match().ball.position};
    // The receiver was picked many frames ago and may have lost his run since. In that case there
    // is no contest, and the cross is steered to the keeper.
    const bool runs = task.receiver && task.receiver->task == Task::setPlayRun;
    AITASK_goToStep(taker, CrossStep::followThrough);
    match().kickCountdown = {};
    BALL_clearPossessor(taker);
    if (runs)
        SETPIECE_runnerTarget(*task.receiver, task.aim, task.flightFrames);
    // Must come before the kick, because the launch is calculated from where the ball lies now.
    const float curl = SETPIECE_setPlayCurl(task);
    if (runs)
        EVENT_post(GameEvent::setPieceContest);
    EVENT_post(GameEvent::restartTaken);
    BALL_kickWithCurl(task.aim, task.flightFrames, taker, kKickCross, {.spin = curl, .corrects = true});
    // A cross that no pair is going to meet is the keeper's, like a shot.
    if (!runs || !SETPIECE_runnerReceive(*task.receiver, task.aim, task.flightFrames))
        BALL_steerShotToKeeper(taker, ShotKick::lofted, 0, 1);
    taker.struckKickCount = match().ball.kickCount;
    showKickTarget(taker, task, task.flightFrames);
    SETPIECE_setKickFrame();
    EVENT_post(GameEvent::kickMade, kick);
    EVENT_post(freeKick ? GameEvent::freeKickDelivered : GameEvent::setPieceDelivered, kick);
}

void AITASK_setPlayKicker(MatchPlayer& taker)
{
    CrossTask& task = AITASK_data<CrossTask>(taker);
    const CrossStep step = AITASK_step<CrossStep>(taker);
    // A broken-up set piece ends the task up to the kick. After it, the taker is released when his
    // kicking move no longer locks him.
    if (step == CrossStep::followThrough ? !AI_isMoveLocked(taker) : SETPIECE_isBrokenUp())
        return AITASK_finish(taker);
    if (step <= CrossStep::choose && !taker.controller)
        CONTROL_switchToTeamController(taker, taker.team->restartController);
    AI_setHeadingValue(taker, task.runUp.facing);
    ACTOR_of(taker).lookAt(step < CrossStep::runUp ? task.aim : match().ball.position);
    switch (step)
    {
    case CrossStep::waitForReferee:
        if (!SETPIECE_isReady())
            return;
        collectCandidates(taker, task);
        return AITASK_goToStep(taker, CrossStep::choose);
    case CrossStep::choose:
        return SETPIECE_kickDecision(taker, task) ? startCountdown(taker, task)
                                                  : promptForReceiver(taker, task);
    case CrossStep::countdown:
        showCountdown(taker, task);
        if (SETPIECE_now() < task.timedFrame + task.countdown)
            return;
        SETPIECE_beginRunUp(taker, task.runUp);
        return AITASK_goToStep(taker, CrossStep::runUp);
    case CrossStep::runUp:
        showCountdown(taker, task);
        // Asks for this frame or a later one, so the cross is still made if the exact frame is
        // passed over. deliverCross changes the step, which keeps it from being made twice.
        if (SETPIECE_now() >= task.runUp.kickFrame)
            deliverCross(taker, task);
        return;
    case CrossStep::followThrough:
        return;
    }
}

const TaskRegistration kCrossTakerTask(Task::setPieceReceiver,
                                       {.run = AITASK_setPlayKicker, .leave = SETPIECE_endTakerTask});

} // namespace

void AI_startSetPlayKicker(MatchPlayer& taker)
{
    constexpr int kUsualFlight = 60;
    SETPIECE_becomeTaker(taker, Task::setPieceReceiver);
    // Moves the other side on to its next controller, the one that SETPIECE_pickKickReceiver later
    // hands to the marker of the chosen runner.
    taker.team->opponent->restartController++;
    CrossTask& task = AITASK_data<CrossTask>(taker);
    // The goal and the usual flight are what the cross is made with if no runner is found. The aim
    // also has to be set before the run-up is placed by it.
    task.aim = TEAM_attackedGoal(*taker.team);
    task.flightFrames = kUsualFlight;
    task.runUp = SETPIECE_placeTaker(taker, 0, SETPIECE_kickPoint(), task.aim);
    AI_placeStanding(taker, task.runUp.start, task.runUp.facing);
    EVENT_post(GameEvent::setPieceTakerReady);
    AITASK_setPlayKicker(taker);
}

void SETPIECE_pickKickReceiver(int index)
{
    const PlayerRef taker = findCrossTaker();
    // Covers a missing taker as well, so he may be dereferenced below. A second pick is ignored
    // because chosen is already set by the first.
    if (!SETPIECE_isChoosingReceiver())
        return;
    const SetPieceTuning& tuning = SETPIECE_tuning();
    CrossTask& task = AITASK_data<CrossTask>(*taker);
    task.chosen = true;
    task.countdown = tuning.runCountdown;
    task.receiver = candidateFor(task, tuning.receiver.value_or(index));
    // The choice counts even without a runner: chosen and countdown are set, so the kick goes
    // ahead with the aim and flight from the start of the task.
    if (!task.receiver || task.receiver->task != Task::setPlayRun)
        return;
    task.aim = SETPIECE_engageRunner(*task.receiver);
    task.flightFrames = SETPIECE_crossFrames(SETPIECE_kickPoint(), task.aim);
    const SetPlayRun& run = SETPIECE_runOf(*task.receiver);
    // A pair that jostles on the spot gets a countdown of its own in place of the one for runs. It
    // has to be set before startCountdown, which times everybody by it.
    if (!run.moves)
        task.countdown = tuning.jostleCountdown;
    if (run.partner && !run.partner->controller)
        CONTROL_switchToTeamController(*run.partner, run.partner->team->restartController);
    if (match().state.playState == PlayState::cornerKick)
        EVENT_post(GameEvent::receiverPicked, CueEvent{.player = task.receiver});
}

bool SETPIECE_isChoosingReceiver()
{
    const PlayerRef taker = findCrossTaker();
    return taker && AITASK_step<CrossStep>(*taker) == CrossStep::choose &&
           !AITASK_data<CrossTask>(*taker).chosen;
}

PlayerRef SETPIECE_receiverTarget()
{
    const PlayerRef taker = findCrossTaker();
    return taker ? AITASK_data<CrossTask>(*taker).receiver : nullptr;
}
