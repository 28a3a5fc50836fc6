#include "tm/season/participants.h"

#include "tm/control/control.h"
#include "tm/modes/quor.h"
#include "tm/season/match_type.h"

namespace TM
{

std::vector<int> TMFE_participatingTeams()
{
    const std::vector<int>& finalists = Quor::get().finalsTeams;
    if (TMFE_isQuorMode() && finalists.size() == Quor::kFinalists)
        return finalists;
    const Season* const season = CompetitionControl::get().season();
    return season ? std::vector<int>(season->teamIds().begin(), season->teamIds().end()) : std::vector<int>();
}

bool TMFE_nextUnplayedFixtureOfTeam(FixtureInfo& info, int teamId)
{
    Season* const season = CompetitionControl::get().season();
    if (!season)
        return false;
    season->resetSearch();
    while (season->findNextFixtureOfTeam(teamId, info))
    {
        const MatchType kind = TMFE_matchKind(info);
        if (info.isUserFixture() && !info.played && kind != MatchType::friendly &&
            kind != MatchType::openFriendly)
            return true;
    }
    return false;
}

} // namespace TM
