// The lobby's ranking: 250 players in the wanted order, and the player himself above them.

#include "db/texts.h"
#include "gui/screens/online/front_end_state.h"
#include "gui/screens/online/lobby_state.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/timer.h"

namespace GUI
{
namespace
{

using namespace Comm;

constexpr int kRows = 250;

// The state of one query, made anew by begin and dropped with the finished reply. The table and
// the player's own record load side by side under one deadline.
struct Ranking
{
    std::uint32_t deadline = 0;
    std::optional<LobbyUserRecord> own;
    bool isLoaded = false, hasAsked = false; // for the own record
};
std::optional<Ranking> s_ranking;

// Several names may lead to one column, as "streak" and "currentunbeatenstreak" both do. A name
// that is not in the table, or an empty one, gives the order by place.
RankingColumn columnOf(std::string_view name)
{
    constexpr struct
    {
        std::string_view name;
        RankingColumn column;
    } kColumns[] = {{"rank", RankingColumn::place},
                    {"ranking", RankingColumn::place},
                    {"game", RankingColumn::matches},
                    {"win", RankingColumn::wins},
                    {"loss", RankingColumn::losses},
                    {"draw", RankingColumn::draws},
                    {"point", RankingColumn::points},
                    {"goalfor", RankingColumn::goalsFor},
                    {"goalagainst", RankingColumn::goalsAgainst},
                    {"averagegoalfor", RankingColumn::averageGoalsFor},
                    {"averagegoalagainst", RankingColumn::averageGoalsAgainst},
                    {"rankopponent", RankingColumn::opponentsPlace},
                    {"streak", RankingColumn::unbeaten},
                    {"currentunbeatenstreak", RankingColumn::unbeaten}};
    for (const auto& [known, column] : kColumns)
        if (known == name)
            return column;
    return RankingColumn::place;
}

LobbySnapshot& snapshot()
{
    return CommLobby::Get().Snapshot(0);
}

// The row is the index under which the reply's fields are stored; row 0 is the player's own.
void addRow(FeReply& reply, int row, const LobbyUserRecord& record)
{
    constexpr TextId kWon{9151}, kLost{9152}, kDrawn{9153};
    const auto figure = [&](LobbyFigure which) { return record.figure(which); };
    // Averages count only matches that were not broken off. With 20 matches, 5 disconnects and 40
    // goals, 15 are finished and the average is 40 / 15 = 2, as the fraction is lost.
    const int matches = figure(LobbyFigure::matches), left = figure(LobbyFigure::disconnects),
              finished = matches - left;
    // The figure holds a letter's code. Anything but 'L' and 'D' takes the text for wins, also
    // when there is no streak at all.
    const int kind = figure(LobbyFigure::streakKind);
    const auto average = [&](LobbyFigure goals) { return finished < 1 ? 0 : figure(goals) / finished; };
    const std::string streak =
        std::to_string(figure(LobbyFigure::streak)) + std::string(DB::GetLocalizedText(kind == 'L'   ? kLost
                                                                                       : kind == 'D' ? kDrawn
                                                                                                     : kWon));
    FEREPLY_addIndexedString(reply, "name", row, record.persona.empty() ? record.name : record.persona);
    // The position in this reply, unlike "ranking" below, which is the place in the lobby. The
    // player's own row therefore has rank 0 whatever his place is.
    FEREPLY_addIndexedInt(reply, "rank", row, row);
    FEREPLY_addIndexedInt(reply, "ranking", row, figure(LobbyFigure::place));
    FEREPLY_addIndexedInt(reply, "game", row, matches);
    // Multiplied before dividing, since whole numbers would otherwise give 0: 3 of 20 are 300 / 20
    // = 15 percent. Without matches the share is 0.
    FEREPLY_addIndexedInt(reply, "disconnect", row, matches > 0 ? left * 100 / matches : 0);
    FEREPLY_addIndexedInt(reply, "win", row, figure(LobbyFigure::wins));
    FEREPLY_addIndexedInt(reply, "loss", row, figure(LobbyFigure::losses));
    FEREPLY_addIndexedInt(reply, "draw", row, figure(LobbyFigure::draws));
    FEREPLY_addIndexedInt(reply, "point", row, figure(LobbyFigure::points));
    FEREPLY_addIndexedString(reply, "streak", row, streak);
    FEREPLY_addIndexedInt(reply, "currentunbeatenstreak", row, figure(LobbyFigure::unbeaten));
    FEREPLY_addIndexedInt(reply, "goalfor", row, figure(LobbyFigure::goalsFor));
    FEREPLY_addIndexedInt(reply, "goalagainst", row, figure(LobbyFigure::goalsAgainst));
    FEREPLY_addIndexedInt(reply, "goaldifferential", row, figure(LobbyFigure::goalDifference));
    FEREPLY_addIndexedInt(reply, "averagegoalagainst", row, average(LobbyFigure::goalsAgainst));
    FEREPLY_addIndexedInt(reply, "averagegoalfor", row, average(LobbyFigure::goalsFor));
    FEREPLY_addIndexedInt(reply, "rankopponent", row, figure(LobbyFigure::opponentsPlace));
}

// Also replaces a query that is still running. The own record and both flags are cleared, so
// everything is fetched again, with full patience.
void begin(RankingColumn column)
{
    PRINT_message("Starting a new query on %d for %d records\n", int(column), kRows);
    snapshot().Request(column, 0, kRows);
    s_ranking = Ranking{.deadline = TIMER_getticks() + kOnlinePatience, .own = {}};
    onlineStage = OnlineStage::waiting;
}

// The session looks for one person at a time, so the question may have to wait.
void lookForSelf()
{
    CommLobby& lobby = CommLobby::Get();
    if (s_ranking->own)
        return;
    // One step for each poll. SearchUser may refuse, which leaves hasAsked false, so the next poll
    // asks again. A search that ends without success clears the flag to the same effect, and only
    // the deadline in answerRanking ends these attempts.
    if (!s_ranking->hasAsked)
        s_ranking->hasAsked =
            lobby.SearchUser(lobby.Persona(), CommLobby::SearchKind::online, kOnlinePatience);
    else if (const SearchResult result = lobby.SearchUserPoll(); result == SearchResult::done)
        s_ranking->own = lobby.FoundUser();
    else if (result != SearchResult::pending)
        s_ranking->hasAsked = false;
}

FeReply answerRanking(const FeArgs& arguments)
{
    CommLobby& lobby = CommLobby::Get();
    if (lobby.ConnectionPoll() != LobbyConnection::connected)
        return ONLINE_replyError("Error_ServerDisconnectP145");
    // The column is read only when a query starts. Later polls may carry another one without
    // effect; sortRanking is the way to change it while loading.
    if (onlineStage == OnlineStage::idle || !s_ranking)
    {
        begin(columnOf(FEARGS_getText(arguments, "column")));
        return {};
    }
    if (ONLINE_isPast(s_ranking->deadline))
        return ONLINE_replyTimeout();
    lookForSelf();
    // Once the table has been seen ready, the snapshot is not asked again while the own record is
    // still on its way.
    s_ranking->isLoaded = s_ranking->isLoaded || snapshot().IsReady();
    // The reply is all or nothing: row 0 needs the own record, so a loaded table waits for it.
    if (!s_ranking->own || !s_ranking->isLoaded)
        return {};
    FeReply reply;
    const int count = snapshot().Count();
    FEREPLY_addInt(reply, "rowNum", count);
    addRow(reply, 0, *s_ranking->own);
    // Rows are shifted by one against the snapshot, because row 0 is taken: row 1 shows entry 0
    // and row 250 entry 249. An entry without a record leaves its row out, though "rowNum" still
    // counts it. The player's own row is not in that count.
    for (int row = 1; row <= count; ++row)
        if (const std::optional<LobbyUserRecord> record = snapshot().Entry(row - 1))
            addRow(reply, row, *record);
    FEREPLY_addInt(reply, "data_ol_stats", 1);
    FEREPLY_addInt(reply, "done", 1);
    // Comes after the rows, which still read the own record. The next request then starts a new
    // query.
    s_ranking.reset();
    onlineStage = OnlineStage::idle;
    return reply;
}

// Another order of the table that is being loaded.
void sortRanking(const FeArgs& arguments)
{
    // Here the column is the enumeration's number, not a name as in answerRanking, so its range is
    // checked before the cast. Without a query under way the command does nothing.
    const int column = FEARGS_getInt(arguments, "column");
    if (s_ranking && column >= 0 && column <= int(RankingColumn::unbeaten))
        begin(RankingColumn(column));
}

const CommandHandler kSort("game_ol_stats", sortRanking);
const DataHandler kRanking("data_ol_stats", answerRanking);

} // namespace
} // namespace GUI
