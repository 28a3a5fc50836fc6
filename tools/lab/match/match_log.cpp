#include "lab/match/match_log.h"

#include "match/core/events.h"
#include "match/core/hash.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"

namespace Lab
{

namespace
{

void tell(const char* format, auto... values)
{
    const MatchTime time = STATS_getMatchClock();
    std::printf("%6d %3d:%02d", match().state.clock.frame, time.seconds / 60, time.seconds % 60);
    std::printf(time.added ? " +%2d:%02d  " : "         ", time.added / 60, time.added % 60);
    std::printf(format, values...);
    std::printf("\n");
}

const char* teamName(int team)
{
    return TEAMSHEET_get(team).name15.c_str();
}

const char* nameOf(int team, int id)
{
    return TEAMSHEET_findById(team, id).displayName.c_str();
}

const char* nameOf(PlayerRef player)
{
    return player ? nameOf(player->team->index, player->id) : "nobody";
}

void tellScore(const char* what)
{
    const auto& teams = match().statistics.teams;
    tell("%s %s %d, %s %d", what, teamName(0), teams[0].goals, teamName(1), teams[1].goals);
}

void tellRestart()
{
    constexpr const char* kNames[] = {"kick-off", "throw-in",  "corner",        "goal kick",
                                      "penalty",  "free kick", "shoot-out kick"};
    const MatchState& state = match().state;
    const Vector3 spot = match().ball.restartSpot;
    tell("%s for %s at %.0f, %.0f", kNames[int(state.restartKind)], teamName(state.restartTeam),
         double(spot.x), double(spot.z));
}

void tellFoul(CardShown card)
{
    constexpr const char* kCards[] = {"", "", ": yellow card", ": second yellow card, sent off",
                                      ": red card"};
    tell("foul by %s on %s%s", nameOf(match().foul.offender), nameOf(match().foul.victim), kCards[int(card)]);
}

void tellShootoutKick(bool scored)
{
    tell("%s %s: %d to %d", nameOf(match().state.previousShootoutKicker), scored ? "scores" : "misses",
         match().shootout.goals[0], match().shootout.goals[1]);
}

void tellScreen(MatchScreen screen)
{
    constexpr const char* kNames[] = {"pause",        "break",       "draw",        "full time",      "blank",
                                      "disconnected", "out of sync", "pad missing", "shoot-out order"};
    tell("screen: %s", kNames[int(screen)]);
}

void tellEvent(GameEvent event, const EventPayload& payload)
{
    const PlayerRef player = EVENT_read<PlayEvent>(payload).player;
    const GoalEvent goal = EVENT_read<GoalEvent>(payload);
    const LineUpEvent change = EVENT_read<LineUpEvent>(payload);
    switch (event)
    {
    case GameEvent::periodStarted:
        return tell("period %d begins", EVENT_read<PeriodEvent>(payload).period);
    case GameEvent::addedTimeBegins:
        return tell("%s", "added time begins");
    case GameEvent::periodWhistle:
        return tellScore(EVENT_read<SignalEvent>(payload).matchOver ? "final whistle:" : "the period ends:");
    case GameEvent::matchScreenShown:
        return tellScreen(EVENT_read<ScreenEvent>(payload).kind);
    case GameEvent::restartSetUp:
        return tellRestart();
    case GameEvent::playResumed:
        return tell("  taken by %s", nameOf(match().state.restartPlayer));
    case GameEvent::outInOpenPlay:
        return tell("the ball is out, off %s", nameOf(match().ball.lastKicker));
    case GameEvent::postHit:
        return tell("%s", "off the post!");
    case GameEvent::barHit:
        return tell("%s", "off the bar!");
    case GameEvent::goalAnnounced:
        tell("%s by %s!", goal.ownGoal ? "OWN GOAL" : "GOAL", nameOf(goal.scorer));
        return tellScore(" ");
    case GameEvent::shootoutGoalAnnounced:
    case GameEvent::shootoutKickOver:
        return tellShootoutKick(event == GameEvent::shootoutGoalAnnounced);
    case GameEvent::playStopped:
        return tell("%s is offside", nameOf(player));
    case GameEvent::playedOn:
        return tell("%s", "the referee lets play go on");
    case GameEvent::foulCalled:
        return tellFoul(EVENT_read<CardEvent>(payload).card);
    case GameEvent::playerInjured:
        return tell("%s is injured", nameOf(player));
    case GameEvent::substitutionReaction1:
        return tell("%s is called off and stays on for now", nameOf(player));
    case GameEvent::substitution:
        return tell("%s: %s comes on for %s", teamName(change.team), nameOf(change.team, change.inId),
                    nameOf(change.team, change.outId));
    default:
        break;
    }
}

} // namespace

void listenAndTell()
{
    using enum GameEvent;
    for (const GameEvent event :
         {periodStarted, addedTimeBegins, periodWhistle, matchScreenShown, restartSetUp, playResumed,
          outInOpenPlay, postHit, barHit, goalAnnounced, shootoutGoalAnnounced, shootoutKickOver, playStopped,
          playedOn, foulCalled, playerInjured, substitutionReaction1, substitution})
        EVENT_register(event, tellEvent);
}

void tellHash()
{
    tell("state %016llx", static_cast<unsigned long long>(MATCH_hash()));
}

void tellStatistics()
{
    for (const int side : {0, 1})
    {
        const TeamStatistics& team = match().statistics.teams[side];
        std::printf(
            "%-15s %d goals, %d shots, %d corners, %d fouls, %d cards, %d offsides, %d%% of the ball\n",
            teamName(side), team.goals, team.shots, team.corners, team.fouls, team.bookings, team.offsides,
            STATS_getPossessionPercent(side));
    }
}

} // namespace Lab
