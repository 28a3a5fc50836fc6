#include "match/flow/screens.h"

#include "match/control/buttons.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/presentation_cues.h"
#include "match/core/setup.h"
#include "match/flow/flow.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"
#include "system/settings.h"

static bool isMatchHalted()
{
    return match().state.flags & kMatchHalted;
}

void FLOW_showPopup(Popup popup, const PopupSubject& subject)
{
    if (VAR_getint("POPUP") && !match().state.isPractice())
        MATCH_hooks.popups.enqueue(popup, subject);
}

void FLOW_showCardPopup()
{
    match().flow.cardPopupShown = true;
    const PlayerRef offender = match().foul.offender;
    FLOW_showPopup(Popup::card,
                   offender ? PopupSubject{offender->team->index, offender->id} : PopupSubject{});
}

bool FLOW_isPadMissing()
{
    for (const MatchController& controller : match().controllers)
        if (controller.player && MATCH_hooks.isPadMissing(ControllerRef(controller).number()))
            return true;
    return false;
}

// One button skips what is being shown, and pauses the match when nothing is.
static void skipOrPause()
{
    constexpr int kGuardFrames = 50; // so that one long press does not skip several steps
    FlowState& flow = match().flow;
    if (flow.idleFrames < kGuardFrames || isMatchHalted())
        return;
    MATCH_hooks.popups.reset();
    if (FLOW_isChannel0Active())
        FLOW_skipSteps();
    else if (match().state.clock.flags & kClockResultFinal)
        return; // whoever left from a pause now would give up a match that is over
    else if (auto pause = FLOW_requestPause())
    {
        if (!FLOW_isOnline() && FLOW_isPadMissing())
            pause->kind = MatchScreen::padMissing;
        EVENT_post(GameEvent::matchScreenShown, *pause);
    }
    else
        return;
    flow.idleFrames = 0;
}

static void haltForScreen(MatchScreen screen)
{
    if (!isMatchHalted())
        FLOW_queueSequence(screen <= MatchScreen::fullTime ? FlowSequence::highlightsBehindScreen
                                                           : FlowSequence::closePopup);
    match().state.flags |= kMatchHalted;
    match().flow.screen = screen;
    FLOW_limitScreenTime(screen);
}

bool FLOW_hasResult()
{
    return match().state.clock.flags & kClockResultFinal || match().flow.screen == MatchScreen::draw;
}

static void leavePracticeMenu()
{
    VAR_setint("PRACTICEMODEFIRSTTIME", int(PracticeVisit::running));
    MATCH_hooks.cutScenes.stop(); // the introduction repeats behind the menu
    if (PRACTICE_isCorner(match().state.practiceMode))
        RULES_setUpPracticeCorner(false);
    FLOW_queueSequence(FlowSequence::practiceKickOff);
}

// Tells whether the rules wait for GameEvent::stoppageShown when this screen closes.
static bool holdsUpRules(MatchScreen screen)
{
    // The shoot-out's opening sequence goes on behind its screen and sets up the first kick. A new order of
    // kickers starts the shoot-out again, and the kick must then be set up once more.
    if (screen == MatchScreen::shootoutOrder)
        return match().state.playState == PlayState::beforePeriod;
    return screen != MatchScreen::pause && screen != MatchScreen::padMissing;
}

static void resumeAfterScreen(MatchScreen screen)
{
    FlowState& flow = match().flow;
    if (PracticeVisit(VAR_getint("PRACTICEMODEFIRSTTIME")) == PracticeVisit::inMenu)
        leavePracticeMenu();
    if (screen == MatchScreen::blank)
        FLOW_queueSequence(FlowSequence::resumeAfterBlankScreen);
    else if (screen == MatchScreen::draw && match().state.clock.flags & kClockResultFinal)
        FLOW_queueSequence(FlowSequence::fullTimeScreen);
    else if (holdsUpRules(screen))
        FLOW_queueSequence(FlowSequence::resumePlay);
    if (flow.highlightPlays)
        FLOW_skipSteps();
    flow.screen = {};
    flow.online.screenFrames = 0;
    match().state.flags &= ~kMatchHalted;
    CONTROL_ignoreHeldButtons();
}

static void followPresentationCue(int code)
{
    if (code == kYellowCardCue || code == kRedCardCue)
        FLOW_showCardPopup();
    if (code != kIntroductionCue || match().state.clock.period > kFirstHalf)
        return;
    if (VAR_getint("SPEECH") == 1)
        FLOW_showPopup(Popup::commentators);
    if (MATCH_setup.competitionPopup)
        FLOW_showPopup(*MATCH_setup.competitionPopup);
}

// Events that follow each other closely need only one capture, since it takes the last one. A ball that is
// pinned between a foot and the post hits the post in every step.
static void queueHighlight(const Highlight& highlight, FlowSequence capture)
{
    match().flow.openPlayHighlight = highlight;
    if (!FLOW_isQueued(capture))
        FLOW_queueSequence(capture);
}

static void FLOW_onPresentationEvent(GameEvent event, const EventPayload& payload)
{
    constexpr int kChanceValue = 70, kWoodworkFrames = 120, kHeaderFrames = 180;
    FlowState& flow = match().flow;
    const PlayerRef kicker = match().ball.lastKicker;
    switch (event)
    {
    case GameEvent::skipRequested:
        return skipOrPause();
    case GameEvent::matchScreenShown:
        return haltForScreen(EVENT_read<ScreenEvent>(payload).kind);
    case GameEvent::matchScreenClosed:
        return resumeAfterScreen(EVENT_read<ScreenEvent>(payload).kind);
    case GameEvent::presentationCue:
        return followPresentationCue(EVENT_read<CueEvent>(payload).code);
    case GameEvent::cutSceneStopped:
        flow.cutSceneStopped = true;
        break;
    case GameEvent::animationCue:
        flow.gestureBegan = true;
        break;
    case GameEvent::armsRaised:
        return FLOW_queueSequence(FlowSequence::kickerCloseUp);
    case GameEvent::armsLowered:
        return FLOW_queueSequence(FlowSequence::scorerCloseUp);
    case GameEvent::postHit:
    case GameEvent::barHit:
        return queueHighlight({kWoodworkFrames, kChanceValue, HighlightKind::woodwork,
                               EVENT_read<FrameHitEvent>(payload).team, kicker},
                              FlowSequence::captureWoodwork);
    case GameEvent::headerPlanned:
        return queueHighlight(
            {kHeaderFrames, kChanceValue, HighlightKind::nearMiss, kicker ? kicker->team->index : 0, kicker},
            FlowSequence::captureHeader);
    case GameEvent::highlightStarted:
        flow.highlightPlays = true;
        return MATCH_hooks.camera.pushState();
    case GameEvent::replayEnded:
        flow.highlightPlays = false;
        MATCH_hooks.camera.popState();
        if (!isMatchHalted())
            MATCH_hooks.popups.close();
        break;
    case GameEvent::replayViewerOpened:
        return FLOW_queueSequence(FlowSequence::replayViewer);
    case GameEvent::replayViewerMoved:
        if (flow.highlightPlays)
            FLOW_skipSteps();
        break;
    case GameEvent::replayViewerClosed:
        if (!flow.highlightPlays)
            FLOW_queueSequence(FlowSequence::highlightsAfterViewer);
        break;
    default:
        break;
    }
}

void FLOW_registerPresentationEvents()
{
    using enum GameEvent;
    for (const GameEvent event :
         {skipRequested, cutSceneStopped, postHit, barHit, highlightStarted, replayEnded, animationCue,
          matchScreenShown, matchScreenClosed, presentationCue, replayViewerOpened, replayViewerMoved,
          replayViewerClosed, armsRaised, armsLowered, headerPlanned})
        EVENT_register(event, FLOW_onPresentationEvent);
}
