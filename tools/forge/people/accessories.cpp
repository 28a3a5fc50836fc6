#include "forge/people/accessories.h"

#include "forge/model/surfaces.h"
#include "forge/people/limbs.h"
#include "forge/people/shading.h"
#include "forge/people/shirt.h"
#include "forge/people/skull.h"

namespace People
{

namespace
{

void addPair(Parts& parts, const Anatomy& anatomy, const Mesh& left, const std::string& group)
{
    addPiece(parts, left, kKitPage, group + "Left");
    addPiece(parts, anatomy.mirrored(left), kKitPage, group + "Right");
}

// A band around a limb, through rings at these heights.
Mesh cuff(const Anatomy& anatomy, std::string_view surface, std::initializer_list<float> heights,
          float thickness)
{
    Rings rings;
    for (const float y : heights)
        rings.push_back(anatomy.ringAt(surface, y).grown(thickness));
    return weighed(tube(rings, limbSides(Level::high)), anatomy,
                   surface == "arm" ? &Anatomy::armWeights : &Anatomy::legWeights);
}

Mesh cord(int points, float radius, const std::function<Vector3(float around)>& pointAt,
          Vector3 up = {0, 1, 0})
{
    std::vector<Vector3> path;
    for (int i = 0; i < points; ++i)
        path.push_back(pointAt(float(i) / float(points)));
    return Forge::sweep(Forge::circleSection(radius, 4), path,
                        {.closedPath = true, .up = up, .creaseDegrees = 180});
}

// A strap around the head, over the hair. It lies `drop` lower behind than in front. Its edges are bent in
// to the head, so that no gap shows between the strap and thin hair.
Mesh headStrap(float frontHeight, float drop, float width, float halfOpening)
{
    const Skull skull({});
    constexpr float kDepthOfEdges = 0.003f, kBend = 0.12f;
    return Forge::grid(24, 3,
                       [&](MeshVertex& vertex)
                       {
                           const bool atEdge = vertex.uv.v == 0 || vertex.uv.v == 1;
                           const float across = atEdge ? vertex.uv.v : vertex.uv.v < 0.5f ? kBend : 1 - kBend;
                           const float heading = mix(halfOpening, kTurn - halfOpening, vertex.uv.u);
                           const float behind = (1 - std::cos(heading)) / 2;
                           const float y = frontHeight - drop * behind - width * across;
                           const Vector3 outwards = {std::sin(heading), 0, std::cos(heading)};
                           const float depth =
                               atEdge ? kDepthOfEdges : mix(0.008f, 0.019f, ramp(0, 0.1f, behind));
                           vertex.position = skull.hit({0, y, kSkullAxisZ}, outwards) + outwards * depth;
                       });
}

Mesh goggles(const Anatomy& anatomy)
{
    const Vector3 eye = anatomy.joint("left_eye");
    const auto rim = [&](float around)
    {
        const float across = 0.027f * std::cos(around * kTurn);
        return eye + Vector3{across + 0.002f, 0.016f * std::sin(around * kTurn), 0.024f - 0.45f * across};
    };
    return anatomy.bothSides(cord(10, 0.0035f, rim, {0, 0, 1}))
        .append(headStrap(eye.y + 0.012f, 0, 0.014f, 40 * kDegree))
        .weigh(anatomy.bone("head"));
}

Mesh twoSided(Mesh sheet)
{
    return sheet.append(Mesh(sheet).flip());
}

// It is held between the fingertips, with its face towards where the palm looks.
Mesh card(const Anatomy& anatomy)
{
    const Vector3 grip = anatomy.joint("left_index") + Vector3{-0.034f, -0.03f, 0};
    constexpr float kHalfWidth = 0.04f, kLength = 0.115f;
    return twoSided(Forge::quad({0, 0, -kHalfWidth}, {0, 0, kHalfWidth}, {0, -kLength, kHalfWidth},
                                {0, -kLength, -kHalfWidth}))
        .move(grip)
        .weigh(anatomy.bone("left_wrist"));
}

// The stick continues the arm, a little forward of it.
Mesh linesmansFlag(const Anatomy& anatomy)
{
    constexpr float kLength = 0.52f, kCloth = 0.33f, kThickness = 0.018f;
    const Mesh stick =
        tube({{0.06f, 0, 0}, {0.055f, kThickness, kThickness}, {-kLength, kThickness, kThickness}}, 4);
    const Mesh cloth = Forge::grid(
        4, 1,
        [](MeshVertex& vertex)
        {
            const float out = vertex.uv.u;
            vertex.position = {0.025f * std::sin(out * 1.2f * kTurn),
                               -kLength + kCloth * (1 - vertex.uv.v) - 0.07f * out * out, -kCloth * out};
        });
    Matrix44 tilt;
    MAT4_rotatex(tilt, -0.05f);
    return areaOf(Swatch::black)
        .fill(stick)
        .append(kFlagArea.fit(twoSided(cloth)))
        .transform(tilt)
        .move(anatomy.joint("left_fingers") + Vector3{-0.02f, 0, 0.012f})
        .weigh(anatomy.bone("left_wrist"));
}

} // namespace

void addJewellery(Parts& parts, const Anatomy& anatomy)
{
    const Area gold = areaOf(Swatch::gold);
    const Ring wrist = anatomy.ringAt("arm", 1.07f).grown(0.004f);
    addPair(parts, anatomy,
            gold.fill(weighed(cord(10, 0.003f, [&](float around) { return wrist.point(around); }), anatomy,
                              &Anatomy::armWeights)),
            "bracelet");
    addPair(parts, anatomy, gold.fill(Forge::sphere(0.004f, 5, 3).move(kEarLobe).weigh(anatomy.bone("head"))),
            "earring");

    const Vector3 knuckle = anatomy.joint("left_fingers");
    const Ring tape = {knuckle.y - 0.014f, 0.027f, 0.026f, knuckle.x, 0};
    Ring tapeEnd = tape;
    tapeEnd.y -= 0.016f;
    addPair(parts, anatomy,
            areaOf(Swatch::white).fill(tube({tape, tapeEnd}, 6).weigh(anatomy.bone("left_fingers"))),
            "fingerTape");

    const auto onChest = [&](float around)
    { return onShirt(anatomy, around, 1.644f - 0.075f * bell(around - 0.25f, 0.07f), 0.007f); };
    addPiece(parts, gold.fill(cord(20, 0.002f, onChest).weigh(anatomy.bone("chest"))), kKitPage, "necklace");
    addPiece(parts, areaOf(Swatch::black).fill(goggles(anatomy)), kKitPage, "goggles");
}

Parts accessoryParts(const Anatomy& anatomy, Swatch colour)
{
    const Area cloth = areaOf(colour);
    Parts parts;
    addPiece(parts, cloth.fill(headStrap(1.848f, 0.04f, 0.022f, 0).weigh(anatomy.bone("head"))), kKitPage,
             "headband");
    addPiece(parts,
             cloth.fill(anatomy.bothSides(cuff(anatomy, "sock", {0.2f, 0.16f, 0.11f, 0.085f}, 0.003f))),
             kKitPage, "ankleSocks");
    addPair(parts, anatomy, cloth.fill(cuff(anatomy, "leg", {0.61f, 0.565f, 0.542f, 0.515f, 0.49f}, 0.003f)),
            "kneeSock");
    addPair(parts, anatomy, cloth.fill(cuff(anatomy, "arm", {1.058f, 1.02f}, 0.003f)), "wristTape");
    addPair(parts, anatomy, areaOf(Swatch::red).fill(card(anatomy)), "redCard");
    addPair(parts, anatomy, areaOf(Swatch::yellow).fill(card(anatomy)), "yellowCard");
    addPair(parts, anatomy, linesmansFlag(anatomy), "flag");
    return parts;
}

} // namespace People
