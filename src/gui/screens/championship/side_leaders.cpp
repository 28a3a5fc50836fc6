// Which profile leads which side in a season of several people: each side belongs to the profile that played
// its last match.

#include "gui/screens/match_set_up/controller_sides.h"
#include "save/profiles.h"
#include "shell/requests/handlers.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"
#include "tm/season/match_type.h"

namespace
{

TM::TmControlImpl& definition()
{
    return TM::CompetitionControl::get().definition();
}

// For each side of people, in the order of "userTeam": the number of its profile from 0, -1 for a guest, or
// -2 if nobody has led it yet or his profile is deleted; and the profile's name.
FeReply answerSideLeaders(const FeArgs&)
{
    constexpr int kGuest = -1, kUnknown = -2;
    GUI::ProfileManager& profiles = GUI::ProfileManager::Get();
    FeReply reply;
    for (std::size_t i = 0; i < definition().userTeams.size(); ++i)
    {
        const std::uint64_t leader = definition().leaders[i];
        const GUI::UserProfile* const profile = profiles.FindById(leader);
        FEREPLY_addIndexedInt(reply, "leader", int(i),
                              profile ? int(profile - profiles.Profiles().data())
                              : leader == TM::TmControlImpl::kLedByGuest ? kGuest
                                                                         : kUnknown);
        FEREPLY_addIndexedString(reply, "leaderName", int(i),
                                 profile ? System::VornString::fromWide(profile->name)
                                         : System::VornString());
    }
    return reply;
}

// Called when everybody has his side in the next match. Of several on one side, the first one leads it.
void keepSideLeaders(const FeArgs&)
{
    TM::FixtureInfo next;
    if (!TM::TMFE_nextUserFixture(next))
        return;
    const std::vector<int>& teams = definition().userTeams;
    for (const int side : {FeControllerSide::kHome, FeControllerSide::kAway})
    {
        const auto team =
            std::ranges::find(teams, side == FeControllerSide::kHome ? next.homeTeamId : next.awayTeamId);
        const auto leader = std::ranges::find(FE_controllerSides, side, &FeControllerSide::position);
        if (team != teams.end() && leader != FE_controllerSides.end())
            definition().leaders[std::size_t(team - teams.begin())] =
                leader->profileId == FeControllerSide::kGuest ? TM::TmControlImpl::kLedByGuest
                                                              : leader->profileId;
    }
    TM::noteSeasonChange();
}

const DataHandler kSideLeaders("data_side_leaders", answerSideLeaders);
const CommandHandler kKeepLeaders("data_keep_leaders", keepSideLeaders);

} // namespace
