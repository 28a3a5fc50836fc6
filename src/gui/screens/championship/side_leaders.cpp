// Who leads which side in a season of several people. Each side belongs to the profile that played its last
// match. Until the program ends, it also belongs to the controllers with which that match was played.

#include "gui/host/pad_input.h"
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

using ControllersOfTeams = std::map<int, std::bitset<std::tuple_size_v<decltype(FE_controllerSides)>>>;

// Returns the controllers with which each team's last match in the present season was played. They aren't
// saved, because the next time the program runs, the pads may be plugged in differently.
ControllersOfTeams& controllersOfTeams()
{
    static ControllersOfTeams controllers;
    static auto season = definition().seeds; // no two seasons have the same ones
    if (season != definition().seeds)
    {
        season = definition().seeds;
        controllers.clear();
    }
    return controllers;
}

int teamOn(int side, const TM::FixtureInfo& match)
{
    return side == FeControllerSide::kHome ? match.homeTeamId : match.awayTeamId;
}

struct Seat
{
    int side, controller;
    bool isForFriend = false; // perhaps; whoever asks for the match must say who plays
};

// Returns whether this controller has led another team for the profile that led this one last. Guests can't
// be told apart, so two of their teams never count as the same person's.
bool hasLedForSameProfile(int team, int controller)
{
    const std::vector<int>& teams = definition().userTeams;
    const auto& leaders = definition().leaders;
    const std::uint64_t leader = leaders[std::size_t(std::ranges::find(teams, team) - teams.begin())];
    if (leader == TM::TmControlImpl::kLedByGuest)
        return false;
    for (std::size_t i = 0; i < teams.size(); ++i)
        if (leaders[i] == leader && controllersOfTeams()[teams[i]].test(std::size_t(controller)))
            return true;
    return false;
}

// Returns who leads which side when somebody asks for the next match with this controller: he himself the
// team that he has led before, or else one that nobody has led since the program began. Whoever has only led
// other teams asks for a friend, so the seat is that of the controller with which the friend has led his
// team. If that one is unplugged, or the asker is new, the asker has the seat himself.
Seat findSeat(int asker)
{
    TM::FixtureInfo next;
    TM::TMFE_nextUserFixture(next);
    std::vector<int> sides; // of people
    for (const int side : {FeControllerSide::kHome, FeControllerSide::kAway})
        if (std::ranges::count(definition().userTeams, teamOn(side, next)) > 0)
            sides.push_back(side);

    ControllersOfTeams& controllers = controllersOfTeams();
    for (const int side : sides)
        if (controllers[teamOn(side, next)].test(std::size_t(asker)))
            return {side, asker};

    const auto isLedByAsker = [&](const auto& team) { return team.second.test(std::size_t(asker)); };
    const bool hasLedOthers = std::ranges::any_of(controllers, isLedByAsker);
    const ControllerList pluggedIn = FE_listControllers();
    for (const int side : sides)
        if (const int team = teamOn(side, next); controllers[team].none())
        {
            // With a single controller there is nobody else to choose, so the question would be needless.
            const bool mayBeFriends =
                hasLedOthers && pluggedIn.count > 1 && !hasLedForSameProfile(team, asker);
            return {side, asker, mayBeFriends};
        }
    if (hasLedOthers)
        for (const int side : sides)
            for (std::size_t owner = 0; owner < pluggedIn.active.size(); ++owner)
                if (pluggedIn.active[owner] && controllers[teamOn(side, next)].test(owner))
                    return {side, int(owner), true};
    return {sides.empty() ? FeControllerSide::kHome : sides.front(), asker, hasLedOthers};
}

// For each side of people, in the order of "userTeam": the number of its profile from 0, -1 for a guest, or
// -2 if nobody has led it yet or his profile is deleted; and the profile's name. If the request has a
// "controller", with which somebody asks for the next match, the reply also has "seatSide" and
// "seatController": who leads which side then; and "isForFriend" if that may be somebody else. Controllers
// are numbered as the menus do.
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
    if (FEARGS_has(arguments, "controller"))
    {
        const Seat seat = findSeat(FE_findController(FEARGS_getInt(arguments, "controller")));
        FEREPLY_addInt(reply, "seatSide", seat.side);
        FEREPLY_addInt(reply, "seatController", FE_menuNumberOf(seat.controller));
        FEREPLY_addBool(reply, "isForFriend", seat.isForFriend);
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
        const auto team = std::ranges::find(teams, teamOn(side, next));
        const auto leader = std::ranges::find(FE_controllerSides, side, &FeControllerSide::position);
        if (team == teams.end() || leader == FE_controllerSides.end())
            continue;
        definition().leaders[std::size_t(team - teams.begin())] =
            leader->profileId == FeControllerSide::kGuest ? TM::TmControlImpl::kLedByGuest
                                                          : leader->profileId;
        for (std::size_t controller = 0; controller < FE_controllerSides.size(); ++controller)
            controllersOfTeams()[*team].set(controller, FE_controllerSides[controller].position == side);
    }
    TM::noteSeasonChange();
}

const DataHandler kSideLeaders("data_side_leaders", answerSideLeaders);
const CommandHandler kKeepLeaders("data_keep_leaders", keepSideLeaders);

} // namespace
