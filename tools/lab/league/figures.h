// The figures of a league and the bands that they must lie in, which bands.txt lists and explains.
#pragma once

#include "lab/league/counts.h"

#include <map>
#include <set>

namespace Lab
{

struct Expectations
{
    struct Band
    {
        double least = 0, most = 0;
    };
    std::map<std::string, Band> bands; // by the figure's name
    std::set<std::string> unused;      // names of useNames() that may stay at zero

    // Returns nothing, and prints why, if the file is missing or has a faulty line.
    static std::optional<Expectations> read();
};

double sumOf(std::span<const MatchCounts> matches, Count count);
// Returns one count as a share of another, both summed over all matches.
double ratioOf(std::span<const MatchCounts> matches, Count count, Count of = Count::matches);

// Prints each figure with its standard error, the seed of the match that differs most from it, and its band.
// Returns false if one lies outside.
bool printFigures(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches,
                  const Expectations& expectations);
// Prints how to watch each match in which something happened that must not. Returns false if there is one.
bool printFaults(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches);
// Prints how often each thing was used. Returns false if one that should be was not.
bool printUse(std::span<const MatchCounts> matches, const Expectations& expectations);

} // namespace Lab
