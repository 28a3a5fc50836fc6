// The stands. The plan is a rectangle with round corners, cut into bays from aisle to aisle, and each bay
// gets the section of its sector: tiers with their spectators, and the walls between them. roofs.cpp covers
// them.

#include "forge/ground/bay.h"
#include "forge/ground/crowd_page.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

constexpr float kRowDepth = 0.8f, kHalfAisle = 0.6f;
constexpr float kParapet = 0.45f; // above a tier's first row
constexpr int kCornerBays = 4;

std::vector<Bay> layOutBays(const Design& design, const Lawn& lawn, std::size_t sector)
{
    const float radius = design.cornerRadius;
    const Vector3 inner = {lawn.halfWidth + design.sideGap - radius, 0,
                           lawn.halfLength + design.endGap - radius};
    const auto outwardAt = [](float eighths)
    {
        const SineCosine angle = MATH_sincos(eighths / 8);
        return Vector3{angle.cosine, 0, angle.sine};
    };
    const auto centreOf = [&](float corner)
    {
        return Vector3{std::copysign(inner.x, outwardAt(corner).x), 0,
                       std::copysign(inner.z, outwardAt(corner).z)};
    };

    const bool isCorner = sector % 2;
    const auto middle = float(sector);
    const Vector3 first = centreOf(isCorner ? middle : middle - 1),
                  last = centreOf(isCorner ? middle : middle + 1);
    const int count =
        isCorner ? kCornerBays : std::max(1, int(VEC3_distance(first, last) / kBayLength + 0.5f));
    std::vector<Bay> bays;
    for (int number = 0; number < count; ++number)
    {
        Bay& bay = bays.emplace_back(Bay{.number = number});
        for (std::size_t end = 0; end < 2; ++end)
        {
            const float share = (float(number) + float(end)) / float(count);
            bay.outwards[end] = outwardAt(isCorner ? middle - 1 + 2 * share : middle);
            bay.ends[end] = mix(first, last, share) + bay.outwards[end] * radius;
        }
    }
    return bays;
}

struct Tier : TierDesign
{
    Spot front;

    Spot row(float number) const
    {
        return {front.out + number * kRowDepth, front.up + number * kRowDepth * slope};
    }
    Spot back() const { return row(float(rows)); }
};

class StandBuilder
{
public:
    StandBuilder(Building& building, const Design& design, std::size_t sector)
        : m_building(building), m_design(design), m_stand(design.stands[sector]), m_sector(sector),
          m_dice(std::uint32_t(design.number * 8) + std::uint32_t(sector))
    {
        Spot below = {0, 0};
        for (const TierDesign& tier : m_stand.tiers)
            below = m_tiers.emplace_back(tier, Spot{below.out - tier.overhang, below.up + tier.lift}).back();
        constexpr float kOpenBackWall = 2.6f;
        m_eaves = {below.out, below.up + (m_stand.roof.cover > 0 ? m_stand.roof.clearance : kOpenBackWall)};
        building.height = std::max(building.height, below.up);
        building.depth = std::max(building.depth, below.out);
    }

    void addBay(const Bay& bay);
    void addGable(const Bay& bay, std::size_t end);
    void addScreen(const Bay& bay);
    Roof roof() const { return {m_design, m_stand.roof, m_sector, m_eaves}; }

private:
    std::string_view tag(bool isHigh) const { return sectorTag(m_sector, isHigh); }
    void addWall(const Bay& bay, const Piece& piece, Spot top, Spot bottom, Band band, Vector3 colour)
    {
        addBand(m_building, m_dice, bay, piece, top, bottom, {band, colour});
    }
    void addSeats(const Bay& bay, const Tier& tier, bool isHigh);
    void addRow(const Bay& bay, const Tier& tier, int row, float from, float to, bool isHigh);
    void addSpectators(const Bay& bay, const Tier& tier, bool isHigh);
    void addBanner(const Bay& bay, const Tier& tier, bool isHigh);

    Building& m_building;
    const Design& m_design;
    const StandDesign& m_stand;
    const std::size_t m_sector;
    Dice m_dice;
    std::vector<Tier> m_tiers;
    Spot m_eaves; // the top of the back wall
};

void StandBuilder::addSeats(const Bay& bay, const Tier& tier, bool isHigh)
{
    constexpr float kSeatsOfTexture = 8, kRowsOfTexture = 4, kRowsOfSteps = 16;
    constexpr int kRowsPerVertex = 3;
    const auto edge = [&](Spot spot, bool right, float inset)
    { return bay.at(right ? 1 - inset / bay.lengthAt(spot.out) : inset / bay.lengthAt(spot.out), spot); };
    const Spot front = tier.front, back = tier.back();
    const int divisions = (tier.rows + kRowsPerVertex - 1) / kRowsPerVertex;
    const float seats = std::round(bay.lengthAt((front.out + back.out) / 2) / kSeatWidth);
    m_building.add({cullGroup(tag(isHigh)), "Baked", "seat"},
                   {{edge(back, false, kHalfAisle), edge(back, true, kHalfAisle),
                     edge(front, true, kHalfAisle), edge(front, false, kHalfAisle)},
                    kUp,
                    tier.seats,
                    {0, 0},
                    {seats / kSeatsOfTexture, float(tier.rows) / kRowsOfTexture},
                    2,
                    divisions});
    for (const bool right : {false, true})
    {
        Face steps = {{edge(front, right, 0), edge(back, right, 0), edge(back, right, kHalfAisle),
                       edge(front, right, kHalfAisle)},
                      kUp,
                      m_design.walls};
        steps.columns = divisions;
        m_building.add(wallPiece(tag(isHigh)), steps.show(Band::steps, float(tier.rows) / kRowsOfSteps));
    }
}

// How the people of a row stand.
struct RowForm
{
    float lean;        // metres, of a strip backwards at its top
    int peoplePerLeaf; // of a folded strip; 0 for flat ones
};

// Most cameras look across the pitch, and so along the rows behind the goals, where people on flat strips
// would look like leaning slats. These strips are folded, the more finely the nearer they are to the cameras.
// The others are flat, which takes fewer triangles, and lean back so that they show from above.
RowForm chooseRowForm(const Bay& bay, bool isBehindGoal, bool isHigh)
{
    const Vector3 inwards = bay.inwards();
    if (std::fabs(inwards.z) <= std::fabs(inwards.x))
        return {0.6f, 0};
    return {0.1f, isBehindGoal && !isHigh ? 2 : 3};
}

// Returns the strip as a folding screen: leaves of equal width, with every other edge between them moved by
// `depth`.
Mesh foldStrip(const Face& strip, int leaves, Vector3 depth)
{
    Mesh mesh;
    for (int leaf = 0; leaf < leaves; ++leaf)
    {
        const float from = float(leaf) / float(leaves), to = float(leaf + 1) / float(leaves);
        const auto corner = [&](std::size_t left, std::size_t right, int edge)
        {
            return mix(strip.corners[left], strip.corners[right], float(edge) / float(leaves)) +
                   depth * float(edge % 2);
        };
        Face part = strip;
        part.corners = {corner(0, 1, leaf), corner(0, 1, leaf + 1), corner(3, 2, leaf + 1),
                        corner(3, 2, leaf)};
        part.topLeft.u = std::lerp(strip.topLeft.u, strip.bottomRight.u, from);
        part.bottomRight.u = std::lerp(strip.topLeft.u, strip.bottomRight.u, to);
        mesh.append(part.mesh());
    }
    return mesh;
}

// Fills a part of a row with short strips. Each shows other people of the page, in another phase of their
// motion.
void StandBuilder::addRow(const Bay& bay, const Tier& tier, int row, float from, float to, bool isHigh)
{
    constexpr int kShortestStrip = 6, kLongestStrip = 13, kPhases = 4, kFewPhases = 2;
    const Spot floor = tier.row(float(row) + 0.1f);
    const float length = bay.lengthAt(floor.out);
    const int seats = int((to - from) * length / kSeatWidth + 0.5f);
    const bool isEnd = m_sector == kHomeEndSector || m_sector == kVisitorsSector;
    const RowForm form = chooseRowForm(bay, isEnd, isHigh);
    for (int seat = 0; seat < seats;)
    {
        int count = kShortestStrip + m_dice.below(kLongestStrip - kShortestStrip + 1);
        if (seats - seat - count < kShortestStrip / 2)
            count = seats - seat;
        const int empty =
            int(m_dice.between(0, 2) * (1 - m_design.attendance) * float(count) + m_dice.between(0, 1));
        const int taken = count - empty, first = seat + m_dice.below(empty + 1);
        seat += count;
        if (taken <= 0 || first + taken > seats)
            continue;
        const auto along = [&](int number) { return std::lerp(from, to, float(number) / float(seats)); };
        const Spot top = {floor.out + form.lean, floor.up + kCrowdCellHeight * m_dice.between(0.9f, 1.02f)};
        Face strip =
            bay.face(top, floor, grey(m_dice.between(0.88f, 1.06f)), along(first), along(first + taken));

        // Those who wear their side's colours gather behind the goals, and in patches elsewhere.
        const Vector3 place = strip.corners[0];
        const float keenness =
            isEnd ? 0.75f : 0.35f + 0.4f * layeredNoise((place.x + place.z) / 14, place.y / 5, 1, 3);
        const auto line = float(m_dice.chance(keenness) ? CrowdLine::supporters : CrowdLine::neutrals);
        const int cell = m_dice.below(kCrowdColumns), direction = m_dice.chance(0.5f) ? 1 : -1;
        strip.topLeft = {float(cell) / kCrowdColumns, (line + 0.04f) / kCrowdLines};
        strip.bottomRight = {float(cell + direction * taken) / kCrowdColumns, (line + 0.98f) / kCrowdLines};

        m_building.strips.push_back({strip.corners[3], strip.corners[2], taken, m_sector, isHigh});

        // Each phase is a draw, so the parts that are seldom in view have fewer.
        const bool isMinor = m_sector % 2 || m_sector == kHomeEndSector || tag(isHigh) == "L";
        const int phase = m_dice.below(isMinor ? kFewPhases : kPhases);
        const std::string page = (m_sector == kVisitorsSector ? "awy" : "hom") + std::to_string(phase);
        constexpr float kFoldDepth = kRowDepth - 0.1f;
        const int leaves = form.peoplePerLeaf ? (taken + form.peoplePerLeaf - 1) / form.peoplePerLeaf : 0;
        Mesh people = leaves ? foldStrip(strip, leaves, bay.inwards() * -kFoldDepth) : strip.mesh();
        // A person is round, and so takes more light from above than a wall does.
        const Vector3 normal = VEC3_normalize(bay.inwards() + kUp * 0.9f);
        m_building.crowd[{cullGroup(tag(isHigh)), "CutOut", page, Finish::thin}].append(
            people.forEachVertex([&](MeshVertex& vertex) { vertex.normal = normal; }));
    }
}

void StandBuilder::addSpectators(const Bay& bay, const Tier& tier, bool isHigh)
{
    constexpr int kExitRows = 4, kFewestRowsWithExit = 11;
    constexpr float kExitHalfWidth = 1.5f, kExitLintel = 0.9f;
    const int exitRow = tier.rows * 2 / 5;
    const bool hasExit = tier.rows >= kFewestRowsWithExit && bay.number % 2;
    const float exitHalf = kExitHalfWidth / bay.lengthAt(tier.row(float(exitRow)).out);
    if (hasExit)
    {
        const Spot sill = tier.row(float(exitRow)), back = tier.row(float(exitRow + kExitRows));
        m_building.add(wallPiece(tag(isHigh), Finish::thin),
                       bay.face({back.out, back.up + kExitLintel}, {sill.out, sill.up + 0.1f}, m_design.walls,
                                0.5f - exitHalf, 0.5f + exitHalf)
                           .show(Band::exit, 1.0f / 8));
    }
    for (int row = 0; row < tier.rows; ++row)
    {
        const float out = tier.row(float(row)).out, length = bay.lengthAt(out), aisle = kHalfAisle / length;
        float from = aisle, to = 1 - aisle;
        if (m_sector == kCameraSector && !isHigh && out < kTunnelDepth)
        {
            const float start = bay.ends[0].z, gapFrom = (-kTunnelHalfWidth - start) / length,
                        gapTo = (kTunnelHalfWidth - start) / length;
            if (gapFrom < to && gapTo > from)
            {
                addRow(bay, tier, row, from, gapFrom, isHigh);
                from = gapTo;
            }
        }
        else if (hasExit && row >= exitRow && row < exitRow + kExitRows)
        {
            addRow(bay, tier, row, from, 0.5f - exitHalf, isHigh);
            from = 0.5f + exitHalf;
        }
        addRow(bay, tier, row, from, to, isHigh);
    }
}

// Hangs a cloth over the wall in front of the first row.
void StandBuilder::addBanner(const Bay& bay, const Tier& tier, bool isHigh)
{
    struct Cloth
    {
        const char* texture;
        float width, height; // metres
    };
    constexpr Cloth kCloths[] = {{"bna", 5.6f, 1.4f}, {"bnb", 6, 1.5f}, {"bnc", 4.8f, 1.2f}};
    constexpr float kShare = 0.62f, kStandOff = 0.07f;
    if (tag(isHigh) == "L" || !m_dice.chance(kShare))
        return;
    const auto& [texture, width, height] = m_dice.oneOf(kCloths);
    const std::string side = m_sector == kVisitorsSector ? "a" : "h";
    const float top = tier.front.up + kParapet + 0.06f, half = width / 2 / bay.lengthAt(tier.front.out),
                centre = m_dice.between(half + 0.02f, 0.98f - half);
    const float drop = std::min(height, top - 0.1f);
    m_building.add({cullGroup("X"), "Baked", side + texture, Finish::thin},
                   bay.face({tier.front.out - kStandOff, top}, {tier.front.out - kStandOff, top - drop},
                            grey(1), centre - half, centre + half));
}

void StandBuilder::addBay(const Bay& bay)
{
    const Vector3 walls = m_design.walls;
    for (std::size_t level = 0; level < m_tiers.size(); ++level)
    {
        const Tier& tier = m_tiers[level];
        const bool isHigh = level > 0;
        const Piece solid = wallPiece(tag(isHigh));
        const Spot rail = {tier.front.out, tier.front.up + kParapet};
        addSeats(bay, tier, isHigh);
        addSpectators(bay, tier, isHigh);
        addBanner(bay, tier, isHigh);
        addWall(bay, solid, tier.front, rail, Band::concrete, walls);
        if (!isHigh)
        {
            addWall(bay, solid, rail, {rail.out, 0}, Band::concrete, mix(walls, tier.seats, 0.6f) * 0.75f);
            // A low camera looks through the near stand from below its seats. A dark floor keeps the first
            // rows from floating above the track.
            if (m_sector == kCameraSector)
            {
                addWall(bay, solid, {tier.back().out, 0.05f}, {rail.out, 0.05f}, Band::plain, grey(0.12f));
                addWall(bay, solid, {rail.out, 0}, tier.front, Band::plain, grey(0.12f));
            }
            continue;
        }
        const Spot below = m_tiers[level - 1].back(), soffit = {rail.out, rail.up - kFasciaHeight};
        const Spot lintel = {below.out, soffit.up};
        addWall(bay, wallPiece(tag(true), Finish::windows), rail, soffit,
                (bay.number + level) % 2 ? Band::fascia : Band::secondFascia, grey(1));
        if (tier.overhang > 0)
            addWall(bay, solid, soffit, lintel, Band::concrete, walls);
        addWall(bay, wallPiece(tag(true), Finish::windows), lintel, below,
                level == 1 ? Band::boxes : Band::concourse, grey(1));
    }
    constexpr float kDoorHeight = 2.6f;
    const Piece solid = wallPiece(tag(true));
    const Spot last = m_tiers.back().back(), doors = {last.out, last.up + kDoorHeight};
    addWall(bay, solid, doors, last, Band::concourse, walls);
    if (m_eaves.up > doors.up + 0.1f)
        addWall(bay, solid, m_eaves, doors, Band::cladding, walls);
    m_building.add(
        wallPiece(tag(true)),
        bay.face({last.out + 0.3f, 0}, {last.out + 0.3f, m_eaves.up + 0.6f}, walls).show(Band::cladding));
}

// Closes the stand at one of its ends.
void StandBuilder::addGable(const Bay& bay, std::size_t end)
{
    constexpr float kRailing = 1.1f;
    const auto at = [&](float out, float up) { return bay.at(float(end), {out, up}); };
    for (std::size_t level = 0; level < m_tiers.size(); ++level)
    {
        const Tier& tier = m_tiers[level];
        const Spot front = tier.front, back = tier.back();
        const auto addPanel = [&](float from, float to, float foot)
        {
            const auto top = [&](float out)
            { return at(out, front.up + (out - front.out) * tier.slope + kRailing); };
            Face panel = {{top(from), top(to), at(to, foot), at(from, foot)},
                          bay.ends[1] - bay.ends[0],
                          m_design.walls};
            panel.columns = 4;
            panel.rows = 2;
            m_building.addBothSides(wallPiece(tag(level > 0)),
                                    panel.show(Band::cladding, (to - from) / kBayLength));
        };
        if (tier.overhang > 0)
            addPanel(front.out, front.out + tier.overhang, front.up + kParapet - kFasciaHeight);
        addPanel(front.out + tier.overhang, back.out, 0);
    }
}

// The screen hangs from the roof, or stands on the back wall.
void StandBuilder::addScreen(const Bay& bay)
{
    constexpr float kWidth = 13, kHeight = 6.5f, kFrame = 0.4f;
    const bool hangs = m_stand.roof.cover > 0 && m_tiers.size() > 1;
    const Spot edge = m_stand.roof.cover > 0 ? roof().at(1) : m_eaves;
    const float foot = hangs ? edge.up - kHeight - kFasciaHeight : edge.up + 1;
    const auto panel = [&](float out, float margin, Vector3 colour)
    {
        const float half = (kWidth / 2 + margin) / bay.lengthAt(out);
        return bay.face({out, foot + kHeight + margin}, {out, foot - margin}, colour, 0.5f - half,
                        0.5f + half);
    };
    m_building.addBothSides(wallPiece(tag(true)), panel(edge.out, kFrame, grey(0.12f)).show(Band::plain));
    m_building.add({cullGroup(tag(true)), "Baked", "scrn", Finish::luminous},
                   panel(edge.out - kFrame, 0, grey(1)));
}

} // namespace

void addStands(Building& building, const Design& design, const Lawn& lawn)
{
    constexpr std::size_t kSectors = kSectorNames.size();
    for (std::size_t sector = 0; sector < kSectors; ++sector)
    {
        const StandDesign& stand = design.stands[sector];
        if (stand.tiers.empty())
            continue;
        StandBuilder builder(building, design, sector);
        const std::vector<Bay> bays = layOutBays(design, lawn, sector);
        for (const Bay& bay : bays)
            builder.addBay(bay);
        if (design.stands[(sector + kSectors - 1) % kSectors].tiers != stand.tiers)
            builder.addGable(bays.front(), 0);
        if (design.stands[(sector + 1) % kSectors].tiers != stand.tiers)
            builder.addGable(bays.back(), 1);
        if (stand.roof.cover > 0)
            addRoof(building, builder.roof(), bays);
        if (stand.hasScreen)
            builder.addScreen(bays[bays.size() / 2]);
    }
}

} // namespace Forge::Ground
