// The one record of a match's appearance: stadium, light, kits, the 25 people, crowd, pitch and ball. It is
// filled at match entry and refreshed in every frame. Scene files name its fields (binding_table.h), and the
// render modules read it. Its layout is shared with the scene files: the gaps stay zero.
//
// Fields that scenes can name are 32 bits wide and show their kind by a prefix: n or i for a number, b for a
// flag that is 0 or 1, f for a float.
#pragma once

#include "render/debug_camera.h"

#include <array>
#include <cstddef>
#include <cstdint>

template<std::size_t bytes>
using SetupGap = std::array<std::byte, bytes>;

inline constexpr int kScenePeople = 25; // 0 to 10 home, 11 to 21 away, 22 the referee, 23 and 24 the linesmen
inline constexpr int kScenePoseBones = 51;
inline constexpr int kShadowLights = 4;

enum class LightCode : std::int32_t
{
    overcast,
    sun,
    rain,
    night,
    sunset,
    nightRain
};

enum class SceneKitIndex : std::int32_t
{
    home,
    homeKeeper,
    away,
    awayKeeper,
    officials
};

// The projected sizes, in pixels per unit, at which a level of detail is shown.
struct DetailRange
{
    float fNear = 0; // the upper bound; negative for none
    float fFar = 0;  // the lower bound

    friend bool operator==(DetailRange, DetailRange) = default;
};

struct SceneKit
{
    SetupGap<24> gap0;
    // Indices into the kit colour table.
    std::int32_t jerseyColours[3], numberColour, nameColour, shortColours[3], shortNumberColour,
        sockColours[2];
    std::int32_t kitID;
    std::int32_t transitionId; // the team's logo for screen transitions; 0 for none
    std::int32_t renderingKit; // the kit type in use
    std::int32_t nDryWet, hasWetKit;
    std::int32_t crowdKitID;
    std::int32_t collarType;
    std::uint8_t flags[4];
    std::int32_t font;
    std::int32_t numberPlacementFront, numberPlacementBack, namePlacement, shortNumberPlacement;
    float shortNumberX, shortNumberY; // as fractions of the texture
    std::int32_t shortNumberFontSize, jerseyFontSize, jerseyDoubleDigitFontSize;
};
static_assert(sizeof(SceneKit) == 140 && offsetof(SceneKit, kitID) == 68 && offsetof(SceneKit, font) == 100);

struct ScenePlayer
{
    Matrix44 transform;
    Matrix44 pose[kScenePoseBones]; // skinning matrices
    Matrix44 shadowTransform[kShadowLights];
    std::int32_t posed; // whether the pose was evaluated in this frame
    Vector3 position, feet[2];
    SetupGap<4> gap0;
    std::int32_t bDrawShadow[kShadowLights];
    SetupGap<4> gap1;

    std::int32_t bGlovesEnabled, bHandsEnabled;
    std::int32_t bSleeveShortCaptain, bSleeveShortLeft, bSleeveShortRight;
    std::int32_t bSleeveLongCaptain, bSleeveLongLeft, bSleeveLongRight;
    std::int32_t numberOnBack, numberOnFront, numberOnShorts[2], nameOnBack[2];
    std::int32_t bRedCardLeft, bRedCardRight, bYellowCardLeft, bYellowCardRight;
    std::int32_t collarType, bVCollar, bSCollar, bSCollar2, bRCollar, bSRCollar, bSRCollar2, bPCollar;
    std::int32_t sockType, bSSocks, bHiSocks, bLoSocks, bSSocks_Slim, bHSocks_Slim, bLoSocks_Slim;
    std::int32_t bAccsBraceletL, bAccsBraceletR, bAccsEarringL, bAccsEarringR, bAccsFingertapeL,
        bAccsFingertapeR, bAccsGoggles, bAccsHeadband, bAccsKneesockL, bAccsKneesockR, bAccsNecklace,
        bAccsWristtapeL, bAccsWristtapeR, bAccsAnklesock;
    std::int32_t bFlagLeft, bFlagRight; // the hand in which a linesman holds his flag
    SetupGap<4> gap2;
    std::uint32_t kitDirt[8];
    std::int32_t iRenderingKit, iCrowdKit, iCleatID, nAccsColour;
    SetupGap<4> gap3;

    std::int32_t bOnField;
    std::int32_t dirty; // 1 asks for the appearance to be rebuilt
    char16_t jerseyText[4];
    char shortName[64], fullName[64]; // UTF-8, terminated
    std::int32_t nJerseyNumber, playerId;
    SetupGap<4> gap4;
    std::int32_t isKeeper;
    SetupGap<4> gap5;
    std::int32_t nHeadTypeID, nHairTypeHiDetID, nHairTypeID, nHairTextureID, nHairColourID,
        nFacialHairStyleID;
    SetupGap<8> gap6;
    float heightScale;
    SetupGap<8> gap7;
    std::int32_t centimetres, kilograms;
    std::int32_t side; // 0 home, 1 away, 2 officials
    std::int32_t indexInSide;
    SceneKitIndex kit;
    SetupGap<4> gap8;
    std::int32_t drawn; // whether the person was on screen in this frame
    SetupGap<8> gap9;
};
static_assert(sizeof(ScenePlayer) == 4144 && offsetof(ScenePlayer, position) == 3588 &&
              offsetof(ScenePlayer, bDrawShadow) == 3628 && offsetof(ScenePlayer, bRedCardLeft) == 3704 &&
              offsetof(ScenePlayer, bAccsBraceletL) == 3780 && offsetof(ScenePlayer, kitDirt) == 3848 &&
              offsetof(ScenePlayer, bOnField) == 3900 && offsetof(ScenePlayer, nJerseyNumber) == 4044 &&
              offsetof(ScenePlayer, nHeadTypeID) == 4064 && offsetof(ScenePlayer, heightScale) == 4096 &&
              offsetof(ScenePlayer, side) == 4116 && offsetof(ScenePlayer, drawn) == 4132);

struct SceneLighting
{
    std::int32_t shadowLightCount; // 0 to 4
    SetupGap<20> gap0;
    Vector4 shadowColour[kShadowLights];
    SetupGap<64> gap1;
    Vector3 shadowLights[kShadowLights]; // directions by day, positions at night
    SetupGap<104> gap2;
    struct
    {
        Matrix44 transform;
        SetupGap<16> gap;
        std::int32_t bActive;
    } lightTuneSphere;
    SetupGap<12> gap3;
};

// What all 25 people have in common.
struct SceneAllPlayers
{
    std::int32_t nPS2KValue;
    DetailRange high, medium, low, superLow, headHigh, headMedium, headLow, shadowHigh, shadowLow;
    std::uint8_t setUpComplete, linesmenShown, refereeShown, gap;
    std::int32_t nHighLOD;
};

struct SceneBall
{
    Matrix44 transform, transformHUD, shadowTransform[kShadowLights];
    std::int32_t bDrawShadow[kShadowLights];
    std::int32_t nWhichBall;
    DetailRange high, low;
    Vector3 position;
    SetupGap<24> gap;
    std::int32_t bEnableHUD, bEnable;
};

// Arrays of two are indexed by the side, home first.
struct SceneStadium
{
    Matrix44 skytransform;
    std::int32_t nSkyEnable, nPitchDetailEnable, nPitchShadowEnable, nTrackEnable, nCrowdNetsEnable,
        nCrowdEnable, nSLEEnable;
    std::int32_t nWhichStadium, nWhichBigFile;
    SetupGap<4> gap0;
    float fLightInterpolation0;
    SetupGap<12> gap1;
    float fLightInterpolation1;
    SetupGap<12> gap2;
    std::int32_t nPS2KValue;
    std::int32_t nBanner[2];
    SetupGap<4> gap3;
    std::int32_t nBannerColour[2][2];
    SetupGap<8> gap4;
    std::int32_t nBannerAssignment[2][8]; // texture codes of three banners, three flags and two logos
    SetupGap<32> gap5;
    std::int32_t bPitchLineEnable, bCornerFlagsEnable;
    SetupGap<8> gap6;
};

struct SceneCrowd
{
    struct Group
    {
        std::int32_t nColour, nSeatColour, nCrowdColourWarm, nAttendance;
        std::int32_t nAnimationFrame[4]; // texture codes
    };
    SetupGap<8> gap;
    Group group[2];
};

struct SceneCornerFlag
{
    Matrix44 transform;
    Vector4 position;
    std::int32_t nAnimationFrame; // a texture code
    SetupGap<12> gap;
};

struct SceneNet
{
    Matrix44 transform;
    SetupGap<32> gap0;
    std::int32_t bEnable, nModel, k;
    SetupGap<4> gap1;
};

// The flags that spectators wave.
struct SceneSmallFlags
{
    struct Flag
    {
        Matrix44 transform;
        Vector4 position;
        Vector3 rotation; // degrees
        float reserved[5];
        std::int32_t nWhichFlag; // the model, 1 or 2; 0 if the flag is not shown
        std::int32_t variant;    // of the waving, 0 to 2
        float light;
    };
    static constexpr int kFlagsOfSide = 15;

    Flag aFlag[2 * kFlagsOfSide]; // the home side's first
    SetupGap<5508> gap;
    std::int32_t renderFlags;
};

// What the HUD, the popups and the on-field indicators read.
struct ScenePresentation
{
    struct Team
    {
        char name[64]; // UTF-8, terminated
        std::int32_t goals;
    };
    std::int32_t timeShown, scoreShown;
    std::int32_t elapsedSeconds, stoppageSeconds;
    SetupGap<132> gap0;
    std::int32_t popupsAllowed;
    SetupGap<4> gap1;
    std::int32_t popupsOn;
    SetupGap<28> gap2;
    std::int32_t replayState, cameraState;
    SetupGap<20> gap3;
    std::int32_t indicatorsAllowed;
    Team teams[2];
};

struct ScenePitch
{
    Matrix44 detailtransform;
    std::int32_t nMowPattern, nDryWet, nLevelOfWear, nCondition, nPS2KValue;
    SetupGap<4> gap;
    float geometry[15]; // measures copied from the match's pitch
};

struct SceneTrophy
{
    std::int32_t bRender;
    SetupGap<12> gap;
    Matrix44 transform;
    std::int32_t nWhichTrophy;
};

struct MatchSceneSetup
{
    struct
    {
        std::int32_t nProductID;
    } general;
    std::int32_t isNight, isRaining;
    LightCode lightCode;
    SetupGap<8> gap0;
    std::int32_t personCount, playersOfSide[2];
    SetupGap<4> gap1;
    CameraPose camera;
    CameraLens lens;
    SetupGap<4> gap2;
    SceneLighting lighting;
    SceneKit kit[5]; // by SceneKitIndex
    SetupGap<4> gap3;
    ScenePlayer player[kScenePeople];
    SetupGap<12> gap4;
    SceneAllPlayers allplayers;
    SceneBall ball;
    SceneStadium stadium;
    SceneCrowd crowd;
    struct
    {
        std::int32_t nTextures;
    } adboard;
    SetupGap<4> gap5;
    SceneCornerFlag cornerFlags[4];
    SceneNet net[2];
    SceneSmallFlags smallFlags;
    SetupGap<20> gap6;
    ScenePresentation presentation;
    SetupGap<136> gap7;
    ScenePitch pitch;
    SetupGap<12> gap8;
    SceneTrophy trophy;
    SetupGap<44> gap9;
    std::uint8_t presentationFlags[4];
    SetupGap<28> gap11;
    std::int32_t one = 1, zero = 0;
    SetupGap<8> gap10;
};
static_assert(sizeof(MatchSceneSetup) == 116400 && std::is_trivially_copyable_v<MatchSceneSetup>);
static_assert(offsetof(MatchSceneSetup, camera) == 40 &&
              offsetof(MatchSceneSetup, lighting.shadowColour) == 104 &&
              offsetof(MatchSceneSetup, lighting.shadowLights) == 232 &&
              offsetof(MatchSceneSetup, lighting.lightTuneSphere.bActive) == 464 &&
              offsetof(MatchSceneSetup, kit) == 480 && offsetof(MatchSceneSetup, player) == 1184 &&
              offsetof(MatchSceneSetup, allplayers.high) == 104800 &&
              offsetof(MatchSceneSetup, ball.position) == 105300 &&
              offsetof(MatchSceneSetup, stadium.nWhichStadium) == 105436 &&
              offsetof(MatchSceneSetup, stadium.nBannerAssignment) == 105520 &&
              offsetof(MatchSceneSetup, crowd.group) == 105640 &&
              offsetof(MatchSceneSetup, cornerFlags) == 105712 && offsetof(MatchSceneSetup, net) == 106096 &&
              offsetof(MatchSceneSetup, smallFlags) == 106320 &&
              offsetof(MatchSceneSetup, presentation) == 115572 &&
              offsetof(MatchSceneSetup, presentation.teams) == 115792 &&
              offsetof(MatchSceneSetup, pitch.geometry) == 116152 &&
              offsetof(MatchSceneSetup, trophy.nWhichTrophy) == 116304 &&
              offsetof(MatchSceneSetup, one) == 116384);

inline MatchSceneSetup gMatchSetup = {};
