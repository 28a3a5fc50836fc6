/*
 * Puts one model on show without a scene: it loads the file, builds a model set around the chosen
 * model, and supplies textures, a pose, a light and a camera. startRenderer must have succeeded
 * before an exhibit is constructed. The scene model gets the address of the exhibit's transform,
 * so a caller moves the model by changing that member between draws. Textures, pose and light go
 * to the set before draw, which runs inside an open frame.
 */
#include "lab/render/exhibit.h"

#include "file/files.h"
#include "file/loader.h"
#include "lab/motion/motion_play.h"
#include "render/frame/projection.h"
#include "render/people/shoulders.h"
#include "render/scene/level_of_detail.h"
#include "render/scene/model_textures.h"
#include "render/scene/pose_buffers.h"
#include "system/memory.h"

namespace Lab
{

// On failure the result carries the name but no data, which is what addTextures tests for. On
// success the block travels with MEM_free as its deleter.
static SGSM::LoadedFile loadExhibitFile(const std::string& name)
{
    const LoadedFile file = APP_loadfile("lab", name, {.flags = kMemSecondAlignment});
    if (!file)
    {
        std::fprintf(stderr, "%s: cannot be read\n", name.c_str());
        return {name};
    }
    return {name, {static_cast<std::byte*>(file.data), MEM_free}, file.size};
}

Exhibit::Exhibit(const std::string& file, int modelNumber) : m_set(SGR_createModelSet("lab"))
{
    const SGR::ModelSource source = {loadExhibitFile(file)};
    const std::shared_ptr<SGR::ModelFile> linked = SGR_acquireModelFile(source);
    // The number must be in place before the scene model is created from the same source.
    linked->nextModel = std::size_t(modelNumber);
    m_model = &SGR_createSceneModel(m_set, 0, 0, source);
    // A negative number becomes a huge one in the conversion and fails the same test.
    if (std::size_t(modelNumber) >= linked->models.size())
    {
        std::fprintf(stderr, "%s: has no model %d\n", file.c_str(), modelNumber);
        m_model->model = nullptr;
    }
    SGR_setModelSetLodSphere(m_set, {.radius = -1});
    SGR_setModelSetPose(m_set, m_pose);
    SGR_setModelTransform(*m_model, &transform);
}

Exhibit::~Exhibit()
{
    // This reaches beyond the exhibit's own set, so one exhibit must be gone before the next is
    // constructed.
    SGR_deleteObjects();
}

// Stops at the first file without data, before the set has been touched. An empty list succeeds
// and adds no texture set.
bool Exhibit::addTextures(std::span<const std::string> shapeFiles)
{
    std::vector<SGRTEX::TextureFile> files;
    for (const std::string& name : shapeFiles)
        if (!files.emplace_back(loadExhibitFile(name), true).file.data)
            return false;
    if (!files.empty())
        SGR_addTextureSet(m_set, SGRTEX_createTextureSet("lab", files));
    return true;
}

void Exhibit::draw()
{
    SGR_updateModelSetLod(m_set);
    SGR_drawModelSetPass(m_set, 0);
}

bool startRenderer(std::string_view title, int width, int height)
{
    SGR_setDisplayMode({width, height, 32, true});
    return System::AsynchLoader::get().openMain("data/vorn.fat") && SGR_init(title) &&
           SGR_loadRenderMethods();
}

bool poseFromBank(SGR::ModelSet& set, const std::string& move, float frame)
{
    MovePlayer moves;
    const Animation::Sequence* const sequence =
        moves.ready() ? Animation::ANIM_findSequence(move.c_str()) : nullptr;
    if (!sequence)
        return false;
    const Animation::Pose pose = moves.pose(*sequence, frame);
    // The palette holds the world matrices between the steps. The shoulders have to be halved
    // there, before the skinning matrices are derived from them into the set's own pose.
    const std::span<Matrix44> world = SGR_getBonePalette();
    SGR_poseToWorld(set, pose, world);
    RMPLAYER_halveShoulders(pose, world); // as the match does
    SGR_worldToSkinning(set, world, set.pose);
    return true;
}

LightingRecord loadLight(LightCode code)
{
    LightingRecord record;
    // The light code is a global of the match setup, so it is replaced only for the load. The
    // loader finishes before the old code returns and the local record is handed out.
    const LightCode before = std::exchange(gMatchSetup.lightCode, code);
    LIGHTS_loadStadiumLighting(record);
    System::AsynchLoader::get().loadAll();
    gMatchSetup.lightCode = before;
    return record;
}

void aimCamera(Vector3 target, float distance, float heading, float elevation, float fieldOfViewDegrees)
{
    constexpr float kRadiansPerTurn = 6.2831853f, kNearestShare = 0.04f, kFarthestShare = 10;
    CameraPose pose = {.heading = heading * kRadiansPerTurn, .pitch = -elevation * kRadiansPerTurn};
    // Steps back from the target against the viewing direction, so the target stays in the centre.
    // At distance 500 the planes lie at 20 and 5000.
    pose.position = target - DEBUGCAM_getdirection(pose) * distance;
    SGR_setViewMatrix(DEBUGCAM_makeview(pose));
    SGR_setWidescreen(true);
    SGR_setPerspective({fieldOfViewDegrees, distance * kNearestShare, distance * kFarthestShare});
}

} // namespace Lab
