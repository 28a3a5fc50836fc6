// Profiles in saved files.

#include "save/documents.h"
#include "save/fields.h"
#include "save/saved_files.h"
#include "system/print.h"

namespace
{

constexpr std::uint16_t kProfileVersion = 1;
constexpr std::size_t kLongestFullName = 64;
constexpr std::uint16_t kLastSetPlayChoice = 9;
constexpr std::int32_t kMostCount = 1'000'000'000; // far above what a life of playing gives

template<class Fields>
void listExtreme(Fields& fields, std::string_view name, GUI::ProfileStatistics::Extreme& match)
{
    const std::string prefix(name);
    fields.number(prefix + " team", match.userTeam);
    fields.number(prefix + " opponent", match.otherTeam);
    fields.number(prefix + " goals", match.userGoals, 0, kMostCount);
    fields.number(prefix + " opponent's goals", match.otherGoals, 0, kMostCount);
}

template<class Fields>
void listStatistics(Fields& fields, GUI::ProfileStatistics& statistics)
{
    fields.number("games", statistics.games, 0, kMostCount);
    fields.number("wins", statistics.wins, 0, kMostCount);
    fields.number("draws", statistics.draws, 0, kMostCount);
    fields.number("losses", statistics.losses, 0, kMostCount);
    fields.number("goals", statistics.goalsFor, 0, kMostCount);
    fields.number("goals against", statistics.goalsAgainst, 0, kMostCount);
    listExtreme(fields, "best win:", statistics.bestWin);
    listExtreme(fields, "worst loss:", statistics.worstLoss);
    fields.number("yellow cards", statistics.yellowCards, 0, kMostCount);
    fields.number("red cards", statistics.redCards, 0, kMostCount);
    fields.number("clean sheets", statistics.cleanSheets, 0, kMostCount);
}

template<class Fields>
void listFields(Fields& fields, GUI::UserProfile& profile)
{
    std::uint16_t version = kProfileVersion;
    fields.number("version", version, kProfileVersion, kProfileVersion);
    fields.text("name", profile.name, GUI::UserProfile::kLongestName);
    fields.text("first name", profile.firstName, kLongestFullName);
    fields.text("last name", profile.lastName, kLongestFullName);
    fields.number("last use", profile.lastUse, 0u, std::uint32_t(kMostCount));
    fields.number("supported team", profile.supportedTeam);
    fields.number("supported league", profile.supportedLeague);
    fields.number("seconds played", profile.playSeconds, 0, kMostCount);
    fields.number("challenge points", profile.challengePoints, 0, kMostCount);
    fields.number("controller preset", profile.controllerPreset);
    fields.text("options", profile.options, GUI::UserProfile::kMostOptions);
    listStatistics(fields, profile.statistics);
    for (std::size_t situation = 0; situation < profile.setPlays.size(); ++situation)
        for (std::uint16_t& play : profile.setPlays[situation])
            fields.number("set play in situation " + std::to_string(situation), play, std::uint16_t(0),
                          kLastSetPlayChoice);
    fields.flags("tasks complete", profile.tasksComplete);
    fields.flags("features", profile.features);
    fields.flags("has keys and buttons", {&profile.hasMapping, 1});
    fields.block("keys and buttons", profile.mapping);
}

std::optional<GUI::UserProfile> readProfile(std::span<const std::byte> content)
{
    GUI::UserProfile profile;
    SaveReader fields(content);
    listFields(fields, profile);
    return fields.isComplete() ? std::optional(std::move(profile)) : std::nullopt;
}

std::optional<std::vector<std::byte>> packProfile(const GUI::SaveFileEntry& entry)
{
    GUI::UserProfile* const profile = GUI::ProfileManager::Get().FindById(entry.id);
    if (!profile)
        return std::nullopt;
    SaveWriter fields;
    listFields(fields, *profile);
    return fields.take();
}

bool loadProfile(const GUI::SaveFileEntry& entry, std::span<const std::byte> content)
{
    GUI::ProfileManager& manager = GUI::ProfileManager::Get();
    std::optional<GUI::UserProfile> profile = readProfile(content);
    const GUI::UserProfile* const sameName =
        profile ? manager.FindByName(System::VornString::fromWide(profile->name)) : nullptr;
    if (!profile || (sameName && sameName->id != entry.id))
    {
        PRINT_message("GUI::ProfileManager - %s %s; it is left as it is\n", entry.fileName.c_str(),
                      profile ? "has the name of another profile" : "holds no sound profile");
        return false;
    }
    profile->id = entry.id;
    return manager.Put(std::move(*profile)) != GUI::ProfileManager::kNone;
}

std::string printProfile(std::span<const std::byte> content)
{
    std::optional<GUI::UserProfile> profile = readProfile(content);
    SavePrinter fields;
    if (profile)
        listFields(fields, *profile);
    return fields.result();
}

void makeSampleProfile()
{
    GUI::UserProfile profile;
    profile.SetName("Zoë 1");
    profile.firstName = u"Zoë";
    profile.AddMatchResult({1318, 1354, 4, 1, 2, 0});
    profile.AddMatchResult({1318, 1362, 0, 3, 1, 1});
    profile.setPlays[2][1] = kLastSetPlayChoice;
    profile.tasksComplete[3] = profile.features[8] = 1;
    DOCUMENTS_addProfile(std::move(profile));
}

const SavedKind kProfiles({.type = SaveType::profile,
                           .fileStem = "profile",
                           .pack = packProfile,
                           .load = loadProfile,
                           .print = printProfile,
                           .makeSample = makeSampleProfile});

} // namespace
