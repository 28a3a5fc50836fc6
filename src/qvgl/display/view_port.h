// A rectangle of a display with its own view and projection matrices and its own frustum for culling. All
// drawing happens between Begin and End. View ports nest: the outer one is suspended until the inner one
// ends.
#pragma once

#include "platform/gpu/gpu.h"
#include "system/matrix.h"

namespace QVGL
{

class Display;

enum ViewPortClear : std::uint32_t
{
    kClearColour = kGpuClearColour,
    kClearDepth = kGpuClearDepth,
    kClearStencil = kGpuClearStencil
};

class ViewPort
{
public:
    explicit ViewPort(Display& display) : m_display(display) {} // use Display::CreateViewPort

    struct Rect
    {
        float x, y, width, height, minZ, maxZ;
    };
    // Sets the rectangle in pixels. It is clipped to the display without distorting the picture. Set the
    // projection afterwards.
    void SetRect(float x, float y, float width, float height, float minZ, float maxZ);
    Rect GetRect() const; // the rectangle after clipping

    // Sets a perspective that looks along -z. The field of view is horizontal.
    void SetPerspective(float fovDegrees, float aspect, float nearPlane, float farPlane);
    // Sets a projection in which x and y are the view port's pixels, with y running downwards.
    void SetOrthoProjection(float nearPlane, float farPlane);
    void SetViewMatrix(const Matrix4& matrix); // may also be called between Begin and End
    const Matrix4& GetViewMatrix() const { return m_view; }

    void SetClearColour(std::uint32_t colour) { m_clearColour = colour; }
    void Begin();
    void End();
    void Clear(std::uint32_t what); // takes ViewPortClear bits

    // Tests a sphere in world space against the frustum, using the view matrix that was published last.
    bool IsSphereVisible(Vector3 centre, float radius) const;

    float GetNear() const { return m_near; }
    float GetFar() const { return m_far; }
    float GetFov() const { return m_fov; } // degrees; 0 without perspective
    float GetAspect() const { return m_aspect; }
    bool IsInFrame() const { return m_inFrame; }

    // The matrices of the current view port and of the model drawn last. Object files import them by name.
    static inline Matrix4 *gpViewMatrix = nullptr, *gpProjectionMatrix = nullptr,
                          *gpViewProjectionMatrix = nullptr, *gpModelMatrix = nullptr,
                          *gpModelViewMatrix = nullptr, *gpModelViewProjectionMatrix = nullptr;
    // Sets the last three for a model with this world matrix.
    static void PublishModelMatrix(const Matrix4& world);

private:
    struct Pair
    {
        float x, y;
    };
    struct Side // a side plane of the frustum
    {
        float tangent, cosine; // of the plane's angle to the view direction
    };

    void leave(); // ends this view port without resuming the outer one

    Display& m_display;
    ViewPort* m_outer = nullptr; // the view port that was current when this one began
    bool m_inFrame = false;

    int m_x = 0, m_y = 0, m_width = 0, m_height = 0;
    float m_minZ = 0, m_maxZ = 1;
    // The correction of the projection for a clipped rectangle, and the visible share of the full rectangle
    // on each side of its centre.
    Pair m_scale = {1, 1}, m_offset = {0, 0};
    float m_seenLeft = 1, m_seenRight = 1, m_seenTop = 1, m_seenBottom = 1;

    bool m_orthographic = false;
    float m_fov = 0, m_aspect = 1, m_near = 0, m_far = 1;
    Matrix4 m_projection, m_view;
    Side m_left = {0, 1}, m_right = {0, 1}, m_top = {0, 1}, m_bottom = {0, 1};
    std::uint32_t m_clearColour = 0;

    friend class Display; // clears m_outer when that view port is destroyed
};

} // namespace QVGL
