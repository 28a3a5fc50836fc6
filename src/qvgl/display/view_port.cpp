/*
 * Turns a rectangle, a projection and a view matrix into device state and published matrices, and
 * tests spheres against the resulting frustum. SetRect records what clipping cut off, and
 * SetPerspective works that into the projection and the side planes, so a new rectangle needs a
 * new projection. Begin publishes the matrices that PublishModelMatrix and IsSphereVisible read.
 * An inner view port remembers the one it interrupted, and its End begins that one again.
 */
#include "qvgl/display/view_port.h"

#include "qvgl/display/display.h"
#include "qvgl/display/published.h"

#include <numbers>

namespace QVGL
{

void ViewPort::SetRect(float x, float y, float width, float height, float minZ, float maxZ)
{
    // Edges are inclusive pixels, clamped to 0 … size - 1. On a screen 640 wide, x = -100 with
    // width 200 gives left 0, right 99 and m_width 100. A rectangle wholly off one side shrinks to
    // the last pixel there, not to nothing.
    const Resolution screen = m_display.GetResolution();
    const auto onScreen = [](float value, float size)
    { return std::max(value, 0.0f) >= size ? size - 1 : std::max(value, 0.0f); };
    const float left = onScreen(x, screen.width), right = onScreen(x + width - 1, screen.width),
                top = onScreen(y, screen.height), bottom = onScreen(y + height - 1, screen.height);
    m_x = int(left);
    m_y = int(top);
    m_width = width > 0 ? int(right) - m_x + 1 : 0;
    m_height = height > 0 ? int(bottom) - m_y + 1 : 0;
    m_minZ = minZ;
    m_maxZ = maxZ;
    m_scale = {1, 1};
    m_offset = {0, 0};
    m_seenLeft = m_seenRight = m_seenTop = m_seenBottom = 1;
    if (m_width <= 0 || m_height <= 0)
    {
        m_x = m_y = m_width = m_height = 0;
        return;
    }
    const bool whole = left == x && top == y && right == x + width - 1 && bottom == y + height - 1;
    const float seenWidth = right - left, seenHeight = bottom - top;
    // A single visible column or row has an extent of 0, by which the correction below would
    // divide.
    if (whole || seenWidth <= 0 || seenHeight <= 0)
        return;
    const float middleX = x + width / 2, middleY = y + height / 2;
    // For x = -100 and width 200, middleX is 0 and seenWidth 99: the scale is 200 / 99, and the
    // offset 2 * (0 - 49.5) / 99 = -1 puts the full picture's centre on the left edge. m_seenLeft
    // becomes 0 and m_seenRight 0.99. The vertical offset is negated because y runs upwards after
    // projection.
    m_scale = {width / seenWidth, height / seenHeight};
    m_offset = {2 * (middleX - (left + seenWidth / 2)) / seenWidth,
                -2 * (middleY - (top + seenHeight / 2)) / seenHeight};
    m_seenLeft = (middleX - left) / (width / 2);
    m_seenRight = (right - middleX) / (width / 2);
    m_seenTop = (middleY - top) / (height / 2);
    m_seenBottom = (bottom - middleY) / (height / 2);
}

ViewPort::Rect ViewPort::GetRect() const
{
    return {float(m_x), float(m_y), float(m_width), float(m_height), m_minZ, m_maxZ};
}

void ViewPort::SetPerspective(float fovDegrees, float aspect, float nearPlane, float farPlane)
{
    m_fov = fovDegrees;
    m_aspect = aspect;
    m_near = nearPlane;
    m_far = farPlane;
    m_orthographic = false;

    // Dividing by 360 halves the angle as well: 90 degrees give a tangent of 1. Depth runs from 0
    // at the near plane to 1 at the far plane, which must differ.
    const float tangent = std::tan(fovDegrees * std::numbers::pi_v<float> / 360);
    const float depth = farPlane / (nearPlane - farPlane);
    m_projection = {{{m_scale.x / tangent, 0, 0, 0},
                     {0, m_scale.y * aspect / tangent, 0, 0},
                     {-m_offset.x, -m_offset.y, depth, -1},
                     {0, 0, nearPlane * depth, 0}}};

    // The cosine scales a plane's equation so that it yields true distances, which can be compared
    // with a radius.
    const auto side = [](float slope) { return Side{slope, 1 / std::sqrt(1 + slope * slope)}; };
    m_left = side(-tangent * m_seenLeft);
    m_right = side(tangent * m_seenRight);
    m_top = side(tangent * m_seenTop / aspect);
    m_bottom = side(-tangent * m_seenBottom / aspect);
}

void ViewPort::SetOrthoProjection(float nearPlane, float farPlane)
{
    m_fov = 0;
    m_aspect = 1;
    m_near = nearPlane;
    m_far = farPlane;
    m_orthographic = true;
    const float depth = 1 / (nearPlane - farPlane);
    // Maps x = 0 to -1 and x = m_width to 1, counted from the clipped rectangle's corner. The
    // lower limit of 1 avoids dividing by zero for an empty rectangle.
    m_projection = {{{2 / float(std::max(m_width, 1)), 0, 0, 0},
                     {0, -2 / float(std::max(m_height, 1)), 0, 0},
                     {0, 0, depth, 0},
                     {-1, 1, nearPlane * depth, 1}}};
}

void ViewPort::SetViewMatrix(const Matrix4& matrix)
{
    m_view = matrix;
    // Beginning again publishes the new matrix and its product with the projection; m_outer is
    // kept.
    if (m_inFrame)
        Begin();
}

void ViewPort::Begin()
{
    if (ViewPort* current = m_display.GetCurrentViewPort(); current && current->m_inFrame)
    {
        current->leave();
        // A view port that begins again must not become its own outer one, or End would restart
        // it.
        if (current != this)
            m_outer = current;
    }
    m_display.SetCurrentViewPort(this);
    m_inFrame = true;
    GetDevice()->setViewPort({m_x, m_y, m_width, m_height, m_minZ, m_maxZ});

    *gpViewMatrix = m_view;
    *gpProjectionMatrix = m_projection;
    *gpViewProjectionMatrix = MAT4_multiply(m_view, m_projection);
    const float width = float(m_width), height = float(m_height);
    *RenderMethodConstants::gScreenInfo = {-width / 2, -height / 2, width ? 2 / width : 0,
                                           height ? -2 / height : 0};
}

void ViewPort::PublishModelMatrix(const Matrix4& world)
{
    *gpModelViewMatrix = MAT4_multiply(world, *gpViewMatrix);
    *gpModelViewProjectionMatrix = MAT4_multiply(world, *gpViewProjectionMatrix);
    *gpModelMatrix = world;
}

void ViewPort::leave()
{
    m_display.SetCurrentViewPort(nullptr);
    m_inFrame = false;
}

void ViewPort::End()
{
    // Leaving first means that the outer one finds no current view port in Begin and keeps its own
    // m_outer.
    leave();
    if (ViewPort* outer = std::exchange(m_outer, nullptr))
        outer->Begin();
}

void ViewPort::Clear(std::uint32_t what)
{
    GetDevice()->clear(what, m_clearColour, 1, 0);
}

bool ViewPort::IsSphereVisible(Vector3 centre, float radius) const
{
    const Vector3 seen = MAT4_transformpoint(centre, *gpViewMatrix);
    // The view goes along -z, so seen.z + m_near is the distance in front of the near plane.
    if (seen.z + m_near > radius || -(seen.z + m_far) > radius)
        return false;
    if (m_orthographic)
        return true;
    // How far a centre lies on the far side of a plane through the eye; the view goes along -z.
    const auto distance = [&](float across, const Side& side)
    { return (seen.z * side.tangent + across) * side.cosine; };
    const auto isBetween = [&](float across, const Side& least, const Side& most)
    {
        // With a tangent of 1, a centre at z = -10 and x = 12 lies (12 - 10) * 0.707 = 1.41 beyond
        // the right plane: radius 1 is culled, radius 2 is not.
        const float beyond = distance(across, most);
        return beyond > 0 ? beyond <= radius : -distance(across, least) <= radius;
    };
    return isBetween(seen.x, m_left, m_right) && isBetween(seen.y, m_bottom, m_top);
}

} // namespace QVGL
