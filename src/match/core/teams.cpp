#include "match/core/teams.h"

#include "ai/player/setpieces.h"
#include "ai/team/tactics.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/match.h"
#include "match/core/measure.h"
#include "match/core/playerframe.h"
#include "match/core/search.h"
#include "system/random.h"
#include "system/settings.h"

void PLAYER_initAll(const ActorMaker& makeActor)
{
    for (std::size_t i = 0; i < match().players.size(); i++)
    {
        MatchPlayer& player = match().players[i];
        MatchTeam& team = match().teams[i / MatchTeam::kPlayers];
        player = {};
        player.slot = int(i % MatchTeam::kPlayers);
        player.team = team;
        player.regions.fill(255);
        team.players[std::size_t(player.slot)] = player;
        ACTOR_set(player, makeActor(int(i / MatchTeam::kPlayers)));
    }
}

void TEAM_deleteActors()
{
    ACTOR_deleteAll();
}

// --- a match begins

static Vector3 waitingPlace(const MatchPlayer& player)
{
    const PitchModel& pitch = match().pitch;
    const Vector3 first = pitch.sidePoints[std::size_t(player.team->defendedEnd)];
    return first + Vector3{0, 0, float(player.slot) * (first.z < 0 ? -40.0f : 40.0f)};
}

static void setUpPlayer(MatchPlayer& player, const TeamSheetPlayer& record)
{
    player.id = record.playerId;
    player.sheetIndex = player.slot;
    player.positionCode = 34;
    AITASK_reset(player);
    PlayerStatistics& statistics = STATS_of(player);
    statistics.played = true;
    if (record.position == 0)
        player.team->sheetGoalkeeper = player;
    PLAYER_initCondition(player);
    PLAYER_applyTopSpeed(player);
    PLAYER_place(player, waitingPlace(player));
}

// A situation begins with cards shown and goals scored: dealt round in an order drawn by lot.
static void dealSituation(MatchTeam& team)
{
    const bool away = team.index == 1;
    const auto clamped = [](int value) { return std::clamp(value, 0, 10); };
    const int red =
        clamped(VAR_getint(away ? VAR_name("SITUATION/AWAY_RED") : VAR_name("SITUATION/HOME_RED")));
    const int yellow =
        clamped(VAR_getint(away ? VAR_name("SITUATION/AWAY_YELLOW") : VAR_name("SITUATION/HOME_YELLOW")));
    const int goals = VAR_getint(away ? VAR_name("SITUATION/AWAY_SCORE") : VAR_name("SITUATION/HOME_SCORE"));

    std::vector<PlayerRef> outfield(team.onPitch().begin() + 1, team.onPitch().end());
    for (std::size_t last = outfield.size(); last > 1; last--)
        std::swap(outfield[last - 1], outfield[std::size_t(RAND_next16()) % last]);
    if (outfield.empty())
        return;
    const auto dealt = [&](int number) -> MatchPlayer&
    { return *outfield[std::size_t(number) % outfield.size()]; };
    for (int i = 0; i < red; i++)
        STATS_setCard(dealt(i), Card::red);
    for (int i = 0; i < yellow; i++)
        STATS_setCard(dealt(red + i), Card::yellow);
    for (int i = 0; i < goals; i++)
        STATS_of(dealt(int(outfield.size()) - 1 - i % int(outfield.size()))).goals++;
    match().statistics.teams[std::size_t(team.index)].goals = std::max(goals, 0);
}

// Until formations are given out everybody stands as the sheet has it.
static void assignPositions(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
    {
        const int position = TEAMSHEET_get(team.index).players[std::size_t(player->sheetIndex)].position;
        player->positionCode = player->slot == 0 ? 0 : std::clamp(position, 1, kPositionsOnPitch - 1);
        player->formationSlot = player->slot;
    }
}

void TEAM_setUpSituation(int number)
{
    MatchTeam& team = match().teams[std::size_t(number)];
    TeamSheet& sheet = TEAMSHEET_get(number);
    team.index = number;
    team.opponent = match().teams[std::size_t(1 - number)];
    team.playerCount = std::min(sheet.playerCount, MatchTeam::kPlayers);
    team.sheetGoalkeeper = nullptr;
    for (const PlayerRef player : team.onPitch())
        setUpPlayer(*player, sheet.players[std::size_t(player->slot)]);
    if (match().state.matchMode == 2)
        dealSituation(team);
    assignPositions(team);
}

void TEAM_initForPeriod(MatchTeam& team, int defendedEnd)
{
    team.defendedEnd = defendedEnd;
    team.focusPlayer = team.nearestToTarget = team.settledChaser = team.bestChaser =
        team.playerCount ? team.players[0] : PlayerRef();
    team.deepestOutfield = team.mostAdvancedOutfield = team.designatedReceiver = nullptr;
    team.possession = team.attacking = team.offsideRegistered = team.offsidePosition = false;
    for (const PlayerRef player : team.onPitch())
        PLAYER_place(*player, waitingPlace(*player));
}

// --- the state of play changes

void TEAM_setAllTasks(MatchTeam& team, Task task, bool keeperToo)
{
    for (const PlayerRef player : team.onPitch())
        if (keeperToo || player->positionCode != 0)
        {
            AITASK_reset(*player);
            AITASK_set(*player, task);
        }
}

void TEAM_setPlayerMark(MatchTeam& team, bool on)
{
    for (const PlayerRef player : team.onPitch())
        player->flags = on ? player->flags | kPlayerNotInPlace : player->flags & ~kPlayerNotInPlace;
}

void TEAM_clearOffsideMarks(MatchTeam& team)
{
    if (!team.offsideRegistered)
        return;
    team.offsideRegistered = team.offsidePosition = false;
    for (const PlayerRef player : team.onPitch())
        player->offsideDepth = 0;
}

void TEAM_clearMarkingLinks(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
        if (player->marks)
        {
            player->marks->markedBy = nullptr;
            player->marks = nullptr;
        }
}

PlayerRef TEAM_findRoleTaker(int team, Taker role)
{
    const int wanted = TEAMSHEET_get(team).settings.takers[std::size_t(role)];
    PlayerRef last;
    for (const PlayerRef player : match().teams[std::size_t(team)].onPitch())
    {
        if (player->flags & kPlayerUnavailable)
            continue;
        if (player->id == wanted)
            return player;
        last = player;
    }
    return last;
}

static PlayerRef findNearestMate(MatchPlayer& player, Vector3 point)
{
    player.flags |= kPlayerExcluded;
    const PlayerRef mate = TEAM_findNearestPlayer(player.team->index, point, {.position = 0});
    player.flags &= ~kPlayerExcluded;
    return mate;
}

static void setUpKickOff(MatchTeam& team)
{
    const PlayerRef taker = TEAM_findNearestPlayer(team.index, {}, {.position = 0});
    if (!taker)
        return;
    AITASK_set(*taker, Task::kickOff);
    if (const PlayerRef partner = findNearestMate(*taker, {}))
        AITASK_set(*partner, Task::kickOffPartner);
    match().state.marker.taker = taker;
}

// The nearest team mate comes to a good throw's distance, the others keep out of it.
static void positionAroundThrower(MatchPlayer& thrower)
{
    constexpr float farthest = 720, nearest = 576;
    const Vector3 from = PLAYER_getPosition(thrower);
    const PlayerRef receiver = findNearestMate(thrower, from);
    for (const PlayerRef mate : thrower.team->onPitch())
    {
        const Vector3 way = PLAYER_getPosition(*mate) - from;
        const float distance = MATCHMATH_planarLength(way);
        if (mate == PlayerRef(thrower) || mate->positionCode == 0 || distance == 0 ||
            (mate != receiver && distance >= farthest))
            continue;
        const float wanted = mate == receiver ? std::clamp(distance, nearest, farthest) : farthest;
        ACTOR_of(*mate).setMoveTarget(from + way * (wanted / distance), true);
        ACTOR_of(*mate).setTargetFacing(MATCHMATH_heading({}, -way));
    }
}

static void setUpThrowIn(MatchTeam& team)
{
    if (const PlayerRef thrower =
            TEAM_findNearestPlayer(team.index, match().ball.restartSpot, {.position = 0}))
    {
        AITASK_set(*thrower, Task::throwIn);
        positionAroundThrower(*thrower);
    }
}

static void setUpFreeKick(MatchTeam& team)
{
    if (const PlayerRef taker = TEAM_findNearestPlayer(team.index, match().ball.restartSpot, {.position = 0}))
    {
        match().state.marker.taker = taker;
        SETPIECE_startFreeKick(team, *taker);
    }
}

static void setUpPenalty(MatchTeam& team, bool takes, PlayerRef taker, Task task)
{
    TEAM_setAllTasks(team, Task::stoppageIdle, false);
    if (takes && taker)
        AITASK_set(*taker, task);
    else if (const PlayerRef keeper = takes ? PlayerRef() : TEAM_getGoalkeeper(team.index))
        GOALIE_placeAtKickoff(*keeper);
}

void TEAM_setUpForPlayState(MatchTeam& team)
{
    MatchState& state = match().state;
    state.restartWaiting = false;
    const PlayerRef keeper = TEAM_getGoalkeeper(team.index);
    const bool keeperHolds = keeper && state.playState == PlayState::open && match().ball.holder == keeper;
    const PlayState now = keeperHolds                                ? PlayState::goalKick
                          : state.clock.kind == PeriodKind::shootout ? PlayState::shootoutKick
                                                                     : state.playState;
    const bool takes = state.restartTeam == team.index || keeperHolds;
    if (now != PlayState::freeKick)
        TEAM_clearMarkingLinks(team);
    switch (now)
    {
    case PlayState::kickOff:
        TEAM_setAllTasks(team, Task::openPlay, true);
        if (takes)
            setUpKickOff(team);
        break;
    case PlayState::throwIn:
        team.designatedReceiver = nullptr;
        TEAM_setAllTasks(team, Task::watchBall, false);
        if (takes)
            setUpThrowIn(team);
        break;
    case PlayState::cornerKick:
        if (takes)
            SETPIECE_startCorner(team);
        break;
    case PlayState::goalKick:
        if (takes && keeper)
            AI_startKickTakerTask(*keeper);
        break;
    case PlayState::freeKick:
        if (takes)
            setUpFreeKick(team);
        break;
    case PlayState::penaltyKick:
        setUpPenalty(team, takes, TEAM_findRoleTaker(team.index, Taker::penalty), Task::penaltyKick);
        break;
    case PlayState::shootoutKick:
        setUpPenalty(team, takes, state.shootoutKicker, Task::shootoutKick);
        break;
    case PlayState::stoppage:
    case PlayState::foulCalled:
    case PlayState::offsideCalled:
    case PlayState::beforePeriod:
    case PlayState::anotherPeriod:
    case PlayState::fullTimeLevel:
    case PlayState::fullTimeByGoals:
    case PlayState::fullTimeByRules:
        for (const PlayerRef player : team.onPitch())
            if (player->task != int(Task::receiveBall) && (now != PlayState::stoppage || player != keeper))
                AITASK_set(*player, Task::stoppageGesture);
        break;
    case PlayState::shootoutKickInPlay:
    case PlayState::open:
    case PlayState::afterGoal:
    case PlayState::abandoned:
        break;
    }
}

// --- in every step

void TEAM_updatePlayerPhysics(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
        PLAYER_updatePhysics(*player);
}

// Those near the ball think in every frame, the others in every sixth.
void TEAM_updateRoleBehaviour(MatchTeam& team)
{
    const int frame = match().state.clock.frame;
    for (const PlayerRef player : team.onPitch())
    {
        player->ballDistance = MATCHMATH_planarDistance(PLAYER_getPosition(*player), match().ball.position);
        if (player->ballDistance < 200 || frame - player->lastRoleUpdate > 5)
        {
            player->lastRoleUpdate = frame;
            TACTICS_roleBehaviour(*player);
        }
    }
}

void TEAM_updatePlayers(MatchTeam& team)
{
    // A player may leave the pitch on his turn.
    for (int i = 0; i < team.playerCount; i++)
        PLAYER_updateFrame(*team.players[std::size_t(i)]);
}
