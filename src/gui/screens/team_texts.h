// Text references of teams' names, as movies show them.
#pragma once

#include <string>

enum class TeamNameForm
{
    letters3 = 1,
    full = 2,
    short15 = 3
};

inline std::string teamNameReference(int team, TeamNameForm form)
{
    constexpr long kFirstTeamText = 30000000, kTextsOfTeam = 10;
    return "$" + std::to_string(kFirstTeamText + team * kTextsOfTeam + int(form));
}
