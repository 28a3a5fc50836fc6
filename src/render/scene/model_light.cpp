/*
 * Chooses how a scene model is lit when it is loaded, and writes the light into the model's own
 * data before it is drawn. SGR_findModelLight stores the kind of lighting and the block it found
 * in the scene model, and SGR_applyModelLight acts on them at each draw, so the first must have
 * run before the second. Models with a light block share one working table, whose colours are
 * blended anew for each model's position. Baked models are lit once, until
 * SGR_clearDynamicInstances has them lit again.
 */
#include "render/scene/model_light.h"

#include "qvgl/model/prelight.h"
#include "render/frame/overlays.h"
#include "render/scene/stadium_lighting.h"

namespace
{

using QVGL::DirectionalLights;
using SGR::IrradianceKind;
using SGR::LightingKind;

// A light's direction is read down a column: the first is (0.98058, 0.19612, 0), which has length
// 1, as do the other two.
constexpr DirectionalLights kDefaultLights = {
    .x = {0.98058f, -0.73934f, 0},
    .y = {0.19612f, 0.67333f, 0.59849f},
    .z = {0, 0, 0.80113f},
    .colours = {{{1, 0.93f, 0.81f, 1}, {0.36f, 0.33f, 0.32f, 1}, {0.5f, 0.46f, 0.42f, 1}}},
    .ambient = {0.2f, 0.2f, 0.2f, 1}};

// The values of a model's "ComputationIndex", which selects the slot of its render methods.
constexpr std::int16_t kComputedLightSlot = 1, kBakedLightSlot = 2;

using LightColours = std::array<QVGL::Colour4f, DirectionalLights::kCount + 1>; // the ambient colour last

// Shared by the models that have a light block: the colours hold for one model only, and are
// copied into its block before the next blend overwrites them.
DirectionalLights s_lightTable = kDefaultLights;
std::array<LightColours, 2> s_lightSets; // by LightSet
bool s_marksComputationIndex = true;

const ShellStep kStartLights(RendererStart::lights, "default lights", SGR_initDefaultLights);
const QVGL::DeviceMember kBakeAgain(QVGL::DevicePlace::renderMethods,
                                    {.afterReset = SGR_clearDynamicInstances});

// The search is case-sensitive, and the order of the tests matters: "HUDBall" also contains
// "Ball", so it has to be recognised before the plain balls are.
IrradianceKind irradianceKindOf(std::string_view name)
{
    const auto has = [&](std::string_view word) { return name.find(word) != name.npos; };
    if (has("HUD") && has("Ball"))
        return IrradianceKind::hudBall;
    if (has("ball") || has("Ball"))
        return IrradianceKind::ball;
    return has("head") || has("model60") ? IrradianceKind::head : IrradianceKind::plain;
}

const ModelSymbol* findLightBlock(const SGR::SceneModel& model, std::string_view type, const char* shownType)
{
    const std::span<const ModelSymbol> blocks = model.model->FindSymbols(type);
    for (std::size_t i = 1; i < blocks.size(); ++i)
        SGR_print("warning: more then one %s in model '%.3s', using first one only\n", shownType,
                  model.name.c_str());
    return blocks.empty() ? nullptr : blocks.data();
}

void selectMethodSlot(const Model& model, std::int16_t slot)
{
    for (const ModelSymbol& symbol : model.FindSymbols("ComputationIndex"))
        for (QVGL::SlotSelector& selector : symbol.items<QVGL::SlotSelector>())
            selector.slot = std::min(slot, selector.highestSlot);
}

// Coverage 0 gives the lit colour and 1 the shaded one. With 0.8 lit, 0.4 shaded and a coverage of
// 0.25, a channel becomes 0.7.
void blendLightSets(Vector3 position)
{
    const float coverage = LIGHTS_getCoverage(position, gStadiumLighting);
    for (std::size_t i = 0; i < DirectionalLights::kCount; ++i)
    {
        const QVGL::Colour4f& lit = s_lightSets[std::size_t(LightSet::lit)][i];
        const QVGL::Colour4f& shaded = s_lightSets[std::size_t(LightSet::shaded)][i];
        s_lightTable.colours[i] = {std::lerp(lit.r, shaded.r, coverage), std::lerp(lit.g, shaded.g, coverage),
                                   std::lerp(lit.b, shaded.b, coverage), 1};
    }
}

IrradianceBlock withStrength(const IrradianceBlock& block, IrradianceKind kind, float strength)
{
    constexpr float kHudBallLight = 0.75f;
    constexpr std::uint32_t kAllChannels = 0xFFFFFFFF;
    // A HUD ball ignores both the set's coefficients and the strength, so it looks the same in any
    // stadium light.
    if (kind == IrradianceKind::hudBall)
        return {{{kHudBallLight, kHudBallLight, kHudBallLight, 0}}};
    IrradianceBlock result = block;
    if (kind != IrradianceKind::plain)
        IRRAD_scaleBlock(result, strength, kAllChannels);
    // What the scaling took away is added back as white. A coefficient of 0.5 at strength 0.6 is
    // scaled to 0.3, and 0.4 is added, which gives 0.7. The fourth component is taken from the
    // unscaled block.
    if (kind == IrradianceKind::head) // blends towards an even white light, not towards darkness
        result[0] = {result[0].x + 1 - strength, result[0].y + 1 - strength, result[0].z + 1 - strength,
                     block[0].w};
    return result;
}

// A ball spins, so the light that is baked into it must be the same from all sides.
DirectionalLights evenBallLight()
{
    // Starts from the ambient colour, which is the entry after the last light, and adds a third of
    // each light. With the default colours, red comes to 0.2 + (1 + 0.36 + 0.5) / 3 = 0.82. The
    // result has only an ambient colour; its directional colours stay zero.
    QVGL::Colour4f sum = QVGL::GetColourEntry(s_lightTable, DirectionalLights::kCount);
    for (std::size_t i = 0; i < DirectionalLights::kCount; ++i)
        sum.AddClamped(
            QVGL::ScaleColour(1.0f / DirectionalLights::kCount, QVGL::GetColourEntry(s_lightTable, i)));
    return {.x = {1}, .y = {0, 1}, .z = {0, 0, 1}, .ambient = {sum.r, sum.g, sum.b, sum.a}};
}

} // namespace

void SGR_setModelLight(SGR::ModelSet& set, const IrradianceBlock& coefficients, float strength)
{
    set.irradiance = coefficients;
    set.irradianceStrength = strength;
}

void SGR_storeLight(LightSet set, int slot, QVGL::Colour4f colour)
{
    // A negative slot turns into a huge number in the cast, so it too ends up at the ambient entry
    // and not in front of the array.
    s_lightSets[std::size_t(set)][std::min(std::size_t(slot), DirectionalLights::kCount)] = colour;
}

void SGR_initDefaultLights()
{
    s_lightTable = kDefaultLights;
    // Both sets get the same colours, so until others are stored the blend gives the default
    // lights at any coverage.
    for (LightColours& colours : s_lightSets)
        for (std::size_t i = 0; i < colours.size(); ++i)
            colours[i] = QVGL::GetColourEntry(kDefaultLights, i);
}

void SGR_setComputationIndexSwitch(bool on)
{
    s_marksComputationIndex = on;
}

void SGR_findModelLight(SGR::SceneModel& model)
{
    model.irradianceKind = irradianceKindOf(model.name);
    model.lighting = LightingKind::unlit;
    model.lightIsBaked = false;
    // Cleared before the early return, because a reloaded model arrives with a pointer that
    // belongs to its former file.
    model.lightBlock = nullptr;
    if (!model.model)
        return;
    if (s_marksComputationIndex)
        selectMethodSlot(*model.model, kComputedLightSlot);

    // If either condition fails, the model is treated as if it had no irradiance block, and its
    // light block is tried next.
    if (SGR_getAdapter().programmable && !SGR_isIrradianceDisabled())
        model.lightBlock = findLightBlock(model, "IrradLight::IrradBlock", "IrradBlock");
    if (model.lightBlock)
    {
        model.lighting = LightingKind::irradiance;
        return;
    }
    model.lightBlock = findLightBlock(model, "Light", "LightBlock");
    if (!model.lightBlock)
        return;
    model.lighting = LightingKind::lightBlock;
    // Baking depends on this switch alone. On an adapter that is not programmable, a model still
    // takes its light block at each draw as long as irradiance is not disabled.
    if (SGR_isIrradianceDisabled())
    {
        model.lighting =
            model.name.starts_with("Ball_") ? LightingKind::bakedBallLights : LightingKind::bakedLights;
        // Replaces the slot chosen above, and does so even if the computation index switch is off.
        selectMethodSlot(*model.model, kBakedLightSlot);
    }
}

void SGR_applyModelLight(SGR::ModelSet& set, SGR::SceneModel& model)
{
    const Matrix44& world = model.model->matrix;
    switch (model.lighting)
    {
    case LightingKind::unlit:
        break;
    case LightingKind::lightBlock:
        // The fourth row holds the position. SGR_drawModelSetPass must have copied the model's
        // transform into the matrix by now, or the coverage would be that of an earlier place.
        blendLightSets({world[3][0], world[3][1], world[3][2]});
        std::ranges::fill(model.lightBlock->items<DirectionalLights>(), s_lightTable);
        break;
    case LightingKind::irradiance:
        std::ranges::fill(model.lightBlock->items<IrradianceBlock>(),
                          withStrength(set.irradiance, model.irradianceKind, set.irradianceStrength));
        break;
    case LightingKind::bakedLights:
    case LightingKind::bakedBallLights:
        // The flag is set in the same step as it is tested, so later draws leave the vertex
        // colours as they are.
        if (!std::exchange(model.lightIsBaked, true))
            QVGL::PrelightScene(*model.model,
                                model.lighting == LightingKind::bakedLights ? s_lightTable : evenBallLight());
        break;
    }
}

void SGR_clearDynamicInstances()
{
    for (SGR::ModelSet& set : SGR_getModelSets())
        for (const auto& model : set.models)
            model->lightIsBaked = false;
}
