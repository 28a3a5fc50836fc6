// forge kitmovies: every team's kits as the menus show them, into data/gui/kits/k<team>.big. Each movie has
// the frames kit0 (the home kit) and kit1 (the away kit), and shows the one that the variable `kit` of the
// clip around it names. A figure is 100 wide and 150 high.

#include "forge/movie/archive.h"
#include "forge/people/kit_designs.h"
#include "forge/text/lines.h"

namespace Forge::Movie
{
namespace
{

using People::Kit;
using People::Pattern;

// Kit types 0 and 1 get a frame; build passes over higher ones.
constexpr int kKitsToChoose = 2;

std::string formatted(const char* format, auto... values)
{
    // Longer results are cut to 99 characters. The longest one made here, a box with four numbers,
    // stays below that. The values pass through C varargs, so a std::string cannot be given.
    char text[100];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

std::string colourText(Vector3 colour) // of components from 0 to 1
{
    // Clamps before scaling, so that each component fits two hex digits. The colour (1, 0.5, 0)
    // becomes 0xFF8000, as 127.5 rounds up to 128.
    const auto level = [](float part) { return int(std::lround(std::clamp(part, 0.0f, 1.0f) * 255)); };
    return formatted("0x%02X%02X%02X", level(colour.x), level(colour.y), level(colour.z));
}

// The outlines carry their own quotation marks, so they can go straight behind "points: ".
const std::string kShirt =
    "\"33,6 42,11 58,11 67,6 82,12 99,41 84,51 77,40 77,86 23,86 23,40 16,51 1,41 18,12\"";
// Each sleeve repeats four corners of the shirt's outline, such as 18,12 and 1,41 on the left. A
// change to one needs the same change in the other.
const std::string kSleeves[] = {"\"18,12 27,8 23,40 16,51 1,41\"", "\"82,12 73,8 77,40 84,51 99,41\""};
const std::string kShorts = "\"24,88 76,88 81,120 53,120 50,102 47,120 19,120\"";

// Returns the shapes of a pattern; the shirt's outline cuts off what is beyond it.
std::vector<std::string> patternShapes(Pattern pattern)
{
    std::vector<std::string> shapes;
    // Both helpers leave the bracket open: add in drawKit appends the colour and the alpha and
    // then closes it.
    const auto box = [&](float x, float y, float width, float height)
    {
        shapes.push_back(formatted("box(x: %g, y: %g, width: %g, height: %g", double(x), double(y),
                                   double(width), double(height)));
    };
    const auto polygon = [&](const std::string& points) { shapes.push_back("polygon(points: " + points); };
    switch (pattern)
    {
    case Pattern::plain:
        break;
    case Pattern::stripes:
        // Stripes 10 wide with gaps of 8, the middle one from 45 to 55, so that the three lie
        // evenly about the figure's centre at 50.
        for (const float x : {27.0f, 45.0f, 63.0f})
            box(x, 0, 10, 90);
        break;
    case Pattern::pinstripes:
        // Nine lines, 6 apart, from x 26 to x 74.
        for (int stripe = 0; stripe < 9; ++stripe)
            box(26 + float(stripe) * 6, 0, 1.2f, 90);
        break;
    case Pattern::hoops:
        for (const float y : {22.0f, 44.0f, 66.0f})
            box(0, y, 100, 11);
        break;
    case Pattern::halves:
        box(50, 0, 50, 90);
        break;
    case Pattern::sash:
        polygon("\"20,10 38,4 80,72 80,92 68,92\"");
        break;
    case Pattern::chestBand:
        box(23, 34, 54, 14);
        break;
    case Pattern::checks:
        // Odd rows start one column further right, which makes the checkerboard. Nine columns of
        // 11.2 reach 100.8 and eight rows reach 89.6, enough to cover the shirt, which ends at 99
        // and 86.
        for (int row = 0; row < 8; ++row)
            for (int column = row % 2; column < 9; column += 2)
                box(float(column) * 11.2f, float(row) * 11.2f, 11.2f, 11.2f);
        break;
    case Pattern::sleeves:
        for (const std::string& sleeve : kSleeves)
            polygon(sleeve);
        break;
    case Pattern::yoke:
        polygon("\"0,0 100,0 100,30 77,24 50,30 23,24 0,30\"");
        break;
    case Pattern::panels:
        box(23, 30, 7, 60);
        box(70, 30, 7, 60);
        break;
    }
    return shapes;
}

// The movie's source for one figure.
std::string drawKit(const Kit& kit)
{
    constexpr int kWeakest = 14; // per cent, of a pattern that is woven tone on tone
    const std::string trim = colourText(kit.trim);
    // Maps a strength of 0 to 14 per cent, 0.5 to 57 and 1 to 100, so even the weakest pattern can
    // be seen.
    const int strength = kWeakest + int(float(100 - kWeakest) * kit.strength);
    const std::vector<std::string> shapes = patternShapes(kit.pattern);
    std::string source;
    const auto add = [&](const std::string& shape, const std::string& colour, const std::string& more = "")
    { source += shape + ", colour: " + colour + more + ")\n"; };
    add("polygon(points: " + kShirt, colourText(kit.shirt));
    // The mask names how many shapes it cuts, and those must follow it directly: stripes give
    // "masks: 3". Anything written between the mask and the pattern would be counted in place of a
    // pattern shape. A plain shirt has no mask.
    if (!shapes.empty())
        source += "polygon(points: " + kShirt + ", masks: " + std::to_string(shapes.size()) + ")\n";
    for (const std::string& shape : shapes)
        add(shape, trim, ", alpha: " + std::to_string(strength));
    // The collar and the two cuffs come after the counted shapes, so the mask does not apply to
    // them.
    for (const std::string edge :
         {"33,6 42,11 58,11 67,6 60,16 40,16", "1,41 3.5,36 18.5,46 16,51", "99,41 96.5,36 81.5,46 84,51"})
        add("polygon(points: \"" + edge + "\"", trim);
    add("polygon(points: " + kShorts, colourText(kit.shorts));
    for (const std::string side : {"76,88 72,88 77,120 81,120", "24,88 28,88 23,120 19,120"})
        add("polygon(points: \"" + side + "\"", colourText(kit.shortsTrim));
    // The socks span 26 to 40 and 60 to 74, mirrored about 50; the top 5 of their 25 units are the
    // trim.
    for (const std::string x : {"26", "60"})
    {
        add("box(x: " + x + ", y: 124, width: 14, height: 25", colourText(kit.socks));
        add("box(x: " + x + ", y: 124, width: 14, height: 5", colourText(kit.socksTrim));
    }
    // An edge keeps dark kits apart from the panel behind them.
    for (const std::string& outline : {kShirt, kShorts})
        add("polygon(points: " + outline, "0xFFFFFF", ", alpha: 45, outline: 1");
    return source;
}

void build(const Place& place)
{
    std::map<People::KitId, Kit> kits = People::readTeamKits(place);
    // The designs change kits that are already in the map, so the team tables must be read first.
    forEachLine(place, People::kKitDesigns,
                [&](const std::vector<std::string>& words) { People::applyDesign(kits, words); });
    std::map<int, std::string> movies;
    // Gathers the frames of one team into one text. A team that has neither kit 0 nor kit 1 gets
    // no movie.
    for (const auto& [id, kit] : kits)
        if (id.type < kKitsToChoose)
            movies[id.team] += "frame kit" + std::to_string(id.type) + " {\n" + drawKit(kit) + "}\n";
    for (const auto& [team, frames] : movies)
    {
        // Besides running on every frame, the handler is called once at the end of the script, so
        // that the choice of kit does not wait for the next frame event.
        const std::string source =
            frames +
            "script { function onEnterFrame() { goTo(\"kit\" + parseInt(_parent.kit)); } onEnterFrame(); }\n";
        const std::string movie = "kits/k" + std::to_string(team);
        place.write("data/gui/" + movie + ".big",
                    archiveOf(movie, {.read = [&](const std::string&) { return source; }}));
    }
}

const Registration kKitMovies({.name = "kitmovies",
                               .summary = "the kits that menus show",
                               .sources = People::withKitTables({}),
                               .build = build});

} // namespace
} // namespace Forge::Movie
