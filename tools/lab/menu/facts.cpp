#include "lab/menu/facts.h"

#include "ai/team/tactics/state.h"
#include "db/database.h"
#include "db/select.h"
#include "gui/screens/match/match_menu.h"
#include "input/machines.h"
#include "lab/match/leftovers.h"
#include "match/control/control_state.h"
#include "match/core/match.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "match/rules/state.h"
#include "render/scene/match_setup.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/modes/shootout.h"

#include <numeric>

namespace Lab
{
namespace
{

int countCards(int side, CardBit card)
{
    return int(std::ranges::count_if(match().statistics.teams[side].players,
                                     [&](const PlayerStatistics& player) { return player.cards & card; }));
}

int legOfTie()
{
    return TM::CompetitionControl::get().definition().definition == TM::kMatchWithoutSeason
               ? 0
               : VAR_getint("OPTIONS/LEG") + 1;
}

// One has the defence and the attack, the other the midfield.
bool isSideShared()
{
    const auto isLocked = [](std::size_t controller, PositionGroup group)
    { return match().controllers[controller].lockedGroups[std::size_t(group)]; };
    return isLocked(0, PositionGroup::midfield) && !isLocked(0, PositionGroup::attack) &&
           isLocked(1, PositionGroup::attack) && !isLocked(1, PositionGroup::midfield);
}

int countSwappedKickers()
{
    TM::PKShootout proposal;
    proposal.orderTakers();
    const auto& kickers = match().shootout.order[0];
    int swapped = 0;
    for (std::size_t i = 0; i < kickers.size(); ++i)
        swapped += TEAMSHEET_get(0).players[proposal.order(0)[i]].playerId != kickers[i]->id;
    return swapped;
}

int countSubstitutes()
{
    return int(
        std::ranges::count_if(match().teams[0].onPitch(), [](PlayerRef player)
                              { return TEAMSHEET_findIndexById(0, player->id) >= MatchTeam::kPlayers; }));
}

// Several grounds share a model, so the scene alone doesn't tell. Returns 0 if it shows another one.
int shownGround()
{
    const int chosen = VAR_getint("STADIUM");
    const auto shown =
        DB::Select("stadiumconditions",
                   DB::Condition("stadiumid", chosen).And("modelid", gMatchSetup.stadium.nWhichStadium));
    return shown.Count() > 0 ? chosen : 0;
}

} // namespace

int factOfMatch(std::string_view name)
{
    constexpr int kSecondsPerMinute = 60;
    const auto& teams = match().statistics.teams;
    const auto kitOf = [](SceneKitIndex kit) { return gMatchSetup.kit[std::size_t(kit)].renderingKit; };
    const std::pair<std::string_view, int> facts[] = {
        {"home", TEAMSHEET_get(0).teamId},
        {"away", TEAMSHEET_get(1).teamId},
        {"homekit", kitOf(SceneKitIndex::home)},
        {"awaykit", kitOf(SceneKitIndex::away)},
        {"ground", shownGround()},
        {"rain", gMatchSetup.isRaining},
        {"goals", teams[0].goals + teams[1].goals},
        {"homegoals", teams[0].goals},
        {"awaygoals", teams[1].goals},
        {"homeyellow", countCards(0, kCardBooked)},
        {"awayyellow", countCards(1, kCardBooked)},
        {"homered", countCards(0, kCardSentOff)},
        {"awayred", countCards(1, kCardSentOff)},
        {"period", match().state.clock.period},
        {"minute", STATS_getMatchClock().seconds / kSecondsPerMinute},
        {"leg", legOfTie()},
        {"afterlegs", int(MATCH_setup.afterTwoLegs)},
        {"homefirst", TEAMSHEET_get(0).firstLegGoals},
        {"awayfirst", TEAMSHEET_get(1).firstLegGoals},
        {"people", match().teams[0].humanControllers},
        {"awaypeople", match().teams[1].humanControllers},
        {"ownplays", MATCH_setup.setPlayChoices[0].has_value()},
        {"awayownplays", MATCH_setup.setPlayChoices[1].has_value()},
        {"unplugged", FE_matchMenu.pulledController},
        {"shared", isSideShared()},
        {"subsleft", SUBST_getRemaining(0)},
        {"substitutes", countSubstitutes()},
        {"formation", TEAMSHEET_get(0).settings.formationId},
        {"style", int(match().tactics.plans[0].style)},
        {"receiver", match().control.sniper.selected + 1}};
    const auto* const fact = std::ranges::find(facts, name, &std::pair<std::string_view, int>::first);
    if (fact != std::end(facts))
        return fact->second;
    return name == "swapped" ? countSwappedKickers() : VAR_getint(name);
}

std::string listSeats()
{
    std::string seats;
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
    {
        const PlayerRef player =
            match().controllers[std::size_t(INPUTSYS_thisMachine * kPadsOfMachine + pad)].player;
        seats += !player ? '.' : player->team->index == 0 ? 'h' : 'a';
    }
    return seats;
}

std::vector<std::string> listState()
{
    std::vector<std::string> lines = listSettings();
    std::ranges::copy(listMatchState(), std::back_inserter(lines));
    if (!FE_inFrontEnd)
        std::ranges::copy(findLeftovers(), std::back_inserter(lines));
    for (const DB::Table* const table : DB::AllTables())
    {
        std::vector<std::byte> changes(table->BlobSize());
        changes.resize(table->SaveBlob(changes));
        lines.push_back("table " + table->Name() + ": " + std::to_string(changes.size()) + " bytes, sum " +
                        std::to_string(std::accumulate(changes.begin(), changes.end(), 0u,
                                                       [](unsigned sum, std::byte value)
                                                       { return sum * 31 + unsigned(value); })));
    }
    std::ranges::sort(lines);
    return lines;
}

std::vector<std::string> findChanges(const std::vector<std::string>& before)
{
    std::vector<std::string> changes;
    std::ranges::set_difference(listState(), before, std::back_inserter(changes));
    return changes;
}

} // namespace Lab
