#include "render/people/player_module.h"

#include "match/core/hooks.h"
#include "match/core/match.h"
#include "render/format/binding_table.h"
#include "render/frame/configuration.h"
#include "render/frame/overlays.h"
#include "render/frame/projection.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/match/scene_setup.h"
#include "render/match/scene_update.h"
#include "render/people/kit_dirt.h"
#include "render/people/kit_text.h"
#include "render/people/pose_policy.h"
#include "render/people/shoulders.h"
#include "render/people/soft_shadows.h"
#include "render/scene/level_of_detail.h"
#include "render/scene/model_light.h"
#include "render/scene/model_textures.h"
#include "render/scene/pose_buffers.h"
#include "render/scene/stadium_lighting.h"
#include "system/settings.h"

namespace
{

constexpr int kBodyGroup = 0, kHeadGroup = 1; // of the levels of detail
constexpr int kToeBones[] = {21, 25};

struct BufferedLight
{
    IrradianceBlock coefficients = {};
    bool valid = false;
};

struct PeopleState
{
    std::array<SGR::ModelSet*, kScenePeople> sets = {};
    std::array<int, 4> bodyEntries = {}; // by BodyDetail; all sets have the same
    std::array<int, 3> headEntries = {};
    PosePolicy posePolicy;
    bool posesEverybody = false;

    // The light is worked out in every other frame, and again when the camera changes its style or shot.
    std::array<BufferedLight, kScenePeople> lights;
    std::pair<std::optional<CameraStyle>, std::optional<CameraShot>> cameraOfLights;
};
PeopleState s_people;

const ShellStep kForgetPeople(RendererCleanUp::models, "people's model sets", [] { s_people.sets = {}; });

int indexOfPerson(const ScenePlayer& person)
{
    return int(&person - gMatchSetup.player);
}

// The first record of each side is the goalkeeper, who is far away for most of a match and must not look
// coarse.
void favourGoalkeeper(SGR::ModelSet& set)
{
    const SceneAllPlayers& all = gMatchSetup.allplayers;
    const auto setRange = [&](BodyDetail detail, DetailRange range)
    { SGR_setLodEntryRange(set, kBodyGroup, s_people.bodyEntries[std::size_t(detail)], range); };
    setRange(BodyDetail::medium, {all.medium.fNear, all.low.fFar});
    setRange(BodyDetail::low, all.superLow);
    setRange(BodyDetail::superLow, {0, 0});
}

void RMPLAYER_init(SGR::ModelSet& set, void* argument)
{
    ScenePlayer& person = *static_cast<ScenePlayer*>(argument);
    const int index = indexOfPerson(person);
    const SceneAllPlayers& all = gMatchSetup.allplayers;
    const auto body = [&](DetailRange range) { return SGR_findLodEntry(set, range, kBodyGroup); };
    const auto head = [&](DetailRange range) { return SGR_findLodEntry(set, range, kHeadGroup); };
    s_people.bodyEntries = {body(all.high), body(all.medium), body(all.low), body(all.superLow)};
    s_people.headEntries = {head(all.headHigh), head(all.headMedium), head(all.headLow)};
    s_people.sets[index] = &set;

    RMPLAYER_initKitText(set, index, person);
    KITDIRT_clear(person.kitDirt);
    RMPLAYER_applyKitDirt(person, index);

    constexpr SGR::ModelRenderState kOpaque, kBlended = {BlendMode::alpha, GpuCompare::greaterOrEqual, 4};
    const ShadowFade fade = RMSOFTSHADOW_getFade();
    for (const auto& model : set.models)
    {
        SGR_setModelShadowFade(*model, fade.toeAlpha, fade.length);
        SGR_setModelRenderState(*model, model->name.find("Body") != std::string::npos ? kOpaque : kBlended);
    }
}

float speedOfPerson(const ScenePlayer& person)
{
    return person.side == kOfficialsSide ? PosePolicy::kLivelySpeed + 1
                                         : RM_getActorSpeed(RM_getActorIndex(person));
}

bool needsPose(const ScenePlayer& person)
{
    if (s_people.posesEverybody || RMPLAYER_getBodyDetail(indexOfPerson(person)) != BodyDetail::superLow)
        return true;
    return s_people.posePolicy.decide(SGR_projectToScreen(person.position), speedOfPerson(person),
                                      person.posed);
}

// Fills the person's skinning matrices and, for the foot shadows, the places of his feet.
void posePerson(SGR::ModelSet& set, ScenePlayer& person)
{
    const int index = indexOfPerson(person);
    const bool allBones = RMPLAYER_getBodyDetail(index) == BodyDetail::high ||
                          SGR_getLodSelection(set, kHeadGroup) == s_people.headEntries[0];
    const bool faceAndHands =
        allBones && (match().state.playState != PlayState::open || MATCH_hooks.cutScenes.isPlaying());
    const Animation::Pose pose = RM_supplyPose(index, faceAndHands);

    const int boneCount = SGR_getBoneCount(set);
    SGR_setBoneCount(set, std::min(boneCount, allBones ? Animation::kPoseBones : Animation::kClipBones));
    const std::span<Matrix44> world = SGR_getBonePalette();
    SGR_poseToWorld(set, pose, world);
    RMPLAYER_halveShoulders(pose, world);
    SGR_worldToSkinning(set, world, person.pose);
    if (RMSOFTSHADOW_hasFootShadows())
        for (const int foot : {0, 1})
            person.feet[foot] =
                MAT4_transformpoint(MAT4_transformpoint({}, world[kToeBones[foot]]), person.transform);
    SGR_setBoneCount(set, boneCount);
}

void lightPerson(SGR::ModelSet& set, const ScenePlayer& person)
{
    BufferedLight& light = s_people.lights[indexOfPerson(person)];
    if (!light.valid)
        light.coefficients = LIGHTS_applyToModel(gStadiumLighting, person.position);
    light.valid = !light.valid;
    SGR_setModelLight(set, light.coefficients, gStadiumLighting.irradianceScale);
}

void RMPLAYER_render(SGR::ModelSet& set, void* argument)
{
    ScenePlayer& person = *static_cast<ScenePlayer*>(argument);
    person.drawn = SGR_isModelSetOnScreen(set);
    if (!person.drawn)
    {
        person.posed = 0;
        return;
    }
    for (int light = 0; light < kShadowLights; ++light)
        if (person.bDrawShadow[light])
            person.shadowTransform[light] = RM_shadowProjection(light, person.position);
    set.shadowStrength = 1 - LIGHTS_getCoverage(person.position, gStadiumLighting); // no sun, no shadow
    person.transform[1][1] *= RMPLAYER_getHeightScale(person);
    person.posed = needsPose(person);
    if (person.posed)
        posePerson(set, person);
    lightPerson(set, person);
}

const SceneModule kPlayerModule({{"RMPLAYER_init", RMPLAYER_init},
                                 {"RMPLAYER_render", RMPLAYER_render},
                                 {"RMPLAYER_purge", [](SGR::ModelSet&, void*) {}}});

void bindDetailRange(DetailRange& range, std::string_view nearSetting, std::string_view farSetting)
{
    for (const auto& [name, bound] : {std::pair(nearSetting, &range.fNear), {farSetting, &range.fFar}})
    {
        VAR_unbind(bound);
        VAR_bind(name, bound);
    }
}

void printDetailLevels(int index, const SGR::ModelSet& set)
{
    constexpr const char* kLetters[] = {"H", "M", "L", "SL", "-"};
    const auto& heads = s_people.headEntries;
    const auto head = std::ranges::find(heads, SGR_getLodSelection(set, kHeadGroup));
    const Vector4 feet = SGR_projectToScreen(gMatchSetup.player[index].position);
    SGR_printAt(int(feet.x), int(feet.y), "%s*%s*%1.2f", kLetters[std::size_t(RMPLAYER_getBodyDetail(index))],
                head == heads.end() ? "-" : kLetters[head - heads.begin()],
                SGR_computeLodSize(set).value_or(0));
}

} // namespace

void RMPLAYER_bindConfig()
{
    SceneAllPlayers& all = gMatchSetup.allplayers;
    // clang-format off
    bindDetailRange(all.high,       VAR_name("RMCONFIG_DATA/PLAYER_LOD_HIGH_NEAR"),       VAR_name("RMCONFIG_DATA/PLAYER_LOD_HIGH_FAR"));
    bindDetailRange(all.medium,     VAR_name("RMCONFIG_DATA/PLAYER_LOD_MED_NEAR"),        VAR_name("RMCONFIG_DATA/PLAYER_LOD_MED_FAR"));
    bindDetailRange(all.low,        VAR_name("RMCONFIG_DATA/PLAYER_LOD_LOW_NEAR"),        VAR_name("RMCONFIG_DATA/PLAYER_LOD_LOW_FAR"));
    bindDetailRange(all.superLow,   VAR_name("RMCONFIG_DATA/PLAYER_LOD_SLOW_NEAR"),       VAR_name("RMCONFIG_DATA/PLAYER_LOD_SLOW_FAR"));
    bindDetailRange(all.headHigh,   VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_HIGH_NEAR"),   VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_HIGH_FAR"));
    bindDetailRange(all.headMedium, VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_MED_NEAR"),    VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_MED_FAR"));
    bindDetailRange(all.headLow,    VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_LOW_NEAR"),    VAR_name("RMCONFIG_DATA/PLAYERHEAD_LOD_LOW_FAR"));
    bindDetailRange(all.shadowHigh, VAR_name("RMCONFIG_DATA/PLAYERSHADOW_LOD_HIGH_NEAR"), VAR_name("RMCONFIG_DATA/PLAYERSHADOW_LOD_HIGH_FAR"));
    bindDetailRange(all.shadowLow,  VAR_name("RMCONFIG_DATA/PLAYERSHADOW_LOD_LOW_NEAR"),  VAR_name("RMCONFIG_DATA/PLAYERSHADOW_LOD_LOW_FAR"));
    // clang-format on
    s_people = {.posesEverybody = MATCH_hooks.link.isActive()};
    RMCONFIG_addListener(RMSOFTSHADOW_applyConfig);
}

void RMPLAYER_beginFrame()
{
    constexpr float kPoseBlendInPlay = 0.02f;
    RM_setPoseBlend(match().state.playState == PlayState::open && !gPicture.replay ? kPoseBlendInPlay : 0);
    s_people.posePolicy.beginFrame(SGR_projectToScreen(gMatchSetup.ball.position), SGR_getScreenWidth(),
                                   SGR_getScreenHeight());
    const std::pair camera(gPicture.style, gPicture.shot);
    if (std::exchange(s_people.cameraOfLights, camera) != camera)
        RMPLAYER_forgetLights();
    // In each frame, since the scene gives the models new ranges when the quality changes.
    for (const std::size_t first : {0, MatchTeam::kPlayers})
        if (SGR::ModelSet* set = s_people.sets[first])
            favourGoalkeeper(*set);
}

void RMPLAYER_drawDebug()
{
    if (!VAR_getint("SHOW_PLAYER_LODS"))
        return;
    for (int index = 0; index < kScenePeople; ++index)
        if (const ScenePlayer& person = gMatchSetup.player[index]; person.bOnField && person.drawn)
            printDetailLevels(index, *RMPLAYER_getModelSet(index));
}

void RMPLAYER_applyKitDirt(const ScenePlayer& person, int index)
{
    if (SGR::ModelSet* const set = RMPLAYER_getModelSet(index))
        KITDIRT_apply(*set, person.kitDirt);
}

void RMPLAYER_resetKitDirt()
{
    for (ScenePlayer& person : gMatchSetup.player)
    {
        KITDIRT_clear(person.kitDirt);
        RMPLAYER_applyKitDirt(person, indexOfPerson(person));
    }
}

void RMPLAYER_forgetLights()
{
    s_people.lights = {};
}

float RMPLAYER_getHeightScale(const ScenePlayer& person)
{
    return gPicture.sameHeight ? 1 : person.heightScale;
}

SGR::ModelSet* RMPLAYER_getModelSet(int index)
{
    return s_people.sets[index];
}

BodyDetail RMPLAYER_getBodyDetail(int index)
{
    const SGR::ModelSet* const set = RMPLAYER_getModelSet(index);
    const int selected = set ? SGR_getLodSelection(*set, kBodyGroup) : SGR::DetailGroup::kNone;
    if (selected == SGR::DetailGroup::kNone)
        return BodyDetail::none;
    return BodyDetail(std::ranges::find(s_people.bodyEntries, selected) - s_people.bodyEntries.begin());
}
