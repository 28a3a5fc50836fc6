// The roofs of the stands, with the lamps on them and the steel that carries them.

#include "forge/ground/bay.h"
#include "forge/model/surfaces.h"

namespace Forge::Ground
{

namespace
{

constexpr float kRoofThickness = 0.6f;

Spot raised(Spot spot, float by)
{
    return {spot.out, spot.up + by};
}

class RoofBuilder
{
public:
    RoofBuilder(Building& building, const Roof& roof)
        : m_building(building), m_roof(roof), m_shape(roof.shape), m_stand(roof.design.stands[roof.sector]),
          m_tag(sectorTag(roof.sector, true)),
          m_dice(std::uint32_t(roof.design.number * 8) + std::uint32_t(roof.sector))
    {
    }

    void cover(std::span<const Bay> bays);

private:
    std::vector<Bay> cutBay(const Bay& bay, std::span<const Bay> bays) const;
    void addSheets(const Bay& part, float from, float to, const Piece& piece, BandLook look);
    void addSlab(const Bay& part);
    void addRib(const Bay& part, float along);
    void addLamps(const Bay& part);
    void addBackWindows(const Bay& part);
    void addArch(std::span<const Bay> bays);
    void addPylon(Vector3 foot, Vector3 edge);

    Piece trusses() const
    {
        return {cullGroup(m_roof.sector == kCameraSector ? "L" : "X", Layer::blended), "Blended", "wall",
                Finish::thin};
    }
    // The struts are round, and too thin to cast a shadow that could be seen.
    void addStrut(std::initializer_list<Vector3> path, float radius, int sides = 6)
    {
        m_building.addPlain(wallPiece(m_tag, Finish::thin),
                            sweep(circleSection(radius, sides), path, {.up = {0.3f, 0.1f, 1}}),
                            m_roof.design.steel);
    }

    Building& m_building;
    const Roof& m_roof;
    const RoofDesign& m_shape;
    const StandDesign& m_stand;
    const std::string_view m_tag;
    Dice m_dice;
};

// Returns the bay's parts, each lifted to the height at which the roof lies there.
std::vector<Bay> RoofBuilder::cutBay(const Bay& bay, std::span<const Bay> bays) const
{
    const int count = m_shape.tents > 0 ? 2 : 1;
    const Vector3 first = bays.front().ends[0], last = bays.back().ends[1];
    std::vector<Bay> parts;
    for (int number = 0; number < count; ++number)
    {
        Bay& part = parts.emplace_back(bay);
        for (int end = 0; end < 2; ++end)
        {
            const auto i = std::size_t(end);
            const float share = float(number + end) / float(count);
            part.ends[i] = mix(bay.ends[0], bay.ends[1], share);
            part.outwards[i] = mix(bay.outwards[0], bay.outwards[1], share);
            const float along = 2 * VEC3_distance(part.ends[i], first) / VEC3_distance(last, first) - 1;
            part.ends[i].y = m_shape.bow * (1 - along * along) + m_shape.tents * float((number + end) % 2);
        }
    }
    return parts;
}

// Both sides of the roof between two shares of its depth.
void RoofBuilder::addSheets(const Bay& part, float from, float to, const Piece& piece, BandLook look)
{
    const int pieces = m_shape.vault > 0 ? 4 : 1;
    for (int i = 0; i < pieces; ++i)
    {
        const Spot back = m_roof.at(std::lerp(from, to, float(i) / float(pieces))),
                   front = m_roof.at(std::lerp(from, to, float(i + 1) / float(pieces)));
        addBand(m_building, m_dice, part, piece, front, back, look);
        addBand(m_building, m_dice, part, piece, raised(back, kRoofThickness), raised(front, kRoofThickness),
                {look.band, look.colour});
    }
}

void RoofBuilder::addSlab(const Bay& part)
{
    const Piece solid = wallPiece(m_tag);
    const float seam = 1 - m_shape.glass;
    addSheets(part, 0, seam, solid, {Band::roofSheet, m_roof.design.roofs, 2});
    if (m_shape.glass > 0)
        addSheets(part, seam, 1, wallPiece(m_tag, Finish::glass), {Band::glazing, grey(1)});

    const Spot edgeTop = raised(m_roof.at(1), kRoofThickness), edgeBottom = raised(edgeTop, -kFasciaHeight);
    // The edge of a glass roof would draw a dark line across the pitch.
    const Piece edge = m_shape.glass > 0 ? wallPiece(m_tag, Finish::thin) : solid;
    addBand(m_building, m_dice, part, edge, edgeTop, edgeBottom, {Band::cladding, m_roof.design.roofs});
    addBand(m_building, m_dice, part, edge, edgeBottom, edgeTop, {Band::cladding, m_roof.design.roofs});
}

void RoofBuilder::addRib(const Bay& part, float along)
{
    constexpr float kRibDepth = 3;
    const Vector3 root = part.at(along, m_roof.at(0)), tip = part.at(along, m_roof.at(1));
    Face rib = {{root, tip, tip - kUp * (kFasciaHeight - kRoofThickness),
                 root - kUp * std::min(kRibDepth, m_shape.clearance - 2)},
                part.ends[1] - part.ends[0],
                m_roof.design.steel};
    rib.columns = 4;
    m_building.add(trusses(), rib.show(Band::truss, VEC3_distance(root, tip) / 32));
}

void RoofBuilder::addLamps(const Bay& part)
{
    constexpr float kLampHeight = 1.1f, kShare = 0.6f;
    const Spot top = {m_roof.at(1).out - 0.5f, m_roof.at(1).up + kRoofThickness - kFasciaHeight + 0.2f};
    const float length = part.lengthAt(top.out) * kShare;
    m_building.lamps.push_back({part.at(0.5f, raised(top, -kLampHeight / 2)), length});
    m_building.add(wallPiece(m_tag, Finish::lamp),
                   part.face(top, raised(top, -kLampHeight), grey(1), (1 - kShare) / 2, (1 + kShare) / 2)
                       .show(Band::lamps, std::round(length / kLampHeight) / 16));
}

// Closes the gap between the level back wall and a roof that rises above it.
void RoofBuilder::addBackWindows(const Bay& part)
{
    const Spot back = m_roof.at(0);
    const Vector3 left = part.at(0, back), right = part.at(1, back);
    m_building.add(
        wallPiece(m_tag, Finish::glass),
        Face{{left, right, {right.x, back.up, right.z}, {left.x, back.up, left.z}}, part.inwards(), grey(1)}
            .show(Band::glazing));
}

// A lattice of steel over the whole length of the stand, from which the roof's edge hangs.
void RoofBuilder::addArch(std::span<const Bay> bays)
{
    constexpr int kPieces = 20;
    constexpr float kDepth = 3.2f, kRadius = 0.35f, kHangerRadius = 0.07f;
    const Spot edge = raised(m_roof.at(0.9f), kRoofThickness);
    const Vector3 first = bays.front().at(0, edge), last = bays.back().at(1, edge);
    const auto at = [&](int piece, float more)
    {
        const float along = float(piece) / kPieces;
        return mix(first, last, along) + kUp * ((m_stand.archHeight + more) * 4 * along * (1 - along));
    };
    for (int piece = 0; piece < kPieces; ++piece)
    {
        addStrut({at(piece, 0), at(piece + 1, 0)}, kRadius);
        addStrut({at(piece, kDepth), at(piece + 1, kDepth)}, kRadius);
        m_building.add(trusses(),
                       Face{{at(piece, kDepth), at(piece + 1, kDepth), at(piece + 1, 0), at(piece, 0)},
                            bays.front().inwards(),
                            m_roof.design.steel}
                           .show(Band::truss, 0.25f));
        if (piece % 2)
            addStrut({at(piece, 0), mix(first, last, float(piece) / kPieces)}, kHangerRadius, 4);
    }
}

void RoofBuilder::addPylon(Vector3 foot, Vector3 edge)
{
    constexpr float kRadius = 0.7f, kCableRadius = 0.1f;
    const Vector3 top = {foot.x, m_stand.pylonHeight, foot.z};
    m_building.addPlain(wallPiece(m_tag, Finish::thin),
                        loft({{top, 0.5f, 0.5f}, {foot, 2 * kRadius, 2 * kRadius}}, {.sides = 8}),
                        m_roof.design.steel);
    addStrut({top, edge}, kCableRadius, 4);
    addStrut({top, mix(foot, edge, 0.5f) + kUp * (edge.y / 2)}, kCableRadius, 4);
}

void RoofBuilder::cover(std::span<const Bay> bays)
{
    constexpr float kGirderHeight = 4.5f, kPylonDistance = 3;
    for (const Bay& bay : bays)
    {
        const std::vector<Bay> parts = cutBay(bay, bays);
        for (const Bay& part : parts)
        {
            addSlab(part);
            if (part.ends[0].y + part.ends[1].y > 0.5f)
                addBackWindows(part);
        }
        if (bay.number == 0)
            addRib(parts.front(), 0);
        if (parts.size() == 1)
            addRib(parts.front(), 0.5f);
        addRib(parts.back(), 1);
        if (m_stand.hasGirder)
        {
            const Spot edge = raised(m_roof.at(1), kRoofThickness);
            m_building.add(trusses(), parts.front()
                                          .face(raised(edge, kGirderHeight), edge, m_roof.design.steel)
                                          .show(Band::truss, 0.25f));
        }
        if (m_stand.hasLamps)
            addLamps(parts[parts.size() / 2]);
        if (m_stand.pylonHeight > 0 && bay.number % 2)
            addPylon(bay.at(0, {m_roof.eaves.out + kPylonDistance, 0}),
                     parts.front().at(0, raised(m_roof.at(0.95f), kRoofThickness)));
    }
    if (m_stand.archHeight > 0)
        addArch(bays);
}

} // namespace

void addBand(Building& building, Dice& dice, const Bay& bay, const Piece& piece, Spot top, Spot bottom,
             BandLook look)
{
    const float halves =
        std::max(1.0f, std::round(2 * bay.lengthAt((top.out + bottom.out) / 2) / kBayLength));
    Face face = bay.face(top, bottom, look.colour).show(look.band, halves / 2, float(dice.below(2)) / 2);
    face.columns = 2;
    face.rows = look.rows;
    building.add(piece, face);
}

void addRoof(Building& building, const Roof& roof, std::span<const Bay> bays)
{
    RoofBuilder(building, roof).cover(bays);
}

} // namespace Forge::Ground
