#include "match/flow/stoppages.h"

#include "ai/player/set_piece/set_pieces.h"
#include "ai/team/messages.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/periods.h"
#include "match/flow/farewells.h"
#include "match/flow/flow.h"
#include "match/flow/flow_state.h"
#include "match/flow/screens.h"
#include "match/flow/tracker.h"
#include "match/line_up/substitutions.h"
#include "match/pitch/zones.h"
#include "match/rules/practice.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

static void queueAll(std::initializer_list<FlowSequence> sequences)
{
    for (const FlowSequence sequence : sequences)
        FLOW_queueSequence(sequence);
}

// Returns the sequence that repeats the set piece of a practice.
static FlowSequence practiceSequence(PracticeMode mode)
{
    if (PRACTICE_isCorner(mode))
        return FlowSequence::practiceCorner;
    return PRACTICE_isSetPlay(mode) ? FlowSequence::practiceSetPlay : FlowSequence::practiceFreeKick;
}

// --- periods

static void startPractice(PracticeMode mode)
{
    if (PracticeVisit(VAR_getint("PRACTICEMODEFIRSTTIME")) == PracticeVisit::first)
    {
        VAR_setint("PRACTICEMODEFIRSTTIME", int(PracticeVisit::inMenu));
        FLOW_queueSequence(FlowSequence::practiceIntroduction);
        return FLOW_queueSequence(FlowSequence::practiceMenu, Channel::side);
    }
    if (PRACTICE_isCorner(mode))
        RULES_setUpPracticeCorner(false);
    FLOW_queueSequence(PRACTICE_isSetPiece(mode) ? FlowSequence::practiceRestart
                                                 : FlowSequence::practiceKickOff);
}

static void presentPeriodStart(PeriodEvent start)
{
    const MatchState& state = match().state;
    MATCH_hooks.replay.resetBuffers();
    MATCH_hooks.replay.suspendRecording(true);
    match().flow.startAnnounced = false;
    if (state.gameMode == GameMode::replayViewer)
        FLOW_queueSequence(FlowSequence::savedReplayStart);
    else if (start.shootout)
        FLOW_queueSequence(FlowSequence::shootoutStart);
    else if (start.period > kFirstHalf)
        FLOW_queueSequence(start.period == kFirstExtraHalf ? FlowSequence::extraTimeStart
                                                           : FlowSequence::periodStart);
    else if (state.isPractice())
        startPractice(state.practiceMode);
    else
        FLOW_queueSequence(FlowSequence::walkOut);
    if (!start.shootout && start.period > kFirstHalf)
        FLOW_queueSequence(FlowSequence::scorePopup, Channel::side);
}

static FlowSequence periodEndSequence()
{
    const MatchState& state = match().state;
    if (state.clock.flags & kClockResultFinal)
        return state.playState == PlayState::abandoned ? FlowSequence::abandoned : FlowSequence::fullTime;
    const bool level = match().statistics.teams[0].goals == match().statistics.teams[1].goals;
    if (!level || state.clock.period != kSecondHalf)
        return DEMO_halflimitreached() ? FlowSequence::demoEnd : FlowSequence::periodBreak;
    const TieMode tieMode = MATCH_getTieMode();
    if (VAR_getint("DEMO_MODE") || (tieMode == TieMode::drawStands && !VAR_getint("OPTIONS/LEAGUEGAME")))
        return FlowSequence::fullTime;
    return tieMode == TieMode::askForDecider ? FlowSequence::drawChoice : FlowSequence::periodBreak;
}

// --- restarts

static void showFoulPopups()
{
    FlowState& flow = match().flow;
    if (match().foul.offender && match().foul.card && !flow.cardPopupShown)
        FLOW_showCardPopup();
    for (const InjuryNote& note : std::span(flow.injuries).first(std::exchange(flow.injuryCount, 0)))
        if (note.player->id == note.subject.playerId && note.player->slot < note.player->team->playerCount)
            FLOW_showPopup(Popup::injury, note.subject);
}

static void presentRestartSetUp()
{
    constexpr int kProjectionFrames = 240;
    const PlayState restart = match().state.playState;
    match().flow.restartPending = true;
    FLOW_showHeldCaptions();
    if (match().statistics.cardToShow)
        STATS_markCardShown();
    // The other restarts are recorded from the moment of the kick.
    if (restart == PlayState::kickOff || restart == PlayState::penaltyKick ||
        restart == PlayState::shootoutKick)
        MATCH_hooks.replay.suspendRecording(false);
    if (restart == PlayState::kickOff && !VAR_getint("DISABLE_ON_FIELD_PROJECTIONS"))
        for (const AiMessageType type : {AiMessageType::fieldProjection1, AiMessageType::fieldProjection2})
            AIMSG_post(nullptr, kProjectionFrames, type);
    else if (restart == PlayState::cornerKick || restart == PlayState::goalKick)
        FLOW_queueSequence(FlowSequence::cameraBackAtOnce);
    else if (restart == PlayState::penaltyKick || restart == PlayState::freeKick)
        showFoulPopups();
}

static bool isSpecialShotShown()
{
    return MATCH_hooks.camera.shot().value_or(CameraShot::openPlay) != CameraShot::openPlay;
}

// Returns how the camera goes back to open play after a restart has been taken.
static std::optional<FlowSequence> cameraAfterRestart(PlayState restart)
{
    const PlayerRef taker = match().state.marker.taker;
    if (restart == PlayState::throwIn && MATCH_hooks.camera.looksAlongPitch())
        return FlowSequence::cameraBack;
    if (!isSpecialShotShown())
        return {};
    switch (restart)
    {
    case PlayState::throwIn:
        return MATCH_hooks.camera.shot() == CameraShot::throwInFar ? FlowSequence::cameraBlendBack
                                                                   : FlowSequence::cameraBackSoon;
    case PlayState::goalKick:
    case PlayState::penaltyKick:
        return FlowSequence::cameraBack;
    case PlayState::cornerKick:
    case PlayState::freeKick:
        return taker && (taker->task == Task::shortFreeKick || taker->task == Task::freeKickTaker)
                   ? FlowSequence::cameraBackAtOnce
                   : FlowSequence::cameraBackLate;
    default:
        return {};
    }
}

static void presentPlayResumed()
{
    const PlayState restart = match().state.restartKind;
    // Not every taker reports his kick, and open play is always recorded.
    MATCH_hooks.replay.suspendRecording(false);
    FLOW_settleFarewells();
    FLOW_showHeldCaptions(); // not every restart is set up
    if (match().flow.setPieceContest && (restart == PlayState::cornerKick || restart == PlayState::freeKick))
        FLOW_queueSequence(FlowSequence::cameraBackAfterContest, Channel::side);
    else if (const auto sequence = cameraAfterRestart(restart))
        FLOW_queueSequence(*sequence);
}

static void presentSetPieceFinished()
{
    const MatchState& state = match().state;
    match().flow.watchedKickCount = match().ball.kickCount;
    const bool direct = state.marker.taker && state.marker.taker->task == Task::freeKickTaker;
    if (state.restartKind == PlayState::cornerKick)
        FLOW_queueSequence(FlowSequence::cameraBackAfterKick);
    else if (state.restartKind == PlayState::freeKick && SETPIECE_isActive())
        FLOW_queueSequence(direct ? FlowSequence::cameraBackAfterShot : FlowSequence::cameraBackAfterKick);
}

static void showCornerReceiver(PlayerRef receiver)
{
    constexpr int kBlendTime = 5;
    const PlayerRef taker = match().state.marker.taker;
    const bool nearSide = taker && PLAYER_getPosition(*taker).x > 0;
    // On the far side, the cameras on the taker and on the receiver face each other: a blend from one to the
    // other would sweep over empty grass.
    MATCH_hooks.camera.setShot({.shot = nearSide ? CameraShot::cornerNearEnd : CameraShot::cornerFarEnd,
                                .change = nearSide ? ShotChange::blend : ShotChange::cut,
                                .blendTime = kBlendTime,
                                .target = receiver});
}

// --- fouls

// Notes the player who was hurt last. Returns false if he is noted already or the list is full.
static bool FLOW_noteInjury()
{
    FlowState& flow = match().flow;
    const PlayerRef player = match().foul.injured;
    if (!player || flow.injuryCount == std::ssize(flow.injuries) ||
        (flow.injuryCount > 0 && flow.injuries[flow.injuryCount - 1].player == player))
        return false;
    flow.injuries[flow.injuryCount++] = {player,
                                         {player->team->index, player->id, STATS_of(*player).injuryKind}};
    return true;
}

static void queueFoulReplay()
{
    switch (MATCHTRACK_getFoulCardClass())
    {
    case FoulClass::plain:
        return FLOW_queueSequence(FlowSequence::foulReplay);
    case FoulClass::booking:
        return queueAll({FlowSequence::booking, FlowSequence::bookingReplay});
    case FoulClass::serious:
        if (match().foul.injuredVictim())
            FLOW_noteInjury();
        return queueAll({FlowSequence::seriousFoul, FlowSequence::seriousFoulReplay});
    }
}

static bool isSetPlayOffered()
{
    const Vector3 spot = match().foul.position;
    const MatchState& state = match().state;
    const bool attacks = (spot.z > 0) != (match().teams[state.restartTeam].defendedEnd == 1);
    return state.restartKind == PlayState::freeKick && attacks && AI_pitchZoneAt(spot) &&
           !STATS_isTeamReduced(0) && !STATS_isTeamReduced(1);
}

static void presentFoul()
{
    const PracticeMode practice = match().state.practiceMode;
    match().flow.cardPopupShown = false;
    if (match().state.isPractice())
        return queueAll({FlowSequence::practicePause, PRACTICE_isSetPiece(practice)
                                                          ? practiceSequence(practice)
                                                          : FlowSequence::practiceFoul});
    if (!SETPIECE_isActive())
        queueFoulReplay();
    if (isSetPlayOffered())
        FLOW_queueSequence(FlowSequence::freeKickSetPlay);
    else
        queueAll({FlowSequence::resumePlay, FlowSequence::cameraBackAtOnce});
}

static void FLOW_onPlayStateEvent(GameEvent event, const EventPayload& payload)
{
    FlowState& flow = match().flow;
    switch (event)
    {
    case GameEvent::periodStarted:
        return presentPeriodStart(EVENT_read<PeriodEvent>(payload));
    case GameEvent::periodWhistle:
        MATCH_hooks.replay.suspendRecording(true);
        return FLOW_queueSequence(periodEndSequence());
    case GameEvent::playStopped:
        return FLOW_queueSequence(FlowSequence::offside);
    case GameEvent::foulCallDone:
        return presentFoul();
    case GameEvent::refereeDone:
        flow.restartPending = false;
        // The replay of a foul shows the fall as well.
        return MATCH_hooks.replay.suspendRecording(match().state.playState != PlayState::foulCalled);
    case GameEvent::restartSetUp:
        return presentRestartSetUp();
    case GameEvent::playResumed:
        return presentPlayResumed();
    case GameEvent::kickOffTaken:
        return FLOW_queueSequence(FlowSequence::cameraAfterKickOff, Channel::side);
    case GameEvent::throwInTaken:
    case GameEvent::setPieceKicked:
        return MATCH_hooks.replay.suspendRecording(false);
    case GameEvent::receiverPicked:
        return showCornerReceiver(EVENT_read<CueEvent>(payload).player);
    case GameEvent::setPieceTakerReady:
    case GameEvent::setPieceContest:
        flow.setPieceContest = event == GameEvent::setPieceContest;
        break;
    case GameEvent::setPieceFinished:
        return presentSetPieceFinished();
    case GameEvent::setPlayRunWon:
    case GameEvent::setPlayRunDecided:
        if (match().state.playState != PlayState::open)
            flow.setPieceContest = false;
        else if (isSpecialShotShown())
            FLOW_queueSequence(event == GameEvent::setPlayRunWon ? FlowSequence::cameraBackAtOnce
                                                                 : FlowSequence::cameraBackLate);
        break;
    case GameEvent::tensePenalty:
        if (std::exchange(flow.tenseKicker, match().state.shootoutKicker) != match().state.shootoutKicker)
            FLOW_queueSequence(FlowSequence::tenseShootoutKick);
        break;
    default:
        break;
    }
}

// --- the ball is out

static constexpr int kChanceHighlightFrames = 120;

// Notes the moment that has stopped play. It shows what led to it as well, so a header or a ball off the goal
// frame just before it isn't kept on its own.
static void noteHighlight(const Highlight& highlight)
{
    match().flow.pendingHighlight = highlight;
    match().flow.openPlayHighlight = {};
}

static void presentNearMiss()
{
    if (match().state.isPractice())
        return FLOW_queueSequence(FlowSequence::practiceRestart);
    const int team = 1 - match().state.restartTeam;
    const GoalImportance importance = MATCHTRACK_getSituationClass(team, 1);
    noteHighlight({kChanceHighlightFrames, MATCH_hooks.highlights.goalValue(team, true),
                   HighlightKind::nearMiss, team, match().ball.lastKicker});
    if (importance == GoalImportance::big)
        EVENT_post(GameEvent::bigChanceMissed);
    FLOW_queueSequence(FlowSequence::nearMissReaction);
    if (importance != GoalImportance::small)
        FLOW_queueSequence(FlowSequence::nearMissReplay);
    FLOW_queueSequence(FlowSequence::afterNearMiss);
}

static void presentCornerAfterSave()
{
    constexpr int kValue = 50;
    const int team = match().state.restartTeam;
    if (MATCHTRACK_getSituationClass(team, 1) == GoalImportance::small)
        return FLOW_queueSequence(FlowSequence::corner);
    noteHighlight({kChanceHighlightFrames, kValue, HighlightKind::save, team, match().ball.lastKicker});
    FLOW_queueSequence(FlowSequence::cornerAfterSave);
}

static void presentAward(GameEvent event)
{
    if (PRACTICE_isSetPiece(match().state.practiceMode))
        FLOW_queueSequence(practiceSequence(match().state.practiceMode));
    else if (event == GameEvent::goalKickAfterNearMiss)
        presentNearMiss();
    else if (event == GameEvent::goalKickAwarded)
        FLOW_queueSequence(FlowSequence::goalKick);
    else if (event == GameEvent::cornerAfterHighlight)
        presentCornerAfterSave();
    else if (event == GameEvent::cornerAwarded)
        FLOW_queueSequence(SETPIECE_isActive() ? FlowSequence::resumePlay : FlowSequence::corner);
    else
        queueAll({FlowSequence::beforeThrowIn,
                  match().ball.position.x < 0 ? FlowSequence::throwInFar : FlowSequence::throwInNear});
}

static void queueCelebration(int team)
{
    switch (MATCHTRACK_getSituationClass(team, 0))
    {
    case GoalImportance::big:
        queueAll({FlowSequence::bigGoal, FlowSequence::bigGoalReplay});
        return EVENT_post158(CommentaryCue::bigGoal);
    case GoalImportance::normal:
        queueAll({FlowSequence::normalGoal, FlowSequence::normalGoalReplay});
        return EVENT_post158(CommentaryCue::normalGoal);
    case GoalImportance::small:
        EVENT_post(GameEvent::smallGoalScored);
        queueAll({FlowSequence::smallGoal, FlowSequence::smallGoalReplay});
        return EVENT_post158(CommentaryCue::smallGoal);
    }
}

static void presentGoal(const GoalEvent& goal)
{
    constexpr int kLongestHighlight = 180, kLeadIn = 60; // frames
    const MatchState& state = match().state;
    if (state.isPractice())
        return FLOW_queueSequence(FlowSequence::practiceGoal);
    const int team = match().referee.scoringTeam == 1;
    noteHighlight({std::min(kLongestHighlight, state.clock.frame - state.lastKickFrame + kLeadIn),
                   MATCH_hooks.highlights.goalValue(team, false), HighlightKind::goal, team, goal.scorer});
    FLOW_queueSequence(FlowSequence::goalPopup, Channel::side);
    // When people play against the computer, its goals are not celebrated.
    if (state.gameMode == GameMode::attract)
        queueAll({FlowSequence::bigGoal, FlowSequence::bigGoalReplay});
    else if (!state.goalInView[team] && !MATCHTRACK_isStarsFirstGoal())
        queueAll({FlowSequence::smallGoal, FlowSequence::smallGoalReplay});
    else if (state.clock.kind == PeriodKind::goldenGoal)
        FLOW_queueSequence(FlowSequence::goldenGoal);
    else
        queueCelebration(team);
}

// A side's first goal and first miss get a cut-scene, later ones only sometimes; a keeper's kick never does.
static void presentShootoutKick(bool scored)
{
    constexpr int kScenePercent = 30;
    match().flow.lastShootoutKickScored = scored;
    if (match().state.clock.flags & kClockStopped)
        return;
    const PlayerRef kicker = match().state.previousShootoutKicker;
    bool scene = kicker && !kicker->isKeeper();
    if (scene)
    {
        const ShootoutState& shootout = match().shootout;
        const int team = kicker->team->index;
        const auto count =
            scored ? shootout.goals[team] : std::ranges::count(shootout.marks[team], KickMark::missed);
        scene = count == 1 || RAND_next16() % 100 < kScenePercent;
    }
    if (scored)
        FLOW_queueSequence(scene ? FlowSequence::shootoutGoalScene : FlowSequence::shootoutGoal);
    else
        FLOW_queueSequence(scene ? FlowSequence::shootoutMissScene : FlowSequence::shootoutMiss);
}

static void FLOW_onMatchEvent(GameEvent event, const EventPayload& payload)
{
    switch (event)
    {
    case GameEvent::goalAnnounced:
        return presentGoal(EVENT_read<GoalEvent>(payload));
    case GameEvent::shootoutGoalAnnounced:
    case GameEvent::shootoutKickMissed:
        return presentShootoutKick(event == GameEvent::shootoutGoalAnnounced);
    case GameEvent::ballOut:
        match().flow.restartPending = false;
        break;
    case GameEvent::outInOpenPlay:
        if (SUBST_hasPending())
        {
            SUBST_rollReactions();
            FLOW_queueSequence(FlowSequence::pendingSubstitutions);
        }
        break;
    default:
        presentAward(event);
    }
}

// --- line-ups and injuries

static void FLOW_onPlayEvent(GameEvent event, const EventPayload& payload)
{
    const LineUpEvent change = EVENT_read<LineUpEvent>(payload);
    switch (event)
    {
    case GameEvent::substitution:
        return FLOW_captionSubstitution(change);
    case GameEvent::lineUpsReady:
        return FLOW_queueSequence(FlowSequence::kickOffAfterLineUps);
    case GameEvent::substitutionReaction1:
    case GameEvent::substitutionReaction2:
        if (match().state.playState == PlayState::anotherPeriod)
            break;
        FLOW_noteFarewell(EVENT_read<PlayEvent>(payload).player);
        return FLOW_queueSequence(event == GameEvent::substitutionReaction1
                                      ? FlowSequence::substitutionProtest
                                      : FlowSequence::substitutionFarewell);
    case GameEvent::foulCallDoneWithInjury:
        if (FLOW_noteInjury())
            return FLOW_queueSequence(FlowSequence::injury);
        return queueAll({FlowSequence::resumePlay, FlowSequence::cameraBackAtOnce});
    default:
        break;
    }
}

void FLOW_registerStoppageEvents()
{
    using enum GameEvent;
    for (const GameEvent event :
         {playResumed, playStopped, periodWhistle, restartSetUp, receiverPicked, setPlayRunWon,
          setPlayRunDecided, periodStarted, kickOffTaken, setPieceTakerReady, setPieceContest,
          setPieceFinished, throwInTaken, setPieceKicked, refereeDone, foulCallDone, tensePenalty})
        EVENT_register(event, FLOW_onPlayStateEvent);
    for (const GameEvent event :
         {goalKickAfterNearMiss, cornerAfterHighlight, cornerAwarded, goalKickAwarded, throwInAwarded,
          goalAnnounced, shootoutGoalAnnounced, shootoutKickMissed, ballOut, outInOpenPlay})
        EVENT_register(event, FLOW_onMatchEvent);
    for (const GameEvent event :
         {substitution, lineUpsReady, substitutionReaction1, substitutionReaction2, foulCallDoneWithInjury})
        EVENT_register(event, FLOW_onPlayEvent);
}
