// A pool of particles that age, expire and are drawn as textured squares facing the camera. Whoever owns the
// system decides where particles start and how they move:
//
//     ParticleSystemExtension smoke;
//     smoke.Create(500);
//     smoke.SetUpdate([](std::span<Particle> particles, float step) { … });
//     smoke.SetTexture(page);
//
//     if (Particle* particle = smoke.Emit(2.5f)) // in each frame
//         particle->position = …;
//     smoke.Update(1 / 60.0f);
//     smoke.Draw(); // inside a view port
#pragma once

#include "qvgl/program/method_instance.h"
#include "qvgl/state/prim_state.h"
#include "qvgl/state/tar.h"

#include <functional>

struct Particle
{
    Vector3 position, velocity;
    float rotation = 0;            // 256ths of a turn
    float rotationSpeed = 0;       // the same a second
    float u = 0, v = 0, side = 1;  // the square of the texture that it shows
    float size = 0, growth = 0;    // the side at birth, and how much is added over the whole life
    std::uint32_t birthColour = 0; // 0xAARRGGBB
    std::uint32_t deathColour = 0;
    const void* owner = nullptr; // for the update function

    // These belong to the system.
    double birthTime = 0; // seconds
    float inverseLife = 0;
    std::int32_t timeOut = -1;
    std::int32_t earlier = -1, later = -1; // in the order of emission
};

class ParticleSystemExtension
{
public:
    enum class DrawOrder
    {
        any, // the fastest
        asEmitted
    };
    // Moves the particles. Called once for each Update with all live particles.
    using UpdateFunction = std::function<void(std::span<Particle> particles, float step)>;
    // Receives a particle that has expired, and may change it. Returns the seconds of its next life, or 0 to
    // let it die.
    using RenewFunction = std::function<float(Particle& particle)>;

    explicit ParticleSystemExtension(DrawOrder order = DrawOrder::any);
    ~ParticleSystemExtension();
    ParticleSystemExtension(const ParticleSystemExtension&) = delete;
    ParticleSystemExtension& operator=(const ParticleSystemExtension&) = delete;

    // Makes room for so many particles, up to 65,536. Further calls do nothing. Returns false if there is no
    // memory; the system then stays empty.
    bool Create(std::size_t capacity);
    void SetUpdate(UpdateFunction update) { m_update = std::move(update); }
    void SetRenew(RenewFunction renew) { m_renew = std::move(renew); }
    void SetState(const QVGL::GeoPrimState& state);
    void SetTexture(const QVGL::TAR& texture); // must lie in the memory region and outlive its use
    void SetMatrix(const Matrix44& world) { m_matrix = world; }

    // Starts a particle whose fields the caller fills in. Returns null if all are in use. The pointer is
    // valid until the next Update.
    Particle* Emit(float life);
    void Update(float step); // seconds
    // Draws up to 2,730 particles at a time through the current view port, and nothing outside of one.
    void Draw();
    void Clear();                   // ends all particles
    void Disown(const void* owner); // its particles live on without one

    std::size_t GetCount() const { return m_count; }
    std::span<const Particle> GetParticles() const { return {m_particles.data(), m_count}; }

    static constexpr std::size_t kQuadsOfDraw = 2730;

private:
    static constexpr std::int32_t kNone = -1;
    static constexpr std::int64_t kBuckets = 256;

    // Particles move within the pool when others die, so a time-out is an entry of its own.
    struct TimeOut
    {
        double expiry = -1;
        std::int32_t next = kNone; // in its bucket or among the free ones
        std::int32_t particle = kNone;
    };
    struct Buffers; // what the graphics library refers to, in the memory region

    void start(Particle& particle, float life);
    void expireBucket(std::int32_t& bucket);
    void remove(std::int32_t timeOut);
    void unlink(const Particle& particle);
    void drawQuads(std::size_t quads);

    DrawOrder m_order;
    UpdateFunction m_update;
    RenewFunction m_renew;
    std::vector<Particle> m_particles;
    std::size_t m_count = 0; // the live ones come first
    std::int32_t m_oldest = kNone, m_newest = kNone;

    // A timing wheel: each bucket lists the time-outs that expire in one sixtieth of a second, modulo 256.
    std::vector<TimeOut> m_timeOuts;
    std::int32_t m_freeTimeOut = kNone;
    std::array<std::int32_t, kBuckets> m_buckets;
    double m_now = 0;                  // seconds
    std::int64_t m_firstUnvisited = 0; // sixtieths of a second

    Matrix44 m_matrix;
    QVGL::ChildMethod m_method;
    QVGL::RenderMethodInstance m_instance;
    Buffers* m_buffers = nullptr;
};
