// The kinds of competitions.
#pragma once

namespace TM
{

enum class CompetitionMode
{
    none = 0,
    season = 1,
    career = 2,
    tournament = 3,
    practice = 4,
    joint = 5,
    custom = 6,
    quor = 7 // the championship of national sides
};

} // namespace TM
