/*
 * Replaces the teams and the ground of a match with drawn, successive or fixed ones when the
 * settings ask for it. The choice of teams goes straight into HOME_TEAM and AWAY_TEAM, so a caller
 * must read these again afterwards. The number for the ground is returned, and nothing when no
 * such setting is on, which leaves the caller its own default.
 */
#include "gui/screens/match_set_up/soak.h"

#include "db/select.h"
#include "match/pitch/conditions.h"
#include "system/random.h"
#include "system/settings.h"

namespace GUI
{

namespace
{

constexpr int kLastTeam = 110082;
constexpr int kFirstModel = 200, kLastModel = 412;

bool hasRow(const char* table, const char* key, int id)
{
    return DB::Select(table, {key, id}).Count() > 0;
}

// Returns the first id from this one on that the table has, going on from the last to the first. Nothing when
// it has none of them.
std::optional<int> findNext(const char* table, const char* key, int from, int first, int last)
{
    // The count covers the whole range, so each id is tried once wherever the search starts, and
    // an empty table ends it.
    const int count = last - first + 1;
    for (int i = 0, id = from; i < count; ++i, ++id)
    {
        if (id < first || id > last)
            id = first;
        if (hasRow(table, key, id))
            return id;
    }
    return {};
}

// An empty table gives nothing, which also keeps the remainder from dividing by zero.
std::optional<std::size_t> drawRow(const DB::RowSet1& rows)
{
    return rows.Count() > 0 ? std::optional(RAND_next() % rows.Count()) : std::nullopt;
}

void drawMatch()
{
    constexpr int kRainByDay = 4, kRainByNight = 6;
    const DB::RowSet1 teams = DB::Select(DB::Selection::AllRows("teams")),
                      grounds = DB::Select(DB::Selection::AllRows("stadiumconditions"));
    for (const char* const side : {"HOME_TEAM", "AWAY_TEAM"})
        if (const auto row = drawRow(teams))
            VAR_setint(side, teams.GetIntByName(*row, "teamid"));
    if (const auto row = drawRow(grounds))
    {
        VAR_setint("STADIUM_MODEL", grounds.GetIntByName(*row, "modelid"));
        const int condition = grounds.GetIntByName(*row, "condition");
        if (condition == kRainByDay || condition == kRainByNight)
            VAR_setint("OPTIONS/WEATHER", int(Weather::rain));
    }
}

void walkOn()
{
    // Kept between calls, so each match goes on where the last one stopped. The start setting is
    // read only while this is empty.
    static std::optional<int> next; // team id
    const int last = VAR_exists("SUPER_SOAK_ALL_TEAMS_STADIUMS_END_TEAM")
                         ? VAR_getint("SUPER_SOAK_ALL_TEAMS_STADIUMS_END_TEAM")
                         : kLastTeam;
    if (!next)
        next = VAR_exists("SUPER_SOAK_ALL_TEAMS_STADIUMS_START_TEAM")
                   ? VAR_getint("SUPER_SOAK_ALL_TEAMS_STADIUMS_START_TEAM")
                   : 1;
    for (const char* const side : {"HOME_TEAM", "AWAY_TEAM"})
        if (const auto team = findNext("teams", "teamid", *next, 0, last))
        {
            VAR_setint(side, *team);
            // Moving on within the loop gives the away side the next team. Past the last id,
            // findNext starts over from 0.
            next = *team + 1;
        }
    // An unset model of 0 is lifted to 199 and so starts at 200; after 412 comes 413, which
    // findNext takes back to 200.
    const int model = std::max(VAR_getint("STADIUM_MODEL"), kFirstModel - 1) + 1;
    if (const auto found = findNext("stadiumconditions", "modelid", model, kFirstModel, kLastModel))
        VAR_setint("STADIUM_MODEL", *found);
}

} // namespace

std::optional<int> FE_chooseSoakMatch()
{
    std::optional<int> ground;
    if (VAR_getint("SUPER_SOAK_ALL_TEAMS_STADIUMS"))
    {
        VAR_getint("RANDOM_TEAMS_STADIUMS") == 1 ? drawMatch() : walkOn();
        ground = VAR_getint("STADIUM_MODEL");
    }
    // Comes second, so its fixed teams and ground win when both settings are on.
    if (VAR_getint("AUTOSMOKE_FORCE_WORST_CASE"))
    {
        for (const auto& [setting, source] : {std::pair{"STADIUM", "AUTOSMOKE_STADIUM"},
                                              {"HOME_TEAM", "AUTOSMOKE_HOME_TEAM"},
                                              {"AWAY_TEAM", "AUTOSMOKE_AWAY_TEAM"},
                                              {"LIGHTING", "AUTOSMOKE_LIGHTING"}})
            VAR_setint(setting, VAR_getint(source));
        ground = VAR_getint("STADIUM");
    }
    return ground;
}

} // namespace GUI
