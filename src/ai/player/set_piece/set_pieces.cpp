// The set-up of a set play: the play's places are mirrored into the ball's quarter, each side's players are
// assigned to them, and every player starts the task of his place.

#include "ai/player/set_piece/set_pieces.h"

#include "ai/player/set_piece/play_choice.h"
#include "ai/player/set_piece/roles.h"
#include "ai/player/set_piece/run.h"
#include "ai/player/set_piece/state.h"
#include "ai/player/set_piece/tuning.h"
#include "ai/team/formation/slots.h"
#include "ai/team/space/assignment.h"
#include "match/core/attributes.h"
#include "match/core/play_state.h"
#include "match/core/search.h"
#include "match/restarts/short_free_kick.h"
#include "system/random.h"

#include <numeric>

namespace
{

// A list with room for one side's outfield players or places.
template<class Item>
struct SideList
{
    std::array<Item, kSetPlayPlaces> items{};
    int count = 0;

    void add(const Item& item) { items[count++] = item; }
    void remove(int index) { std::shift_left(items.begin() + index, items.begin() + count--, 1); }
};
using SidePlaces = SideList<SetPiecePosition>;

SetPiecePosition placeOf(const SetPlayGroup& spot, const SetPlayElement& element, Vector3 ball)
{
    const Animation::Sequence& move = *element.move;
    const Animation::SequenceBank& bank = *move.bank;
    const float flip = spot.flip ? -1 : 1;
    SetPiecePosition place = {.point = spot.point,
                              .facing = spot.angle,
                              .move = move.id,
                              .mirrored = ((ball.x < 0) != (ball.z < 0)) != spot.flip,
                              .role = element.role,
                              .orderKey = element.orderKey,
                              .kind = spot.kind,
                              .first = &element == &spot.elements.front()};
    if (const Animation::BankItem* head = bank.getChainHead(move.id); head && head != &move)
    {
        const PlaneHeading offset = bank.getDisplacementBetween(head->id, move.id);
        place.point = PLANE_offset(place.point, offset.distance, flip * (offset.heading + spot.angle));
        place.facing += bank.getTurnBetween(head->id, move.id);
    }
    place.facing *= flip;
    if (ball.x < 0)
    {
        place.point.x = -place.point.x;
        place.facing = -place.facing;
    }
    if (ball.z < 0)
    {
        place.point.z = -place.point.z;
        place.facing = 0.5f - place.facing;
    }
    place.facing = MATCHMATH_wrapTurn(place.facing);
    return place;
}

// Returns the side's places in the order of their keys.
SidePlaces SETPIECE_buildFromPlay(const SetPlay& play, SetPlaySide side, Vector3 ball)
{
    SidePlaces places;
    for (const SetPlayGroup& spot : play.spots)
        for (const SetPlayElement& element : spot.elements)
            if (element.side == side && element.move)
            {
                SetPiecePosition place = placeOf(spot, element, ball);
                place.spot = int(&spot - play.spots.data());
                int at = places.count++;
                for (; at > 0 && places.items[at - 1].orderKey > place.orderKey; at--)
                    places.items[at] = places.items[at - 1];
                places.items[at] = place;
            }
    return places;
}

bool isTakersPlace(const SetPiecePosition& place)
{
    return place.kind == SpotKind::takers && place.first;
}

PlayerRef designatedTaker(const MatchTeam& team, SetPlayKind kind)
{
    const Vector3 ball = match().ball.position;
    if (kind == SetPlayKind::corner)
        return TEAM_findRoleTaker(team.index,
                                  (ball.x < 0) == (ball.z < 0) ? Taker::leftCorner : Taker::rightCorner);
    for (const Taker role : {Taker::freeKick, Taker::secondFreeKick})
        if (const PlayerRef taker = TEAM_findRoleTaker(team.index, role);
            taker && taker->id == TEAMSHEET_get(team.index).settings.takers[std::size_t(role)])
            return taker;
    return {};
}

int SETPIECE_assignmentCost(const SetPiecePosition& place, const MatchPlayer& player)
{
    constexpr int kBonusPerPoint = 5, kWastedSpecialist = 2000;
    if (place.spot < 0)
        return 0;
    const int bonus = place.role == SetPlayRole::fast     ? PLAYER_getAttribute(player, Attribute::pace)
                      : place.role == SetPlayRole::strong ? PLAYER_getAttribute(player, Attribute::strength)
                                                          : 0;
    const int cost =
        std::max(int(VEC3_length(place.point - FORMATION_slotPosition(player))) - kBonusPerPoint * bonus, 0);
    const int team = player.team->index;
    const bool wasted = place.kind == SpotKind::takers && !place.first &&
                        (TEAM_findRoleTaker(team, Taker::freeKick) == player ||
                         TEAM_findRoleTaker(team, Taker::secondFreeKick) == player);
    return wasted ? cost + kWastedSpecialist : cost;
}

// Players for whom the play has no place get an empty one.
void SETPIECE_assignRoles(const MatchTeam& team, SidePlaces places, SetPieceState& state)
{
    constexpr int kStepLimit = 100000;
    SideList<PlayerRef> players;
    for (const PlayerRef player : team.onPitch())
        if (!player->isKeeper() && players.count < kSetPlayPlaces)
            players.add(player);
    places.count = players.count;

    const auto taker = std::ranges::find(players.items, designatedTaker(team, state.play.kind));
    const int row = int(taker - players.items.begin());
    const int column = int(std::ranges::find_if(places.items, isTakersPlace) - places.items.begin());
    if (row < players.count && column < places.count)
    {
        state.positions[taker->number()] = places.items[column];
        players.remove(row);
        places.remove(column);
    }

    const int count = players.count;
    std::array<std::int32_t, kSetPlayPlaces * kSetPlayPlaces> costs{};
    for (int i = 0; i < count * count; i++)
        costs[i] = SETPIECE_assignmentCost(places.items[i % count], *players.items[i / count]);
    std::array<int, kSetPlayPlaces> columns{};
    if (count == 0 || !ASSIGN_solveFlat(std::span(costs).first(std::size_t(count * count)),
                                        std::span(columns).first(std::size_t(count)), kStepLimit))
        std::iota(columns.begin(), columns.end(), 0);
    for (int i = 0; i < count; i++)
        state.positions[players.items[i].number()] = places.items[columns[i]];
}

void startTaskOfPlace(MatchPlayer& player)
{
    const SetPiecePosition& place = SETPIECE_positionOf(player);
    if (place.spot < 0)
        AITASK_start(player, Task::openPlay);
    else if (place.kind == SpotKind::stand)
        SETPIECE_startSetPieceStand(player);
    else if (place.kind == SpotKind::wall)
        SETPIECE_startWall(player);
    else if (SETPLAY_isRunnerSpot(place.kind))
        SETPIECE_startRun(player);
    else if (place.kind == SpotKind::takers && !place.first)
        AI_startSetPlaySecondTaker(player);
    else
        SETPIECE_startCornerStand(player);
}

void recordWall()
{
    MatchState& state = match().state;
    Vector3 left = {match().pitch.halfWidth, 0, 0}, right = -left;
    SETPIECE_forEachInTask(Task::setPiecePhase,
                           [&](const MatchPlayer& player)
                           {
                               const Vector3 point = PLAYER_getPosition(player);
                               left = point.x < left.x ? point : left;
                               right = point.x > right.x ? point : right;
                           });
    state.wall = {right, (left + right) * 0.5f, left};
    state.flags |= kMatchWallStands;
}

// The taker starts last, because he lines up behind the point to which a second taker rolls the ball.
void SETPIECE_startPlayerTasks(MatchPlayer& taker)
{
    for (MatchTeam& team : match().teams)
    {
        TEAM_clearMarkingLinks(team);
        for (const PlayerRef player : team.onPitch())
            if (player != taker)
                startTaskOfPlace(*player);
    }
    if (match().setPiece.play.kind == SetPlayKind::directFreeKick)
        AI_startFreeKickTaker(taker);
    else
        AI_startSetPlayKicker(taker);
    SETPIECE_setRunVariant(RunVariant(RAND_next16() % int(RunVariant::count)));
    recordWall();
}

} // namespace

void SETPIECE_initForMatch()
{
    SETPIECE_loadTuning();
    SETPLAY_loadLibrary();
}

bool SETPIECE_startPlay(const SetPlay& play, MatchTeam& team)
{
    const Vector3 ball = match().ball.position;
    SetPieceState state = {.play = play.entry};
    SETPIECE_assignRoles(team, SETPIECE_buildFromPlay(play, SetPlaySide::taking, ball), state);
    SETPIECE_assignRoles(*team.opponent, SETPIECE_buildFromPlay(play, SetPlaySide::defending, ball), state);
    PlayerRef taker;
    for (const PlayerRef player : team.onPitch())
        if (isTakersPlace(state.positions[player.number()]))
            taker = player;
    if (!taker)
        return false;
    match().setPiece = state;
    SETPIECE_startPlayerTasks(*taker);
    return true;
}

bool SETPIECE_startFreeKick(MatchTeam& team)
{
    const SetPlay* const play = SETPIECE_choosePlay();
    return play && SETPIECE_startPlay(*play, team);
}

void SETPIECE_startCorner(MatchTeam& team)
{
    if (const SetPlay* play = SETPIECE_choosePlay(); play && SETPIECE_startPlay(*play, team))
        return;
    for (const MatchTeam& side : match().teams)
        TEAM_setAllTasks(side, Task::openPlay);
    if (const PlayerRef taker =
            TEAM_findNearestPlayer(team.index, match().ball.restartSpot, {.position = kKeeperPosition}))
        AI_startShortFreeKick(*taker);
}
