/*
 * Keeps the model sets, fills them with scene models and draws them pass by pass. Creating and
 * reloading a model both go through initialiseModel, which takes a model from the shared file,
 * chooses its lighting, binds the set's textures and applies the stored settings again.
 * SGR_drawModelSetPass then picks the models of one pass that are enabled and selected in their
 * detail group, and hands each its pose, matrix, shadow colour and light before the draw. Poses,
 * transforms and shadow colours are kept as pointers, so what they point to must outlive its use
 * here.
 */
#include "render/scene/model_set.h"

#include "file/paths.h"
#include "render/frame/overlays.h"
#include "render/frame/shader_constants.h"
#include "render/scene/model_light.h"
#include "render/scene/model_textures.h"
#include "render/scene/pose_buffers.h"

namespace
{

using SGR::ModelSet;
using SGR::SceneModel;

constexpr std::size_t kTagLength = 3;

// A deque, because adding a set at its end leaves references to the earlier ones valid, and
// callers hold such references.
std::deque<ModelSet> s_modelSets;

void deleteModelSets()
{
    SGR_print("SGR: Deleted %d objects\n", int(s_modelSets.size()));
    s_modelSets.clear();
}

const ShellStep kDeleteModelSets(RendererCleanUp::models, "model sets", deleteModelSets);

void applyRenderState(QVGL::GeoPrimState& state, SGR::ModelRenderState wanted)
{
    using enum QVGL::AlphaBlendMode;
    constexpr QVGL::AlphaBlendMode kModes[] = {blend, add, custom, off}; // by BlendMode
    state.SetTransparencyMethod(wanted.blend == BlendMode::opaque ? QVGL::Transparency::opaque
                                                                  : QVGL::Transparency::alpha);
    // If the mode is not accepted, the factors are set directly. The drawn colour is then added to
    // what is behind it: 0.3 over 0.5 gives 0.8.
    if (!state.SetAlphaBlendMode(kModes[std::size_t(wanted.blend)]))
        state.SetAlphaBlend(GpuBlend::one, GpuBlend::one, GpuBlendOperation::add);
    // A comparison that always passes would reject no pixel, so the test is switched off for it.
    state.SetAlphaTestEnable(wanted.alphaTest != GpuCompare::always);
    state.SetAlphaTestMethod(wanted.alphaTest);
    state.SetAlphaCompareValue(std::uint32_t(wanted.alphaReference));
}

Skeleton* findSkeleton(const ModelSet& set)
{
    for (const auto& model : set.models)
        if (model->file->skeleton)
            return model->file->skeleton;
    return nullptr;
}

bool isSelected(const ModelSet& set, const SceneModel& model)
{
    const SGR::DetailGroup& group = set.detailGroups[model.detailGroup];
    // The test for kNone has to come first, since it is -1 and would index in front of the
    // entries.
    return group.selected != SGR::DetailGroup::kNone && group.entries[group.selected] == &model;
}

void copyPoseToPalette(const ModelSet& set, const Skeleton& skeleton)
{
    const std::span<Matrix44> palette = SGR_getBonePalette();
    // The shortest of the three sets the limit: 60 bones with a pose of 50 matrices copy 50. An
    // empty pose copies nothing and leaves the palette as it was.
    const std::size_t bones = std::min({std::size_t(skeleton.boneCount), set.pose.size(), palette.size()});
    std::ranges::copy(set.pose.first(bones), palette.begin());
}

// Makes the model the next one of the source's file.
void initialiseModel(ModelSet& set, SceneModel& model, const SGR::ModelSource& source)
{
    model.name = FILE_filename(source.file.name);
    model.file = SGR_acquireModelFile(source);
    // Scene models made from one file receive its models in turn. With two models in the file, the
    // third scene model gets the first again and shares its matrix and states.
    model.model = model.file->takeNextModel();
    // Needs model.file to be set already, because findSkeleton looks into the file of every model
    // in the set, this one included.
    set.skeleton = findSkeleton(set);
    SGR_findModelLight(model);
    if (!model.model)
        return;
    if (!set.lodSphereIsGiven && model.model->sphereRadius > set.lodSphere.radius)
        set.lodSphere = {model.model->sphereCentre, model.model->sphereRadius};
    SGR_bindTextures(set, *model.model);
    // These settings are written into the states of the loaded model, so a model from another file
    // does not have them yet.
    SGR_setModelShadowColour(model, model.shadowColour);
    if (model.renderState)
        SGR_setModelRenderState(model, *model.renderState);
}

} // namespace

ModelSet& SGR_createModelSet(std::string_view tag)
{
    return s_modelSets.emplace_back(std::string(tag.substr(0, kTagLength)));
}

ModelSet* SGR_findModelSet(std::string_view tag)
{
    // The given tag is compared uncut: a set created as "ball" is stored as "bal" and is found by
    // "bal" only.
    const auto found = std::ranges::find(s_modelSets, tag, &ModelSet::tag);
    return found == s_modelSets.end() ? nullptr : &*found;
}

std::deque<ModelSet>& SGR_getModelSets()
{
    return s_modelSets;
}

SceneModel& SGR_createSceneModel(ModelSet& set, int detailGroup, int pass, const SGR::ModelSource& source)
{
    // Each model is allocated on its own, so the pointers in the detail groups stay valid when the
    // vector grows or is sorted.
    SceneModel& model = *set.models.emplace_back(new SceneModel{.pass = pass, .detailGroup = detailGroup});
    // Groups are made up to the given number and never removed: group 2 in an empty set creates
    // groups 0 to 2. A new group has nothing selected, so its models are not drawn until one is.
    set.detailGroups.resize(std::max(set.detailGroups.size(), std::size_t(detailGroup) + 1));
    set.detailGroups[detailGroup].entries.push_back(&model);
    initialiseModel(set, model, source);
    return model;
}

void SGR_reloadSceneModel(ModelSet& set, SceneModel& model, const SGR::ModelSource& source)
{
    // Tells SGRTEX_bindTarRef that a texture record found earlier may belong to a model that is
    // gone.
    ++set.reloads;
    initialiseModel(set, model, source);
}

void SGR_sortModelsByPass(ModelSet& set)
{
    // Stable, so models of the same pass keep the order in which they were added.
    std::ranges::stable_sort(set.models, {}, [](const auto& model) { return model->pass; });
}

SceneModel* SGR_getModel(const ModelSet& set, std::string_view name)
{
    for (const auto& model : set.models)
        if (name.size() <= kTagLength && model->name.starts_with(name))
        {
            SGR_print(
                "warning: SGR_getModel should only be used for debugging, speak to your nearest SGSM rep "
                "to figure out how to properly do it\n");
            return model.get();
        }
    SGR_print("warning: couldn't find model %s\n", std::string(name).c_str());
    return nullptr;
}

void SGR_setModelSetPose(ModelSet& set, std::span<Matrix44> skinningMatrices)
{
    set.pose = skinningMatrices;
}

void SGR_setModelSetEnabled(ModelSet& set, bool enabled)
{
    set.enabled = enabled;
}

void SGR_setModelTransform(SceneModel& model, const Matrix44* transform)
{
    model.transform = transform;
}

void SGR_setModelEnabled(SceneModel& model, bool enabled)
{
    model.enabled = enabled;
}

void SGR_setModelShadowColour(SceneModel& model, const Vector4* colour)
{
    model.shadowColour = colour;
    if (!colour || !model.model)
        return;
    if (const auto states = model.model->FindSymbols("State::State"); !states.empty())
        for (QVGL::GeoPrimState& state : states.front().items<QVGL::GeoPrimState>())
            state.SetZWritesEnable(false);
}

void SGR_setModelShadowFade(SceneModel& model, float start, float length)
{
    model.shadowFadeStart = start;
    model.shadowFadeLength = length;
}

void SGR_setModelGroupEnabled(SceneModel& model, std::string_view name, bool enabled)
{
    if (ModelGroupState* group = model.model ? model.model->FindGroupState(name) : nullptr)
        group->shown = enabled;
}

void SGR_setModelRenderState(SceneModel& model, SGR::ModelRenderState state)
{
    // Stored even if no model is loaded; initialiseModel applies it once there is one.
    model.renderState = state;
    SGR_forEachPrimState(model, [&](QVGL::GeoPrimState& primState) { applyRenderState(primState, state); });
}

void SGR_drawModelSetPass(ModelSet& set, int pass)
{
    if (!set.visible)
        return;
    bool paletteIsSet = false;
    const Vector4* shadowColour = nullptr;
    for (const auto& owned : set.models)
    {
        SceneModel& model = *owned;
        if (model.pass != pass || !model.enabled || !model.model || !isSelected(set, model))
            continue;
        // The set's models share one pose, so the first skinned model that is drawn fills the
        // palette for the rest of this call.
        if (model.file->skeleton && !std::exchange(paletteIsSet, true))
            copyPoseToPalette(set, *model.file->skeleton);
        if (model.transform)
            model.model->matrix = *model.transform;
        // Sent only when the pointer differs from the previous drawn model's. For null, A, A, null
        // it is set at the first A and cleared at the last null.
        if (std::exchange(shadowColour, model.shadowColour) != model.shadowColour)
        {
            // Works on a copy, or the caller's opacity would shrink with each draw. An opacity of
            // 0.5 at strength 0.5 is sent as 0.25.
            Vector4 colour = shadowColour ? *shadowColour : Vector4{};
            colour.w *= set.shadowStrength;
            SGR_setShadowColour(shadowColour ? &colour : nullptr, model.shadowFadeStart,
                                model.shadowFadeLength);
        }
        SGR_applyModelLight(set, model);
        model.model->Draw(model.model->matrix);
    }
    // Clears the colour, so that it does not carry over to whatever is drawn next.
    if (shadowColour)
        SGR_setShadowColour(nullptr, 0, 0);
}
