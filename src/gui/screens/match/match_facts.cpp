// The handlers that tell how a match goes or has gone: possession, shots, cards and goals. They read the
// statistics, which last until the next match begins.

#include "db/texts.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/requests/handlers.h"
#include "system/settings.h"

namespace
{

constexpr int kFactColumns = 3;

template<class Log>
auto listed(const Log& log)
{
    return std::span(log.entries).first(std::size_t(log.count));
}

int minuteOf(int seconds) // rounded
{
    return seconds / 60 + (seconds % 60 >= 30);
}

std::string minuteText(int seconds)
{
    constexpr TextId kMinute{9553};
    return FEFMT_langInt(kMinute, minuteOf(seconds));
}

// The part of the pitch where each side had the ball, and how long.
FeReply answerPossession(const FeArgs&)
{
    enum Third
    {
        far,
        middle,
        own
    };
    const auto& home = match().statistics.teams[0].possessionFrames;
    const auto& away = match().statistics.teams[1].possessionFrames;
    const int total = home[far] + home[middle] + home[own] + away[far] + away[middle] + away[own];
    const auto percent = [&](int frames) { return int(std::int64_t(frames) * 100 / total); };
    const int homePossession = total > 0 ? STATS_getPossessionPercent(0) : 50;
    const int homePitch = total > 0 ? percent(home[own] + away[far]) : 0;
    const int awayPitch = total > 0 ? percent(home[far] + away[own]) : 0;
    FeReply reply;
    FEREPLY_addInt(reply, "homePossPercent", homePossession);
    FEREPLY_addInt(reply, "awayPossPercent", 100 - homePossession);
    FEREPLY_addInt(reply, "homePitchPercent", homePitch);
    FEREPLY_addInt(reply, "awayPitchPercent", awayPitch);
    FEREPLY_addInt(reply, "midPitchPercent", 100 - homePitch - awayPitch);
    return reply;
}

struct CardCount
{
    int yellow = 0, red = 0;
};

// A player's goals or cards that a situation began with. They have no time and stand in no log.
struct EarlierEvent
{
    int team, playerId;
    bool red = false;
};

// Calls use(team, playerId, statistics) for all players of a situation.
void forEachInSituation(const auto& use)
{
    if (match().state.matchMode != MatchMode::situation)
        return;
    for (const int team : {0, 1})
        for (std::size_t place = 0; place < TEAMSHEET_get(team).listed().size(); place++)
            use(team, TEAMSHEET_get(team).players[place].playerId,
                match().statistics.teams[team].players[place]);
}

std::vector<EarlierEvent> earlierGoals()
{
    std::vector<EarlierEvent> events;
    std::array missing{VAR_getint("SITUATION/HOME_SCORE"), VAR_getint("SITUATION/AWAY_SCORE")};
    forEachInSituation(
        [&](int team, int playerId, const PlayerStatistics& player)
        {
            const auto scored = std::ranges::count_if(
                listed(match().statistics.goals), [&](const GoalEntry& goal)
                { return !goal.ownGoal && goal.team == team && goal.scorerId == playerId; });
            for (int i = int(scored); i < player.goals && missing[team] > 0; i++)
            {
                events.push_back({team, playerId});
                missing[team]--;
            }
        });
    return events;
}

std::vector<EarlierEvent> earlierCards()
{
    std::vector<EarlierEvent> events;
    forEachInSituation(
        [&](int team, int playerId, const PlayerStatistics& player)
        {
            CardCount logged;
            bool secondYellow = false;
            for (const BookingEntry& booking : listed(match().statistics.bookings))
                if (booking.team == team && booking.playerId == playerId)
                {
                    ++(booking.red ? logged.red : logged.yellow);
                    secondYellow |= booking.secondYellow;
                }
            // The second yellow card takes the mark of the first one off the player.
            const int yellow = secondYellow ? 2 : (player.cards & kCardBooked) != 0;
            if (yellow > logged.yellow)
                events.push_back({team, playerId, false});
            if (player.cards & kCardSentOff && !logged.red)
                events.push_back({team, playerId, true});
        });
    return events;
}

CardCount countCards(int team)
{
    CardCount cards;
    for (const EarlierEvent& card : earlierCards())
        if (card.team == team)
            (card.red ? cards.red : cards.yellow)++;
    for (const BookingEntry& booking : listed(match().statistics.bookings))
        if (booking.team == team)
            ++(booking.red ? cards.red : cards.yellow); // a second yellow card is logged as both
    return cards;
}

FeReply answerFacts(const FeArgs& arguments)
{
    const int side = FEARGS_getInt(arguments, "team");
    if (side != 0 && side != 1)
        return {};
    const TeamStatistics& team = match().statistics.teams[side];
    const CardCount cards = countCards(side);
    const std::pair<TextId, int> facts[] = {{TextId{1128}, team.shots},
                                            {TextId{1127}, team.shotsOnTarget},
                                            {TextId{8669}, STATS_getPassCompletion(side)},
                                            {TextId{2148}, team.fouls},
                                            {TextId{9217}, cards.yellow},
                                            {TextId{9219}, cards.red},
                                            {TextId{6401}, team.corners},
                                            {TextId{5426}, team.offsides}};
    FeReply reply;
    int row = 0;
    for (const auto& [label, value] : facts)
    {
        FEREPLY_addCell(reply, row, 0, FEFMT_langInt(label, 0));
        FEREPLY_addCell(reply, row++, 1, value);
    }
    FEREPLY_addTableSize(reply, row, kFactColumns);
    return reply;
}

FeReply answerBookings(const FeArgs&)
{
    FeReply reply;
    int row = 0;
    for (const EarlierEvent& card : earlierCards())
    {
        FEREPLY_addCell(reply, row, 0, TEAMSHEET_findById(card.team, card.playerId).displayName);
        FEREPLY_addCell(reply, row, 1, "");
        FEREPLY_addIndexedInt(reply, "score", row, card.team);
        FEREPLY_addIndexedBool(reply, "card", row++, card.red);
    }
    for (const BookingEntry& booking : listed(match().statistics.bookings))
    {
        FEREPLY_addCell(reply, row, 0, TEAMSHEET_findById(booking.team, booking.playerId).displayName);
        FEREPLY_addCell(reply, row, 1, minuteText(booking.seconds));
        FEREPLY_addIndexedInt(reply, "score", row, booking.team);
        FEREPLY_addIndexedBool(reply, "card", row++, booking.red);
    }
    FEREPLY_addTableSize(reply, row, kFactColumns);
    return reply;
}

// The same facts in one reply, with names and times of goals and cards numbered from 1.
FeReply answerAllFacts(const FeArgs&)
{
    FeReply reply;
    const auto addEvent = [&](const std::string& kind, int number, int side, int playerId, int seconds)
    {
        const TeamSheetPlayer& player = TEAMSHEET_findById(side, playerId);
        FEREPLY_addIndexedInt(reply, kind + "Num", number, player.jerseyNumber);
        FEREPLY_addIndexedString(reply, kind + "Name", number, player.displayName);
        FEREPLY_addIndexedString(reply, kind + "Team", number, TEAMSHEET_get(side).name5);
        FEREPLY_addIndexedString(reply, kind + "Time", number, minuteText(seconds));
    };
    for (const int side : {0, 1})
    {
        const TeamStatistics& team = match().statistics.teams[side];
        const std::pair<const char*, int> facts[] = {{"goals", team.goals},
                                                     {"totalshots", team.shots},
                                                     {"shotsontarget", team.shotsOnTarget},
                                                     {"tackles", team.tackles},
                                                     {"fouls", team.fouls},
                                                     {"bookings", team.bookings},
                                                     {"corners", team.corners},
                                                     {"offsides", team.offsides},
                                                     {"passing", STATS_getPassCompletion(side)},
                                                     {"possesion", STATS_getPossessionPercent(side)}};
        for (const auto& [name, value] : facts)
            FEREPLY_addInt(reply, std::string(side ? "pm_stats_away_" : "pm_stats_home_") + name, value);
    }
    FEREPLY_addString(reply, "pm_stats_home_name", TEAMSHEET_get(0).name5);
    FEREPLY_addString(reply, "pm_stats_away_name", TEAMSHEET_get(1).name5);
    FEREPLY_addInt(reply, "bookTotal", match().statistics.bookings.count);
    int number = 1;
    for (const BookingEntry& booking : listed(match().statistics.bookings))
    {
        FEREPLY_addIndexedInt(reply, "bookCard", number, booking.red ? 2 : 1);
        addEvent("book", number++, booking.team, booking.playerId, booking.seconds);
    }
    FEREPLY_addInt(reply, "goalTotal", match().statistics.goals.count);
    number = 1;
    for (const GoalEntry& goal : listed(match().statistics.goals))
        addEvent("goal", number++, goal.team, goal.scorerId, goal.seconds);
    return reply;
}

std::string scorerText(const GoalEntry& goal)
{
    constexpr TextId kOwnGoal{6006}, kPenalty{10066};
    const int side = goal.ownGoal ? 1 - goal.team : goal.team;
    std::string text = TEAMSHEET_findById(side, goal.scorerId).displayName;
    if (goal.ownGoal)
        text += " " + FEFMT_langInt(kOwnGoal, 0);
    else if (goal.penalty)
        text += " " + FEFMT_langInt(kPenalty, 0);
    return text;
}

FeReply answerScorers(const FeArgs&)
{
    FeReply reply;
    int row = 0;
    for (const EarlierEvent& goal : earlierGoals())
    {
        FEREPLY_addCell(reply, row, 0, TEAMSHEET_findById(goal.team, goal.playerId).displayName);
        FEREPLY_addCell(reply, row, 1, "");
        FEREPLY_addIndexedInt(reply, "score", row++, goal.team);
    }
    for (const GoalEntry& goal : listed(match().statistics.goals))
    {
        FEREPLY_addCell(reply, row, 0, scorerText(goal));
        FEREPLY_addCell(reply, row, 1, minuteText(goal.seconds));
        FEREPLY_addIndexedInt(reply, "score", row++, goal.team);
    }
    // A match that is nothing but a shoot-out has no other goals, and rounds instead of minutes.
    if (match().state.matchMode == MatchMode::shootoutOnly)
        for (const ShootoutKickEntry& kick : listed(match().statistics.shootoutKicks))
            if (kick.scored)
            {
                FEREPLY_addCell(reply, row, 0, TEAMSHEET_findById(kick.team, kick.playerId).displayName);
                FEREPLY_addCell(reply, row, 1, std::to_string(kick.round + 1) + ".");
                FEREPLY_addIndexedInt(reply, "score", row++, kick.team);
            }
    FEREPLY_addTableSize(reply, row, kFactColumns);
    return reply;
}

const DataHandler kPossession("match_facts_pitch_data", answerPossession);
const DataHandler kAllFacts("data_matchfacts", answerAllFacts);
const DataHandler kFacts("match_facts_data", answerFacts);
const DataHandler kBookings("match_facts_bookings", answerBookings);
const DataHandler kScorers("match_facts_goalscorers", answerScorers);

} // namespace
