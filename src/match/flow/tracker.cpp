#include "match/flow/tracker.h"

#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/flow/excitement.h"
#include "match/flow/player_points.h"
#include "match/line_up/sheet.h"
#include "match/rules/result.h"
#include "match/rules/state.h"

// The sub-kinds of events that the tracker tells apart.
static constexpr int kTrackedReception = 2, kTrackedSetPieceKick = 4;

static Third thirdOfPlayer(const MatchPlayer& player)
{
    return FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z);
}

void MATCHTRACK_reset()
{
    match().tracker = {};
    match().points = {};
    MATCHTRACK_resetExcitement();
}

void MATCHTRACK_update()
{
    constexpr float kGroundHeight = 8;
    if (match().state.playState != PlayState::open)
        return;
    TrackerState& tracker = match().tracker;
    const PlayerRef holder = match().ball.possessor;
    const int frames = match().state.clock.framesThisStep;
    const bool keepsBall = holder && holder == tracker.holdPlayer;
    const bool looseOnGround = !holder && match().ball.position.y < kGroundHeight;
    tracker.previousHolder = holder ? tracker.holder : nullptr;
    tracker.holder = holder;
    tracker.holdFrames = keepsBall ? tracker.holdFrames + frames : 0;
    tracker.holdPlayer = holder;
    tracker.looseGroundFrames = looseOnGround ? tracker.looseGroundFrames + frames : 0;
}

static void MATCHTRACK_notePossession(PlayerRef player, bool gained)
{
    TrackerState& tracker = match().tracker;
    const bool newHolder = player != tracker.holder;
    if (newHolder && !gained)
        return;
    tracker.previousHolder = tracker.holder;
    tracker.holder = gained ? player : nullptr; // a dribbler gains the ball again with each touch
    tracker.lastHolder = player;
    tracker.ballIncident = BallIncident::none;
    if (!newHolder)
        return;
    tracker.setPiece = false;
    if (tracker.phase == PlayPhase::crossPlayed)
        MATCHTRACK_setPhase(PlayPhase::crossReceived);
    else if (match().state.playState == PlayState::open)
        MATCHTRACK_setPhase(PlayPhase::openPlay);
}

static void trackKick(const PlayEvent& kick)
{
    TrackerState& tracker = match().tracker;
    tracker.lastKicker = kick.player;
    tracker.kickSubKind = kick.subKind;
    tracker.ballIncident = BallIncident::none;
    if (tracker.phase != PlayPhase::freeKick)
        MATCHTRACK_clearInvolvement();
    if (kick.subKind == kTrackedSetPieceKick)
        MATCHTRACK_setSetPieceFlag();
}

static void trackInvolvement(const MatchPlayer& player)
{
    Involvement& involvement = match().tracker.involvement;
    if (!std::exchange(involvement.active, true))
        involvement.players = {};
    involvement.count++;
    involvement.players[player.team->index][player.sheetIndex] = true;
}

static void MATCHTRACK_onEvent(GameEvent event, const EventPayload& payload)
{
    TrackerState& tracker = match().tracker;
    const PlayEvent play = EVENT_read<PlayEvent>(payload);
    switch (event)
    {
    case GameEvent::periodWhistle:
        if (match().state.clock.flags & kClockResultFinal)
            MATCHTRACK_awardEndBonus();
        break;
    case GameEvent::ballGained:
    case GameEvent::ballLost:
        return MATCHTRACK_notePossession(play.player, event == GameEvent::ballGained);
    case GameEvent::ballHandled:
        if (play.subKind == kTrackedReception)
        {
            tracker.receptionCount++;
            tracker.receptionValue = play.value;
        }
        break;
    case GameEvent::kickMade:
        return trackKick(play);
    case GameEvent::keeperDistributes:
        return MATCHTRACK_setPhase(PlayPhase::keeperDistribution);
    case GameEvent::throwInTaken:
        return MATCHTRACK_setPhase(PlayPhase::throwIn);
    case GameEvent::shortRestartTaken:
        return MATCHTRACK_setPhase(PlayPhase::shortRestart);
    case GameEvent::kickOffTaken:
        tracker = {};
        break;
    case GameEvent::possessionChangedSides:
        tracker.receptionCount = 0;
        break;
    case GameEvent::foulCalled:
        return MATCHTRACK_clearInvolvement();
    case GameEvent::keeperStruck:
        return MATCHTRACK_setBallEventState(BallIncident::hitKeeper);
    case GameEvent::deflected:
        if (play.player && thirdOfPlayer(*play.player) == Third::defensive)
            MATCHTRACK_setBallEventState(BallIncident::blocked);
        break;
    case GameEvent::playerInvolved:
        if (play.player)
            trackInvolvement(*play.player);
        break;
    default:
        break;
    }
}

static void MATCHTRACK_onBallPathEvent(GameEvent event, const EventPayload&)
{
    if (event == GameEvent::barHit)
        MATCHTRACK_setBallEventState(BallIncident::hitBar);
    else if (!match().ball.possessor)
        MATCHTRACK_setBallEventState(BallIncident::hitPost);
}

void MATCHTRACK_registerEvents()
{
    using enum GameEvent;
    for (const GameEvent event : {ballGained, ballLost, shortRestartTaken, throwInTaken, keeperDistributes,
                                  kickOffTaken, ballHandled, periodWhistle, kickMade, deflected, keeperStruck,
                                  playerInvolved, foulCalled, possessionChangedSides})
        EVENT_register(event, MATCHTRACK_onEvent);
    for (const GameEvent event : {postHit, barHit})
        EVENT_register(event, MATCHTRACK_onBallPathEvent);
    MATCHTRACK_loadExcitement();
}

void MATCHTRACK_setPhase(PlayPhase phase)
{
    match().tracker.previousPhase = std::exchange(match().tracker.phase, phase);
}

void MATCHTRACK_setBallEventState(BallIncident incident)
{
    match().tracker.ballIncident = incident;
}

void MATCHTRACK_setSetPieceFlag()
{
    match().tracker.setPiece = true;
}

void MATCHTRACK_clearInvolvement()
{
    match().tracker.involvement = {};
}

int MATCHTRACK_getReceptionCount()
{
    return match().tracker.receptionCount;
}

bool MATCHTRACK_isPlayerInvolved(const MatchPlayer& player)
{
    const Involvement& involvement = match().tracker.involvement;
    return involvement.active && involvement.players[player.team->index][player.sheetIndex];
}

bool MATCHTRACK_isCrossIntoBox(PlayerRef crosser, Vector3 crossPoint, PlayerRef target)
{
    constexpr float kMiddleHalfWidth = PitchModel::kGoalAreaHalfWidth + 288;
    const PlayPhase before = match().tracker.previousPhase;
    if (!crosser || !target || match().tracker.setPiece ||
        (before != PlayPhase::openPlay && before != PlayPhase::header && before != PlayPhase::longRun))
        return false;
    const Vector3 end = PLAYER_getPosition(*target);
    return thirdOfPlayer(*crosser) == Third::attacking &&
           std::fabs(crossPoint.x) > PitchModel::kPenaltyAreaHalfWidth && FIELD_isInAnyPenaltyArea(end) &&
           std::fabs(end.x) < kMiddleHalfWidth;
}

bool MATCHTRACK_isExtraTimePeriod()
{
    const MatchClock& clock = match().state.clock;
    return clock.period >= kPeriodAfterExtraTime ? clock.kind == PeriodKind::goldenGoal
                                                 : clock.period >= kFirstExtraHalf;
}

bool MATCHTRACK_isLateSecondHalf()
{
    const MatchClock& clock = match().state.clock;
    return clock.period == kSecondHalf && clock.periodTime >= clock.periodLength / 2;
}

int MATCHTRACK_getWinner()
{
    std::array scores{match().statistics.teams[0].goals, match().statistics.teams[1].goals};
    if (RULES_isTieOverTwoLegs())
        scores = RULES_getTieScores();
    else if (match().state.clock.kind == PeriodKind::shootout)
        scores = match().shootout.goals;
    return scores[0] == scores[1] ? kNeitherTeam : scores[1] > scores[0];
}

static int goalsOfLastScorer()
{
    const PlayerRef scorer = match().state.scorer;
    return scorer ? STATS_of(*scorer).goals - STATS_of(*scorer).ownGoals : 0;
}

bool MATCHTRACK_isStarsFirstGoal()
{
    const PlayerRef scorer = match().state.scorer;
    return goalsOfLastScorer() == 1 && TEAMSHEET_findById(scorer->team->index, scorer->id).starPlayer;
}

GoalImportance MATCHTRACK_getSituationClass(int team, int addedGoals)
{
    constexpr int kHatTrick = 3, kSecondHalfSeconds = 45 * 60, kClearLead = 3;
    if (match().state.ownGoalPlayer || match().state.playState == PlayState::shootoutKick)
        return GoalImportance::small;
    const int own = match().statistics.teams[team].goals + addedGoals;
    const int other = match().statistics.teams[1 - team].goals;
    const int gap = std::abs(own - other);
    if (own + other == 1 || MATCHTRACK_isStarsFirstGoal() || goalsOfLastScorer() == kHatTrick ||
        (gap <= 1 && STATS_getMatchClock().seconds >= kSecondHalfSeconds))
        return GoalImportance::big;
    return gap < kClearLead ? GoalImportance::normal : GoalImportance::small;
}

FoulClass MATCHTRACK_getFoulCardClass()
{
    const FoulRecord& foul = match().foul;
    if ((foul.penalty && !foul.card) || foul.card == Card::red || foul.injuredVictim())
        return FoulClass::serious;
    return foul.card == Card::yellow ? FoulClass::booking : FoulClass::plain;
}
