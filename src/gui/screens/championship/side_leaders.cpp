// Who leads which side in a season of several people: each side belongs to the profile, and until the program
// ends to the controller, that played its last match.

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

using TeamsOfControllers = std::array<int, std::tuple_size_v<decltype(FE_controllerSides)>>;

// Returns the team that each controller has led last in the present season, 0 if none. This isn't saved: the
// next time, the pads may be plugged in differently.
TeamsOfControllers& teamsOfControllers()
{
    static TeamsOfControllers teams{};
    static auto season = definition().seeds; // each season has its own
    if (season != definition().seeds)
    {
        season = definition().seeds;
        teams.fill(0);
    }
    return teams;
}

// Returns where the person with this controller belongs if the next match is one between two people: on the
// side that he has led last, or else on one that no other controller has led.
int sideOfController(std::size_t controller)
{
    const TeamsOfControllers& teams = teamsOfControllers();
    const auto claimTo = [&](int team) {
        return teams[controller] == team ? 2 : std::ranges::count(teams, team) == 0 ? 1 : 0;
    };
    TM::FixtureInfo next;
    TM::TMFE_nextUserFixture(next);
    return claimTo(next.awayTeamId) > claimTo(next.homeTeamId) ? FeControllerSide::kAway
                                                               : FeControllerSide::kHome;
}

// For each side of people, in the order of "userTeam": the number of its profile from 0, -1 for a guest, or
// -2 if nobody has led it yet or his profile is deleted; and the profile's name. With "controller", the place
// of one in the answer of "remember_sides": the side on which it belongs in a match between two people.
FeReply answerSideLeaders(const FeArgs& arguments)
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
    const int controller = FEARGS_getIntOr(arguments, "controller", -1);
    if (controller >= 0 && controller < int(FE_controllerSides.size()))
        FEREPLY_addInt(reply, "sideOfController", sideOfController(std::size_t(controller)));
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
        if (team == teams.end() || leader == FE_controllerSides.end())
            continue;
        definition().leaders[std::size_t(team - teams.begin())] =
            leader->profileId == FeControllerSide::kGuest ? TM::TmControlImpl::kLedByGuest
                                                          : leader->profileId;
        for (std::size_t controller = 0; controller < FE_controllerSides.size(); ++controller)
            if (FE_controllerSides[controller].position == side)
                teamsOfControllers()[controller] = *team;
    }
    TM::noteSeasonChange();
}

const DataHandler kSideLeaders("data_side_leaders", answerSideLeaders);
const CommandHandler kKeepLeaders("data_keep_leaders", keepSideLeaders);

} // namespace
