// Plays a competition through without a screen, as the menus and the match would.
#pragma once

#include "tm/season/season.h"

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace Lab
{

enum class UserMatches
{
    simulated,
    secondLegsPlayed, // on the pitch, those of the followed team
    played            // on the pitch, between two computer teams
};

// What the season doesn't keep of a match on the pitch.
struct PitchResult
{
    std::array<int, 2> afterNinetyMinutes{}; // the goals of each side
    bool extraTime = false;                  // or penalties
};

// A match of the team that is followed.
struct FollowedMatch
{
    TM::FixtureInfo fixture;            // with its result
    std::vector<std::string> missing;   // who could not play, and why
    std::optional<PitchResult> onPitch; // unless it was simulated
};

class CompetitionRun
{
public:
    // Loads settings and database anew; the seed decides everything that is left to chance.
    CompetitionRun(std::uint32_t seed, const std::vector<std::string>& settings);
    ~CompetitionRun(); // ends the competition

    // Plays the competition that has started to its end, the rest of it too when its user is out.
    void play(int team, UserMatches how);
    const std::vector<FollowedMatch>& matches() const { return m_matches; }

    // If set, they are called before and after each fixture that is simulated.
    std::function<void(const TM::Fixture&)> before, after;

private:
    void playUserMatch(const TM::FixtureInfo& next, int team, UserMatches how);
    void simulateNext();
    bool reachUserMatch(TM::FixtureInfo& next);

    std::vector<std::string> m_settings;
    std::vector<FollowedMatch> m_matches;
};

TM::Season& season(); // of the competition that runs

// Plays the next match, on the game's own way out of the menus and back.
PitchResult playOnPitch();

} // namespace Lab
