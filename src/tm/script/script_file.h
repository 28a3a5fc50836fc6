// Competition scripts: files that describe the groups, rules, qualifiers and dates of competitions, one
// script a competition. People write them as text in content/competitions/; forge compiles them, and the
// season reads them when it is built. A file is checked whole when it is opened.
#pragma once

#include "tm/season/group.h"

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace TM
{

// The bytes of a script. Each of these is followed by its value, except where it says otherwise.
namespace ScriptCode
{
inline constexpr std::uint8_t kEndOfFixtures = 0xFE, kEndOfScript = 0xFF;
// Of the header, which ends where the first group begins.
inline constexpr std::uint8_t kCompetitionKind = 1, kGroupCount = 32,
                              kHeaderTriples = 43; // a count, then triples
// Of a group.
inline constexpr std::uint8_t kGroupNumber = 0, // begins the group
    kStageType = 5, kCompetitionIndex = 6, kStage = 7,
                              kEndOfGroup = 8, // without a value
    kTeamSource = 9,
                              kThreeOptions = 11, // three values
    kTeamCount = 12,
                              kQualifiers =
                                  13, // a count, then as many triples: rank, target group, target slot
    kTieKind = 14,
                              kTieBreaks = 15, // a count, then as many rules
    kRound = 17, kOption = 19, kLegs = 20, kSeedsForAll = 26, kDrawsOrder = 37,
                              kTeamRules =
                                  41, // a count, then as many triples: group of TeamSelect, selection, count
    kTakesSeeds = 42;
inline constexpr std::size_t kFixtureBytes = 8;

// What a file can hold.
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

// The path of a country's file, by CompetitionKind::country; empty when there is none.
std::string competitionFile(int country);

class ScriptFile
{
public:
    // Nothing, with a message that names the file, when it is missing or damaged.
    static std::optional<ScriptFile> open(std::string_view path);
    static std::optional<ScriptFile> read(std::span<const std::byte> file, std::string_view name);

    std::size_t count() const { return m_competitions.size(); }
    // Null, with a message, when the file has no such competition.
    const CompetitionScript* competition(int index) const;

private:
    std::string m_name;
    std::vector<CompetitionScript> m_competitions;
};

} // namespace TM
