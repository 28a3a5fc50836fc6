// The two text files that describe a stadium's light: the irradiance file (.irr) and the light-set file
// (.ini). `forge light` writes them, and the stadium lighting (stadium_lighting.h) reads them.
#pragma once

#include "qvgl/model/irradiance.h"

#include <string>
#include <string_view>

inline constexpr std::size_t kLightZonesAcross = 2, kLightZonesAlong = 3;

struct IrradianceFile
{
    // The light at six points of the pitch: (x0, z0), (x0, z1), (x0, z2), (x1, z0), (x1, z1), (x1, z2).
    std::array<IrradianceBlock, kLightZonesAcross* kLightZonesAlong> zoneBlocks = {};
    IrradianceBlock baseBlock = {}; // only w is used: the rim light, for a normal in view space
    float x0 = -2200, x1 = 2200, z0 = -3000, z1 = 0, z2 = 3000;

    // The brightness follows the camera's height: Low up to the height LowPos, High from HighPos on.
    float irradMultiplierLow = 1, irradMultiplierHigh = 1;
    float irradMultiplierLowPos = 0, irradMultiplierHighPos = 0;

    float shadowToneDown = 1;  // the share of the light that full shade replaces by `shadowScale`
    Vector3 shadowScale;       // red, green, blue
    float rimShadowBias = 0;   // the share of the rim light that stays in any shade
    float irradianceScale = 1; // the strength to pass to SGR_setModelLight
};

// Returns false if the text ends early; what was read up to there is kept. A value that cannot be read leaves
// its field unchanged.
bool IRRAD_readFile(std::string_view text, IrradianceFile& file);
std::string IRRAD_writeFile(const IrradianceFile& file);

struct StadiumLightSet
{
    std::array<Vector3, 3> directions; // towards the key, fill and back light, of length 1
    std::array<Vector3, 4> colours;    // red, green, blue of these three and of the ambient light
};
using StadiumLightSets = std::array<StadiumLightSet, 2>; // for the shade, and for the open pitch

// A key that the text lacks leaves its value unchanged.
void LIGHTS_readSets(std::string_view text, StadiumLightSets& sets);
std::string LIGHTS_writeSets(const StadiumLightSets& sets);

// By light code (match_setup.h): the letters in the name of the light-set file, and the name that people use.
struct LightName
{
    const char *letters, *name;
};
inline constexpr LightName kLightNames[] = {{"od", "overcast"}, {"sd", "sun"},    {"rd", "rain"},
                                            {"cn", "night"},    {"ss", "sunset"}, {"rn", "night_rain"}};
