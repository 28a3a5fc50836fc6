#include "lab/league/sides.h"

#include "db/database.h"
#include "db/select.h"
#include "file/config.h"

#include <random>

namespace Lab
{

std::vector<int> sidesByRank()
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    DB::RowSet1 teams = DB::Select("teams", {});
    teams.SortBy(DB::RowSet::Order::lowestFirst, "rank");
    std::vector<int> ids;
    for (std::size_t row = 0; row < teams.Count(); row++)
        ids.push_back(teams.GetIntByName(row, "teamid"));
    return ids;
}

void setSides(std::vector<std::string>& settings, int home, int away)
{
    settings.push_back("HOME_TEAM=" + std::to_string(home));
    settings.push_back("AWAY_TEAM=" + std::to_string(away));
}

void drawSides(std::vector<std::string>& settings, std::span<const int> sides, std::uint32_t seed)
{
    std::mt19937 random(seed);
    const std::size_t home = random() % sides.size(),
                      away = (home + 1 + random() % (sides.size() - 1)) % sides.size();
    setSides(settings, sides[home], sides[away]);
}

} // namespace Lab
