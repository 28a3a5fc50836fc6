// The line-ups of the coming or present match: 22 records a side, the eleven on the pitch first. The front
// end and the competition fill them from the database before a match; the match makes its players from them
// and writes back substitutions and changes of formation. Players are looked up by their id in the database.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>

// Line-up positions: 0 the goalkeeper, 1..31 the others on the pitch, then the bench and the reserves.
inline constexpr int kPositionsOnPitch = 32;
inline constexpr int kBenchPosition = 32; // the first five substitutes
inline constexpr int kReservePosition = 33;
inline constexpr int kLostPlacePosition = 35; // a reserve who has lost his place because he may not play
inline constexpr int kExtendedBenchPosition = 36;
inline constexpr int kFinalsBenchPosition = 37; // only in the championship's finals
constexpr bool LINEUP_isOnBench(int position)
{
    return position == kBenchPosition || position == kExtendedBenchPosition ||
           position == kFinalsBenchPosition;
}

inline constexpr int kNoLineupMark = 33; // the player's position is that of the line-up

struct TeamSheetPlayer
{
    int playerId = -1;
    std::string displayName, fullName, surname, shortName;
    int position = kReservePosition;
    int preferredPosition = 0;
    int lineupMark = kNoLineupMark; // his position during the match
    int jerseyNumber = 0;
    int starPlayer = 0, starAttribute = 0;
    bool leftFooted = false;
    int redCards = 0;
    bool injured = false;
    bool unavailable = false; // left the pitch for good
    bool picked = false;

    // Looks.
    int accessoryColor = 0;
    std::array<int, 5> accessories{};
    int faceId = 0, legType = 0, shoeColor = 0, weight = 0, height = 0;
    int faceType = 0, hairType = 0, hairColor = 0, facialHair = 0;
};

enum class Taker : std::uint8_t
{
    leftCorner = 0,
    rightCorner = 1,
    freeKick = 2,
    penalty = 3,
    secondFreeKick = 9
};

// How boldly a side plays, as people choose it. The values are those of the menus and of saved files.
enum class SheetMentality
{
    normal,
    attacking,
    defensive
};

// A side's tactics and takers. The match may change them; the next match starts from `initialSettings`.
struct TeamSettings
{
    SheetMentality mentality = SheetMentality::normal;
    int formationId = 0;
    int withoutBall = 0, attack = 0, offsideTrap = 0;
    std::array<int, 10> takers{}; // player ids by Taker; 4 to 9 the six of the set-piece list
};

struct TeamSheet
{
    static constexpr int kPlayers = 22;

    std::array<TeamSheetPlayer, kPlayers> players;
    int playerCount = 0;
    std::span<TeamSheetPlayer> listed() { return std::span(players).first(playerCount); }

    int teamId = -1;
    std::string name15, name5;
    TeamSettings settings, initialSettings;
    int captainId = -1;

    // What the commentary and the rules want to know about the side.
    int leagueId = 0, overallSkill = 0, speechCountryId = 0;
    bool useTeamKit = true;
    int wetKit = 0, genericKitId = 0;
    int injuredCount = 0, suspendedCount = 0;
    int firstLegGoals = 0;
    // With this many goals the team wins the tie while it leads, or even while it trails; -1 for no such
    // rule.
    int winsLeadingWith = -1, winsTrailingWith = -1;
    int groupPosition = 0, groupSize = 0, groupPlayed = 0, groupMatches = 0;
    std::array<int, 4> standing{};
    std::array<int, 6> outlook{}, scenarioA{-1, -1, -1, -1, -1, -1};
    std::array<int, 3> scenarioB{-1, -1, -1};
};

// The players' skills, 1..100, by side and place in the sheet.
enum class Attribute : std::uint8_t
{
    quorSkill, // the overall rating
    aggression,
    awareness,
    balance,
    ballControl,
    dribbling,
    heading,
    longBalls,
    marking,
    pace,
    passing,
    reflexes,
    rushing,
    shotAccuracy,
    shotPower,
    stamina,
    strength,
    tackling,
    throwing,
    handling,
    fatigue,
    freshness,
    matchRating,
    morale, // current form
    leadership,
    clinicalFinisher,
    speedKing,
    reckless,
    ballWinner,
    workRate,
    diver,
    injuryProne,
    greed,
    crossingMaster,
    count
};
using MatchPlayerAttributes = std::array<std::uint8_t, std::size_t(Attribute::count)>;

struct MatchSheet
{
    std::array<TeamSheet, 2> teams;
    std::array<std::array<MatchPlayerAttributes, TeamSheet::kPlayers>, 2> attributes{};

    bool sheetsBuilt = false; // the front end has filled them for the next match
    bool knockoutMatch = false;
    int groupWord = 0;
    bool smallStadium = false;
    int stadiumCapacity = 0;
    bool derby = false; // the visitors are rivals of the home side
    int ballType = 0, adBoardId = 0;
    std::string competitionName;
};

MatchSheet& TEAMSHEET_store();
TeamSheet& TEAMSHEET_get(int team);

// These look-ups never fail. For an id that is not on the sheet they use the sheet's first player, and
// TEAMSHEET_findById() returns the home side's first player.
TeamSheetPlayer& TEAMSHEET_findById(int team, int playerId);
int TEAMSHEET_findIndexById(int team, int playerId);
int TEAMSHEET_getRoleCode(int team, int playerId); // the player's current line-up position
void TEAMSHEET_setMark(int team, int playerId, int position);
void TEAMSHEET_setUnavailable(int team, int playerId, bool unavailable);
bool TEAMSHEET_isCaptain(int team, int playerId);
// The two players take each other's place on the sheet. Returns false, and changes nothing, if one of them is
// not on it.
bool TEAMSHEET_exchangePlayers(int team, int firstId, int secondId);
// Undoes all substitutions, dismissals and changes of tactics. Called at every match start.
void TEAMSHEET_resetMarks();
