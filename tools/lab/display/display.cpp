// lab display [--png FILE] [--width N] [--height N]: view ports inside one another, each with a wire
// cube, drawn off the screen into a picture, or in a window until it is closed.

#include "lab/drawing/screen.h"
#include "qvgl/display/device_state.h"

namespace
{

using QVGL::GetDevice;

struct Corner
{
    Vector3 place;
    std::uint32_t colour;
};

void drawLines(const std::vector<Corner>& corners)
{
    QVGL::gPrimitiveType = std::uint32_t(GpuPrimitive::lines);
    QVGL::SetVertexShaderCached(GpuVertexShader(GpuVertexFormat::kPosition | GpuVertexFormat::kDiffuse));
    GetDevice()->setTransform(GpuTransform::view, QVGL::ViewPort::gpViewMatrix->m);
    GetDevice()->setTransform(GpuTransform::projection, QVGL::ViewPort::gpProjectionMatrix->m);
    QVGL::DrawPrimitiveUPCounted(int(corners.size()), corners.data(), sizeof(Corner));
}

// Edges along x are red, along y green, along z blue; the corner (1, 1, 1) has a white cross.
void drawCube(float turns)
{
    Matrix44 world;
    MAT4_rotatey(world, turns);
    MAT4_rotatex(world, 0.06f);
    std::vector<Corner> corners;
    const auto line = [&](Vector3 from, Vector3 to, std::uint32_t colour)
    {
        for (const Vector3 end : {from, to})
            corners.push_back({MAT4_transformpoint(end, world), colour});
    };
    for (const float a : {-1.0f, 1.0f})
        for (const float b : {-1.0f, 1.0f})
        {
            line({-1, a, b}, {1, a, b}, 0xFFFF5050);
            line({a, -1, b}, {a, 1, b}, 0xFF50E050);
            line({a, b, -1}, {a, b, 1}, 0xFF60A0FF);
        }
    line({0.8f, 1, 1}, {1.2f, 1, 1}, 0xFFFFFFFF);
    line({1, 0.8f, 1}, {1, 1.2f, 1}, 0xFFFFFFFF);
    drawLines(corners);
}

// A frame of one pixel along the inside of the view port's edge.
void drawEdge(QVGL::ViewPort& port, std::uint32_t colour)
{
    const QVGL::ViewPort::Rect rect = port.GetRect();
    const float right = rect.width - 1, bottom = rect.height - 1;
    port.SetOrthoProjection(-1, 1);
    port.SetViewMatrix({});
    drawLines({{{0, 0, 0}, colour},
               {{right, 0, 0}, colour},
               {{right, 0, 0}, colour},
               {{right, bottom, 0}, colour},
               {{right, bottom, 0}, colour},
               {{0, bottom, 0}, colour},
               {{0, bottom, 0}, colour},
               {{0, 0, 0}, colour}});
}

struct Panel
{
    float x, y, width, height; // parts of the display
    std::uint32_t colour;
};

// The last one hangs over the lower right corner: its cube is cut, not squeezed.
constexpr Panel kPanels[] = {{0, 0, 1, 1, 0xFF182430},
                             {0.05f, 0.08f, 0.4f, 0.4f, 0xFF203828},
                             {0.55f, 0.08f, 0.2f, 0.6f, 0xFF382038},
                             {0.75f, 0.7f, 0.5f, 0.6f, 0xFF403818}};

void drawPanels(QVGL::PCDisplay& display, std::vector<QVGL::ViewPort*>& ports, float turns)
{
    const QVGL::Resolution size = display.GetResolution();
    for (std::size_t i = 0; i < ports.size(); ++i)
    {
        const Panel& panel = kPanels[i];
        QVGL::ViewPort& port = *ports[i];
        port.SetRect(panel.x * size.width, panel.y * size.height, panel.width * size.width,
                     panel.height * size.height, 0, 1);
        port.SetClearColour(panel.colour);
        port.SetPerspective(45, panel.width * size.width / (panel.height * size.height), 0.1f, 100);
        Matrix44 view;
        view.SetTranslation(0, 0, -6.5f);
        port.SetViewMatrix(view);
        port.Begin();
        port.Clear(QVGL::kClearColour | QVGL::kClearDepth);
        drawCube(turns);
        drawEdge(port, 0xFFC0C0C0);
    }
    for (std::size_t i = ports.size(); i-- > 0;)
        ports[i]->End();
}

int display(const Lab::Arguments& arguments)
{
    Lab::Screen screen(arguments, "lab display", arguments.number("--width", 800),
                       arguments.number("--height", 600));
    if (!screen.display())
        return 1;
    std::vector<QVGL::ViewPort*> ports;
    for (std::size_t i = 0; i < std::size(kPanels); ++i)
        ports.push_back(screen.display()->CreateViewPort());
    return screen.show([&](float seconds) { drawPanels(*screen.display(), ports, 0.07f + seconds / 8); });
}

const Lab::Subject kSubject("display", "view ports beside and inside one another, each with a wire cube",
                            {{"--png FILE", "draws into a picture, without a window"},
                             {"--like FILE", "fails if the result differs from this picture"},
                             {"--width N", "in pixels"},
                             {"--height N", "in pixels"}},
                            display);

} // namespace
