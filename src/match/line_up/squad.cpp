#include "match/line_up/squad.h"

#include "ai/team/formation/formation_names.h"
#include "db/update.h"
#include "match/core/modes.h"
#include "match/core/setup.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

namespace
{

constexpr int kStarters = MatchTeam::kPlayers;

// The bench has three parts, which line-ups tell apart by their position codes.
struct BenchPart
{
    int position, places;
};
constexpr BenchPart kMainBench{kBenchPosition, 5}, kExtendedBench{kExtendedBenchPosition, 2},
    kFinalsBench{kFinalsBenchPosition, 4};

struct SquadMember
{
    int id = 0;
    int position = 0, storedPosition = 0;
    int preferredPosition = 0;
    bool available = false;

    bool starts() const { return position < kPositionsOnPitch; }
    bool isReserve() const { return !starts() && !LINEUP_isOnBench(position); }
    bool keepsGoal() const { return preferredPosition == kKeeperPosition; }
};
using Squad = std::vector<SquadMember>;

void sortByPosition(Squad& squad)
{
    std::ranges::stable_sort(squad, {}, &SquadMember::position);
}

// Returns the team's players, sorted by position.
Squad readSquad(int teamId)
{
    DB::RowSet rows =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", teamId}}, {"players"}});
    rows.SortBy(DB::RowSet::Order::lowestFirst, "position");
    Squad squad;
    for (std::size_t row = 0; row < rows.Count(); row++)
    {
        const int id = rows.GetIntByName(row, "playerid"), position = rows.GetIntByName(row, "position");
        squad.push_back({id, position, position, rows.GetIntByName(row, "preferredposition1"),
                         LINEUP_isPlayerAvailable(id)});
    }
    return squad;
}

void writeLink(int teamId, int playerId, std::string_view column, int value)
{
    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("teamid", teamId).And("playerid", playerId))
        .Apply({DB::ColumnSet(column, value)});
}

void writePositions(int teamId, const Squad& squad)
{
    for (const SquadMember& member : squad)
        if (member.position != member.storedPosition)
            writeLink(teamId, member.id, "position", member.position);
}

// Returns the parts of the bench that the coming match has, in the order in which they are filled.
std::vector<BenchPart> benchParts()
{
    if (MatchMode(VAR_getint("FRIENDLY_MODE")) == MatchMode::dreamMatch)
        return {kMainBench};
    if (LINEUP_isFinalsMatch())
        return {kMainBench, kFinalsBench, kExtendedBench};
    return {kMainBench, kExtendedBench};
}

// Whoever sits on a part of the bench that the coming match doesn't have counts as a reserve, and keeps his
// place there unless he moves up.
void closeOtherBenchParts(Squad& squad, std::span<const BenchPart> bench)
{
    for (SquadMember& member : squad)
        if (LINEUP_isOnBench(member.position) &&
            std::ranges::count(bench, member.position, &BenchPart::position) == 0)
            member.position = member.storedPosition = kReservePosition;
    sortByPosition(squad);
}

// Puts a keeper who may play in goal, at the front of the squad. Without one, the available player whose
// preferred position is nearest to the goal stands in. Returns true if an outfield starter was taken for it.
bool chooseKeeper(Squad& squad)
{
    if (squad[0].position == kKeeperPosition && squad[0].available)
        return false;
    const auto keeper = std::ranges::min_element(
        squad, {}, [](const SquadMember& one) { return std::pair(!one.available, one.preferredPosition); });
    if (squad[0].position == kKeeperPosition)
        squad[0].position = kReservePosition;
    const bool started = keeper->starts();
    keeper->position = kKeeperPosition;
    sortByPosition(squad);
    return started;
}

// Sends outfield starters who cannot play to the reserves. Returns true if there was one.
bool dropUnfitStarters(Squad& squad)
{
    bool dropped = false;
    int count = 1;
    for (SquadMember& member : std::span(squad).subspan(1))
        if (member.starts() && (!member.available || member.keepsGoal() || ++count > kStarters))
        {
            member.position = kReservePosition;
            dropped = true;
        }
    return dropped;
}

// Fills the free outfield places with available players who qualify. Returns true if anybody moved up.
bool promote(Squad& squad, const auto& qualifies)
{
    const auto before = std::ranges::count_if(squad, &SquadMember::starts);
    auto count = before;
    for (SquadMember& member : squad)
        if (count < kStarters && member.available && !member.keepsGoal() && qualifies(member))
        {
            member.position = member.preferredPosition;
            count++;
        }
    return count != before;
}

void fillBench(Squad& squad, BenchPart part, bool onlyAvailable = true)
{
    int count = 0;
    for (SquadMember& member : squad)
        if (member.position == part.position && ++count > part.places)
            member.position = kReservePosition;
    for (SquadMember& member : squad)
        if (count < part.places && member.isReserve() && (member.available || !onlyAvailable))
        {
            member.position = part.position;
            count++;
        }
}

} // namespace

bool LINEUP_isPlayerAvailable(int playerId)
{
    const DB::RowSet state = DB::Select("playerstasis", DB::Condition("playerid", playerId));
    if (state.Count() == 0)
        return true;
    const bool banned = state.GetFirstIntByName("currentredcardcount") != 0 ||
                        state.GetFirstIntByName("currentyellowcardcount") >= MATCH_setup.yellowCardLimit;
    const bool suspended = banned && !MATCH_setup.suspensionsWaived && VAR_getint("OPTIONS/SUSPENSIONS");
    return !suspended && state.GetFirstIntByName("injurydaysout") == 0;
}

int LINEUP_countAvailableOutfield(int teamId)
{
    return int(std::ranges::count_if(readSquad(teamId), [](const SquadMember& one)
                                     { return one.available && !one.keepsGoal(); }));
}

void LINEUP_loadPositionsByFormation(int teamId)
{
    const FormationData* const formation = FORMATION_dataOfName(
        DB::Select("teams", DB::Condition("teamid", teamId)).GetFirstIntByName("formationid"));
    if (!formation)
        return;
    Squad squad = readSquad(teamId);
    std::erase_if(squad,
                  [](const SquadMember& one) { return !one.starts() || one.position == kKeeperPosition; });
    squad.resize(std::min(squad.size(), std::size_t(formation->outfieldCount)));
    std::vector<int> preferred;
    for (const SquadMember& member : squad)
        preferred.push_back(member.preferredPosition);
    const auto taken = LINEUP_solveAssignment(*formation, preferred);
    for (std::size_t i = 0; i < squad.size(); i++)
        squad[i].position = formation->positionCodes[taken[i]];
    writePositions(teamId, squad);
}

void LINEUP_buildAutomaticLineup(int teamId)
{
    Squad squad = readSquad(teamId);
    if (squad.empty())
        return;
    const std::vector<BenchPart> bench = benchParts();
    closeOtherBenchParts(squad, bench);
    bool changed = chooseKeeper(squad);
    changed |= dropUnfitStarters(squad);
    changed |= promote(squad, [](const SquadMember& one) { return LINEUP_isOnBench(one.position); });
    sortByPosition(squad);
    changed |= promote(squad, [](const SquadMember& one) { return one.isReserve(); });
    for (const BenchPart part : bench)
        fillBench(squad, part);
    writePositions(teamId, squad);
    if (changed)
        LINEUP_loadPositionsByFormation(teamId);
}

void LINEUP_completeBench(int teamId)
{
    Squad squad = readSquad(teamId);
    for (const BenchPart part : benchParts())
        fillBench(squad, part, false);
    writePositions(teamId, squad);
}

void LINEUP_makeJerseyNumbersUnique(int teamId)
{
    constexpr int kNumbers = 100;
    const DB::RowSet links = DB::Select("teamplayerlinks", DB::Condition("teamid", teamId));
    std::vector<int> numbers;
    for (std::size_t row = 0; row < links.Count(); row++)
        numbers.push_back(links.GetIntByName(row, "jerseynumber"));
    for (std::size_t row = 0; row < numbers.size(); row++)
    {
        if (std::ranges::count(numbers, numbers[row]) == 1)
            continue;
        int number = numbers[row];
        for (int tries = 0; tries < kNumbers && std::ranges::count(numbers, number); tries++)
            number = (number + 1) % kNumbers;
        numbers[row] = number;
        writeLink(teamId, links.GetIntByName(row, "playerid"), "jerseynumber", number);
    }
}
