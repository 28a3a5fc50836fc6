// The scene manager. A scene is a file made by `forge stage` that lists objects: their model and texture
// files, the passes in which they are drawn, and the variables and render modules that control them.
//
//     std::unique_ptr<SGSM::Scene> scene = SGSM_loadScene(image, name); // asks the loader for its files
//     System::AsynchLoader::get().loadAll();
//     SGSM_initScene(*scene);
//     …
//     SGSM_refresh(*scene); // in each frame; or SGSM_reloadNow if a variable of a file name has changed
//     SGSM_renderScene(*scene);
//
// There is one scene at a time. Its models and textures go with SGR_deleteObjects, which also purges it.
#pragma once

#include "render/scene/scene_objects.h"

#include <bitset>

namespace SGSM
{

inline constexpr int kSwitchablePasses = 20; // later passes are always drawn

struct RenderSlot
{
    enum class Kind
    {
        call, // the object's render function
        draw  // the object's models of this pass
    };
    Kind kind;
    int pass;
    const SceneObject* object;
};

struct Scene : SceneContents
{
    explicit Scene(SceneContents contents) : SceneContents(std::move(contents)) {}
    ~Scene(); // purges it
    Scene(const Scene&) = delete;
    Scene& operator=(const Scene&) = delete;

    std::vector<SceneObject*> enabledObjects; // in the order of loading
    std::vector<RenderSlot> slots;
    std::bitset<kSwitchablePasses> disabledPasses;
    int pendingFiles = 0, requestedFiles = 0;
    bool initialised = false;
};

} // namespace SGSM

// Chooses the objects whose selectors match, and requests their files. The image is not needed afterwards.
// Returns null, with a message that names the source, for a missing or damaged image.
std::unique_ptr<SGSM::Scene> SGSM_loadScene(std::span<const std::byte> image, std::string_view source);
// Waits for the files that are still pending, builds the models and textures, and calls the init functions.
void SGSM_initScene(SGSM::Scene& scene);

// Applies the changes of variables that need no loading: visibility, part switches, level-of-detail ranges
// and texture swaps.
void SGSM_refresh(SGSM::Scene& scene);
// Loads the files whose names have changed, waits for them, and refreshes. Returns how many there were.
int SGSM_reloadNow(SGSM::Scene& scene);

// Draws all passes. Call it inside a frame, with the view and the projection set.
void SGSM_renderScene(const SGSM::Scene& scene);
void SGSM_setPassEnabled(SGSM::Scene& scene, int pass, bool on); // ignores passes that have no switch

// Calls the purge functions and releases all models and textures. The scene is empty afterwards.
void SGSM_purgeScene(SGSM::Scene* scene);
