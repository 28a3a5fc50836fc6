/*
 * Turns the texts about roles, formations and their names into an archive with an index and one
 * member for each formation. Roles are read first, and each player takes a copy of his, which is
 * then mirrored and shifted for him. Up to that point everything is in yards on a pitch of fixed
 * size. Formations are checked once all are read, because a smaller one may stand further down in
 * the text. Only then are the points stretched to the pitch of the settings, rounded to the game's
 * small steps and packed.
 */
#include "forge/formations/formations.h"
#include "forge/settings/pitch_size.h"

#include "ai/team/formation/formation_file.h"
#include "file/archive.h"
#include "forge/motion/lines.h"
#include "match/line_up/sheet.h"
#include "match/pitch/pitch.h"

#include <filesystem>

namespace Forge
{

namespace
{

using Motion::Lines;

// Positions as in the text files, for a side that attacks towards the top of the page.
struct Yards
{
    // Measured from the centre spot, so the side's own half has negative values of `forward`.
    float right = 0, forward = 0;
};
// Distances of the touch line and the goal line from the centre spot: the texts describe a pitch
// of 70 by 105 yards, whatever size the game's has.
constexpr Yards kLines{35, 52.5f};
constexpr float kCentreCircle = 10;
constexpr float kUnitsPerYard = 48;

using Grid = std::array<std::array<Yards, 5>, 5>;
using Role = std::array<Grid, 2>; // with the ball, and without

// Holds its own copy of the role, so mirroring or shifting it leaves the other players with that
// role alone.
struct Player
{
    int position = 0;
    Role role;
    std::array<Yards, 2> kickOff, corner, goalKick; // own, other
};

struct Formation
{
    // Names a formation with one player fewer. May be empty only in the smallest formations; see
    // findFault().
    std::string smaller;
    std::vector<Player> players;
};
using Roles = std::map<std::string, Role>;
using Formations = std::map<std::string, Formation>;

void expect(Lines& lines, const std::string& word)
{
    if (!lines.take(word))
        lines.fail("\"" + word + "\" is missing");
}

void expectEnd(const Lines& lines)
{
    if (lines.more())
        lines.fail("there is more on the line than belongs there");
}

// Reads the rest of the line, since a formation's name can have several words.
std::string readName(Lines& lines)
{
    // The words are joined by single spaces, so wider gaps in the text make no other name.
    std::string name = lines.word();
    while (lines.more())
        name += " " + lines.word();
    // A name must be at least one byte shorter than its field. toFile() relies on this when it
    // copies the letters without a check.
    if (name.size() >= sizeof FormationData::name)
        lines.fail("the name \"" + name + "\" is too long");
    return name;
}

template<class Thing>
const Thing& lookUp(const Lines& lines, const std::map<std::string, Thing>& known, const std::string& name)
{
    if (!known.contains(name))
        lines.fail("\"" + name + "\" is not known here");
    return known.at(name);
}

// Makes an empty entry for the caller to fill. The reference stays valid while more are added,
// since a map does not move its entries.
template<class Thing>
Thing& enter(const Lines& lines, std::map<std::string, Thing>& known, const std::string& name)
{
    if (known.contains(name))
        lines.fail("\"" + name + "\" is there twice");
    return known[name];
}

Yards readPoint(Lines& lines)
{
    // A point is one word such as "-12.5,30", without a space. If the comma is missing, `forward`
    // stays empty and the word is refused.
    const std::string word = lines.word();
    const std::size_t comma = word.find(',');
    const auto right = NUMBER_read<float>(word.substr(0, comma));
    const auto forward = comma == word.npos ? std::nullopt : NUMBER_read<float>(word.substr(comma + 1));
    // Points on the lines are allowed. The comparison is negated so that a value that is not a
    // number fails too.
    if (!right || !forward || !(std::fabs(*right) <= kLines.right && std::fabs(*forward) <= kLines.forward))
        lines.fail("\"" + word + "\" is no point on the pitch");
    return {*right, *forward};
}

// Reads five indented lines below the role's name. Each has five points with the ball, a bar and
// five without it; the first line is the one furthest forward.
Role readRole(Lines& lines)
{
    Role role;
    for (std::size_t row = 0; row < role[0].size(); row++)
    {
        if (!lines.next() || !lines.indented())
            lines.fail("a role has five rows");
        for (Yards& point : role[0][row])
            point = readPoint(lines);
        expect(lines, "|");
        for (Yards& point : role[1][row])
            point = readPoint(lines);
        expectEnd(lines);
    }
    return role;
}

Roles readRoles(Lines lines)
{
    Roles roles;
    while (lines.next())
    {
        expect(lines, "role");
        Role& role = enter(lines, roles, lines.word());
        expectEnd(lines);
        role = readRole(lines);
    }
    return roles;
}

// The columns change places and the sign of `right` changes: a point 20 to the right in the last
// column becomes 20 to the left in the first. Doing one without the other would mix up the sides.
void mirror(Role& role)
{
    for (Grid& grid : role)
        for (auto& row : grid)
        {
            std::ranges::reverse(row);
            for (Yards& point : row)
                point.right = -point.right;
        }
}

// Moves all points by this much in the middle of the pitch, and less towards its edges, so that none crosses
// a line.
void shift(Role& role, Yards by)
{
    // With a line at 35 and a shift of 10, a point at 0 moves to 10, one at 17.5 to 25, and one at
    // 35 stays. The clamp is for large shifts: 35 would take 17.5 to 43.75.
    const auto moved = [](float value, float way, float line)
    { return std::clamp(value + way * (1 - value * value / (line * line)), -line, line); };
    for (Grid& grid : role)
        for (auto& row : grid)
            for (Yards& point : row)
                point = {moved(point.right, by.right, kLines.right),
                         moved(point.forward, by.forward, kLines.forward)};
}

// The line reads: position, role, side, shift, then three pairs of points with a bar before each,
// for kick-off, corner and goal kick. In each pair the side's own comes first, then the other
// side's.
Player readPlayer(Lines& lines, const Roles& roles)
{
    Player player;
    // A word that is no number becomes 0, which the range check refuses.
    player.position = NUMBER_read<int>(lines.word()).value_or(0);
    if (player.position < 1 || player.position >= kPositionsOnPitch)
        lines.fail("a player's line begins with his position, 1 to 31");
    player.role = lookUp(lines, roles, lines.word());
    if (lines.take("left"))
        mirror(player.role);
    else if (!lines.take("right") && !lines.take("centre"))
        lines.fail("the side is left, centre or right");
    // Comes after the mirroring, so a shift to the right means the right of the pitch for players
    // on the left as well.
    shift(player.role, readPoint(lines));
    for (auto* const spots : {&player.kickOff, &player.corner, &player.goalKick})
    {
        expect(lines, "|");
        *spots = {readPoint(lines), readPoint(lines)};
    }
    // The halfway line itself is allowed, and so is the circle's edge: 6,-8 is exactly 10 yards
    // away. At his own side's kick-off he may stand inside the circle.
    const auto [own, other] = player.kickOff;
    if (own.forward > 0 || other.forward > 0 || std::hypot(other.right, other.forward) < kCentreCircle)
        lines.fail("at a kick-off he stands in his own half, and outside the circle when it is not his");
    return player;
}

// The order of lines counts. "like" replaces everything read for this formation so far, including
// its smaller one, and finds only formations that have already begun. "push" moves the roles of
// the players above it, not those added later, and leaves their places at kick-offs, corners and
// goal kicks.
void readLine(Lines& lines, Formation& formation, const Roles& roles, const Formations& earlier)
{
    if (lines.take("smaller"))
        formation.smaller = readName(lines);
    else if (lines.take("like"))
        formation = lookUp(lines, earlier, readName(lines));
    else if (lines.take("push"))
    {
        const Yards by{0, lines.number()};
        for (Player& player : formation.players)
            shift(player.role, by);
    }
    else
    {
        const Player player = readPlayer(lines, roles);
        // The menus find a player's place by it.
        if (std::ranges::count(formation.players, player.position, &Player::position))
            lines.fail("two players have this position");
        formation.players.push_back(player);
    }
    expectEnd(lines);
}

Formations readFormations(Lines lines, const Roles& roles)
{
    Formations formations;
    // Points into the map, which stays valid as further formations are entered. While it is null,
    // even an indented line must begin a formation.
    Formation* formation = nullptr;
    while (lines.next())
        if (formation && lines.indented())
            readLine(lines, *formation, roles, formations);
        else
        {
            expect(lines, "formation");
            formation = &enter(lines, formations, readName(lines));
        }
    return formations;
}

// What is wrong with a formation among the others; "" for nothing.
std::string findFault(const std::string& name, const Formations& formations)
{
    if (!formations.contains(name))
        return "is in names.txt only";
    const auto& [smaller, players] = formations.at(name);
    // The name itself tells how many outfield players there must be. The upper limit keeps
    // toFile() within the record's slots.
    if (const int count = FORMATION_parseName(name).outfieldCount;
        int(players.size()) != count || count < 1 || count > FormationData::kOutfield)
        return "needs " + std::to_string(count) + " players";
    constexpr std::size_t fewest = 6;
    // Each step down must lose exactly one player, so the chain cannot run in a circle and ends at
    // a formation of six or fewer. Subtracting 1 is possible because the check above refuses an
    // empty one. A smaller formation that is named but does not exist is a fault even for six
    // players.
    const bool goesOn =
        formations.contains(smaller) && formations.at(smaller).players.size() == players.size() - 1;
    return goesOn || (smaller.empty() && players.size() <= fewest)
               ? ""
               : "needs a smaller one with one player fewer";
}

// Returns the distances of the game's lines from the centre spot.
Yards readPitchLines(const std::string& settings)
{
    // A coordinate is stored as a signed byte that counts steps from the centre, so half of each
    // side can be at most 127 steps.
    constexpr float kLargest = 2 * 127 * FormationPoint::kUnits;
    const PitchSize pitch = readPitchSize(settings);
    if (std::max(pitch.width, pitch.length) > kLargest)
        throw Error(std::string(kPitchSettings) + ": the pitch is too large for a formation");
    return {pitch.width / 2 / kUnitsPerYard, pitch.length / 2 / kUnitsPerYard};
}

// Keeps the proportion: 17.5 of 35 yards becomes 20 if the line is at 40.
Yards stretchEvenly(Yards point, Yards lines)
{
    return {point.right * lines.right / kLines.right, point.forward * lines.forward / kLines.forward};
}

// Goals and penalty areas are the same size on every pitch, so only the ground between them is stretched: a
// player who guards a post stays at the post.
Yards stretchOutsideAreas(Yards point, Yards lines)
{
    constexpr float kAreaHalfWidth = PitchModel::kPenaltyAreaHalfWidth / kUnitsPerYard;
    constexpr float kAreaLine = kLines.forward - PitchModel::kPenaltyAreaDepth / kUnitsPerYard;
    // 0 as far out as the penalty area reaches and 1 on the touch line, so the whole difference in
    // width is added at the line and none in front of the goal.
    const float across =
        std::max(std::fabs(point.right) - kAreaHalfWidth, 0.0f) / (kLines.right - kAreaHalfWidth);
    // Rises from 0 at the halfway line to 1 at the area's front line and stays there. If the goal
    // line moves from 52.5 to 57.5, a point in the area at 50 moves to 55 and is still 2.5 yards
    // from it.
    const float along = std::min(std::fabs(point.forward) / kAreaLine, 1.0f);
    return {point.right + std::copysign(across, point.right) * (lines.right - kLines.right),
            point.forward + std::copysign(along, point.forward) * (lines.forward - kLines.forward)};
}

// Changes the points in place, so it must run just once for each player.
void stretch(Player& player, Yards lines)
{
    for (Grid& grid : player.role)
        for (auto& row : grid)
            for (Yards& point : row)
                point = stretchEvenly(point, lines);
    for (auto* const spots : {&player.kickOff, &player.goalKick})
        for (Yards& point : *spots)
            point = stretchEvenly(point, lines);
    for (Yards& point : player.corner)
        point = stretchOutsideAreas(point, lines);
}

FormationPoint toFile(Yards point)
{
    // The result fits a byte because readPitchLines() has limited the pitch and no point lies
    // outside its lines. The sign of `right` changes, as the file counts the other way across.
    constexpr float steps = kUnitsPerYard / FormationPoint::kUnits;
    return {std::int8_t(std::lround(-point.right * steps)), std::int8_t(std::lround(point.forward * steps))};
}

FormationSpots toFile(const std::array<Yards, 2>& spots)
{
    return {toFile(spots[0]), toFile(spots[1])};
}

// The file begins at the side's own goal line and its right.
FormationGrid toFile(const Grid& grid)
{
    // Both directions are turned: the file's first point is the text's last one in its last row.
    FormationGrid turned;
    for (std::size_t row = 0; row < grid.size(); row++)
        for (std::size_t column = 0; column < grid.size(); column++)
            turned[row][column] = toFile(grid[grid.size() - 1 - row][grid.size() - 1 - column]);
    return turned;
}

FormationData toFile(const std::string& name, const Formation& formation)
{
    FormationData data;
    std::ranges::copy(name, data.name.letters.begin());
    std::ranges::copy(formation.smaller, data.smaller.letters.begin());
    for (const Player& player : formation.players)
    {
        // The position and the places of a player share one index, in the order of the lines in
        // the text.
        const std::size_t slot = std::size_t(data.outfieldCount++);
        data.positionCodes[slot] = std::int8_t(player.position);
        data.slots[slot] = {.kickOff = toFile(player.kickOff),
                            .corner = toFile(player.corner),
                            .goalKick = toFile(player.goalKick),
                            .attacking = toFile(player.role[0]),
                            .defending = toFile(player.role[1])};
    }
    return data;
}

// Copies the record's memory as it is, so its layout is the format of the file.
void put(ArchiveSource& member, const auto& record)
{
    std::ranges::copy(std::as_bytes(std::span(&record, 1)), std::back_inserter(member.data));
}

// In the order of the names.
std::vector<std::byte> pack(const std::vector<std::string>& names, const Formations& formations)
{
    // The index is the first member. It is addressed as members[0] each time because adding a
    // member can move the others.
    std::vector<ArchiveSource> members = {{kFormationIndexMember, {}}};
    put(members[0], FormationIndexHead{.count = int(names.size())});
    for (const std::string& name : names)
    {
        const FormationKey key = FORMATION_parseName(name);
        FormationIndexEntry entry{.kind = key.kind};
        std::ranges::copy(name, entry.member.letters.begin());
        std::ranges::copy(key.baseName, entry.baseName.letters.begin());
        put(members[0], entry);
        put(members.emplace_back(name), toFile(name, formations.at(name)));
    }
    return BIG_build(members);
}

// The folder's name goes along for the texts of errors.
std::vector<std::byte> compileFolder(const Place& place, const std::string& folder,
                                     const std::string& settings)
{
    return compileFormations({folder, place.readText(folder + "/names.txt"),
                              place.readText(folder + "/roles.txt"),
                              place.readText(folder + "/formations.txt"), place.readText(settings)});
}

int compileByHand(std::span<const std::string> arguments)
{
    if (arguments.size() != 3)
        throw Error("forge formations FOLDER SETTINGS ARCHIVE");
    const Place place("", "");
    place.write(std::filesystem::absolute(arguments[2]).string(),
                compileFolder(place, std::filesystem::absolute(arguments[0]),
                              std::filesystem::absolute(arguments[1])));
    return 0;
}

// The pitch's settings are a source too, since another size changes every stored point.
const Format kFormations{
    .name = "formations",
    .summary = "FOLDER SETTINGS ARCHIVE: where the players of a side stand",
    .sources = {"content/formations", kPitchSettings},
    .build = [](const Place& place)
    { place.write(kFormationArchive, compileFolder(place, "content/formations", kPitchSettings)); },
    .command = compileByHand};
const Registration kRegistered(kFormations);

} // namespace

std::vector<std::byte> compileFormations(const FormationTexts& texts)
{
    const std::string file = texts.folder + "/formations.txt";
    Formations formations =
        readFormations({texts.formations, file}, readRoles({texts.roles, texts.folder + "/roles.txt"}));
    // The names in names.txt come first, in their order there; the remaining formations follow,
    // sorted by name as the map holds them.
    std::vector<std::string> names;
    for (Lines lines(texts.names, texts.folder + "/names.txt"); lines.next();)
    {
        names.push_back(readName(lines));
        // The name is already in the list at this point, so one occurrence is normal.
        if (std::ranges::count(names, names.back()) > 1)
            lines.fail("this name is there twice");
        if (const std::string fault = findFault(names.back(), formations); !fault.empty())
            throw Error(file + ": " + names.back() + " " + fault);
    }
    // Kept because the list grows in the loop below. Searching the names from names.txt is enough,
    // since the map has no name twice.
    const std::size_t chosen = names.size();
    for (const auto& [name, formation] : formations)
        if (std::ranges::count(std::span(names).first(chosen), name) == 0)
        {
            if (const std::string fault = findFault(name, formations); !fault.empty())
                throw Error(file + ": " + name + " " + fault);
            names.push_back(name);
        }
    if (names.size() > kFormationsMost)
        throw Error(file + ": there are more than " + std::to_string(kFormationsMost) + " formations");
    // Comes after all reading: "like" has copied its players by now, and the limits and shifts
    // apply to the pitch of the texts.
    const Yards lines = readPitchLines(texts.settings);
    for (auto& [name, formation] : formations)
        for (Player& player : formation.players)
            stretch(player, lines);
    return pack(names, formations);
}

} // namespace Forge
