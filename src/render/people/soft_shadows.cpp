#include "render/people/soft_shadows.h"

#include "file/loader.h"
#include "render/format/binding_table.h"
#include "render/format/shadow_file.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/match/kits.h"
#include "render/match/scene_update.h"
#include "render/people/player_module.h"
#include "render/scene/draw_arrays.h"
#include "render/scene/model_textures.h"
#include "system/memory.h"
#include "system/settings.h"

namespace
{

// Everybody and the ball can have a soft shadow from each light, and a spot under each foot.
constexpr std::size_t kMostShadowQuads = (kScenePeople + 1) * (ShadowFile::kLights + 2), kQuadVertices = 6;
constexpr int kCornerOfVertex[kQuadVertices] = {0, 1, 2, 1, 2, 3};

// Allocated in the memory region, since a draw array refers to its vertices by 32-bit references.
struct ShadowVertices
{
    std::array<Vector4, kMostShadowQuads * kQuadVertices> positions, uvs;
    std::array<std::uint32_t, kMostShadowQuads * kQuadVertices> colours;
};

struct SoftShadows
{
    ShadowFile file;
    int softCount = 0; // as the render configuration leaves it
    bool footShadows = false;

    ShadowVertices* vertices = nullptr;
    SGRDA::DrawArray* array = nullptr;
    std::size_t quads = 0;
    std::array<float, kScenePeople> variation = {}; // 0 to 1: how much fainter a person's shadow is
};
SoftShadows s_shadows;

void addShadowQuad(const QuadCorners<Vector3>& corners, float alpha)
{
    const std::uint32_t colour = std::uint32_t(std::min(std::max(0.0f, alpha), 255.0f)) << 24 | 0xFFFFFF;
    for (std::size_t vertex = s_shadows.quads++ * kQuadVertices; const int corner : kCornerOfVertex)
    {
        s_shadows.vertices->positions[vertex] = {corners[corner].x, 0, corners[corner].z, 1};
        s_shadows.vertices->colours[vertex++] = colour;
    }
}

float within(ShadowFile::Range range, float share)
{
    return std::lerp(range.least, range.most, share);
}

void addSoftShadow(const ShadowFile::Soft& soft, Vector3 base, float height, float variation)
{
    constexpr float kOverhang = 0.1f, kHalfWidthOfLength = 0.33802816f, kShortest = 1e-3f;
    constexpr float kFarLight = 60000, kFadingOfFarLight = 0.3f, kFadingOfVariation = 0.25f;
    const Vector3 light = soft.light;
    if (light.y - (base.y + height) < 1) // the shadow would not reach the ground
        return;
    const auto onGround = [&](Vector3 point)
    { return light + (point - light) * (light.y / (light.y - point.y)); };
    const Vector3 start = onGround(base), way = onGround(base + Vector3{0, height, 0}) - start;
    const float length = VEC3_length({way.x, 0, way.z});
    if (!(length > kShortest))
        return;
    const Vector3 overhang = way * kOverhang;
    const Vector3 aside =
        Vector3{-way.z, 0, way.x} * ((1 + 2 * kOverhang) * soft.widthFactor * kHalfWidthOfLength);
    const Vector3 near = start - overhang,
                  far = start + Vector3{way.x, 0, way.z * soft.lengthFactor} + overhang;

    const float stretch = std::min(length / (2 * height), 1.0f);
    const float remoteness =
        std::min(std::abs(std::trunc(light.z - base.z + light.x - base.x)) / kFarLight, 1.0f);
    addShadowQuad({near + aside, near - aside, far + aside, far - aside},
                  (within(s_shadows.file.softAlpha, stretch) - kFadingOfFarLight * remoteness) *
                      (1 - kFadingOfVariation * variation) * soft.strength);
}

void addSoftShadows(Vector3 base, float height, float variation)
{
    for (const ShadowFile::Soft& soft :
         std::span(s_shadows.file.soft).first(std::size_t(s_shadows.softCount)))
        addSoftShadow(soft, base, height, variation);
}

void addFootShadow(Vector3 foot)
{
    const ShadowFile& file = s_shadows.file;
    const float range = file.footHeight.most - file.footHeight.least;
    const float lift = range > 0 ? std::clamp((foot.y - file.footHeight.least) / range, 0.0f, 1.0f) : 0;
    const float half = within(file.footSize, lift) / 2;
    addShadowQuad({foot + Vector3{-half, 0, -half}, foot + Vector3{half, 0, -half},
                   foot + Vector3{-half, 0, half}, foot + Vector3{half, 0, half}},
                  within(file.footAlpha, lift));
}

void RMSOFTSHADOW_init(SGR::ModelSet& set, void*)
{
    for (float& variation : s_shadows.variation)
        variation = float(gLooksRandom.next() % 101) / 100;
    ShadowVertices* const vertices = s_shadows.vertices = MEM_new<ShadowVertices>("SGSM::Soft shadows", 0);
    if (!vertices)
        return SGR_print("RMSOFTSHADOW_init - out of memory\n");
    for (std::size_t vertex = 0; vertex < vertices->uvs.size(); ++vertex)
    {
        const TexCoord corner = kWholeTexture[kCornerOfVertex[vertex % kQuadVertices]];
        vertices->uvs[vertex] = {corner.u, corner.v, 1, 1};
    }
    const SGRTEX::TextureSet* const textures = SGSM_getTextureSet(set, 0);
    s_shadows.array =
        SGRDA_createTextured(textures ? SGRTEX_getTexture(*textures, SGRTEX_code("soft")) : nullptr,
                             vertices->uvs, vertices->positions, vertices->colours);
    if (!s_shadows.array)
        return;
    SGRDA_setDepthWrite(*s_shadows.array, false);
    SGRDA_setAlphaTest(*s_shadows.array, false);
}

void RMSOFTSHADOW_render(SGR::ModelSet&, void*)
{
    constexpr float kUnitsPerCentimetre = 16 / 30.48f, kBallHeight = 16;
    constexpr int kUsualHeight = 178; // centimetres
    SGR_setScreenSpace(false);
    if (!s_shadows.array || s_shadows.softCount == 0 || !s_shadows.footShadows)
        return;
    SGRDA_beginBind(*s_shadows.array);
    s_shadows.quads = 0;
    for (int index = 0; index < kScenePeople; ++index)
    {
        const ScenePlayer& person = gMatchSetup.player[index];
        if (!person.drawn || !person.bOnField)
            continue;
        addSoftShadows(person.position,
                       float(person.centimetres ? person.centimetres : kUsualHeight) * kUnitsPerCentimetre,
                       s_shadows.variation[index]);
        if (RMPLAYER_getBodyDetail(index) <= BodyDetail::medium)
            std::ranges::for_each(person.feet, addFootShadow);
    }
    addSoftShadows(gMatchSetup.ball.position, kBallHeight, 0);
    addFootShadow(gMatchSetup.ball.position);
    SGRDA_endBind(*s_shadows.array);
    SGRDA_setPrimCount(*s_shadows.array, 2 * s_shadows.quads);
}

void RMSOFTSHADOW_purge(SGR::ModelSet&, void*)
{
    MEM_delete(std::exchange(s_shadows.vertices, nullptr));
    s_shadows.array = nullptr;
}

const SceneModule kSoftShadowModule({{"RMSOFTSHADOW_init", RMSOFTSHADOW_init},
                                     {"RMSOFTSHADOW_render", RMSOFTSHADOW_render},
                                     {"RMSOFTSHADOW_purge", RMSOFTSHADOW_purge}});

void useShadowFile(const std::string& name, void* data, std::size_t size)
{
    const bool complete = data && SHADOWFILE_read({static_cast<const char*>(data), size}, s_shadows.file);
    if (data)
        System::AsynchLoader::get().release(data);
    for (std::size_t light = 0; light < kShadowLights; ++light)
    {
        gMatchSetup.lighting.shadowColour[light] = s_shadows.file.hard[light].colour;
        gMatchSetup.lighting.shadowLights[light] = s_shadows.file.hard[light].light;
    }
    if (complete)
        RMSOFTSHADOW_applyConfig();
    else
        SGR_print("RMSOFTSHADOW_loadShadowFile - %s is missing or cut short\n", name.c_str());
}

} // namespace

void RMSOFTSHADOW_loadShadowFile()
{
    constexpr int kPriority = 10;
    System::AsynchLoader& loader = System::AsynchLoader::get();
    std::string name = "shad_" + std::to_string(gMatchSetup.stadium.nWhichStadium) + ".shd";
    if (!loader.fileExists(name))
        name = "shad_xx" + std::to_string(int(gMatchSetup.lightCode)) + ".shd";
    s_shadows.file.hardCount = s_shadows.file.softCount = s_shadows.file.footShadows = 1;
    RMSOFTSHADOW_applyConfig();
    loader.requestFile("Effects", name, kPriority, 0,
                       [name](void* data, std::size_t size, System::AsynchLoader::Handle)
                       { useShadowFile(name, data, size); });
}

void RMSOFTSHADOW_applyConfig()
{
    const ShadowFile& file = s_shadows.file;
    const auto choose = [](int hard, int soft, bool feet)
    {
        gMatchSetup.lighting.shadowLightCount = hard;
        s_shadows.softCount = soft;
        s_shadows.footShadows = feet;
    };
    const int most = std::max(file.hardCount, file.softCount);
    if (!VAR_getint("RMCONFIG_DATA/PLAYERSHADOW_ENABLED"))
        choose(0, 0, false);
    else if (VAR_getint("RMCONFIG_DATA/PLAYERSHADOW_USELOWENDSOFTSHADOWS"))
        choose(0, 1, true);
    else if (VAR_getint("RMCONFIG_DATA/PLAYERSHADOW_REPLACEHARDWITHSOFT"))
        choose(0, most, most > 0);
    else
        choose(file.hardCount, file.softCount, file.footShadows);
    RM_setShadowFlags();
}

bool RMSOFTSHADOW_hasFootShadows()
{
    return s_shadows.footShadows;
}

ShadowFade RMSOFTSHADOW_getFade()
{
    return {s_shadows.file.hard[0].toeAlpha, s_shadows.file.hard[0].fade};
}
