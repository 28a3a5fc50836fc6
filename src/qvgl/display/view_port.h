// A part of a display with its own view: where it lies, how it looks at the scene, what it can see.
// Everything is drawn between Begin and End. View ports nest: the outer one rests while an inner one draws.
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
    explicit ViewPort(Display& display) : m_display(display) {} // by Display::CreateViewPort

    struct Rect
    {
        float x, y, width, height, minZ, maxZ;
    };
    // In pixels. What lies outside the display is cut off; the rest shows what it would show in the whole.
    // Set the projection afterwards.
    void SetRect(float x, float y, float width, float height, float minZ, float maxZ);
    Rect GetRect() const; // what is left of it

    // Looks along -z. The angle is that between left and right, in degrees.
    void SetPerspective(float fovDegrees, float aspect, float nearPlane, float farPlane);
    // Pixels of the view port, y downwards.
    void SetOrthoProjection(float nearPlane, float farPlane);
    void SetViewMatrix(const Matrix4& matrix); // also between Begin and End
    const Matrix4& GetViewMatrix() const { return m_view; }
    const Matrix4& GetProjectionMatrix() const { return m_projection; }

    void SetClearColour(std::uint32_t colour) { m_clearColour = colour; }
    void Begin();
    void End();
    void Clear(std::uint32_t what); // ViewPortClear

    // Of the view port begun last, by its published view.
    bool IsSphereVisible(Vector3 centre, float radius) const;

    float GetNear() const { return m_near; }
    float GetFar() const { return m_far; }
    float GetFov() const { return m_fov; } // degrees; 0 without perspective
    float GetAspect() const { return m_aspect; }
    bool IsInFrame() const { return m_inFrame; }

    // What the last Begin, and the models drawn since, look through. Object files name these.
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
    struct Side // a plane of what can be seen, through the eye
    {
        float tangent, cosine; // of its angle to the direction of the view
    };

    void leave(); // without going back to the outer one

    Display& m_display;
    ViewPort* m_outer = nullptr; // was in frame when this one began
    bool m_inFrame = false;

    int m_x = 0, m_y = 0, m_width = 0, m_height = 0;
    float m_minZ = 0, m_maxZ = 1;
    // How the whole rectangle's picture is stretched and moved into what can be seen of it, and how much of
    // it lies on each side of its middle.
    Pair m_scale = {1, 1}, m_offset = {0, 0};
    float m_seenLeft = 1, m_seenRight = 1, m_seenTop = 1, m_seenBottom = 1;

    bool m_orthographic = false;
    float m_fov = 0, m_aspect = 1, m_near = 0, m_far = 1;
    Matrix4 m_projection, m_view;
    Side m_left = {0, 1}, m_right = {0, 1}, m_top = {0, 1}, m_bottom = {0, 1};
    std::uint32_t m_clearColour = 0;

    friend class Display; // which forgets an outer one that goes
};

} // namespace QVGL
