// Paints a face's page of skin: the head with its features, and the limbs. Lengths are metres.

#include "forge/people/head.h"
#include "forge/people/limbs.h"
#include "forge/people/pages.h"

namespace People
{

namespace
{

constexpr Vector3 kFlush = {1.02f, 0.86f, 0.85f}; // multiplies skin where blood shows
constexpr Vector3 kCrease = {0.58f, 0.45f, 0.4f}; // and where little light gets
constexpr Vector3 kLashes = rgb(28, 20, 16);

// Goes the given share of the way from the colour to its product with the tint. At a share of 0.5,
// kCrease leaves 0.79 of the red: 1 - 0.5 * 0.42.
Vector3 tinted(Vector3 colour, Vector3 tint, float share)
{
    return mix(colour, scaled(colour, tint), share);
}

// Varies the skin at three scales, with patches about 22, 8 and 2 mm apart (1/45, 1/130 and 1/520
// of a metre). The flush has a share from 0 to 0.2, and the brightness stays between 0.928 and
// 1.012. Different seeds keep the three patterns from coinciding.
Vector3 mottled(Vector3 skin, Vector3 point)
{
    return tinted(skin, kFlush, 0.1f + 0.1f * solidNoise(point * 45, 1)) *
           (0.97f + 0.022f * solidNoise(point * 520, 2) + 0.02f * solidNoise(point * 130, 3));
}

class FacePainter
{
public:
    explicit FacePainter(const Face& face) : m_face(face), m_skull(face.figures) {}

    Texel operator()(const SurfacePoint& point) const
    {
        // The features are described for one half of the face and mirrored by the absolute x. The
        // mottling takes the real position, so the two halves are not exact copies.
        const Vector3 at = {std::abs(point.position.x), point.position.y, point.position.z};
        Vector3 colour = mottled(m_face.skin, point.position);
        colour =
            tinted(colour, kCrease, 0.4f * ease(0.9f, 0.2f, m_skull.openness(point.position, point.normal)));
        // The chin shades the throat, and the collar the neck.
        colour = tinted(colour, kCrease,
                        0.3f * ease(-0.2f, -0.9f, point.normal.y) * ease(1.7f, 1.68f, at.y) +
                            0.2f * ease(1.7f, 1.66f, at.y));
        constexpr float kFaceZ = 0.085f; // no feature lies further back
        // Features are placed by x and y alone, so this test keeps them off the back of the head.
        // The innermost call paints first: the mouth and the eye go over the modelling, and the
        // eyebrow over them all.
        if (at.z > kFaceZ)
            colour = withEyebrow(withEye(withMouth(withModelling(colour, at), at), at), at);
        return {colour};
    }

private:
    // Colour in the cheeks, highlights, and the folds that the mesh is too coarse for.
    Vector3 withModelling(Vector3 colour, Vector3 at) const
    {
        // An oval spot that fades to about a third at its radii. As x is mirrored, a spot off the
        // middle appears on both sides of the face, and one at 0 appears once.
        const auto spot = [&](float x, float y, float radiusX, float radiusY)
        { return bell(at.x - x, radiusX) * bell(at.y - y, radiusY); };
        colour = tinted(colour, kFlush,
                        0.5f * spot(0.044f, 1.752f, 0.02f, 0.018f) + 0.3f * spot(0, 1.752f, 0.016f, 0.012f));
        // Highlights are added, not multiplied, so they lighten dark and pale skin by the same
        // amount.
        colour += Vector3{0.045f, 0.042f, 0.04f} *
                  (spot(0, 1.83f, 0.035f, 0.014f) + spot(0, 1.768f, 0.004f, 0.018f) +
                   0.7f * spot(0.042f, 1.767f, 0.014f, 0.006f) + 0.6f * spot(0, 1.686f, 0.012f, 0.006f));

        // The distance of the nostril's outer side from the middle. The folds and the nostrils are
        // placed by it, so they move along with the nose's width.
        const float wing = 0.0185f + 0.0032f * m_face.figures.noseWidth;
        // The fold leaves the nose 3 mm outside the wing and ends 15 mm outside it. The square
        // root makes it swing out early: a quarter of the ramp gives half of the spread.
        const float foldX = wing + 0.003f + 0.012f * std::sqrt(ramp(1.748f, 1.712f, at.y));
        // The shades are summed and applied in one go, so folds that overlap deepen each other.
        const float shade =
            0.14f * bell(at.x - foldX, 0.0022f) * bell(at.y - 1.732f, 0.015f) + // nose to mouth
            0.2f * spot(wing, 1.746f, 0.002f, 0.006f) +
            0.3f * spot(0, 1.7385f, 0.014f, 0.0025f) +       // under the nose
            0.3f * spot(0, 1.7005f, 0.014f, 0.003f) +        // under the lip
            0.12f * spot(0, 1.73f, 0.0025f, 0.006f) +        // above it
            0.15f * spot(0.029f, 1.7775f, 0.013f, 0.0028f) + // under the eye
            0.3f * spot(0.015f, 1.79f, 0.006f, 0.008f) + 0.3f * spot(0.032f, 1.797f, 0.018f, 0.003f) +
            0.05f * spot(0.05f, 1.73f, 0.012f, 0.016f); // under the cheekbone
        colour = tinted(colour, kCrease, shade);
        // The nostrils. The peak of 1.3 is cut off at 0.9, which gives them an evenly dark core
        // instead of a single darkest point.
        return mix(colour, scaled(m_face.skin, {0.25f, 0.17f, 0.15f}),
                   std::min(1.3f * spot(wing * 0.5f, 1.7412f, 0.004f, 0.0019f), 0.9f));
    }

    Vector3 withMouth(Vector3 colour, Vector3 at) const
    {
        constexpr float kSoft = 0.0012f, kGap = 0.00029f;
        // `across` is 0 in the middle of the mouth and 1 at its corner. It cannot be negative,
        // because x is mirrored.
        const float fullness = m_face.figures.lips, across = at.x / (0.025f + 0.0015f * fullness);
        // The lips' height shrinks to nothing at the corners. Beyond them the clamp matters:
        // std::pow below would give NaN for a negative base.
        const float up = at.y - kMouthHeight, taper = std::max(1 - across * across, 0.0f);
        // At a fullness of 0 the upper lip is 6.8 mm high, less a dip of 1.3 mm in the middle.
        const float upper = (0.0068f + 0.0024f * fullness) * taper - 0.0013f * bell(at.x, 0.003f);
        const float lower = (0.009f + 0.0026f * fullness) * std::pow(taper, 0.75f);
        // Measures how far the point lies outside the lip's edge, upper or lower, and fades over
        // 1.2 mm to either side of it.
        const float onLip =
            ramp(kSoft, -kSoft, up > 0 ? up - upper : -up - lower) * ramp(1.02f, 0.9f, across);
        Vector3 lip = scaled(colour, {0.9f, 0.71f, 0.74f}) * (up > 0 ? 0.88f : 1);
        lip += Vector3{0.07f, 0.06f, 0.06f} * (bell(up + 0.004f, 0.002f) * bell(at.x, 0.01f));
        colour = mix(colour, lip, onLip * 0.9f);
        colour = mix(colour, scaled(m_face.skin, {0.32f, 0.18f, 0.17f}),
                     0.85f * bell(up, 0.001f) * ramp(1.12f, 0.95f, across));
        if (std::abs(up) > kGap || across > 0.95f)
            return colour;
        // The sliver between the lips is stretched when the mouth opens.
        const bool teeth = up > 0.3f * kGap && up < 0.85f * kGap && across < 0.7f;
        // Teeth fill the strip from 0.09 to 0.25 mm above the mouth line and darken sideways: at
        // half way to the corner they keep 0.7 of their brightness. The rest of the gap is the
        // dark of the mouth.
        return teeth ? rgb(205, 198, 184) * (1 - 0.6f * across) : rgb(44, 16, 16);
    }

    Vector3 withEye(Vector3 colour, Vector3 at) const
    {
        constexpr float kHalfWidth = 0.0142f, kIris = 0.0058f, kPupil = 0.0022f, kSoft = 0.0005f;
        // Positive is away from the nose, on both sides of the face. Unlike the mouth's, this
        // `across` can be negative.
        const float outwards = at.x - kEyeCentre.x, across = outwards / kHalfWidth;
        // The eye is tilted: its outer corner lies 0.7 mm above the centre and its inner one as
        // far below. `arch` is negative beyond the corners, which turns both lids' heights
        // negative and so ends the eye there.
        const float up = at.y - kEyeCentre.y - 0.0007f * across, arch = 1 - across * across;
        const float top = (0.0046f + 0.001f * m_face.figures.eyes) * arch;
        const float bottom = (0.0044f + 0.0009f * m_face.figures.eyes) * arch;
        const float fromPupil = std::hypot(outwards + 0.0005f, up - 0.0005f);

        Vector3 eye = mix(rgb(200, 194, 186), rgb(170, 130, 120), ramp(0.55f, 1, std::abs(across)));
        eye = mix(eye, m_face.iris * mix(1.15f, 0.5f, ramp(0.7f * kIris, kIris, fromPupil)),
                  band(fromPupil, kIris, 2 * kSoft));
        eye = mix(eye, rgb(12, 10, 10), band(fromPupil, kPupil, 2 * kSoft));
        // The upper lid's shadow, which wears off 3 mm below the lid. The glint is painted after
        // it and so is not dimmed.
        eye *= mix(0.55f, 1.0f, ramp(0, 0.003f, top - up));
        eye =
            mix(eye, rgb(235, 235, 235), 0.75f * bell(std::hypot(outwards - 0.001f, up - 0.0012f), 0.0008f));
        // The smaller distance to the two lids decides, so the eye shows only between both, with
        // an edge 1 mm wide.
        colour = mix(colour, eye, ramp(-kSoft, kSoft, std::min(top - up, bottom + up)));

        const float withinCorners = ramp(1.15f, 0.9f, std::abs(across));
        colour = mix(colour, kLashes, 0.9f * bell(up - top - 0.0004f, 0.001f) * withinCorners);
        return tinted(colour, kCrease, 0.6f * bell(up + bottom + 0.0003f, 0.0008f) * withinCorners);
    }

    Vector3 withEyebrow(Vector3 colour, Vector3 at) const
    {
        const float along = ramp(0.009f, 0.057f, at.x);
        // The brow arches most at about 0.62 of its length, and the cubic term pulls its outer end
        // down by 3 mm. A greater `brow` figure makes it lower and thicker.
        const float middle = 1.8025f - 0.001f * m_face.figures.brow + 0.0045f * bell(along - 0.62f, 0.45f) -
                             0.003f * along * along * along;
        const float halfHeight = mix(0.0044f, 0.0016f, along * along) * (1 + 0.15f * m_face.figures.brow);
        // Stretched noise makes strokes about 1 mm wide and 4 mm high, which lean outwards as they
        // rise.
        const float hairs = solidNoise({(at.x - 0.8f * at.y) * 900, at.y * 250, 0}, 4);
        const float cover =
            band(at.y - middle, halfHeight, 0.003f) * ease(0.007f, 0.016f, at.x) * ease(0.06f, 0.05f, at.x);
        // Without a hair colour of its own, the brow takes a dark one from the skin, whose square
        // darkens the weaker channels most.
        const Vector3 hair =
            m_face.ownHairColour.value_or(scaled(m_face.skin, m_face.skin) * 0.24f + rgb(14, 10, 8));
        return mix(colour, hair * 0.9f, cover * (0.8f + 0.2f * hairs));
    }

    // Only a reference, so the face must outlive the painter.
    const Face& m_face;
    const Skull m_skull;
};

Texel armTexel(const Face& face, const SurfacePoint& point)
{
    const float y = point.position.y;
    Vector3 colour = mottled(face.skin, point.position);
    colour = tinted(colour, kCrease, 0.55f * ease(1.325f, 1.375f, y)); // the sleeve's shadow
    // The inside of the elbow and its back, then the side that faces the trunk: the left arm lies
    // at positive x, so its normals there point to negative x.
    colour = tinted(colour, kCrease,
                    0.3f * bell(y - 1.275f, 0.014f) * std::abs(point.normal.z) +
                        0.16f * ease(0.2f, -1, point.normal.x));
    // The furrows between the muscles, on the outside of the upper arm and along the forearm.
    colour = tinted(colour, kCrease,
                    0.2f * bell(point.uv.u - 0.5f, 0.04f) * bell(y - 1.32f, 0.04f) +
                        0.16f * bell(point.uv.u - 0.62f + 0.5f * (1.2f - y), 0.05f) * bell(y - 1.16f, 0.08f));
    return {colour};
}

Texel legTexel(const Face& face, const SurfacePoint& point)
{
    const float y = point.position.y, inFront = ease(0.5f, 0.95f, point.normal.z);
    Vector3 colour =
        tinted(mottled(face.skin, point.position), kFlush, 0.25f * bell(y - 0.54f, 0.035f) * inFront);
    // As in the face, the shades are summed first. The third term darkens the hollow of the knee,
    // and the last the side that faces the other leg.
    const float shade =
        0.6f * ease(0.63f, 0.7f, y) +                                                  // the shorts' shadow
        0.2f * inFront * (bell(y - 0.505f, 0.01f) + 0.7f * bell(y - 0.582f, 0.012f)) + // kneecap
        0.3f * bell(y - 0.54f, 0.03f) * ease(-0.6f, -1, point.normal.z) +
        0.14f * bell(point.normal.z + 0.1f, 0.22f) * bell(y - 0.6f, 0.06f) +
        0.16f * ease(0.2f, -1, point.normal.x);
    return {tinted(colour, kCrease, shade)};
}

} // namespace

Forge::Picture paintSkinPage(const Anatomy& anatomy, const Face& face)
{
    Forge::Picture page = {kSkinPage.width, kSkinPage.height, {}};
    // The areas are pasted into the page, so it needs its full size first. Texels outside them
    // stay 0.
    page.pixels.resize(std::size_t(page.width * page.height));
    const auto onMesh = [&](const Area& area, Mesh mesh, const auto& texelAt)
    {
        const SurfaceMap map(area.inset(mesh), area.width, area.height);
        pastePicture(page, paintSurface(map, texelAt), area.x, area.y);
    };
    // Paints a part without a mesh position to go by. The sheet stands for an eighth of a metre of
    // skin, whatever its size in texels, and `colourAt` receives the skin already mottled.
    const auto flat = [&](const Area& area, const std::function<Vector3(Vector3 skin, Uv)>& colourAt)
    {
        const auto texelAt = [&](Uv at) {
            return Texel{colourAt(mottled(face.skin, Vector3{at.u, at.v, 0} / 8), at)};
        };
        pastePicture(page, paintSheet(area.width, area.height, texelAt), area.x, area.y);
    };

    onMesh(kHeadArea, headSkin(anatomy, Skull(face.figures), Level::high), FacePainter(face));
    onMesh(kArmArea, leftArm(anatomy, Level::high),
           [&](const SurfacePoint& point) { return armTexel(face, point); });
    onMesh(kLegArea, leftLeg(anatomy, Level::high),
           [&](const SurfacePoint& point) { return legTexel(face, point); });
    flat(kHandArea,
         [](Vector3 skin, Uv at)
         {
             // The palm's colour lies towards both sides of the sheet, and the back of the hand in
             // its middle.
             const float palm = ease(0.28f, 0.42f, std::abs(at.u - 0.5f)) * ease(0, 0.15f, at.v);
             skin = mix(skin, rgb(206, 152, 128), 0.45f * palm);
             return tinted(skin, kCrease,
                           0.25f * bell(at.v - 0.52f, 0.06f) + 0.2f * bell(at.v - 0.77f, 0.03f));
         });
    flat(kEarArea,
         [](Vector3 skin, Uv at)
         {
             return tinted(tinted(skin, kFlush, 0.5f), kCrease,
                           1.2f * bell(at.v, 0.16f) + 0.7f * bell(at.v - 0.38f, 0.1f) +
                               0.6f * ease(0.8f, 1, at.v));
         });
    flat(kEyelidArea, [](Vector3 skin, Uv at)
         { return mix(tinted(skin, kCrease, 0.3f), kLashes, ease(0.88f, 0.95f, at.v)); });
    // The skin in a V-neck uses this area (see vNeckSkin); it is shaded evenly, as if under the
    // chin.
    flat(kThroatArea, [](Vector3 skin, Uv) { return tinted(skin, kCrease, 0.24f); });
    return page;
}

} // namespace People
