/*
 * Keeps one shared set of screen effects, gScreenEffects, and draws from it at two points of the
 * picture. RMSCREENFX_requestParameters comes first: it writes the defaults of the light, and the
 * stadium's file, once loaded, replaces them line by line through RMSCREENFX_parseParameters.
 * RMSCREENFX_init then passes the fog to the renderer, finds the grain's texture and lets the
 * settings override the grain, so the file has to be in by then to count. The render functions
 * only read the result.
 */
#include "render/effects/screen_effects.h"

#include "file/loader.h"
#include "render/effects/match_particles.h"
#include "render/format/binding_table.h"
#include "render/format/text_lines.h"
#include "render/frame/projection.h"
#include "render/frame/screen_quads.h"
#include "render/match/kits.h"
#include "render/match/picture.h"
#include "render/scene/model_light.h"
#include "render/scene/model_textures.h"
#include "render/scene/stadium_lighting.h"
#include "system/memory.h"
#include "system/settings.h"

namespace
{

// Looked up again by each init. Null when the scene's set lacks it; the grain is then drawn as
// plain colour.
const SGRTEX::Texture* s_grainTexture = nullptr;

struct EffectsOfLight
{
    ScreenFxSettings fog;
    std::uint32_t grainColour;
};
// The code indexes the table unchecked, so a new light needs a row here. Code 4, for instance,
// takes the sun's fog with a grain of alpha 0x2D, or 45, where the other rows have 40.
const EffectsOfLight& effectsOf(LightCode light)
{
    constexpr ScreenFxSettings kOvercast = {108, 114, 128, {0.172f, 0.763f, 0.283f}, 0},
                               kSun = {102, 136, 220, {0.99f, 1, 0.065f}, 0},
                               kNight = {87, 117, 142, {0.969f, 1, 0.196f}, 0};
    static constexpr EffectsOfLight kEffects[] = {{kOvercast, 0x28BEBEBE}, {kSun, 0x28ABFFFF},
                                                  {kOvercast, 0x28BEBEBE}, {kNight, 0x28BEBEBE},
                                                  {kSun, 0x2D81BEBE},      {kNight, 0x28BEBEBE}};
    return kEffects[std::size_t(light)];
}

// Fills the screen with the texture, or with the colours alone.
void drawOverScreen(SHAPE* texture, const QuadCorners<std::uint32_t>& colours,
                    const QuadCorners<TexCoord>& coordinates)
{
    // Without depth test and depth writes the quad covers what is drawn so far and hides nothing
    // drawn later. Both are switched on afterwards, whatever they were before.
    SGR_setDepthWrite(false);
    SGR_setDepthTest(false);
    SGR_setImmediateMatrix({});
    RMSCREENFX_drawQuad({0, 0, SGR_getScreenWidth(), SGR_getScreenHeight()}, colours, texture, coordinates);
    SGR_setDepthWrite(true);
    SGR_setDepthTest(true);
}

// The grain jumps to another place in every picture.
void drawFilmGrain()
{
    constexpr int kFaintest = 8;
    constexpr float kRange = 32767;
    const auto& [enabled, colours, blend] = gScreenEffects.grain;
    if (!enabled)
        return;
    // With u = 0.5 and a repeat of 2.5 the screen spans 0.5 to 3 of the texture, which is why the
    // address mode must wrap.
    const float u = float(gLooksRandom.next()) / kRange, v = float(gLooksRandom.next()) / kRange;
    const float right = u + gScreenEffects.grainRepeat.u, bottom = v + gScreenEffects.grainRepeat.v;
    SGR_setBlendMode(blend);
    SGR_setTextureAddress(GpuAddress::wrap);
    SGR_setAlphaTest(true);
    SGR_setAlphaFunc(GpuCompare::greater);
    SGR_setAlphaRef(kFaintest);
    drawOverScreen(s_grainTexture ? s_grainTexture->shape : nullptr,
                   {colours[0], colours[0], colours[0], colours[0]},
                   {{{u, v}, {right, v}, {u, bottom}, {right, bottom}}});
}

void RMSCREENFX_init(SGR::ModelSet& set, void*)
{
    SGR_updateScreenFx(gScreenEffects.fog, gScreenEffects.fogEnabled);
    const SGRTEX::TextureSet* const textures = SGSM_getTextureSet(set, 0);
    s_grainTexture = textures ? SGRTEX_getTexture(*textures, SGRTEX_code("noiz")) : nullptr;
    if (!VAR_exists("FILM_GRAIN_ON"))
        return;
    ScreenLayer& grain = gScreenEffects.grain;
    grain.enabled = VAR_getint("FILM_GRAIN_ON");
    // Only the alpha changes: an amount of 64 turns 0x28BEBEBE into 0x40BEBEBE. The mask keeps the
    // low eight bits, so 256 gives 0.
    if (VAR_exists("FILM_GRAIN_AMOUNT"))
        grain.colours[0] =
            std::uint32_t(VAR_getint("FILM_GRAIN_AMOUNT") & 255) << 24 | (grain.colours[0] & 0xFFFFFF);
}

// The object's own model, the ball of the free-kick display, follows in screen space. It stands in the light
// of the real one.
void RMSCREENFX_render(SGR::ModelSet& set, void*)
{
    // The particles come before the switch to screen space, which is left on at the end for the
    // model that follows.
    RMPARTICLES_render(ParticlePass::foreground);
    SGR_setScreenSpace(true);
    drawFilmGrain();
    // The grain may have set another blend mode, or returned early and set none.
    SGR_setBlendMode(BlendMode::alpha);
    RM_hooks.placeAimMarker();
    if (gMatchSetup.ball.bEnableHUD) // nobody on the pitch may hide it
        SGR_clearDepth();
    SGR_setModelLight(set, LIGHTS_applyToModel(gStadiumLighting, gMatchSetup.ball.position),
                      gStadiumLighting.irradianceScale);
}

// Drawn between the sky and the stadium.
void RMSCREENFX_renderSkyFog(SGR::ModelSet&, void*)
{
    const auto& [enabled, colours, blend] = gScreenEffects.skyFog;
    if (!enabled || !gMatchSetup.isNight)
        return;
    SGR_setScreenSpace(true);
    SGR_setBlendMode(blend);
    drawOverScreen(nullptr, {colours[0], colours[0], colours[1], colours[1]}, kWholeTexture);
    SGR_setScreenSpace(false);
    SGR_setBlendMode(BlendMode::alpha);
}

const SceneModule kScreenEffects({{"RMSCREENFX_init", RMSCREENFX_init},
                                  {"RMSCREENFX_render", RMSCREENFX_render},
                                  {"RMSCREENFX_renderSkyFog", RMSCREENFX_renderSkyFog},
                                  {"RMSCREENFX_purge", SCENEBIND_doNothing}});

void parseLayer(const std::string& line, ScreenLayer& layer)
{
    int enabled, blend;
    std::array<int, 8> channels; // alpha, red, green and blue of both colours
    // The count is tested first, so blend is read only once it has been filled, and its range is
    // checked before it becomes an enum.
    if (std::sscanf(line.c_str(), "%d %d %d %d %d %d %d %d %d %d", &enabled, &channels[0], &channels[1],
                    &channels[2], &channels[3], &channels[4], &channels[5], &channels[6], &channels[7],
                    &blend) != 10 ||
        blend < 0 || blend > int(BlendMode::opaque))
        return;
    layer = {.enabled = enabled != 0, .blend = BlendMode(blend)};
    // Four channels are shifted into each colour: 40, 190, 190, 190 become 0x28BEBEBE.
    for (std::size_t i = 0; i < channels.size(); ++i)
        layer.colours[i / 4] = layer.colours[i / 4] << 8 | std::uint32_t(channels[i] & 255);
}

} // namespace

void RMSCREENFX_parseParameters(std::string_view text, ScreenEffects& effects)
{
    // The order of the lines is fixed. A line that fails to parse still uses up its place, and a
    // missing one reads as empty and changes nothing.
    TextLines lines(text);
    const std::string fogLine = lines.next().value_or("");
    ScreenFxSettings fog;
    if (int enabled; std::sscanf(fogLine.c_str(), "%d %d %d %d %f %f %f %d", &enabled, &fog.red, &fog.green,
                                 &fog.blue, &fog.values[0], &fog.values[1], &fog.values[2], &fog.mode) == 8)
    {
        effects.fogEnabled = enabled;
        effects.fog = fog;
    }
    parseLayer(lines.next().value_or(""), effects.grain);
    parseLayer(lines.next().value_or(""), effects.skyFog);
    const std::string repeatLine = lines.next().value_or("");
    if (TexCoord repeat; std::sscanf(repeatLine.c_str(), "%f %f", &repeat.u, &repeat.v) == 2)
        effects.grainRepeat = repeat;
}

void RMSCREENFX_requestParameters()
{
    constexpr int kPriority = 10;
    // The defaults go in before the request, as there may be no file and its contents may come
    // later. The fog stays off unless the file enables it.
    const EffectsOfLight& byLight = effectsOf(gMatchSetup.lightCode);
    gScreenEffects.fogEnabled = false;
    gScreenEffects.fog = byLight.fog;
    gScreenEffects.grain.colours[0] = byLight.grainColour;

    const std::string name = "scfx" + std::to_string(gMatchSetup.stadium.nWhichStadium) + ".txt";
    System::AsynchLoader& loader = System::AsynchLoader::get();
    if (loader.fileExists(name))
        loader.requestFile(
            "SGSM", name, kPriority, kMemTop,
            [](void* data, std::size_t size, System::AsynchLoader::Handle)
            {
                if (!data)
                    return;
                RMSCREENFX_parseParameters({static_cast<const char*>(data), size}, gScreenEffects);
                System::AsynchLoader::get().release(data);
            });
}
