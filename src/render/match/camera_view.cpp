#include "render/match/camera_view.h"

#include "geom2d/measure.h"

void CAMERA_computeAngles(CameraView& view)
{
    const Vector3 back = view.position - view.target;
    if (back.x == 0 && back.z == 0)
    {
        view.heading = 0;
        view.pitch = CAMERA_degrees(back.y <= 0 ? 90 : 270);
        return;
    }
    view.heading = MATH_atan2(back.x, back.z) * kRadiansPerTurn;
    view.pitch = MATH_atan2(-back.y, MATCHMATH_planarLength(back)) * kRadiansPerTurn;
}

void CAMERA_targetFromAngles(CameraView& view, float distance)
{
    const SineCosine pitch = MATH_sincos(view.pitch * kTurnsPerRadian);
    view.target = view.position + MATCHMATH_fromHeading(view.heading * kTurnsPerRadian,
                                                        -distance * pitch.cosine, distance * pitch.sine);
}

CameraView CAMERA_blendViews(const CameraView& from, const CameraView& to, float share)
{
    const auto mix = [&](auto CameraView::*field) { return from.*field * (1 - share) + to.*field * share; };
    CameraView view{mix(&CameraView::position), mix(&CameraView::target), mix(&CameraView::fieldOfView),
                    mix(&CameraView::roll),     mix(&CameraView::near),   mix(&CameraView::far)};
    CAMERA_computeAngles(view);
    return view;
}

float CAMERA_fieldOfViewFor(float width, float distance)
{
    return 2 * MATH_atan2(width / 2, distance) * kRadiansPerTurn;
}

int CAMERA_blendKValues(int from, int to, float share)
{
    return int(std::lround(float(from) * (1 - share) + float(to) * share));
}
