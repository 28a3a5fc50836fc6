// One step of the match.

#include "ai/player/receive/ball_reach.h"
#include "ai/player/receive/reception.h"
#include "ai/team/formation/slots.h"
#include "ai/team/manager/manager.h"
#include "ai/team/messages.h"
#include "ai/team/space/partition.h"
#include "ai/team/tactics/one_two.h"
#include "ai/team/tactics/support.h"
#include "ai/team/tactics/tactics.h"
#include "input/input_system.h"
#include "input/sides.h"
#include "match/ball/ball.h"
#include "match/body/ball_hits.h"
#include "match/control/controllers.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/control/restart_aim.h"
#include "match/control/sniper_mode.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/commands.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/team_state.h"
#include "match/flow/excitement.h"
#include "match/flow/flow.h"
#include "match/flow/tracker.h"
#include "match/officials/linesmen.h"
#include "match/rules/advantage.h"
#include "match/rules/clock.h"

static void countPossession(int frames)
{
    MatchState& state = match().state;
    const PlayerRef holder = match().ball.possessor;
    if (state.playState != PlayState::open || !holder ||
        (holder->isKeeper() && holder->team->sheetGoalkeeper))
        return;
    constexpr float walk = 1.6f;
    // Starts again from 0 as soon as the holder moves at 1.6 or faster, while possessionFrames
    // goes on. Steps that returned above leave both counts as they were.
    state.closeControlFrames = PLAYER_getSpeed(*holder) < walk ? state.closeControlFrames + frames : 0;
    state.possessionFrames += frames;
}

static void BESIM_cueHolderTeamMates()
{
    const PlayerRef holder = match().ball.possessor;
    if (!holder)
        return;
    for (const PlayerRef mate : holder->team->onPitch())
        if (mate != holder)
        {
            // Withdrawn before the new one is posted, so that the mate's message carries
            // messageValue as it stands in this step.
            AIMSG_cancel(mate, AiMessageType::teammate);
            AIMSG_post(mate, 90, AiMessageType::teammate, float(mate->messageValue));
        }
}

static void updateSpace()
{
    const PlayState play = match().state.playState;
    // Relies on the order of PlayState: the values from beforePeriod on are waits or ends of play,
    // while shootoutKickInPlay comes earlier and is named by itself. In these states a rebuild is
    // only requested, and no mates are cued.
    if (play == PlayState::shootoutKickInPlay || play >= PlayState::beforePeriod)
        return AISPACE_requestRebuild();
    AISPACE_updatePartitions();
    BESIM_cueHolderTeamMates();
}

// A pass that is about to arrive is judged before it does.
static void judgeArrivingPass()
{
    const MatchState& state = match().state;
    const auto pass = AI_pendingReception();
    // At frame 1000 a pass due at 1014 is judged, and one due at 1015 waits.
    if (state.playState == PlayState::open && pass && pass->arrivalFrame < state.clock.frame + 15 &&
        match().ball.pathBase > 40 && pass->receiver->team->offsideRegistered)
        RULES_onPossession(*pass->receiver);
}

static void meetBall()
{
    if (!MATCH_hooks.cutScenes.isPlaying() && !BALL_stepHeld())
        BODY_checkBallContacts();
}

static void takeControllerChanges()
{
    MatchState& state = match().state;
    if (!(state.flags & kMatchControllersChanged))
        return;
    CONTROL_shareLines();
    for (const int team : {0, 1})
        CONTROL_reassignAll(team);
    state.flags &= ~kMatchControllersChanged;
}

static void notePossession(int frames)
{
    const BallState& ball = match().ball;
    // Possessor and controlPlayer are read separately: with no possessor the last team stays
    // noted, while without a controlPlayer the frames still go to the statistics, under
    // kNeitherTeam.
    if (ball.possessor)
        match().state.lastPossessionTeam = ball.possessor->team->index;
    const PlayerRef control = ball.controlPlayer;
    STATS_countPossessionFrame(control, control ? control->team->index : kNeitherTeam, frames,
                               ball.position.z);
}

// A low ball hides behind its holder, so he is followed, until the ball rises well above him.
static void updateFocus()
{
    MatchState& state = match().state;
    const BallState& ball = match().ball;
    if (state.playState != PlayState::open || !ball.possessor)
        return;
    // Between the two heights the present choice stands, so that the view does not flip with small
    // bounces. A ball rising from 40 to 100 keeps its holder in focus; one that falls from 200 to
    // 100 stays in focus itself until it is down to 48.
    if (ball.position.y <= 48)
        state.focus = {.player = ball.possessor, .point = {}};
    else if (ball.position.y > 160 || state.focus.player != ball.possessor)
        state.focus = {};
}

// The order of these calls is part of the match: each sees what the ones before it have done.
static void BESIM_updateFrame(int frames)
{
    MatchState& state = match().state;
    auto& [home, away] = match().teams;
    AICMD_endFrame();
    state.clock.framesThisStep = frames;
    BESIM_advanceActors(frames);
    // Advanced after the actors but before the rest of the step, so that time comparisons further
    // down use the new frame.
    state.clock.frame += frames;
    state.clock.countdown = std::max(state.clock.countdown - frames, 0);
    state.oddStep = !state.oddStep;
    // Cleared before the controllers run, so that the last step's choice does not carry over.
    state.preferredReceiver = nullptr;
    CONTROL_updateAll();
    CONTROL_updateMarkerCursor();
    MATCH_hooks.cutScenes.update();
    // Asked after the scenes have been updated, so that one which starts or ends there holds or
    // frees the ball in this same step.
    if (!MATCH_hooks.cutScenes.isPlaying())
        BALL_update(frames);
    RULES_updateFrame();
    LINESMAN_update();
    countPossession(frames);
    FORMATION_buildSlots(state.playState, false);
    updateSpace();
    if (state.playState == PlayState::open)
        TACTICS_update();
    SUPPORT_update();
    AI_oneTwoUpdate();
    SNIPER_update();
    BESIM_updateFreeBall();
    // Each stage runs for both teams before the next begins, so that when the home players' tasks
    // run, the away team's state and physics are already those of this step.
    TEAM_updateState(home);
    TEAM_updateState(away);
    TEAM_updatePlayerPhysics(home);
    TEAM_updatePlayerPhysics(away);
    TEAM_updateRoleBehaviour(home);
    TEAM_updateRoleBehaviour(away);
    TEAM_updatePlayers(home);
    TEAM_updatePlayers(away);
    judgeArrivingPass();
    meetBall();
    if (state.gameMode != GameMode::penaltyPractice)
        TEAM_updateManagement();
    takeControllerChanges();
    notePossession(frames);
    MATCHTRACK_update();
    MATCH_hooks.commentary.update();
    updateFocus();
    BESIM_updatePadFeedback();
}

// Controllers without a player have nothing to say.
static void recordInput()
{
    for (int i = 0; i < kMatchControllers; i++)
        if (match().controllers[i].player)
            AICMD_recordInput(i, INPUTSYS_getsnapshot(i));
}

void BE_stepsim()
{
    const MatchState& state = match().state;
    const bool halted = state.flags & kMatchHalted;
    // A halted match stands still, messages included, unless it is a practice with kMatchFrozen
    // set; that one steps on without taking input.
    if (halted && !(state.isPractice() && state.flags & kMatchFrozen))
        return;
    AIMSG_tick();
    if (!halted && INPUTSYS_anynewbutton() & Button::start)
        AICMD_record(CMD_CONTROLLER_SKIP);
    // BESIM_updateFrame, whose first call otherwise ends the command frame, is not reached on this
    // path.
    if (state.clock.flags & kClockPeriodOver)
        return AICMD_endFrame(); // what is shown after the whistle can be skipped too
    if (!halted)
        recordInput();
    BESIM_updateFrame(1);
}

void BE_step()
{
    // This and the excitement update are called even while the match is halted, since the test for
    // that lies in BE_stepsim.
    FLOW_runSteps(1);
    MATCHTRACK_updateExcitement();
    BE_stepsim();
}
