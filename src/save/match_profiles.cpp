// Gives each side of a match the set plays of whoever plays it.

#include "save/profiles.h"
#include "shell/moments.h"

#include <algorithm>

// A profile that has been chosen for the side, or else the current one. They only count for human players.
static const GUI::UserProfile* profileOfSide(std::int32_t side)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    const auto chosen = std::ranges::find(manager.Profiles(), side, &GUI::UserProfile::controllerSide);
    return chosen != manager.Profiles().end() ? &*chosen : manager.Current();
}

static void giveSetPlays()
{
    for (const std::int32_t side : {GUI::UserProfile::kHome, GUI::UserProfile::kAway})
        if (const GUI::UserProfile* const profile = profileOfSide(side))
            MATCH_setup.setPlayChoices[std::size_t(side)] = profile->setPlays;
}

static const ShellStep kSetPlays(MatchStart::sheets, "set plays of profiles", giveSetPlays);
