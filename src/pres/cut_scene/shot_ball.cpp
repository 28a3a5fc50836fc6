#include "pres/cut_scene/shot_ball.h"

#include "anim/match_animation.h"
#include "geom2d/measure.h"
#include "match/ball/possession.h"
#include "match/core/actors.h"
#include "match/core/match.h"

namespace Animation
{

static bool isBallCue(SceneCueKind kind)
{
    return kind == SceneCueKind::carry || kind == SceneCueKind::place || kind == SceneCueKind::kick;
}

void ShotBall::begin(const SceneShot& shot, const ScenePlacement& placement, std::span<const int> actors,
                     int firstFrame, int lastFrame)
{
    m_script.keys.clear();
    m_script.events.clear();
    m_holders.clear();
    m_frame = firstFrame;
    std::vector<const SceneCue*> cues;
    for (const SceneCue& cue : shot.cues)
        if (isBallCue(cue.kind) && actors[cue.person] >= 0)
            cues.push_back(&cue);
    for (std::size_t i = 0; i < cues.size(); i++)
    {
        const SceneCue& cue = *cues[i];
        m_holders.push_back({cue.frame, actors[cue.person]});
        if (cue.kind == SceneCueKind::carry)
            hold(*ANIM_findSequence("M_STAND_WBALL"), cue.frame,
                 i + 1 < cues.size() ? cues[i + 1]->frame : lastFrame);
        else if (cue.kind == SceneCueKind::place)
            hold(*ANIM_findSequence(kPlaceBallMove), cue.frame, {});
        else
            kick(cue);
    }
    const BallConstants& physics = match().ball.constants;
    m_prop.begin(m_script, {.keys = placement, .time = float(firstFrame)},
                 {physics.dragXZ, physics.dragY, physics.gravity, 1 - physics.rolling});
    m_prop.placeAt(shot.ball ? placement.place(*shot.ball) : kOutOfSight);
}

// The ball lies in the hand as it does in the move; without an end, as long as there.
void ShotBall::hold(const Sequence& move, int from, std::optional<int> until)
{
    const SequenceEvent* const written = move.findEvent(EventKind::ballInOtherHand);
    if (!written)
        return;
    SequenceEvent event = *written;
    event.frame = std::int16_t(from);
    event.hold.lastFrame = std::int16_t(until.value_or(from + written->hold.lastFrame));
    m_script.events.push_back(event);
}

void ShotBall::kick(const SceneCue& cue)
{
    const Sequence* const move = ANIM_findSequence(cue.move.data());
    const SequenceEvent* const contact = move ? move->findEvent(EventKind::ballContact) : nullptr;
    const Vector3 target{cue.x, 0, cue.z};
    const int met = cue.frame + (contact ? contact->frame : 0);
    m_script.keys.push_back({.keyFrame = std::int16_t(met),
                             .endFrame = std::int16_t(met + cue.number),
                             .distance = MATCHMATH_planarLength(target),
                             .angle = MATCHMATH_heading({}, target),
                             .lob = cue.speed > 0});
}

void ShotBall::update()
{
    const int frame = m_frame++;
    if (m_holders.empty())
        return;
    const auto next =
        std::ranges::find_if(m_holders, [&](const Holder& holder) { return holder.frame > frame; });
    const Holder& holder = next == m_holders.begin() ? *next : *std::prev(next);
    m_prop.update(1, match().actors->all[holder.actor]);
    show(m_prop.position());
}

// A ball on the ground rolls as far as it moves.
void ShotBall::show(Vector3 position) const
{
    BallState& ball = match().ball;
    const Vector3 way{position.x - ball.position.x, 0, position.z - ball.position.z};
    const float distance = MATCHMATH_planarLength(way);
    const Quaternion orientation = ball.orientation;
    BALL_reset(position, KeepHolder::no);
    constexpr float kLongestRoll = 40; // in one frame; beyond it the ball has been put elsewhere
    if (distance > 0.01f && distance < kLongestRoll)
        ball.orientation = QUAT_normalize(QUAT_rotation(VEC3_cross({0, 1, 0}, way / distance),
                                                        distance / BallState::kRadius * kTurnsPerRadian) *
                                          orientation);
}

} // namespace Animation
