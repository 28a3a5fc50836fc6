#include "pres/cut_scene/casting.h"

#include "ai/team/formation/formation.h"
#include "match/core/actors.h"
#include "match/core/search.h"
#include "match/flow/flow_state.h"
#include "match/flow/player_points.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "system/random.h"

#include <bitset>

namespace Animation
{

namespace
{

int officialOf(SceneCasting casting)
{
    switch (casting)
    {
    case SceneCasting::referee:
        return MatchActors::kReferee;
    case SceneCasting::firstLinesman:
        return MatchActors::kFirstLinesman;
    case SceneCasting::secondLinesman:
        return MatchActors::kFirstLinesman + 1;
    default:
        return kNobodyCast;
    }
}

int sideOf(SceneSide rule, int ownSide)
{
    switch (rule)
    {
    case SceneSide::random:
        return RAND_next16() & 1;
    case SceneSide::home:
        return 0;
    case SceneSide::away:
        return 1;
    case SceneSide::own:
        return ownSide;
    case SceneSide::other:
        break;
    }
    return 1 - ownSide;
}

// After an own goal, the nearest player of the side that profits from it celebrates.
PlayerRef findScorer()
{
    const MatchState& state = match().state;
    if (!state.ownGoalPlayer)
        return state.scorer ? state.scorer : match().ball.lastKicker;
    return TEAM_findNearestPlayer(match().referee.scoringTeam == 1, match().ball.position);
}

class Casting
{
public:
    bool use(PlayerRef player)
    {
        if (!player || m_used[player.number()] || player->slot >= player->team->playerCount)
            return false;
        m_used.set(std::size_t(player.number()));
        return true;
    }

    // Draws an outfield player of the side who has no role yet. A reduced side leaves roles out.
    PlayerRef draw(int side)
    {
        const auto players = match().teams[side].onPitch();
        const std::size_t first = players.empty() ? 0 : std::size_t(RAND_next16()) % players.size();
        for (std::size_t i = 0; i < players.size(); i++)
            if (const PlayerRef player = players[(first + i) % players.size()];
                !player->isKeeper() && use(player))
                return player;
        return {};
    }

private:
    std::bitset<MatchActors::kPlayers> m_used;
};

int actorOf(PlayerRef player)
{
    return player ? player.number() : kNobodyCast;
}

} // namespace

PlayerRef NIS_findCast(SceneCasting casting, int side)
{
    const FoulRecord& foul = match().foul;
    const MatchState& state = match().state;
    switch (casting)
    {
    case SceneCasting::charged:
        return findScorer();
    case SceneCasting::goalkeeper:
        return TEAM_getGoalkeeper(side);
    case SceneCasting::offender:
        return foul.offender;
    case SceneCasting::fouled:
        return foul.victim;
    case SceneCasting::captain:
        return TEAM_findPlayerById(side, TEAMSHEET_get(side).captainId);
    case SceneCasting::taker:
        if (state.playState == PlayState::shootoutKick || state.playState == PlayState::shootoutKickInPlay ||
            (state.playState == PlayState::beforePeriod && state.clock.kind == PeriodKind::shootout))
            return state.shootoutKicker;
        return state.marker.taker ? state.marker.taker : AI_pickTwoLowest(state.restartTeam)[0];
    case SceneCasting::secondTaker:
        return AI_pickTwoLowest(state.restartTeam)[1];
    case SceneCasting::bestPlayer:
        return MATCHTRACK_findBestOnPitch();
    case SceneCasting::substituted:
    case SceneCasting::substitutedToo:
        return match().flow.substituted;
    case SceneCasting::injured:
        return foul.injured ? foul.injured : foul.victim;
    default:
        return {};
    }
}

// Returns the role's player in this side. The match's best player doesn't celebrate with the winners if he
// was on the losing side.
static PlayerRef findCastOfSide(SceneCasting casting, int side)
{
    const PlayerRef found = NIS_findCast(casting, side);
    return casting == SceneCasting::bestPlayer && found && found->team->index != side ? PlayerRef() : found;
}

SceneCast NIS_castShot(const SceneShot& shot, int side, SceneRoles& roles)
{
    Casting casting;
    SceneCast cast;
    cast.actors.resize(shot.people.size(), kNobodyCast);
    std::vector<int> sides;
    for (const ScenePerson& person : shot.people)
        sides.push_back(sideOf(person.side, side));

    // Who had the role before keeps it; then come those whom the match names, and the others last.
    for (std::size_t i = 0; i < shot.people.size(); i++)
        if (const auto known = roles.find(shot.people[i].role.data()); known != roles.end())
        {
            const bool player = known->second < MatchActors::kPlayers;
            if (!player || casting.use(PlayerRef::fromNumber(known->second)))
                cast.actors[i] = known->second;
        }
    for (std::size_t i = 0; i < shot.people.size(); i++)
    {
        const ScenePerson& person = shot.people[i];
        if (cast.actors[i] != kNobodyCast)
            continue;
        if (const int official = officialOf(person.casting); official != kNobodyCast)
            cast.actors[i] = official;
        else if (const PlayerRef found = findCastOfSide(person.casting, sides[i]); casting.use(found))
            cast.actors[i] = actorOf(found);
    }
    for (std::size_t i = 0; i < shot.people.size(); i++)
        if (cast.actors[i] == kNobodyCast)
            cast.actors[i] = actorOf(casting.draw(sides[i]));

    for (std::size_t i = 0; i < shot.people.size(); i++)
        if (const std::string role = shot.people[i].role.data();
            !role.empty() && cast.actors[i] != kNobodyCast)
            roles[role] = cast.actors[i];
    return cast;
}

} // namespace Animation
