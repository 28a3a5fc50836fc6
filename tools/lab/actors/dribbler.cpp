#include "lab/actors/dribbler.h"

#include "lab/motion/motion_play.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"

namespace Lab
{

using namespace Animation;

const DribbleCallbacks Dribbler::kCallbacks = {.touch = [](DribbleNode&, MatchPlayer& player)
                                               { BALL_setPossessor(player, Touch::plain); }};

Dribbler::Dribbler(Drill& drill, MatchPlayer& player, Trace* trace)
    : m_drill(drill), m_player(player), m_trace(trace)
{
}

void Dribbler::begin(Vector3 position, float heading, float speed)
{
    constexpr float kStride = 40;
    m_drill.place(m_player, position, heading);
    BALL_reset(PLANE_offset(position, kStride, heading), KeepHolder::no);
    ACTOR_of(m_player).setNode(ANIM_allocNode<DribbleNode>(m_player, kCallbacks, 1.0f, speed, 0.0f), heading,
                               6);
    steer(heading, speed);
    m_touchedMoves.clear();
}

DribbleNode* Dribbler::node() const
{
    return ACTOR_of(m_player).currentNode().as<DribbleNode>();
}

void Dribbler::steer(float heading, float speed)
{
    m_heading = heading;
    m_speed = speed;
}

void Dribbler::play(int frames)
{
    for (int frame = 0; frame < frames; ++frame)
        step();
}

void Dribbler::step()
{
    const BallState& ball = match().ball;
    if (DribbleNode* dribble = node())
    {
        dribble->setTargetFacing(m_heading);
        dribble->setTargetSpeed(m_speed);
    }
    const Vector3 before = ball.position, expected = BALL_predictPosition(1, Extend::yes);
    const int frame = match().state.clock.frame;
    m_drill.step();
    const bool touched = node() && node()->getTouchCount() > 0 && node()->getFramesSinceTouch() == 0;
    if (touched || ball.path.launchFrame == frame)
        measureTouch(before);
    else if (VEC3_distance(ball.position, expected) > 0.01f)
        ++m_figures.framesMovedByOther;
    if (node() && node()->getTouchCount() > 0)
        m_figures.farthestBall = std::max(
            m_figures.farthestBall, MATCHMATH_planarDistance(PLAYER_getPosition(m_player), ball.position));
    if (m_trace)
        m_trace->record(m_player);
}

static float distanceToSegment(Vector3 point, Vector3 from, Vector3 to)
{
    const float share = VEC3_dot(point - from, to - from) / VEC3_dot(to - from, to - from);
    return VEC3_distance(point, from + (to - from) * std::clamp(share, 0.0f, 1.0f));
}

float footGap(const BodyShot& body, Vector3 ball)
{
    const Vector3 centre = (ball + Vector3{0, BallState::kRadius, 0}) * kMetres;
    return std::min(distanceToSegment(centre, body.heels[0], body.toeTips[0]),
                    distanceToSegment(centre, body.heels[1], body.toeTips[1])) -
           BallState::kRadius * kMetres;
}

void Dribbler::measureTouch(Vector3 ball)
{
    const NodeRef<> input = node() ? node()->getActiveInput() : nullptr;
    if (!input || input->getKind() == NodeKind::moveGroup)
        return;
    const auto& move = static_cast<const ClipNode&>(*input).getSequence();
    m_touchedMoves.push_back(&move);
    const float gap = footGap(bodyOf(ACTOR_of(m_player)), ball);
    if (gap > m_figures.largestFootGap)
    {
        m_figures.largestFootGap = gap;
        m_figures.worstMove = move.name;
    }
}

bool Dribbler::isDribblingTowards(float heading, float speed) const
{
    constexpr float kWidestAngle = 15 / 360.0f, kSpeedTolerance = 1, kWithinReach = 240;
    const auto [distance, toBall] =
        PLANE_distanceheading(match().ball.position, PLAYER_getPosition(m_player));
    return node() && node()->getTouchCount() > 0 && distance < kWithinReach &&
           MATCHMATH_absWrapTurn(toBall - heading) < kWidestAngle &&
           std::abs(PLAYER_getSpeed(m_player) - speed) < kSpeedTolerance;
}

} // namespace Lab
