/*
 * Turns keyed motion into body frames, one for each moment asked for, and tells which feet stand
 * in them. framesOf leads: it poses each frame from the keys, settles the whole run, and only then
 * pulls feet and hands to their places by a share that eases in and out around each span.
 */
#include "forge/motion/poses.h"

#include "forge/motion/arms.h"
#include "forge/motion/ground.h"
#include "system/angle.h"

namespace Motion
{

// Frames before and after a span in which a hand, a foot or the trunk goes over to its place.
static constexpr float kHandEasing = 16, kFootEasing = 7, kRestEasing = 4;

static void applyHold(const Body& body, ClipFrame& frame, const KeyedHold& hold, float share)
{
    Vector3 place = fromRoot(frame, hold.place), facing{0, -1, 0};
    if (hold.bone)
    {
        // The place is given in the bone's own axes, so the hand goes along with the bone, and a
        // palm that leans faces its joint.
        const Placed bone = placeFromRoot(body, frame)[*hold.bone];
        place = bone.joint + rotated(hold.place, bone.turn);
        facing = bone.joint - place;
    }
    movePalm(body, frame, hold.side, place, hold.leans ? std::optional(facing) : std::nullopt, share);
}

// The foot keeps the direction that the keys give it, and a raised heel.
static void applyStand(const Body& body, ClipFrame& frame, const KeyedStand& stand, float share)
{
    const Placed now = placeFromRoot(body, frame)[leg(kAnkle, stand.side)];
    const Vector3 ahead = rotated({0, 0, 1}, now.turn), across = rotated({1, 0, 0}, now.turn);
    // The foot's heading comes from its sideways axis, which stays level when the toes point
    // straight down. The pitch is 0 for a level foot and -0.25 with the toes down; raised toes
    // would give more than 0 and are laid flat.
    const Placed there = standingAnkle(fromRoot(frame, *stand.place),
                                       QUAT_rotation({0, 1, 0}, MATH_atan2(-across.z, across.x)),
                                       std::min(MATH_acos(std::clamp(-ahead.y, -1.0f, 1.0f)) - 0.25f, 0.0f));
    reachFor(body, frame, stand.side,
             {now.joint + (there.joint - now.joint) * share, QUAT_blend(now.turn, there.turn, share)});
}

static StandingFeet standingFeetOf(const Body& body, const KeyedMotion& keys,
                                   std::span<const ClipFrame> frames, std::span<const float> moments)
{
    // Feet are searched for only when the keys name no stand. A rest then lifts both feet, and a
    // stand in the same moment puts its own down again, even one without a place.
    StandingFeet down = keys.stands.empty() ? findStandingFeet(body, frames) : StandingFeet(frames.size());
    for (std::size_t i = 0; i < frames.size(); ++i)
    {
        if (std::ranges::any_of(keys.rests, [&](Span rest) { return rest.contains(moments[i]); }))
            down[i] = {};
        for (const KeyedStand& stand : keys.stands)
            down[i][stand.side] |= stand.span.contains(moments[i]);
    }
    return down;
}

KeyedFrames framesOf(const Body& body, const KeyedMotion& keys, std::span<const float> moments)
{
    std::vector<ClipFrame> frames;
    std::vector<float> rests(moments.size());
    for (std::size_t i = 0; i < moments.size(); ++i)
    {
        frames.push_back(frameOf(keys.at(moments[i])));
        for (const Span rest : keys.rests)
            rests[i] = std::max(rests[i], rest.weight(moments[i], kRestEasing));
    }
    settleBody(body, frames, rests);
    for (std::size_t i = 0; i < moments.size(); ++i)
    {
        for (const KeyedStand& stand : keys.stands)
            if (const float share = stand.span.weight(moments[i], kFootEasing); stand.place && share > 0)
                applyStand(body, frames[i], stand, share);
        // Hands come after the feet, so a hand held to a bone of the leg finds it where applyStand
        // has put it.
        for (const KeyedHold& hold : keys.holds)
            if (const float share = hold.span.weight(moments[i], kHandEasing); share > 0)
                applyHold(body, frames[i], hold, share);
    }
    StandingFeet down = standingFeetOf(body, keys, frames, moments);
    return {std::move(frames), std::move(down)};
}

} // namespace Motion
