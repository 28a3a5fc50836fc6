/*
 * Collects shapes and gives them out as SVG text or as a picture of pixels. Drawing calls turn
 * their points into pixels at once and append a shape; nothing is painted until asSvg or asPicture
 * goes through the list, in order, so later shapes cover earlier ones. A shape with words is text,
 * one with a width above 0 is a line, and one with width 0 is a filled outline. Both outputs must
 * keep to this rule. save chooses between them by the ending of the file name.
 */
#include "lab/drawing/board.h"

#include "lab/drawing/letters.h"

#include <fstream>

namespace Lab
{

// Takes numbers of any size: the seven colours repeat, so 7 gives blue again, like 0.
Colour colourOf(std::size_t number)
{
    static constexpr Colour kColours[] = {kBlue,   kRed,           kGreen,        kOrange,
                                          kPurple, {20, 150, 170}, {150, 110, 40}};
    return kColours[number % std::size(kColours)];
}

// The height follows from the area, so that a unit is equally long both ways: 1400 pixels for an
// area of 1520 by 1200 give a height of 1105. The area may have its top above its bottom, but its
// left and right must differ.
Board::Board(int width, Area area, Colour background)
    : m_width(width),
      m_height(std::max(
          1, int(std::lround(width * std::abs((area.bottom - area.top) / (area.right - area.left)))))),
      m_area(area), m_background(background)
{
}

Board::Board(int width, int height, Colour background)
    : Board(width, Area{0, 0, double(width), double(height)}, background)
{
}

// Works for both directions of y. With top 1200 and bottom 0, y = 1200 lands on pixel row 0 and y
// = 0 on the lower edge.
Point Board::toPixels(Point point) const
{
    return {(point.x - m_area.left) / (m_area.right - m_area.left) * m_width,
            (point.y - m_area.top) / (m_area.bottom - m_area.top) * m_height};
}

std::vector<Point> Board::round(Point centre, double radiusX, double radiusY) const
{
    const Point middle = toPixels(centre);
    // The radii are in pixels, and bigger rounds get more corners: a radius of 50 gives 100, a dot
    // of 1.3 gets the least, 12, and from 180 on it stays at 360.
    const int corners = std::clamp(int(std::max(radiusX, radiusY) * 2), 12, 360);
    return Forge::ellipseOutline(middle, radiusX, radiusY, corners);
}

void Board::line(Point from, Point to, Colour colour, double width)
{
    curve(std::array{from, to}, colour, width);
}

void Board::curve(std::span<const Point> points, Colour colour, double width)
{
    std::vector<Point> pixels;
    for (const Point point : points)
        pixels.push_back(toPixels(point));
    m_shapes.push_back({std::move(pixels), colour, width, {}, Align::left});
}

void Board::circle(Point centre, double radius, Colour colour, double width)
{
    // A point one radius from the corner of the area has the two radii in pixels as its
    // coordinates. They differ in sign if y grows upwards, hence the std::abs in the next step.
    const Point edge = toPixels({m_area.left + radius, m_area.top + radius});
    std::vector<Point> points = round(centre, std::abs(edge.x), std::abs(edge.y));
    // A line does not close itself, so the first point is repeated; a filled disc does not need
    // this.
    points.push_back(points.front());
    m_shapes.push_back({std::move(points), colour, width, {}, Align::left});
}

void Board::disc(Point centre, double radius, Colour colour)
{
    const Point edge = toPixels({m_area.left + radius, m_area.top + radius});
    m_shapes.push_back({round(centre, std::abs(edge.x), std::abs(edge.y)), colour, 0, {}, Align::left});
}

// The radius is in pixels here, unlike that of disc, so dots keep their size whatever the area.
void Board::dot(Point centre, Colour colour, double radius)
{
    m_shapes.push_back({round(centre, radius, radius), colour, 0, {}, Align::left});
}

void Board::fill(std::span<const Point> outline, Colour colour)
{
    curve(outline, colour, 0);
}

void Board::text(Point at, std::string_view words, Colour colour, double height, Align align)
{
    // For text the width of the shape holds the height of the letters.
    m_shapes.push_back({{toPixels(at)}, colour, height, std::string(words), align});
}

std::string Board::asSvg() const
{
    std::string svg;
    const auto add = [&](const char* format, auto... values)
    {
        // One call adds at most 255 characters, and more would be cut off. Words are therefore
        // appended directly, and points one at a time.
        char text[256];
        std::snprintf(text, sizeof text, format, values...);
        svg += text;
    };
    const auto paint = [&](const char* attribute, Colour colour)
    {
        add(" %s=\"#%02x%02x%02x\" %s-opacity=\"%.3g\"", attribute, colour.red, colour.green, colour.blue,
            attribute, colour.alpha / 255.0);
    };
    add("<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"%d\" height=\"%d\">\n", m_width, m_height);
    svg += "<rect width=\"100%\" height=\"100%\"";
    paint("fill", m_background);
    svg += "/>\n";
    for (const Shape& shape : m_shapes)
    {
        if (!shape.words.empty())
        {
            // Indexed by Align, so the order must be left, centre, right.
            static constexpr const char* kAnchors[] = {"start", "middle", "end"};
            add("<text font-family=\"sans-serif\" x=\"%.2f\" y=\"%.2f\" font-size=\"%.4g\" "
                "text-anchor=\"%s\"",
                shape.points[0].x, shape.points[0].y, shape.width, kAnchors[int(shape.align)]);
            paint("fill", shape.colour);
            svg += ">";
            // These two characters would start a tag or an entity in SVG, so they are replaced.
            for (const char c : shape.words)
                svg += c == '<' ? "&lt;" : c == '&' ? "&amp;" : std::string(1, c);
            svg += "</text>\n";
            continue;
        }
        svg += shape.width > 0 ? "<polyline fill=\"none\" stroke-linecap=\"round\" stroke-linejoin=\"round\""
                               : "<polygon";
        paint(shape.width > 0 ? "stroke" : "fill", shape.colour);
        if (shape.width > 0)
            add(" stroke-width=\"%.3g\"", shape.width);
        svg += " points=\"";
        for (const Point point : shape.points)
            add("%.2f,%.2f ", point.x, point.y);
        svg += "\"/>\n";
    }
    return svg + "</svg>\n";
}

static Forge::Paint paintOf(Colour colour)
{
    return Forge::solidPaint(
        {colour.red / 255.0f, colour.green / 255.0f, colour.blue / 255.0f, colour.alpha / 255.0f});
}

static void stroke(Forge::Canvas& canvas, std::span<const Point> points, Colour colour, double width)
{
    constexpr double kThinnest = 0.6; // pixels
    // Lines below 0.6 pixels are widened to that in the picture; the SVG keeps the width it was
    // given.
    canvas.fill(Forge::strokeOutlines(points, std::max(width, kThinnest)), paintOf(colour));
}

static void write(Forge::Canvas& canvas, Point at, std::string_view words, Colour colour, double height,
                  Align align)
{
    const double unit = height * 0.72 / 6; // a capital is that part of the height
    // A letter's width includes the gap to the next one, and -2 takes off the gap after the last.
    // Two letters of width 6 make 10 units.
    int width = -2;
    for (const char c : words)
        width += letterOf(c).width;
    at.x -= align == Align::left ? 0 : align == Align::centre ? width * unit / 2 : width * unit;
    for (const char c : words)
    {
        const Letter& letter = letterOf(c);
        for (const auto& corners : letter.strokes)
        {
            std::vector<Point> points;
            // Letters are drawn on a grid with y = 6 as the base line, so that row lands on at.y
            // and row 0 six units above it.
            for (const auto& [x, y] : corners)
                points.push_back({at.x + x * unit, at.y + (y - 6) * unit});
            const double pen = std::max(1.0, height * 0.09);
            // A stroke of a single point is a dot and gets a thicker pen: at height 13 it is 1.87
            // pixels instead of 1.17.
            stroke(canvas, points, colour, points.size() == 1 ? pen * 1.6 : pen);
        }
        at.x += letter.width * unit;
    }
}

Forge::Picture Board::asPicture() const
{
    Forge::Canvas canvas(m_width, m_height);
    canvas.fillAll(paintOf(m_background));
    for (const Shape& shape : m_shapes)
        if (!shape.words.empty())
            write(canvas, shape.points[0], shape.words, shape.colour, shape.width, shape.align);
        else if (shape.width > 0)
            stroke(canvas, shape.points, shape.colour, shape.width);
        else
            canvas.fill({&shape.points, 1}, paintOf(shape.colour));
    return canvas.picture();
}

bool Board::save(const std::string& file) const
{
    bool good = false;
    if (file.ends_with(".svg"))
    {
        std::ofstream stream(file, std::ios::binary);
        stream << asSvg();
        // Flushing before the test brings out errors in writing, and a file that could not be
        // opened fails here too.
        good = bool(stream.flush());
    }
    else if (file.ends_with(".png"))
        return Forge::writePicture(asPicture(), file);
    // Reached by SVG files and by unknown endings, which leave good at false. The endings must be
    // in small letters. A PNG has already returned with the result of its own writer.
    if (!good)
        std::fprintf(stderr, "%s: cannot be written (a picture ends in .png or .svg)\n", file.c_str());
    return good;
}

} // namespace Lab
