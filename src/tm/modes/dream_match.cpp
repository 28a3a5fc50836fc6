/*
 * Fills two squads of sixteen places with star players and turns them into two temporary teams of
 * the database. Picks arrive through humanPick or drawPick; both first let prepare load the
 * candidates and the open places, then record the pick and take the player out of the pools that
 * the two sides share. After the picks, buildSquads writes the teams, sets the match mode and
 * builds the team sheets. removeTeams deletes the teams again and needs nothing from the picks, so
 * it also works once destroy has cleared them.
 */
#include "tm/modes/dream_match.h"

#include "db/select.h"
#include "db/update.h"
#include "match/line_up/sheet.h"
#include "system/print.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"
#include "tm/modes/friendly_mode.h"
#include "tm/people/ratings.h"

namespace TM
{

namespace
{

// The line-up position that belongs to each pool of players; the last one is the bench.
constexpr std::array kPositions{0, 3, 7, 5, 19, 15, 17, 30, kBenchPosition};
constexpr std::size_t kBenchPool = DreamMatch::kPools;
// Maps a place in the squad to its pool: places 2 and 3 both lead to pool 3, thus to position 5,
// and the bench places from 11 on lead to kBenchPool. That value is a valid index for kPositions
// but not for m_pools, which has one entry fewer.
constexpr std::size_t kPoolOfSlot[DreamMatch::kPicks] = {0, 2, 3, 3, 1, 4, 6, 6, 5, 7, 7, 8, 8, 8, 8, 8};
// For each of the computer's picks, in the order of a squad's places: the group of places to which it
// belongs.
constexpr std::size_t kGroupOfPick[DreamMatch::kPicks] = {0, 1, 0, 1, 0, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 3};

constexpr int kNationalSides = 78;

// Gives nothing for an empty list, which also keeps the modulo from dividing by zero.
template<class Entry>
std::optional<std::size_t> drawIndex(const std::vector<Entry>& list)
{
    if (list.empty())
        return {};
    return RAND_next() % list.size();
}

// Closes the gap with the last element, so the order of the list changes. That does no harm here,
// because entries are drawn at random or searched for. The index must be valid.
template<class Entry>
Entry takeOut(std::vector<Entry>& list, std::size_t index)
{
    const Entry taken = list[index];
    list[index] = list.back();
    list.pop_back();
    return taken;
}

} // namespace

DreamMatch& DreamMatch::get()
{
    static DreamMatch dream;
    return dream;
}

// Assigns a fresh object to the static one, so references from get() stay valid. m_prepared is
// false again, and the next pick reloads the pools.
void DreamMatch::destroy()
{
    get() = {};
}

void DreamMatch::prepare()
{
    constexpr std::size_t mostCandidates = 15;
    if (std::exchange(m_prepared, true))
        return;
    // An entry is a pool and a slot. The groups offer 3, 8, 4 and 1 slots, as often as
    // kGroupOfPick names them. The last group lists slot 15 once for each pool, so the draw of an
    // entry decides the position of the last substitute.
    const OpenPlaces open{
        {{{{3, 2}, {6, 6}, {7, 9}},
          {{0, 0}, {2, 1}, {3, 3}, {1, 4}, {4, 5}, {6, 7}, {5, 8}, {7, 10}},
          {{0, 11}, {3, 12}, {6, 13}, {7, 14}},
          {{0, 15}, {2, 15}, {3, 15}, {1, 15}, {4, 15}, {6, 15}, {5, 15}, {7, 15}}}},
        {{0, 0}, {1, 1}, {2, 2}, {3, 3}, {3, 4}, {4, 5}, {5, 6}, {6, 7}, {6, 8}, {7, 9}, {7, 10}},
        {{0, 11}, {3, 12}, {6, 13}, {7, 14}}};
    m_open = {open, open};
    for (std::size_t pool = 0; pool < kPools; pool++)
    {
        const DB::RowSet rows = DB::Select("dreamteamplayers", {"positionid", kPositions[pool]});
        for (std::size_t row = 0; row < std::min(rows.Count(), mostCandidates); row++)
            m_pools[pool].push_back(rows.GetIntByName(row, "playerid"));
    }
}

// Changes nothing for a player outside the pools, such as one that bestFreePlayer found.
void DreamMatch::removePick(int playerId)
{
    for (auto& pool : m_pools)
        if (const auto found = std::ranges::find(pool, playerId); found != pool.end())
        {
            takeOut(pool, std::size_t(found - pool.begin()));
            return;
        }
}

void DreamMatch::humanPick(int playerId, int side, std::size_t slot)
{
    if (slot >= kPicks || (side != 0 && side != 1))
        return;
    // Must run before the removals below: if it ran later, it would offer this player and this
    // place again.
    prepare();
    m_picks[side][slot] = {playerId, kPoolOfSlot[slot]};
    removePick(playerId);
    OpenPlaces& open = m_open[side];
    Places& places = slot < kStarters ? open.starters : open.substitutes;
    if (const auto place = std::ranges::find(places, slot, &Place::slot); place != places.end())
        takeOut(places, std::size_t(place - places.begin()));
}

// Returns a reference, because drawPick takes the drawn place out of the list itself. Apart from
// the last pick, the two orders use separate lists, and a draw from one doesn't shorten the other,
// so a side has to keep to one order. Pick 2, for example, comes from group 0 or from the
// starters.
DreamMatch::Places& DreamMatch::placesFor(int number, int side, Order order)
{
    constexpr int lastOfBench = 15;
    constexpr std::size_t anybody = 3;
    OpenPlaces& open = m_open[side];
    if (order == Order::byGroup)
        return open.groups[kGroupOfPick[std::clamp(number, 0, int(kPicks) - 1)]];
    return number < int(kStarters) ? open.starters
           : number < lastOfBench  ? open.substitutes
                                   : open.groups[anybody];
}

// Draws the place first and then a player from that place's pool.
std::optional<DreamMatch::Drawn> DreamMatch::drawPick(int number, int side, Order order)
{
    if (side != 0 && side != 1)
        return {};
    prepare();
    Places& places = placesFor(number, side, order);
    const auto index = drawIndex(places);
    if (!index)
        return {};
    const Place place = takeOut(places, *index);
    const auto candidate = drawIndex(m_pools[place.pool]);
    // If people have already taken all stars of this position, takes the best other player.
    const int player = candidate ? m_pools[place.pool][*candidate] : bestFreePlayer(place.pool);
    if (player == 0)
    {
        PRINT_message("DreamMatch - nobody is left for position %d\n", kPositions[place.pool]);
        return {};
    }
    // A drawn substitute keeps the pool of his position, whereas humanPick stores kBenchPool for
    // him. buildSquads accepts both, because it goes by the slot to recognise the bench.
    m_picks[side][place.slot] = {player, place.pool};
    removePick(player);
    return Drawn{player, place.slot};
}

// Returns the best player of all teams whose preferred position this is.
int DreamMatch::bestFreePlayer(std::size_t pool) const
{
    const DB::PositionClass wanted = TMFE_positionClass(kPositions[pool]);
    const DB::RowSet players = DB::Select(DB::Selection::AllRows("players"));
    // Starting at -1 lets a player with skill 0 win. Of equally good players the first row stays.
    int best = 0, highest = -1;
    for (std::size_t row = 0; row < players.Count(); row++)
    {
        const int player = players.GetIntByName(row, "playerid");
        if (TMFE_positionClass(players.GetIntByName(row, "preferredposition1")) != wanted || !isFree(player))
            continue;
        if (const int skill = players.GetIntByName(row, "_quorskill"); skill > highest)
        {
            best = player;
            highest = skill;
        }
    }
    return best;
}

bool DreamMatch::isComplete() const
{
    return std::ranges::all_of(m_picks, [](const auto& side)
                               { return std::ranges::count(side, 0, &Pick::playerId) == 0; });
}

DB::PositionClass DreamMatch::positionOfSlot(std::size_t slot)
{
    // The bench has a goalkeeper, a defender, a midfielder, a forward and one player of any position.
    constexpr std::array<std::size_t, kPicks - kStarters> poolsOfBench{0, 3, 6, 7, kBenchPool};
    // kPoolOfSlot has the same value for the whole bench, so the bench needs its own table: slot
    // 13 gives poolsOfBench[2], which is pool 6 and position 17. The slot must be below kPicks.
    const std::size_t pool = slot < kStarters ? kPoolOfSlot[slot] : poolsOfBench[slot - kStarters];
    return pool == kBenchPool ? DB::PositionClass::substitute : TMFE_positionClass(kPositions[pool]);
}

// Looks at the picks of both sides, not at the pools, so it also works for players who were never
// candidates.
bool DreamMatch::isFree(int playerId) const
{
    return std::ranges::none_of(m_picks, [&](const auto& side)
                                { return std::ranges::count(side, playerId, &Pick::playerId) > 0; });
}

// Returns the strength (0 to 10) of the starters from these pools, on the scale that the database uses for
// its teams.
static int strengthOf(std::span<const DreamMatch::Pick> starters, std::size_t firstPool, std::size_t lastPool)
{
    constexpr double weakest = 58, ratingsPerLevel = 2.8; // in points of the players' ratings
    double sum = 0;
    int count = 0;
    for (const DreamMatch::Pick& pick : starters)
        if (pick.playerId > 0 && pick.pool >= firstPool && pick.pool <= lastPool)
        {
            sum += DB::Select("players", {"playerid", pick.playerId}).GetFirstIntByName("_quorskill");
            count++;
        }
    // An average of 72 gives (72 - 58) / 2.8 = 5; 58 or less gives 0, and 86 or more gives 10.
    // Without a matching starter the result is 0, which avoids a division by zero.
    return count == 0 ? 0 : std::clamp(int(std::lround((sum / count - weakest) / ratingsPerLevel)), 0, 10);
}

void DreamMatch::buildSquads()
{
    // Pools 0 to 3 count for the defence and pools 4 to 7 for the attack.
    constexpr std::size_t lastDefence = 3, lastAttack = kPools - 1; // indices of pools
    constexpr int formation = 7, ball = 5, banner = 1, stadium = 1;
    constexpr std::size_t leader = 10; // the player who takes all free kicks, corners and penalties
    for (const int side : {0, 1})
    {
        const int team = kFirstTeam + side;
        const std::span<const Pick> starters = std::span(m_picks[side]).first(kStarters);
        DB::FieldRef::FromKeyedTable("teams", {"teamid", team})
            .Apply({DB::ColumnSet("homestadiumid1", stadium), DB::ColumnSet("genericbanner", banner),
                    DB::ColumnSet("balltype", ball), DB::ColumnSet("generickitid", team),
                    DB::ColumnSet("formationid", formation),
                    DB::ColumnSet("defendskill", strengthOf(starters, 0, lastDefence)),
                    DB::ColumnSet("attackskill", strengthOf(starters, lastDefence + 1, lastAttack)),
                    DB::ColumnSet("overallskill", strengthOf(starters, 0, lastAttack))});
        const auto& squad = m_picks[side];
        // Shirt numbers follow the slots, from 1 to 16. Places without a player are skipped.
        for (std::size_t slot = 0; slot < kPicks; slot++)
            if (squad[slot].playerId > 0)
                DB::FieldRef::FromKeyedTable(
                    "teamplayerlinks", DB::Condition("teamid", team).And("playerid", squad[slot].playerId))
                    .Apply({DB::ColumnSet("jerseynumber", int(slot) + 1),
                            DB::ColumnSet("position",
                                          kPositions[slot < kStarters ? squad[slot].pool : kBenchPool])});
        const int captain = squad[leader].playerId;
        DB::FieldRef::FromKeyedTable("specialteamplayers", {"teamid", team})
            .Apply({DB::ColumnSet("captain", captain), DB::ColumnSet("leftcornerkicktakerid", captain),
                    DB::ColumnSet("rightcornerkicktakerid", captain),
                    DB::ColumnSet("penaltytakerid", captain), DB::ColumnSet("kicktakerid", captain)});
    }
    // This mode makes the menus call removeTeams when they open again.
    setFriendlyMode(MatchMode::dreamMatch);
    buildTeamSheets(kFirstTeam, kFirstTeam + 1);
}

void DreamMatch::removeTeams()
{
    for (const int team : {kFirstTeam, kFirstTeam + 1})
    {
        for (const std::string_view table : {"teams", "teamplayerlinks", "specialteamplayers"})
            DB::DeleteRows(table, {"teamid", team});
        DB::DeleteRows("leagueteamlinks", DB::Condition("leagueid", kNationalSides).And("teamid", team));
    }
    VAR_setint("HOME_TEAM", 0);
    VAR_setint("AWAY_TEAM", 0);
    // The sheets describe teams that are now deleted, so they must not count as built.
    TEAMSHEET_store().sheetsBuilt = false;
}

} // namespace TM
