#include "render/modules/stadium.h"

#include "match/core/match.h"
#include "render/format/binding_table.h"
#include "render/frame/configuration.h"
#include "render/frame/view_volume.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/modules/ad_boards.h"
#include "render/scene/model_set.h"
#include "system/settings.h"

namespace
{

enum class CullTag
{
    northEast,
    northWest,
    southEast,
    southWest,
    north,
    south,
    east,
    west,
    inMainView,
    always
};
constexpr std::string_view kCullSuffixes[] = {"NE_", "NW_", "SE_", "SW_", "N_", "S_", "E_", "W_", "L_", "X_"};

// Each group is tested by its own box, which is tighter than one box round all groups of a tag.
struct CulledGroup
{
    CullTag tag;
    ModelGroupState* state;
    Vector3 minimum, maximum;
};

struct StadiumModule
{
    std::vector<CulledGroup> groups;
    std::vector<Vector4*> litFactors, unlitFactors;
};
StadiumModule s_stadium;

std::optional<CullTag> cullTagOf(std::string_view name)
{
    constexpr std::string_view kPrefix = "STDCULL";
    if (const std::size_t at = name.find(kPrefix); at != name.npos)
        for (std::size_t tag = 0; tag < std::size(kCullSuffixes); ++tag)
            if (name.substr(at + kPrefix.size()).starts_with(kCullSuffixes[tag]))
                return CullTag(tag);
    return std::nullopt;
}

std::vector<Vector4*> findVectors(const Model& model, const std::string& name)
{
    std::vector<Vector4*> vectors;
    for (const ModelSymbol& symbol : model.FindSymbols("Coordinate4::" + name))
        for (Vector4& vector : symbol.items<Vector4>())
            vectors.push_back(&vector);
    return vectors;
}

void findCulledGroups(const Model& model)
{
    for (std::uint32_t group = 0; group < model.groupCount; ++group)
    {
        const std::string name = model.groupNames[group].get();
        const std::optional<CullTag> tag = cullTagOf(name);
        if (!tag)
            continue;
        const std::vector<Vector4*> box = findVectors(model, name + "::Bounds");
        const Vector4 low = box.size() == 2 ? *box[0] : model.boundsMin;
        const Vector4 high = box.size() == 2 ? *box[1] : model.boundsMax;
        s_stadium.groups.push_back(
            {*tag, &model.groupStates[1 + group], {low.x, low.y, low.z}, {high.x, high.y, high.z}});
    }
}

// The two lower qualities leave out the stands behind the main camera without testing them.
bool isHiddenFromMainCamera(CullTag tag)
{
    using enum CullTag;
    const RenderConfig config = RMCONFIG_getActive();
    if (tag == inMainView || (config != RenderConfig::low && config != RenderConfig::medium))
        return tag == inMainView;
    if (gPicture.style == CameraStyle::endToEnd)
        return tag == northEast || tag == southEast || tag == east;
    return tag == southEast || tag == southWest || tag == south;
}

void RMSTADIUM_init(SGR::ModelSet& set, void*)
{
    constexpr int kAlphaReference = 4;
    s_stadium = {};
    for (const auto& model : set.models)
    {
        if (!model->model)
            continue;
        if (model == set.models.front())
            RM_initAdBoards(*model->model);
        findCulledGroups(*model->model);
        std::ranges::copy(findVectors(*model->model, "LightMul0"), std::back_inserter(s_stadium.litFactors));
        std::ranges::copy(findVectors(*model->model, "LightMul1"),
                          std::back_inserter(s_stadium.unlitFactors));
        if (model->name.find("Shadow") != std::string::npos)
            SGR_setModelRenderState(*model, {BlendMode::alpha, GpuCompare::greaterOrEqual, kAlphaReference});
    }
    RMSTADIUM_switchCrowdNets();
    RMSTADIUM_setClearColour();
    RMSTADIUM_setLightLevel(1);
}

void RMSTADIUM_render(SGR::ModelSet&, void*)
{
    RM_updateAdBoards(float(RM_getShownFrame()));
    if (!gMatchSetup.stadium.nSkyEnable)
        RMSTADIUM_setClearColour();
    const ViewPlanes planes = KivAuxComputeViewPlanes();
    // In the replay viewer the shot is that of open play, too, but the user can turn its camera to any stand.
    const bool mainShot = gPicture.shot == CameraShot::openPlay && gPicture.style != CameraStyle::userOrbit;
    for (const CulledGroup& group : s_stadium.groups)
        group.state->shown =
            group.tag == CullTag::always || (!(mainShot && isHiddenFromMainCamera(group.tag)) &&
                                             KivAuxBoxVisible(planes, group.minimum, group.maximum));
    RMSTADIUM_setLightLevel(1);
}

void RMSTADIUM_purge(SGR::ModelSet&, void*)
{
    RM_freeAdBoards();
    s_stadium = {};
}

const SceneModule kStadiumModule({{"RMSTADIUM_init", RMSTADIUM_init},
                                  {"RMSTADIUM_render", RMSTADIUM_render},
                                  {"RMSTADIUM_purge", RMSTADIUM_purge}});

} // namespace

void RMSTADIUM_setLightLevel(float level)
{
    const float lit = std::clamp(level, 0.0f, 1.0f), unlit = 1 - lit;
    for (Vector4* factor : s_stadium.litFactors)
        *factor = {lit, lit, lit, 1};
    for (Vector4* factor : s_stadium.unlitFactors)
        *factor = {unlit, unlit, unlit, 0};
}

void RMSTADIUM_setClearColour()
{
    switch (gMatchSetup.lightCode)
    {
    case LightCode::overcast:
    case LightCode::rain:
        return SGR_setClearColour(0.6f, 0.6f, 0.62f);
    case LightCode::sun:
        return SGR_setClearColour(0.6f, 0.6f, 1);
    case LightCode::night:
    case LightCode::nightRain:
        return SGR_setClearColour(0.1f, 0.1f, 0.15f);
    default:
        return SGR_setClearColour(0.3f, 0.3f, 0.5f);
    }
}

void RMSTADIUM_switchCrowdNets()
{
    constexpr float kBeforeNets = 420; // no net hangs nearer to the goal line
    const bool isBehindGoal =
        std::abs(gMatchSetup.camera.position.z) > match().pitch.halfLength + kBeforeNets;
    gMatchSetup.stadium.nCrowdNetsEnable = VAR_getint("RMCONFIG_DATA/CROWD_NETS_RENDER") && !isBehindGoal &&
                                           gPicture.style != CameraStyle::endToEnd;
}
