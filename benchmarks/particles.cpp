/*
 * Times the two halves of a particle's frame: moving it, and turning it into something to draw.
 * Each benchmark fills a system to its capacity first and then repeats one call on it.
 */
#include "fake_screen.h"
#include "hot_path.h"
#include "render/effects/emitter.h"
#include "render/modules/random_tables.h"

HOT_PATH("particles: 3,600 moved", at_most(50, "us"))
{
    constexpr std::size_t kCount = 3600;
    FakeScreen screen;
    RM_fillRandomTables();
    VEXAParticle particles;
    particles.Create(kCount);
    VEXAEmitter emitter(particles,
                        {.flags = EffectLayer::kBurst,
                         .life = 1e6f,
                         .speed = 100,
                         .acceleration = {0, -500, 0},
                         .spreadX = 40,
                         .count = int(kCount),
                         .speedVariance = 0.5f,
                         .probability = 1},
                        {{}}, {});
    // One step of the burst has to emit all 3,600 at once. The count is checked afterwards,
    // because a half-filled system would pass the limit too easily.
    emitter.step({{5000, 0, 0}, {-1, 0, 0}}, false);
    if (particles.GetCount() != kCount)
        state.SkipWithError("too few particles");
    for (auto _ : state)
        particles.Update(1 / 60.0f);
}

HOT_PATH("particles: 10,000 built into quads", at_most(0.4, "ms"))
{
    constexpr std::size_t kCount = 10000;
    FakeScreen screen;
    ParticleSystemExtension particles;
    particles.Create(kCount);
    for (std::size_t i = 0; i < kCount; ++i)
    {
        Particle& particle = *particles.Emit(1e6f);
        // A grid of 100 by 100: particle 1234 stands at x 34, y 12.
        particle.position = {float(i % 100), float(i / 100), -500};
        particle.rotation = float(i);
        particle.size = 3;
        particle.birthColour = 0xFF8040C0 + std::uint32_t(i);
        particle.deathColour = 0x004080FF;
    }
    // A single Begin and End enclose the whole loop, so their cost is not part of a draw.
    screen.port->Begin();
    for (auto _ : state)
        particles.Draw();
    screen.port->End();
}
