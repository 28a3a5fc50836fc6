// The particle effects of a stadium, as its archive Effects/fxNN.big holds them: one tagged tree (ugroup.h)
// for each effect, and the page "tpage00.fsh" with the pictures that all of them show. tools/forge/effects
// writes the archives, and render/effects reads them.
//
//     (root)
//       PART
//         WRLD   EffectPlace
//         MESH   the number of emission points (a float), then the points
//         LY
//           DA   EffectLayer
#pragma once

#include "system/matrix.h"
#include "system/ugroup.h"

#include <array>
#include <cstddef>
#include <cstdint>

inline constexpr std::uint32_t kEffectGroupId = UGROUP_id("PART"), kEffectPlaceId = UGROUP_id("WRLD"),
                               kEffectPointsId = UGROUP_id("MESH"), kEffectLayerGroupId = UGROUP_id("LY"),
                               kEffectLayerId = UGROUP_id("DA");

inline constexpr std::string_view kEffectPage = "tpage00.fsh", kEffectEnding = ".vxi";
// Effects are recognised by their names.
inline constexpr std::string_view kLampEffect = "fx_stadium", kHazeEffect = "fx_atmos",
                                  kFlashEffect = "fx_flash", kFlareEffect = "fx_flare",
                                  kFlareGlowEffect = "fx_glow",
                                  kRainLightEffect = "fx_stadium_light.fx_rain.vxi";
inline constexpr std::string_view kSplashEffects[] = {"fx_BIG_BALLsplash.fx_BALLsplash.vxi",
                                                      "fx_BIG_BALLsplash.fx_BALLsplashSpray.vxi"};
inline constexpr std::string_view kFlareColours[] = {"fx_flare_white", "fx_flare_red", "fx_flare_blue"};
// The game enlarges all lengths of these two.
inline constexpr float kRainLightEnlargement = 10, kFlashEnlargement = 3;

struct EffectPlace
{
    static constexpr float kUnits = 100; // the matrix's translation is in hundredths of a unit

    std::array<float, 3> unused;
    std::array<float, 3> angles; // radians about x, y and z; flashes and flares read them
    Matrix44 matrix;
};
static_assert(sizeof(EffectPlace) == 88);

// Which slot draws the effect (match_particles.cpp lists them).
enum class EffectType : std::int32_t
{
    lamp,
    nearGlow,
    overlay,
    solid,
    haze,
    stillGlow,
    flare,
    flash
};

// What the particles of an effect look like and how they move. varied(x, v) is x times a random factor
// between 1 - v and 1 + v.
struct EffectLayer
{
    enum Flag : std::uint32_t
    {
        kRandomFrame = 0x2,
        kAlongPitch = 0x8, // the view factors look along the pitch, not along the camera's view
        kBurst = 0x20,     // emits all particles at once; made only when something triggers the effect
        kOneAtATime = 0x80 // one particle a step
    };
    struct ColourKey
    {
        float time;
        std::uint32_t colour; // 0xAABBGGRR
    };
    struct Frame
    {
        float u, v, side; // a square of the page
    };

    std::uint32_t flags;
    float life;     // seconds
    float duration; // steps in which it emits; 0 is for ever
    float speed;    // units a second, upwards
    std::array<float, 3> acceleration;
    float spreadZ, spreadX;        // degrees by which the direction leaves the vertical
    float size, endSize;           // four times the half diagonal of the square that is drawn
    float rotation, rotationSpeed; // 255 is one turn
    EffectType type;
    std::int32_t count; // particles alive at a time
    std::int32_t keyCount;
    std::array<ColourKey, 10> keys; // the first colour is that of birth, the second that of death
    float lifeVariance, speedVariance, rotationSpeedVariance, colourVariance, rotationVariance, windVariance;
    std::array<float, 3> jitter; // units by which a particle starts off its emission point
    float probability;           // that a particle is emitted at all
    // Particles are larger and more the more the camera looks at the emitter.
    float extraSize, extraSizeFrom, extraCount, extraCountFrom;
    std::int32_t frameCount;
    std::array<Frame, 5> frames;
    std::array<float, 3> wind; // a further acceleration
    std::uint8_t isWindy;
    std::array<std::uint8_t, 3> gap;
};
static_assert(sizeof(EffectLayer) == 280 && offsetof(EffectLayer, keys) == 64 &&
              offsetof(EffectLayer, lifeVariance) == 144 && offsetof(EffectLayer, probability) == 180 &&
              offsetof(EffectLayer, frames) == 204 && offsetof(EffectLayer, isWindy) == 276);
