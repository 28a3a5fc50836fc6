/*
 * Keeps a fixed pool of particles with the live ones packed at the front, ends them by a timing
 * wheel and draws them as quads in batches. Create must succeed before Emit hands anything out. A
 * particle and its time-out refer to each other by index, so whatever moves a particle must mend
 * the time-out and, with DrawOrder::asEmitted, the linked list too. Update advances the clock from
 * which Emit dates a birth and Draw works out an age.
 */
#include "qvgl/particle/particle_system.h"

#include "qvgl/display/display_manager.h"
#include "qvgl/state/batch.h"
#include "system/angle.h"
#include "system/memory.h"

namespace
{

constexpr std::size_t kCornersOfQuad = 4, kIndicesOfQuad = 6;
constexpr double kTicks = 60; // a second

// Entry i holds the sine and cosine of i/256 of a turn, so entry 64 is a quarter turn. The table
// is filled at the first call.
const std::array<SineCosine, 256>& rotationTable()
{
    static const std::array<SineCosine, 256> s_table = []
    {
        std::array<SineCosine, 256> table;
        for (std::size_t i = 0; i < table.size(); ++i)
            table[i] = MATH_sincos(float(i) / float(table.size()));
        return table;
    }();
    return s_table;
}

using Channels = std::int32_t __attribute__((vector_size(16)));

Float4 unpackColour(std::uint32_t colour)
{
    return __builtin_convertvector(Channels{std::int32_t(colour & 255), std::int32_t(colour >> 8 & 255),
                                            std::int32_t(colour >> 16 & 255), std::int32_t(colour >> 24)},
                                   Float4);
}

// Blends the four bytes separately. The conversion to integers cuts off fractions, so 0.5 is added
// to round: from 0 to 255 at a share of 0.5 gives 127.5, then 128. The share must lie within 0 and
// 1, since nothing clamps a channel and an excess would run into its neighbour's bits.
std::uint32_t mixColours(std::uint32_t from, std::uint32_t to, float share)
{
    if (from == to)
        return from;
    const Float4 start = unpackColour(from), mixed = start + share * (unpackColour(to) - start) + 0.5f;
    const Channels channels = __builtin_convertvector(mixed, Channels);
    return std::uint32_t(channels[0] | channels[1] << 8 | channels[2] << 16 | channels[3] << 24);
}

} // namespace

struct ParticleSystemExtension::Buffers
{
    QVGL::GeoPrimState state;
    Matrix44 identity;
    // A full draw has 10,920 vertices, so the highest index, 10,919, fits into 16 bits.
    std::array<QVGL::TextureVertex, kQuadsOfDraw* kCornersOfQuad> vertices = {};
    std::array<std::uint16_t, kQuadsOfDraw* kIndicesOfQuad> indices = {};
};

ParticleSystemExtension::ParticleSystemExtension(DrawOrder order)
    : m_order(order), m_method(QVGL::BuiltInMethod::particle)
{
    // The array has no initial value of its own, and an Update before Create already walks the
    // buckets.
    m_buckets.fill(kNone);
}

ParticleSystemExtension::~ParticleSystemExtension()
{
    // The instance was given addresses inside the buffers, so it lets go before they are freed.
    m_instance.Release();
    MEM_delete(m_buffers);
}

bool ParticleSystemExtension::Create(std::size_t capacity)
{
    using QVGL::ViewPort;
    constexpr std::size_t kMost = 65536;
    if (m_buffers)
        return true;
    Buffers* const buffers = MEM_new<Buffers>("ParticleSystemExtension::mIndexList", 0);
    // A failure leaves m_buffers null and the pool empty, so Create may be tried again.
    if (!buffers || !m_instance.BindUserVars(m_method.record()))
    {
        MEM_delete(buffers);
        return false;
    }
    m_buffers = buffers;
    // The two triangles share the edge between corners 1 and 2. The second quad gets 4, 5, 6, 5,
    // 7, 6: for i = 7, 7 / 6 * 4 is 4, and corner 1 makes it 5.
    for (std::size_t i = 0; i < buffers->indices.size(); ++i)
    {
        constexpr std::size_t kCorners[kIndicesOfQuad] = {0, 1, 2, 1, 3, 2};
        buffers->indices[i] =
            std::uint16_t(i / kIndicesOfQuad * kCornersOfQuad + kCorners[i % kIndicesOfQuad]);
    }
    QVGL::GeoPrimState& state = buffers->state;
    state.SetPrimitiveType(GpuPrimitive::triangles);
    state.SetTextureEnable(false);
    state.SetAlphaBlendMode(QVGL::AlphaBlendMode::add);
    state.SetTransparencyMethod(QVGL::Transparency::alpha);
    state.SetDepthTestMethod(GpuCompare::always);

    m_instance.SetPrimitiveType(GpuPrimitive::triangles);
    m_instance.SelectParameterSet("Parameters");
    m_instance.SelectIndexParameter("Indices");
    m_instance.BeginBind();
    m_instance.SetSymbol("State", &state);
    // Draw brings the vertices into view space itself, so model and view share one identity
    // matrix.
    m_instance.SetSymbol("ModelMatrix", &buffers->identity);
    m_instance.SetSymbol("ViewMatrix", &buffers->identity);
    m_instance.SetSymbol("ProjectionMatrix", ViewPort::gpProjectionMatrix);
    m_instance.SetSymbol("MVPMatrix", ViewPort::gpModelViewProjectionMatrix);
    m_instance.SetSymbol("InterleavedVertices", buffers->vertices.data(), sizeof(QVGL::TextureVertex));
    m_instance.SetSymbol("Indices", buffers->indices.data(), sizeof(std::uint16_t));
    m_instance.EndBind();

    // There are as many time-outs as particles, so an empty free list means a full pool. Neither
    // vector is resized again, hence Emit does not move particles.
    m_particles.resize(std::min(capacity, kMost));
    m_timeOuts.resize(m_particles.size());
    Clear();
    return true;
}

void ParticleSystemExtension::Clear()
{
    m_count = 0;
    m_oldest = m_newest = kNone;
    m_buckets.fill(kNone);
    m_freeTimeOut = kNone;
    // Going backwards makes entry 0 the first to be handed out: of three entries, 0 leads to 1, 1
    // to 2, and 2 to none. The clock is not reset.
    for (std::size_t i = m_timeOuts.size(); i-- > 0;)
    {
        m_timeOuts[i] = {.next = m_freeTimeOut};
        m_freeTimeOut = std::int32_t(i);
    }
}

void ParticleSystemExtension::Disown(const void* owner)
{
    for (Particle& particle : std::span(m_particles.data(), m_count))
        if (particle.owner == owner)
            particle.owner = nullptr;
}

// Replaces the whole state, including the flag that SetTexture turns on. A state set after the
// texture must therefore enable textures itself. Ignored before Create.
void ParticleSystemExtension::SetState(const QVGL::GeoPrimState& state)
{
    if (m_buffers)
        m_buffers->state = state;
}

void ParticleSystemExtension::SetTexture(const QVGL::TAR& texture)
{
    if (!m_buffers)
        return;
    m_instance.SetSymbol("Texture", &texture);
    m_buffers->state.SetTextureEnable(true);
}

// Counts the particle's life from now, and puts its time-out into the bucket of its end.
void ParticleSystemExtension::start(Particle& particle, float life)
{
    TimeOut& timeOut = m_timeOuts[particle.timeOut];
    particle.birthTime = m_now;
    particle.inverseLife = 1 / life;
    timeOut.expiry = m_now + double(life);
    // At 10 seconds, a life of 2.5 ends at 12.5, which is tick 750 and bucket 750 % 256 = 238.
    // Lives of more than 256 ticks, about 4.27 seconds, wrap around; expireBucket tells them apart
    // by their expiry.
    std::int32_t& bucket = m_buckets[std::int64_t(timeOut.expiry * kTicks) % kBuckets];
    timeOut.next = std::exchange(bucket, particle.timeOut);
}

Particle* ParticleSystemExtension::Emit(float life)
{
    // The negated test refuses NaN along with zero and negative lives. Before Create the free list
    // is empty too.
    if (m_freeTimeOut == kNone || !(life > 0))
        return nullptr;
    const auto index = std::int32_t(m_count++);
    // Assigning a fresh particle clears what a dead one left in this place.
    Particle& particle = m_particles[index] = {.timeOut = m_freeTimeOut};
    TimeOut& timeOut = m_timeOuts[m_freeTimeOut];
    // Must come before start, which reuses `next` to chain the entry into its bucket.
    m_freeTimeOut = timeOut.next;
    timeOut.particle = index;
    start(particle, life);
    if (m_order == DrawOrder::asEmitted)
    {
        particle.earlier = m_newest;
        (m_newest == kNone ? m_oldest : m_particles[m_newest].later) = index;
        m_newest = index;
    }
    return &particle;
}

// A missing neighbour means that the particle is at an end of the list, so m_oldest or m_newest
// moves instead.
void ParticleSystemExtension::unlink(const Particle& particle)
{
    (particle.earlier == kNone ? m_oldest : m_particles[particle.earlier].later) = particle.later;
    (particle.later == kNone ? m_newest : m_particles[particle.later].earlier) = particle.earlier;
}

// Frees the time-out, and fills its particle's place with the last live particle.
void ParticleSystemExtension::remove(std::int32_t index)
{
    // The index is that of a time-out, already taken out of its bucket; `place` is where its
    // particle lies.
    TimeOut& timeOut = m_timeOuts[index];
    const std::int32_t place = std::exchange(timeOut.particle, kNone);
    timeOut.expiry = -1;
    timeOut.next = std::exchange(m_freeTimeOut, index);

    Particle& particle = m_particles[place];
    // Unlinking comes before the copy, while the particle still has its own links and its
    // neighbours can be reached.
    if (m_order == DrawOrder::asEmitted)
        unlink(particle);
    const auto last = std::int32_t(--m_count);
    if (place == last)
        return;
    particle = m_particles[last];
    // With five live particles and place 1 freed, particle 4 is copied to 1. Its time-out, and
    // below its neighbours in the list, must then say 1 instead of 4.
    m_timeOuts[particle.timeOut].particle = place;
    if (m_order == DrawOrder::asEmitted)
    {
        (particle.earlier == kNone ? m_oldest : m_particles[particle.earlier].later) = place;
        (particle.later == kNone ? m_newest : m_particles[particle.later].earlier) = place;
    }
}

void ParticleSystemExtension::expireBucket(std::int32_t& bucket)
{
    // Renewed time-outs may join this bucket again, so it is emptied first.
    for (std::int32_t index = std::exchange(bucket, kNone); index != kNone;)
    {
        TimeOut& timeOut = m_timeOuts[index];
        // Read first, because putting back, renewing and removing all overwrite it.
        const std::int32_t next = timeOut.next;
        // Due in a later turn of the wheel, or later within this same tick.
        if (timeOut.expiry > m_now)
            timeOut.next = std::exchange(bucket, index);
        else
        {
            Particle& particle = m_particles[timeOut.particle];
            // The function works on a copy, so a particle that dies is removed with its own links
            // and time-out number intact. A renewed one keeps its place in the drawing order.
            Particle renewed = particle;
            if (const float life = m_renew ? m_renew(renewed) : 0; life > 0)
            {
                particle = renewed;
                start(particle, life);
            }
            else
                remove(index);
        }
        index = next;
    }
}

void ParticleSystemExtension::Update(float step)
{
    m_now += double(step);
    const auto last = std::int64_t(m_now * kTicks);
    // From tick 60 to 90 this visits 31 buckets. After a long pause, from 60 to 660, it starts at
    // 405 and visits each of the 256 buckets once.
    for (std::int64_t tick = std::max(m_firstUnvisited, last - kBuckets + 1); tick <= last; ++tick)
        expireBucket(m_buckets[tick % kBuckets]);
    m_firstUnvisited = last; // its later part is still to come
    // Runs after the expiry, so it sees the survivors and the renewed.
    if (m_update && m_count > 0)
        m_update({m_particles.data(), m_count}, step);
}

void ParticleSystemExtension::drawQuads(std::size_t quads)
{
    m_instance.BeginBind(); // the vertices have changed
    m_instance.EndBind();
    m_instance.SetCounts(std::uint32_t(quads * kCornersOfQuad), std::uint32_t(quads * kIndicesOfQuad));
}

void ParticleSystemExtension::Draw()
{
    const QVGL::PCDisplay* const display = QVGL::GetLastCreatedDisplay();
    const QVGL::ViewPort* const viewPort = display ? display->GetCurrentViewPort() : nullptr;
    // A live particle implies that Create succeeded, so m_buffers needs no test below.
    if (!viewPort || m_count == 0)
        return;
    const Matrix44 toView = MAT4_multiply(m_matrix, viewPort->GetViewMatrix());
    const std::array<SineCosine, 256>& rotations = rotationTable();
    const bool linked = m_order == DrawOrder::asEmitted;
    QVGL::TextureVertex* vertex = m_buffers->vertices.data();
    std::size_t quads = 0;
    // The count ends the loop, so the -1 that follows the newest particle is never used as an
    // index.
    for (std::size_t i = 0, index = linked ? std::size_t(m_oldest) : 0; i < m_count; ++i)
    {
        const Particle& particle = m_particles[index];
        const float age = float(m_now - particle.birthTime) * particle.inverseLife;
        const float half = (particle.size + age * particle.growth) / 2;
        const std::uint32_t colour = mixColours(particle.birthColour, particle.deathColour, age);
        // The cast to a signed integer comes first so that negative rotations wrap: -10 becomes
        // entry 246.
        const SineCosine turn = rotations[std::size_t(std::int32_t(particle.rotation)) % rotations.size()];
        const float s = half * turn.sine, c = half * turn.cosine;
        const auto [x, y, z] = MAT4_transformpoint(particle.position, toView);
        const float u = particle.u, v = particle.v, side = particle.side;
        // The corners lie at the distance `half` from the centre, a quarter turn apart. With half
        // = 2 and no rotation they are at (0, 2), (-2, 0), (2, 0) and (0, -2). The offsets are
        // added in view space, which keeps the square facing the camera.
        vertex[0] = {{x - s, y + c, z}, colour, u, v};
        vertex[1] = {{x - c, y - s, z}, colour, u, v + side};
        vertex[2] = {{x + c, y + s, z}, colour, u + side, v};
        vertex[3] = {{x + s, y - c, z}, colour, u + side, v + side};
        vertex += kCornersOfQuad;
        // 3,000 particles go out as 2,730 here and 270 after the loop.
        if (++quads == kQuadsOfDraw)
        {
            drawQuads(std::exchange(quads, 0));
            vertex = m_buffers->vertices.data();
        }
        index = linked ? std::size_t(particle.later) : index + 1;
    }
    if (quads > 0)
        drawQuads(quads);
}
