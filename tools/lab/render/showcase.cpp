#include "lab/render/showcase.h"

#include "file/files.h"
#include "render/frame/font_buffers.h"
#include "render/frame/projection.h"
#include "render/modules/field_drawing.h"
#include "render/scene/model_light.h"

namespace Lab
{

namespace
{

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
    const Vector3 lamps[] = {{0.9f, 0.6f, 0.3f}, {0.7f, 0.6f, 0.6f}};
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

} // namespace

Showcase::Showcase(const std::string& sceneFile)
{
    setVariables();
    const std::string image = FILE_readtext(sceneFile).value_or("");
    m_scene = SGSM_loadScene(std::as_bytes(std::span(image)), sceneFile);
    if (!m_scene)
        return;
    SGSM_initScene(*m_scene);
    constexpr float kJustBeforeTheStrike = 11; // frames
    if (SGR::ModelSet* set = SGR_findModelSet("fig"))
        poseFromBank(*set, "J_FAR_SHOT_0_RF", kJustBeforeTheStrike);
    for (std::size_t code = 0; code < m_lights.size(); ++code)
        m_lights[code] = loadLight(LightCode(code));
}

void Showcase::drawScene(float seconds) const
{
    constexpr float kSecondsPerTurn = 24;
    aimCamera({0, 55, 40}, 520, seconds / kSecondsPerTurn, 0.04f, 48);
    for (SGR::ModelSet& set : SGR_getModelSets())
    {
        // The spheres are tagged s1 to s6. Everything else stands in the sun.
        const std::size_t sphere = set.tag.size() == 2 ? std::size_t(set.tag[1] - '1') : m_lights.size();
        LightingRecord& light = m_lights[sphere < m_lights.size() ? sphere : std::size_t(LightCode::sun)];
        SGR_setModelLight(set, LIGHTS_applyToModel(light, {}), light.irradianceScale);
    }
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
    SGR_setImmediateMatrix({});
    RMDRAWONFIELD_depthWritesOff();
    SGR_setDepthTest(false);
    RMDRAWONFIELD_drawFrame({95, -110, 70, 70}, 5, 0xA0FFE040);
    RMDRAWONFIELD_endBatch();
    SGR_setDepthTest(true);
    for (std::size_t light = 0; light < std::size(kLightNames); ++light)
    {
        const Vector4 foot =
            SGR_projectToScreen(spherePosition(light) - Vector3{0, kSphereHeight, -kSphereHeight});
        const int width = RMFONTBUFFER_measureNarrowText(kDefaultFontSlot, kLightNames[light].name);
        RMFONTBUFFER_drawScreenText(kLightNames[light].name, kOpaqueWhite, int(foot.x) - width / 2,
                                    int(foot.y));
    }
    SGR_setScreenSpace(true);
    SGR_clearDepth();
    SGR_setTextureFilter(GpuFilter::linear);
    RMSCREENFX_drawTexturedQuad(kPageRect, kOpaqueWhite, SGRTEX_getTexture(*kit, SGRTEX_code("tp00")));
    RMFONTBUFFER_drawText(u"page tp00: three layers", kOpaqueWhite, kPageRect.x, kPageRect.y - 20);
}

} // namespace Lab
