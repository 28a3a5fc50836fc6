// The morale of the players in teams that people lead. It rises and falls with events: being selected or left
// out, results, goals, cards, and news from outside. The values of the last ten matches are kept. Morale
// influences how well a player plays. Computer teams have none.
#pragma once

#include "shell/requests/reply.h"
#include "tm/script/calendar.h"

#include <array>
#include <optional>

namespace TM
{

inline constexpr int kMostMorale = 30;

// Events that have a variant for each kind of match. The number of the variant is added when they are
// recorded.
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
// Events without variants. `goal` and `assist` are followed by those for two, for three, and for four or
// more.
enum MoraleEvent
{
    kMoraleBooked = 106,
    kMoraleSentOff = 107,
    kMoraleGoal = 108,
    kMoraleAssist = 112,
    kMoraleMatchRating = 119, // the match rating is added to this
    kMoraleBadNews = 127,
    kMoraleGoodNews = 137
};

struct MoralePlayer
{
    int playerId = -1;
    int rating = 0, moraleClass = 0; // 0 for the best players, who react most strongly, to 3
    int position = 0;
};

// A team that people lead.
struct MoraleTeam
{
    static constexpr std::size_t kPlayers = 45, kMatches = 10;
    using Values = std::array<std::uint8_t, kPlayers>;

    int teamId = 0;
    std::array<MoralePlayer, kPlayers> players;
    int historyLength = 0; // number of matches kept; the oldest is the first
    std::array<Values, kMatches> morale{},
        events{}; // for each player and match, the event that influenced his morale most
    std::array<int, kMatches> opponents{};
    std::optional<SeasonDate> lastMatch;

    std::optional<std::size_t> find(int playerId) const;
    int latestMorale(std::size_t player) const { return morale[historyLength - 1][player]; }
};

class Morale
{
public:
    static constexpr std::size_t kMostTeams = 4;

    static Morale& get();

    void reset();
    void initTeam(int teamId); // draws the players' initial morale; a fifth team is ignored, with a message
    std::vector<MoraleTeam> teams;
    int newsSeed = 2; // decides which news from outside are drawn

    // Begins to record events for the match of these teams. If people lead neither of them, nothing is
    // recorded until the next call.
    void startMatch(int home, int away);
    void addEvent(int playerId, int event); // a MoraleEvent, or a SquadEvent with its variant added
    void addSquadEvent(int playerId, SquadEvent event, int side); // 0 home, 1 away
    void addResult(int home, int away, int homeGoals, int awayGoals);
    void endMatch(const SeasonDate& date);

    // Returns a player's morale for the match, 0 to 99; nothing if his team has no morale.
    std::optional<int> valueOf(int teamId, int playerId) const;

private:
    struct Recorded
    {
        int event, change;
    };
    struct Side // a team with morale that plays the present match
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
    int m_context = 0; // MatchType of the present match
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

// Replies to the menus with a player's morale in the last ten matches, or with the reasons why the morale of
// a team's players has changed.
void playerMoraleReport(int playerId, FeReply& reply);
void worldEventsReport(int teamId, FeReply& reply);

int moraleChange(int event, int moraleClass);
int moraleTextId(int event); // 0 if the event isn't reported

} // namespace TM
