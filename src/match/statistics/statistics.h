// Match statistics. Players are indexed by their place in the team sheet; positions are stored as if the
// teams played in the directions of the first half.
#pragma once

#include "match/core/refs.h"
#include "system/state_hash.h"
#include "system/vector.h"

#include <algorithm>
#include <array>
#include <cstdint>

// A log of fixed capacity that drops its oldest entry when it is full.
template<class Entry, int capacity>
struct MatchLog
{
    std::array<Entry, capacity> entries{};
    int count = 0;

    void add(const Entry& entry)
    {
        if (count == capacity)
            std::move(entries.begin() + 1, entries.end(), entries.begin());
        else
            count++;
        entries[count - 1] = entry;
    }
    const Entry* newest() const { return count ? &entries[count - 1] : nullptr; }

    void addTo(StateHash& hash) const { hash.add(entries, count); }
};

// In these logs, `seconds` is the time on the displayed clock. Goals, cards and substitutions have it as it
// is displayed: 45:00 during all of the first half's added time. The other entries include the added time.

struct GoalEntry
{
    int team = 0;
    bool ownGoal = false, penalty = false, shootout = false;
    int scorerId = 0;
    int seconds = 0;
    std::array<int, 2> score{}; // after it
    Vector3 position;

    void addTo(StateHash& hash) const
    {
        hash.add(team, ownGoal, penalty, shootout, scorerId, seconds, score, position);
    }
};

enum class ShotKind : std::uint8_t
{
    onTarget,
    offTarget,
    pass
};
struct ShotEntry
{
    int team = 0;
    ShotKind kind = ShotKind::onTarget;
    int playerId = 0;
    int seconds = 0;
    Vector3 position;

    void addTo(StateHash& hash) const { hash.add(team, kind, playerId, seconds, position); }
};

struct BookingEntry
{
    int team = 0;
    bool red = false, secondYellow = false;
    int playerId = 0;
    int seconds = 0;
    Vector3 position;

    void addTo(StateHash& hash) const { hash.add(team, red, secondYellow, playerId, seconds, position); }
};

enum class TackleKind : std::uint8_t
{
    foul,
    won,
    lost
};
struct TackleEntry
{
    int team = 0;
    TackleKind kind = TackleKind::foul;
    int sheetIndex = 0;
    int foulKind = 0;
    int seconds = 0;
    Vector3 position;

    void addTo(StateHash& hash) const { hash.add(team, kind, sheetIndex, foulKind, seconds, position); }
};

struct InjuryEntry
{
    int team = 0, slot = 0, value = 0;
    int seconds = 0;

    void addTo(StateHash& hash) const { hash.add(team, slot, value, seconds); }
};

struct SubstitutionEntry
{
    int seconds = 0;
    bool flag = false;
    int outId = 0, inId = 0;

    void addTo(StateHash& hash) const { hash.add(seconds, flag, outId, inId); }
};

struct ShootoutKickEntry
{
    int team = 0, playerId = 0, round = 0;
    bool scored = false;

    void addTo(StateHash& hash) const { hash.add(team, playerId, round, scored); }
};

struct TouchEntry
{
    PlayerRef player;
    std::uint32_t kickFlags = 0;
    Vector3 position;

    void addTo(StateHash& hash) const { hash.add(player, kickFlags, position); }
};

enum CardBit : std::uint8_t
{
    kCardBooked = 0x01,
    kCardSecondBooking = 0x02,
    kCardSentOff = 0x04,
    kCardShown = 0x20 // to the spectators
};

// The counters that players and teams have in common.
struct PlayCounts
{
    int goals = 0;
    int shots = 0, shotsOnTarget = 0, saves = 0;
    int passesAttempted = 0, passesCompleted = 0, passEvents = 0, ballsReceived = 0;
    int tackles = 0, offsides = 0;
    std::array<int, 3> possessionFrames{}; // far third, middle, own third

    void addTo(StateHash& hash) const
    {
        hash.add(goals, shots, shotsOnTarget, saves, passesAttempted, passesCompleted, passEvents,
                 ballsReceived, tackles, offsides, possessionFrames);
    }
};

struct PlayerStatistics : PlayCounts
{
    int ownGoals = 0, assists = 0, goalsConceded = 0;
    int countedTackles = 0, foulsCommitted = 0, foulsSuffered = 0;
    float fitness = 1; // the stamina with which the player starts the next match
    int injuryDays = 0, injuryKind = 0;
    std::uint8_t cards = 0; // CardBit
    int cardFrame = 0;
    bool played = false;

    void addTo(StateHash& hash) const
    {
        PlayCounts::addTo(hash);
        hash.add(ownGoals, assists, goalsConceded, countedTackles, foulsCommitted, foulsSuffered, fitness,
                 injuryDays, injuryKind, cards, cardFrame, played);
    }
};

struct TeamStatistics : PlayCounts
{
    int bookings = 0, fouls = 0, corners = 0, goalKicks = 0;
    bool abandoned = false;
    std::array<PlayerStatistics, 22> players{};

    void addTo(StateHash& hash) const
    {
        PlayCounts::addTo(hash);
        hash.add(bookings, fouls, corners, goalKicks, abandoned, players);
    }
};

// The player of the match, named at its end.
struct BestPlayer
{
    int team = 0;
    int playerId = 0; // 0 if nobody stood out

    void addTo(StateHash& hash) const { hash.add(team, playerId); }
};

struct MatchStatistics
{
    std::array<TeamStatistics, 2> teams{};
    MatchLog<GoalEntry, 40> goals;
    MatchLog<ShotEntry, 120> shots;
    MatchLog<BookingEntry, 20> bookings;
    MatchLog<TackleEntry, 200> tackles;
    MatchLog<InjuryEntry, 32> injuries;
    MatchLog<SubstitutionEntry, 22> substitutions;
    MatchLog<ShootoutKickEntry, 44> shootoutKicks;
    MatchLog<TouchEntry, 5> touches;
    std::array<int, 3> ballInThird{};               // frames beyond -z, in the middle, beyond +z
    int periodStartSeconds = 0, periodsStarted = 0; // after the match: its end, and the periods played
    PlayerRef passer, passReceiver;                 // of the last completed pass, for assists
    bool cardToShow = false;
    BestPlayer best;

    void addTo(StateHash& hash) const
    {
        hash.add(teams, goals, shots, bookings, tackles, injuries, substitutions, shootoutKicks, touches,
                 ballInThird, periodStartSeconds, periodsStarted, passer, passReceiver, cardToShow, best);
    }
};

void STATS_reset(); // at match start
void STATS_markPeriodStart();

struct MatchTime
{
    int seconds, added; // of play as the displayed clock counts it, and of added time
};
MatchTime STATS_getMatchClock();

// Recording. The players passed in must be on the pitch.
void STATS_countPossessionFrame(PlayerRef player, int team, int frames, float z);
void STATS_recordShot(const MatchPlayer& player, bool onTarget);
void STATS_recordShotAt(const MatchPlayer& player, Vector3 position, bool onTarget);
// Counts a save, and sees to it that the ball that was saved counts as a shot on target. The sender kicked it
// with these flags (kick.h). Saves in a shoot-out aren't counted, since its kicks aren't either.
void STATS_countSave(const MatchPlayer& keeper, const MatchPlayer& sender, std::uint32_t kickFlags);
void STATS_recordPassEvent(const MatchPlayer& player);
void STATS_countBallReceived(const MatchPlayer& player);
void STATS_countCompletedPass(const MatchPlayer& passer, const MatchPlayer& receiver);
void STATS_countFailedPass(const MatchPlayer& passer);
void STATS_clearPassMemory();
void STATS_recordTackle(const MatchPlayer& player, bool won);
void STATS_countPlayerTackle(const MatchPlayer& player);
void STATS_recordFoul(const MatchPlayer& offender, const MatchPlayer& victim, int kind, Vector3 position);
void STATS_countOffside(const MatchPlayer& player);
void STATS_recordBallTouch(const MatchPlayer& player, std::uint32_t kickFlags);
void STATS_recordInjury(const MatchPlayer& player, int value);
void STATS_recordSubstitution(bool flag, int outId, int inId);

enum class Card
{
    yellow = 1,
    red = 2
};
void STATS_recordBooking(const MatchPlayer& player, bool red, bool secondYellow);
void STATS_setCard(const MatchPlayer& player, Card card);
bool STATS_hasCard(const MatchPlayer& player);
bool STATS_isSentOff(const MatchPlayer& player); // he stays on the pitch until the coming restart
void STATS_markCardShown();                      // sets kCardShown for the newest booking

// A goal for the team. An own goal was scored by MatchState::ownGoalPlayer; the scorer is who forced it.
void STATS_recordGoal(int team, const MatchPlayer& scorer, bool ownGoal, bool penalty = false);
void STATS_countGoal(const MatchPlayer& scorer); // for a goal scored before a situation match begins
void STATS_awardForfeit(int team);               // that team loses 0-2

// Queries.
int STATS_getPossessionPercent(int team); // both teams add up to 100, or are 0 before anybody had the ball
int STATS_getBallInThirdPercent(int third);
int STATS_getPassCompletion(int team);
bool STATS_isTeamReduced(int team); // abandoned, or fewer than seven players
Vector3 STATS_toFirstHalf(Vector3 position);
PlayerStatistics& STATS_of(const MatchPlayer& player);
