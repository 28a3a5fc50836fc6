/*
 * Turns the reports of a match into a verdict, and the verdict into changes of both players'
 * records. report() and decideDue() lead to decide(), which calls judgeMatch() and countMatch(),
 * saves the records and calls forget(). Whoever reads next makes load() fetch and sort the records
 * again, which gives out the places anew. The pointers from find() and rows() lead into m_records,
 * so they hold only until that next load.
 */
#include "server/ranking.h"

#include "server/names.h"
#include "system/print.h"

#include <charconv>
#include <cmath>

namespace Server
{

namespace
{

constexpr int kFirstPoints = 1000;

// Who has left: bit 0 the host, bit 1 the guest.
int leaversOf(const MatchReport& report)
{
    // The result is 0 to 3; 3 means that both have left.
    return int(report.left[0]) | int(report.left[1]) << 1;
}

// Elo's formula: what the first player wins, and the other loses. Their result is 1, 0.5 or 0 for the first.
int pointsFor(double result, int points, int opponentsPoints)
{
    constexpr double kMost = 32, kTenfoldChances = 400;
    // Between equals 0.5 is expected, so a win brings 16 points. With 1000 points against 1400 it
    // is 1/11: a win brings 29, a defeat costs 3.
    const double expected = 1 / (1 + std::pow(10, (opponentsPoints - points) / kTenfoldChances));
    return int(std::lround(kMost * (result - expected)));
}

void countResult(PlayerRecord& player, char result)
{
    ++(result == 'W' ? player.wins : result == 'L' ? player.losses : player.draws);
    // Won, won, lost gives streaks of 1, 2, 1. A draw ends a streak of wins, too, but prolongs
    // `unbeaten`.
    player.streak = player.streakKind == result ? player.streak + 1 : 1;
    player.streakKind = result;
    player.unbeaten = result == 'L' ? 0 : player.unbeaten + 1;
}

char opposite(char result)
{
    return result == 'W' ? 'L' : result == 'L' ? 'W' : result;
}

int perMatch(int total, const PlayerRecord& record)
{
    // In thousandths, so that whole numbers keep averages apart: 5 goals in 2 matches are 2500, 7
    // in 3 are 2333.
    constexpr int kPrecision = 1000;
    return record.matches ? total * kPrecision / record.matches : 0;
}

// What the columns of clients hold, in their order. More comes first.
constexpr int (*kColumns[])(const PlayerRecord&) = {
    [](const PlayerRecord& one) { return -one.place; },
    [](const PlayerRecord& one) { return one.matches; },
    [](const PlayerRecord& one) { return one.wins; },
    [](const PlayerRecord& one) { return one.losses; },
    [](const PlayerRecord& one) { return one.draws; },
    [](const PlayerRecord& one) { return one.points; },
    [](const PlayerRecord& one) { return one.goalsFor; },
    [](const PlayerRecord& one) { return one.goalsAgainst; },
    [](const PlayerRecord& one) { return perMatch(one.goalsFor, one); },
    [](const PlayerRecord& one) { return perMatch(one.goalsAgainst, one); },
    [](const PlayerRecord& one) { return -perMatch(one.opponentsPlaces, one); },
    [](const PlayerRecord& one) { return one.unbeaten; }};

} // namespace

Verdict judgeMatch(const std::optional<MatchReport>& byHost, const std::optional<MatchReport>& byGuest)
{
    constexpr int kNobody = 0, kHost = 1, kGuest = 2;
    // At least one report must be there.
    const MatchReport& known = byHost ? *byHost : *byGuest;
    const int leavers = leaversOf(known);
    if (byHost && byGuest)
    {
        if (byHost->ranked != byGuest->ranked)
            return Verdict::contradictory;
        // Each blames the other. This must come before the next comparison, which would take it
        // for a contradiction.
        if (known.ranked && leavers == kGuest && leaversOf(*byGuest) == kHost)
            return Verdict::lineCut;
        // Goals are compared only if nobody has left; otherwise they don't count anyway.
        if (leavers != leaversOf(*byGuest) || (leavers == kNobody && byHost->goals != byGuest->goals))
            return known.ranked ? Verdict::contradictory : Verdict::friendly;
    }
    if (!known.ranked)
        return Verdict::friendly;
    // A player who reports alone that he himself has left isn't taken at his word. If both say it
    // of him, it counts.
    const bool isAboutItself = !(byHost && byGuest) && leavers == (byHost ? kHost : kGuest);
    if (isAboutItself)
        return Verdict::contradictory;
    // What remains for the last case is that both have left.
    return leavers == kNobody  ? Verdict::score
           : leavers == kHost  ? Verdict::hostLeft
           : leavers == kGuest ? Verdict::guestLeft
                               : Verdict::contradictory;
}

void countMatch(Verdict verdict, const std::array<int, 2>& goals, PlayerRecord& host, PlayerRecord& guest,
                int playersWithPlace)
{
    if (verdict == Verdict::friendly || verdict == Verdict::contradictory)
        return;
    // A player without a place counts as the one after the last: with 40 places, as 41st.
    const auto placeOf = [&](const PlayerRecord& player)
    { return player.place ? player.place : playersWithPlace + 1; };
    host.opponentsPlaces += placeOf(guest);
    guest.opponentsPlaces += placeOf(host);
    ++host.matches;
    ++guest.matches;
    host.disconnects += verdict == Verdict::hostLeft || verdict == Verdict::lineCut;
    guest.disconnects += verdict == Verdict::guestLeft || verdict == Verdict::lineCut;
    // A cut line counts as a match and a disconnect for both, but changes no points, goals or
    // streaks.
    if (verdict == Verdict::lineCut)
        return;

    // Only `score` and the two verdicts on leavers get here. For a leaver the goals stay out of
    // the records, and the result is all that counts.
    char result = verdict == Verdict::hostLeft ? 'L' : 'W'; // the host's
    if (verdict == Verdict::score)
    {
        result = goals[0] > goals[1] ? 'W' : goals[0] < goals[1] ? 'L' : 'D';
        host.goalsFor += goals[0];
        host.goalsAgainst += goals[1];
        guest.goalsFor += goals[1];
        guest.goalsAgainst += goals[0];
    }
    // Computed once from the points before the match. What one wins the other loses, so their sum
    // stays the same.
    const int points = pointsFor(result == 'W' ? 1 : result == 'L' ? 0 : 0.5, host.points, guest.points);
    host.points += points;
    guest.points -= points;
    countResult(host, result);
    countResult(guest, opposite(result));
}

std::string recordText(const PlayerRecord& record)
{
    // Clients have room for 127 characters.
    constexpr int kHighest = 0xFFFFFF;
    // Clients tell the numbers by their position, so the order must stay. streakKind goes out as
    // its character code: 'W' becomes 57.
    const int numbers[16] = {0,
                             record.place,
                             record.wins,
                             record.losses,
                             record.draws,
                             record.streak,
                             record.disconnects,
                             record.matches ? record.opponentsPlaces / record.matches : 0,
                             record.points,
                             record.goalsFor - record.goalsAgainst,
                             record.streakKind,
                             record.goalsFor,
                             record.goalsAgainst,
                             0,
                             record.matches,
                             record.unbeaten};
    std::string text;
    for (const int number : numbers)
    {
        std::array<char, 16> digits;
        // The clamp keeps each number to six digits and a sign. Sixteen of these and 15 commas
        // make 127 characters at most.
        const auto end =
            std::to_chars(digits.begin(), digits.end(), std::clamp(number, -kHighest, kHighest), 16).ptr;
        text.append(text.empty() ? "" : ",").append(digits.begin(), end);
    }
    return text;
}

void Ranking::load()
{
    // Does the work once, until forget() clears the flag.
    if (std::exchange(m_isLoaded, true))
        return;
    m_records = m_store.records();
    // With equal points, fewer matches come first; if these are equal too, the order of the store
    // stays. Everybody still gets a place of his own.
    std::ranges::stable_sort(m_records, [](const PlayerRecord& a, const PlayerRecord& b)
                             { return a.points != b.points ? a.points > b.points : a.matches < b.matches; });
    int place = 0;
    for (PlayerRecord& record : m_records)
        record.place = ++place;
}

const PlayerRecord* Ranking::find(std::string_view persona)
{
    load();
    const auto found = std::ranges::find_if(m_records, [&](const PlayerRecord& one)
                                            { return isSameName(one.name, persona); });
    return found == m_records.end() ? nullptr : &*found;
}

std::vector<const PlayerRecord*> Ranking::rows(int column, std::size_t start, std::size_t count)
{
    load();
    std::vector<const PlayerRecord*> sorted;
    for (const PlayerRecord& record : m_records)
        sorted.push_back(&record);
    // Places are negated in their column because the sort puts the greatest value first: -1 comes
    // before -2.
    const auto value = kColumns[column >= 0 && column < int(std::size(kColumns)) ? column : 0];
    std::ranges::stable_sort(sorted, std::greater(), [&](const PlayerRecord* one) { return value(*one); });
    // A start beyond the end leaves no rows, and the resize below can only shorten the list.
    sorted.erase(sorted.begin(), sorted.begin() + std::ptrdiff_t(std::min(start, sorted.size())));
    sorted.resize(std::min(count, sorted.size()));
    return sorted;
}

std::optional<std::vector<std::string>> Ranking::report(std::int64_t account, std::string_view key,
                                                        const MatchReport& report)
{
    if (!m_store.addReport(account, key, report))
        return {};
    std::vector<std::string> players;
    // With one report only, the list stays empty and the match waits for the other report or for
    // decideDue().
    if (const auto match = m_store.findMatch(key); match && match->reports[0] && match->reports[1])
        decide(*match, players);
    return players;
}

std::vector<std::string> Ranking::decideDue()
{
    std::vector<std::string> players;
    for (const ReportedMatch& match : m_store.matchesReportedBefore(m_patience))
        decide(match, players);
    return players;
}

void Ranking::decide(const ReportedMatch& match, std::vector<std::string>& players)
{
    load();
    // Returns copies, so that countMatch() doesn't change m_records. A newcomer has no place yet
    // and begins with 1000 points.
    const auto recordOf = [&](const std::string& persona)
    {
        const PlayerRecord* const known = find(persona);
        return known ? *known : PlayerRecord{.name = persona, .points = kFirstPoints};
    };
    PlayerRecord host = recordOf(match.players[0]), guest = recordOf(match.players[1]);
    const Verdict verdict = judgeMatch(match.reports[0], match.reports[1]);
    // Either report will do: if both are there and the goals count, judgeMatch() has found them
    // equal.
    const std::array<int, 2>& goals = (match.reports[0] ? match.reports[0] : match.reports[1])->goals;
    // Removed whatever the verdict, so that matches that count for nothing aren't decided again.
    m_store.removeMatch(match.id);
    if (verdict == Verdict::contradictory)
        PRINT_message(
            "The match of %s and %s counts for nothing: what they report makes no sense together.\n",
            host.name.c_str(), guest.name.c_str());
    if (verdict == Verdict::contradictory || verdict == Verdict::friendly)
        return;
    // load() gives each record a place, so their number is that of the players with one.
    countMatch(verdict, goals, host, guest, int(m_records.size()));
    m_store.saveRecord(host);
    m_store.saveRecord(guest);
    // The places are out of date now. When decideDue() goes on to another match, that one is
    // counted with new places.
    forget();
    players.insert(players.end(), {host.name, guest.name});
}

} // namespace Server
