// What stands between the pitch and the stands: goals, boards, dugouts, the tunnel, stewards and cameramen.

#include "forge/ground/bay.h"
#include "forge/ground/crowd_page.h"
#include "forge/model/surfaces.h"
#include "match/pitch/pitch.h"

namespace Forge::Ground
{

namespace
{

constexpr const char* kSidelineGroup = "sideline";
constexpr const char* kSafetyNetsGroup = "stop_nets"; // blended, so its name sorts last

void addGoal(Building& building, const Lawn& lawn, float side)
{
    using Pitch = PitchModel;
    constexpr float kRadius = Pitch::kPostThickness / 2 / kMetre,
                    kX = Pitch::kGoalMouthHalfWidth / kMetre + kRadius;
    constexpr float kBar = Pitch::kCrossbarHeight / kMetre, kDepth = Pitch::kNetDepthLow / kMetre;
    const float z = side * (lawn.halfLength - kRadius), back = side * (lawn.halfLength + kDepth);
    const auto addTube =
        [&](std::initializer_list<Vector3> path, float radius, int sides, Vector3 up, Vector3 colour)
    {
        building.addPlain(wallPiece("X", Finish::thin),
                          sweep(circleSection(radius, sides), path, {.up = up, .creaseDegrees = 65}), colour);
    };
    addTube({{-kX, 0, z}, {-kX, kBar, z}, {kX, kBar, z}, {kX, 0, z}}, kRadius, 12, {0, 0, 1}, grey(1.2f));
    addTube({{-kX, 0.02f, z}, {-kX, 0.02f, back}, {kX, 0.02f, back}, {kX, 0.02f, z}}, 0.025f, 6, {0, 1, 0},
            grey(0.9f));
    for (const float x : {-kX, kX})
    {
        const Vector3 stanchion = {x * 1.04f, kBar + 0.3f, back + side * 0.7f};
        addTube({{stanchion.x, 0, stanchion.z}, stanchion}, 0.035f, 6, {0, 0, 1}, grey(0.3f));
        addTube({stanchion, {x, kBar, back}}, 0.012f, 6, {0, 1, 0}, grey(0.9f));
    }
}

// A page of the texture is a third of its height, and holds six boards.
void addBoards(Building& building, const BoardBox& board)
{
    constexpr float kBoardLength = 6, kBoardsOfPage = 6, kPages = 3, kStandOff = 0.04f, kInset = 0.004f;
    const Vector3 least = board.lowest / kMetre, most = board.highest / kMetre, size = most - least;
    const Vector3 centre = (least + most) / 2;
    const Vector3 facing = size.x < size.z ? Vector3{-std::copysign(1.0f, centre.x), 0, 0}
                                           : Vector3{0, 0, -std::copysign(1.0f, centre.z)};
    const float length = std::max(size.x, size.z), boards = std::max(1.0f, std::round(length / kBoardLength));
    // The last board of a page is dark, and stands in the middle so that the goals show against it.
    const float firstBoard = kBoardsOfPage - 1 - std::floor(boards / 2);
    const Vector3 right = Vector3{facing.z, 0, -facing.x} * (length / 2), up = {0, size.y / 2, 0};
    const Vector3 middle = centre + facing * (std::min(size.x, size.z) / 2);
    building.add({cullGroup("X", Layer::boards), "TwoLayers", kBoardsTexture, Finish::luminous},
                 {{middle + up - right, middle + up + right, middle - up + right, middle - up - right},
                  facing,
                  grey(1),
                  {firstBoard / kBoardsOfPage, kInset},
                  {(firstBoard + boards) / kBoardsOfPage, 1 / kPages - kInset}});

    // The housing slopes to the ground behind.
    const Vector3 ridge = middle + up - facing * kStandOff, heel = middle - up - facing * 0.55f,
                  toe = ridge - up * 2;
    const Vector3 housing = rgb(0x8C9198);
    Face back = {{ridge - right, ridge + right, heel + right, heel - right}, -facing, housing};
    back.columns = int(boards);
    building.add(wallPiece("X"), back.show(Band::cladding, length / kBayLength));
    for (const Vector3 end : {-right, right})
        building.add(
            wallPiece("X"),
            Face{{middle + up + end, ridge + end, heel + end, toe + end}, end, housing}.show(Band::plain));
}

// The teams come out between them. The ball still hits the whole box, as if the gap were closed again.
void addBoardsBesideTunnel(Building& building, const BoardBox& board)
{
    constexpr float kHalfGap = (kTunnelHalfWidth + 0.6f) * kMetre;
    BoardBox left = board, right = board;
    left.highest.z = -kHalfGap;
    right.lowest.z = kHalfGap;
    addBoards(building, left);
    addBoards(building, right);
}

void addDugout(Building& building, const Design& design, Vector3 centre)
{
    constexpr float kHalfLength = 4.5f;
    constexpr SectionPoint kShell[] = {{-0.9f, 1.95f}, {-0.1f, 2}, {0.55f, 1.7f}, {0.85f, 1.1f}, {0.85f, 0}};
    const Piece piece = {kSidelineGroup, "Baked", "wall"};
    const auto at = [&](SectionPoint point, float side) {
        return centre + Vector3{point.right, point.up, side * kHalfLength};
    };
    const Vector3 shell = mix(design.steel, rgb(0x4C6C8C), 0.7f);
    for (std::size_t i = 0; i + 1 < std::size(kShell); ++i)
    {
        const SectionPoint a = kShell[i], b = kShell[i + 1];
        building.addBothSides(piece, Face{{at(a, -1), at(a, 1), at(b, 1), at(b, -1)}, {1, 1, 0}, shell}.show(
                                         Band::glazing, 0.5f));
        for (const float side : {-1.0f, 1.0f})
            if (b.up > 0)
                building.addBothSides(
                    piece, Face{{at(a, side), at(b, side), at({b.right, 0}, side), at({a.right, 0}, side)},
                                {0, 0, 1},
                                shell}
                               .show(Band::plain));
    }
    building.add(
        piece,
        Face{{at({0.5f, 1.2f}, -1), at({0.5f, 1.2f}, 1), at({-0.1f, 0}, 1), at({-0.1f, 0}, -1)}, {-1, 0, 0}}
            .show(Band::dugout, 0.75f));

    // The substitutes. Each bench begins with another of the texture's eight people.
    constexpr float kPeople = 10, kPeopleOfTexture = 8, kPlace = 0.82f, kSittingHeight = 1.4f,
                    kHalfBench = kPeople * kPlace / 2 / kHalfLength;
    const SectionPoint heads = {-0.1f, 0.1f + kSittingHeight}, feet = {-0.3f, 0.1f};
    const float first = centre.z < 0 ? 3 : 0;
    building.structure[{kSidelineGroup, "CutOut", "subs", Finish::thin}].append(Face{
        {at(heads, -kHalfBench), at(heads, kHalfBench), at(feet, kHalfBench), at(feet, -kHalfBench)},
        {-1, 0, 0},
        grey(1),
        {first / kPeopleOfTexture, 0.01f},
        {(first + kPeople) / kPeopleOfTexture, 0.99f}}.mesh());
}

// Catches the shots that miss the goal. `z` is where it hangs.
void addSafetyNet(Building& building, float z)
{
    constexpr float kHalfWidth = 16, kHeight = 7, kTile = 0.25f;
    const Face net = {
        {{{-kHalfWidth, kHeight, z}, {kHalfWidth, kHeight, z}, {kHalfWidth, 0, z}, {-kHalfWidth, 0, z}}},
        {0, 0, -z},
        grey(0.25f),
        {0, 0},
        {2 * kHalfWidth / kTile, kHeight / kTile}};
    building.add({kSafetyNetsGroup, "Blended", "nett", Finish::thin}, net);
}

// The roofed passage from the stand to the touch line. Its roof is of panels, like those of the dugouts.
void addTunnel(Building& building, const Design& design, float standFront)
{
    constexpr float kHeight = 2.7f, kReach = 1.2f, kHalfWidth = kTunnelHalfWidth;
    constexpr float kDoorStandOff = 0.05f, kDoorFrame = 0.3f;
    const Piece piece = wallPiece(kSectorTags[kCameraSector]);
    const Vector3 seats = design.stands[kCameraSector].tiers.front().seats;
    const float mouth = standFront - kReach, end = standFront + kTunnelDepth;
    building.addPlain(piece, box({mouth, 0, -kHalfWidth}, {end, kHeight, kHalfWidth}), seats * 0.8f);

    constexpr float kRoof = kHeight + 0.02f; // just above the box
    Face roof = {{{{mouth, kRoof, kHalfWidth},
                   {end, kRoof, kHalfWidth},
                   {end, kRoof, -kHalfWidth},
                   {mouth, kRoof, -kHalfWidth}}},
                 {0, 1, 0},
                 mix(seats, grey(0.9f), 0.2f)};
    building.add(piece, roof.show(Band::glazing, (end - mouth) / kBayLength));

    const float x = mouth - kDoorStandOff, z = kHalfWidth - kDoorFrame;
    building.add(piece, Face{{{{x, kHeight, -z}, {x, kHeight, z}, {x, 0, z}, {x, 0, -z}}}, {-1, 0, 0}}.show(
                            Band::exit, 1.0f / 8));
}

// The cells of the texture "folk".
enum class Bystander
{
    steward,
    secondSteward,
    photographer,
    cameraman,
    count
};

// Two sheets that cross, so that the person shows from every side.
void addBystander(Building& building, Bystander kind, Vector3 place)
{
    constexpr float kHalfWidth = 0.5f;
    constexpr Vector3 kHeight = {0, 2, 0};
    const Vector3 facing = VEC3_normalize(-place);
    const Vector3 right = Vector3{facing.z, 0, -facing.x} * kHalfWidth;
    for (const Vector3 half : {right, facing * (kHalfWidth * 0.6f)})
    {
        const Face sheet = {{place + kHeight - half, place + kHeight + half, place + half, place - half},
                            facing,
                            grey(1),
                            {float(kind) / float(Bystander::count), 0.02f},
                            {(float(kind) + 1) / float(Bystander::count), 0.99f}};
        building.structure[{kSidelineGroup, "CutOut", "folk", Finish::thin}].append(
            sheet.mesh().forEachVertex(
                [&](MeshVertex& vertex) {
                    vertex.normal = VEC3_normalize(facing + Vector3{0, 1, 0});
                }));
    }
}

void addBystanders(Building& building, const Design& design, const Lawn& lawn)
{
    Dice dice(std::uint32_t(design.number));
    const float x = lawn.halfWidth + design.sideGap - 1.2f, z = lawn.halfLength + design.endGap - 1.2f;
    const auto steward = [&] { return dice.chance(0.5f) ? Bystander::steward : Bystander::secondSteward; };
    for (const float side : {-1.0f, 1.0f})
    {
        for (const float share : {-0.8f, -0.55f, -0.3f, 0.3f, 0.55f, 0.8f})
        {
            addBystander(building, steward(), {side * x, 0, share * lawn.halfLength + dice.between(-2, 2)});
            addBystander(building, steward(),
                         {share * 0.9f * lawn.halfWidth + dice.between(-2, 2), 0, side * z});
            for (const float shift : {-2.0f, -0.7f, 1.1f})
                if (dice.chance(0.7f))
                    addBystander(building, Bystander::photographer,
                                 {share * lawn.halfWidth + shift, 0,
                                  side * (lawn.grassZ() + dice.between(0.3f, 0.8f))});
        }
        addBystander(building, Bystander::cameraman, {side * 6, 0, side * (lawn.grassZ() + 0.6f)});
        addBystander(building, Bystander::cameraman,
                     {-lawn.grassX() - 0.6f, 0, side * lawn.halfLength * 0.18f});
        addBystander(building, Bystander::cameraman,
                     {-lawn.grassX() - 0.6f, 0, side * lawn.halfLength * 0.72f});
    }
}

} // namespace

void addFurniture(Building& building, const Design& design, const Lawn& lawn,
                  std::span<const BoardBox> boards)
{
    constexpr float kDugoutDistance = 10, kDugoutGap = 7.6f; // from the halfway line and from the touch line
    for (const float side : {-1.0f, 1.0f})
    {
        addGoal(building, lawn, side);
        addSafetyNet(building, side * (lawn.halfLength + design.endGap - 0.3f));
        addDugout(building, design, {lawn.halfWidth + kDugoutGap, 0, side * kDugoutDistance});
    }
    const bool hasTunnel = !design.stands[kCameraSector].tiers.empty();
    for (const BoardBox& board : boards)
        if (hasTunnel && board.lowest.x > 0 && board.lowest.z < 0 && board.highest.z > 0)
            addBoardsBesideTunnel(building, board);
        else
            addBoards(building, board);
    if (hasTunnel)
        addTunnel(building, design, lawn.halfWidth + design.sideGap);
    addBystanders(building, design, lawn);
}

} // namespace Forge::Ground
