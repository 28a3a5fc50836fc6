#include "render/frame/projection.h"

#include "render/frame/overlays.h"
#include "render/frame/renderer.h"

#include <numbers>

namespace
{

constexpr float kStandardAspect = 4.0f / 3;
constexpr float kHalfAngleToRadians = std::numbers::pi_v<float> / 360;

struct Projection
{
    bool screenSpace = false, widescreen = false;
    Perspective perspective;
    Matrix44 view, view2D, matrix;
    float scale = 1;
};
Projection s_projection;

void applyScreenSpace(QVGL::ViewPort& viewPort)
{
    constexpr float kDepth = 1000;
    // The device has its pixel centres at whole coordinates. The shift puts pixel edges there instead.
    Matrix44 view = s_projection.view2D;
    view[3][0] -= 0.5f;
    view[3][1] -= 0.5f;
    viewPort.SetOrthoProjection(-kDepth, kDepth);
    viewPort.SetViewMatrix(view);
}

void applyPerspective(QVGL::ViewPort& viewPort)
{
    const auto [fieldOfView, nearPlane, farPlane] = s_projection.perspective;
    const float tangent = std::tan(fieldOfView * kHalfAngleToRadians), depth = farPlane - nearPlane;
    const float aspect = SGR_getAspect();
    s_projection.matrix = {{{1 / tangent, 0, 0, 0},
                            {0, aspect / tangent, 0, 0},
                            {0, 0, -(nearPlane + farPlane) / depth, -1},
                            {0, 0, -2 * nearPlane * farPlane / depth, 0}}};
    s_projection.scale = float(SGR_getScreenWidth()) / (2 * tangent);
    viewPort.SetPerspective(fieldOfView, aspect, nearPlane, farPlane);
    viewPort.SetViewMatrix(s_projection.view);
}

} // namespace

void SGR_setPerspective(Perspective perspective)
{
    if (s_projection.widescreen)
        perspective.fieldOfView = std::atan(std::tan(perspective.fieldOfView * kHalfAngleToRadians) *
                                            (SGR_getAspect() / kStandardAspect)) /
                                  kHalfAngleToRadians;
    s_projection.perspective = perspective;
    s_projection.screenSpace = false;
    SGR_applyProjection();
}

Perspective SGR_getPerspective()
{
    return s_projection.perspective;
}

void SGR_setScreenSpace(bool on)
{
    if (std::exchange(s_projection.screenSpace, on) != on)
        SGR_applyProjection();
}

bool SGR_isScreenSpace()
{
    return s_projection.screenSpace;
}

void SGR_applyProjection()
{
    // Inside a frame, setting a view port's view matrix also publishes its projection.
    if (s_projection.screenSpace)
        applyScreenSpace(SGR_getMainViewPort());
    else
        applyPerspective(SGR_getMainViewPort());
}

void SGR_resetProjection()
{
    s_projection = {};
    SGR_applyProjection();
}

void SGR_setWidescreen(bool on)
{
    s_projection.widescreen = on;
}

float SGR_getAspect()
{
    if (SGR_getViewPortIndex() == kFullScreenViewPort && !s_projection.widescreen)
        return kStandardAspect;
    const QVGL::ViewPort::Rect rect = SGR_getMainViewPort().GetRect();
    return rect.width / std::max(rect.height, 1.0f);
}

void SGR_setViewMatrix(const Matrix44& view)
{
    s_projection.view = view;
}

const Matrix44& SGR_getViewMatrix()
{
    return s_projection.view;
}

void SGR_set2DViewMatrix(const Matrix44& view)
{
    s_projection.view2D = view;
}

const Matrix44& SGR_get2DViewMatrix()
{
    return s_projection.view2D;
}

const Matrix44& SGR_getProjectionMatrix()
{
    if (!SGR_inFrame())
        SGR_print("warning: attempting to read perspective matrix outside begin/end frame pair\n");
    return s_projection.matrix;
}

float SGR_getProjectionScale()
{
    return s_projection.scale;
}

Vector4 SGR_projectToScreen(Vector3 point)
{
    const Vector4 clip = VEC4_transform(MAT4_transformpoint4(point, s_projection.view), s_projection.matrix);
    return {(clip.x / clip.w + 1) * float(SGR_getScreenWidth()) / 2,
            (1 - clip.y / clip.w) * float(SGR_getScreenHeight()) / 2, clip.z / clip.w, 1};
}

void SGR_projectToScreen(std::span<const Vector3> points, std::span<Vector4> pixels)
{
    std::ranges::transform(points, pixels.begin(), [](Vector3 point) { return SGR_projectToScreen(point); });
}

bool SGR_isSphereVisible(Vector3 centre, float radius)
{
    return SGR_getMainViewPort().IsSphereVisible(centre, radius);
}
