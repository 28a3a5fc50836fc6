#include "lab/match/match_check.h"

#include "geom2d/measure.h"
#include "lab/expect.h"
#include "lab/league/stalls.h"
#include "lab/match/headless_match.h"
#include "lab/match/leftovers.h"
#include "lab/match/slow_presentation.h"
#include "match/core/actors.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/flow/flow_state.h"
#include "match/line_up/substitutions.h"
#include "match/rules/offside.h"
#include "pres/replay/replay_store.h"
#include "system/print.h"

namespace Lab
{

namespace
{

constexpr int kRestartKinds = int(PlayState::shootoutKick) + 1;
constexpr const char* kRestartNames[kRestartKinds] = {
    "kick-offs", "throw-ins", "corners", "goal kicks", "penalties", "free kicks", "shoot-out kicks"};
constexpr int kLongestStoppage = 900, kLongestShownStoppage = 1800, kLongestMatch = 100000; // frames
constexpr float kFarthestTouch = 16, kNearestOpponent = 430;                                // units

// What is counted over all matches.
struct Tally
{
    int faults = 0;
    std::array<int, kRestartKinds> restarts{};
    std::array<float, kRestartKinds> farthestTouch{};
    int goals = 0, substitutions = 0, offsides = 0, injuries = 0, shootoutGoals = 0;
    std::array<int, 2> saves{}, tacklesWon{}; // by side
    int longestStoppage = 0, longestShownStoppage = 0;
    float nearestOpponent = 1e9f;
    std::vector<float> refereeDistances, linesmanDistances;
};

// What the match's hooks do.
enum class Hooks
{
    empty,
    slow, // slow_presentation.h
    real  // the game's replays and cut-scenes
};
constexpr std::array<const char*, 3> kHookOptions = {"", " --slow", " --shown"};

// What is known of the match that is being played.
struct Watch
{
    std::uint32_t seed = 0;
    Hooks hooks = Hooks::empty;
    std::array<int, 2> goals{}, shootoutGoals{};
    std::array<int, kPeriods> homeEnd{}, kickOffTeam{};
    bool periodKickedOff = false;
    int stoppageFrames = 0;
    bool screenOpen = false;          // highlights play behind it, and end in the step after it closes
    std::optional<PlayState> restart; // is set up, and the ball has not been played yet
    int throwInsWhilePending = 0;
    LeftoverWatch leftovers;
    RestartWatch restarts;
};

Tally g_tally;
Watch g_watch;

void fault(const char* format, auto... values)
{
    constexpr int kMostPrinted = 30;
    if (g_tally.faults++ >= kMostPrinted)
        return;
    std::printf("FAULT --seed %u OPTIONS/TIEMODE=%u%s, frame %d: ", g_watch.seed, g_watch.seed % 4,
                kHookOptions[std::size_t(g_watch.hooks)], match().state.clock.frame);
    std::printf(format, values...);
    std::printf("\n");
}

// The second period of a pair has the other ends and the other side's kick-off.
void checkPeriodKickOff()
{
    const int period = match().state.clock.period;
    g_watch.homeEnd[period] = match().teams[0].defendedEnd;
    g_watch.kickOffTeam[period] = match().state.restartTeam;
    if (period % 2 == 1 && (g_watch.homeEnd[period] == g_watch.homeEnd[period - 1] ||
                            g_watch.kickOffTeam[period] == g_watch.kickOffTeam[period - 1]))
        fault("period %d begins with the same ends or the same kick-off as the one before", period);
}

void noteEvent(GameEvent event, const EventPayload&)
{
    const MatchState& state = match().state;
    switch (event)
    {
    case GameEvent::periodStarted:
        g_watch.periodKickedOff = false;
        break;
    case GameEvent::restartSetUp:
        g_watch.restart = state.restartKind;
        break;
    case GameEvent::playResumed:
        g_tally.restarts[int(state.restartKind)]++;
        if (state.restartKind == PlayState::kickOff && !std::exchange(g_watch.periodKickedOff, true))
            checkPeriodKickOff();
        if (state.restartKind == PlayState::throwIn && g_watch.throwInsWhilePending >= 2)
            fault("%s", "a substitute is still waiting after two throw-ins");
        break;
    case GameEvent::throwInAwarded:
        g_watch.throwInsWhilePending = SUBST_hasPending() ? g_watch.throwInsWhilePending + 1 : 0;
        break;
    case GameEvent::substitution:
        g_tally.substitutions++;
        g_watch.throwInsWhilePending = 0;
        break;
    case GameEvent::playStopped:
        g_tally.offsides++;
        break;
    case GameEvent::playerInjured:
        g_tally.injuries++;
        break;
    case GameEvent::goalAnnounced:
        g_watch.goals[match().teams[0].defendedEnd == (match().ball.position.z > 0)]++;
        g_tally.goals++;
        break;
    case GameEvent::shootoutGoalAnnounced:
        g_watch.shootoutGoals[state.previousShootoutKicker->team->index]++;
        g_tally.shootoutGoals++;
        break;
    default:
        break;
    }
}

// Returns the distance from the ball's centre to the nearest hand, ankle or toe of the player.
float distanceToLimbs(const MatchPlayer& player)
{
    constexpr int kLimbEnds[] = {Animation::kLeftHandBone, Animation::kRightHandBone, 20, 21, 24, 25};
    const Vector3 centre = match().ball.position + Vector3{0, BallState::kRadius, 0};
    float nearest = 1e9f;
    for (const int bone : kLimbEnds)
        nearest =
            std::min(nearest, VEC3_distance(ACTOR_of(player).getBoneWorldPosition(bone).position, centre));
    return nearest;
}

void checkRoom(PlayState restart, const MatchPlayer& taker)
{
    const Vector3 spot = match().ball.restartSpot;
    if (restart == PlayState::kickOff || restart == PlayState::freeKick)
        for (const PlayerRef opponent : taker.team->opponent->onPitch())
        {
            const float distance = MATCHMATH_planarDistance(PLAYER_getPosition(*opponent), spot);
            g_tally.nearestOpponent = std::min(g_tally.nearestOpponent, distance);
            if (distance < kNearestOpponent)
                fault("%s: player %d is %.0f from the ball", kRestartNames[int(restart)], opponent.number(),
                      double(distance));
        }
    if (restart == PlayState::penaltyKick || restart == PlayState::shootoutKick)
        for (const MatchTeam& team : match().teams)
            for (const PlayerRef player : team.onPitch())
                if (player != taker && !(player->isKeeper() && player->team != taker.team) &&
                    FIELD_isInPenaltyArea(PLAYER_getPosition(*player), spot.z > 0))
                    fault("%s: player %d is in the area", kRestartNames[int(restart)], player.number());
}

// In the step of the touch the ball has its new velocity and has not moved yet.
void watchRestart()
{
    const BallState& ball = match().ball;
    if (!g_watch.restart || !ball.lastKicker || ball.holder || ball.horizontalSpeed == 0)
        return;
    const PlayState restart = *std::exchange(g_watch.restart, {});
    const float distance = distanceToLimbs(*ball.lastKicker);
    g_tally.farthestTouch[int(restart)] = std::max(g_tally.farthestTouch[int(restart)], distance);
    if (distance > kFarthestTouch)
        fault("%s: the ball leaves %.1f from the nearest foot or hand", kRestartNames[int(restart)],
              double(distance));
    checkRoom(restart, *ball.lastKicker);
}

void watchOfficials()
{
    g_tally.refereeDistances.push_back(
        MATCHMATH_planarDistance(ACTOR_ofReferee().getPosition(), match().ball.position));
    for (const MatchTeam& attackers : match().teams)
        if (const auto line = TEAM_getDefensiveLine(attackers))
            g_tally.linesmanDistances.push_back(
                std::fabs(ACTOR_ofLinesman(attackers.defendedEnd).getPosition().z - *line));
}

// The walk-out, the breaks and the end take as long as they like when they are shown.
bool isBreak()
{
    const PlayState play = match().state.playState;
    return g_watch.hooks == Hooks::real && (play >= PlayState::beforePeriod && play != PlayState::afterGoal);
}

void watchStep()
{
    constexpr int kFramesBetweenSamples = 20;
    const PlayState play = match().state.playState;
    const bool inPlay = play == PlayState::open || play == PlayState::shootoutKickInPlay;
    watchRestart();
    if (play == PlayState::open && match().state.clock.frame % kFramesBetweenSamples == 0)
        watchOfficials();
    const bool paused = g_watch.screenOpen || match().flow.screen;
    g_watch.screenOpen = bool(match().flow.screen);
    if (inPlay && !paused &&
        (isPresentationBusy() || REPLAY_isPlaying() || MATCH_hooks.cutScenes.isPlaying()))
        fault("%s", "play goes on behind a cut-scene or a replay");
    if (g_watch.restarts.isStuckAfterStep())
    {
        fault("%s, in play state %d", Lab::RestartWatch::kFault, int(play));
        g_watch.restarts = {};
    }
    g_watch.stoppageFrames = inPlay || isBreak() ? 0 : g_watch.stoppageFrames + 1;
    if (g_watch.hooks == Hooks::slow)
        return;
    const bool real = g_watch.hooks == Hooks::real;
    if (real)
        for (const std::string& leftover : g_watch.leftovers.afterStep())
            fault("%s", leftover.c_str());
    int& longest = real ? g_tally.longestShownStoppage : g_tally.longestStoppage;
    longest = std::max(longest, g_watch.stoppageFrames);
    if (g_watch.stoppageFrames == (real ? kLongestShownStoppage : kLongestStoppage))
        fault("play has rested for %d frames, in play state %d", g_watch.stoppageFrames, int(play));
}

void checkResult()
{
    const MatchState& state = match().state;
    if (state.endState == PlayState::abandoned)
        return;
    std::array goals = g_watch.goals;
    if (state.clock.kind == PeriodKind::shootout && goals[0] == goals[1])
        goals[g_watch.shootoutGoals[1] > g_watch.shootoutGoals[0]]++;
    const int winner = goals[0] == goals[1] ? kNeitherTeam : goals[1] > goals[0];
    const auto& teams = match().statistics.teams;
    const bool mayBeDrawn = g_watch.seed % 4 == 0;
    if (teams[0].goals != goals[0] || teams[1].goals != goals[1] || state.resultTeam != winner ||
        (winner == kNeitherTeam && !mayBeDrawn))
        fault("the goals add up to %d-%d, the result is %d-%d for team %d", goals[0], goals[1],
              teams[0].goals, teams[1].goals, state.resultTeam);
}

void countDefending()
{
    const MatchStatistics& statistics = match().statistics;
    for (const int side : {0, 1})
        g_tally.saves[side] += statistics.teams[side].saves;
    for (const TackleEntry& tackle : std::span(statistics.tackles.entries).first(statistics.tackles.count))
        g_tally.tacklesWon[tackle.team] += tackle.kind == TackleKind::won;
}

bool playMatch(std::vector<std::string> settings, std::uint32_t seed, Hooks hooks)
{
    g_watch = {.seed = seed, .hooks = hooks};
    MATCH_hooks = {};
    if (hooks == Hooks::slow)
        installSlowPresentation(seed);
    settings.emplace_back("OPTIONS/TIEMODE=").append(std::to_string(seed % 4));
    const auto played =
        HeadlessMatch::enter(settings, hooks == Hooks::real ? Presentation::full : Presentation::none);
    if (!played)
        return false;
    using enum GameEvent;
    for (const GameEvent event : {periodStarted, restartSetUp, playResumed, throwInAwarded, substitution,
                                  goalAnnounced, shootoutGoalAnnounced, playStopped, playerInjured})
        EVENT_register(event, noteEvent);
    // The first match has shown whether it can be entered; the others would only repeat its messages.
    PRINT_enablechannel(PrintChannel::general, false);
    played->start(seed);
    for (int step = 0; step < kLongestMatch && !played->isOver(); step++)
    {
        played->step();
        watchStep();
        if (hooks == Hooks::slow || (hooks == Hooks::real && seed % 2 == 0))
            pressSkipAtRandom();
    }
    countDefending();
    if (played->isOver())
        checkResult();
    else
        fault("the final screen is never reached; play state %d", int(match().state.playState));
    return true;
}

float median(std::vector<float>& values)
{
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

// What happens only now and then is judged only when many matches were played.
bool reportTally(bool manyMatches)
{
    Tally& tally = g_tally;
    bool good = tally.faults == 0;
    const auto expect = [&](const char* what, float value, float least, float most)
    { good &= expectWithin(what, value, least, most); };
    for (int kind = 0; kind < kRestartKinds; kind++)
    {
        std::printf("%5d %-16s farthest touch %4.1f units%s\n", tally.restarts[kind], kRestartNames[kind],
                    double(tally.farthestTouch[kind]), tally.restarts[kind] ? "" : "  NONE OCCURRED");
    }
    std::printf("%5d goals, %d offsides, %d injuries, %d substitutions, %d faults\n", tally.goals,
                tally.offsides, tally.injuries, tally.substitutions, tally.faults);
    std::printf("home and away: %d and %d saves, %d and %d tackles won\n", tally.saves[0], tally.saves[1],
                tally.tacklesWon[0], tally.tacklesWon[1]);
    if (manyMatches)
    {
        constexpr float kNoLimit = 1e5f;
        expect("saves of the side that makes fewer", float(std::ranges::min(tally.saves)), 1, kNoLimit);
        expect("tackles won by the side that wins fewer", float(std::ranges::min(tally.tacklesWon)), 1,
               kNoLimit);
        const int kicks = std::max(tally.restarts[int(PlayState::shootoutKick)], 1);
        expect("shoot-out kicks that score, %", 100 * float(tally.shootoutGoals) / float(kicks), 55, 80);
    }
    expect("longest stoppage with empty hooks, frames", float(tally.longestStoppage), 0,
           kLongestStoppage - 1);
    expect("longest stoppage with replays and cut-scenes, frames", float(tally.longestShownStoppage), 0,
           kLongestShownStoppage - 1);
    expect("nearest opponent at a kick-off or free kick, units", tally.nearestOpponent, kNearestOpponent,
           1000);
    expect("median distance of the referee from the ball, units", median(tally.refereeDistances), 0, 1440);
    expect("median distance of a linesman from his line, units", median(tally.linesmanDistances), 0, 300);
    return good;
}

} // namespace

bool checkMatches(const std::vector<std::string>& settings, std::uint32_t firstSeed, int count)
{
    constexpr int kManyMatches = 40;
    for (const Hooks hooks : {Hooks::empty, Hooks::slow, Hooks::real})
        for (int i = 0; i < count; i++)
            if (!playMatch(settings, firstSeed + std::uint32_t(i), hooks))
                return false;
    return reportTally(count >= kManyMatches);
}

} // namespace Lab
