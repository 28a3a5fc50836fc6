// Whether a flying ball meets a limb: a sphere on its way against a capsule that stands still.
#pragma once

#include "system/vector.h"

#include <optional>

// All points up to the radius away from the line between two ends.
struct Capsule
{
    Vector3 ends[2];
    float radius;
};

struct SweepHit
{
    float time;     // 0 at the start of the way, 1 at its end
    Vector3 centre; // the sphere's at that time
    Vector3 normal; // from the capsule to the sphere, length 1
};

std::optional<SweepHit> GEOM_sweeptest(Vector3 from, Vector3 to, float radius, const Capsule& capsule);
