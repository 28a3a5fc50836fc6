#include "gui/team_sheet/automatic_squad.h"

#include "db/select.h"
#include "gui/team_sheet/stored_team.h"
#include "match/core/player.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "tm/people/ratings.h"

namespace GUI
{

namespace
{

struct SquadPlayer
{
    int id = 0, position = 0;
    std::array<int, 3> preferred{};
    bool available = false;

    bool starts() const { return position < kPositionsOnPitch; }
    bool isInSquad() const
    {
        return starts() || TM::TMFE_positionClass(position) == DB::PositionClass::substitute;
    }
    bool keepsGoal() const { return std::ranges::count(preferred, kKeeperPosition) > 0; }
    bool playsIn(DB::PositionClass place) const
    {
        return std::ranges::count(preferred, place, TM::TMFE_positionClass) > 0;
    }
};

std::vector<SquadPlayer> readPlayers(int teamId)
{
    const DB::RowSet2 rows =
        DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", teamId}}, {"players"}});
    std::vector<SquadPlayer> players;
    for (std::size_t row = 0; row < rows.Count(); ++row)
    {
        const auto number = [&](std::string_view name) { return rows.GetIntByName(row, name); };
        const int id = number("playerid");
        players.push_back(
            {id,
             number("position"),
             {number("preferredposition1"), number("preferredposition2"), number("preferredposition3")},
             LINEUP_isPlayerAvailable(id)});
    }
    return players;
}

// Returns the best available player for this position who isn't needed more elsewhere. The rating there
// counts, as the squad's screen shows it, and among players of similar ratings those who name the position as
// one of theirs come first. Only a goalkeeper can replace a goalkeeper.
SquadPlayer* findReplacement(std::vector<SquadPlayer>& players, const SquadPlayer& leaving, int position)
{
    const bool onBench = LINEUP_isOnBench(position);
    const int place = onBench ? leaving.preferred[0] : position;
    const DB::PositionClass wanted = TM::TMFE_positionClass(place);
    const auto worth = [&](const SquadPlayer& player)
    {
        constexpr int kWorthOfExperience = 8; // points of the rating
        return TM::TMFE_playerRatingAtPosition(place, player.id) +
               (player.playsIn(wanted) ? kWorthOfExperience : 0);
    };
    SquadPlayer* chosen = nullptr;
    for (SquadPlayer& player : players)
    {
        const bool isFree = player.available && !player.starts() && !(onBench && player.isInSquad());
        if (!isFree || player.keepsGoal() != (place == kKeeperPosition))
            continue;
        if (!chosen || worth(player) > worth(*chosen))
            chosen = &player;
    }
    return chosen;
}

void replace(std::vector<SquadPlayer>& players, SquadPlayer& leaving, int newPosition)
{
    const int position = std::exchange(leaving.position, newPosition);
    SquadPlayer* const coming = findReplacement(players, leaving, position);
    if (!coming)
        return;
    if (coming->isInSquad()) // his old place on the bench is now free
        replace(players, *coming, position);
    coming->position = position;
}

// Gives one player who has lost his place, and is available again, that of the starter over whom he has the
// greatest advantage there. Returns false if nobody is better than a starter.
bool bringBackBest(std::vector<SquadPlayer>& players)
{
    SquadPlayer *coming = nullptr, *leaving = nullptr;
    int greatestAdvantage = 0;
    for (SquadPlayer& recovered : players)
    {
        if (recovered.position != kLostPlacePosition || !recovered.available)
            continue;
        for (SquadPlayer& starter : players)
        {
            if (!starter.starts() || recovered.keepsGoal() != (starter.position == kKeeperPosition))
                continue;
            const int advantage = TM::TMFE_playerRatingAtPosition(starter.position, recovered.id) -
                                  TM::TMFE_playerRatingAtPosition(starter.position, starter.id);
            if (advantage <= greatestAdvantage)
                continue;
            greatestAdvantage = advantage;
            coming = &recovered;
            leaving = &starter;
        }
    }
    if (coming)
        coming->position = std::exchange(leaving->position, kReservePosition);
    return coming;
}

// Lets `rearrange` change the players' positions, and stores those that are new.
void changePositions(int teamId, const auto& rearrange)
{
    std::vector<SquadPlayer> players = readPlayers(teamId);
    const std::vector<SquadPlayer> before = players;
    rearrange(players);
    for (std::size_t i = 0; i < players.size(); ++i)
        if (players[i].position != before[i].position)
            FE_storePosition(teamId, players[i].id, players[i].position);
}

} // namespace

void TMFE_autoSelectSquad(int teamId)
{
    changePositions(teamId,
                    [](std::vector<SquadPlayer>& players)
                    {
                        for (SquadPlayer& player : players)
                            if (player.isInSquad() && !player.available)
                                replace(players, player, kLostPlacePosition);
                    });
}

void TMFE_bringBackRecovered(int teamId)
{
    changePositions(teamId,
                    [](std::vector<SquadPlayer>& players)
                    {
                        while (bringBackBest(players))
                            ;
                    });
}

} // namespace GUI
