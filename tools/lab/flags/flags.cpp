// lab flags paints the flag of every team in the database. It reads content/flags, so it is called in the
// program's top folder.

#include "forge/paint/flags.h"
#include "db/database.h"
#include "db/select.h"
#include "file/config.h"
#include "forge/paint/script.h"
#include "lab/lab.h"

namespace
{

constexpr int kFlagWidth = 192, kFlagHeight = 128, kGap = 12, kColumns = 9;

// Lays the flags out row by row with a gap around each. The sheet is 9 * (192 + 12) + 12 = 1848
// pixels wide, however few flags there are.
Forge::Picture makeSheet(std::span<const Forge::Picture> flags)
{
    constexpr std::uint32_t kBackground = 0xFF3A4356;
    // Rounds up, so that a last row that is not full gets its place: 10 flags give 18 / 9 = 2
    // rows.
    const int rows = (int(flags.size()) + kColumns - 1) / kColumns;
    Forge::Picture sheet = {kColumns * (kFlagWidth + kGap) + kGap, rows * (kFlagHeight + kGap) + kGap, {}};
    sheet.pixels.assign(sheet.width * sheet.height, kBackground);
    // Flag 10 comes to column 1 of row 1, at x 12 + 204 = 216 and y 12 + 140 = 152.
    for (int i = 0; i < int(flags.size()); ++i)
        Forge::pastePicture(sheet, flags[i], kGap + i % kColumns * (kFlagWidth + kGap),
                            kGap + i / kColumns * (kFlagHeight + kGap));
    return sheet;
}

int paintAll(const Lab::Arguments& arguments)
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
    const Forge::Place place(".", ".");
    const std::map<int, std::string> sources = Forge::listFlags(place);
    const DB::RowSet teams = DB::SelectSorted("teams", "teamid");
    std::vector<Forge::Picture> flags;
    for (std::size_t row = 0; row < teams.Count(); ++row)
    {
        const int team = teams.GetIntByName(row, "teamid");
        // A missing flag ends the run by an exception, before any sheet is written.
        if (!sources.contains(team))
            throw Forge::Error("team " + std::to_string(team) + " has no flag in content/flags");
        flags.push_back(
            Forge::paintSource(place, sources.at(team), Forge::PictureSize{kFlagWidth, kFlagHeight}));
        // The top byte is alpha, so one pixel that is not fully opaque is enough to fail.
        if (std::ranges::any_of(flags.back().pixels, [](std::uint32_t pixel) { return pixel >> 24 != 0xFF; }))
            throw Forge::Error(sources.at(team) + ": a part of the flag is not painted");
        // Flags are added in the order of the teams, so this is the sheet's row, counted from 1:
        // the tenth team, at index 9, is in row 2.
        std::printf("row %zu  %s\n", row / kColumns + 1, sources.at(team).c_str());
    }
    // Without --png the sheet is not even made, and the run succeeds once every flag has been
    // painted.
    return !arguments.has("--png") || Forge::writePicture(makeSheet(flags), arguments.value("--png")) ? 0 : 1;
}

const Lab::Subject kSubject("flags", "paints every team's flag; fails if one is missing or faulty",
                            {{"--png FILE", "writes them as one sheet"}}, paintAll);

} // namespace
