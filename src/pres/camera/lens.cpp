#include "pres/camera/lens.h"

#include "match/core/actors.h"
#include "render/frame/projection.h"

static constexpr float kMillimetresPerUnit = 19.05f;

float PRES_viewDepth(Vector3 point)
{
    return std::fabs(MAT4_transformpoint(point, SGR_getViewMatrix()).z);
}

float PRES_actorViewDepth(const MatchPlayer& player, int bone)
{
    return PRES_viewDepth(ACTOR_of(player).getBoneWorldPosition(bone).position);
}

float PRES_lensNearLimit(float focus, float offset, float focalLength)
{
    const float sharp = kMillimetresPerUnit * focus, object = kMillimetresPerUnit * (focus + offset);
    return focalLength * focalLength * (object - sharp) / (0.5f * object * (sharp - focalLength));
}

float PRES_lensFarLimit(float focus, float offset, float focalLength)
{
    return -PRES_lensNearLimit(focus, -offset, focalLength);
}
