// Who has played how well. Both players report each match that the lobby has arranged; what they agree on, or
// what one of them reports alone, changes their records.
#pragma once

#include "server/store.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Server
{

// What the reports of a match come to.
enum class Verdict
{
    friendly,      // not played for the ranking
    score,         // the goals count
    hostLeft,      // who has left loses
    guestLeft,     //
    lineCut,       // each says that the other has left
    contradictory, // nothing counts
};
Verdict judgeMatch(const std::optional<MatchReport>& byHost, const std::optional<MatchReport>& byGuest);

// What a match changes. The records come with their present places, and 0 for players without one.
void countMatch(Verdict verdict, const std::array<int, 2>& goals, PlayerRecord& host, PlayerRecord& guest,
                int playersWithPlace);

// The record as clients read it: sixteen hexadecimal numbers.
std::string recordText(const PlayerRecord& record);

class Ranking
{
public:
    // The other player has so many seconds to report a match, too.
    Ranking(Store& store, int patience) : m_store(store), m_patience(patience) {}

    // Returns the two players if the match has now been decided, and nobody if not. Returns nothing if the
    // account has no such match to report.
    std::optional<std::vector<std::string>> report(std::int64_t account, std::string_view key,
                                                   const MatchReport& report);
    // Decides the matches for which nobody else has reported in time, and returns their players.
    std::vector<std::string> decideDue();

    // Null for a player who has no match that counts.
    const PlayerRecord* find(std::string_view persona);
    // Returns this number of rows, beginning with row `start`. `column` is the client's number for the sort
    // column; unknown numbers sort by place.
    std::vector<const PlayerRecord*> rows(int column, std::size_t start, std::size_t count);

    void forget() { m_isLoaded = false; } // the store has changed by itself

private:
    void load();
    void decide(const ReportedMatch& match, std::vector<std::string>& players);

    Store& m_store;
    const int m_patience;
    bool m_isLoaded = false;
    std::vector<PlayerRecord> m_records; // the best first
};

} // namespace Server
