#include "tm/control/season_file.h"

#include "save/options.h"
#include "save/saved_files.h"
#include "shell/moments.h"
#include "system/stamp.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/quor.h"

namespace TM
{

void openSeasonFile(CompetitionMode mode, std::string_view name)
{
    GUI::GuioStatus& files = GUI::GuioStatus::Get();
    if (const GUI::SaveFileEntry* const open = files.FindLastSeason())
        return files.UpdateEntry(open->id, System::VornString::toWide(name), false);
    const SaveType type = mode == CompetitionMode::career ? SaveType::career : SaveType::tournament;
    files.AddEntryUtf8(type, {}, name, TIME_stamp());
}

void closeSeasonFile()
{
    for (const SaveType type : {SaveType::career, SaveType::tournament})
        GUI::GuioStatus::Get().RemoveType(type);
}

void noteSeasonChange()
{
    GUI::GUIO::Get().ClearSeasonFlags();
}

void noteChangesOfMatch()
{
    GUI::GuioStatus::Get().MarkChanged(SaveType::profile);
    noteSeasonChange();
    GUI::GUIO::Get().backFromMatch = true;
}

// Saves the competition after a match, before any menu can read the saved file.
static const ShellStep kSaveMatch(FrontEndEntry::saves, "save what the match has changed",
                                  []
                                  {
                                      if (GUI::GUIO::Get().backFromMatch)
                                          GUI::GUIO::Get().SaveChanges();
                                  });

// Starts a championship for tests of the saved file. Careers use one, too, since both are saved in the same
// way.
static void makeSampleSeason(CompetitionMode mode)
{
    constexpr int kSampleTeam = 1354;
    CompetitionControl::get().end();
    if (mode == CompetitionMode::career)
        openSeasonFile(mode, "career");
    Quor::get().setUserTeams(std::array{kSampleTeam});
    Quor::get().start();
}

static SaveFormat seasonFormat(SaveType type, std::string_view fileStem)
{
    return {
        .type = type,
        .fileStem = fileStem,
        .onlyOneOpen = true,
        .pack = [](const GUI::SaveFileEntry&) { return saveSeason(); },
        .load = [](const GUI::SaveFileEntry& entry, std::span<const std::byte> content)
        { return loadSeason(content, entry.fileName); },
        .print = [](std::span<const std::byte> content) { return describeSeason(content); },
        .makeSample = [type]
        { makeSampleSeason(type == SaveType::career ? CompetitionMode::career : CompetitionMode::quor); }};
}

static const ShellStep kTakeOptions(StartUp::savedFiles, "competition's options",
                                    []
                                    {
                                        gStoreMatchOptions = []
                                        {
                                            if (CompetitionControl::get().hasSeason())
                                                // Marks the competition for saving, which stores its state at
                                                // that time.
                                                noteSeasonChange();
                                        };
                                    });
static const SavedKind kTournaments(seasonFormat(SaveType::tournament, "tournament"));
static const SavedKind kCareers(seasonFormat(SaveType::career, "career"));

} // namespace TM
