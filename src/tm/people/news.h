// The news that the competition's menus show: results, injuries and winners.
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
    int subject = 0; // for an injury: the player's id
    int teamId = 0, leagueId = 0;
    System::VornString text;
};

// A list that keeps only its last entries, the oldest first.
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
    void startCompetition(); // removes the winners and the results of the previous competition

    struct Winner
    {
        CompetitionEvent event;
        int competition, stage, teamId;
    };
    void addWinner(CompetitionEvent event, int competition, int stage, int teamId);
    void postResultNews(const Fixture& fixture); // if the fixture hasn't been played, announces it instead
    void postInjuryNews(int playerId, int teamId, const InjuryRoll& injury);

    std::vector<Winner> winners;
    NewsRing<32> generalNews;
    NewsRing<16> injuryNews;
    bool resultNewsOff = false;
    bool statisticsOff = false; // if set, simulated matches have no statistics, only a score
};

} // namespace TM
