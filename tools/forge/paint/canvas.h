// A picture that is painted with anti-aliased shapes. The paint language (script.h), generators of textures
// and lab's diagrams draw on it. Coordinates are pixels from the top left corner; pixel centres lie at +0.5.
#pragma once

#include "forge/shape/picture.h"

#include <functional>
#include <span>

namespace Forge
{

struct CanvasPoint
{
    double x, y;
};
// A closed polygon. Where it crosses itself, the even-odd rule says what is inside.
using Outline = std::vector<CanvasPoint>;

// sRGB with straight alpha, each 0 to 1.
struct CanvasColour
{
    float red = 0, green = 0, blue = 0, alpha = 1;
};
// Gives the colour for the centre of a pixel.
using Paint = std::function<CanvasColour(CanvasPoint)>;
Paint solidPaint(CanvasColour colour);

Outline ellipseOutline(CanvasPoint centre, double radiusX, double radiusY, int corners);
// Returns outlines whose union is a line of this width through the points, with round ends and joints.
std::vector<Outline> strokeOutlines(std::span<const CanvasPoint> points, double width);

class Canvas
{
public:
    // The canvas starts out transparent.
    Canvas(int width, int height);
    int width() const { return m_width; }
    int height() const { return m_height; }

    // Paints the union of the outlines over what is there.
    void fill(std::span<const Outline> outlines, const Paint& paint);
    void fillAll(const Paint& paint);
    // Paints a canvas of the same size over this one, only as far as `mask` is opaque.
    void composite(const Canvas& layer, const Canvas& mask);
    // Multiplies the colour of each pixel by the factor that `brightness` gives for its centre.
    void shade(const std::function<float(CanvasPoint)>& brightness);

    Picture picture() const;

private:
    void blend(int x, int y, CanvasColour colour, float coverage);

    int m_width, m_height;
    std::vector<CanvasColour> m_pixels; // with premultiplied alpha
};

} // namespace Forge
