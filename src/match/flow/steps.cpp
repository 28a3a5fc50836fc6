#include "match/flow/steps.h"

#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/messages.h"
#include "match/control/controllers.h"
#include "match/control/stick.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/screens.h"
#include "match/line_up/substitutions.h"
#include "match/officials/referee.h"

bool FLOW_stepWait(const StepCall& call)
{
    return call.skip || call.channel.elapsed > call.param1;
}

bool FLOW_stepShowScene(const StepCall& call)
{
    match().flow.sceneHidden = !call.param1;
    return true;
}

bool FLOW_stepPostFlowEvent(const StepCall& call)
{
    EVENT_post(GameEvent::flowCue, CueEvent{.code = call.param1, .value = call.param2});
    return true;
}

static void releasePlay()
{
    if (std::exchange(match().flow.playHeld, false))
        BESIM_unfreeze();
}

bool FLOW_stepEndPresentation(const StepCall&)
{
    releasePlay();
    EVENT_post(GameEvent::stoppageShown);
    match().flow.gestureBegan = false;
    match().flow.watchedKickCount = 0;
    return true;
}

bool FLOW_stepTransition(const StepCall& call)
{
    MATCH_hooks.startTransition(Transition(call.param1), match().state.restartTeam);
    return true;
}

bool FLOW_stepRestartPlay(const StepCall&)
{
    releasePlay();
    if (match().state.playState <= PlayState::shootoutKick)
        REFEREE_setBehaviour(RefereeBehaviour::setUpRestart);
    return true;
}

// --- the choice of a set play

static bool hasPlaysToChoose()
{
    return std::ranges::max(match().flow.setPlayTexts) >= 0;
}

static void showSetPlayChoice(const MatchTeam& team)
{
    constexpr int kShownFrames = 1000;
    const PlayerRef addressee = AIMSG_addresseeOf(team);
    AIMSG_cancel(addressee, AiMessageType::setPlayChoice1);
    AIMSG_post(addressee, kShownFrames, AiMessageType::setPlayChoice1, float(match().state.setPlaySlot));
}

// The four plays lie up, right, down and left of the stick.
static int slotAtStickAngle(float turns)
{
    return int(std::lround(5 - 4 * turns)) % 4;
}

// Everybody on the side can choose with the stick. Returns whether one of them confirms the choice.
static bool readSetPlayChoice(const MatchTeam& team)
{
    bool confirmed = false;
    for (int person = 0; person < team.humanControllers; person++)
    {
        const ControllerRef controller = CONTROL_getTeamController(team, person);
        if (const auto angle = CONTROL_getStickAngle(controller))
        {
            match().state.setPlaySlot = slotAtStickAngle(*angle);
            showSetPlayChoice(team);
        }
        confirmed |= CONTROL_isActionPressed(*controller, PadAction::cross);
    }
    return confirmed;
}

bool FLOW_stepChooseSetPlay(const StepCall& call)
{
    enum class Stage
    {
        open,
        choose,
        linger
    };
    constexpr int kPatienceFrames = 300, kLingerFrames = 10;
    MatchState& state = match().state;
    const MatchTeam& team = match().teams[state.restartTeam];
    const bool isPlayed = team.humanControllers > 0;
    if (call.stage<Stage>() == Stage::open)
    {
        state.setPlaySlot = 0;
        match().flow.setPlayTexts =
            isPlayed ? SETPIECE_offeredPlayTexts() : std::array<int, 4>{-1, -1, -1, -1};
        if (!hasPlaysToChoose())
            return true; // the computer chooses for itself, or only a shot is possible from there
        if (MATCH_hooks.cutScenes.state() == CutSceneState::ready)
            MATCH_hooks.cutScenes.start(true);
        showSetPlayChoice(team);
        call.enter(Stage::choose);
    }
    if (isPlayed && call.stage<Stage>() == Stage::choose)
    {
        if (readSetPlayChoice(team) || call.skip || call.framesInStage() >= kPatienceFrames)
            call.enter(Stage::linger);
        return false;
    }
    if (isPlayed && call.framesInStage() < kLingerFrames)
        return false;
    AIMSG_cancel(AIMSG_addresseeOf(team), AiMessageType::setPlayChoice1);
    return true;
}

bool FLOW_stepFadeAfterChoice(const StepCall&)
{
    if (hasPlaysToChoose())
        MATCH_hooks.startTransition(Transition::fadeToBlack, match().state.restartTeam);
    return true;
}

// --- popups and screens

bool FLOW_stepShowPopup(const StepCall& call)
{
    FLOW_showPopup(Popup(call.param1));
    return true;
}

bool FLOW_stepClosePopup(const StepCall&)
{
    MATCH_hooks.popups.close();
    return true;
}

bool FLOW_stepResetPopups(const StepCall&)
{
    MATCH_hooks.popups.reset();
    return true;
}

bool FLOW_stepShowMatchScreen(const StepCall& call)
{
    EVENT_post(GameEvent::matchScreenShown, ScreenEvent{MatchScreen(call.param1)});
    return true;
}

bool FLOW_stepPendingSubstitutions(const StepCall&)
{
    SUBST_performPending();
    return true;
}
