// Text references of teams' names, as movies show them.
#pragma once

#include "db/texts.h"

enum class TeamNameForm
{
    letters3 = 1,
    full = 2,
    short15 = 3
};

constexpr TextId teamNameText(int team, TeamNameForm form)
{
    constexpr std::int64_t kFirstTeamText = 30000000, kTextsOfTeam = 10;
    return {std::int32_t(kFirstTeamText + team * kTextsOfTeam + int(form))};
}

inline std::string teamNameReference(int team, TeamNameForm form)
{
    return "$" + std::to_string(teamNameText(team, form).id);
}
