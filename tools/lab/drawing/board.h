// A sheet for a subject's picture: lines, circles, fills and text, saved as PNG or SVG by the file's ending.
//
//     Lab::Board board(800, {-900, 1300, 900, -1300}); // 800 pixels wide; the pitch in its own units, z up
//     board.circle({0, 0}, 439, Lab::kGrey);
//     board.text({0, 0}, "kick-off", Lab::kBlack);
//     board.save("pitch.png");
//
// Positions and radii are in the area's units, widths of lines and heights of letters in pixels.
#pragma once

#include "forge/paint/canvas.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

using Point = Forge::CanvasPoint;
struct Area
{
    double left, top, right, bottom;
};
struct Colour
{
    std::uint8_t red, green, blue, alpha = 255;
};
inline constexpr Colour kWhite{255, 255, 255}, kBlack{0, 0, 0}, kGrey{150, 150, 150}, kRed{205, 40, 40},
    kGreen{30, 140, 60}, kBlue{40, 80, 200}, kOrange{230, 130, 20}, kPurple{130, 60, 170};
// Clearly different ones for curves and teams, over and over.
Colour colourOf(std::size_t number);

enum class Align
{
    left,
    centre,
    right
};

class Board
{
public:
    // The height follows from the area's shape.
    Board(int width, Area area, Colour background = kWhite);
    // An area of its own size for drawings in pixels.
    Board(int width, int height, Colour background = kWhite);

    void line(Point from, Point to, Colour colour, double width = 1.5);
    void curve(std::span<const Point> points, Colour colour, double width = 1.5);
    void circle(Point centre, double radius, Colour colour, double width = 1.5);
    void disc(Point centre, double radius, Colour colour);
    void dot(Point centre, Colour colour, double radiusInPixels = 3);
    void fill(std::span<const Point> outline, Colour colour);
    // `at` is the text's left end, middle or right end on its base line.
    void text(Point at, std::string_view words, Colour colour, double height = 13, Align align = Align::left);

    // False, with a message, when the file cannot be written or ends in neither .png nor .svg.
    bool save(const std::string& file) const;

private:
    // What was drawn, in pixels. A fill has width 0.
    struct Shape
    {
        std::vector<Point> points;
        Colour colour;
        double width;
        std::string words; // for a text, which has one point, and its height in `width`
        Align align;
    };
    Point toPixels(Point point) const;
    std::vector<Point> round(Point centre, double radiusX, double radiusY) const;
    std::string asSvg() const;
    Forge::Picture asPicture() const;

    int m_width, m_height;
    Area m_area;
    Colour m_background;
    std::vector<Shape> m_shapes;
};

} // namespace Lab
