// The light in which people, the ball, flags and the trophy stand. It is loaded with the scene, from files
// chosen by the stadium and the light code of the match set-up. Render modules ask it for the light at a
// position in every frame:
//
//     SGR_setModelLight(set, LIGHTS_applyToModel(gStadiumLighting, position),
//                       gStadiumLighting.irradianceScale);
#pragma once

#include "render/format/light_files.h"

#include <vector>

// Where the stadium shades the pitch. Columns run from the first corner flag's z to -z. Rows run along +x and
// reach kCoverageMargin beyond both touch lines. The darkest pixels are full shade, and the brightest none.
struct CoverageMap
{
    int width = 0, height = 0;
    std::vector<std::uint8_t> pixels; // empty if there is no map
    std::uint8_t minimum = 255, maximum = 0;
};
inline constexpr float kCoverageMargin = 300; // units

struct LightingRecord : IrradianceFile
{
    LightingRecord(); // with the default light

    IrradianceBlock resultBlock = {};
    bool locked = false; // the result is pinned; whoever called IRRAD_setBlock clears this
    StadiumLightSets lightSets;
    CoverageMap coverage;
};
inline LightingRecord gStadiumLighting;

// Returns the camera's height, or nothing while the camera is off. The render driver fills it for a match.
inline std::optional<float> (*gCameraHeightHook)() = nullptr;

inline void LIGHTS_init(LightingRecord& record)
{
    record = {};
}
void LIGHTS_setDefaults(LightingRecord& record); // of the zone blocks and the light sets

// Sets the defaults and asks the loader for the three files. The record must live until they have arrived.
void LIGHTS_loadStadiumLighting(LightingRecord& record);
void LIGHTS_releaseCoverage(LightingRecord& record);

// Returns how far the position lies in the stadium's shade, from 0 to 1. It is 0 without a map, with a map of
// one even colour, and until the corner flags are placed.
float LIGHTS_getCoverage(Vector3 position, const LightingRecord& record);

// Returns the light at the position, for normals in world space. The view matrix must be set, since the rim
// light follows it. Also hands the light sets to the models that have light blocks.
const IrradianceBlock& LIGHTS_applyToModel(LightingRecord& record, Vector3 position);

// For cut-scenes: pins the result of LIGHTS_applyToModel, and returns the light at the centre spot.
void IRRAD_setBlock(const IrradianceBlock& block, LightingRecord& record);
IrradianceBlock IRRAD_getBlock(LightingRecord& record);
