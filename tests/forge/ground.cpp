/*
 * Checks how a ground's text is read and how its stands are split into pieces. Both tests get
 * their Design from groundDesign(), which writes the lines to a temporary folder and reads them
 * back. One compares the full message for a faulty line; the other builds stands and casts rays
 * from the touchline to see which pieces are in the way.
 */
#include "file/folder.h"
#include "forge/ground/building.h"
#include "forge/ground/occluders.h"

#include <fstream>
#include <gtest/gtest.h>

namespace
{

using namespace Forge::Ground;

Design groundDesign(const std::string& lines)
{
    const TestFolder folder;
    std::ofstream(folder.path("a.ground")) << "model 200\nplan 10 10 12\n" << lines;
    return readDesign(Forge::Place(folder.path(""), ""), "a.ground");
}

} // namespace

TEST(ForgeGround, NamesTheLineOfAMistake)
{
    const std::pair<const char*, const char*> cases[] = {
        {"tier 10 24 1 0 9 9 9", "a.ground:3: 'tier' is no statement of a ground"},
        {"stands N Q", "a.ground:3: 'Q' is no side or corner"},
        {"stands N\nroof 1 4 1 0", "a.ground:4: a stand begins with a tier"},
        {"stands N\ntier 0 24 1 0 9 9 9", "a.ground:4: 0 is out of range"},
        {"stands N\ntier 9 24 1 0 9 9 9\nlamps",
         "a.ground:5: 'lamps' is no statement of a stand, or needs a roof"},
        {"walls 9 9 256", "a.ground:3: '256' is no number"}};
    for (const auto& [lines, message] : cases)
        try
        {
            groundDesign(lines);
            ADD_FAILURE() << lines;
        }
        catch (const Forge::Error& error)
        {
            EXPECT_STREQ(error.what(), message);
        }
}

TEST(ForgeGround, OnlyTheTaggedPartOfTheNearStandHidesThePitch)
{
    constexpr Lawn kLawn = {41, 61};
    Building building;
    addStands(building,
              groundDesign(
                  "stands S SE E NE N NW W SW\ntier 18 24 0.9 0 9 9 9\ntier 20 33 4 2 9 9 9\nroof 1 4 1 0"),
              kLawn);
    Forge::Mesh all, untagged;
    for (const auto* pieces : {&building.structure, &building.crowd})
        for (const auto& [piece, mesh] : *pieces)
        {
            all.append(mesh);
            // A piece without the tag in its group goes into both meshes, a tagged one only into
            // the whole. The difference between the two answers below is therefore due to the
            // tagged pieces alone.
            if (piece.group.find("STDCULLL_") == std::string::npos)
                untagged.append(mesh);
        }
    const Occluders whole(all), shown(untagged);
    for (const Vector3 eye : {Vector3{4050, 1200, 0}, Vector3{4500, 750, 0}, Vector3{4500, 1700, 2000}})
    {
        // The ray starts just above the grass on the touchline and at the eye's own z, so it runs
        // straight across the stand. The eye is divided by kMetre because the lawn is measured in
        // metres.
        const Vector3 origin = {kLawn.halfWidth, 0.1f, eye.z / kMetre}, towardsEye = eye / kMetre - origin;
        EXPECT_TRUE(whole.blocks(origin, towardsEye)) << eye.y;
        EXPECT_FALSE(shown.blocks(origin, towardsEye)) << eye.y;
    }
}
