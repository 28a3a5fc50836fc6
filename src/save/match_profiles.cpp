// Joins profiles to a match: each side plays the set plays of its profile, and the profile gets the time.
// Results are added by tm/bridge/results.cpp.

#include "input/sides.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "save/options.h"
#include "save/profiles.h"
#include "shell/moments.h"

#include <algorithm>

namespace
{

constexpr int kNobody = 0;

int s_matchSteps = 0; // since the menus were left; a match that is played again adds to them
std::uint64_t s_seatedProfile = kNobody; // its id, if it was given a side for this match alone

// If no screen has given the profiles their sides, the current one plays where the person at this machine
// does.
void seatCurrentProfile()
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    const bool chosen = std::ranges::any_of(manager.Profiles(), [](const GUI::UserProfile& profile)
                                            { return profile.controllerSide != GUI::UserProfile::kNoSide; });
    GUI::UserProfile* const current = manager.Current();
    if (chosen || !current || manager.isForGuests)
        return;
    s_seatedProfile = current->id;
    current->controllerSide = INPUTSYS_countside(InputSide::home) > 0   ? GUI::UserProfile::kHome
                              : INPUTSYS_countside(InputSide::away) > 0 ? GUI::UserProfile::kAway
                                                                        : GUI::UserProfile::kNoSide;
}

// A side plays the set plays of the first profile on it.
void takeSetPlays()
{
    const std::vector<GUI::UserProfile>& profiles = GUI::ProfileManager::Get().Profiles();
    for (const std::int32_t side : {GUI::UserProfile::kHome, GUI::UserProfile::kAway})
    {
        const auto player = std::ranges::find(profiles, side, &GUI::UserProfile::controllerSide);
        std::optional<SetPlayChoices>& choices = MATCH_setup.setPlayChoices[side];
        choices = player != profiles.end() ? std::optional(player->setPlays) : std::nullopt;
    }
}

void joinMatch()
{
    seatCurrentProfile();
    takeSetPlays();
}

// People may have changed sides or profiles. Linked matches have no set plays of profiles.
void onMenuClosed(GameEvent, const EventPayload&)
{
    if (!MATCH_hooks.link.isActive())
        takeSetPlays();
}

void addPlayTime()
{
    constexpr int kStepsPerSecond = 60;
    const int seconds = std::exchange(s_matchSteps, 0) / kStepsPerSecond;
    for (GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
        if (profile.controllerSide != GUI::UserProfile::kNoSide)
            profile.playSeconds += seconds;
}

void leaveMatch()
{
    if (GUI::UserProfile* const profile =
            GUI::ProfileManager::Get().FindById(std::exchange(s_seatedProfile, kNobody)))
        profile->controllerSide = GUI::UserProfile::kNoSide;
}

const ShellStep kOptions(StartUp::savedFiles, "options",
                         [] {
                             gApplyOptionsText = [](std::string_view text)
                             { Options::Get().ApplyOptionsString(text); };
                         });
const ShellStep kJoinMatch(MatchStart::sheets, "profiles", joinMatch);
const ShellStep kFollowSides(MatchEntry::finished, "profiles",
                             [] { EVENT_register(GameEvent::matchScreenClosed, onMenuClosed); });
const ShellStep kCountSteps(MatchStep::period, "play time", [] { ++s_matchSteps; });
const ShellStep kAddPlayTime(FrontEndEntry::results, "play time", addPlayTime);
const ShellStep kLeaveMatch(FrontEndEntry::modes, "profiles", leaveMatch);

} // namespace
