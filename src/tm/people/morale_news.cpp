// Answers the menus' requests about morale.

#include "db/names.h"
#include "db/select.h"
#include "db/texts.h"
#include "shell/requests/handlers.h"
#include "tm/control/control.h"
#include "tm/people/morale.h"
#include "tm/season/season.h"

namespace TM
{

namespace
{

constexpr TextId kNothing{4017}, kHappier{12380}, kSadder{12381};
// Marks a missing text or morale in the rows of news. It is tested before an id or a morale value
// is used.
constexpr int kNoValue = -1;

// Returns the text for the effect of a news item that sets a player's morale to this value.
TextId effectOf(int morale)
{
    // Also the lowest value of the middle band in bandOf(). The new value alone decides, not the
    // player's morale before: 12 counts as happier, 11 as sadder.
    constexpr int kGoodMorale = 12;
    return morale == kNoValue ? kNothing : morale >= kGoodMorale ? kHappier : kSadder;
}

// An id below -1 is a negated text id, for news that isn't about a single player: -4017 shows text
// 4017. An id without a player's record, -1 for example, shows kNothing.
System::VornString playerName(int playerId)
{
    if (playerId < -1)
        return DB::GetLocalizedText({-playerId});
    const auto player = DB::FindRecord("players", "playerid", playerId);
    return player ? FE_playerDisplayName(*player) : DB::GetLocalizedText(kNothing);
}

// Writes each item to the reply at once and keeps only the ids, which give the next index and tell
// who is already listed. end() must come last, because it writes the final count.
class NewsList
{
public:
    explicit NewsList(FeReply& reply) : m_reply(reply) {}

    bool isFull() const { return m_players.size() == 8; }
    std::size_t size() const { return m_players.size(); }
    bool lists(int playerId) const { return std::ranges::count(m_players, playerId) > 0; }
    // Doesn't check for room or duplicates; callers ask isFull(), size() or lists() first.
    void add(int playerId, std::string_view event, TextId morale)
    {
        const int i = int(m_players.size());
        FEREPLY_addIndexedString(m_reply, "playername", i, playerName(playerId));
        FEREPLY_addIndexedString(m_reply, "event", i, event);
        FEREPLY_addIndexedString(m_reply, "newmorale", i, DB::GetLocalizedText(morale));
        FEREPLY_addIndexedInt(m_reply, "change", i,
                              morale.id == kHappier.id  ? 1
                              : morale.id == kSadder.id ? -1
                                                        : 0);
        FEREPLY_addIndexedInt(m_reply, "playerid", i, std::max(playerId, 0)); // 0 for the whole squad
        // Keeps the id as it was given, not the 0 that the reply may hold, so that lists()
        // compares real ids.
        m_players.push_back(playerId);
    }
    void end() { FEREPLY_addInt(m_reply, "numplayers", std::int32_t(m_players.size())); }

private:
    FeReply& m_reply;
    std::vector<int> m_players;
};

System::VornString textOf(int id)
{
    return DB::GetLocalizedText(id == kNoValue ? kNothing : TextId{id});
}

// The news at the beginning of a competition, before the first match.
void addStartingNews(const MoraleTeam& team, NewsList& list)
{
    // An item with this text is shown only if the player is in the team and his initial morale is
    // exactly 23. Other items are shown without that check.
    constexpr int candidateText = TextId{12260}.id, candidateMorale = 23;
    const DB::RowSet news = DB::Select("morale_init_events", {"teamid", team.teamId});
    for (std::size_t row = 0; row < news.Count() && !list.isFull(); row++)
    {
        const int id = news.GetIntByName(row, "playerid"), text = news.GetIntByName(row, "stringid");
        const auto player = team.find(id);
        if (text == candidateText && (!player || team.morale[0][*player] != candidateMorale))
            continue;
        list.add(id, textOf(text), effectOf(news.GetIntByName(row, "morale")));
    }
}

// The month is lowered by 1 because SeasonDate counts months from 0.
int dayOfRow(const DB::RowSet& rows, std::size_t row, std::string_view day, std::string_view month,
             std::string_view year)
{
    return dayNumber(
        {rows.GetIntByName(row, day), rows.GetIntByName(row, month) - 1, rows.GetIntByName(row, year)});
}

// Adds news from outside, which also set the morale of the players concerned.
void addWorldEvents(MoraleTeam& team, NewsList& list)
{
    constexpr std::size_t most = 2;
    const Season* const season = CompetitionControl::get().season();
    if (!season)
        return;
    // Before the first match -1 stands for the last one, so news that started on day 0 or later
    // counts as new.
    const int today = dayNumber(season->today()), last = team.lastMatch ? dayNumber(*team.lastMatch) : -1;
    // At least 1, since the seed is a divisor below.
    const int seed = std::max(Morale::get().newsSeed, 1);
    const DB::RowSet news = DB::Select("morale_world_events", {"teamid", team.teamId});
    const std::size_t before = list.size();
    for (std::size_t row = 0; row < news.Count() && !list.isFull() && list.size() < before + most; row++)
    {
        const int start = dayOfRow(news, row, "startday", "startmonth", "statrtyear"),
                  end = dayOfRow(news, row, "endday", "endmonth", "endyear");
        const int id = news.GetIntByName(row, "playerid"), morale = news.GetIntByName(row, "morale");
        // An item must have started after the last match and not later than today; its end day is
        // already too late. The seed then drops about half of the players: with 2, id 10 is
        // skipped and id 11 kept, with 1 nobody is skipped. Nothing random is involved, so
        // repeated requests pick the same items.
        if (start <= last || start > today || today >= end || id % seed < seed / 2)
            continue;
        // Sets the value instead of adding to it, so asking for the report again doesn't raise or
        // lower it further. The limits also keep it within a std::uint8_t. At least one match must
        // be in the history.
        if (const auto player = team.find(id); player && morale != kNoValue)
            team.morale[team.historyLength - 1][*player] = std::uint8_t(std::clamp(morale, 0, kMostMorale));
        list.add(id, textOf(news.GetIntByName(row, "stringid")), effectOf(morale));
    }
}

// Band 0 is the best mood, 25 and above; 21 to 24 is 1, 12 to 20 is 2, 4 to 11 is 3, and the rest
// is 4.
int bandOf(int morale)
{
    return morale >= 25 ? 0 : morale > 20 ? 1 : morale > 11 ? 2 : morale > 3 ? 3 : 4;
}

// The caller must have made sure that the event has a text, because the id is formatted without a
// check.
void addChange(const MoraleTeam& team, std::size_t player, NewsList& list)
{
    constexpr int teamTexts = 30000001, textsPerTeam = 10;
    const auto latest = std::size_t(team.historyLength - 1);
    const int event = team.events[latest][player];
    // The name's text id is computed: team 5 gives 30000001 + 10 * 5 = 30000051.
    const auto opponent = DB::GetLocalizedText({teamTexts + textsPerTeam * team.opponents[latest]});
    const bool worse = moraleChange(event, team.players[player].moraleClass) < 0;
    list.add(team.players[player].playerId,
             FEFMT_lang(TextId{moraleTextId(event)}, std::string_view(opponent)), worse ? kSadder : kHappier);
}

// First the players whose mood has changed, then those with the largest changes of morale.
void addMoraleChanges(const MoraleTeam& team, NewsList& list)
{
    constexpr std::size_t wanted = 5;
    // A change needs two matches to compare, and latest - 1 would be out of range with one.
    if (team.historyLength < 2)
        return;
    const auto latest = std::size_t(team.historyLength - 1);
    const auto hasText = [&](std::size_t player) { return moraleTextId(team.events[latest][player]) != 0; };
    const auto before = [&](std::size_t player) { return int(team.morale[latest - 1][player]); };
    const auto after = [&](std::size_t player) { return int(team.morale[latest][player]); };
    std::vector<std::size_t> others;
    for (std::size_t i = 0; i < team.players.size(); i++)
    {
        // Unused places have the id -1. Players already listed with outside news aren't repeated.
        if (team.players[i].playerId <= 0 || list.lists(team.players[i].playerId))
            continue;
        // A step from 20 to 21 crosses a band and is listed at once, while 13 to 19 stays in its
        // band and waits in `others`, despite being larger.
        if (bandOf(before(i)) != bandOf(after(i)) && !list.isFull() && hasText(i))
            addChange(team, i, list);
        else if (before(i) != after(i) && team.events[latest][i] != 0)
            others.push_back(i);
    }
    // Stable, so players with equal changes stay in the order of the squad.
    std::ranges::stable_sort(others, std::greater(),
                             [&](std::size_t i) { return std::abs(after(i) - before(i)); });
    // The minimum only lets the list shrink. Growing it would append zeros, which are valid
    // indices of the first player.
    others.resize(std::min(others.size(), wanted));
    for (const std::size_t player : others)
        if (list.size() < wanted && hasText(player))
            addChange(team, player, list);
}

} // namespace

void playerMoraleReport(int playerId, FeReply& reply)
{
    // Full morale, 30 of 30, would give 100 and is cut to 99; 15 gives 50.
    constexpr int highest = 99;
    for (const MoraleTeam& team : Morale::get().teams)
        if (const auto player = team.find(playerId))
        {
            // Ten values are written for a player who is found, oldest first, with zeros after the
            // matches kept. For other players nothing is written.
            for (int match = 0; match < int(MoraleTeam::kMatches); match++)
                FEREPLY_addIndexedInt(reply, "playermoral", match,
                                      match < team.historyLength
                                          ? std::min(team.morale[match][*player] * 100 / kMostMorale, highest)
                                          : 0);
            return;
        }
}

void worldEventsReport(int teamId, FeReply& reply)
{
    NewsList list(reply);
    for (MoraleTeam& team : Morale::get().teams)
        if (team.teamId == teamId)
        {
            if (team.historyLength == 1)
                addStartingNews(team, list);
            // This goes before the changes of morale, since it may overwrite the latest values
            // that they compare, and its players are then left out there.
            addWorldEvents(team, list);
            addMoraleChanges(team, list);
            break;
        }
    // Outside the loop, so that a team without morale still gets a count, 0.
    list.end();
}

} // namespace TM
