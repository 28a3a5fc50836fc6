/*
 * Checks how view ports turn their rectangles and projections into what the device and the
 * published matrices hold. Each test starts with an open display and one port. Between Begin and
 * End that port is current, and points are projected to pixels through its matrices or spheres are
 * tested against its view. Without a view matrix set, the view goes along negative z.
 */
#include "qvgl/display/view_port.h"
#include "fake_display.h"

namespace
{

class ViewPortTest : public FakeDisplay
{
protected:
    void SetUp() override
    {
        FakeDisplay::SetUp();
        ASSERT_TRUE(display->Open());
        port = display->CreateViewPort();
    }
    // Where a point comes to lie on the display.
    std::pair<float, float> pixelOf(Vector3 point)
    {
        // Reads the published matrix and the device's rectangle, so it speaks for the port that is
        // between Begin and End.
        const Vector4 clip = MAT4_transformpoint4(point, *QVGL::ViewPort::gpViewProjectionMatrix);
        const GpuViewPort& rect = QVGL::GetDevice()->settings().viewPort;
        // x / w runs from -1 at the left edge to 1 at the right, so 0 is the middle. y grows
        // upwards in clip space but downwards on the display, so it is turned round.
        return {float(rect.x) + (clip.x / clip.w + 1) * float(rect.width) / 2,
                float(rect.y) + (1 - clip.y / clip.w) * float(rect.height) / 2};
    }

    QVGL::ViewPort* port = nullptr;
};

TEST_F(ViewPortTest, rectangleStaysOnTheDisplay)
{
    struct Case
    {
        float x, y, width, height;
        GpuViewPort expected;
    };
    // What hangs over is cut: 600 + 80 passes 640, which leaves a width of 40. A rectangle without
    // width becomes all zeros, even its corner, and one wholly off the right side keeps one column
    // at 639.
    for (const Case& c : {Case{0, 0, 640, 480, {0, 0, 640, 480}}, Case{0, 0, 641, 480, {0, 0, 640, 480}},
                          Case{-100, 0, 840, 480, {0, 0, 640, 480}},
                          Case{600, 400, 80, 80, {600, 400, 40, 80}}, Case{10, 20, 0, 30, {0, 0, 0, 0}},
                          Case{0, 0, 0, 0, {0, 0, 0, 0}}, Case{900, 0, 50, 50, {639, 0, 1, 50}}})
    {
        port->SetRect(c.x, c.y, c.width, c.height, 0.25f, 0.5f);
        const QVGL::ViewPort::Rect rect = port->GetRect();
        EXPECT_EQ((GpuViewPort{int(rect.x), int(rect.y), int(rect.width), int(rect.height), 0, 1}),
                  c.expected)
            << c.x << ", " << c.y << ", " << c.width << " x " << c.height;
        EXPECT_EQ(rect.maxZ, 0.5f);
    }
}

// What hangs over the edge shows the same as if there were room for it.
TEST_F(ViewPortTest, cutPictureKeepsItsPlace)
{
    const Vector3 points[] = {{0, 0, -10}, {2, 1, -10}, {-1, -3, -20}};
    port->SetRect(0, 0, 640, 480, 0, 1);
    port->SetPerspective(60, 640.0f / 480, 1, 100);
    port->Begin();
    std::vector<std::pair<float, float>> whole;
    for (const Vector3 point : points)
        whole.push_back(pixelOf(point));
    port->End();
    // 45 degrees to each side: as far right as deep.
    port->SetPerspective(90, 1, 1, 100);
    port->Begin();
    EXPECT_NEAR(pixelOf({5, 0, -5}).first, 640, 0.01);
    port->End();

    // The left 100 columns and the bottom 50 rows fall off. The projection has to make up for it,
    // or the picture would be squeezed into the 540 x 430 that remain.
    port->SetRect(-100, 50, 640, 480, 0, 1);
    port->SetPerspective(60, 640.0f / 480, 1, 100);
    port->Begin();
    for (std::size_t i = 0; i < whole.size(); ++i)
    {
        const auto [x, y] = pixelOf(points[i]);
        EXPECT_NEAR(x, whole[i].first - 100, 1.5);
        EXPECT_NEAR(y, whole[i].second + 50, 1.5);
    }
    // On the cut side things go out of view at the display's edge.
    EXPECT_FALSE(port->IsSphereVisible({-5, 0, -10}, 0.5f));
    // Its centre is at about 597 on the uncut picture, so at 497 here, within the 540 columns
    // left.
    EXPECT_TRUE(port->IsSphereVisible({5, 0, -10}, 0.5f));
    port->End();
}

TEST_F(ViewPortTest, orthographicCountsPixels)
{
    port->SetRect(100, 50, 200, 100, 0, 1);
    port->SetOrthoProjection(-1000, 1000);
    port->Begin();
    // The origin is the rectangle's own top left corner, and y goes down.
    EXPECT_EQ(pixelOf({0, 0, 0}), std::pair(100.0f, 50.0f));
    EXPECT_EQ(pixelOf({50, 25, 0}), std::pair(150.0f, 75.0f));
    EXPECT_TRUE(port->IsSphereVisible({90000, 0, 0}, 1)) << "only depth counts";
    EXPECT_FALSE(port->IsSphereVisible({0, 0, -1002}, 1));
    port->End();
}

TEST_F(ViewPortTest, innerOneLetsTheOuterRest)
{
    QVGL::ViewPort *inner = display->CreateViewPort(), *innermost = display->CreateViewPort();
    // Sizes of 100, 200 and 300 and shifts of 200, 300 and 400 let isCurrent tell the ports apart.
    float size = 100;
    for (QVGL::ViewPort* each : {port, inner, innermost})
    {
        each->SetRect(0, 0, size, size, 0, 1);
        size += 100;
        Matrix44 view;
        view.SetTranslation(size, 0, 0);
        each->SetViewMatrix(view);
    }
    // Both what is drawn to and what is published.
    const auto isCurrent = [&](QVGL::ViewPort* expected)
    {
        return display->GetCurrentViewPort() == expected && expected->IsInFrame() &&
               QVGL::GetDevice()->settings().viewPort.width == int(expected->GetRect().width) &&
               QVGL::ViewPort::gpViewMatrix->m[3][0] == expected->GetViewMatrix()[3][0];
    };
    port->Begin();
    inner->Begin();
    innermost->Begin();
    EXPECT_TRUE(isCurrent(innermost));
    EXPECT_FALSE(port->IsInFrame());
    Matrix44 moved;
    moved.SetTranslation(7, 0, 0);
    // A change to the port being drawn is published at once, without another Begin.
    innermost->SetViewMatrix(moved);
    EXPECT_TRUE(isCurrent(innermost));
    innermost->End();
    EXPECT_TRUE(isCurrent(inner));
    display->DestroyViewPort(inner); // while it draws
    // The outer port was begun too, but it isn't brought back; it has to begin again.
    EXPECT_EQ(display->GetCurrentViewPort(), nullptr);
    port->Begin();
    port->End();
    EXPECT_EQ(display->GetCurrentViewPort(), nullptr);
}

TEST_F(ViewPortTest, spheresOutsideTheView)
{
    port->SetRect(0, 0, 640, 480, 0, 1);
    port->SetPerspective(90, 640.0f / 480, 1, 100);
    port->Begin();
    struct Case
    {
        Vector3 centre;
        float radius;
        bool visible;
    };
    // The 90 degrees span the width, so at depth 10 the side edge is at 10. A centre at 12 lies 2
    // / 1.41 = 1.41 beyond that plane: a radius of 1 misses and 1.5 reaches. The upper edge is at
    // 7.5, so 9 is 1.5 / 1.25 = 1.2 outside and 8 only 0.4.
    for (const Case& c :
         {Case{{0, 0, -10}, 1, true}, Case{{0, 0, 5}, 1, false}, Case{{0, 0, 5}, 6.5f, true},
          Case{{0, 0, -102}, 1, false}, Case{{12, 0, -10}, 1, false}, Case{{12, 0, -10}, 1.5f, true},
          Case{{-12, 0, -10}, 1, false}, Case{{0, 9, -10}, 1, false}, Case{{0, 8, -10}, 1, true},
          Case{{0, -9, -10}, 1, false}})
        EXPECT_EQ(port->IsSphereVisible(c.centre, c.radius), c.visible)
            << c.centre.x << ", " << c.centre.y << ", " << c.centre.z << " and " << c.radius;
    port->End();
}

} // namespace
