// What the commentary's lines ask about the match: who leads, who goes through, where a side will end in its
// group, and how far the match has run. Nothing here changes anything.
#pragma once

#include "match/core/match.h"

// Team 0, team 1, or kNeitherTeam for a draw or an open tie. A side that has forfeited or has fewer than
// seven players trails.
int COMMENTARY_getLeader();
int COMMENTARY_getTieLeader(); // who goes through with the present score
int COMMENTARY_getTieLeaderFromScores(std::array<int, 2> scores);
std::array<int, 2> COMMENTARY_getTieScores(); // over both legs

// Final places in the group or league, from 1: the worst and the best with the present result, and in any
// case.
int COMMENTARY_getWorstGroupPlace(int team);
int COMMENTARY_getBestGroupPlace(int team);
int COMMENTARY_getWorstPlaceIfBeaten(int team);
int COMMENTARY_getBestPlaceIfWinning(int team);
// Tells whether the present result makes the first place certain, which it was not before.
bool COMMENTARY_clinchesTopPlace(int team);

// The places, from 0, that a side can reach and fall to if this match ends in a win, a draw or a defeat for
// it.
struct GroupOutlook
{
    int bestIfWin, bestIfDraw, bestIfLoss;
    int worstIfWin, worstIfDraw, worstIfLoss;
};
GroupOutlook COMMENTARY_outlookOf(int team);

// The side for which the commentary speaks: the one that people play or follow, or else the leader.
int COMMENTARY_getFocusTeam();

bool COMMENTARY_isEarlyInMatch(); // the first 12 minutes
bool COMMENTARY_isLateInMatch();  // from the 80th minute to the end of normal time
// Tells whether a goal would change everything: the side leads by one goal or is level, late in the match.
bool COMMENTARY_isCrunchTime(int goals, int otherGoals);
// Seconds in this period, scaled to halves of 45 minutes and extra-time periods of 15.
int COMMENTARY_matchSeconds();
bool COMMENTARY_isShootout();
bool COMMENTARY_isGoldenGoal(); // the next goal ends the match
inline int COMMENTARY_goalsOf(int team)
{
    return match().statistics.teams[std::size_t(team)].goals;
}
// Returns the team's goals less the other's: below 0 when it trails.
inline int COMMENTARY_leadOf(int team)
{
    return COMMENTARY_goalsOf(team) - COMMENTARY_goalsOf(1 - team);
}
// Tells whether the ball has hit the post or the bar since it was last kicked.
bool COMMENTARY_hitWoodwork();
struct ScoreHighLow
{
    int high, low;

    // The place in the list 0-0, 1-0, 1-1, 2-0, 2-1, 2-2 and so on, in which phrases are listed by score.
    int row() const { return high * (high + 1) / 2 + low; }
    bool isLevel() const { return high == low; }
    bool isOneSided() const { return high > 2 * low; }
};
ScoreHighLow COMMENTARY_getScoreHighLow();

// From the player to the centre of the goal that he attacks; for the last kicker, from where he kicked.
float COMMENTARY_distanceToGoal(const MatchPlayer& player);
