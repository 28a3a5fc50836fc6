#include "render/debug_camera.h"

#include <gtest/gtest.h>

static void expectNear(Vector3 a, Vector3 b)
{
    EXPECT_LT(VEC3_distance(a, b), 0.01f) << a.x << " " << a.y << " " << a.z;
}

TEST(DebugCamera, fliesWhereItLooks)
{
    DEBUGCAM_init();
    for (int frame = 0; frame < 200; ++frame)
        DEBUGCAM_update({.turnLeft = 0.7f, .lookUp = frame < 100 ? 0.3f : -0.2f});
    const CameraPose before = DEBUGCAM_getpose();
    const Matrix44 view = DEBUGCAM_makeview(before);
    expectNear(MAT4_transformpoint(before.position, view), {});
    // A step in each direction, seen from where it began: the lens looks along -z.
    DEBUGCAM_update({.forward = 1});
    const float step = VEC3_distance(DEBUGCAM_getpose().position, before.position);
    expectNear(MAT4_transformpoint(DEBUGCAM_getpose().position, view), {0, 0, -step});
    DEBUGCAM_update({.right = 1, .forward = -1});
    expectNear(MAT4_transformpoint(DEBUGCAM_getpose().position, view), {step, 0, 0});
}

TEST(DebugCamera, turnsLooksUpAndLeans)
{
    // Looks from the centre along -x and 30 degrees down, its head on the right shoulder.
    const Matrix44 view = DEBUGCAM_makeview({{}, 1.5707963f, -0.5235988f, -1.5707963f});
    expectNear(MAT4_transformpoint({-0.8660254f, -0.5f, 0}, view), {0, 0, -1});
    expectNear(MAT4_transformpoint({0, 0, -1}, view), {0, 1, 0});
}
