#include "audio/commentary/director.h"

#include "audio/commentary/challenges.h"
#include "audio/commentary/competition.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/fouls.h"
#include "audio/commentary/goal_call.h"
#include "audio/commentary/goal_record.h"
#include "audio/commentary/kicks.h"
#include "audio/commentary/match_end.h"
#include "audio/commentary/periods.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/saves.h"
#include "audio/commentary/speech.h"
#include "audio/commentary/state.h"
#include "audio/commentary/stoppages.h"
#include "audio/commentary/tallies.h"
#include "audio/commentary/woodwork.h"
#include "match/core/hooks.h"
#include "match/core/presentation_cues.h"
#include "match/flow/tracker.h"
#include "match/line_up/substitutions.h"
#include "match/rules/state.h"
#include "system/print.h"
#include "system/random.h"

static CommentaryState s_state;

CommentaryState& commentary()
{
    return s_state;
}

// --- timers

namespace
{

struct Timer
{
    CommentaryTimer routine = nullptr;
    int start = 0, delay = 0; // in frames

    bool isDue() const { return routine && match().state.clock.frame - start >= delay; }
};

// Timers run in the reverse order of their start.
struct Timers
{
    std::array<Timer, 10> running;
    std::size_t count = 0;
    Timer followUp;
};

} // namespace

static Timers s_timers;

bool COMMENTARY_addTimer(CommentaryTimer routine, int frames)
{
    if (s_timers.count == s_timers.running.size())
        return false;
    s_timers.running[s_timers.count++] = {routine, match().state.clock.frame, frames};
    return true;
}

void COMMENTARY_resetTimers()
{
    s_timers.count = 0;
}

void COMMENTARY_setFollowUp(CommentaryTimer routine, int frames)
{
    s_timers.followUp = {routine, match().state.clock.frame, frames};
}

void COMMENTARY_clearFollowUp()
{
    s_timers.followUp = {};
}

static void COMMENTARY_runTimers()
{
    for (std::size_t i = s_timers.count; i-- > 0;)
    {
        if (i >= s_timers.count || !s_timers.running[i].isDue())
            continue;
        const bool done = s_timers.running[i].routine();
        if (i >= s_timers.count)
            return; // the routine has called COMMENTARY_resetTimers()
        if (!done)
            s_timers.running[i].start = match().state.clock.frame;
        else
            std::move(s_timers.running.begin() + i + 1, s_timers.running.begin() + s_timers.count--,
                      s_timers.running.begin() + i);
    }
}

static void COMMENTARY_runPendingFollowUp()
{
    if (!s_timers.followUp.isDue())
        return;
    const Timer timer = std::exchange(s_timers.followUp, {});
    if (!timer.routine())
        COMMENTARY_setFollowUp(timer.routine, timer.delay);
}

// --- matches and periods

// Derives the seed from that of the match, without drawing from the match's random numbers.
static void COMMENTARY_initForMatch()
{
    StateHash hash;
    RAND_addTo(hash);
    COMMENTARY_seed(std::uint32_t(hash.result()));
    s_state = {};
    COMMENTARY_resetTimers();
    COMMENTARY_clearFollowUp();
    COMMENTARY_resetPhrases();
}

static void COMMENTARY_resetOnPeriodStart(int period)
{
    COMMENTARY_resetTimers();
    COMMENTARY_clearFollowUp();
    COMMENTARY_resetChallenge();
    s_state.possession = {};
    s_state.carrier = {};
    s_state.names = {};
    s_state.goal.team = kNeitherTeam;
    StoppageMemory& stoppages = s_state.stoppages;
    stoppages.injured = nullptr;
    stoppages.scoreSummaryFrame.reset();
    stoppages.closingLine.clear();
    stoppages.reminderSeconds = 0;
    stoppages.addedTimeOfSecondHalf = false;
    s_state.chances.nearMissShown = false;
    if (period == kFirstHalf)
        for (const MatchTeam& team : match().teams)
            s_state.playersAtKickOff[team.index] = team.playerCount;
}

// --- events

static void clearStreaks()
{
    s_state.possession.streak = s_state.possession.passes = 0;
}

static void onPeriodStarted(const EventPayload& payload)
{
    constexpr int kDelay = 50;
    COMMENTARY_resetOnPeriodStart(EVENT_read<PeriodEvent>(payload).period);
    COMMENTARY_addTimer(COMMENTARY_sayPeriodStart, kDelay);
    if (s_state.stoppages.leaving) // somebody was replaced in the break
        COMMENTARY_addTimer(COMMENTARY_reportLeaving, kDelay);
}

static void onPeriodWhistle(const EventPayload&)
{
    COMMENTARY_clearFollowUp();
    COMMENTARY_onPeriodEnd();
}

static void onSubstitution(const EventPayload& payload)
{
    const LineUpEvent swap = EVENT_read<LineUpEvent>(payload);
    const int place = TEAMSHEET_findIndexById(swap.team, swap.inId);
    s_state.tallies[swap.team].players[place].cameOn = true;
}

static void onPlayerInjured(const EventPayload& payload)
{
    const PlayerRef player = EVENT_read<PlayEvent>(payload).player;
    s_state.stoppages.injured = player;
    s_state.stoppages.injurySeverity = STATS_of(*player).injuryDays; // the log doesn't have the injury yet
}

static void onShootoutKickOver(const EventPayload&)
{
    constexpr int kSinceAttempt = 150;
    if (match().shootout.decided)
    {
        if (s_state.story.decider == Decider::none)
            s_state.story.decider = Decider::miss;
        COMMENTARY_sayShootoutVerdict();
    }
    else if (!s_state.possession.lastAttempt.isWithin(kSinceAttempt) && !COMMENTARY_hitWoodwork())
        COMMENTARY_sayRestart();
}

static void onThrowIn(const EventPayload&)
{
    clearStreaks();
    COMMENTARY_sayRestartKind1();
}

static void onCorner(const EventPayload&)
{
    constexpr int kDelay = 75;
    clearStreaks();
    COMMENTARY_addTimer(COMMENTARY_sayCornerAwarded, kDelay);
}

static void onGoalKick(const EventPayload&)
{
    clearStreaks();
    if (!COMMENTARY_isShootout())
        COMMENTARY_sayRestart();
}

static void onBodyContact(const EventPayload& payload)
{
    clearStreaks();
    COMMENTARY_onDeflection(DeflectionKind::touched, EVENT_read<PlayEvent>(payload).player);
}

static void onDeflected(const EventPayload& payload)
{
    clearStreaks();
    COMMENTARY_onDeflection(DeflectionKind::stopped, EVENT_read<PlayEvent>(payload).player);
}

static void onKick(const EventPayload& payload)
{
    const PlayEvent kick = EVENT_read<PlayEvent>(payload);
    if (!kick.player)
        return;
    COMMENTARY_onKick(kick);
    COMMENTARY_sayLongShot(kick);
}

static void onKeeperContest(const EventPayload& payload)
{
    clearStreaks();
    COMMENTARY_onSave(EVENT_read<PlayEvent>(payload));
}

static void onKickOff(const EventPayload&)
{
    clearStreaks();
    COMMENTARY_onKickOff();
}

static void onPenaltyRunUp(const EventPayload& payload)
{
    s_state.challenges.foulCalled = false;
    COMMENTARY_sayPenaltyTaken(EVENT_read<PlayEvent>(payload).player);
}

// Tells the tracker who stands in the wall.
static void reportWall()
{
    for (const MatchTeam& team : match().teams)
        for (const PlayerRef player : team.onPitch())
            if (player->task == Task::setPiecePhase)
                EVENT_post(GameEvent::playerInvolved, PlayEvent{.player = player, .team = team.index});
}

static void onFreeKick(const EventPayload& payload)
{
    s_state.challenges.foulCalled = false;
    if (!EVENT_read<PlayEvent>(payload).player)
        return;
    MATCHTRACK_setPhase(PlayPhase::freeKick);
    reportWall();
}

static void onAddedTime(const EventPayload&)
{
    if (match().state.clock.period != kSecondHalf)
        return;
    s_state.stoppages.addedTimeOfSecondHalf = true;
    COMMENTARY_sayAddedTime();
}

static void onGoalDetails(const EventPayload& payload)
{
    const GoalEvent goal = EVENT_read<GoalEvent>(payload);
    COMMENTARY_onGoal(goal);
    COMMENTARY_onGoalScored(goal);
}

// All substitutions of one stoppage are announced in the same frame, so one timer reports them together.
static void onSubstitutionAnnounced(const EventPayload& payload)
{
    constexpr int kDelay = 50;
    const PlayerRef player = EVENT_read<PlayEvent>(payload).player;
    if (!player)
        return;
    COMMENTARY_notePlayerLeaving(*player);
    COMMENTARY_addTimer(COMMENTARY_reportLeaving, kDelay);
}

// At the next restart after a near miss: if no close-up of the chance has been shown by now, there won't be
// one.
static void onShortRestart(const EventPayload&)
{
    s_state.challenges.foulCalled = s_state.chances.nearMissShown = false;
}

// Restarts the time since the last remark when a free kick is shot at a wall, so that nobody talks over it.
static void onPlayerInvolved(const EventPayload&)
{
    constexpr int kWall = 3;
    if (!SUBST_hasPending() && match().tracker.involvement.count >= kWall)
        COMMENTARY_holdBack();
}

static void onGoalReplay(const EventPayload&)
{
    COMMENTARY_sayAfterGoalReplay();
    COMMENTARY_onGoalReplayed();
}

static void onShooterTracked(const EventPayload&)
{
    if (std::exchange(s_state.chances.nearMissShown, false))
        COMMENTARY_say("playerRemark.shooterAfterMiss");
}

static void onShooterShown(const EventPayload&)
{
    if (s_state.chances.nearMissShown)
        COMMENTARY_say("chance.close");
}

static void onBigChanceMissed(const EventPayload&)
{
    constexpr int kChance = 60;
    constexpr float kBeyondPost = 64;
    const BallState& ball = match().ball;
    if (match().tracker.phase == PlayPhase::penalty || COMMENTARY_isShootout())
        return;
    if (ball.position.y <= PitchModel::kCrossbarHeight &&
        std::fabs(ball.position.x) <= PitchModel::kGoalMouthHalfWidth + kBeyondPost)
        s_state.chances.nearMissShown = COMMENTARY_happens(kChance);
    if (s_state.chances.nearMissShown && !COMMENTARY_hitWoodwork())
        COMMENTARY_say("miss.bigChance");
}

static void onNoCutScene(const EventPayload&)
{
    const MatchState& state = match().state;
    if (state.playState == PlayState::foulCalled && match().foul.card)
        COMMENTARY_sayCardAfterFoul();
    else if (state.playState == PlayState::beforePeriod && state.clock.period == kFirstHalf &&
             !s_state.story.saidIntroduction)
        EVENT_post(GameEvent::presentationCue, CueEvent{.code = kIntroductionCue});
}

namespace
{

struct EventRow
{
    GameEvent event;
    void (*answer)(const EventPayload& payload);
};

// The function that handles each event. Challenges have their own (challenges.h).
constexpr EventRow kAnswers[] = {
    {GameEvent::periodStarted, onPeriodStarted},
    {GameEvent::periodWhistle, onPeriodWhistle},
    {GameEvent::kickOffTaken, onKickOff},
    {GameEvent::addedTimeBegins, onAddedTime},
    {GameEvent::substitution, onSubstitution},
    {GameEvent::substitutionAnnounced, onSubstitutionAnnounced},
    {GameEvent::playerInjured, onPlayerInjured},

    {GameEvent::ballGained, [](const EventPayload&) { COMMENTARY_trackPossession(); }},
    {GameEvent::ballReceived, [](const EventPayload&) { s_state.possession.chestControl = true; }},
    {GameEvent::kickMade, onKick},
    {GameEvent::bodyContact, onBodyContact},
    {GameEvent::deflected, onDeflected},
    {GameEvent::keeperStruck, [](const EventPayload&) { clearStreaks(); }},
    {GameEvent::keeperContest, onKeeperContest},
    {GameEvent::playerInvolved, onPlayerInvolved},
    {GameEvent::postHit,
     [](const EventPayload&)
     {
         if (!match().ball.possessor)
             COMMENTARY_onPostHit();
     }},
    {GameEvent::barHit, [](const EventPayload&) { COMMENTARY_onBarHit(); }},

    {GameEvent::throwInSignal, onThrowIn},
    {GameEvent::cornerSignal, onCorner},
    {GameEvent::goalKickSignal, onGoalKick},
    {GameEvent::throwInIntoGoal, [](const EventPayload&) { s_state.stoppages.throwInIntoGoal = true; }},
    {GameEvent::shootoutKickOver, onShootoutKickOver},
    {GameEvent::penaltyRunUp, onPenaltyRunUp},
    {GameEvent::freeKickDelivered, onFreeKick},
    {GameEvent::setPieceDelivered, [](const EventPayload&) { MATCHTRACK_setPhase(PlayPhase::corner); }},
    {GameEvent::shortRestartTaken, onShortRestart},

    {GameEvent::goalDetails, onGoalDetails},
    {GameEvent::goalReplayed, onGoalReplay},
    {GameEvent::sketchStarted, [](const EventPayload&) { COMMENTARY_onReplayDrawing(); }},
    {GameEvent::offsideReplayed, [](const EventPayload&) { COMMENTARY_say("replay.offsideAgain"); }},
    {GameEvent::shooterTracked, onShooterTracked},
    {GameEvent::shooterShown, onShooterShown},
    {GameEvent::bigChanceMissed, onBigChanceMissed},
    {GameEvent::noCutSceneFound, onNoCutScene},

    {GameEvent::commentaryCue,
     [](const EventPayload& payload) { COMMENTARY_onRefereeSignal(EVENT_read<CueEvent>(payload)); }},
    {GameEvent::presentationCue,
     [](const EventPayload& payload) { COMMENTARY_onIntroEvent(EVENT_read<CueEvent>(payload).code); }},
};

constexpr GameEvent kChallengeEvents[] = {
    GameEvent::tackleWon,        GameEvent::tackleOutcome, GameEvent::tackleFoul,
    GameEvent::foulFromBehind,   GameEvent::foulCalled,    GameEvent::tackleFoulOutcome,
    GameEvent::advantageWatched, GameEvent::advantageOver, GameEvent::foulCallDoneWithInjury,
    GameEvent::foulCallDone,     GameEvent::fellHard};

} // namespace

static void COMMENTARY_onEvent(GameEvent event, const EventPayload& payload)
{
    if (std::ranges::find(kChallengeEvents, event) != std::end(kChallengeEvents))
        return COMMENTARY_onChallengeEvent(event, payload);
    const auto* const row = std::ranges::find(kAnswers, event, &EventRow::event);
    row->answer(payload);
}

static void listenTo(GameEvent event)
{
    if (!EVENT_register(event, COMMENTARY_onEvent))
        PRINT_message("COMMENTARY_registerEvents - event %d has too many listeners: it is not commented on\n",
                      int(event));
}

static void COMMENTARY_registerEvents()
{
    for (const EventRow& row : kAnswers)
        listenTo(row.event);
    std::ranges::for_each(kChallengeEvents, listenTo);
    SPEECH_setNameListener(COMMENTARY_onNameQueued);
}

static void COMMENTARY_frame()
{
    COMMENTARY_trackPossession();
    COMMENTARY_checkScoreSummary();
    COMMENTARY_checkPeriodClosing();
    COMMENTARY_checkScoreReminder();
    COMMENTARY_runPendingFollowUp();
    COMMENTARY_runTimers();
    COMMENTARY_updatePlay();
}

void COMMENTARY_install()
{
    MATCH_hooks.commentary = {.enterMatch = COMMENTARY_registerEvents,
                              .startMatch = COMMENTARY_initForMatch,
                              .update = COMMENTARY_frame};
}
