#include "forge/motion/touch.h"

#include "forge/motion/curve.h"
#include "system/angle.h"

namespace Motion
{

namespace
{

// A place on the skin, from the bone's joint, and where it looks.
struct Skin
{
    int bone;
    Vector3 place, outwards;
};

Skin skinOf(const KeyedTouch& touch)
{
    const bool right = touch.part == BallPart::rightFoot || touch.part == BallPart::rightThigh ||
                       touch.part == BallPart::rightHand;
    const int side = right ? kRight : kLeft;
    const float out = right ? -1.0f : 1.0f; // away from the middle
    switch (touch.part)
    {
    case BallPart::chest:
        return {kChest, {0, 0.02f, 0.13f}, {0, 0.35f, 1}};
    case BallPart::head:
        return {kHead, {0, 0.09f, 0.10f}, {0, 0.35f, 1}};
    case BallPart::leftThigh:
    case BallPart::rightThigh:
        return {leg(kHip, side), {0, -0.30f, 0.075f}, {0, 0, 1}};
    case BallPart::leftHand:
    case BallPart::rightHand:
        return {arm(kWrist, side), {-out * 0.02f, -0.10f, 0}, {-out, 0, 0}};
    case BallPart::leftFoot:
    case BallPart::rightFoot:
        break;
    }
    const int ankle = leg(kAnkle, side);
    switch (touch.spot)
    {
    case Spot::inside:
        return {ankle, {-out * 0.045f, -0.045f, 0.05f}, {-out, 0, 0.2f}};
    case Spot::outside:
        return {ankle, {out * 0.045f, -0.055f, 0.08f}, {out, 0.1f, 0.6f}};
    case Spot::sole:
        return {ankle, {0, -kSole, 0.08f}, {0, -1, 0}};
    case Spot::heel:
        return {ankle, {0, -0.06f, -kHeel}, {0, 0, -1}};
    case Spot::toe:
        return {ankle, {0, -0.07f, kToeTip}, {0, 0.2f, 1}};
    default:
        return {ankle, {out * -0.01f, -0.02f, 0.09f}, {0, 0.75f, 0.65f}};
    }
}

} // namespace

Vector3 ballAt(const Body& body, const ClipFrame& frame, const KeyedTouch& touch)
{
    const Skin skin = skinOf(touch);
    const Placed bone = placeOnPitch(body, frame)[std::size_t(skin.bone)];
    const Vector3 place = bone.joint + rotated(skin.place, bone.turn),
                  outwards = rotated(VEC3_scaletolength(skin.outwards, kBallRadius), bone.turn);
    if (touch.height != kBallRadius)
        return place + outwards;
    // It lies on the ground, as near as the foot lets it.
    const float above = place.y - kBallRadius,
                away = std::sqrt(std::max(kBallRadius * kBallRadius - above * above, 0.0f));
    const Vector3 ball = place + VEC3_scaletolength({outwards.x, 0, outwards.z}, away);
    return {ball.x, kBallRadius, ball.z};
}

namespace
{

constexpr float kClear = 0.025f; // a foot that swings stays so far above the ground
constexpr int kReaching = 7;     // frames before and after a touch in which the foot changes its height

// Up or down, so that the ball has the height that was asked for.
void lift(const Body& body, std::span<ClipFrame> frames, const KeyedTouch& touch)
{
    const int side = touch.part == BallPart::rightFoot ? kRight : kLeft,
              at = std::clamp(int(std::lround(touch.first)), 0, int(frames.size()) - 1);
    KeyedTouch anyHeight = touch;
    anyHeight.height.reset();
    const float up = *touch.height - ballAt(body, frames[at], anyHeight).y;
    const int first = std::max(at - kReaching, 0),
              last = std::min<int>(at + kReaching, int(frames.size()) - 1);
    std::vector<Placed> ankles;
    std::vector<float> tooLow; // when it goes as far down as the ball asks for
    for (int i = first; i <= last; ++i)
    {
        Placed& ankle = ankles.emplace_back(placeFromRoot(body, frames[i])[leg(kAnkle, side)]);
        const float room = std::max(ankle.joint.y + lowestOfFoot(ankle.turn) - kClear, 0.0f),
                    change = up * (0.5f + 0.5f * MATH_cos(0.5f * float(i - at) / float(kReaching + 1)));
        ankle.joint.y += change;
        tooLow.push_back(std::max(-change - room, 0.0f));
    }
    const std::vector<float> back = softened(tooLow, 1);
    for (int i = first; i <= last; ++i)
    {
        Placed& ankle = ankles[i - first];
        ankle.joint.y += back[i - first];
        reachFor(body, frames[i], side, ankle);
    }
}

Vector3 direction(float turns)
{
    const SineCosine way = MATH_sincos(turns);
    return {way.sine, 0, way.cosine};
}

} // namespace

void meetBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
              const BallFlight& flight)
{
    if (touches.empty())
        return;
    const int last = int(frames.size()) - 1;
    const auto frameAt = [&](float frame) { return std::clamp(int(std::lround(frame)), 0, last); };
    for (const KeyedTouch& touch : touches)
        if (touch.height && (touch.part == BallPart::leftFoot || touch.part == BallPart::rightFoot))
            for (int pass = 0; pass < 2; ++pass)
                lift(body, frames, touch);

    std::vector<Vector3> balls(frames.size());
    const auto touchedAt = [&](const KeyedTouch& touch, int frame)
    {
        Vector3 ball = ballAt(body, frames[frame], touch);
        // Two hands have it between them.
        const auto other = std::ranges::find_if(touches, [&](const KeyedTouch& t)
                                                { return &t != &touch && t.first == touch.first; });
        if (other != touches.end())
            ball = (ball + ballAt(body, frames[frame], *other)) / 2;
        return ball;
    };
    for (int i = 0; i <= last; ++i)
    {
        const auto next =
            std::ranges::find_if(touches, [&](const KeyedTouch& t) { return frameAt(t.last) >= i; });
        if (next == touches.end())
            continue;
        const int first = frameAt(next->first);
        if (i >= first || next == touches.begin())
            balls[i] = touchedAt(*next, std::max(i, first));
        else
        {
            const KeyedTouch& before = *(next - 1);
            const int from = frameAt(before.last);
            const Vector3 a = touchedAt(before, from), b = touchedAt(*next, first);
            balls[i] = a + (b - a) * (float(i - from) / float(first - from));
        }
    }
    // After the last touch it flies where he kicked it, or rolls on with him.
    const KeyedTouch& end = touches.back();
    const int from = frameAt(end.last);
    const ClipFrame &goal = frames[last], &before = frames[std::max(last - 3, 0)];
    const float takenAlong =
        VEC3_distance({goal.rootX, 0, goal.rootZ}, {before.rootX, 0, before.rootZ}) * 20; // metres a second
    for (int i = from + 1; i <= last; ++i)
    {
        const float time = std::min(float(i - from) / 60, 0.25f); // a clip has room for 19 m around its start
        balls[i] = balls[from];
        balls[i] += flight.kicked ? direction(flight.way / 360) * (flight.speed * time)
                                  : direction(frames[last].heading) * (takenAlong * time);
        balls[i].y = std::max(kBallRadius, balls[from].y - 4.9f * time * time);
    }
    for (int i = 0; i <= last; ++i)
        frames[i].ball = turned(balls[i] - Vector3{frames[i].rootX, 0, frames[i].rootZ}, -frames[i].heading);
}

} // namespace Motion
