// The event banks and phrase records of the speech library, read from their files (format.h) into objects.
#pragma once

#include "snd/speech/format.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

struct SpchCondition
{
    std::uint32_t allowed = ~0u;
    std::uint8_t code = 0, link = 0; // SpchCode or an argument's number
};

struct SpchPart
{
    int phrase = 0, argument = 0; // 0 for no argument
    SpchSelection selection = SpchSelection::byId;
    std::vector<SpchCondition> conditions;
};

struct SpchTemplate
{
    int weight = 0, chance = 0;
    std::uint8_t flagMask = 0, flagValue = 0;
    int linkWords = 0;
    std::vector<SpchPart> parts;
};

struct SpchArgumentEntry
{
    int argument = 0, code = 0;
};
struct SpchConditionEntry
{
    int templateIndex = 0, argument = 0, bit = 0;
};

struct SpchEvent
{
    int number = 0, lifetime = 0, priority = 0, mostInARow = 0, chance = 0;
    std::uint8_t flags = 0;
    std::vector<SpchTemplate> templates;
    std::vector<SpchArgumentEntry> arguments;
    std::vector<SpchConditionEntry> conditions;
    std::vector<int> followUps;

    bool has(SpchEventFlag flag) const { return flags & std::uint8_t(flag); }
};

struct SpchBank
{
    std::uint8_t first = 0, second = 0; // the identifier bytes
    int longestLine = 0, lowestPriority = 0;
    std::vector<SpchEvent> events;
    std::vector<std::uint8_t> history;

    // Nothing if the file is damaged; `fault` then says what is wrong.
    static std::optional<SpchBank> read(std::span<const std::byte> file, std::string& fault);
    const SpchEvent* find(int number) const;
};

struct SpchVariant
{
    std::vector<std::uint8_t> values; // its condition bytes, 0..31
    std::uint32_t start = 0, end = 0; // bytes in the host's data
    int recording = 0;                // variants with the same start share theirs
    bool marked = true;               // for partitioned records: whether the seed selects this recording
};

struct SpchPhrase
{
    int id = 0, subId = 0;
    int partitions = 0; // 0: all variants can always be chosen
    std::vector<SpchVariant> variants;
    std::size_t ringSize = 0;
    std::vector<int> recent;                  // the recordings used last, the latest at the end
    std::uint32_t size = 0;                   // of the recordings for one argument value
    std::vector<std::vector<bool>> available; // by argument value, below the limit

    static std::optional<SpchPhrase> read(std::span<const std::byte> record, std::string& fault);
    void use(int variant);
    void mark(std::uint32_t seed); // makes the seed's partition available
};
