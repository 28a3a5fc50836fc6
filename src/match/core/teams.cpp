#include "match/core/teams.h"

#include "ai/team/formation/slots.h"
#include "ai/team/tactics/proximity.h"
#include "geom2d/measure.h"
#include "match/control/handover.h"
#include "match/core/actors.h"
#include "match/core/attributes.h"
#include "match/core/match.h"
#include "match/core/player_frame.h"
#include "match/core/search.h"
#include "match/line_up/line_up.h"
#include "match/rules/practice.h"
#include "system/random.h"
#include "system/settings.h"

// As he comes onto the pitch; who steers him stays.
static void renew(MatchPlayer& player, MatchTeam& team, int slot)
{
    const ControllerRef controller = player.controller;
    player = {};
    player.slot = player.sheetIndex = slot;
    player.team = team;
    player.controller = controller;
    player.regions.fill(255);
    team.players[slot] = player;
}

void PLAYER_initAll()
{
    for (int i = 0; i < int(match().players.size()); i++)
    {
        MatchPlayer& player = match().players[i];
        const int team = i / MatchTeam::kPlayers;
        renew(player, match().teams[team], i % MatchTeam::kPlayers);
    }
}

void TEAM_nameStarters(MatchTeam& team)
{
    team.index = TeamRef(team).number();
    const TeamSheet& sheet = TEAMSHEET_get(team.index);
    team.playerCount = std::min(sheet.playerCount, MatchTeam::kPlayers);
    for (const PlayerRef player : team.onPitch())
    {
        player->id = sheet.players[player->slot].playerId;
        player->positionCode = sheet.players[player->slot].position;
    }
}

// Beside the touch line, one behind the other.
static Vector3 waitingPlace(const MatchPlayer& player)
{
    const PitchModel& pitch = match().pitch;
    const Vector3 first = pitch.sidePoints[player.team->defendedEnd];
    return first + Vector3{0, 0, float(player.slot) * (first.z < 0 ? -40.0f : 40.0f)};
}

static void setUpPlayer(MatchPlayer& player, const TeamSheetPlayer& record)
{
    player.id = record.playerId;
    if (record.position == kKeeperPosition)
        player.team->sheetGoalkeeper = player;
    STATS_of(player).played = true;
    PLAYER_initCondition(player);
    PLAYER_resetForSituation(player, waitingPlace(player));
    PLAYER_applyTopSpeed(player);
}

// A situation begins with cards shown and goals scored: dealt round in an order drawn by lot.
static void dealSituation(const MatchTeam& team)
{
    const bool away = team.index == 1;
    const auto cards = [](std::string_view name) { return std::clamp(VAR_getint(name), 0, 10); };
    const int red = cards(away ? VAR_name("SITUATION/AWAY_RED") : VAR_name("SITUATION/HOME_RED"));
    const int yellow = cards(away ? VAR_name("SITUATION/AWAY_YELLOW") : VAR_name("SITUATION/HOME_YELLOW"));
    const int goals = VAR_getint(away ? VAR_name("SITUATION/AWAY_SCORE") : VAR_name("SITUATION/HOME_SCORE"));

    Random15 lots{RAND_next()};
    std::vector<PlayerRef> outfield(team.onPitch().begin() + 1, team.onPitch().end());
    for (std::size_t last = outfield.size(); last > 1; last--)
        std::swap(outfield[last - 1], outfield[std::size_t(lots.next()) % last]);
    const auto dealt = [&](int number) -> MatchPlayer&
    { return *outfield[std::size_t(number) % outfield.size()]; };
    for (int i = 0; i < red; i++)
        STATS_setCard(dealt(i), Card::red);
    for (int i = 0; i < yellow; i++)
        STATS_setCard(dealt(red + i), Card::yellow);
    for (int i = 0; i < goals; i++)
        STATS_countGoal(dealt(int(outfield.size()) - 1 - i % int(outfield.size())));
}

void TEAM_setUpSituation(int number)
{
    MatchTeam& team = match().teams[number];
    TeamSheet& sheet = TEAMSHEET_get(number);
    team.index = number;
    team.opponent = match().teams[1 - number];
    team.playerCount = std::min(sheet.playerCount, MatchTeam::kPlayers);
    team.sheetGoalkeeper = nullptr;
    team.possession = false;
    team.seriousInjuries = 0;
    for (int i = 0; i < MatchTeam::kPlayers; i++)
        renew(match().players[number * MatchTeam::kPlayers + i], team, i);
    for (const PlayerRef player : team.onPitch())
        setUpPlayer(*player, sheet.players[player->slot]);
    if (match().state.matchMode == MatchMode::situation && team.playerCount > 1)
        dealSituation(team);
    LINEUP_assignTeamToFormation(team);
}

// Whoever steers the player goes on with a team-mate.
static void takeOff(MatchPlayer& player)
{
    const ControllerRef controller = player.controller;
    LINEUP_removePlayer(*player.team, player);
    if (const PlayerRef mate = controller ? CONTROL_findHandOverTarget(player.team->index) : nullptr)
        CONTROL_transferControl(*controller, *mate);
}

static void removeSentOff(MatchTeam& team)
{
    for (int i = team.playerCount - 1; i >= 0; i--)
        if (MatchPlayer& player = *team.players[i]; STATS_isSentOff(player))
            takeOff(player);
}

// Returns how many outfield players the team has in a free play. If everybody only watches, the computer
// plays the side that practises.
static int practiceSize(const MatchTeam& team)
{
    const MatchState& state = match().state;
    const bool practises = team.humanControllers || team.index == RULES_practiceTeam().index;
    return practises ? state.practicePlayers : state.practiceComputerPlayers;
}

// The last of the list leave before anybody is chosen to kick off. A side that the computer plays without
// outfield players keeps them, off the pitch (keepPracticeSize).
static void removeSurplus(MatchTeam& team)
{
    const int size = practiceSize(team);
    while (size > 0 && team.playerCount > size + 1)
        takeOff(*team.players[team.playerCount - 1]);
}

void TEAM_initForPeriod(MatchTeam& team, int defendedEnd)
{
    const MatchState& state = match().state;
    team.defendedEnd = defendedEnd;
    FORMATION_orientTeams();
    if (state.matchMode == MatchMode::situation)
        removeSentOff(team);
    if (PRACTICE_isOpenPlay(state.practiceMode))
        removeSurplus(team);
    team.focusPlayer = team.nearestToTarget = team.settledChaser = team.bestChaser =
        team.playerCount ? team.players[0] : PlayerRef();
    team.deepestOutfield = team.mostAdvancedOutfield = team.designatedReceiver = nullptr;
    team.possession = team.attacking = team.offsideRegistered = team.offsidePosition = false;
    // The halves begin with both sides walking on.
    const bool walksOn = state.clock.period < kFirstExtraHalf && state.gameMode != GameMode::penaltyPractice;
    for (const PlayerRef player : team.onPitch())
        PLAYER_resetForSituation(*player, walksOn ? waitingPlace(*player)
                                                  : FORMATION_slotTarget(*player, PlayState::kickOff));
}

void TEAM_updatePlayerPhysics(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
        PLAYER_updatePhysics(*player);
}

void TEAM_updateRoleBehaviour(MatchTeam& team)
{
    for (const PlayerRef player : team.onPitch())
        player->ballDistance = MATCHMATH_planarDistance(PLAYER_getPosition(*player), match().ball.position);
    TACTICS_proximityPass(team);
}

// A practice is played by fewer, also after people have changed sides.
static void keepPracticeSize(const MatchTeam& team, MatchPlayer& player)
{
    if (player.isKeeper() || !PRACTICE_isOpenPlay(match().state.practiceMode))
        return;
    const int size = practiceSize(team);
    if (!team.humanControllers && size == 0)
        PLAYER_parkOffPitch(player);
    else if (player.slot > size)
        takeOff(player);
}

void TEAM_updatePlayers(MatchTeam& team)
{
    // A player may leave the pitch on his turn.
    for (int i = 0; i < team.playerCount; i++)
    {
        MatchPlayer& player = *team.players[i];
        keepPracticeSize(team, player);
        PLAYER_updateFrame(player);
    }
}
