// News of the competition: results, injuries, and who has won what.
#pragma once

#include "system/text.h"
#include "tm/people/injuries.h"

#include <array>
#include <vector>

namespace TM
{

struct Fixture;

enum class CompetitionEvent
{
    leagueWon = 6,
    cupWon = 7
};

struct NewsEntry
{
    int subject = 0; // of an injury: the player's id
    int teamId = 0, leagueId = 0;
    System::VornString text;
};

// Keeps the last entries, the oldest first.
template<std::size_t capacity>
struct NewsRing
{
    std::vector<NewsEntry> entries;

    void add(NewsEntry entry)
    {
        if (entries.size() == capacity)
            entries.erase(entries.begin());
        entries.push_back(std::move(entry));
    }
};

class Event
{
public:
    static Event& get();

    void clear();            // everything
    void startCompetition(); // the winners, and the results of the last competition

    struct Winner
    {
        CompetitionEvent event;
        int competition, stage, teamId;
    };
    void addWinner(CompetitionEvent event, int competition, int stage, int teamId);
    void postResultNews(const Fixture& fixture); // a fixture that is still to be played is announced
    void postInjuryNews(int playerId, int teamId, const InjuryRoll& injury);

    std::vector<Winner> winners;
    NewsRing<32> generalNews;
    NewsRing<16> injuryNews;
    bool resultNewsOff = false;
    bool statisticsOff = false; // simulated matches have a score only
};

} // namespace TM
