// Chooses a match's stadium model, light and weather from the settings and the database. The simulation
// depends on the result (boards, a wet pitch), so this runs with or without a picture.
#pragma once

// The values of the setting OPTIONS/WEATHER.
enum class Weather
{
    dry,
    rain
};
bool MATCH_isRaining();

// The values of the setting LIGHTING.
enum class Lighting
{
    sun,
    cloud,
    night,
    evening
};

// Returns the number of the model that shows the stadium STADIUM in the light LIGHTING. STADIUM_MODEL names a
// model directly, and then sets the other two. If the database has no such row, it reports that and changes
// the settings to the first stadium on a dry day.
int RM_setupStadium();

struct MatchConditions
{
    int stadiumModel;
    bool rain;
    Lighting lighting;
};
// Rain falls only from clouds or at night. In any other light it is cancelled, also in OPTIONS/WEATHER.
MatchConditions RM_setupWeather();
void RM_setWeatherOption(bool rain);
