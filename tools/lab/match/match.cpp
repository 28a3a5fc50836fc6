// lab match [--steps N] [--seed N] [--hash] [--home TEAM --away TEAM] [SETTING=VALUE …]
// Plays a match without a picture, through the calls that the game itself uses, and tells what happens. The
// subject stands in for players and referee: it takes kick-offs, lets the nearest player run to the ball and
// kick it every two seconds, puts a ball that is out back on the centre spot, counts goals, and starts the
// next period.
// --hash prints the state's number every 60 steps: the same seed gives the same numbers.

#include "match/core/match.h"
#include "db/database.h"
#include "file/config.h"
#include "file/loader.h"
#include "geom2d/measure.h"
#include "lab/lab.h"
#include "match/ball/kick.h"
#include "match/ball/possession.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "match/core/events.h"
#include "match/core/hash.h"
#include "match/core/search.h"
#include "match/line_up/sheet.h"
#include "match/rules/clock.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/team_sheets.h"

namespace
{

struct StandIn
{
    Random32 random;
    int nextKick = 0, shots = 0;
    int restartFrame = -1; // of the stoppage that lasts
    bool periodOver = false;

    float draw(float low, float high) { return low + (high - low) * float(random.next() % 10000) / 10000; }
};
StandIn g_standIn;

void tell(const char* format, auto... values)
{
    const MatchTime time = STATS_getMatchClock();
    std::printf("%6d  %2d:%02d", match().state.clock.frame, time.seconds / 60, time.seconds % 60);
    std::printf(time.added ? "+%d:%02d  " : "       ", time.added / 60, time.added % 60);
    std::printf(format, values...);
    std::printf("\n");
}

const char* nameOf(const MatchPlayer& player)
{
    return TEAMSHEET_findById(player.team->index, player.id).displayName.c_str();
}

void tellScore()
{
    const auto& teams = match().statistics.teams;
    tell("%s %d, %s %d", TEAMSHEET_get(0).name15.c_str(), teams[0].goals, TEAMSHEET_get(1).name15.c_str(),
         teams[1].goals);
}

void countGoal(MatchPlayer& shooter)
{
    const int end = match().ball.position.z > 0;
    const int team = match().teams[0].defendedEnd == end;
    match().state.ownGoalPlayer = shooter;
    STATS_recordGoal(team, shooter, shooter.team->index != team);
    tell("GOAL by %s!", nameOf(shooter));
    tellScore();
}

// A second's rest, then the team begins from the centre spot.
void stopPlay(int team)
{
    RULES_setPlayState(team, PlayState::kickOff);
    match().state.clock.flags |= kClockStoppage;
    g_standIn.restartFrame = match().state.clock.frame + 60;
}

void listen()
{
    EVENT_register(GameEvent::periodStarted, [](GameEvent, const EventPayload& payload)
                   { tell("period %d begins", EVENT_read<PeriodEvent>(payload).period); });
    EVENT_register(GameEvent::addedTimeBegins, [](GameEvent, const EventPayload&)
                   { tell("added time: %d s", match().state.clock.addedTime); });
    EVENT_register(GameEvent::periodOver,
                   [](GameEvent, const EventPayload&) { g_standIn.periodOver = true; });
    EVENT_register(
        GameEvent::possessionChangedSides, [](GameEvent, const EventPayload& payload)
        { tell("%s have the ball", TEAMSHEET_get(EVENT_read<PlayEvent>(payload).team).name15.c_str()); });
    EVENT_register(GameEvent::ballBounced,
                   [](GameEvent, const EventPayload& payload)
                   {
                       const BallEvent ball = EVENT_read<BallEvent>(payload);
                       tell("bounces at %.0f, %.0f", double(ball.position.x), double(ball.position.z));
                   });
    EVENT_register(GameEvent::postHit, [](GameEvent, const EventPayload&) { tell("off the post!"); });
    EVENT_register(GameEvent::barHit, [](GameEvent, const EventPayload&) { tell("off the bar!"); });
    EVENT_register(GameEvent::netHit, [](GameEvent, const EventPayload& payload)
                   { tell("the ball is in part %d of the net", EVENT_read<BallEvent>(payload).netPart); });
    EVENT_register(GameEvent::ballOut,
                   [](GameEvent, const EventPayload& payload)
                   {
                       const BallState& ball = match().ball;
                       const Vector3 place = EVENT_read<PlayEvent>(payload).position;
                       const int kicked = ball.lastKicker ? ball.lastKicker->team->index : 0;
                       if (ball.ballFlags & kBallOutFromNet && ball.lastKicker)
                           countGoal(*ball.lastKicker);
                       else
                           tell("out at %.0f, %.0f", double(place.x), double(place.z));
                       stopPlay(1 - kicked);
                   });
}

void restart()
{
    BALL_reset({}, KeepHolder::no);
    tell("%s kick off", TEAMSHEET_get(match().state.restartTeam).name15.c_str());
    EVENT_post(GameEvent::restartTaken);
    g_standIn.restartFrame = -1;
    g_standIn.nextKick = match().state.clock.frame + 30;
}

// Forward passes of all lengths, and shots from wherever the goal is near enough.
void kick(MatchPlayer& player)
{
    BALL_setPossessor(player, Touch::controlled);
    const float goal = -match().pitch.goalLineZ[std::size_t(player.team->defendedEnd)];
    const Vector3 ball = match().ball.position;
    const float distance = std::fabs(goal - ball.z);
    if (distance < 2100)
    {
        // Every third one is aimed at a post, the best way to see one hit.
        const bool atPost = ++g_standIn.shots % 3 == 0;
        const float post = g_standIn.draw(-1, 1) < 0 ? -206.0f : 206.0f;
        const Vector3 target{atPost ? post : g_standIn.draw(-260, 260), g_standIn.draw(0, 165), goal};
        tell("%s shoots", nameOf(player));
        STATS_recordShot(player, FIELD_isInGoalNet(goal > 0, target));
        BALL_kickWithCurl(target, int(distance / 28) + 10, player, kKickShot,
                          {.spin = g_standIn.draw(-0.02f, 0.02f)});
    }
    else
    {
        const Vector3 target{g_standIn.draw(-1200, 1200), 0,
                             ball.z + (goal > 0 ? 1 : -1) * g_standIn.draw(300, 1500)};
        const int frames = int(MATCHMATH_planarDistance(ball, target) / 14) + 15;
        tell("%s kicks", nameOf(player));
        BALL_kickByFlightTime(target, frames, player, 0, kKickPass);
    }
}

// Everybody keeps to his formation, the nearest of each side runs to it.
void movePlayers()
{
    const Vector3 ball = match().ball.position;
    for (const MatchTeam& team : match().teams)
    {
        const PlayerRef chaser = TEAM_findNearestPlayer(team.index, ball, {.position = 0});
        for (const PlayerRef player : team.onPitch())
        {
            Animation::VORNActor& actor = ACTOR_of(*player);
            actor.setMoveTarget(player == chaser ? ball : FORMATION_slotPosition(*player), player != chaser);
            actor.setSpeed(player == chaser ? 9 : 6);
            actor.setTargetFacing(MATCHMATH_heading(actor.getPosition(), ball));
        }
    }
}

void step()
{
    MatchState& state = match().state;
    BE_stepsim();
    movePlayers();
    if (std::exchange(g_standIn.periodOver, false))
    {
        tell("the period is over");
        const auto& teams = match().statistics.teams;
        const bool level = teams[0].goals == teams[1].goals;
        if (state.clock.kind == PeriodKind::nextFollows ||
            (level &&
             (state.clock.kind == PeriodKind::nextIfLevel || state.clock.kind == PeriodKind::goldenGoal)))
            BESIM_startHalf();
        else
            state.clock.flags |= kClockPeriodOver | kClockResultFinal;
        return;
    }
    if (state.playState == PlayState::beforePeriod)
        stopPlay(state.restartTeam);
    if (state.clock.frame == g_standIn.restartFrame)
        restart();
    if (state.playState == PlayState::open && state.clock.frame >= g_standIn.nextKick)
    {
        constexpr float reach = 40;
        const NearestPlayer home = TEAM_findNearestPlayer(0, match().ball.position);
        const NearestPlayer away = TEAM_findNearestPlayer(1, match().ball.position);
        const NearestPlayer& nearest = home.distance <= away.distance ? home : away;
        if (nearest && nearest.distance < reach && match().ball.position.y < 40)
        {
            kick(*nearest.player);
            g_standIn.nextKick = state.clock.frame + 120;
        }
    }
}

int show(const Lab::Arguments& arguments)
{
    std::vector<std::string> settings = arguments.settings();
    settings.insert(settings.begin(), "HALF_SECONDS=60");
    CONFIG_load(settings);
    DB::LoadFrontEndDatabases();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    const int home = arguments.number("--home", VAR_getint("HOME_TEAM"));
    const int away = arguments.number("--away", VAR_getint("AWAY_TEAM"));
    TM::buildTeamSheets(home, away);
    if (const std::string missing = BESIM_findMissingSetting(); !missing.empty())
    {
        std::printf("no match without %s\n", missing.c_str());
        return 1;
    }
    const std::uint32_t seed = std::uint32_t(arguments.number("--seed", 1));
    g_standIn.random.seed(seed);
    BESIM_init();
    System::AsynchLoader::get().loadAll();
    listen();
    BE_startmatch(seed);
    BESIM_startHalf();

    const int steps = arguments.number("--steps", 7200);
    for (int i = 1; i <= steps && !(match().state.clock.flags & kClockResultFinal); i++)
    {
        step();
        if (arguments.has("--hash") && i % 60 == 0)
            tell("state %016llx", static_cast<unsigned long long>(MATCH_hash()));
    }
    const auto& teams = match().statistics.teams;
    for (const int team : {0, 1})
        std::printf("%-15s %d goals, %d shots, %d%% of the ball, %d%% of %d passes arrived\n",
                    TEAMSHEET_get(team).name15.c_str(), teams[std::size_t(team)].goals,
                    teams[std::size_t(team)].shots, STATS_getPossessionPercent(team),
                    STATS_getPassCompletion(team), teams[std::size_t(team)].passesAttempted);
    BESIM_endMatch();
    EVENT_clearAll();
    return 0;
}

const Lab::Subject kSubject("match", "a match without a picture, told in lines",
                            {{"--steps N", "how many steps of 1/60 s to play"},
                             {"--seed N", "the same seed gives the same match"},
                             {"--home N", "the home team's id"},
                             {"--away N", "the away team's id"},
                             {"--hash", "prints the state's hash every 60 steps"},
                             Lab::kSettingsOption},
                            show);

} // namespace
