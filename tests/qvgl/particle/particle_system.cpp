/*
 * Checks how long particles live and how they keep their places. Emit gives one a life in seconds,
 * Update moves time on and removes or renews those whose time is over, and those in use stay
 * packed at the front.
 */
#include "qvgl/particle/particle_system.h"
#include "qvgl/display/fake_display.h"

namespace
{

constexpr float kStep = 1 / 60.0f;

void run(ParticleSystemExtension& particles, float seconds)
{
    // The half step keeps rounding from adding a step: 0.15 seconds are 9 steps.
    for (float time = 0; time < seconds - kStep / 2; time += kStep)
        particles.Update(kStep);
}

} // namespace

using Particles = FakeDisplay;

TEST_F(Particles, LiveExactlyAsLongAsAsked)
{
    ParticleSystemExtension particles;
    ASSERT_TRUE(particles.Create(3));
    // Time passes before the first particle, so lives must count from Emit.
    particles.Update(10);
    for (const float life : {0.5f, 5.0f, 20.0f})
        ASSERT_TRUE(particles.Emit(life));
    EXPECT_FALSE(particles.Emit(1)) << "all are in use";
    particles.Update(0.49f);
    EXPECT_EQ(particles.GetCount(), 3u);
    particles.Update(0.01f);
    EXPECT_EQ(particles.GetCount(), 2u);
    // Steps beyond the timing wheel's reach of 4.27 seconds, and just within it.
    particles.Update(4.25f);
    EXPECT_EQ(particles.GetCount(), 2u);
    particles.Update(5);
    EXPECT_EQ(particles.GetCount(), 1u);
    run(particles, 10.3f);
    EXPECT_EQ(particles.GetCount(), 0u);
    EXPECT_TRUE(particles.Emit(1)) << "the places are free again";
}

TEST_F(Particles, AreRenewedOrMoveTogetherWhenOneDies)
{
    int renewals = 0;
    ParticleSystemExtension particles;
    ASSERT_TRUE(particles.Create(4));
    // A result of 0 lets the particle die. The one of size 1 is renewed at 0.1 and 0.2 seconds and
    // dies at 0.3, the third call that counts.
    particles.SetRenew([&](Particle& particle) { return particle.size == 1 && renewals++ < 2 ? 0.1f : 0; });
    for (const float size : {1.0f, 2.0f, 3.0f})
        particles.Emit(size == 3 ? 9 : 0.1f)->size = size;
    run(particles, 0.15f);
    ASSERT_EQ(particles.GetCount(), 2u);
    EXPECT_EQ(particles.GetParticles()[0].size, 1);
    EXPECT_EQ(particles.GetParticles()[1].size, 3);
    run(particles, 0.3f);
    ASSERT_EQ(particles.GetCount(), 1u);
    EXPECT_EQ(renewals, 3);
    EXPECT_EQ(particles.GetParticles()[0].size, 3);
}
