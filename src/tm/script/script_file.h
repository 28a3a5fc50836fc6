// Competition scripts: binary files that describe the groups, rules, qualifiers and dates of competitions,
// one script for each competition. Their sources are the texts in content/competitions/, which forge
// compiles. The season reads them when it is built. A file is checked completely when it is opened.
#pragma once

#include "tm/season/group.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace TM
{

// The codes in a script. Each is followed by one value unless the comment says otherwise.
namespace ScriptCode
{
inline constexpr std::uint8_t kEndOfFixtures = 0xFE, kEndOfScript = 0xFF;
// Codes of the header, which ends where the first group begins:
inline constexpr std::uint8_t kCompetitionKind = 1;
inline constexpr std::uint8_t kGroupCount = 32;
inline constexpr std::uint8_t kHeaderTriples = 43; // a count, followed by that many triples
// Codes of a group:
inline constexpr std::uint8_t kGroupNumber = 0; // begins the group
inline constexpr std::uint8_t kStageType = 5;
inline constexpr std::uint8_t kCompetitionIndex = 6;
inline constexpr std::uint8_t kStage = 7;
inline constexpr std::uint8_t kEndOfGroup = 8; // no value
inline constexpr std::uint8_t kTeamSource = 9;
inline constexpr std::uint8_t kThreeOptions = 11; // three values
inline constexpr std::uint8_t kTeamCount = 12;
// A count and that many triples: rank, target group, target slot.
inline constexpr std::uint8_t kQualifiers = 13;
inline constexpr std::uint8_t kTieKind = 14;
inline constexpr std::uint8_t kTieBreaks = 15; // a count, followed by that many rules
inline constexpr std::uint8_t kRound = 17;
inline constexpr std::uint8_t kOption = 19;
inline constexpr std::uint8_t kLegs = 20;
inline constexpr std::uint8_t kSeedsForAll = 26;
inline constexpr std::uint8_t kDrawsOrder = 37;
// A count and that many triples: TeamSelect group, selection, count.
inline constexpr std::uint8_t kTeamRules = 41;
inline constexpr std::uint8_t kTakesSeeds = 42;
inline constexpr std::size_t kFixtureBytes = 8;

// Limits of a file.
inline constexpr std::size_t kMostFileBytes = 32768, kMostScriptBytes = 5003, kFirstOffset = 4;
inline constexpr std::size_t kMostQualifiers = 32, kMostRules = 11, kMostTieBreaks = 11, kMostTriples = 12;
} // namespace ScriptCode

struct ScriptedGroup
{
    SeasonGroup group;
    std::vector<Fixture> fixtures;
};

struct CompetitionScript
{
    CompetitionHeader header;
    std::vector<ScriptedGroup> groups;
};

// Returns the path of a country's file (CompetitionKind::country); empty if there is none.
std::string competitionFile(int country);

class ScriptFile
{
public:
    // Returns nothing, with a message that names the file, if it is missing or damaged.
    static std::optional<ScriptFile> open(std::string_view path);
    static std::optional<ScriptFile> read(std::span<const std::byte> file, std::string_view name);

    // Returns null, with a message, if the file has no such competition.
    const CompetitionScript* competition(int index) const;

private:
    std::string m_name;
    std::vector<CompetitionScript> m_competitions;
};

} // namespace TM
