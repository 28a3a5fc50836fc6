/*
 * Builds the left arm, hand, shorts, leg, sock and boot as meshes that follow the skeleton. A
 * piece starts as the anatomy's rings for the level, ordered from the top down and adjusted for
 * padding, hems or the sock's height, and `tube` joins them into a surface. Bone weights come
 * last, from one of the anatomy's weight functions or, for the boot, vertex by vertex. The hand is
 * assembled from a palm or mitten, a thumb and, at the finest level, fingers, whose texture
 * coordinates are fitted before they are appended.
 */
#include "forge/people/limbs.h"

#include "forge/model/surfaces.h"
#include "forge/people/shading.h"

namespace People
{

namespace
{

Rings padded(Rings rings, float padding)
{
    for (Ring& ring : rings)
        ring = ring.grown(padding);
    return rings;
}

// A finger hangs from its knuckle. It is slightly bent at rest, since hands are not animated in open play.
Mesh finger(const Anatomy& anatomy, std::string_view bone, float z, float length, float thickness)
{
    constexpr int kSides = 6;
    const Vector3 knuckle = anatomy.joint(bone);
    const std::string tip = std::string(bone) + "_tip";
    const auto ring = [&](float down, float size)
    {
        constexpr float kCurl = 4; // towards the palm
        // The bend grows with the square of the distance below the knuckle: 0.09 m down, the
        // finger has moved 0.032 m towards the palm and reaches 0.082 m deep. Above the knuckle
        // this is 0, so the root goes straight up into the palm.
        const float out = std::max(down, 0.0f);
        return Ring{knuckle.y - down * (1 - out), thickness * size, thickness * size,
                    knuckle.x - kCurl * out * out, z};
    };
    // Puts a ring close to the joint of the tip, where the finger has to bend.
    const float middle = knuckle.y - anatomy.joint(tip).y;
    return tube({ring(-0.016f, 1.1f), ring(0.004f, 1.1f), ring(middle, 1), ring(length - 0.008f, 0.85f),
                 ring(length, 0.2f)},
                kSides)
        .weigh({{anatomy.link("left_wrist"), anatomy.link(bone, 0.016f), anatomy.link(tip, 0.01f)}});
}

Mesh thumb(const Anatomy& anatomy, Level level, float padding)
{
    const Vector3 root = anatomy.joint("left_thumb");
    const BoneWeights wrist = anatomy.on("left_wrist");
    // The coarser thumbs are rigid with the wrist.
    const BoneWeights own = level == Level::high ? anatomy.on("left_thumb") : wrist;
    const auto ring = [&](Vector3 offset, float size, const BoneWeights& weights) {
        return Forge::LoftRing{root + offset, size + 2 * padding, size + 2 * padding, 2, weights};
    };
    // The padding is taken off the tip here because `ring` adds it twice. With 0.003 of padding
    // the tip is 0.007 wide instead of 0.010, and stays pointed.
    std::vector<Forge::LoftRing> rings = {ring({0, 0.018f, -0.012f}, 0.028f, wrist),
                                          ring({-0.008f, -0.034f, 0.026f}, 0.023f, own),
                                          ring({-0.012f, -0.066f, 0.036f}, 0.004f - padding, own)};
    if (level == Level::high)
    {
        // The later place is filled first, so that index 2 still means just before the tip.
        // Inserting at 1 first would shift it.
        rings.insert(rings.begin() + 2, ring({-0.011f, -0.058f, 0.034f}, 0.019f, own));
        rings.insert(rings.begin() + 1,
                     ring({-0.004f, -0.008f, 0.008f}, 0.034f, Forge::mixWeights(wrist, own, 0.5f)));
    }
    return Forge::loft(rings, {.sides = level == Level::high ? 6 : 4, .front = {1, 0, 0}});
}

} // namespace

int limbSides(Level level)
{
    // Arm, hand, leg, sock and boot all ask here, so at a given level the tubes that meet have
    // equally many sides.
    return atLevel(level, {12, 8, 6, 4});
}

Mesh leftArm(const Anatomy& anatomy, Level level)
{
    return weighed(tube(anatomy.rings("arm", level), limbSides(level)), anatomy, &Anatomy::armWeights);
}

Mesh leftHand(const Anatomy& anatomy, Level level, float padding)
{
    Rings rings = padded(anatomy.rings(level == Level::high ? "palm" : "mitten", level), padding);
    // A glove gets a cuff: one more ring, 0.045 m above the hand's first, taken from the long
    // sleeve and grown by half the padding.
    if (padding > 0)
        rings.insert(rings.begin(), anatomy.ringAt("long_sleeve", rings[0].y + 0.045f).grown(padding / 2));
    Mesh hand = weighed(tube(rings, limbSides(level)), anatomy, &Anatomy::armWeights);
    if (level <= Level::medium)
        hand.append(thumb(anatomy, level, padding).fitUv({0, 0.4f}, {1, 1}));
    if (level != Level::high)
        return hand;

    constexpr float kPalmShare = 0.5f; // of the texture
    struct Finger
    {
        const char* bone;
        float z, length, thickness;
    };
    constexpr Finger kFingers[] = {{"left_index", 0.042f, 0.088f, 0.02f},
                                   {"left_fingers", 0.021f, 0.096f, 0.021f},
                                   {"left_fingers", 0, 0.09f, 0.02f},
                                   {"left_fingers", -0.02f, 0.072f, 0.018f}};
    // Squeezes palm and thumb into the upper half, which takes the thumb from 0.4 to 1 down to 0.2
    // to 0.5. This must come before the fingers are appended, or they would be squeezed too. The
    // four fingers share the lower half.
    hand.fitUv({}, {1, kPalmShare});
    for (const auto& [bone, z, length, thickness] : kFingers)
        hand.append(
            finger(anatomy, bone, z, length + padding, thickness + padding).fitUv({0, kPalmShare}, {1, 1}));
    return hand;
}

Mesh leftShorts(const Anatomy& anatomy, Level level)
{
    Rings rings = anatomy.rings("shorts", level);
    if (level == Level::high)
        rings = withHem(rings, 0.024f);
    else // a coarse shirt cuts its corners
        rings[0] = rings[0].grown(-0.02f);
    constexpr float kCrotch = 0.82f, kLeastGap = 0.002f;
    Mesh leg = tube(rings, atLevel(level, {16, 10, 6, 6}))
                   .forEachVertex(
                       [](MeshVertex& vertex)
                       {
                           Vector3& at = vertex.position;
                           // Flattens what crosses the middle. Above the crotch a vertex at -0.05
                           // moves to exactly 0; below it, to 0.002, which keeps the two legs 4 mm
                           // apart. As no x is negative afterwards, a centre of exactly 0 means
                           // that the whole triangle lies in the middle plane, and `cut` can take
                           // it out.
                           at.x = std::max(at.x, at.y > kCrotch ? 0 : kLeastGap);
                       })
                   .cut([](Vector3 centre) { return centre.x == 0; });
    return weighed(leg, anatomy, &Anatomy::trunkWeights);
}

Mesh leftLeg(const Anatomy& anatomy, Level level)
{
    return weighed(tube(anatomy.rings("leg", level), limbSides(level)), anatomy, &Anatomy::legWeights);
}

Mesh leftSock(const Anatomy& anatomy, Level level, float top, bool slim)
{
    constexpr float kSlimming = 0.004f, kCalfHeight = 0.36f, kCalfLength = 0.09f, kLeastStep = 0.012f;
    Rings rings = anatomy.rings("sock", level);
    // Makes room for the new upper ring. With the top at 0.45, a ring at 0.44 goes, since it would
    // leave a sliver less than 0.012 high.
    std::erase_if(rings, [&](const Ring& ring) { return ring.y > top - kLeastStep; });
    rings.insert(rings.begin(), anatomy.ringAt("sock", top).grown(level == Level::high ? 0.002f : 0.004f));
    if (slim)
        for (Ring& ring : rings)
            ring = ring.grown(-kSlimming * bell(ring.y - kCalfHeight, kCalfLength));
    if (level == Level::high) // the upper edge closes on the skin
    {
        // This ring lies 2 mm inside the leg and 4 mm above the sock's edge, so no gap shows
        // between cloth and skin. It must be inserted first, as the next line raises whichever
        // ring is at the front.
        rings.insert(rings.begin(), anatomy.ringAt("leg", top).grown(-0.002f));
        rings[0].y += 0.004f;
    }
    return weighed(tube(rings, limbSides(level)), anatomy, &Anatomy::legWeights);
}

Mesh leftBoot(const Anatomy& anatomy, Level level)
{
    // It is built standing on its heel, and then tipped forward.
    Rings rings = anatomy.rings("boot", level);
    for (Ring& ring : rings)
        ring.z = -ring.z;
    Matrix44 tipping;
    MAT4_rotatex(tipping, 0.25f);
    const float ball = anatomy.joint("left_toes").z;
    return tube(rings, limbSides(level))
        .transform(tipping)
        .forEachVertex(
            [&](MeshVertex& vertex)
            {
                // Presses the sole flat onto the ground. Heights and weights are both read from
                // the tipped position, so this step cannot move ahead of the transform. The
                // weights pass from ankle to toes within 4 cm either side of the ball.
                vertex.position.y = std::max(vertex.position.y, 0.0f);
                vertex.weights = Forge::mixWeights(anatomy.on("left_ankle"), anatomy.on("left_toes"),
                                                   ramp(ball - 0.04f, ball + 0.04f, vertex.position.z));
            });
}

} // namespace People
