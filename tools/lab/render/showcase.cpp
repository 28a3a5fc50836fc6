#include "lab/render/showcase.h"

#include "file/files.h"
#include "lab/motion/motion_play.h"
#include "render/frame/font_buffers.h"
#include "render/frame/projection.h"
#include "render/scene/model_light.h"
#include "render/scene/pose_buffers.h"
#include "system/angle.h"

namespace Lab
{

namespace
{

constexpr const char* kLightNames[] = {"overcast", "sun", "rain", "night", "sunset", "night rain"};
constexpr float kSphereHeight = 24;

ScenePlayer& figure()
{
    return gMatchSetup.player[0];
}

Vector3 spherePosition(std::size_t light)
{
    constexpr float kSpacing = 62;
    return {(float(light) - 2.5f) * kSpacing, kSphereHeight, 150};
}

// Flattens onto the ground along the direction towards a light, just above the grass.
Matrix44 shadowMatrix(Vector3 towardsLight)
{
    constexpr float kLift = 0.2f;
    return {{{1, 0, 0, 0},
             {-towardsLight.x / towardsLight.y, 0, -towardsLight.z / towardsLight.y, 0},
             {0, 0, 1, 0},
             {0, kLift, 0, 1}}};
}

void setVariables()
{
    gMatchSetup = {};
    figure().bOnField = 1;
    const Vector3 lamps[] = {{-0.9f, 0.7f, -0.25f}, {-0.75f, 0.7f, -0.55f}};
    for (std::size_t i = 0; i < std::size(lamps); ++i)
    {
        figure().bDrawShadow[i] = 1;
        figure().shadowTransform[i] = shadowMatrix(lamps[i]);
        gMatchSetup.lighting.shadowColour[i] = {0, 0, 0, 0.45f};
    }
    for (std::size_t light = 0; light < std::size(kLightNames); ++light)
        MAT4_translate(gMatchSetup.player[1 + light].transform, spherePosition(light));
    gMatchSetup.cornerFlags[0].nAnimationFrame = std::int32_t(SGRTEX_code("whit"));
}

void poseFigure(const SGR::ModelSet& set)
{
    constexpr float kJustBeforeTheStrike = 11; // frames
    MovePlayer moves;
    const Animation::Sequence* const shot =
        moves.ready() ? Animation::ANIM_findSequence("J_FAR_SHOT_0_RF") : nullptr;
    if (shot)
        SGR_poseToSkinning(set, moves.pose(*shot, kJustBeforeTheStrike), figure().pose);
}

void setCamera(float seconds)
{
    constexpr float kDistance = 470, kHeight = 190, kPitch = -0.36f, kRadiansPerTurn = 6.2831853f;
    const float heading = seconds / 24; // turns
    const SineCosine around = MATH_sincos(heading);
    SGR_setViewMatrix(DEBUGCAM_makeview(
        {{kDistance * around.sine, kHeight, kDistance * around.cosine}, heading * kRadiansPerTurn, kPitch}));
    SGR_setWidescreen(SGR_getScreenWidth() * 3 > SGR_getScreenHeight() * 4);
    SGR_setPerspective({50, 20, 5000});
}

} // namespace

Showcase::Showcase(const std::string& sceneFile)
{
    setVariables();
    const std::string image = FILE_readtext(sceneFile).value_or("");
    m_scene = SGSM_loadScene(std::as_bytes(std::span(image)), sceneFile);
    if (!m_scene)
        return;
    SGSM_initScene(*m_scene);
    if (const SGR::ModelSet* set = SGR_findModelSet("fig"))
        poseFigure(*set);
    for (SGR::ModelSet& set : SGR_getModelSets())
        SGR_setModelLight(set, {{{0.6f, 0.6f, 0.6f}, {}, {}, {}, {}, {}, {}, {}, {0.4f, 0.4f, 0.4f}}}, 1);
}

void Showcase::drawScene(float seconds) const
{
    setCamera(seconds);
    SGSM_refresh(*m_scene);
    SGSM_renderScene(*m_scene);
}

void Showcase::drawLabelsAndPage() const
{
    constexpr std::uint32_t kOpaqueWhite = 0xFFFFFFFF;
    constexpr ScreenRect kPageRect = {24, 44, 224, 224};
    const SGR::ModelSet* const set = SGR_findModelSet("fig");
    const SGRTEX::TextureSet* const kit = set ? SGSM_getTextureSet(*set, 0) : nullptr;
    if (!kit)
        return;
    for (std::size_t light = 0; light < std::size(kLightNames); ++light)
    {
        const Vector4 foot =
            SGR_projectToScreen(spherePosition(light) - Vector3{0, kSphereHeight, -kSphereHeight});
        const int width = RMFONTBUFFER_measureNarrowText(kDefaultFontSlot, kLightNames[light]);
        RMFONTBUFFER_drawScreenText(kLightNames[light], kOpaqueWhite, int(foot.x) - width / 2, int(foot.y));
    }
    SGR_setScreenSpace(true);
    SGR_clearDepth();
    SGR_setImmediateMatrix({});
    SGR_setTextureFilter(GpuFilter::linear);
    RMSCREENFX_drawTexturedQuad(kPageRect, kOpaqueWhite, SGRTEX_getTexture(*kit, SGRTEX_code("tp00")));
    RMFONTBUFFER_drawText(u"page tp00: three layers", kOpaqueWhite, kPageRect.x, kPageRect.y - 20);
}

} // namespace Lab
