#include "lab/drawing/board.h"

#include "lab/drawing/letters.h"

#include <png.h>

#include <fstream>
#include <numbers>

namespace Lab
{

Colour colourOf(std::size_t number)
{
    static constexpr Colour kColours[] = {kBlue,   kRed,           kGreen,        kOrange,
                                          kPurple, {20, 150, 170}, {150, 110, 40}};
    return kColours[number % std::size(kColours)];
}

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

Point Board::toPixels(Point point) const
{
    return {(point.x - m_area.left) / (m_area.right - m_area.left) * m_width,
            (point.y - m_area.top) / (m_area.bottom - m_area.top) * m_height};
}

std::vector<Point> Board::round(Point centre, double radiusX, double radiusY) const
{
    const Point middle = toPixels(centre);
    const int corners = std::clamp(int(std::max(radiusX, radiusY) * 2), 12, 360);
    std::vector<Point> points;
    for (int i = 0; i < corners; ++i)
    {
        const double angle = 2 * std::numbers::pi * i / corners;
        points.push_back({middle.x + radiusX * std::cos(angle), middle.y + radiusY * std::sin(angle)});
    }
    return points;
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
    const Point edge = toPixels({m_area.left + radius, m_area.top + radius});
    std::vector<Point> points = round(centre, std::abs(edge.x), std::abs(edge.y));
    points.push_back(points.front());
    m_shapes.push_back({std::move(points), colour, width, {}, Align::left});
}

void Board::disc(Point centre, double radius, Colour colour)
{
    const Point edge = toPixels({m_area.left + radius, m_area.top + radius});
    m_shapes.push_back({round(centre, std::abs(edge.x), std::abs(edge.y)), colour, 0, {}, Align::left});
}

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
    m_shapes.push_back({{toPixels(at)}, colour, height, std::string(words), align});
}

std::string Board::asSvg() const
{
    std::string svg;
    const auto add = [&](const char* format, auto... values)
    {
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
            static constexpr const char* kAnchors[] = {"start", "middle", "end"};
            add("<text font-family=\"sans-serif\" x=\"%.2f\" y=\"%.2f\" font-size=\"%.4g\" "
                "text-anchor=\"%s\"",
                shape.points[0].x, shape.points[0].y, shape.width, kAnchors[int(shape.align)]);
            paint("fill", shape.colour);
            svg += ">";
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

// Fills outlines with smooth edges: each row of pixels is cut by kCuts lines, and what lies inside any
// outline counts by its exact length.
class Canvas
{
public:
    Canvas(int width, int height, Colour background)
        : m_width(width), m_height(height), m_cover(std::size_t(width))
    {
        for (int i = 0; i < width * height; ++i)
            m_pixels.insert(m_pixels.end(), {background.red, background.green, background.blue});
    }

    void fill(const std::vector<std::vector<Point>>& outlines, Colour colour)
    {
        double top = m_height, bottom = 0;
        for (const auto& outline : outlines)
            for (const Point point : outline)
                top = std::min(top, point.y), bottom = std::max(bottom, point.y);
        for (int row = std::max(0, int(top)); row < std::min<double>(m_height, std::ceil(bottom)); ++row)
        {
            std::fill(m_cover.begin(), m_cover.end(), 0.0f);
            for (int cut = 0; cut < kCuts; ++cut)
                coverCut(outlines, row + (cut + 0.5) / kCuts);
            for (int x = 0; x < m_width; ++x)
                if (m_cover[std::size_t(x)] > 0)
                    blend(&m_pixels[(std::size_t(row) * std::size_t(m_width) + std::size_t(x)) * 3], colour,
                          std::min(1.0f, m_cover[std::size_t(x)] / kCuts));
        }
    }

    // Thick lines with round ends and corners.
    void stroke(std::span<const Point> points, Colour colour, double width)
    {
        std::vector<std::vector<Point>> pieces;
        const double half = std::max(width, 0.6) / 2;
        for (std::size_t i = 0; i < points.size(); ++i)
        {
            std::vector<Point> joint;
            for (int corner = 0; corner < 10; ++corner)
            {
                const double angle = 2 * std::numbers::pi * corner / 10;
                joint.push_back({points[i].x + half * std::cos(angle), points[i].y + half * std::sin(angle)});
            }
            pieces.push_back(std::move(joint));
            if (i == 0)
                continue;
            const Point a = points[i - 1], b = points[i];
            const double length = std::hypot(b.x - a.x, b.y - a.y);
            if (length < 1e-9)
                continue;
            const double x = (b.y - a.y) / length * half, y = (a.x - b.x) / length * half;
            pieces.push_back(
                {{a.x + x, a.y + y}, {b.x + x, b.y + y}, {b.x - x, b.y - y}, {a.x - x, a.y - y}});
        }
        fill(pieces, colour);
    }

    std::vector<std::uint8_t> take() { return std::move(m_pixels); }

private:
    static constexpr int kCuts = 5;

    static void blend(std::uint8_t* pixel, Colour colour, float cover)
    {
        const float share = cover * float(colour.alpha) / 255;
        const std::uint8_t channels[] = {colour.red, colour.green, colour.blue};
        for (int i = 0; i < 3; ++i)
            pixel[i] = std::uint8_t(float(pixel[i]) + (float(channels[i]) - float(pixel[i])) * share + 0.5f);
    }

    // The stretches of one line that lie inside: each outline's own, joined.
    void coverCut(const std::vector<std::vector<Point>>& outlines, double y)
    {
        m_inside.clear();
        for (const auto& outline : outlines)
        {
            m_crossings.clear();
            for (std::size_t i = 0; i < outline.size(); ++i)
            {
                const Point a = outline[i], b = outline[(i + 1) % outline.size()];
                if ((a.y <= y) != (b.y <= y))
                    m_crossings.push_back(a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x));
            }
            std::sort(m_crossings.begin(), m_crossings.end());
            for (std::size_t i = 0; i + 1 < m_crossings.size(); i += 2)
                m_inside.emplace_back(m_crossings[i], m_crossings[i + 1]);
        }
        std::sort(m_inside.begin(), m_inside.end());
        double from = 0;
        for (const auto& [left, right] : m_inside)
        {
            cover(std::max(left, from), std::min<double>(right, m_width));
            from = std::max(from, right);
        }
    }

    void cover(double left, double right)
    {
        for (double x = left; x < right; x = std::floor(x) + 1)
            m_cover[std::size_t(x)] += float(std::min(right, std::floor(x) + 1) - x);
    }

    int m_width, m_height;
    std::vector<std::uint8_t> m_pixels;
    std::vector<float> m_cover;
    std::vector<double> m_crossings;
    std::vector<std::pair<double, double>> m_inside;
};

static void write(Canvas& canvas, Point at, std::string_view words, Colour colour, double height, Align align)
{
    const double unit = height * 0.72 / 6; // a capital is that part of the height
    int width = -2;
    for (const char c : words)
        width += letterOf(c).width;
    at.x -= align == Align::left ? 0 : align == Align::centre ? width * unit / 2 : width * unit;
    for (const char c : words)
    {
        const Letter& letter = letterOf(c);
        for (const auto& stroke : letter.strokes)
        {
            std::vector<Point> points;
            for (const auto& [x, y] : stroke)
                points.push_back({at.x + x * unit, at.y + (y - 6) * unit});
            const double pen = std::max(1.0, height * 0.09);
            canvas.stroke(points, colour, points.size() == 1 ? pen * 1.6 : pen);
        }
        at.x += letter.width * unit;
    }
}

std::vector<std::uint8_t> Board::asPixels() const
{
    Canvas canvas(m_width, m_height, m_background);
    for (const Shape& shape : m_shapes)
        if (!shape.words.empty())
            write(canvas, shape.points[0], shape.words, shape.colour, shape.width, shape.align);
        else if (shape.width > 0)
            canvas.stroke(shape.points, shape.colour, shape.width);
        else
            canvas.fill({shape.points}, shape.colour);
    return canvas.take();
}

bool Board::save(const std::string& file) const
{
    bool good = false;
    if (file.ends_with(".svg"))
    {
        std::ofstream stream(file, std::ios::binary);
        stream << asSvg();
        good = bool(stream.flush());
    }
    else if (file.ends_with(".png"))
    {
        png_image image{};
        image.version = PNG_IMAGE_VERSION;
        image.width = png_uint_32(m_width);
        image.height = png_uint_32(m_height);
        image.format = PNG_FORMAT_RGB;
        good = png_image_write_to_file(&image, file.c_str(), 0, asPixels().data(), 0, nullptr) != 0;
    }
    if (!good)
        std::fprintf(stderr, "%s: cannot be written (a picture ends in .png or .svg)\n", file.c_str());
    return good;
}

} // namespace Lab
