/*
 * Keeps a history of the players' morale and extends it after each match. initTeam() gives a team
 * its starting values, and startMatch() opens a match for those teams that have morale. Events are
 * then collected in m_sides together with their changes, while the history stays as it is.
 * endMatch() adds them up, writes the next history entry and closes the match. Events only count
 * between startMatch() and endMatch(), since there are no sides at other times.
 */
#include "tm/people/morale.h"

#include "db/names.h"
#include "db/select.h"
#include "db/texts.h"
#include "system/print.h"
#include "tm/control/random.h"
#include "tm/people/ratings.h"
#include "tm/season/match_type.h"

namespace TM
{

// Returns 0 to limit - 1. The limit must not be 0, because it is a divisor.
static int drawWorld(int limit)
{
    return int(Random::get().next(RandomStream::world) % std::uint32_t(limit));
}

// Places without a player have no positive ID, so searching for 0 must not return one of them.
std::optional<std::size_t> MoraleTeam::find(int playerId) const
{
    const auto player = std::ranges::find(players, playerId, &MoralePlayer::playerId);
    if (playerId <= 0 || player == players.end())
        return {};
    return std::size_t(player - players.begin());
}

Morale& Morale::get()
{
    static Morale morale;
    return morale;
}

// Replaces the whole object, which also discards the history and a match in progress.
void Morale::reset()
{
    *this = {};
}

// Of 100 players, about 10 get 5 to 10, 72 get 11 to 19, and 18 get 21 to 25. The value 20 is
// never drawn.
static int drawStartingMorale()
{
    if (drawWorld(100) < 10)
        return 5 + drawWorld(6);
    return drawWorld(100) < 80 ? 11 + drawWorld(9) : 21 + drawWorld(5);
}

// Class 0 is for the best players. record() passes it to moraleChange() together with the event.
static int moraleClassOf(int rating)
{
    return rating >= 90 ? 0 : rating >= 80 ? 1 : rating >= 50 ? 2 : 3;
}

// Sets the morale that the database prescribes for the beginning of a competition. From the players who are
// marked as candidates for good news, two are drawn.
static constexpr int kCandidateText = TextId{12260}.id, kCandidateMorale = 23;
// Overwrites values in the first history entry, so the team's players and their drawn morale must
// be there already. Ordinary news applies at once, while candidates are collected until all rows
// are read.
static void applyStartingNews(MoraleTeam& team)
{
    constexpr int happyCandidates = 2;
    constexpr std::size_t mostCandidates = 9;
    std::vector<std::size_t> candidates;
    const DB::RowSet news = DB::Select("morale_init_events", {"teamid", team.teamId});
    for (std::size_t row = 0; row < news.Count(); row++)
    {
        const auto player = team.find(news.GetIntByName(row, "playerid"));
        const int morale = news.GetIntByName(row, "morale");
        // Rows for unknown players, or with a morale of -1, leave the drawn value as it is.
        if (!player || morale == -1)
            continue;
        if (news.GetIntByName(row, "stringid") != kCandidateText)
            team.morale[0][*player] = std::uint8_t(std::clamp(morale, 0, kMostMorale));
        else if (candidates.size() < mostCandidates)
            candidates.push_back(*player);
    }
    for (int i = 0; i < happyCandidates && !candidates.empty(); i++)
    {
        std::size_t& drawn = candidates[drawWorld(int(candidates.size()))];
        team.morale[0][drawn] = kCandidateMorale;
        // Moves the last candidate into the gap, so that the same entry isn't drawn again. The
        // morale has to be written before this, because `drawn` is a reference and now names
        // another player.
        drawn = candidates.back();
        candidates.pop_back();
    }
}

// Call it once for each team, as it doesn't look for an earlier entry. A team beyond the limit
// gets no entry, and events for its players are then ignored.
void Morale::initTeam(int teamId)
{
    if (teams.size() == kMostTeams)
    {
        PRINT_message("Morale - team %d has none: %zu teams have already\n", teamId, kMostTeams);
        return;
    }
    MoraleTeam& team = teams.emplace_back();
    team.teamId = teamId;
    team.historyLength = 1;
    // Fills every place, including those that remain without a player.
    for (std::uint8_t& morale : team.morale[0])
        morale = std::uint8_t(drawStartingMorale());
    const DB::RowSet links = DB::Select("teamplayerlinks", {"teamid", teamId});
    if (links.Count() > team.players.size())
        PRINT_message("Morale - only %zu of the %zu players of team %d have one\n", team.players.size(),
                      links.Count(), teamId);
    for (std::size_t i = 0; i < std::min(links.Count(), team.players.size()); i++)
    {
        const int id = links.GetIntByName(i, "playerid");
        const PlayerRating rating = TMFE_playerOverallRating(id);
        team.players[i] = {id, rating.overall, moraleClassOf(rating.overall), int(rating.preferred)};
    }
    applyStartingNews(team);
}

// Discards a match that wasn't ended. Only teams added by initTeam() become sides, so there may be
// just one, or none, in which case no events are recorded.
void Morale::startMatch(int home, int away)
{
    m_sides.clear();
    for (std::size_t i = 0; i < teams.size(); i++)
        if (const int id = teams[i].teamId; id == home || id == away)
            m_sides.push_back({i, id == home ? away : home, id == home ? 0 : 1});
    if (m_sides.empty())
        return;
    m_context = int(TMFE_currentMatchType());
    const auto strength = [](int id) {
        return DB::Select("teams", {"teamid", id}).GetFirstIntByName("overallskill");
    };
    m_strength = {strength(home), strength(away)};
}

// The change is fixed at the moment of recording. From the eleventh event of a player on, events
// are dropped and don't count towards his morale either.
void Morale::record(Side& side, std::size_t player, int event)
{
    constexpr std::size_t mostEvents = 10;
    if (side.events[player].size() < mostEvents)
        side.events[player].push_back(
            {event, moraleChange(event, teams[side.team].players[player].moraleClass)});
}

// Stops at the first side that has the player. An unknown player is ignored.
void Morale::addEvent(int playerId, int event)
{
    for (Side& side : m_sides)
        if (const auto player = teams[side.team].find(playerId))
            return record(side, *player, event);
}

// Returns the event's variant. In a friendly it depends on the difference between the teams' strengths,
// otherwise on the kind of match.
int Morale::variantOf(SquadEvent event, int place) const
{
    constexpr int equalStrength = 12, mostDifference = 2;
    const auto type = MatchType(m_context);
    if (type != MatchType::friendly && type != MatchType::openFriendly)
        return int(event) + 1 + m_context;
    // Positive if the opponent is stronger. Strengths of 70 against 75 give 5, which is limited to
    // 2, so the variant is event + 14. Equal teams give event + 12.
    const int difference = m_strength[1 - place] - m_strength[place];
    return int(event) + equalStrength + std::clamp(difference, -mostDifference, mostDifference);
}

void Morale::addSquadEvent(int playerId, SquadEvent event, int place)
{
    // Without a match in progress the variant is 0 and fails the test. A negative match type fails
    // too, since -1 would only give the event's own number.
    if (const int variant = m_sides.empty() ? 0 : variantOf(event, place); variant > int(event))
        addEvent(playerId, variant);
}

// Must follow the squad events: a player counts as being in the squad only if a variant of that
// event has been recorded for him. Otherwise he gets the two events for absence and none for the
// result.
void Morale::addResult(int home, int away, int homeGoals, int awayGoals)
{
    for (Side& side : m_sides)
    {
        const MoraleTeam& team = teams[side.team];
        if (team.teamId != home && team.teamId != away)
            continue;
        const int lead = team.teamId == home ? homeGoals - awayGoals : awayGoals - homeGoals;
        for (std::size_t i = 0; i < team.players.size(); i++)
        {
            if (team.players[i].playerId <= 0)
                continue;
            const bool inSquad = std::ranges::any_of(
                side.events[i], [](const Recorded& one)
                { return one.event > int(SquadEvent::inSquad) && one.event < int(SquadEvent::notInSquad); });
            const auto add = [&](SquadEvent event)
            {
                if (const int variant = variantOf(event, side.place); variant > int(event))
                    record(side, i, variant);
            };
            if (inSquad)
                add(lead > 0 ? SquadEvent::won : lead < 0 ? SquadEvent::lost : SquadEvent::drew);
            else
            {
                add(SquadEvent::notStarted);
                add(SquadEvent::notInSquad);
            }
        }
    }
}

// Draws good and bad news from outside the competition, each for one player.
void Morale::spreadNews()
{
    constexpr int chance = 51, knockoutVariants = 5, variants = 10;
    const auto type = TMFE_currentMatchType();
    const bool finals = type >= MatchType::finalGroup && type <= MatchType::final;
    std::optional<int> told;
    for (const int news : {int(kMoraleGoodNews), int(kMoraleBadNews)})
    {
        // Good and bad news are drawn separately, each with a chance of 51 per cent.
        if (drawWorld(100) >= chance)
            continue;
        const int player = drawWorld(int(MoraleTeam::kPlayers));
        const int event = news + drawWorld(finals ? knockoutVariants : variants);
        // Only the first side gets news, and endMatch() makes sure that there is one. The player
        // drawn for the good news can't get the bad news as well, and a draw that hits an empty
        // place is lost.
        if (player != told && teams[m_sides[0].team].players[player].playerId > 0)
            record(m_sides[0], std::size_t(player), event);
        told = player;
    }
}

// Changes are smaller near the ends of the scale.
static int dampChange(int morale, int change)
{
    // Only changes towards the near end are reduced: at 4, a change of -8 becomes -1, but 8 stays
    // 8. At 22, a change of 6 becomes 2. The division drops fractions, so at 4 a change of -3 has
    // no effect.
    if (change < 0)
        return morale < 5 ? std::max(change / 4, -1) : morale < 10 ? std::max(change / 2, -2) : change;
    return morale > 25 ? std::min(change / 4, 1) : morale > 20 ? std::min(change / 2, 2) : change;
}

// Adds one history entry with the new morale, the event that explains it and the opponent. At a
// morale of 15, changes of 3 and -5 add up to -2, so the entry holds 13 and the event that gave
// -5.
void Morale::finish(Side& side, std::array<int, 148>& dominated)
{
    // Number of players in a team whose morale may be explained by the same event.
    constexpr int mostAlike = 3;
    MoraleTeam& team = teams[side.team];
    // When the history is full, the oldest entry moves to the end and is overwritten there. The
    // three lists must rotate together, as they share their index.
    if (team.historyLength == int(MoraleTeam::kMatches))
    {
        std::ranges::rotate(team.morale, team.morale.begin() + 1);
        std::ranges::rotate(team.events, team.events.begin() + 1);
        std::ranges::rotate(team.opponents, team.opponents.begin() + 1);
        team.historyLength--;
    }
    const auto entry = std::size_t(team.historyLength);
    for (std::size_t i = 0; i < team.players.size(); i++)
    {
        const int before = team.latestMorale(i);
        int sum = before;
        Recorded best{0, 0}, worst{0, 0};
        for (const Recorded& one : side.events[i])
        {
            sum += one.change;
            // The change still counts in the sum, but the event no longer serves as an
            // explanation. endMatch() passes the same counts for both sides, so those of the first
            // side carry over to the second.
            if (dominated[std::size_t(one.event)] >= mostAlike)
                continue;
            if (one.change > best.change)
                best = one;
            if (one.change < worst.change)
                worst = one;
        }
        const int change = sum - before;
        // The explanation has to match the direction of the total change. It is event 0 if no
        // recorded event qualifies.
        const int dominant = change < 0 ? worst.event : best.event;
        team.morale[entry][i] = std::uint8_t(std::clamp(before + dampChange(before, change), 0, kMostMorale));
        team.events[entry][i] = std::uint8_t(dominant);
        dominated[dominant]++;
    }
    team.opponents[entry] = side.opponent;
    team.historyLength++;
}

// The news must come before finish(), which reads the events, to count in this match. With the
// sides cleared, a second call does nothing.
void Morale::endMatch(const SeasonDate& date)
{
    if (m_sides.empty())
        return;
    newsSeed = 2 + drawWorld(20);
    spreadNews();
    std::array<int, 148> dominated{};
    for (Side& side : m_sides)
    {
        teams[side.team].lastMatch = date;
        finish(side, dominated);
    }
    m_sides.clear();
}

// During a match the recorded changes count in full, whereas finish() reduces their sum near the
// ends of the scale. The value can therefore shift when the match ends.
std::optional<int> Morale::valueOf(int teamId, int playerId) const
{
    constexpr int highest = 99;
    const auto team = std::ranges::find(teams, teamId, &MoraleTeam::teamId);
    const auto player = team == teams.end() ? std::nullopt : team->find(playerId);
    if (!player)
        return {};
    int value = team->latestMorale(*player);
    for (const Side& side : m_sides)
        if (&teams[side.team] == &*team)
            for (const Recorded& one : side.events[*player])
                value += one.change;
    return std::clamp(value * 100 / kMostMorale, 0, highest);
}

} // namespace TM
