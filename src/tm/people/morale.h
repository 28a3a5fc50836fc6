// The morale of the players whom people lead. Events raise or lower it: being picked or left out, results,
// goals, cards, and news from outside. It is kept for each of the last ten matches and makes players better
// or worse on the pitch. Computer teams have none.
#pragma once

#include "shell/requests/reply.h"
#include "tm/script/calendar.h"

#include <array>
#include <optional>

namespace TM
{

inline constexpr int kMostMorale = 30;

// Events with variants for the kind of match. The variant is added when they are recorded.
enum class SquadEvent
{
    started = 1,
    notStarted = 16,
    inSquad = 31,
    notInSquad = 46,
    won = 61,
    lost = 76,
    drew = 91
};
// Events without. Behind `goal` and `assist` follow those for two, three and four or more.
enum MoraleEvent
{
    kMoraleBooked = 106,
    kMoraleSentOff = 107,
    kMoraleGoal = 108,
    kMoraleAssist = 112,
    kMoraleMatchRating = 119, // with the rating added
    kMoraleBadNews = 127,
    kMoraleGoodNews = 137
};

struct MoralePlayer
{
    int playerId = -1;
    int rating = 0, moraleClass = 0; // 0 the best players, who take things hardest, to 3
    int position = 0;
};

// A team that people lead.
struct MoraleTeam
{
    static constexpr std::size_t kPlayers = 45, kMatches = 10;
    using Values = std::array<std::uint8_t, kPlayers>;

    int teamId = 0;
    std::array<MoralePlayer, kPlayers> players;
    int historyLength = 0; // matches held, the oldest first
    std::array<Values, kMatches> morale{},
        events{}; // after each match, and the event that weighed most in it
    std::array<int, kMatches> opponents{};
    std::optional<SeasonDate> lastMatch;

    std::optional<std::size_t> find(int playerId) const;
    int latestMorale(std::size_t player) const { return morale[std::size_t(historyLength - 1)][player]; }
};

class Morale
{
public:
    static constexpr std::size_t kMostTeams = 4;

    static Morale& get();

    void reset();
    void initTeam(int teamId); // with morale drawn at random. A fifth team is left out, with a message
    std::vector<MoraleTeam> teams;
    int newsSeed = 2; // decides which news of the world come true

    // A match of these teams. Without one of ours in it, nothing is recorded until the next.
    void startMatch(int home, int away);
    void addEvent(int playerId, int event);
    void addSquadEvent(int playerId, SquadEvent event, int side); // 0 home, 1 away
    void addResult(int home, int away, int homeGoals, int awayGoals);
    void endMatch(const SeasonDate& date);

    // Returns a player's morale for the match, 0..99; nothing for players of other teams.
    std::optional<int> valueOf(int teamId, int playerId) const;

private:
    struct Recorded
    {
        int event, change;
    };
    struct Side // a team of ours in the present match
    {
        std::size_t team;
        int opponent;
        int place; // 0 home, 1 away
        std::array<std::vector<Recorded>, MoraleTeam::kPlayers> events;
    };
    void record(Side& side, std::size_t player, int event);
    int variantOf(SquadEvent event, int place) const;
    void spreadNews();
    void finish(Side& side, std::array<int, 148>& dominated);

    std::vector<Side> m_sides;
    int m_context = 0; // the kind of match
    std::array<int, 2> m_strength{};
};

inline void initTeamMorale(int teamId)
{
    Morale::get().initTeam(teamId);
}
inline void addMoraleEvent(int playerId, int event)
{
    Morale::get().addEvent(playerId, event);
}
inline void addSquadMoraleEvent(int playerId, SquadEvent event, int side)
{
    Morale::get().addSquadEvent(playerId, event, side);
}
inline std::optional<int> playerMoraleValue(int teamId, int playerId)
{
    return Morale::get().valueOf(teamId, playerId);
}
inline void moraleMatchStart(int home, int away)
{
    Morale::get().startMatch(home, away);
}
inline void resultMorale(int home, int away, int homeGoals, int awayGoals)
{
    Morale::get().addResult(home, away, homeGoals, awayGoals);
}
inline void moraleMatchEnd(const SeasonDate& date)
{
    Morale::get().endMatch(date);
}

// For the menus: a player's last ten matches, and why the morale of a team's players has changed.
void playerMoraleReport(int playerId, FeReply& reply);
void worldEventsReport(int teamId, FeReply& reply);

int moraleChange(int event, int moraleClass);
int moraleTextId(int event); // 0 for events that make no news

} // namespace TM
