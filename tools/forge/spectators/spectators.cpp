// forge spectators: the pages of people in the stands. Each file holds one crowd, in one side's colour and
// dressed for warm or cold weather, in the four frames of its calm motion and the ten of its excited one.

#include "forge/ground/art.h"
#include "forge/ground/crowd_page.h"
#include "forge/paint/canvas.h"
#include "forge/text/lines.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

constexpr const char* kCrowdColours = "content/crowd/colours.txt";
constexpr int kCellWidth = 32, kCellHeight = 64; // pixels
constexpr int kCalmFrames = 4, kExcitedFrames = 10;

struct SideColours
{
    Vector3 main, trim;
};

enum class Cheer
{
    bothArms,
    oneArm,
    clapping,
    scarf,
    count
};

struct Spectator
{
    float size, build, lean, phase;
    Vector3 skin, hair, top, trousers;
    std::optional<Vector3> shirt; // shows under an open jacket
    std::optional<Vector3> hat;
    bool hasScarf, hasLongHair, hasBareArms;
    Cheer cheer;
};

Spectator dressSpectator(Dice& dice, SideColours side, bool isSupporter, bool isWarm)
{
    constexpr Vector3 kSkins[] = {rgb(0xE0B096), rgb(0xDAA88A), rgb(0xD09E78), rgb(0xE0B48A),
                                  rgb(0xCC9678), rgb(0xA4704C), rgb(0x684430)};
    constexpr Vector3 kHairs[] = {rgb(0x181412), rgb(0x36261C), rgb(0x36261C),
                                  rgb(0x68482C), rgb(0xA88850), rgb(0x8E8C88)};
    constexpr Vector3 kCoats[] = {rgb(0x24262C), rgb(0x2A3348), rgb(0x4A4C50), rgb(0x4A4034), rgb(0x38443A),
                                  rgb(0x1C1C20), rgb(0x7C7468), rgb(0x46566E), rgb(0x5A3034), rgb(0x9A9A98)};
    constexpr Vector3 kShirts[] = {rgb(0xA8AAAA), rgb(0x64748C), rgb(0x30384C), rgb(0x5C6068), rgb(0x7A7062),
                                   rgb(0x26262A), rgb(0x46544A), rgb(0x4C4844), rgb(0x74444A), rgb(0x363A44)};
    constexpr Vector3 kTrousers[] = {rgb(0x2C3850), rgb(0x222226), rgb(0x3E4C66), rgb(0x544C40)};
    Spectator person = {.size = dice.between(0.88f, 1.06f),
                        .build = dice.between(1.0f, 1.16f),
                        .lean = dice.between(-0.03f, 0.03f),
                        .phase = dice.between(0, 1),
                        .skin = dice.oneOf(kSkins) * dice.between(0.85f, 1),
                        .hair = dice.oneOf(kHairs),
                        .top = isWarm ? dice.oneOf(kShirts) : dice.oneOf(kCoats),
                        .trousers = dice.oneOf(kTrousers)};
    if (isSupporter)
        person.top = mix(dice.chance(0.85f) ? side.main : side.trim, grey(0.36f), dice.between(0.12f, 0.36f));
    else if (dice.chance(0.4f))
        person.shirt = dice.chance(0.4f) ? side.main : dice.oneOf(kShirts);
    if (dice.chance(isWarm ? 0.15f : 0.35f))
        person.hat = isSupporter ? side.main : dice.oneOf(kCoats);
    person.hasScarf = dice.chance(isWarm ? 0.12f : 0.4f);
    person.hasLongHair = dice.chance(0.22f);
    person.hasBareArms = isWarm && !person.shirt;
    person.cheer = Cheer(dice.below(int(Cheer::count)));
    return person;
}

// Paints one person into a cell. Points are metres from the middle of the cell's lower edge, with y upwards.
class SpectatorPainter
{
public:
    SpectatorPainter(const Spectator& person, SideColours side) : m_person(person), m_side(side) {}

    // `excitement` is 0 for a seated person; `time` runs from 0 to 1 through the frames.
    Picture paint(float excitement, float time);

private:
    static CanvasPoint toCell(CanvasPoint point)
    {
        return {(point.x / kSeatWidth + 0.5) * kCellWidth, (1 - point.y / kCrowdCellHeight) * kCellHeight};
    }
    // The colour darkens towards the seat, where the neighbours take the light, and to one side.
    void fill(std::vector<Outline> outlines, Vector3 colour)
    {
        for (Outline& outline : outlines)
            std::ranges::transform(outline, outline.begin(), toCell);
        m_canvas.fill(
            outlines,
            [&](CanvasPoint at)
            {
                const float height = (1 - float(at.y) / kCellHeight) * kCrowdCellHeight;
                const Vector3 lit =
                    colour * (std::lerp(0.5f, 1.0f, ease(m_shoulders - 0.65f, m_shoulders, height)) *
                              (1.12f - 0.24f * float(at.x) / kCellWidth));
                return CanvasColour{std::min(lit.x, 1.0f), std::min(lit.y, 1.0f), std::min(lit.z, 1.0f)};
            });
    }
    void oval(CanvasPoint centre, double radiusX, double radiusY, Vector3 colour)
    {
        fill({ellipseOutline(centre, radiusX, radiusY, 12)}, colour);
    }
    void limb(CanvasPoint from, CanvasPoint to, double width, Vector3 colour)
    {
        const double length = std::max(std::hypot(to.x - from.x, to.y - from.y), 1e-3);
        const double dx = (to.x - from.x) / length * width / 2, dy = (to.y - from.y) / length * width / 2;
        fill({{{from.x - dy, from.y + dx},
               {from.x - dx * 0.7, from.y - dy * 0.7},
               {from.x + dy, from.y - dx},
               {to.x + dy, to.y - dx},
               {to.x + dx * 0.7, to.y + dy * 0.7},
               {to.x - dy, to.y + dx}}},
             colour);
    }
    void paintBody(double x);
    void paintHead(CanvasPoint centre, float excitement);
    void paintArms(double x, float excitement, float beat);

    const Spectator& m_person;
    SideColours m_side;
    Canvas m_canvas{kCellWidth, kCellHeight};
    float m_shoulders = 0; // their height
};

void SpectatorPainter::paintBody(double x)
{
    const double half = 0.195 * m_person.build, top = m_shoulders, hips = top - 0.52;
    for (const double side : {-1.0, 1.0})
        limb({side * 0.09, hips}, {side * 0.11, 0}, 0.17, m_person.trousers);
    fill({{{-half * 0.9, hips},
           {x - half, top - 0.1},
           {x - half * 0.85, top - 0.02},
           {x - 0.05, top + 0.04},
           {x + 0.05, top + 0.04},
           {x + half * 0.85, top - 0.02},
           {x + half, top - 0.1},
           {half * 0.9, hips}}},
         m_person.top);
    if (m_person.shirt)
        limb({x, top - 0.02}, {0, hips + 0.05}, 0.11, *m_person.shirt);
    if (m_person.hasScarf)
    {
        limb({x - 0.07, top + 0.01}, {x + 0.07, top + 0.01}, 0.08, m_side.main);
        for (int stripe = 0; stripe < 4; ++stripe)
            limb({x + 0.07, top - 0.09 * stripe}, {x + 0.07, top - 0.09 * stripe - 0.07}, 0.085,
                 stripe % 2 ? m_side.trim : m_side.main);
    }
}

void SpectatorPainter::paintHead(CanvasPoint centre, float excitement)
{
    const auto [x, y] = centre;
    const double turn = m_person.lean * 0.6;
    if (m_person.hasLongHair)
        oval({x, y - 0.04}, 0.105, 0.15, m_person.hair);
    limb({x, y - 0.05}, {x, y - 0.15}, 0.085, m_person.skin * 0.72f);
    oval({x, y + 0.025}, 0.088, 0.105, m_person.hair);
    oval({x + turn, y - 0.018}, 0.072, 0.095, m_person.skin);
    for (const double side : {-1.0, 1.0})
        oval({x + turn * 1.5 + side * 0.031, y + 0.008}, 0.017, 0.012, m_person.skin * 0.42f);
    oval({x + turn * 1.5, y - 0.062}, 0.024, excitement > 0 ? 0.02 : 0.008, m_person.skin * 0.5f);
    if (m_person.hat)
        oval({x, y + 0.09}, 0.093, 0.055, *m_person.hat);
}

void SpectatorPainter::paintArms(double x, float excitement, float beat)
{
    const Cheer cheer = m_person.cheer;
    const double top = m_shoulders, half = 0.175 * m_person.build;
    const Vector3 sleeve = m_person.top * 0.86f;
    for (const double side : {-1.0, 1.0})
    {
        // From the lap, or from folded arms, to where this person has the hands when he cheers.
        CanvasPoint elbow = {side * 0.205, top - 0.3};
        CanvasPoint hand = m_person.phase < 0.3f ? CanvasPoint{side * 0.03, top - 0.22 + 0.03 * beat}
                                                 : CanvasPoint{side * 0.09, top - 0.43};
        if (excitement > 0 && cheer == Cheer::clapping)
            hand = {x + side * (0.07 + 0.05 * beat), top - 0.1};
        else if (excitement > 0 && (cheer != Cheer::oneArm || side > 0))
        {
            elbow = {side * 0.215, top + std::lerp(-0.1, 0.2, excitement)};
            hand = {side * 0.19 + 0.02 * beat, std::min(elbow.y + 0.27, kCrowdCellHeight - 0.14)};
        }
        limb({x + side * half, top - 0.06}, elbow, 0.095, sleeve);
        limb(elbow, hand, 0.075, m_person.hasBareArms ? m_person.skin * 0.92f : sleeve);
        oval(hand, 0.04, 0.048, m_person.skin);
        if (excitement > 0 && cheer == Cheer::scarf && side > 0)
            for (int stripe = -2; stripe <= 2; ++stripe)
                limb({stripe * 0.1 - 0.03, hand.y}, {stripe * 0.1 + 0.03, hand.y}, 0.12,
                     stripe % 2 ? m_side.trim : m_side.main);
    }
}

Picture SpectatorPainter::paint(float excitement, float time)
{
    constexpr float kSeatedShoulders = 0.76f;
    const float beat = MATH_sin(m_person.phase + time * (excitement > 0 ? 1.5f : 0.4f));
    const double x = m_person.lean + 0.022 * beat;
    m_shoulders =
        kSeatedShoulders * m_person.size + (excitement > 0 ? 0.14f + 0.2f * excitement + 0.03f * beat : 0);
    paintBody(x);
    paintHead({x * 1.5, m_shoulders + 0.165}, excitement);
    paintArms(x, excitement, beat);
    return m_canvas.picture();
}

NamedShape paintCrowdPage(const std::string& code, std::span<const Spectator> people, SideColours side,
                          bool isExcited, float time)
{
    // Filtering mixes the colour of transparent pixels into the outlines, where it looks like shade.
    constexpr std::uint32_t kBetweenPeople = 0x00383634, kHalfOpaque = 0x80000000;
    Picture page = {kCrowdColumns * kCellWidth, kCrowdLines * kCellHeight};
    page.pixels.resize(std::size_t(page.width * page.height));
    for (int cell = 0; cell < std::ssize(people); ++cell)
    {
        const Spectator& person = people[cell];
        const float excitement =
            isExcited ? std::lerp(0.1f, 1.0f, ease(-0.3f, 0.6f, time - 0.4f * person.phase)) : 0;
        pastePicture(page, SpectatorPainter(person, side).paint(excitement, time),
                     cell % kCrowdColumns * kCellWidth, cell / kCrowdColumns * kCellHeight);
    }
    for (std::uint32_t& pixel : page.pixels)
        pixel = pixel < kHalfOpaque ? kBetweenPeople : pixel | 0xFF000000;
    return makePage(code, page, ShapeCode::a1r5g5b5);
}

std::vector<std::byte> makeCrowdFile(std::size_t number, SideColours side, bool isWarm)
{
    constexpr int kSupporters[kCrowdLines] = {10, 3}; // of the 16 people of each line
    Dice dice(std::uint32_t(2 * number + isWarm));
    std::vector<Spectator> people;
    for (const int supporters : kSupporters)
        for (int column = 0, left = supporters; column < kCrowdColumns; ++column)
        {
            const bool isSupporter = dice.below(kCrowdColumns - column) < left;
            left -= isSupporter;
            people.push_back(dressSpectator(dice, side, isSupporter, isWarm));
        }
    std::vector<NamedShape> pages;
    for (int frame = 0; frame < kCalmFrames; ++frame)
        pages.push_back(paintCrowdPage("lo0" + std::to_string(frame), people, side, false,
                                       float(frame) / (kCalmFrames - 1)));
    for (int frame = 0; frame < kExcitedFrames; ++frame)
        pages.push_back(paintCrowdPage("hi0" + std::to_string(frame), people, side, true,
                                       float(frame) / (kExcitedFrames - 1)));
    return writeShapeFile(pages);
}

void buildSpectators(const Place& place)
{
    std::vector<SideColours> sides;
    forEachLine(place, kCrowdColours,
                [&](const std::vector<std::string>& words)
                {
                    const MethodStatement line = {words, 0};
                    line.expectWords(6);
                    sides.push_back({readColour(line, 0), readColour(line, 3)});
                });
    forEachInParallel(2 * sides.size(),
                      [&](std::size_t i)
                      {
                          writeGroundFile(place,
                                          "crowd/fans_" + std::to_string(i / 2) + "_" +
                                              std::to_string(i % 2) + ".fsh",
                                          makeCrowdFile(i / 2, sides[i / 2], i % 2));
                      });
}

const Registration kSpectatorFormat({.name = "spectators",
                                     .summary = "the crowd's pages, in each side's colour",
                                     .sources = {kCrowdColours},
                                     .build = buildSpectators,
                                     .heavy = true});

} // namespace

} // namespace Forge::Ground
