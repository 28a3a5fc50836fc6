/*
 * Compiles formation texts held in memory into an archive and reads the records back as
 * FormationData. The tests start from smallest(), a set of texts that compiles as it stands, and
 * change or add just the piece they are about. Two of them compare points in the records with the
 * yards in the text, on two sizes of pitch. The last one expects a Forge::Error whose message
 * names the text and, where there is one, the line.
 */
#include "forge/formations/formations.h"
#include "ai/team/formation/formation_file.h"
#include "file/archive.h"
#include "forge/forge.h"

#include <gtest/gtest.h>

static Forge::FormationTexts smallest()
{
    Forge::FormationTexts texts{"f", "X M9\n", "role back\n",
                                "formation X M9\n"
                                "  7 back left 0,0 | -2,-4 -20,-4 | 6,40 8,-40 | 10,0 12,0\n",
                                "FIELD_WIDTH = 3360\nFIELD_LENGTH = 5040\n"};
    // Five rows of five points for either half of the line, so that a role has a point for each
    // cell of two 5 x 5 tables. The first row ends up at index 4, because the page is read with
    // the far end of the pitch on top.
    for (const char* row : {"20,40 0,0 0,0 0,0 30,44", "0,0 0,0 0,0 0,0 0,0", "0,0 0,0 0,0 0,0 0,0",
                            "0,0 0,0 0,0 0,0 0,0", "0,0 0,0 0,0 0,0 0,0"})
        texts.roles += std::string("  ") + row + " | 0,0 0,0 4,0 0,0 0,0\n";
    return texts;
}

TEST(ForgeFormations, yardsUpThePageBecomeTheFilesPoints)
{
    Forge::FormationTexts texts = smallest();
    // A name has to stand in both texts: one that is only in the names is refused, as a case
    // further down shows.
    texts.names += "Y M9\n";
    texts.formations += "formation Y M9\n  like X M9\n  push 4\n";
    const auto archive = Forge::compileFormations(texts);
    const auto slotOf = [&](const char* name)
    { return reinterpret_cast<const FormationData*>(BIG_getdata(archive, name).data())->slots[0]; };
    const auto pair = [](FormationPoint point) { return std::pair<int, int>(point.x, point.z); };
    // A yard is 1.5 points and x changes its sign here: -2,-4 becomes 3,-6.
    EXPECT_EQ(pair(slotOf("X M9").kickOff.own), std::pair(3, -6));
    EXPECT_EQ(pair(slotOf("X M9").corner.other), std::pair(-12, -60));
    EXPECT_EQ(pair(slotOf("X M9").attacking[4][4]),
              std::pair(45, 66)); // the ball at the far flag on his side
    EXPECT_EQ(pair(slotOf("Y M9").defending[2][2]), std::pair(6, 6));
    // The push of 4 yards adds 6 points, which would make 72 of the 66 above, but the point is
    // held at 68.
    EXPECT_EQ(pair(slotOf("Y M9").attacking[4][4]), std::pair(45, 68));
}

TEST(ForgeFormations, pointsAreStretchedButKeepTheirPlaceInThePenaltyArea)
{
    Forge::FormationTexts texts = smallest();
    texts.settings = "FIELD_WIDTH = 4480\nFIELD_LENGTH = 6720\n"; // a third larger
    const auto archive = Forge::compileFormations(texts);
    const auto slot = reinterpret_cast<const FormationData*>(BIG_getdata(archive, "X M9").data())->slots[0];
    EXPECT_EQ(slot.attacking[4][4].x, 60);
    EXPECT_EQ(slot.attacking[4][4].z, 88);
    EXPECT_EQ(slot.corner.other.x, -12);
    // Stretching alone would give -80. The half of 52.5 yards grows to 70, which is 105 points,
    // and 12.5 yards or 18.75 points less leave 86.25.
    EXPECT_EQ(slot.corner.other.z, -86); // 12.5 yards from the goal line, as written
}

TEST(ForgeFormations, saysWhatIsWrongAndWhere)
{
    using Texts = Forge::FormationTexts;
    const struct
    {
        std::string Texts::*text;
        std::string_view old, fresh;
        const char* fault;
    } kCases[] = {
        {&Texts::roles, "30,44", "36,44", "f/roles.txt:2: \"36,44\" is no point on the pitch"},
        {&Texts::roles, " 30,44", "", "f/roles.txt:2: \"|\" is no point on the pitch"},
        {&Texts::formations, "back", "wing", "f/formations.txt:2: \"wing\" is not known here"},
        {&Texts::formations, "7", "32",
         "f/formations.txt:2: a player's line begins with his position, 1 to 31"},
        {&Texts::formations, "-20,-4", "-2,-4",
         "f/formations.txt:2: at a kick-off he stands in his own half"},
        {&Texts::formations, "M9\n", "M9\n  smaller Z\n", "f/formations.txt: X M9 needs a smaller one"},
        {&Texts::formations, "  7", "// 7", "f/formations.txt: X M9 needs 1 players"},
        {&Texts::names, "X", "Z", "f/formations.txt: Z M9 is in names.txt only"},
        {&Texts::names, "X M9\n", "X M9\nX M9\n", "f/names.txt:2: this name is there twice"},
        {&Texts::names, "X", "X_3_4_5_6", "f/names.txt:1: the name \"X_3_4_5_6 M9\" is too long"},
    };
    for (const auto& [text, old, fresh, fault] : kCases)
    {
        // Fresh texts for each case, as the replacement changes them. It touches the first match
        // only, so the old piece must be unique up to there.
        Texts texts = smallest();
        (texts.*text).replace((texts.*text).find(old), old.size(), fresh);
        try
        {
            Forge::compileFormations(texts);
            ADD_FAILURE() << fault;
        }
        catch (const Forge::Error& error)
        {
            // Only the beginning is compared, which lets a message go on with more detail than the
            // table holds.
            EXPECT_TRUE(std::string_view(error.what()).starts_with(fault)) << error.what();
        }
    }
}
