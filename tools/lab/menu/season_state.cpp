#include "lab/menu/season_state.h"

#include "save/store.h"
#include "shell/requests/handlers.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/quor.h"
#include "tm/people/lookups.h"
#include "tm/people/morale.h"
#include "tm/people/simulated_match.h"

#include <map>
#include <vector>

namespace Lab
{

namespace
{

constexpr int kSeasonTeam = 1335;

bool nextUserMatch(TM::FixtureInfo& next)
{
    return TM::CompetitionControl::get().nextFixture(next) == TM::Advance::userMatch;
}

void decide(TM::FixtureInfo match, bool wins)
{
    constexpr int kGoals = 2;
    (match.homeIsUser == wins ? match.homeGoals : match.awayGoals) = kGoals;
    TM::moraleMatchStart(match.homeTeamId, match.awayTeamId);
    TM::recordSimulatedMatch(match);
    TM::CompetitionControl::get().season()->recordUserResult(match);
    TM::moraleMatchEnd(match.date);
}

// The squads that travel to the finals are named before the first match there.
void nameFinalSquads()
{
    KIVINTEGRATION_getData("quor_seen_final_squad");
    KIVINTEGRATION_doCommand("quor_finals_squad_commit", "");
}

bool prepare(std::string_view moment)
{
    constexpr int kMatchesInQualifying = 3;
    TM::Quor::get().resetTeamList();
    TM::Quor::get().setUserTeams(std::array{kSeasonTeam});
    if (!TM::Quor::get().start())
        return false;
    TM::FixtureInfo next;
    if (moment == "new")
        return true;
    if (moment == "qualifying")
    {
        for (int i = 0; i < kMatchesInQualifying && nextUserMatch(next); ++i)
            decide(next, i != 1);
        return nextUserMatch(next);
    }
    if (moment == "finals")
        return winUntil(TM::MatchType::finalGroup);
    if (moment == "out")
    {
        while (nextUserMatch(next))
            decide(next, false);
        return true;
    }
    if (!winUntil(TM::MatchType::finalGroup))
        return false;
    nameFinalSquads();
    if (!winUntil(TM::MatchType::final) || !nextUserMatch(next))
        return false;
    if (moment != "final")
        decide(next, moment == "won");
    return true;
}

} // namespace

bool winUntil(TM::MatchType kind)
{
    TM::FixtureInfo next;
    while (nextUserMatch(next))
    {
        if (TM::TMFE_matchKind(next) == kind)
            return true;
        decide(next, true);
    }
    return false;
}

// The lab starts hundreds of sessions in the same seasons.
static std::map<std::string, std::vector<std::byte>, std::less<>> s_prepared;

void writeSavedSeason()
{
    constexpr std::string_view kMoment = "qualifying";
    if (!s_prepared.contains(kMoment) && enterSeason(kMoment))
        TM::CompetitionControl::get().end();
    SAVE_write("tournament0",
               {SaveType::tournament, System::VornString::toWide(TM::teamShortName(kSeasonTeam)), 1,
                s_prepared[std::string(kMoment)]});
}

bool enterSeason(std::string_view moment)
{
    if (std::ranges::find(kSeasonMoments, moment) == kSeasonMoments.end())
        return false;
    TM::CompetitionControl::get().end();
    const auto known = s_prepared.find(moment);
    if (known != s_prepared.end())
        return TM::loadSeason(known->second, moment);
    const bool ready = prepare(moment);
    if (auto image = ready ? TM::saveSeason() : std::nullopt)
        s_prepared.emplace(moment, std::move(*image));
    return ready;
}

} // namespace Lab
