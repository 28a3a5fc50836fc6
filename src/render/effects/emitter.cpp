/*
 * Reads effects from files and emits their particles. A description is checked as it is read; the
 * emitter then converts its own copy of the layer and moves the points into the world. At each
 * step it works out a number of particles for each point and draws their life, colours, frame,
 * rotation and velocity. The particle system calls moveParticles to move them. Particles point
 * back to their emitter, whose layer supplies acceleration and wind, so it has to stay in place
 * while they do.
 */
#include "render/effects/emitter.h"

#include "render/modules/random_tables.h"
#include "system/angle.h"

namespace
{

constexpr float kRotationTurn = 255, kStepsOfSecond = 60;
constexpr float kExtraSizeShare = 0.75f;
// Particles that start near the camera would fill the picture, so they are transparent.
constexpr float kTransparentDistance = 1000, kOpaqueDistance = 1200;

// The variance is a share of the value: 100 with a variance of 0.2 becomes 110 if the random
// number is 0.5. Without variance, no random number is drawn.
float varied(float value, float variance)
{
    return variance == 0 ? value : value * (1 + variance * RM_nextSignedRandom());
}

Vector3 toVector(const std::array<float, 3>& values)
{
    return {values[0], values[1], values[2]};
}

// Height is left out, so looking up or down doesn't change how far a place counts as ahead.
Vector3 levelDirection(Vector3 from, Vector3 to)
{
    return VEC3_normalize({to.x - from.x, 0, to.z - from.z});
}

// Returns how far the camera looks towards the place: 1 straight at it, below 0 away from it.
float facingOf(Vector3 place, const EffectView& view)
{
    const Vector3 towards = levelDirection(view.eye, place);
    return towards.x * view.direction.x + towards.z * view.direction.z;
}

// Rises from 0 at a distance of 1000 to 1 at 1200, so a particle that starts 1100 away gets 0.5.
float visibilityAt(Vector3 place, Vector3 eye)
{
    return std::clamp((VEC3_distance(place, eye) - kTransparentDistance) /
                          (kOpaqueDistance - kTransparentDistance),
                      0.0f, 1.0f);
}

// Only the top byte changes. It is rounded down, so an alpha of 255 with a factor of 0.5 becomes
// 127.
std::uint32_t fadeAlpha(std::uint32_t colour, float factor)
{
    return factor == 1 ? colour : std::uint32_t(float(colour >> 24) * factor) << 24 | (colour & 0xFFFFFF);
}

// Turns a layer's 0xAABBGGRR into 0xAARRGGBB, with every channel in 256ths of its value.
std::uint32_t shadeColour(std::uint32_t layerColour, std::uint32_t brightness)
{
    // A channel of 200 with a brightness of 128 gives 100. The highest brightness, 255, still
    // takes a little away: 255 becomes 254.
    const auto channel = [&](int shift) { return (layerColour >> shift & 255) * brightness >> 8; };
    return channel(24) << 24 | channel(0) << 16 | channel(8) << 8 | channel(16);
}

// Tells whether a file's layer holds numbers that the emitter can work with.
bool isSound(const EffectLayer& layer)
{
    constexpr int kMostParticles = 10000;
    constexpr float kMost = 1e6f;
    // The ranges of words that are numbers, by their offsets.
    constexpr std::size_t kRanges[][2] = {
        {offsetof(EffectLayer, life), offsetof(EffectLayer, type)},
        {offsetof(EffectLayer, lifeVariance), offsetof(EffectLayer, frameCount)},
        {offsetof(EffectLayer, frames), offsetof(EffectLayer, isWindy)}};
    // The layer is viewed as an array of words so that the ranges can be walked by offset. Words
    // outside them may be integers or flags, which mean nothing as floats.
    const auto words = std::bit_cast<std::array<float, sizeof(EffectLayer) / 4>>(layer);
    for (const auto& [from, to] : kRanges)
        for (std::size_t word = from / 4; word < to / 4; ++word)
            if (!(std::fabs(words[word]) <= kMost))
                return false;
    // A frame count of 0 or less passes, since the emitter then uses the first frame without
    // drawing one.
    return layer.count >= 0 && layer.count <= kMostParticles && layer.frameCount <= int(layer.frames.size());
}

void moveParticles(std::span<Particle> particles, float step)
{
    for (Particle& particle : particles)
    {
        // A particle without an owner has no layer to take its acceleration from, so it is left as
        // it is.
        if (!particle.owner)
            continue;
        const EffectLayer& layer = static_cast<const VEXAEmitter*>(particle.owner)->layer;
        // Works on a copy, as the layer is shared by all particles of the emitter. Wind is varied
        // anew for each particle and axis at every call, which makes the particles flutter apart.
        Vector3 acceleration = toVector(layer.acceleration);
        if (layer.isWindy)
            for (const auto& [axis, wind] : {std::pair(&acceleration.x, layer.wind[0]),
                                             {&acceleration.y, layer.wind[1]},
                                             {&acceleration.z, layer.wind[2]}})
                *axis += varied(wind, layer.windVariance);
        // The position moves by the velocity from before this step, and the acceleration shows
        // from the next step on.
        particle.position += particle.velocity * step;
        particle.velocity += acceleration * step;
        particle.rotation += particle.rotationSpeed * step;
    }
}

} // namespace

VEXAParticle::VEXAParticle()
{
    SetUpdate(moveParticles);
}

std::optional<EffectDescription> EffectDescription::read(const System::UGroup& root)
{
    // The effect group has to lie below the root. A root that is this group itself counts as
    // having no effect.
    const System::UGroup* const effect = root.id == kEffectGroupId ? nullptr : root.FindGroup(kEffectGroupId);
    const System::UGroup* const layers = effect ? effect->FindGroup(kEffectLayerGroupId) : nullptr;
    const System::UData* const layer = layers ? layers->FindData(kEffectLayerId) : nullptr;
    const System::UData* const place = effect ? effect->FindData(kEffectPlaceId) : nullptr;
    const System::UData* const points = effect ? effect->FindData(kEffectPointsId) : nullptr;
    // Blocks may be longer than their structures, and the rest is ignored.
    if (!layer || !place || !points || layer->size < sizeof(EffectLayer) || place->size < sizeof(EffectPlace))
        return std::nullopt;
    const std::span<const float> values = points->values<float>();
    // The first value is the number of points, and three coordinates for each follow. Ten values
    // have room for (10 - 1) / 3 = 3 points. An empty block has to be caught first, or the
    // subtraction would wrap around.
    const std::size_t room = values.empty() ? 0 : (values.size() - 1) / 3;
    EffectDescription read = {place->values<EffectPlace>()[0], layer->values<EffectLayer>()[0], {}};
    // The count is a float from the file. Its check comes before the conversion to an integer and
    // also refuses NaN.
    if (room == 0 || !(values[0] >= 1 && values[0] <= float(room)) || !isSound(read.layer))
        return std::nullopt;
    for (std::size_t i = 0; i < std::size_t(values[0]); ++i)
        read.points.push_back({values[3 * i + 1], values[3 * i + 2], values[3 * i + 3]});
    return read;
}

// Variances are shares of their values, so they stay right without being scaled.
void EFFECT_scaleLengths(EffectLayer& layer, float factor)
{
    for (float* const length : {&layer.speed, &layer.size, &layer.endSize, &layer.extraSize})
        *length *= factor;
    for (float& component : layer.acceleration)
        component *= factor;
    for (float& component : layer.wind)
        component *= factor;
}

void EFFECT_scaleAlpha(EffectLayer& layer, float factor)
{
    for (EffectLayer::ColourKey& key : layer.keys)
        key.colour = fadeAlpha(key.colour, factor);
}

VEXAEmitter::VEXAEmitter(VEXAParticle& particles, const EffectLayer& description, std::vector<Vector3> points,
                         const Matrix44& matrix)
    : layer(description), m_particles(particles), m_points(std::move(points)), m_matrix(matrix)
{
    // Texture coordinates stay this far inside the frame, so that filtering doesn't mix in the neighbouring
    // frames of the page.
    constexpr float kInset = 1 / 256.0f, kNarrowing = 1 / 64.0f;
    // Without a choice of frames the flag is cleared, so emitOne takes frame 0 and draws no
    // number.
    if (layer.frameCount <= 1)
        layer.flags &= ~std::uint32_t(EffectLayer::kRandomFrame);
    // A frame at 0.25 with a side of 0.25 then starts 1/256 further in and ends 3/256 before its
    // old edge.
    for (EffectLayer::Frame& frame : layer.frames)
        frame = {frame.u + kInset, frame.v + kInset, frame.side - kNarrowing};
    // From here on, size is half of what the file says and endSize is the growth from it. Sizes of
    // 10 and 30 become 5 and 15 - 5 = 10. The order matters, as the second line needs the halved
    // size.
    layer.size /= 2;
    layer.endSize = layer.endSize / 2 - layer.size;

    // A single point's coordinates in the file are not used: it sits at the matrix's own position.
    if (m_points.size() == 1)
        m_points[0] = translation();
    else
        for (Vector3& point : m_points)
            point = MAT4_transformpoint(point, m_matrix);
}

// Returns 0 up to the threshold and rises to 1 where the view lies along the line to the place, in
// either direction. With a threshold of 0.5001 the range is 0.5, so 0.9 along gives (0.5 - 0.1) /
// 0.5 = 0.8. The extra 0.0001 keeps a threshold of 1 from dividing by zero.
float VEXAEmitter::viewFactor(Vector3 place, const EffectView& view, float threshold) const
{
    const float along =
        layer.flags & EffectLayer::kAlongPitch ? levelDirection(view.eye, place).z : facingOf(place, view);
    const float range = 1.0001f - threshold, away = 1 - std::fabs(along);
    return range > away ? (range - away) / range : 0;
}

VEXAEmitter::Colours VEXAEmitter::chooseColours(float visibility)
{
    if (m_colours)
        return {fadeAlpha(m_colours->birth, visibility), fadeAlpha(m_colours->death, visibility)};
    const float darkening = layer.colourVariance == 0 ? 0 : RM_nextUnitRandom() * layer.colourVariance;
    // A darkening of 0.2 gives 204. The maximum is needed because a negative float can't be
    // converted to an unsigned number. Both keys get the same brightness, so a particle doesn't
    // change its shade between them.
    const auto brightness = std::uint32_t(std::max(1 - darkening, 0.0f) * 255);
    const Colours colours = {fadeAlpha(shadeColour(layer.keys[0].colour, brightness), visibility),
                             fadeAlpha(shadeColour(layer.keys[1].colour, brightness), visibility)};
    if (layer.colourVariance == 0)
        m_colours = colours;
    return colours;
}

// Starts from a whole turn of 255, which the variance changes, and adds the layer's rotation.
// Without variance, a rotation of 30 makes 285 and wraps to 30. At most one turn is taken off or
// added. A result without chance in it is kept for later particles.
float VEXAEmitter::chooseRotation()
{
    if (m_rotation)
        return *m_rotation;
    float rotation = varied(kRotationTurn, layer.rotationVariance) + layer.rotation;
    if (rotation > kRotationTurn)
        rotation -= kRotationTurn;
    else if (rotation < 0)
        rotation += kRotationTurn;
    if (layer.rotationVariance == 0)
        m_rotation = rotation;
    return rotation;
}

float VEXAEmitter::chooseRotationSpeed()
{
    if (m_rotationSpeed)
        return *m_rotationSpeed;
    const float speed = varied(layer.rotationSpeed, layer.rotationSpeedVariance);
    if (layer.rotationSpeedVariance == 0)
        m_rotationSpeed = speed;
    return speed;
}

Vector3 VEXAEmitter::chooseVelocity()
{
    if (m_velocity)
        return *m_velocity;
    Matrix44 direction;
    // Spreads are in degrees and the matrix takes turns: a spread of 90 with a random number of
    // 0.5 tilts by 0.125 turns, or 45 degrees.
    if (layer.spreadX > 0)
        MAT4_rotatex(direction, RM_nextSignedRandom() * layer.spreadX / 360);
    if (layer.spreadZ > 0)
        MAT4_rotatez(direction, RM_nextSignedRandom() * layer.spreadZ / 360);
    // The tilt comes before the emitter's matrix, so it is relative to the emitter's own y axis,
    // whose direction is the matrix's second row. Any scale in the matrix also changes the speed.
    direction = MAT4_multiply(direction, m_matrix);
    const Vector3 velocity =
        Vector3{direction[1][0], direction[1][1], direction[1][2]} * varied(layer.speed, layer.speedVariance);
    // The velocity can be kept only if neither speed nor direction is random. Later changes to the
    // layer's speed don't reach a kept one.
    if (layer.speedVariance == 0 && !(layer.spreadX > 0) && !(layer.spreadZ > 0))
        m_velocity = velocity;
    return velocity;
}

// Returns false if the system is full.
bool VEXAEmitter::emitOne(Vector3 place, const EffectView& view, float extraSize)
{
    // A particle that is left out by chance, or for want of a life below, still returns true, so
    // that step goes on to the next one.
    if (RM_nextUnitRandom() > layer.probability)
        return true;
    const float life = varied(layer.life, layer.lifeVariance);
    // A life variance above 1 can make the life negative.
    if (!(life > 0))
        return true;
    Particle* const particle = m_particles.Emit(life);
    if (!particle)
        return false;
    const Colours colours = chooseColours(visibilityAt(place, view.eye));
    particle->position = place;
    particle->owner = this;
    particle->size = layer.size + extraSize;
    particle->growth = layer.endSize;
    particle->birthColour = colours.birth;
    particle->deathColour = colours.death;
    std::size_t frame = 0;
    // With four frames, a random number of 0.6 gives ceil(2.4) - 1 = 2. The maximum is for a
    // random number of 0, which would give -1.
    if (layer.flags & EffectLayer::kRandomFrame)
        frame = std::size_t(std::max(std::ceil(RM_nextUnitRandom() * float(layer.frameCount)) - 1, 0.0f));
    particle->u = layer.frames[frame].u;
    particle->v = layer.frames[frame].v;
    particle->side = layer.frames[frame].side;
    particle->rotation = chooseRotation();
    particle->rotationSpeed = chooseRotationSpeed();
    particle->velocity = chooseVelocity();
    return true;
}

void VEXAEmitter::step(const EffectView& view, bool inView, Facing facing)
{
    if (m_points.empty() || (facing == Facing::ahead && facingOf(position(), view) < 0))
        return;
    // If there are several points, the last one only closes the curve and emits nothing.
    const std::size_t points = std::max<std::size_t>(m_points.size() - 1, 1);
    for (std::size_t i = 0; i < points; ++i)
    {
        Vector3 place = m_points[i];
        // A single point stays exactly where it is. For the others, a jitter of 10 with a random
        // number of -0.5 shifts the place by 5.
        if (m_points.size() > 1)
            place +=
                {layer.jitter[0] * (1 + RM_nextSignedRandom()), layer.jitter[1] * (1 + RM_nextSignedRandom()),
                 layer.jitter[2] * (1 + RM_nextSignedRandom())};
        // Adds up to `most` the more directly the camera looks along the line to the place, and
        // nothing while the emitter is out of view.
        const auto extra = [&](float most, float threshold)
        { return inView && most > 0 ? viewFactor(place, view, threshold) * most : 0; };
        const int count = layer.count + int(extra(layer.extraCount, layer.extraCountFrom));
        int emitted = count;
        if (layer.flags & EffectLayer::kOneAtATime)
        {
            emitted = 1;
            m_pending = 0;
        }
        else if (!(layer.flags & EffectLayer::kBurst))
        {
            constexpr float kMostOfStep = 1000;
            // Spreads the count over one lifetime: 30 particles with a life of 2 seconds make 30 /
            // 2 / 60 = 0.25 a step, so one appears every fourth step. The fraction is carried over
            // in m_pending, which all points share, so what one point leaves can release a
            // particle at the next.
            m_pending += layer.life > 0 ? float(count) / layer.life / kStepsOfSecond : 0;
            // The limit keeps a tiny life from asking for more particles than an int can hold.
            m_pending = std::min(m_pending, kMostOfStep);
            emitted = int(m_pending);
            m_pending -= float(emitted);
        }
        const float extraSize = kExtraSizeShare * extra(layer.extraSize, layer.extraSizeFrom);
        // Stops at this point when the system is full. Particles that found no room are not made
        // up for later, as they have already been taken from m_pending.
        while (emitted-- > 0 && emitOne(place, view, extraSize))
            ;
    }
}
