/*
 * Loads, builds, refreshes, draws and purges the one live scene. SGSM_loadScene walks the load
 * steps, enables the selected objects and requests their files; completions store the data in the
 * scene; SGSM_initScene waits, builds textures and models from what arrived and lays out the
 * render slots. SGSM_refresh then passes changed variables on to the built models, and
 * SGSM_reloadNow runs the request and build stages again for file names that changed.
 * enabledObjects and slots point into the objects list, which therefore must not be resized.
 * Purging goes through SGR_deleteObjects, which calls back into purgeLiveScene.
 */
#include "render/scene/scene.h"

#include "file/loader.h"
#include "render/format/file_name_format.h"
#include "render/frame/overlays.h"
#include "render/scene/level_of_detail.h"
#include "render/scene/method_variables.h"
#include "system/load_timing.h"
#include "system/memory.h"

namespace SGSM
{

namespace
{

using Share = System::AsynchLoader::Share;

// Does not own the scene. It is set before the first request and cleared as the purge begins, so a
// second purge of the same scene does nothing.
Scene* s_liveScene = nullptr;

// The scene must not move or go while requests are pending, since the completions write into it.
void requestFile(Scene& scene, LoadedFile& target, std::uint32_t memoryFlags, Share share)
{
    constexpr int kPriority = 10;
    ++scene.pendingFiles;
    ++scene.requestedFiles;
    const auto store = [&scene, &target](void* data, std::size_t size, System::AsynchLoader::Handle)
    {
        // Counts down even for a failed load, since waitForFiles would otherwise keep seeing a
        // pending file. The target then has null data and size 0.
        --scene.pendingFiles;
        if (data)
            target.data.reset(static_cast<std::byte*>(data),
                              [](std::byte* loaded) { System::AsynchLoader::get().release(loaded); });
        target.size = data ? size : 0;
    };
    System::AsynchLoader::get().requestFile("SGSM", target.name, kPriority, memoryFlags, store, share);
}

void waitForFiles(const Scene& scene)
{
    if (scene.pendingFiles)
        System::AsynchLoader::get().loadAll();
}

// If the file was never requested or its name has changed, returns the record that is to receive it.
LoadedFile* prepareRequest(FileName& file)
{
    // A fixed name has no arguments, so none_of is true and the file is requested only once. A
    // name with arguments is requested again when one of them has changed.
    if (file.format.empty() ||
        (file.requested && std::ranges::none_of(file.arguments, &WatchedInt::hasChanged)))
        return nullptr;
    file.requested = true;
    std::vector<std::int32_t> values;
    for (WatchedInt& argument : file.arguments)
        values.push_back(argument.take());
    // The reader refused formats that do not fit their arguments, so the result is dereferenced
    // untested. The request keeps a reference to this record, which has to stay in place until the
    // file arrives.
    return &file.arrived.emplace(*SGSM_formatFileName(file.format, values));
}

void requestModel(Scene& scene, GeometryGroup& group)
{
    LoadedFile* const file = prepareRequest(group.file);
    if (!file)
        return;
    // A file with a fixed name is linked once for all objects that name it. Otherwise each has its own copy.
    requestFile(scene, *file, kMemSecondAlignment, group.file.arguments.empty() ? Share::yes : Share::no);
    // Such a model comes in two files: for a name ending in "ord", the companion's name ends in
    // "orp".
    if (file->name.ends_with("ord"))
    {
        group.companion = {file->name};
        group.companion.name.back() = 'p';
        requestFile(scene, group.companion, kMemTop, Share::no);
    }
}

void requestChangedFiles(Scene& scene, SceneObject& object)
{
    for (TextureGroup& group : object.textureGroups)
        for (FileName& name : group.files)
            if (LoadedFile* file = prepareRequest(name))
                requestFile(scene, *file, name.arguments.empty() ? kMemSecondAlignment : kMemData,
                            Share::yes);
    for (GeometryGroup& group : object.geometryGroups)
        requestModel(scene, group);
}

void buildTextures(SGR::ModelSet& modelSet, TextureGroup& group)
{
    // Only files that have newly arrived are collected, and the exchange empties each record so
    // that the next build does not use it again.
    std::vector<SGRTEX::TextureFile> files;
    for (FileName& name : group.files)
        if (std::optional<LoadedFile> file = std::exchange(name.arrived, std::nullopt))
        {
            if (!file->data)
                SGR_print("SGSM: couldn't load '%s'\n", file->name.c_str());
            files.push_back({std::move(*file), name.arguments.empty()});
        }
    if (files.empty())
        return;
    if (group.set)
        return SGRTEX_updateTextureSet(*group.set, files);
    group.set = &SGRTEX_createTextureSet(group.setName, files);
    SGR_addTextureSet(modelSet, *group.set);
}

void createModel(SGR::ModelSet& set, GeometryGroup& group, const SGR::ModelSource& source)
{
    SGR::SceneModel& model = SGR_createSceneModel(set, group.detailGroup, group.pass, source);
    group.model = &model;
    SGR_setModelTransform(model, group.transform);
    SGR_setModelShadowColour(model, group.shadowColour);
    for (const VariableExport& exported : group.exports)
        if (exported.handle)
            *exported.handle = std::int32_t(SGR_findMethodVariable(model, exported.methodVariable));
}

void buildModel(SGR::ModelSet& set, GeometryGroup& group)
{
    if (!group.file.arrived)
        return;
    const SGR::ModelSource source = {*std::exchange(group.file.arrived, std::nullopt),
                                     std::exchange(group.companion, {})};
    // A reload keeps the same SceneModel, so the transform, shadow colour and exports are set only
    // on creation.
    if (group.model)
        SGR_reloadSceneModel(set, *group.model, source);
    else
        createModel(set, group, source);
    if (!group.model->model)
        SGR_print("SGSM: couldn't load '%s', using dummy geometery\n", source.file.name.c_str());
    for (ModelParam& part : group.partSwitches)
        part.shown.forget(); // the new model has its parts as its file has them
}

// Works in the order of loading, whatever order the files arrived in.
void useArrivedFiles(Scene& scene)
{
    waitForFiles(scene);
    for (SceneObject* object : scene.enabledObjects)
    {
        for (TextureGroup& group : object->textureGroups)
            buildTextures(*object->set, group);
        for (GeometryGroup& group : object->geometryGroups)
            buildModel(*object->set, group);
    }
}

void refreshModel(GeometryGroup& group)
{
    SGR::SceneModel& model = *group.model;
    if (group.visibility.hasChanged())
        SGR_setModelEnabled(model, group.visibility.take() != 0);
    if (group.upperSize.hasChanged() || group.lowerSize.hasChanged())
        SGR_setModelLodRange(model, {group.upperSize.take(), group.lowerSize.take()});
    for (ModelParam& part : group.partSwitches)
        if (part.shown.hasChanged())
            SGR_setModelGroupEnabled(model, part.groupName, part.shown.take() != 0);
}

void applySwap(SGR::ModelSet& modelSet, const SGRTEX::TextureSet& textures, TextureSwap& swap)
{
    // Taking the code first marks the change as seen. With code 0 or a texture that the set lacks,
    // the slot keeps its texture until the variable changes again.
    const auto code = TextureCode(swap.texture.take());
    SGRTEX::Texture* const texture = code ? SGRTEX_getTexture(textures, code) : nullptr;
    if (!texture)
        return;
    // A slot that keeps changing is animated, and worth a reference that spares the search by name.
    constexpr int kApplicationsByName = 2;
    // The first two swaps that take effect go by name; the third creates the reference and later
    // ones reuse it. Failed swaps do not count, so a slot that is missing never gets a reference.
    if (swap.applications < kApplicationsByName)
    {
        // Small grounds lack some of the crowd's slots, which need no reference.
        if (SGR_setModelTexture(modelSet, swap.slot, texture))
            ++swap.applications;
        return;
    }
    if (!swap.reference)
        swap.reference = SGRTEX_createTarRef(modelSet, swap.slot);
    SGRTEX_bindTarRef(*swap.reference, *texture);
}

void refreshObject(SceneObject& object)
{
    if (object.visibility.hasChanged())
        SGR_setModelSetEnabled(*object.set, object.visibility.take() != 0);
    std::ranges::for_each(object.geometryGroups, refreshModel);
    // Without a texture set the change is not taken, so it is still waiting once a set exists.
    for (TextureGroup& group : object.textureGroups)
        for (TextureSwap& swap : group.swaps)
            if (group.set && swap.texture.hasChanged())
                applySwap(*object.set, *group.set, swap);
}

void enableObject(Scene& scene, SceneObject& object)
{
    SGR::ModelSet& set = SGR_createModelSet(object.tag);
    object.set = &set;
    scene.enabledObjects.push_back(&object);
    if (object.sphere)
        SGR_setModelSetLodSphere(set, *object.sphere);
    SGR_setModelSetPose(set, object.pose);
    SGR_setModelSetLodMatrix(set, object.lodMatrix);
}

// Slots are ordered by pass and then by object, with an object's call before its own models. An
// object with renderPass 2 and models in passes 0 and 2 gets a draw slot in pass 0, then a call
// slot and a draw slot in pass 2. A renderPass at or beyond passCount gets no slot.
void allocRenderSlots(Scene& scene)
{
    for (int pass = 0; pass < scene.passCount; ++pass)
        for (const SceneObject& object : scene.objects)
        {
            if (object.set && object.render && object.renderPass == pass)
                scene.slots.push_back({RenderSlot::Kind::call, pass, &object});
            if (object.set && std::ranges::count(object.geometryGroups, pass, &GeometryGroup::pass))
                scene.slots.push_back({RenderSlot::Kind::draw, pass, &object});
        }
    // The start of each pass counts as a slot.
    SGR_print("SGSM: allocated %d render slots out of a potential %d\n",
              scene.passCount + int(scene.slots.size()),
              scene.passCount + int(scene.objects.size()) * (scene.passCount + 2));
}

// Runs first in SGR_deleteObjects, while the modules' model sets and textures still exist.
void purgeLiveScene()
{
    Scene* const scene = std::exchange(s_liveScene, nullptr);
    if (!scene)
        return;
    // Completions write into the objects, so they must be done before the lists are cleared.
    waitForFiles(*scene);
    // Purge functions are the counterpart of init functions, so a scene purged before
    // SGSM_initScene has finished skips them.
    for (const SceneObject* object : scene->enabledObjects)
        if (scene->initialised && object->purge)
            object->purge(*object->set, object->argument);
    scene->slots.clear();
    scene->enabledObjects.clear();
    scene->loadSteps.clear();
    scene->objects.clear();
    SGR_print("SGSM: purged scene\n");
}

const ShellStep kPurgeScene(RendererCleanUp::scene, "scene", purgeLiveScene);

} // namespace

Scene::~Scene()
{
    // Runs while the members still exist, so pending completions can land. After an earlier purge
    // it does nothing.
    SGSM_purgeScene(this);
}

} // namespace SGSM

std::unique_ptr<SGSM::Scene> SGSM_loadScene(std::span<const std::byte> image, std::string_view source)
{
    CDTIMING_print("loadScene.");
    std::optional<SGSM::SceneContents> contents = SGSM::readScene(image, source);
    if (!contents)
        return nullptr;
    // The old scene goes only once the new image has proved readable; a damaged image leaves it
    // running.
    SGSM_purgeScene(SGSM::s_liveScene);
    auto scene = std::make_unique<SGSM::Scene>(std::move(*contents));
    SGSM::s_liveScene = scene.get();

    CDTIMING_print("loadScene first.");
    for (const SGSM::LoadStep& step : scene->loadSteps)
    {
        // Callbacks run here and again in SGSM_initScene. One that sets a selector's variable must
        // come before that object's step, since selectors are read as the steps are reached.
        if (step.callback)
            step.callback();
        if (!step.object)
            continue;
        SGSM::SceneObject& object = scene->objects[*step.object];
        if (object.selector && *object.selector != object.selectorValue)
            continue;
        SGSM::enableObject(*scene, object);
        SGSM::requestChangedFiles(*scene, object);
    }
    return scene;
}

void SGSM_initScene(SGSM::Scene& scene)
{
    // Must come first: refreshObject dereferences group.model, which is null until the model is
    // built.
    SGSM::useArrivedFiles(scene);
    for (const SGSM::LoadStep& step : scene.loadSteps)
    {
        if (step.callback)
            step.callback();
        if (!step.object || !scene.objects[*step.object].set)
            continue;
        SGSM::SceneObject& object = scene.objects[*step.object];
        SGSM::refreshObject(object);
        if (object.init)
            object.init(*object.set, object.argument);
        SGR_sortModelsByPass(*object.set);
    }
    SGSM::allocRenderSlots(scene);
    scene.initialised = true;
    SGR_print("SGSM: initialized scene\n");
}

void SGSM_refresh(SGSM::Scene& scene)
{
    for (SGSM::SceneObject* object : scene.enabledObjects)
        SGSM::refreshObject(*object);
}

int SGSM_reloadNow(SGSM::Scene& scene)
{
    // Requests are counted, so a model with a companion adds two.
    const int requestedBefore = scene.requestedFiles;
    for (SGSM::SceneObject* object : scene.enabledObjects)
        SGSM::requestChangedFiles(scene, *object);
    SGSM::useArrivedFiles(scene);
    SGSM_refresh(scene);
    return scene.requestedFiles - requestedBefore;
}

void SGSM_renderScene(const SGSM::Scene& scene)
{
    // Done once per object here, since an object may have slots in several passes.
    for (const SGSM::SceneObject* object : scene.enabledObjects)
        if (object->visibility.value())
            SGR_updateModelSetLod(*object->set);
    for (const auto& [kind, pass, object] : scene.slots)
    {
        const bool switchedOff = pass < SGSM::kSwitchablePasses && scene.disabledPasses[pass];
        if (switchedOff || !object->visibility.value())
            continue;
        if (kind == SGSM::RenderSlot::Kind::call)
            object->render(*object->set, object->argument);
        else
            SGR_drawModelSetPass(*object->set, pass);
    }
}

void SGSM_setPassEnabled(SGSM::Scene& scene, int pass, bool on)
{
    if (pass >= 0 && pass < SGSM::kSwitchablePasses)
        scene.disabledPasses[pass] = !on;
}

void SGSM_purgeScene(SGSM::Scene* scene)
{
    // SGR_deleteObjects calls purgeLiveScene through kPurgeScene. A null or already purged scene
    // must not trigger it, as it would delete the objects of whichever scene is live.
    if (scene && scene == SGSM::s_liveScene)
        SGR_deleteObjects();
}
