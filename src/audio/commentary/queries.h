// Facts about the match for the commentary's lines: who is ahead, who qualifies, a side's place in its group,
// and how much of the match has been played. These functions change nothing.
#pragma once

#include "match/core/match.h"

// Returns team 0 or 1, or kNeitherTeam for a draw or an undecided tie. A side that has forfeited or has fewer
// than seven players counts as the loser.
int COMMENTARY_getLeader();
int COMMENTARY_getTieLeader(); // who would win the tie with the present score
int COMMENTARY_getTieLeaderFromScores(std::array<int, 2> scores);
std::array<int, 2> COMMENTARY_getTieScores(); // over both legs
// Returns whether the score of a second leg is misleading: the other side is ahead in the tie, or neither.
bool COMMENTARY_hasOtherTieLeader();
// Returns whether both sides have scored equally often over both legs. Away goals may still decide such a
// tie.
bool COMMENTARY_isLevelOverBothLegs();

// Places in the group or league, from 1, after this match: the worst and the best possible one with the
// present result, and those with any result.
int COMMENTARY_getWorstGroupPlace(int team);
int COMMENTARY_getBestGroupPlace(int team);
int COMMENTARY_getWorstPlaceIfBeaten(int team);
int COMMENTARY_getBestPlaceIfWinning(int team);
// Returns whether the present result would secure the first place, which wasn't certain before the match.
bool COMMENTARY_clinchesTopPlace(int team);

// The best and the worst final places, from 0, that are still possible if the side wins, draws or loses this
// match.
struct GroupOutlook
{
    int bestIfWin, bestIfDraw, bestIfLoss;
    int worstIfWin, worstIfDraw, worstIfLoss;
};
GroupOutlook COMMENTARY_outlookOf(int team);

// Returns the team whose view the commentary takes: the one that people play or follow, otherwise the one
// that is ahead.
int COMMENTARY_getFocusTeam();

bool COMMENTARY_isEarlyInMatch(); // the first 12 minutes
bool COMMENTARY_isLateInMatch();  // from the 80th minute to the end of normal time
// Returns whether a goal could decide the match: late in it, with the side level or one goal ahead.
bool COMMENTARY_isCrunchTime(int goals, int otherGoals);
// Returns the seconds played in this period, scaled to 45 minutes for a half and 15 for a period of extra
// time.
int COMMENTARY_matchSeconds();
bool COMMENTARY_isShootout();
bool COMMENTARY_isGoldenGoal(); // whether the next goal ends the match
inline int COMMENTARY_goalsOf(int team)
{
    return match().statistics.teams[team].goals;
}
// Returns the team's goals minus the opponents'.
inline int COMMENTARY_leadOf(int team)
{
    return COMMENTARY_goalsOf(team) - COMMENTARY_goalsOf(1 - team);
}
// Returns whether the ball has hit the post or bar since the last kick.
bool COMMENTARY_hitWoodwork();
struct ScoreHighLow
{
    int high, low;

    // Returns the score's index in the list 0-0, 1-0, 1-1, 2-0, 2-1, 2-2, ..., by which phrases are ordered.
    int row() const { return high * (high + 1) / 2 + low; }
    bool isLevel() const { return high == low; }
    bool isOneSided() const { return high > 2 * low; }
};
ScoreHighLow COMMENTARY_getScoreHighLow();

// Returns the distance from the player to the goal that he attacks; for the last kicker, from where he
// kicked.
float COMMENTARY_distanceToGoal(const MatchPlayer& player);
