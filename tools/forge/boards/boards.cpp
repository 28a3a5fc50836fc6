// The solid things around the pitch: boxes from a text to the collision files of the stadiums.

#include "forge/boards/boards.h"

#include "forge/records.h"

#include <sstream>

using Box = Forge::BoardBox;

// Reads the text a line at a time: "stadium 3" selects the list of stadium 3, and each following
// line of six numbers adds a box to it until the next heading. Any error throws with the line's
// number, so no partial result is returned.
std::map<int, std::vector<Box>> Forge::readBoardBoxes(const std::string& text)
{
    std::map<int, std::vector<Box>> stadiums;
    std::vector<Box>* boxes = nullptr;
    std::istringstream lines(text);
    std::string line;
    for (int number = 1; std::getline(lines, line); number++)
    {
        std::istringstream words(line.substr(0, line.find('#')));
        std::string word, rest;
        if (!(words >> word))
            continue;
        const auto refuse = [&](const char* why)
        { throw Forge::Error(std::string(kBoardsSource) + ":" + std::to_string(number) + ": " + why); };
        if (word == "stadium")
        {
            int stadium = -1;
            if (!(words >> stadium) || stadium < 0)
                refuse("stadium needs its number");
            // The pointer stays valid because a std::map doesn't move its elements when others are
            // added. A repeated heading continues the earlier list, and a heading without boxes
            // still leaves an empty list, for which build() writes a file.
            boxes = &stadiums[stadium];
        }
        else
        {
            // The first word was taken off to look for a heading, so it is read again here as the
            // first number. seekg also clears the end-of-stream state that a line of one word
            // leaves.
            words.seekg(0);
            Box box;
            Vector3 &a = box.lowest, &b = box.highest;
            if (!(words >> a.x >> a.y >> a.z >> b.x >> b.y >> b.z))
                refuse("a box has six numbers");
            // Equal coordinates are refused too, so each box has some thickness in all three
            // directions.
            if (a.x >= b.x || a.y >= b.y || a.z >= b.z)
                refuse("the lowest corner comes first");
            if (!boxes)
                refuse("say which stadium first");
            boxes->push_back(box);
        }
        if (words >> rest)
            refuse("there is more on the line than belongs there");
    }
    return stadiums;
}

namespace
{

// Eight corners, numbered by their bits (1 far in x, 2 in y, 4 in z), six sides, two triangles each.
void putBox(std::vector<std::byte>& file, const Box& box)
{
    Forge::appendRecord(file, box);
    for (const std::uint16_t count : {8, 6, 12, 0})
        Forge::appendRecord(file, count);
    // Corner 5 has bits 1 and 4, so it is far in x, near in y and far in z. The triangles below
    // refer to these numbers.
    for (int i = 0; i < 8; i++)
        Forge::appendRecord(file, Vector3{i & 1 ? box.highest.x : box.lowest.x,
                                          i & 2 ? box.highest.y : box.lowest.y,
                                          i & 4 ? box.highest.z : box.lowest.z});
    // Low side before high side, in x, y, z: side / 2 gives the axis and side % 2 tells whether it
    // is the far side.
    for (const Vector3 normal : {Vector3{-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 1}})
        Forge::appendRecord(file, normal);
    for (std::uint16_t side = 0; side < 6; side++)
    {
        // The three values are the bits 1, 2 and 4 in turn. For side 3 the axis is 2, other 4,
        // third 1 and the corner 2, which gives the triangles 2, 6, 3 and 7, 3, 6: the four
        // corners that have bit 2.
        const int axis = 1 << side / 2, other = axis == 4 ? 1 : axis * 2, third = 7 - axis - other;
        const int corner = side % 2 ? axis : 0;
        using Triangle = std::array<std::uint16_t, 4>;
        Forge::appendRecord(file, Triangle{side, std::uint16_t(corner), std::uint16_t(corner + other),
                                           std::uint16_t(corner + third)});
        Forge::appendRecord(file, Triangle{side, std::uint16_t(corner + other + third),
                                           std::uint16_t(corner + third), std::uint16_t(corner + other)});
    }
}

void build(const Forge::Place& place)
{
    for (const auto& [stadium, boxes] : Forge::readBoardBoxes(place.readText(Forge::kBoardsSource)))
    {
        std::vector<std::byte> file;
        Forge::appendRecord(file, std::uint64_t(0));
        Forge::appendRecord(file, std::uint32_t(boxes.size()));
        for (const Box& box : boxes)
            putBox(file, box);
        place.write("data/coll" + std::to_string(stadium) + ".bin", file);
    }
}

// The folder holds kBoardsSource, so editing the boards changes the format's key in build.cpp and
// the files are made again.
const Forge::Format kBoards{.name = "boards",
                            .summary = "what the ball can hit around the pitch",
                            .sources = {"content/stadiums"},
                            .build = build};
const Forge::Registration kRegistered(kBoards);

} // namespace
