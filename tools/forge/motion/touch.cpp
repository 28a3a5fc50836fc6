#include "forge/motion/touch.h"

#include "forge/motion/arms.h"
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

Skin skinOf(BallPart part, Spot spot)
{
    const int side = sideOf(part);
    const float out = signOf(side); // away from the middle
    switch (part)
    {
    case BallPart::hip:
        return {kPelvis, {0, 0.05f, 0.11f}, {0, 0.1f, 1}};
    case BallPart::belly:
        return {kWaist, {0, 0.12f, 0.13f}, {0, 0.1f, 1}};
    case BallPart::chest:
        return {kChest, {0, 0.02f, 0.13f}, {0, 0.35f, 1}};
    case BallPart::head:
        return {kHead, {0, 0.09f, 0.10f}, {0, 0.35f, 1}};
    case BallPart::leftThigh:
    case BallPart::rightThigh:
        return {leg(kHip, side), {0, -0.30f, 0.075f}, {0, 0, 1}};
    case BallPart::leftHand:
    case BallPart::rightHand:
        return {arm(kWrist, side), {-out * 0.02f, -kPalmFromWrist, 0}, {-out, 0, 0}};
    case BallPart::leftFoot:
    case BallPart::rightFoot:
        break;
    }
    const int ankle = leg(kAnkle, side);
    switch (spot)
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

SkinPoint skinAt(const Body& body, const ClipFrame& frame, BallPart part, Spot spot)
{
    const Skin skin = skinOf(part, spot);
    const Placed bone = placeOnPitch(body, frame)[skin.bone];
    return {bone.joint + rotated(skin.place, bone.turn), rotated(VEC3_normalize(skin.outwards), bone.turn)};
}

Vector3 ballAt(const Body& body, const ClipFrame& frame, const KeyedTouch& touch)
{
    const SkinPoint skin = skinAt(body, frame, touch.part, touch.spot);
    const Vector3 place = skin.place, outwards = skin.outwards * kBallRadius;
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
// Frames before and after a touch in which the foot changes its height: more for a longer way.
constexpr int kReaching = 7;
constexpr float kReachingPerMetre = 10;

// Up or down, so that the ball has the height that was asked for.
void lift(const Body& body, std::span<ClipFrame> frames, const KeyedTouch& touch)
{
    const int side = sideOf(touch.part),
              at = std::clamp(int(std::lround(touch.first)), 0, int(frames.size()) - 1);
    KeyedTouch anyHeight = touch;
    anyHeight.height.reset();
    const float up = *touch.height - ballAt(body, frames[at], anyHeight).y;
    const int reaching = kReaching + int(std::max(up, 0.0f) * kReachingPerMetre);
    const int first = std::max(at - reaching, 0), last = std::min<int>(at + reaching, int(frames.size()) - 1);
    std::vector<Placed> ankles;
    std::vector<float> tooLow; // when it goes as far down as the ball asks for
    for (int i = first; i <= last; ++i)
    {
        Placed& ankle = ankles.emplace_back(placeFromRoot(body, frames[i])[leg(kAnkle, side)]);
        const float room = std::max(ankle.joint.y + lowestOfFoot(ankle.turn) - kClear, 0.0f),
                    change = up * (0.5f + 0.5f * MATH_cos(0.5f * float(i - at) / float(reaching + 1)));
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

// The ball's centre and the direction of a palm that touches it, in the axes of the chest.
struct Grip
{
    Vector3 ball, facing;
};

// Returns the grip that many frames after a catch. The ball travels to the chest in an arc that clears the
// face.
Grip gathered(const Grip& caught, int side, float frames)
{
    constexpr Vector3 kHugged = {0, -0.10f, 0.30f};
    constexpr float kDelay = 2, kGathering = 22; // frames
    constexpr float kArc = 0.4f;
    const float share = eased((frames - kDelay) / kGathering);
    const Vector3 inwards = {-signOf(side), 0, 0};
    return {caught.ball + (kHugged - caught.ball) * share + Vector3{0, 0, kArc * share * (1 - share)},
            VEC3_normalize(caught.facing + (inwards - caught.facing) * share)};
}

} // namespace

void reachForBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
                  Vector3 ball, const BallFlight& flight)
{
    constexpr float kEasing = 12;       // frames
    constexpr float kHandsApart = 0.5f; // of the ball's radius, from the middle between two hands
    const SineCosine tilt = MATH_sincos(flight.upwards / 360);
    const Vector3 rebound = direction(flight.way / 360) * tilt.cosine + Vector3{0, tilt.sine, 0};
    const bool both = std::ranges::count_if(touches, isHand, &KeyedTouch::part) > 1;
    for (const KeyedTouch& touch : touches)
    {
        if (!isHand(touch.part))
            continue;
        const int side = sideOf(touch.part);
        const ClipFrame met = frames[touch.first];
        const Placed chest = placeFromRoot(body, met)[kChest];
        Vector3 facing = turned(rebound, -met.heading);
        if (both)
            facing = VEC3_normalize(facing - rotated({signOf(side) * kHandsApart, 0, 0}, chest.turn));
        // Before and after the touch the hand keeps the place that it then has in front of the chest.
        const Quaternion intoChest = inverse(chest.turn);
        const Grip stopped{rotated(fromRoot(met, ball) - chest.joint, intoChest), rotated(facing, intoChest)};
        for (std::size_t i = 0; i < frames.size(); ++i)
            if (const float share = Span{touch.first, touch.last}.weight(float(i), kEasing); share > 0)
            {
                const Placed now = placeFromRoot(body, frames[i])[kChest];
                const Grip grip =
                    touch.last > touch.first ? gathered(stopped, side, float(i) - touch.first) : stopped;
                Vector3 centre = now.joint + rotated(grip.ball, now.turn);
                centre.y = std::max(centre.y, kBallRadius);
                const Vector3 palmFacing = rotated(grip.facing, now.turn);
                movePalm(body, frames[i], side, centre - palmFacing * kBallRadius, palmFacing, share);
            }
    }
}

void meetBall(const Body& body, std::span<ClipFrame> frames, std::span<const KeyedTouch> touches,
              const BallFlight& flight, std::optional<Vector3> stoppedAt)
{
    if (touches.empty())
        return;
    const int last = int(frames.size()) - 1;
    const auto frameAt = [&](float frame) { return std::clamp(int(std::lround(frame)), 0, last); };
    for (const KeyedTouch& touch : touches)
        if (touch.height && isFoot(touch.part))
            for (int pass = 0; pass < 4; ++pass)
                lift(body, frames, touch);

    std::vector<Vector3> balls(frames.size());
    const auto touchedAt = [&](const KeyedTouch& touch, int frame)
    {
        if (stoppedAt && frame == frameAt(touches.front().first))
            return *stoppedAt;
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
        const float falls = float(i - from) / 60;
        const float time = std::min(falls, 0.25f); // a clip has room for 19 m around its start
        balls[i] = balls[from];
        balls[i] += flight.kicked ? direction(flight.way / 360) * (flight.speed * time)
                                  : direction(frames[last].heading) * (takenAlong * time);
        balls[i].y = std::max(kBallRadius, balls[from].y - 4.9f * falls * falls);
    }
    for (int i = 0; i <= last; ++i)
        frames[i].ball = fromRoot(frames[i], balls[i]);
}

} // namespace Motion
