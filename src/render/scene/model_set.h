// The renderer's side of a scene object. A model set holds the object's scene models, which are drawn in
// passes and chosen by their level of detail, together with the pose, light and textures that they share. The
// scene manager creates and draws the sets, and hands them to the render modules.
#pragma once

#include "qvgl/model/irradiance.h"
#include "qvgl/state/prim_state.h"
#include "render/frame/immediate.h"
#include "render/scene/match_setup.h"
#include "render/scene/model_files.h"
#include "render/scene/textures.h"

namespace SGR
{

struct Sphere
{
    Vector3 centre;
    float radius = 0;
};

enum class LightingKind
{
    unlit,
    lightBlock,
    irradiance,
    bakedLights,    // the default lights are baked into the vertex colours once
    bakedBallLights // likewise, as an even light
};

// How the set's irradiance strength applies to a model. It follows from the name of the model's file.
enum class IrradianceKind
{
    plain,
    hudBall,
    head,
    ball
};

struct ModelRenderState
{
    BlendMode blend = BlendMode::opaque;
    GpuCompare alphaTest = GpuCompare::always;
    int alphaReference = 0; // 0 to 255
};

struct SceneModel
{
    std::string name; // of its file, without the folders
    std::shared_ptr<ModelFile> file;
    Model* model = nullptr; // null if the file is missing or damaged; then nothing is drawn
    int pass = 0, detailGroup = 0;
    DetailRange detailRange = {-1, -1};
    bool enabled = true;
    const Matrix44* transform = nullptr;

    const Vector4* shadowColour = nullptr; // null unless it is a flat shadow
    float shadowFadeStart = 0, shadowFadeLength = 0;
    std::optional<ModelRenderState> renderState; // kept, so that a reloaded model gets it too

    LightingKind lighting = LightingKind::unlit;
    IrradianceKind irradianceKind = IrradianceKind::plain;
    const ModelSymbol* lightBlock = nullptr;
    bool lightIsBaked = false;
};

// Of the models in one group, only the selected one is drawn.
struct DetailGroup
{
    static constexpr int kNone = -1;

    std::vector<SceneModel*> entries;
    int selected = kNone;
};

struct TextureBinding
{
    TextureCode code; // by which the models know it
    SGRTEX::Texture* texture;
};

struct ModelSet
{
    std::string tag;
    std::vector<std::unique_ptr<SceneModel>> models;
    std::vector<DetailGroup> detailGroups;
    std::uint32_t reloads = 0; // how often one of its models was replaced

    bool enabled = true;
    bool visible = false; // as of the last SGR_updateModelSetLod
    std::span<Matrix44> pose;
    Skeleton* skeleton = nullptr; // the first that one of its models has
    const Matrix44* lodMatrix = nullptr;
    Sphere lodSphere;
    bool lodSphereIsGiven = false; // otherwise it is the largest sphere of its models

    IrradianceBlock irradiance = {};
    float irradianceStrength = 0;
    float shadowStrength = 1; // scales the opacity of its flat shadows

    std::vector<SGRTEX::TextureSet*> textureSets;
    std::vector<TextureBinding> textureBindings; // these override the texture sets
};

} // namespace SGR

// Sets live until the renderer deletes its objects. A tag keeps its first three characters.
SGR::ModelSet& SGR_createModelSet(std::string_view tag);
SGR::ModelSet* SGR_findModelSet(std::string_view tag); // the first with this tag, or null
std::deque<SGR::ModelSet>& SGR_getModelSets();

// Adds the file's next model to the set.
SGR::SceneModel& SGR_createSceneModel(SGR::ModelSet& set, int detailGroup, int pass,
                                      const SGR::ModelSource& source);
// Replaces the model by one of another file. Everything that was set through this header stays.
void SGR_reloadSceneModel(SGR::ModelSet& set, SGR::SceneModel& model, const SGR::ModelSource& source);
void SGR_sortModelsByPass(SGR::ModelSet& set);
// For debugging: returns the first model whose name begins with these up to three characters, or null.
SGR::SceneModel* SGR_getModel(const SGR::ModelSet& set, std::string_view name);

// The matrices and colours that these point to are read whenever the set is drawn.
void SGR_setModelSetPose(SGR::ModelSet& set, std::span<Matrix44> skinningMatrices);
void SGR_setModelSetEnabled(SGR::ModelSet& set, bool enabled);
void SGR_setModelTransform(SGR::SceneModel& model, const Matrix44* transform);
void SGR_setModelEnabled(SGR::SceneModel& model, bool enabled);
void SGR_setModelShadowColour(SGR::SceneModel& model, const Vector4* colour);
void SGR_setModelShadowFade(SGR::SceneModel& model, float start, float length); // see SGR_setShadowColour
// Shows or hides a geometry group of the model, if it has one of this name.
void SGR_setModelGroupEnabled(SGR::SceneModel& model, std::string_view name, bool enabled);
void SGR_setModelRenderState(SGR::SceneModel& model, SGR::ModelRenderState state);

template<class Visit>
void SGR_forEachPrimState(const SGR::SceneModel& model, Visit visit)
{
    if (model.model)
        for (const ModelSymbol& symbol : model.model->FindSymbols("GeoPrimState"))
            std::ranges::for_each(symbol.items<QVGL::GeoPrimState>(), visit);
}

// Draws the set's enabled and selected models of one pass, if the set is visible (level_of_detail.h).
void SGR_drawModelSetPass(SGR::ModelSet& set, int pass);
