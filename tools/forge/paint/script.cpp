/*
 * Carries out paint statements in order on one canvas and returns the finished picture. A Painter
 * keeps what lasts between statements: the canvas, the map from drawing units to pixels, the named
 * paints and the typeface. Blocks run their bodies through the same `run`, with the map or the
 * canvas exchanged meanwhile. Shapes are mapped to pixels before they are filled, while paints go
 * the other way and map each pixel back to drawing units to find its colour. The size has to be
 * stated before anything is painted, since it makes the canvas and sets the map.
 */
#include "forge/paint/script.h"

#include "forge/paint/figures.h"
#include "forge/paint/lettering.h"
#include "forge/paint/noise.h"
#include "forge/paint/views.h"
#include "system/number.h"

#include <climits>
#include <filesystem>
#include <numbers>

namespace Forge
{
namespace
{

constexpr int kLargestSide = 8192; // pixels

// An affine map of the plane: x' = xx * x + xy * y + dx, and y' likewise.
struct Transform
{
    double xx = 1, xy = 0, dx = 0, yx = 0, yy = 1, dy = 0;

    CanvasPoint operator()(CanvasPoint p) const
    {
        return {xx * p.x + xy * p.y + dx, yx * p.x + yy * p.y + dy};
    }
    Outline operator()(Outline outline) const
    {
        for (CanvasPoint& point : outline)
            point = (*this)(point);
        return outline;
    }
    // Returns the map that applies `b` first and then this one.
    Transform operator*(const Transform& b) const
    {
        // The shift of `b` passes through this map, and the rest is a product of matrices. A move
        // by (10, 0) times a scale by 2 takes (1, 0) to (2, 0) and then to (12, 0).
        const CanvasPoint origin = (*this)(CanvasPoint{b.dx, b.dy});
        return {xx * b.xx + xy * b.yx, xx * b.xy + xy * b.yy, origin.x,
                yx * b.xx + yy * b.yx, yx * b.xy + yy * b.yy, origin.y};
    }
    double determinant() const { return xx * yy - xy * yx; }
    // Returns the factor by which lengths grow, averaged over both axes.
    double scale() const { return std::sqrt(std::abs(determinant())); }
    // Divides by the determinant, so the map must not flatten the plane. Turns and mirrors have 1
    // and -1, and readTransform takes only factors above 0 for "scale".
    Transform inverse() const
    {
        const double d = determinant();
        return {yy / d, -xy / d, (xy * dy - yy * dx) / d, -yx / d, xx / d, (yx * dx - xx * dy) / d};
    }
};

// Reads any sequence of "move X Y", "turn DEGREES", "scale FACTOR" and "mirror".
Transform readTransform(PaintArguments& arguments)
{
    // Each new step is multiplied on the right, so it acts in the coordinates that the earlier
    // steps have set up. "scale 2 move 10 0" puts the origin at 20, but "move 10 0 scale 2" puts
    // it at 10. Values in braces are evaluated from left to right, which is why X is read before
    // Y.
    Transform result;
    for (;;)
        if (arguments.keyword("move"))
            result = result * Transform{.dx = arguments.number(), .dy = arguments.number()};
        else if (arguments.keyword("turn"))
        {
            const double angle = arguments.number() * std::numbers::pi / 180;
            result =
                result * Transform{std::cos(angle), -std::sin(angle), 0, std::sin(angle), std::cos(angle), 0};
        }
        else if (arguments.keyword("scale"))
        {
            const double factor = arguments.positiveNumber();
            result = result * Transform{.xx = factor, .yy = factor};
        }
        else if (arguments.keyword("mirror"))
            result = result * Transform{.xx = -1};
        else
            return result;
}

// Interpolates with premultiplied alpha, so that a transparent end does not tint the other.
CanvasColour mixColours(CanvasColour a, CanvasColour b, double position)
{
    const float t = float(std::clamp(position, 0.0, 1.0));
    const float alpha = std::lerp(a.alpha, b.alpha, t);
    // The share of `b` in the colour is its share of the alpha. Halfway from opaque red to a fully
    // transparent colour, alpha is 0.5 and the share is 0, so the red stays pure. With no alpha at
    // all the division would be 0 by 0, so `t` is used instead.
    const float share = alpha > 0 ? b.alpha * t / alpha : t;
    return {std::lerp(a.red, b.red, share), std::lerp(a.green, b.green, share),
            std::lerp(a.blue, b.blue, share), alpha};
}

// An error whose text names its file and line already.
struct LocatedError : Error
{
    using Error::Error;
};

CanvasColour colourOf(std::uint32_t pixel)
{
    // The pixel holds alpha in its top byte, then red, green and blue: 0xFF804000 becomes alpha 1,
    // red 0.5, green 0.25 and blue 0, roughly.
    const auto channel = [&](int shift) { return float(pixel >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// Interpolates between the four nearest pixels.
CanvasColour sampleColour(const Picture& picture, double x, double y)
{
    // Pixel centres lie at halves. At x = 2.5 `left` is 2 and `right` is 0, which gives column 2
    // alone; at x = 3 columns 2 and 3 count equally. Beyond the border the clamps repeat the
    // outermost pixels.
    const double left = std::floor(x - 0.5), top = std::floor(y - 0.5);
    const auto at = [&](double column, double row)
    {
        return colourOf(picture.pixels[std::size_t(std::clamp(row, 0.0, picture.height - 1.0)) *
                                           std::size_t(picture.width) +
                                       std::size_t(std::clamp(column, 0.0, picture.width - 1.0))]);
    };
    const double right = x - 0.5 - left, down = y - 0.5 - top;
    return mixColours(mixColours(at(left, top), at(left + 1, top), right),
                      mixColours(at(left, top + 1), at(left + 1, top + 1), right), down);
}

// A film shows the same picture in many frames.
std::shared_ptr<const Picture> findPicture(const Place& place, const std::string& source, PictureSize size)
{
    static std::mutex s_lock;
    static std::map<std::tuple<std::string, int, int>, std::shared_ptr<const Picture>> s_pictures;
    // The size is part of the key because the picture is painted anew for each size. Entries are
    // never removed.
    const std::tuple key(place.sourcePath(source), size.width, size.height);
    {
        const std::lock_guard guard(s_lock);
        if (const auto known = s_pictures.find(key); known != s_pictures.end())
            return known->second;
    }
    // The lock is not held here: painting may come back to this function for a picture within the
    // picture, and locking the same mutex twice in one thread is not allowed.
    auto picture = std::make_shared<const Picture>(paintSource(place, source, size));
    const std::lock_guard guard(s_lock);
    // If another thread has stored the same picture in the meantime, `emplace` keeps that one and
    // returns it, so all callers share a single copy.
    return s_pictures.emplace(key, std::move(picture)).first->second;
}

// Runs statements, and the bodies nested in them, against one set of state. `place` is held by
// reference and must outlive the painter.
class Painter
{
public:
    Painter(const Place& place, std::optional<PictureSize> size) : m_place(place), m_wantedSize(size) {}

    void run(std::span<const PaintStatement> statements)
    {
        for (const PaintStatement& statement : statements)
            try
            {
                PaintArguments arguments(statement.arguments);
                execute(statement, arguments);
                // Words that no command has taken are an error, not ignored. For a block this is
                // found only after its body has run.
                arguments.expectEnd();
            }
            catch (const LocatedError&)
            {
                // Thrown by a statement in a nested body, which has added its own place already;
                // the block around it must not add another. This handler has to precede the one
                // for Error, its base.
                throw;
            }
            catch (const Error& error)
            {
                throw LocatedError(statement.file + ":" + std::to_string(statement.line) + ": " +
                                   error.what());
            }
    }

    const std::optional<Canvas>& result() const { return m_canvas; }

private:
    // A command that matches none of the names is taken as the name of a figure, so a new command
    // needs its branch before the last one.
    void execute(const PaintStatement& statement, PaintArguments& arguments)
    {
        const std::string& command = statement.command;
        if (command == "size")
            begin(arguments);
        else if (command == "colour" || command == "gradient" || command == "glow")
            definePaint(command, arguments);
        else if (command == "typeface")
            m_typeface = m_place.read(
                (std::filesystem::path(statement.file).parent_path() / arguments.word()).string());
        else if (command == "use" || command == "group" || command == "repeat")
            runTransformed(statement, arguments);
        else if (command == "clip")
            runClipped(statement, arguments);
        else if (command == "fade")
            runFaded(statement, arguments);
        else if (command == "ball" || command == "turf")
            defineView(command == "ball", arguments);
        else if (command == "fill")
            canvas().fillAll(readPaint(arguments));
        else if (command == "rows" || command == "columns")
            paintStripes(command == "rows", arguments);
        else if (command == "line" || command == "curve")
            paintLine(command == "curve", arguments);
        else if (command == "text")
            paintText(arguments);
        else if (command == "noise")
            addNoise(arguments);
        else if (command == "picture")
            paintPicture(statement.file, arguments);
        else
            paintFigure(command, arguments);
    }

    Canvas& canvas()
    {
        if (!m_canvas)
            throw Error("\"size\" must come before anything is painted");
        return *m_canvas;
    }

    void begin(PaintArguments& arguments)
    {
        if (m_canvas)
            throw Error("the size is given twice");
        const PictureSize stated = {arguments.wholeNumber(1, kLargestSide),
                                    arguments.wholeNumber(1, kLargestSide)};
        // Without "units", one unit is one pixel of the stated size, even if another size is
        // wanted in the end.
        m_units = arguments.keyword("units")
                      ? CanvasPoint{arguments.positiveNumber(), arguments.positiveNumber()}
                      : CanvasPoint{double(stated.width), double(stated.height)};
        const auto [width, height] = m_wantedSize.value_or(stated);
        // The wanted size comes from the caller and has not been checked before, unlike the stated
        // one.
        if (std::min(width, height) < 1 || std::max(width, height) > kLargestSide)
            throw Error("a picture's sides have 1 to " + std::to_string(kLargestSide) + " pixels");
        m_canvas.emplace(width, height);
        // Stretches the drawing to the canvas, each axis by itself. "size 200 100 units 20 10"
        // painted at 400 by 400 gives 20 pixels per unit across and 40 down.
        m_transform = {.xx = width / m_units.x, .yy = height / m_units.y};
    }

    // Returns the paint in the drawing's present coordinates.
    Paint findPaint(const std::string& word) const
    {
        // Names are looked up first, so that a colour can be defined from any paint already known.
        if (const auto named = m_paints.find(word); named != m_paints.end())
            return named->second;
        const bool hasAlpha = word.size() == sizeof "#RRGGBBAA" - 1;
        // Six digits get "FF" appended and are then read like eight, with alpha last: "#FF8000"
        // becomes FF8000FF, an opaque orange. The `sizeof` of a literal counts its closing zero,
        // hence the 1 taken off.
        if (word.starts_with('#') && (hasAlpha || word.size() == sizeof "#RRGGBB" - 1))
            if (const auto digits = NUMBER_read<std::uint32_t>(word.substr(1) + (hasAlpha ? "" : "FF"), 16))
            {
                const auto channel = [&](int shift) { return float(*digits >> shift & 0xFF) / 255; };
                return solidPaint({channel(24), channel(16), channel(8), channel(0)});
            }
        throw Error(word + " is neither #RRGGBB nor the name of a colour or gradient");
    }

    // Returns the paint in pixels.
    Paint readPaint(PaintArguments& arguments) const
    {
        // The map is captured as it is now, so the paint keeps its place when the transform
        // changes later. A named gradient is tied to the transform where it is used, not where it
        // was defined: used in a moved group, it moves along.
        return [paint = findPaint(arguments.word()), toDrawing = m_transform.inverse()](CanvasPoint pixel)
        { return paint(toDrawing(pixel)); };
    }

    void definePaint(const std::string& kind, PaintArguments& arguments)
    {
        const std::string& name = arguments.word();
        if (kind == "colour")
        {
            // The name gets a copy of the paint. Defining the other name anew later does not
            // change this one.
            m_paints.insert_or_assign(name, findPaint(arguments.word()));
            return;
        }
        const bool isRound = kind == "glow";
        const CanvasPoint from = readPoint(arguments);
        // A glow is given by a centre and a radius; a point at that distance to the right lets
        // both kinds share the length below.
        const CanvasPoint to =
            isRound ? CanvasPoint{from.x + arguments.positiveNumber(), from.y} : readPoint(arguments);
        const double dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
        if (length == 0)
            throw Error("a gradient needs two different points");
        const Paint first = findPaint(arguments.word()), second = findPaint(arguments.word());
        m_paints[name] = [=](CanvasPoint p)
        {
            const double x = p.x - from.x, y = p.y - from.y;
            // A glow's position is the distance from the centre over the radius. A gradient's is
            // the point's projection on the line between the ends: from (0, 0) to (10, 0), the
            // point (5, 3) gives 50 / 10 / 10 = 0.5. Past the ends mixColours clamps it, so the
            // end colours go on.
            return mixColours(first(p), second(p),
                              (isRound ? std::hypot(x, y) : (x * dx + y * dy) / length) / length);
        };
    }

    void runTransformed(const PaintStatement& statement, PaintArguments& arguments)
    {
        constexpr int kMostRepeats = 1000;
        if (statement.command == "use")
            arguments.word(); // the file has been read into the body
        const bool repeats = statement.command == "repeat";
        const int count = repeats ? arguments.wholeNumber(1, kMostRepeats) : 1;
        // Must be asked before readTransform takes the words.
        const bool isTransformed = !arguments.empty();
        // Only the transform is put back after the body. Paints and typefaces that the body
        // defines stay in force for the statements that follow.
        const Transform step = readTransform(arguments), before = m_transform;
        if (!repeats)
            m_transform = m_transform * step;
        // A repeat starts with no step and adds one after each round, so "repeat 3 move 10 0"
        // draws at 0, 10 and 20. The others have stepped already and run once; the extra step
        // after that is undone below, or changes nothing if there was no transform.
        for (int i = 0; i < count; ++i, m_transform = m_transform * step)
            run(statement.body);
        // Without a transform nothing is undone, so that a used file may state the size.
        if (isTransformed)
            m_transform = before;
    }

    void runClipped(const PaintStatement& statement, PaintArguments& arguments)
    {
        Canvas mask(canvas().width(), canvas().height());
        const std::string& figure = arguments.word();
        // The figure is placed by the transform in force at the "clip" statement; transforms
        // inside the body do not move it.
        mask.fill(std::array{m_transform(readFigure(figure, arguments))}, solidPaint({}));
        runMasked(statement, mask);
    }

    void runFaded(const PaintStatement& statement, PaintArguments& arguments)
    {
        const auto share = float(std::clamp(arguments.number(), 0.0, 1.0));
        // At 0 the body is not run at all, so whatever it would define stays undefined as well.
        if (share == 0)
            return;
        Canvas mask(canvas().width(), canvas().height());
        mask.fillAll(solidPaint({.alpha = share}));
        runMasked(statement, mask);
    }

    void runMasked(const PaintStatement& statement, const Canvas& mask)
    {
        // The body paints on an empty layer, which is then laid over what was there through the
        // mask. A fade therefore acts on the body as a whole, and overlapping figures in it do not
        // show through one another. Each call keeps the canvas below in its own local, so masked
        // blocks can be nested. The callers have gone through canvas() first, so there is a canvas
        // to exchange.
        Canvas below = std::exchange(*m_canvas, Canvas(mask.width(), mask.height()));
        run(statement.body);
        below.composite(*m_canvas, mask);
        m_canvas = std::move(below);
    }

    void defineView(bool isBall, PaintArguments& arguments)
    {
        const std::string& name = arguments.word();
        const CanvasPoint place = readPoint(arguments);
        const double size = arguments.positiveNumber(), first = arguments.number();
        // The view is stored like a gradient, in drawing units, and is painted when a later
        // statement uses its name.
        m_paints[name] =
            isBall ? ballPaint(place, size, first, arguments.number()) : turfPaint(place, size, first);
    }

    void paintStripes(bool horizontal, PaintArguments& arguments)
    {
        // Collected before painting, because each place depends on the total of all shares. Red
        // with share 1 and blue with share 3 on 100 units: red is filled from 0 to 100, then blue
        // over it from 25 to 100. A share left out counts as 1.
        std::vector<std::pair<double, Paint>> stripes; // where each begins
        double total = 0;
        do
        {
            stripes.emplace_back(total, readPaint(arguments));
            total += arguments.numberFollows() ? arguments.positiveNumber() : 1;
        } while (!arguments.empty());
        // Each stripe is painted up to the far edge, so that no background shows in the seams.
        for (const auto& [start, paint] : stripes)
        {
            const double x = horizontal ? 0 : m_units.x * start / total,
                         y = horizontal ? m_units.y * start / total : 0;
            canvas().fill(std::array{m_transform(rectangleOutline({x, y}, m_units.x - x, m_units.y - y))},
                          paint);
        }
    }

    // Reads "WIDTH PAINT" and draws a line through the points.
    void stroke(const Outline& points, PaintArguments& arguments)
    {
        // The points are turned into pixels before the outline is made, so the width has to be
        // scaled by hand. A drawing stretched by 2 across and 8 down takes the factor 4 for lines
        // in every direction.
        const double width = arguments.positiveNumber() * m_transform.scale();
        canvas().fill(strokeOutlines(m_transform(points), width), readPaint(arguments));
    }

    void paintLine(bool smooth, PaintArguments& arguments)
    {
        const Outline points = readPoints(arguments, 2);
        if (!arguments.keyword("width"))
            throw Error("\"width\" must follow the points");
        stroke(smooth ? smoothCurve(points, false) : points, arguments);
    }

    void paintFigure(const std::string& name, PaintArguments& arguments)
    {
        Outline outline = readFigure(name, arguments);
        canvas().fill(std::array{m_transform(outline)}, readPaint(arguments));
        if (arguments.keyword("edge"))
        {
            // The outline leaves its last side implied, which suits filling; a line needs the
            // first point again to close. The edge comes after the fill so that it lies on top.
            outline.push_back(outline.front());
            stroke(outline, arguments);
        }
    }

    void paintText(PaintArguments& arguments)
    {
        if (m_typeface.empty())
            throw Error("\"typeface\" must come before \"text\"");
        const std::string& text = arguments.word();
        const CanvasPoint place = readPoint(arguments);
        const double size = arguments.positiveNumber();
        const double anchor = arguments.keyword("centre") ? 0.5 : arguments.keyword("right") ? 1 : 0;
        const Lettering lettering(m_typeface, text, size * m_transform.scale());
        // Maps ems to pixels: scales by the text size and shifts the base line's start by the
        // anchored part of the width. Centred text 3 ems wide at size 10 starts 15 units left of
        // `place`.
        const Transform toPixels =
            m_transform * Transform{size, 0, place.x - anchor * size * lettering.width(), 0, size, place.y};
        const Paint paint = readPaint(arguments);
        canvas().fill(std::array{toPixels(lettering.bounds())},
                      [&, toEms = toPixels.inverse()](CanvasPoint pixel)
                      {
                          CanvasColour colour = paint(pixel);
                          // The bounds only limit which pixels are asked; the letters' shape comes
                          // from the coverage, which thins the paint's alpha.
                          colour.alpha *= lettering.coverage(toEms(pixel));
                          return colour;
                      });
    }

    void paintPicture(const std::string& file, PaintArguments& arguments)
    {
        const std::string source = std::filesystem::path(file).replace_filename(arguments.word());
        const CanvasPoint corner = readPoint(arguments);
        const double width = arguments.positiveNumber(), height = arguments.positiveNumber();
        const double scale = m_transform.scale();
        // The picture is painted at about the size in pixels that it will cover, so that sampling
        // hardly has to enlarge or shrink it: 20 units at 2.5 pixels each ask for 50. Very small
        // ones still get 1 pixel.
        const std::shared_ptr<const Picture> picture = findPicture(
            m_place, source,
            {std::max(int(std::lround(width * scale)), 1), std::max(int(std::lround(height * scale)), 1)});
        canvas().fill(std::array{m_transform(rectangleOutline(corner, width, height))},
                      [&, toDrawing = m_transform.inverse()](CanvasPoint pixel)
                      {
                          const CanvasPoint p = toDrawing(pixel);
                          return sampleColour(*picture, (p.x - corner.x) / width * picture->width,
                                              (p.y - corner.y) / height * picture->height);
                      });
    }

    void addNoise(PaintArguments& arguments)
    {
        const double cell = arguments.positiveNumber();
        const float strength = float(arguments.positiveNumber());
        const int seed = arguments.keyword("seed") ? arguments.wholeNumber(0, INT_MAX) : 0;
        // A side gets a whole number of cells, so that the pattern closes at the borders and the
        // picture can be tiled: 100 units with cells of 30 give 3 columns, each a little wider
        // than asked.
        const auto cellsIn = [&](double side)
        { return int(std::clamp<double>(std::round(side / cell), 1, kLargestSide)); };
        const int columns = cellsIn(m_units.x), rows = cellsIn(m_units.y);
        const double perPixelX = double(columns) / canvas().width(),
                     perPixelY = double(rows) / canvas().height();
        // Works on the whole canvas in hand, whatever the transform; inside a clip or fade that is
        // just the block's layer. A strength of 0.1 multiplies by 0.9 to 1.1.
        canvas().shade(
            [&](CanvasPoint p)
            { return 1 + strength * tiledNoise(p.x * perPixelX, p.y * perPixelY, columns, rows, seed); });
    }

    const Place& m_place;
    const std::optional<PictureSize> m_wantedSize;
    // Empty until "size" has run; within a clip or fade, the layer of that block.
    std::optional<Canvas> m_canvas;
    CanvasPoint m_units{}; // the picture's width and height in the drawing's units
    Transform m_transform; // from the drawing's units to pixels
    std::map<std::string, Paint> m_paints = {{"white", solidPaint({1, 1, 1})},
                                             {"black", solidPaint({0, 0, 0})}};
    std::vector<std::byte> m_typeface;
};

} // namespace

Picture paintStatements(const Place& place, std::span<const PaintStatement> statements,
                        std::optional<PictureSize> size)
{
    Painter painter(place, size);
    painter.run(statements);
    if (!painter.result())
        throw Error((statements.empty() ? "a picture" : statements[0].file) + ": it states no size");
    return painter.result()->picture();
}

Picture paintSource(const Place& place, const std::string& source, std::optional<PictureSize> size)
{
    // The statements are a temporary that lives until the call has returned, which is long enough
    // for the span on them.
    return paintStatements(place, readPaintStatements(place, source), size);
}

static int paintByHand(std::span<const std::string> arguments)
{
    std::optional<PictureSize> size;
    // A side that cannot be read as a number becomes 0, which the "size" statement then refuses
    // with its message about the range.
    if (arguments.size() == 4)
        size = {NUMBER_read<int>(arguments[2]).value_or(0), NUMBER_read<int>(arguments[3]).value_or(0)};
    else if (arguments.size() != 2)
        throw Error("forge paint SOURCE.paint PICTURE.png [WIDTH HEIGHT]");
    return writePicture(paintSource(Place(".", "."), arguments[0], size), arguments[1]) ? 0 : 1;
}

static const Registration kPaint({.name = "paint",
                                  .summary = "SOURCE.paint PICTURE.png [WIDTH HEIGHT]: a picture from a text",
                                  .command = paintByHand});

} // namespace Forge
