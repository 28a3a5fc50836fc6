#include "render/match/scene_update.h"

#include "geom2d/measure.h"
#include "input/controllers.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/search.h"
#include "match/flow/farewells.h"
#include "render/match/driver.h"
#include "render/match/frame_capture.h"
#include "render/match/picture.h"
#include "render/match/presentation_switches.h"
#include "render/match/scene_setup.h"
#include "render/modules/crowd.h"
#include "render/modules/goal_nets.h"
#include "render/people/appearance.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "system/settings.h"

namespace
{

bool s_playersShown = true;

void placeRenderCamera(const CameraPose& pose, const CameraLens& lens)
{
    gMatchSetup.camera = pose;
    gMatchSetup.lens = lens;
    gMatchSetup.stadium.skytransform.SetTranslation(pose.position.x, pose.position.y, pose.position.z);
}

// On the number pad 8, 2, 4 and 6 move, + and - climb, 7 and 9 turn, and 1 and 3 look up and down.
void flyDebugCamera()
{
    enum ScanCode
    {
        seven = 71,
        eight,
        nine,
        minus,
        four,
        six = 77,
        plus,
        one,
        two,
        three
    };
    const auto axis = [](ScanCode more, ScanCode less)
    { return float(CONTROLLERS_iskeyheld(more)) - float(CONTROLLERS_iskeyheld(less)); };
    DEBUGCAM_update(
        {axis(six, four), axis(plus, minus), axis(eight, two), axis(seven, nine), axis(one, three)});
}

void updateRenderCamera()
{
    if (VAR_getint("USE_DEBUG_CAMERA"))
    {
        if (!VAR_getint("LOCK_DEBUG_CAMERA"))
            flyDebugCamera();
        return placeRenderCamera(DEBUGCAM_getpose(), DEBUGCAM_getlens());
    }
    // A replay's views are not captured, and a held view has nothing to move towards.
    const bool asPublished = gPicture.view && (gPicture.replay || gPicture.shot == CameraShot::hold);
    if (const std::optional<CameraView> view = asPublished ? gPicture.view : RM_interpolateCamera())
        RM_setRenderCamera(*view);
}

void setShadowSwitches(std::span<std::int32_t, kShadowLights> switches)
{
    for (int light = 0; std::int32_t & drawn : switches)
        drawn = light++ < gMatchSetup.lighting.shadowLightCount;
}

// Tall people are drawn taller than the simulation has them. Returns the factor by which the ball must be
// drawn higher to meet their hands, heads and feet; it ends a step away from them.
float heightScaleAt(Vector3 place, const InterpolatedScene& scene)
{
    constexpr float kReach = 50, kFree = 130; // units, on the ground
    float weights = 0, growth = 0;
    for (const ScenePlayer& person : gMatchSetup.player)
    {
        const float distance = MATCHMATH_planarDistance(scene.positions[RM_getActorIndex(person)], place);
        const float weight = std::clamp((kFree - distance) / (kFree - kReach), 0.0f, 1.0f);
        weights += weight;
        growth += weight * (RMPLAYER_getHeightScale(person) - 1);
    }
    return 1 + growth / std::max(weights, 1.0f);
}

void updateSceneBall(SceneBall& ball, const InterpolatedScene& scene)
{
    ball.position = scene.ballPosition;
    ball.position.y = ball.position.y * heightScaleAt(scene.ballPosition, scene) + BallState::kRadius;
    ball.transform = QUAT_tomatrix(scene.ballOrientation);
    MAT4_translate(ball.transform, ball.position);
    setShadowSwitches(ball.bDrawShadow);
}

// Lets each record follow its player to his present slot, which can change (see RM_getPersonOfActor).
// Records whose players are gone take the slots that remain, so only a substitute's record is dressed again.
void reslotSide(int side, std::span<ScenePlayer> records)
{
    std::array<int, MatchTeam::kPlayers> ids;
    std::ranges::transform(records, ids.begin(), &ScenePlayer::playerId);
    const auto slots = TEAM_findSlots(side, ids);
    for (std::size_t i = 0; i < slots.size(); ++i)
        records[i].indexInSide = slots[i];
}

void dressAgain(int record)
{
    ScenePlayer& person = gMatchSetup.player[record];
    RM_buildPlayerAppearance(person);
    RMPLAYER_updateKitTextWithFont(record, person, kTeamFont);
    RMPLAYER_applyKitDirt(person, record);
    RM_hooks.nameChanged(record);
    person.dirty = 0;
}

void followLineUps()
{
    for (const MatchTeam& team : match().teams)
    {
        const int first = team.index * MatchTeam::kPlayers;
        gMatchSetup.playersOfSide[team.index] = team.playerCount;
        reslotSide(team.index,
                   std::span(gMatchSetup.player).subspan(std::size_t(first), MatchTeam::kPlayers));
        for (int record = first; record < first + MatchTeam::kPlayers; ++record)
        {
            const ScenePlayer& person = gMatchSetup.player[record];
            const MatchPlayer& player = *team.players[person.indexInSide];
            if (person.indexInSide < team.playerCount &&
                (player.id != person.playerId || player.isKeeper() != bool(person.isKeeper)) &&
                !FLOW_isPredecessorShown(player))
                dressAgain(record);
        }
    }
}

bool takesPart(const ScenePlayer& person, const ReplayFrameState& state)
{
    if (person.side != kOfficialsSide)
        return (gPicture.replay || person.indexInSide < gMatchSetup.playersOfSide[person.side]) &&
               state.isPresent(RM_getActorIndex(person));
    if (person.indexInSide > 0)
        return gMatchSetup.allplayers.linesmenShown;
    return gMatchSetup.allplayers.refereeShown || MATCH_hooks.cutScenes.state() != CutSceneState::idle;
}

void placePeople(const InterpolatedScene& scene, const ReplayFrameState& state)
{
    const bool shown =
        s_playersShown && gMatchSetup.allplayers.setUpComplete && VAR_getint("DISABLE_PLAYERS") != 1;
    for (ScenePlayer& person : gMatchSetup.player)
    {
        const Vector3 position = person.position = scene.positions[RM_getActorIndex(person)];
        const bool parked = position.x > match().pitch.length;
        person.bOnField = shown && !parked && takesPart(person, state);
        person.transform.SetTranslation(position.x, position.y, position.z);
    }
}

} // namespace

void RM_updateScene(std::int32_t fraction)
{
    RM_hooks.describe(gPicture);
    RM_setRenderFraction(fraction);
    updateRenderCamera();
    const StatePair states = RM_chooseStates();
    const InterpolatedScene scene = RM_interpolateScene(states);
    RMNET_update(states);
    updateSceneBall(gMatchSetup.ball, scene);
    RM_updatePresentation();
    RM_updateCrowd();
    followLineUps();
    placePeople(scene, states.newer);
}

void RM_setRenderCamera(const CameraView& view)
{
    placeRenderCamera({view.position, view.heading, view.pitch, view.roll},
                      {view.fieldOfView, view.near, view.far});
}

void RM_updateDirtyPlayers()
{
    for (int record = 0; record < 2 * MatchTeam::kPlayers; ++record)
        if (gMatchSetup.player[record].dirty == 1)
            dressAgain(record);
}

void RM_showPlayers(bool shown)
{
    s_playersShown = shown;
}

int RM_getActorIndex(const ScenePlayer& person)
{
    return person.side * ReplayFrameState::kActorsOfSide + person.indexInSide;
}

const ScenePlayer& RM_getPersonOfActor(int actor)
{
    const auto person = std::ranges::find(gMatchSetup.player, actor, RM_getActorIndex);
    return person == std::end(gMatchSetup.player) ? gMatchSetup.player[actor] : *person;
}

Animation::Pose RM_supplyPose(int person, bool faceAndHands)
{
    ScenePlayer& record = gMatchSetup.player[person];
    if (!MATCH_hooks.cutScenes.isPlaying())
        record.bRedCardLeft = record.bRedCardRight = record.bYellowCardLeft = record.bYellowCardRight = 0;
    return gPoseHook ? gPoseHook(person, faceAndHands)
                     : RM_evaluatePose(RM_getActorIndex(record), faceAndHands);
}

Matrix44 RM_shadowProjection(int light, Vector3 position)
{
    constexpr float kLowestSlope = 0.01f;
    Vector3 towardsLight = gMatchSetup.lighting.shadowLights[light];
    if (gMatchSetup.isNight)
        towardsLight = towardsLight - position;
    if (!(towardsLight.y > kLowestSlope * (std::abs(towardsLight.x) + std::abs(towardsLight.z))))
        return {{{}, {}, {}, {position.x, 0, position.z, 1}}};
    const float slopeX = -towardsLight.x / towardsLight.y, slopeZ = -towardsLight.z / towardsLight.y;
    return {{{1, 0, 0, 0},
             {slopeX, 0, slopeZ, 0},
             {0, 0, 1, 0},
             {position.x + slopeX * position.y, 0, position.z + slopeZ * position.y, 1}}};
}

void RM_setShadowFlags()
{
    for (ScenePlayer& person : gMatchSetup.player)
        setShadowSwitches(person.bDrawShadow);
    setShadowSwitches(gMatchSetup.ball.bDrawShadow);
}
