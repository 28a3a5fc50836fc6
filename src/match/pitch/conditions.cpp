#include "match/pitch/conditions.h"

#include "db/select.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "system/print.h"
#include "system/settings.h"

bool MATCH_isRaining()
{
    return VAR_getint("OPTIONS/WEATHER") == int(Weather::rain);
}

static std::optional<Lighting> lightingOfRow(const DB::RowSet& rows, std::size_t row)
{
    using enum Lighting;
    constexpr std::optional<Lighting> kByCondition[] = {sun, cloud, night, evening, cloud, {}, night,
                                                        sun, sun,   sun,   sun,     cloud, {}, cloud};
    const auto condition = std::size_t(rows.GetIntByName(row, "condition"));
    return condition < std::size(kByCondition) ? kByCondition[condition] : std::nullopt;
}

static int chosenStadium()
{
    constexpr int kHomeGround = -1;
    const int stadium = VAR_getint("STADIUM");
    if (stadium != kHomeGround)
        return stadium;
    return DB::Select("teams", {"teamid", TEAMSHEET_get(0).teamId}).GetFirstIntByName("homestadiumid1");
}

// Makes the settings describe the first of these rows, and returns its model.
static int adoptFirstRow(const DB::RowSet& rows)
{
    VAR_setint("STADIUM", rows.GetFirstIntByName("stadiumid"));
    VAR_setint("LIGHTING", int(lightingOfRow(rows, 0).value_or(Lighting::sun)));
    return rows.GetFirstIntByName("modelid");
}

int RM_setupStadium()
{
    constexpr std::string_view kTable = "stadiumconditions";
    if (const int model = VAR_getint("STADIUM_MODEL"); model >= 1)
    {
        if (const DB::RowSet rows = DB::Select(kTable, {"modelid", model}); rows.Count())
            return adoptFirstRow(rows);
        PRINT_message("RM_setupStadium - there is no stadium model %d\n", model);
        VAR_setint("STADIUM_MODEL", 0);
    }
    else
    {
        const int stadium = chosenStadium(), lighting = VAR_getint("LIGHTING");
        const DB::RowSet rows = DB::Select(kTable, {"stadiumid", stadium});
        for (std::size_t row = 0; row < rows.Count(); ++row)
            if (lightingOfRow(rows, row) == Lighting(lighting))
                return rows.GetIntByName(row, "modelid");
        PRINT_message("RM_setupStadium - there is no stadium %d with lighting %d\n", stadium, lighting);
    }
    RM_setWeatherOption(false);
    return adoptFirstRow(DB::Select(kTable, {}));
}

MatchConditions RM_setupWeather()
{
    const int model = RM_setupStadium();
    const auto lighting = Lighting(VAR_getint("LIGHTING"));
    const int weather = VAR_exists("WV_WEATHER") ? VAR_getint("WV_WEATHER") : VAR_getint("OPTIONS/WEATHER");
    const bool rain =
        weather == int(Weather::rain) && (lighting == Lighting::cloud || lighting == Lighting::night);
    RM_setWeatherOption(rain);
    return {model, rain, lighting};
}

void RM_setWeatherOption(bool rain)
{
    VAR_setint("OPTIONS/WEATHER", int(rain ? Weather::rain : Weather::dry));
}

static const ShellStep kGroundStep(MatchEntry::loader, "stadium",
                                   [] { MATCH_setup.stadium = RM_setupStadium(); });
// Before the simulation starts, since the ball reads the weather then.
static const ShellStep kWeatherStep(MatchStart::sheets, "weather", [] { RM_setupWeather(); });
