// Where a cut-scene takes place, and which side it is about.

#include "geom2d/measure.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"
#include "pres/cut_scene/scene_state.h"

namespace Animation
{

namespace
{

int sideOfScene(CutSceneKind kind)
{
    const FoulRecord& foul = match().foul;
    const auto sideOf = [](PlayerRef player, int otherwise)
    { return player ? player->team->index : otherwise; };
    const int restarting = match().state.restartTeam;
    switch (kind)
    {
    case CutSceneKind::beforePenalty:
    case CutSceneKind::corner:
    case CutSceneKind::freeKick:
        return restarting;
    case CutSceneKind::matchEnd:
    {
        const int winner = MATCHTRACK_getWinner();
        return winner == kNeitherTeam ? 0 : winner;
    }
    case CutSceneKind::goalCelebration:
        return sideOf(NIS_findCast(SceneCasting::charged, 0), 0);
    case CutSceneKind::foul:
    case CutSceneKind::injury:
        return sideOf(foul.offender, 0);
    case CutSceneKind::substitution:
    case CutSceneKind::substitutionProtest:
        return sideOf(match().flow.substituted, 0);
    case CutSceneKind::shootoutGoal:
    case CutSceneKind::shootoutMiss:
        return sideOf(match().state.previousShootoutKicker, 0);
    default:
        return 0;
    }
}

// Scenes that are written for the quarter of +x and +z move to the one that holds the point.
ScenePlacement quarterOf(Vector3 point)
{
    return {.rotation = point.z < 0 ? 0.5f : 0, .mirror = (point.x < 0) != (point.z < 0)};
}

// Scenes that are written around their origin. Their +x side looks to the middle of the pitch, so that the
// camera finds room there.
ScenePlacement around(Vector3 point)
{
    constexpr float kFromLines = 320;
    const Vector3 origin = AI_clampToPitch({point.x, 0, point.z}, kFromLines);
    return {.origin = origin, .rotation = origin.x > 0 ? 0.5f : 0};
}

ScenePlacement placementOf(CutSceneKind kind)
{
    const FoulRecord& foul = match().foul;
    const BallState& ball = match().ball;
    switch (kind)
    {
    case CutSceneKind::beforePenalty:
        return quarterOf({1, 0, ball.restartSpot.z});
    case CutSceneKind::goalCelebration:
    {
        const PlayerRef scorer = NIS_findCast(SceneCasting::charged, 0);
        return quarterOf(scorer ? PLAYER_getPosition(*scorer) : ball.position);
    }
    case CutSceneKind::corner:
        return quarterOf(ball.outPoint);
    case CutSceneKind::foul:
        return around(foul.offender ? PLAYER_getPosition(*foul.offender) : foul.position);
    case CutSceneKind::injury:
    case CutSceneKind::freeKick:
        return around(foul.position);
    default:
        return {};
    }
}

// Returns how much further out than the written lines those of the pitch lie.
Vector3 offsetOf(SceneAnchor anchor)
{
    const bool touchLine = anchor == SceneAnchor::touchLine || anchor == SceneAnchor::corner;
    const bool goalLine = anchor == SceneAnchor::goalLine || anchor == SceneAnchor::corner;
    return {touchLine ? match().pitch.halfWidth - kWrittenHalfPitch[0] : 0, 0,
            goalLine ? match().pitch.halfLength - kWrittenHalfPitch[1] : 0};
}

} // namespace

// The first role that names a player of the scene's side, or of the other one, settles which side that is.
void NIS_settleSide(const SceneShot& shot, CutSceneKind kind)
{
    g_scene->side = sideOfScene(kind);
    if (kind == CutSceneKind::matchEnd || kind == CutSceneKind::shootoutGoal ||
        kind == CutSceneKind::shootoutMiss)
        return;
    for (const ScenePerson& person : shot.people)
    {
        const bool own = person.side == SceneSide::own;
        const PlayerRef player = own || person.side == SceneSide::other
                                     ? NIS_findCast(person.casting, own ? g_scene->side : 1 - g_scene->side)
                                     : PlayerRef();
        if (!player)
            continue;
        g_scene->side = own ? player->team->index : 1 - player->team->index;
        return;
    }
}

void NIS_placeShot(const SceneShot& shot, CutSceneKind kind)
{
    // All shots share the place of the first one, which clears the pitch: afterwards nobody is where he was.
    if (!g_scene->occasion)
        g_scene->occasion = placementOf(kind);
    ScenePlacement& placement = g_scene->placement;
    placement = shot.fixed ? ScenePlacement() : *g_scene->occasion;
    placement.origin += placement.turn(offsetOf(shot.anchor));
}

} // namespace Animation
