#include "forge/people/head.h"

#include "forge/model/surfaces.h"
#include "forge/people/pages.h"
#include "forge/text/lines.h"

namespace People
{

namespace
{

// Adds the bones of the jaw, the lips, the cheeks and the brows.
BoneWeights faceWeights(const Anatomy& anatomy, Vector3 point, bool belowMouth)
{
    BoneWeights weights = headWeights(anatomy, point);
    const std::string side = point.x > 0 ? "left_" : "right_";
    const auto pull = [&](const std::string& bone, float share)
    { weights = Forge::mixWeights(weights, anatomy.on(bone), share); };
    const auto near = [&](const std::string& bone, Vector3 offset, float radius)
    { return bell(VEC3_distance(point, anatomy.joint(bone) + offset), radius); };

    // The lips part along a sharp line, which widens into the cheeks.
    const float besideMouth = ramp(0.016f, 0.03f, std::abs(point.x));
    const float onJaw = mix(float(belowMouth), ramp(0.02f, -0.02f, point.y - kMouthHeight), besideMouth);
    pull("jaw", onJaw * ramp(0.04f, 0.09f, point.z) * ramp(1.64f, 1.668f, point.y));
    const std::string lip = belowMouth ? "lower_lip" : "upper_lip";
    pull(lip, 0.6f * near(lip, {}, 0.014f));
    pull(side + "cheek", 0.5f * near(side + "cheek", {}, 0.016f));
    pull(side + "mouth_corner", 0.6f * near(side + "mouth_corner", {}, 0.009f));
    pull(side + "brow", 0.8f * near(side + "brow", {}, 0.012f));
    pull(side + "outer_brow", 0.8f * near(side + "outer_brow", {}, 0.012f));
    return weights;
}

// A dish with a rolled rim, which stands off the head behind. u runs around it and v outwards.
Mesh leftEar(Level level)
{
    struct Contour
    {
        float size, height;
    };
    std::vector<Contour> contours = {
        {0, 0.001f}, {0.5f, 0.002f}, {0.8f, 0.008f}, {1, 0.006f}, {0.7f, -0.014f}};
    if (level != Level::high)
        contours = {contours[0], contours[3], contours[4]};
    return Forge::grid(level == Level::high ? 10 : 5, int(contours.size()) - 1,
                       [&](MeshVertex& vertex)
                       {
                           const auto [size, height] =
                               contours[std::size_t(std::lround(vertex.uv.v * float(contours.size() - 1)))];
                           const float up = size * std::cos(vertex.uv.u * kTurn);
                           const float back = size * std::sin(vertex.uv.u * kTurn) * (1 + 0.25f * up);
                           vertex.position = Vector3{0.0745f, 1.773f, 0.03f} +
                                             Vector3{height + 0.006f * back + 0.0045f * up, 0.03f * up,
                                                     -0.016f * back - 0.006f * up};
                       });
}

// The upper lid is a shell over the painted eye. At rest it leaves the eye open; its bone turns it down.
Mesh leftEyelid(const Anatomy& anatomy, const Skull& skull, const Face& face)
{
    constexpr float kRadius = 0.0128f, kHalfWidth = 0.018f;
    const float edge = (27 + 4 * face.figures.eyes) * kDegree;
    return Forge::grid(6, 3,
                       [&](MeshVertex& vertex)
                       {
                           const float across = (vertex.uv.u - 0.5f) * 130 * kDegree;
                           const float up = mix(100 * kDegree, edge, vertex.uv.v);
                           vertex.position = kEyeCentre + Vector3{kHalfWidth * std::sin(across),
                                                                  kRadius * std::cos(across) * std::sin(up),
                                                                  kRadius * std::cos(across) * std::cos(up)};
                       })
        .forEachVertex(
            [&](MeshVertex& vertex)
            {
                // The edge, which shows while the eye is open, is lit like the skin around it. What shows
                // only when the lid is down looks up until then.
                const Vector3 up = {0, 1.5f * ramp(0.7f, 0.2f, vertex.uv.v), 0};
                vertex.normal = VEC3_normalize(skull.softNormal(vertex.position) + up);
            })
        .weigh(anatomy.bone("left_eyelid"));
}

} // namespace

std::vector<Face> readFaces(const Forge::Place& place)
{
    std::vector<Face> faces;
    forEachLine(place, "content/people/faces.txt",
                [&](const std::vector<std::string>& words)
                {
                    if (words[0] != "face")
                        throw Forge::Error("expected: face");
                    std::size_t next = 1;
                    const auto number = [&] { return numberIn(words, next++); };
                    const auto colour = [&] { return Vector3{number(), number(), number()} / 255; };
                    faces.push_back(
                        {int(number()),
                         colour(),
                         colour(),
                         {number(), number(), number(), number(), number(), number(), number(), number()}});
                    if (next < words.size() && words[next++] == "hair")
                        faces.back().ownHairColour = colour();
                });
    return faces;
}

Mesh headSkin(const Anatomy& anatomy, const Skull& skull, Level level,
              const std::function<float(Vector3)>& lift)
{
    Mesh mesh = headGrid(level,
                         [&](MeshVertex& vertex, const HeadRay& ray)
                         {
                             const Vector3 point = skull.hit(ray.origin, ray.direction);
                             vertex.position = point + ray.direction * (lift ? lift(point) : 0);
                             vertex.weights = level == Level::high
                                                  ? faceWeights(anatomy, point, ray.belowMouth)
                                                  : headWeights(anatomy, point);
                         });
    constexpr float kSoftening = 0.9f;
    return mesh.forEachVertex(
        [&](MeshVertex& vertex) {
            vertex.normal = VEC3_normalize(mix(vertex.normal, skull.softNormal(vertex.position), kSoftening));
        });
}

Mesh head(const Anatomy& anatomy, const Face& face, Level level)
{
    const Skull skull(face.figures);
    Mesh mesh = kHeadArea.fit(headSkin(anatomy, skull, level));
    if (level <= Level::medium)
        mesh.append(kEarArea.fit(anatomy.bothSides(leftEar(level).weigh(anatomy.bone("head")))));
    if (level == Level::high)
        mesh.append(kEyelidArea.fit(anatomy.bothSides(leftEyelid(anatomy, skull, face))));
    return mesh;
}

} // namespace People
