#include "render/match/frame_capture.h"

#include "anim/match_animation.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "render/match/picture.h"
#include "render/modules/crowd.h"

namespace
{

constexpr int kCapturedActors = ReplayFrameState::kActors;
// Whatever moves further in one step was put there, and must not be seen on its way. In units.
constexpr float kLongestActorStep = 64, kLongestBallStep = 200;

struct CapturedStep
{
    ReplayFrameState state;
    std::optional<CameraView> camera;
};

// When a keeper catches the ball, his hands may be some 40 cm away from it. The simulation puts the ball into
// them at once; the picture lets it glide there from where it would have flown.
class CatchGlide
{
public:
    // Returns where the ball is shown in this step.
    Vector3 follow(const BallState& ball);

private:
    static constexpr int kFrames = 10;
    static constexpr float kFarthest = 32; // units; a ball that is farther from the hands was put there

    bool m_held = false;
    Vector3 m_position, m_step; // of the ball in the last step
    Vector3 m_gap;              // from the hands to the flight at the catch
    int m_framesLeft = 0;
};

Vector3 CatchGlide::follow(const BallState& ball)
{
    const Vector3 flownOn = m_position + m_step;
    m_step = ball.position - m_position;
    m_position = ball.position;
    if (!std::exchange(m_held, ball.held) && ball.held)
    {
        m_gap = flownOn - ball.position;
        m_framesLeft = VEC3_length(m_gap) <= kFarthest ? kFrames : 0;
    }
    if (!ball.held || m_framesLeft == 0)
        return ball.position;
    const float left = float(m_framesLeft--) / kFrames;
    const Vector3 shown = ball.position + m_gap * (left * left);
    return {shown.x, std::max(shown.y, 0.0f), shown.z};
}

struct RenderCache
{
    std::array<CapturedStep, 2> halves;
    std::size_t newest = 0;
    bool duplicate = true;
    float fraction = 0;
    float poseBlend = 0.02f;
    CatchGlide catchGlide;
    std::vector<Animation::AnimHandleCache> handles; // by actor; empty outside a match

    CapturedStep& newer() { return halves[newest]; }
    CapturedStep& older() { return halves[1 - newest]; }
};
RenderCache s_renderCache;
void (*s_netCaptureHook)(ReplayFrameState::NetState&) = [](ReplayFrameState::NetState&) {};

const Animation::VORNActor& actorOfSlot(int actor)
{
    if (actor >= MatchActors::kPlayers)
        return match().actors->all[actor];
    const auto [side, slot] = std::div(actor, ReplayFrameState::kActorsOfSide);
    return ACTOR_of(*match().teams[side].players[slot]);
}

ReplayFrameState::Placement capturePlacement(const Animation::Actor& actor)
{
    constexpr float kFarthest = 32000, kParked = 32016;
    const Vector3 position = actor.getPosition();
    const bool outside = std::abs(position.x) > kFarthest || std::abs(position.z) > kFarthest;
    return {outside ? Vector3{kParked, 0, kParked} : position, actor.getFacing()};
}

void captureMatch(ReplayFrameState& state)
{
    const BallState& ball = match().ball;
    state.ballPosition = s_renderCache.catchGlide.follow(ball);
    state.ballOrientation = ball.orientation;
    state.netContact = std::uint8_t(ball.netState);
    state.netPart = std::uint8_t(ball.netContactPart);
    state.holder = {};
    if (ball.possessor)
        state.holder = {std::int8_t(ball.possessor->team->index), std::int8_t(ball.possessor->slot)};
    for (std::size_t side = 0; side < 2; ++side)
    {
        state.playerCounts[side] = std::uint8_t(match().teams[side].playerCount);
        state.crowdExcited[side] = RM_isCrowdExcited(int(side));
    }
    for (int actor = 0; actor < kCapturedActors; ++actor)
    {
        const bool present = state.isPresent(actor);
        state.placements[actor] =
            present ? capturePlacement(actorOfSlot(actor)) : ReplayFrameState::Placement{};
        state.poses[actor] = present ? actorOfSlot(actor).writeRecord() : Animation::FrameRecord{};
    }
    state.frame = match().state.clock.frame;
    state.nets = {};
    s_netCaptureHook(state.nets);
}

bool wasPlaced(Vector3 from, Vector3 to, float longestStep)
{
    return MATCHMATH_planarLength(to - from) > longestStep;
}

bool isContinuous(const StatePair& states, int actor)
{
    return states.older.isPresent(actor) &&
           !wasPlaced(states.older.placements[actor].position, states.newer.placements[actor].position,
                      kLongestActorStep);
}

} // namespace

void RM_openFrameCapture()
{
    RM_closeFrameCapture();
    s_renderCache.handles.reserve(kCapturedActors);
    for (int actor = 0; actor < kCapturedActors; ++actor)
        s_renderCache.handles.emplace_back(Animation::ANIM_getPoseEngine());
}

void RM_closeFrameCapture()
{
    s_renderCache = {};
}

const ReplayFrameState& RM_captureFrameState(const CameraView* view, bool cut)
{
    RenderCache& cache = s_renderCache;
    cache.newest = 1 - cache.newest;
    captureMatch(cache.newer().state);
    cache.newer().camera = view ? std::optional(*view) : std::nullopt;
    if (std::exchange(cache.duplicate, false) || cut)
        cache.older() = cache.newer();
    std::ranges::for_each(cache.handles, &Animation::AnimHandleCache::age);
    return cache.newer().state;
}

void RM_requestCacheDuplicate()
{
    s_renderCache.duplicate = true;
}

void RM_setNetCaptureHook(void (*hook)(ReplayFrameState::NetState&))
{
    if (hook)
        s_netCaptureHook = hook;
}

void RM_setRenderFraction(std::int32_t fraction)
{
    s_renderCache.fraction = std::clamp(float(fraction) / 65536, 0.0f, 1.0f);
}

StatePair RM_chooseStates()
{
    return gPicture.replay.value_or(
        StatePair{s_renderCache.older().state, s_renderCache.newer().state, s_renderCache.fraction});
}

double RM_getShownFrame()
{
    const StatePair states = RM_chooseStates();
    return std::lerp(double(states.older.frame), double(states.newer.frame), double(states.fraction));
}

std::optional<CameraView> RM_interpolateCamera()
{
    constexpr float kNarrowestView = 0.01f; // radians
    const std::optional<CameraView>&from = s_renderCache.older().camera, &to = s_renderCache.newer().camera;
    const float fraction = s_renderCache.fraction;
    std::optional<CameraView> view = to;
    if (from && to && fraction < 1)
    {
        for (const auto field : {&CameraView::position, &CameraView::target})
            (*view).*field = (*from).*field + ((*to).*field - (*from).*field) * fraction;
        for (const auto field : {&CameraView::fieldOfView, &CameraView::near, &CameraView::far})
            (*view).*field = std::lerp((*from).*field, (*to).*field, fraction);
        for (const auto angle : {&CameraView::heading, &CameraView::pitch, &CameraView::roll})
            (*view).*angle =
                (*from).*angle + std::remainder((*to).*angle - (*from).*angle, kRadiansPerTurn) * fraction;
    }
    if (view && view->fieldOfView <= 0)
        view->fieldOfView = kNarrowestView;
    return view;
}

InterpolatedScene RM_interpolateScene(const StatePair& states)
{
    const auto& [older, newer, fraction] = states;
    const auto between = [&](Vector3 from, Vector3 to) { return from + (to - from) * states.fraction; };
    InterpolatedScene scene = {newer.ballPosition, newer.ballOrientation};
    if (!wasPlaced(older.ballPosition, newer.ballPosition, kLongestBallStep))
        scene = {between(older.ballPosition, newer.ballPosition),
                 QUAT_blend(older.ballOrientation, newer.ballOrientation, fraction)};
    for (int actor = 0; actor < kCapturedActors; ++actor)
    {
        const Vector3 position = newer.placements[actor].position;
        scene.positions[actor] =
            isContinuous(states, actor) ? between(older.placements[actor].position, position) : position;
    }
    return scene;
}

Animation::Pose RM_evaluatePose(int actor, bool faceAndHands)
{
    const StatePair states = RM_chooseStates();
    const Animation::FrameRecord& newer = states.newer.poses[actor];
    return Animation::ANIM_evaluatePoseAt(isContinuous(states, actor) ? states.older.poses[actor] : newer,
                                          &newer, states.fraction, s_renderCache.handles[actor],
                                          {faceAndHands, s_renderCache.poseBlend});
}

void RM_setPoseBlend(float threshold)
{
    if (threshold >= 0 && threshold <= 1)
        s_renderCache.poseBlend = threshold;
}

float RM_getActorSpeed(int actor)
{
    const StatePair states = RM_chooseStates();
    return MATCHMATH_planarLength(states.newer.placements[actor].position -
                                  states.older.placements[actor].position);
}
