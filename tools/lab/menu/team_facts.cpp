#include "lab/menu/team_facts.h"

#include "ai/team/formation/formation.h"
#include "ai/team/formation/formation_names.h"
#include "gui/team_sheet/team_info.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "tm/modes/dream_match.h"

#include <set>

namespace Lab
{
namespace
{

struct ShownSide
{
    std::map<int, int> positions; // by player id
    std::string formation;
    std::array<int, GUI::FE_KickTakers::kRoles> takers{};
};
std::array<ShownSide, 2> s_shown;

ShownSide sideOnPitch(int side)
{
    ShownSide present;
    for (const PlayerRef player : match().teams[side].onPitch())
        present.positions[player->id] = player->positionCode;
    present.formation = FORMATION_current(side)->name.view();
    std::copy_n(TEAMSHEET_get(side).settings.takers.begin(), present.takers.size(), present.takers.begin());
    return present;
}

std::string describe(const std::map<int, int>& positions)
{
    std::string text;
    for (const auto& [player, position] : positions)
        text += " " + std::to_string(player) + "@" + std::to_string(position);
    return text;
}

} // namespace

void rememberSides()
{
    for (const int side : {0, 1})
    {
        GUI::FE_TeamInfo& team = *GUI::FE_findTeam(side);
        ShownSide& shown = s_shown[side] = {};
        for (const GUI::FE_PlayerInfo* const player : team.startingPlayers())
            shown.positions[player->playerId] = player->position;
        const GUI::FE_Tactics tactics = team.getTactics();
        shown.formation = FORMATION_dataForBase(tactics.formation, tactics.mentality)->name.view();
        shown.takers = team.getValidKickTakers().takers.ids;
    }
}

std::vector<std::string> compareSides(int count)
{
    std::vector<std::string> differences;
    for (int side = 0; side < count; ++side)
    {
        const ShownSide &shown = s_shown[side], present = sideOnPitch(side);
        const std::string name = side == 0 ? "the home side" : "the visitors";
        if (present.positions != shown.positions)
            differences.push_back(name + " play" + describe(present.positions) + ", not" +
                                  describe(shown.positions));
        if (present.formation != shown.formation)
            differences.push_back(name + " play " + present.formation + ", not " + shown.formation);
        if (present.takers != shown.takers)
            differences.push_back(name + " have other takers than shown");
    }
    return differences;
}

static std::array<std::set<int>, 2> s_picks;

void rememberPicks()
{
    for (const std::size_t side : {0, 1})
    {
        s_picks[side].clear();
        for (const TM::DreamMatch::Pick& pick : TM::DreamMatch::get().picks(int(side)))
            s_picks[side].insert(pick.playerId);
    }
}

std::vector<std::string> comparePicks()
{
    std::vector<std::string> differences;
    std::set<int> everybody;
    for (const std::size_t side : {0, 1})
    {
        std::set<int> listed;
        for (const TeamSheetPlayer& player : TEAMSHEET_get(int(side)).listed())
            listed.insert(player.playerId);
        if (listed != s_picks[side])
            differences.push_back("side " + std::to_string(side) + " has others than were picked");
        everybody.insert(listed.begin(), listed.end());
    }
    if (everybody.size() != 2 * TM::DreamMatch::kPicks)
        differences.push_back("there are " + std::to_string(everybody.size()) + " different players");
    return differences;
}

} // namespace Lab
