/*
 * Turns the events of a running match into printed lines. listenAndTell registers tellEvent, which
 * reads the payload in the form the event calls for and passes it to a small teller for that kind
 * of event. Passes are followed from one event to the next: a kick keeps its kicker in g_passer,
 * and the next gain of the ball takes him out again to tell whether the pass arrived or was
 * intercepted. PlanTeller, the hash and the statistics have no event behind them and are told when
 * the caller asks.
 */
#include "lab/match/match_log.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/tackle/tackle_events.h"
#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_pool.h"
#include "ai/team/tactics/state.h"
#include "lab/match/kick_kind.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"
#include "match/core/events.h"
#include "match/core/hash.h"
#include "match/core/movement.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"

namespace Lab
{

namespace
{

// The format reaches printf as a variable, so the values must fit it in number and type: names go
// in as C strings, floats as double, enums as table entries.
void tell(const char* format, auto... values)
{
    // The clock is kept in seconds: 754 is printed as 12:34.
    const MatchTime time = STATS_getMatchClock();
    std::printf("%6d %3d:%02d", match().state.clock.frame, time.seconds / 60, time.seconds % 60);
    // Without added time the format is nine blanks, as wide as " + 3:05  ", so the texts stay in
    // one column. printf ignores the two arguments left over.
    std::printf(time.added ? " +%2d:%02d  " : "         ", time.added / 60, time.added % 60);
    std::printf(format, values...);
    std::printf("\n");
}

// The pointer belongs to the string it is taken from, so use it at once and don't keep it.
const char* teamName(int team)
{
    return TEAMSHEET_get(team).name15.c_str();
}

const char* nameOf(int team, int id)
{
    return TEAMSHEET_findById(team, id).displayName.c_str();
}

// An empty reference gives "nobody", so tellers can pass on a player who may not be set, such as
// the last kicker.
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
    // Indexed by the number of the restart kind without a range check, so the names must stay in
    // the order of the enum, and a new kind needs its name here.
    constexpr const char* kNames[] = {"kick-off", "throw-in",  "corner",        "goal kick",
                                      "penalty",  "free kick", "shoot-out kick"};
    const MatchState& state = match().state;
    const Vector3 spot = match().ball.restartSpot;
    tell("%s for %s at %.0f, %.0f", kNames[int(state.restartKind)], teamName(state.restartTeam),
         double(spot.x), double(spot.z));
}

void tellFoul(CardShown card)
{
    // The first two card values add nothing to the line, hence the two empty texts at the front.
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
    // As with the restarts, the position in the table is the number of the screen.
    constexpr const char* kNames[] = {"pause",        "break",       "draw",        "full time",      "blank",
                                      "disconnected", "out of sync", "pad missing", "shoot-out order"};
    tell("screen: %s", kNames[int(screen)]);
}

// The last pass or clearance, until somebody has the ball again.
PlayerRef g_passer;
int g_gainFrame = -1; // in which a gain of the ball was last told

// Names a kick that has just been made, by where and how the ball flies.
const char* describeKick(const MatchPlayer& kicker)
{
    // A keeper's distribution is named by the choice he made, before the general classification by
    // flight is asked.
    if (kicker.task == Task::keeperDistribute)
    {
        // The comparisons rest on the order of the enum: kinds before rollLeft are throws, those
        // from there up to dropKick are rolled, and from dropKick on the ball is kicked, with the
        // punt named apart.
        const DistributionKind kind = match().keepers[kicker.team->index].distributionChoice;
        return kind < DistributionKind::rollLeft   ? "throws"
               : kind < DistributionKind::dropKick ? "rolls it out"
               : kind == DistributionKind::punt    ? "punts"
                                                   : "kicks it clear";
    }
    constexpr const char* kByKind[] = {"heads the ball",       "crosses", "lobs the defence",
                                       "plays a through ball", "passes",  "clears",
                                       "plays a high ball"};
    return kByKind[int(classifyKick(kicker))];
}

void tellKick(const MatchPlayer& kicker)
{
    // 48 units make a yard, so a shot from 960 units is told as 20 yards.
    constexpr double kYard = 48;
    const BallState& ball = match().ball;
    const bool shot = ball.kickFlags & kKickShot;
    // A shot empties g_passer, so whoever gets the ball next is not told as having received or
    // intercepted a pass.
    g_passer = shot ? PlayerRef() : kicker;
    if (shot)
        tell("  %s SHOOTS from %.0f yards, %s target", nameOf(kicker),
             PLAYER_distanceTo(kicker, TEAM_attackedGoal(*kicker.team)) / kYard,
             BALL_isSecondPathMarkValid() ? "on" : "off");
    else
        tell("  %s (%s) %s at %.0f, %.0f", nameOf(kicker), TEAMSHEET_get(kicker.team->index).name5.c_str(),
             describeKick(kicker), double(ball.position.x), double(ball.position.z));
}

// Called at every touch. Only the first one of a possession is told.
void tellGain(const MatchPlayer& player)
{
    const BallState& ball = match().ball;
    // The order matters: g_gainFrame changes only when play is open and possession changed in this
    // very frame. In frame 500 the first touch finds an older number, stores 500 and is told; a
    // second touch finds 500 and returns. An early return leaves g_passer as it is.
    if (match().state.playState != PlayState::open ||
        ball.possessionChangeFrame != match().state.clock.frame ||
        std::exchange(g_gainFrame, ball.possessionChangeFrame) == ball.possessionChangeFrame)
        return;
    // Taking the passer out here means that one pass is told at most once. If he reaches his own
    // ball again, or there was no pass, a line appears only when the previous possessor was of the
    // other side.
    const PlayerRef passer = std::exchange(g_passer, nullptr);
    if (passer && passer != player)
        tell("    %s %s", passer->team == player.team ? "to" : "intercepted by", nameOf(player));
    else if (ball.previousPossessor && ball.previousPossessor->team != player.team)
        tell("    %s wins the ball", nameOf(player));
}

void tellSave(const PlayEvent& save)
{
    constexpr const char* kByStopKind[] = {"tips it over",
                                           "punches",
                                           "catches it overhead",
                                           "flaps at it",
                                           "catches it",
                                           "parries",
                                           "saves with his leg",
                                           "chests it",
                                           "takes it off the foot",
                                           "smothers it",
                                           "stops it with his feet",
                                           "picks it up"};
    // Contests without a keeper, and kinds past the end of the table, give no line.
    if (save.player && save.player->isKeeper() && save.subKind < int(std::size(kByStopKind)))
        tell("    keeper %s %s", nameOf(save.player), kByStopKind[save.subKind]);
}

void tellTackle(const ContactEvent& tackle)
{
    const bool slides = TackleStyle(tackle.outcome) == TackleStyle::sliding;
    tell("    %s %s %s", nameOf(tackle.offender), slides ? "slides in on" : "tackles", nameOf(tackle.victim));
}

void tellEvent(GameEvent event, const EventPayload& payload)
{
    // The payload is read in three forms before the event is known. Each case may use only the
    // forms that its event really carries; the others hold nothing meaningful.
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
        // A pass still under way ends with the restart, otherwise the first gain after it would be
        // told as that pass arriving.
        g_passer = nullptr;
        return tellRestart();
    // Here and at ballGained the player is dereferenced, so these events must carry one. The other
    // cases go through nameOf, which takes an empty reference.
    case GameEvent::kickMade:
        return tellKick(*player);
    case GameEvent::keeperContest:
        return tellSave(EVENT_read<PlayEvent>(payload));
    case GameEvent::ballGained:
        return tellGain(*player);
    case GameEvent::tackleWon:
        return tellTackle(EVENT_read<ContactEvent>(payload));
    case GameEvent::tackleMade:
        return tell("    %s is brought down", nameOf(player));
    case GameEvent::bodyContact:
    case GameEvent::deflected:
    case GameEvent::keeperStruck:
        return tell("    the ball rebounds off %s", nameOf(player));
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
        // The blank stands where the other calls put a heading, so the score is indented under the
        // goal.
        return tellScore(" ");
    // Both events end a shoot-out kick and share one teller; which of them came says whether it
    // was scored.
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
    // The two lists together name the same events as the cases in tellEvent. A new case stays
    // silent until its event is added here too.
    for (const GameEvent event :
         {periodStarted,         addedTimeBegins,       periodWhistle, matchScreenShown, restartSetUp,
          playResumed,           outInOpenPlay,         postHit,       barHit,           goalAnnounced,
          shootoutGoalAnnounced, shootoutKickOver,      playStopped,   playedOn,         foulCalled,
          playerInjured,         substitutionReaction1, substitution,  kickMade,         ballGained,
          keeperContest})
        EVENT_register(event, tellEvent);
    for (const GameEvent event : {tackleWon, tackleMade, bodyContact, deflected, keeperStruck})
        EVENT_register(event, tellEvent);
}

// Compares the plan of each side with the text told last. m_told starts empty, so the first call
// that gets past the check below tells both plans.
void PlanTeller::update()
{
    constexpr const char* kMentalities[] = {"holds the lead at all costs", "defends", "plays normally",
                                            "attacks", "throws everything forward"};
    // While the ball is heading out of play the managers draw again in every step. Only the last draw is
    // told.
    if (match().state.playState == PlayState::open && BALL_isFirstPathMarkValid())
        return;
    for (const int team : {0, 1})
    {
        // Mentality and formation form one text, so a change in either brings a new line with
        // both.
        const std::string plan = kMentalities[int(match().tactics.plans[team].mentality)] +
                                 std::string(" in ") +
                                 FORMATION_displayName(FORMATION_currentIndices()[team]);
        // The exchange stores the new text and hands back the old one, so a plan that stays the
        // same is told once.
        if (std::exchange(m_told[team], plan) != plan)
            tell("%s %s", teamName(team), plan.c_str());
    }
}

// Equal states give equal hashes, so the lines of two runs can be compared to find where they
// part.
void tellHash()
{
    // Sixteen digits with leading zeros keep the hashes equally long; the cast makes the type fit
    // %llx on every platform.
    tell("state %016llx", static_cast<unsigned long long>(MATCH_hash()));
}

// Prints one line for each side without step and clock, as it bypasses tell. Names are padded to
// 15 characters so that the figures start in the same column.
void tellStatistics()
{
    for (const int side : {0, 1})
    {
        const TeamStatistics& team = match().statistics.teams[side];
        std::printf(
            "%-15s %d goals, %d shots (%d on target), %d saves, %d of %d passes, %d corners, %d fouls, %d "
            "cards, %d offsides, %d%% of the ball\n",
            teamName(side), team.goals, team.shots, team.shotsOnTarget, team.saves, team.passesCompleted,
            team.passesAttempted, team.corners, team.fouls, team.bookings, team.offsides,
            STATS_getPossessionPercent(side));
    }
}

} // namespace Lab
