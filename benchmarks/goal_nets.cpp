/*
 * Measures one step of the goal net's simulation, with a new impact every 120 steps from the first
 * on, so that the net keeps moving.
 */
#include "hot_path.h"
#include "render/effects/spring_net.h"

HOT_PATH("goal net: one step after a shot", at_most(50, "us"))
{
    constexpr int kStepsBetweenShots = 120;
    Effects::RM_NET::Springnet net;
    int step = 0;
    for (auto _ : state)
    {
        if (step++ % kStepsBetweenShots == 0)
            net.applyImpact({40, 60, -120}, {-2, 1, -22});
        net.step(1.0f / 60);
    }
}
