/*
 * Measures one camera step in open play. The ball moves a little further round a circle before
 * each step, so the camera has a moving target to follow.
 */
#include "pres/camera/camera.h"
#include "geom2d/measure.h"
#include "hot_path.h"
#include "lab/match/headless_match.h"
#include "match/core/match.h"

HOT_PATH("camera: a step of open play", at_most(1, "us"))
{
    const auto played = Lab::HeadlessMatch::enter({});
    played->start(1);
    CAMERA_setShot(CameraShot::openPlay, ShotChange::cut);
    float turns = 0;
    for (auto _ : state)
    {
        turns = MATCHMATH_wrapTurn(turns + 0.001f);
        match().ball.position = MATCHMATH_fromHeading(turns, 1400);
        CAMERA_step(kCameraStepTime);
    }
}
