/*
 * Checks settings files given as text, without touching the disk. checkSettings() returns a list
 * of faults, empty if there are none, so the tests compare whole lists. splitTable() comes before
 * it for tables: it turns one into a settings file for each column, and it throws if the table
 * itself is malformed.
 */
#include "forge/settings/settings.h"
#include "forge/forge.h"

#include <gtest/gtest.h>

TEST(ForgeSettings, saysWhatIsWrongAndWhere)
{
    // The comment behind a value is part of the format: unit, range and description, all three
    // required. Only the first two commas divide it, so a description may contain more. A "//"
    // within quotes belongs to the value. An empty value passes where the range ends in "not set",
    // and a bound that is no number makes the value fail.
    const struct
    {
        const char* line;
        const char* fault; // "" for a good line
    } kCases[] = {
        {"BALL_DRAG = 0.5 // 1/m, 0..1, how the air slows the ball", ""},
        {"COLOUR = 0xFF808080 // ARGB, 0x0..0xFFFFFFFF, of the sky", ""},
        {"SEED = // number, 0..99, not set: from the clock", ""},
        {"TEAM = \"a//b\" // name, any, who plays at home, or away", ""},
        {"BALL_DRAG = 2 // 1/m, 0..1, drag", "BALL_DRAG = 2 is not within 0..1"},
        {"BALL_DRAG = fast // 1/m, 0..1, drag", "BALL_DRAG = fast is not within 0..1"},
        {"BALL_DRAG = 1 // 1/m, 0..much, drag", "BALL_DRAG = 1 is not within 0..much"},
        {"BALL_DRAG = 1", "BALL_DRAG needs \"// unit, lowest..highest, what it does\""},
        {"BALL_DRAG = 1 // 0..1, drag", "BALL_DRAG needs \"// unit, lowest..highest, what it does\""},
        {"BALL_DRAG = 1 // 1/m, 0..1", "BALL_DRAG needs \"// unit, lowest..highest, what it does\""},
        {"TEAM = 12 // name, any, who plays", "TEAM is a text and needs quotes"},
        {"BALL-DRAG = 1 // 1/m, 0..1, drag", "BALL-DRAG is no name: letters, digits and \"_\""},
        {"BALL_DRAG 1", "is neither \"[section]\" nor \"NAME = value\""},
    };
    for (const auto& expected : kCases)
    {
        const Forge::SettingsFile file{"content/settings/ball.ini", std::string("\n") + expected.line};
        std::vector<std::string> faults;
        if (*expected.fault)
            faults = {std::string("content/settings/ball.ini:2: ") + expected.fault};
        EXPECT_EQ(Forge::checkSettings({&file, 1}), faults) << expected.line;
    }
}

TEST(ForgeSettings, aNameStandsInOneFile)
{
    const Forge::SettingsFile files[] = {
        {"content/settings/ball.ini", "[BALL]\nDRAG = 1 // 1/m, 0..1, drag"},
        {"content/settings/match.ini",
         "DRAG = 1 // 1/m, 0..1, of players\nball/drag = 1 // 1/m, 0..1, drag"}};
    EXPECT_EQ(Forge::checkSettings(files),
              std::vector<std::string>{"content/settings/match.ini:2: BALL/DRAG is also in ball.ini:2"});
}

TEST(ForgeSettings, aTableIsASectionEachColumn)
{
    const std::string head = "// levels\n  EASY HARD\n\n";
    const auto files = Forge::splitTable({"content/settings/a.table", head + "PACE 1 12 // m/s, 0..9, pace"});
    // EASY gets 1 and HARD gets 12, of which only the second is beyond 9. The column appears both
    // as a file name and as the section.
    EXPECT_EQ(
        Forge::checkSettings(files),
        std::vector<std::string>{"content/settings/a.table/HARD.ini:4: HARD/PACE = 12 is not within 0..9"});
    // One value for two columns.
    EXPECT_THROW(Forge::splitTable({"a.table", head + "PACE 1 // m/s, 0..9, pace"}), Forge::Error);
}
