// Names the bits of the masks that describe the match's situation to the speech system (speech_events.h).
// masks.h computes the masks.
#pragma once

#include "audio/commentary/speech_events.h"

struct MaskBit
{
    SpeechMask mask;
    std::uint32_t bit;
    std::string_view name;
};

namespace MaskNames
{
using enum SpeechMask;
inline constexpr MaskBit kMaskBits[] = {
    // Whose goal it was. In the championship's knockout matches, which are on neutral ground, no side counts
    // as the home side.
    {side, 0x1, "home"},
    {side, 0x2, "away"},
    {side, 0x4, "ownGoal"},
    {side, 0x8, "ownGoalForHome"},
    {side, 0x10, "ownGoalForAway"},
    {side, 0x20, "goal"},

    // The lead of a side.
    {goalDifference, 0x1, "level"},
    {goalDifference, 0x2, "oneBetween"},
    {goalDifference, 0x4, "twoBetween"},
    {goalDifference, 0x20, "oneAhead"},
    {goalDifference, 0x40, "oneBehind"},
    {goalDifference, 0x80, "twoAhead"},
    {goalDifference, 0x100, "twoBehind"},
    {goalDifference, 0x200, "wellAhead"},
    {goalDifference, 0x400, "threeAhead"},
    {goalDifference, 0x800, "wellBehind"},
    {goalDifference, 0x1000, "threeBehind"},
    {goalDifference, 0x2000, "levelOrOneAhead"},

    // The goals of a side.
    {teamGoals, 0x2, "1"},
    {teamGoals, 0x4, "2"},
    {teamGoals, 0x8, "3"},
    {teamGoals, 0x10, "4"},
    {teamGoals, 0x20, "5"},
    {teamGoals, 0x40, "6"},
    {teamGoals, 0x80, "7"},
    {teamGoals, 0x100, "8"},
    {teamGoals, 0x200, "9"},
    {teamGoals, 0x400, "10"},
    {teamGoals, 0x800, "11"},
    {teamGoals, 0x1000, "12"},
    {teamGoals, 0x2000, "13"},
    {teamGoals, 0x4000, "14"},
    {teamGoals, 0x8000, "15"},
    {teamGoals, 0x10000, "moreThan15"},
    {teamGoals, 0x20000, "threeOrMore"},
    {teamGoals, 0x40000, "onlyGoalOfMatch"},

    // The time in the match. `Opening` and `Closing` are the first and the last five minutes of a period.
    {time, 0x1, "firstHalfOpening"},
    {time, 0x2, "firstHalfEarly"},
    {time, 0x4, "firstHalfLate"},
    {time, 0x8, "firstHalfLastMinutes"},
    {time, 0x10, "firstHalfAddedTime"},
    {time, 0x20, "firstHalfClosing"},
    {time, 0x40, "secondHalfOpening"},
    {time, 0x80, "secondHalfEarly"},
    {time, 0x100, "secondHalfLate"},
    {time, 0x200, "lastTenMinutes"},
    {time, 0x400, "lastMinutes"},
    {time, 0x800, "addedTime"},
    {time, 0x1000, "closing"},
    {time, 0x2000, "extraTimeOpening"},
    {time, 0x4000, "extraTimeFirstHalf"},
    {time, 0x8000, "extraTimeHalfLastMinutes"},
    {time, 0x10000, "extraTimeHalfAddedTime"},
    {time, 0x20000, "extraTimeSecondHalfOpening"},
    {time, 0x40000, "extraTimeSecondHalf"},
    {time, 0x80000, "extraTimeLastMinutes"},
    {time, 0x100000, "extraTimeAddedTime"},
    {time, 0x200000, "firstHalf"},
    {time, 0x400000, "afterFirstHalf"},

    // The goals of a player in this match.
    {playerGoals, 0x1, "0"},
    {playerGoals, 0x2, "1"},
    {playerGoals, 0x4, "2"},
    {playerGoals, 0x8, "3"},
    {playerGoals, 0x10, "4"},
    {playerGoals, 0x20, "5"},
    {playerGoals, 0x40, "6"},
    {playerGoals, 0x80, "7"},
    {playerGoals, 0x100, "8"},
    {playerGoals, 0x200, "nineOrMore"},
    {playerGoals, 0x400, "twoOrMore"},
    {playerGoals, 0x800, "fourOrMore"},

    // The attempts of a player in this match.
    {playerChances, 0x1, "0"},
    {playerChances, 0x2, "1"},
    {playerChances, 0x4, "2"},
    {playerChances, 0x8, "3"},
    {playerChances, 0x10, "4"},
    {playerChances, 0x20, "5"},
    {playerChances, 0x40, "6"},
    {playerChances, 0x80, "7"},
    {playerChances, 0x100, "8"},
    {playerChances, 0x200, "nineOrMore"},
    {playerChances, 0x400, "allScored"},
    {playerChances, 0x800, "manyMissed"},
    {playerChances, 0x1000, "twoOrMore"},

    // The attempts of a side.
    {teamChances, 0x1, "0"},
    {teamChances, 0x2, "1"},
    {teamChances, 0x4, "2"},
    {teamChances, 0x8, "3"},
    {teamChances, 0x10, "4"},
    {teamChances, 0x20, "5"},
    {teamChances, 0x40, "6"},
    {teamChances, 0x80, "7"},
    {teamChances, 0x100, "8"},
    {teamChances, 0x200, "9"},
    {teamChances, 0x400, "10"},
    {teamChances, 0x800, "11"},
    {teamChances, 0x1000, "12"},
    {teamChances, 0x2000, "13"},
    {teamChances, 0x4000, "14"},
    {teamChances, 0x8000, "15"},
    {teamChances, 0x10000, "moreThan15"},
    {teamChances, 0x20000, "threeOrMore"},
    {teamChances, 0x40000, "firstOfMatch"},
    {teamChances, 0x80000, "manyMoreThanOther"},
    {teamChances, 0x100000, "moreGoalsThanSaves"},

    // What a player and his side have done just before.
    {playerContext, 0x1, "afterThroughPass"},
    {playerContext, 0x2, "afterCorner"},
    {playerContext, 0x4, "afterKeepersLongKick"},
    {playerContext, 0x8, "wonTackle"},
    {playerContext, 0x10, "afterFreeKick"},
    {playerContext, 0x20, "afterSave"},
    {playerContext, 0x40, "onDribble"},
    {playerContext, 0x80, "unfit"},
    {playerContext, 0x100, "afterAttempt"},
    {playerContext, 0x200, "substitute"},
    {playerContext, 0x400, "firstMinutes"},
    {playerContext, 0x800, "severalOwnGoals"},
    {playerContext, 0x8000, "onLongRun"},
    {playerContext, 0x10000, "afterLongRunOfOther"},
    {playerContext, 0x20000, "roundedKeeper"},
    {playerContext, 0x80000, "afterLongPass"},
    {playerContext, 0x400000, "afterBar"},
    {playerContext, 0x800000, "afterPost"},
    {playerContext, 0x1000000, "longAfterSave"},
    {playerContext, 0x2000000, "robbedKeeper"},
    {playerContext, 0x4000000, "rightAfterAttempt"},
    {playerContext, 0x8000000, "afterManyPasses"},
    {playerContext, 0x10000000, "afterSkillMove"},

    // Where the ball went in.
    {goalMouth, 0x1, "lowCorner"},
    {goalMouth, 0x2, "topCorner"},
    {goalMouth, 0x40, "underBar"},
    {goalMouth, 0x80, "offBar"},
    {goalMouth, 0x100, "offPost"},
    {goalMouth, 0x800, "offDefender"},
    {goalMouth, 0x1000, "offKeeper"},
    {goalMouth, 0x8000, "insidePost"},

    // How the shot was taken.
    {shotContext, 0x1, "header"},
    {shotContext, 0x2, "tightAngle"},
    {shotContext, 0x4, "afterCarrying"},
    {shotContext, 0x8, "freeKick"},
    {shotContext, 0x10, "crossFinished"},
    {shotContext, 0x200, "penalty"},
    {shotContext, 0x400, "powerful"},

    // How the ball flew.
    {ballFlight, 0x1, "fast"},
    {ballFlight, 0x2, "slow"},
    {ballFlight, 0x4, "high"},
    {ballFlight, 0x8, "low"},

    // Where the player stood.
    {playerArea, 0x1, "close"},
    {playerArea, 0x2, "farOut"},
    {playerArea, 0x4, "goalArea"},
    {playerArea, 0x8, "penaltyArea"},

    // Where the shot went.
    {shotLine, 0x1, "awayFromKeeper"},
    {shotLine, 0x2, "atKeeper"},

    // Where it was taken.
    {shotDistance, 0x1, "longOrTight"},
    {shotDistance, 0x2, "close"},

    // The position of the player.
    {position, 0x1, "forward"},
    {position, 0x2, "midfielder"},
    {position, 0x4, "defender"},
    {position, 0x8, "keeper"},
    {position, 0x10, "outfield"},

    // The number of a side's players.
    {playersOnPitch, 0x1, "eleven"},
    {playersOnPitch, 0x2, "ten"},
    {playersOnPitch, 0x4, "nine"},
    {playersOnPitch, 0x8, "eight"},
    {playersOnPitch, 0x10, "fewerThanOther"},
    {playersOnPitch, 0x20, "moreThanOther"},
    {playersOnPitch, 0x40, "tenAgainstEleven"},
    {playersOnPitch, 0x80, "nineAgainstEleven"},
    {playersOnPitch, 0x100, "eightAgainstEleven"},

    // The score, the higher number first.
    {score, 0x1, "0-0"},
    {score, 0x2, "1-0"},
    {score, 0x4, "1-1"},
    {score, 0x8, "2-0"},
    {score, 0x10, "2-1"},
    {score, 0x20, "2-2"},
    {score, 0x40, "3-0"},
    {score, 0x80, "3-1"},
    {score, 0x100, "3-2"},
    {score, 0x200, "3-3"},
    {score, 0x400, "4-0"},
    {score, 0x800, "4-1"},
    {score, 0x1000, "4-2"},
    {score, 0x2000, "4-3"},
    {score, 0x4000, "4-4"},
    {score, 0x8000, "5-0"},
    {score, 0x10000, "5-1"},
    {score, 0x20000, "5-2"},
    {score, 0x40000, "5-3"},
    {score, 0x80000, "5-4"},
    {score, 0x100000, "5-5"},
    {score, 0x200000, "6-0"},
    {score, 0x400000, "6-1"},
    {score, 0x800000, "6-2"},
    {score, 0x1000000, "6-3"},
    {score, 0x2000000, "6-4"},
    {score, 0x4000000, "6-5"},
    {score, 0x8000000, "6-6"},
    {score, 0x10000000, "manyGoalsOneSided"},
    {score, 0x20000000, "manyGoalsClose"},

    // What the score means for a side in its competition.
    {standing, 0x1, "tieDeadLevel"},
    {standing, 0x2, "tieGoingThrough"},
    {standing, 0x4, "tieOneGoalShort"},
    {standing, 0x8, "tieFarAway"},
    {standing, 0x10, "tieOpenerAfterDefeat"},
    {standing, 0x20, "tieAheadOfFirstLeg"},
    {standing, 0x40, "tieOpener"},
    {standing, 0x80, "groupGoingOut"},
    {standing, 0x100, "groupAlreadyThrough"},
    {standing, 0x200, "groupAlreadyOut"},
    {standing, 0x400, "leagueLastAnyway"},
    {standing, 0x800, "leagueChampionAnyway"},
    {standing, 0x1000, "leagueSecondAnyway"},
    {standing, 0x2000, "leagueStaysUp"},
    {standing, 0x4000, "leagueTopTwoInReach"},
    {standing, 0x8000, "leagueTopInReach"},
    {standing, 0x10000, "leagueSecuresTopTwo"},
    {standing, 0x20000, "leagueSecuresTop"},
    {standing, 0x40000, "groupGoingThrough"},

    // A coin toss for variety: one goal in five is "heads".
    {coin, 0x1, "heads"},

    // The two sides: a rivalry, and their strength.
    {matchUp, 0x8, "unequal"},
    {matchUp, 0x10, "equal"},
    {matchUp, 0x20, "rivals"},

    // The weather, and the light if it is dry.
    {weather, 0x1, "rain"},
    {weather, 0x2, "sunny"},
    {weather, 0x4, "evening"},
    {weather, 0x8, "night"},
    {weather, 0x20, "cloudy"},

    // The stadium.
    {stadium, 0x1, "full"},
    {stadium, 0x2, "partlyFilled"},

    // The light.
    {lighting, 0x1, "day"},
    {lighting, 0x2, "dusk"},
    {lighting, 0x4, "floodlights"},

    // A friendly.
    {competition, 0x1, "friendly"},
    {competition, 0x2, "sameTeamTwice"},

    // The round of the championship.
    {championshipRound, 0x1, "qualifier"},
    {championshipRound, 0x2, "laterQualifier"},
    {championshipRound, 0x4, "playOffFirstLeg"},
    {championshipRound, 0x8, "playOffSecondLeg"},
    {championshipRound, 0x10, "finalsFirstMatch"},
    {championshipRound, 0x20, "finalsSecondMatch"},
    {championshipRound, 0x200, "finalsThirdMatch"},
    {championshipRound, 0x40, "quarterFinal"},
    {championshipRound, 0x80, "semiFinal"},
    {championshipRound, 0x100, "final"},

    // How far a league has come.
    {season, 0x1, "underway"},
    {season, 0x2, "firstMatch"},
    {season, 0x4, "lastMatch"},
    {season, 0x8, "early"},
    {season, 0x10, "late"},

    // A late round of a cup, and its first leg for the side that the commentary follows.
    {tie, 0x1, "final"},
    {tie, 0x2, "quarterFinalFirstLeg"},
    {tie, 0x4, "quarterFinalAhead"},
    {tie, 0x8, "quarterFinalBehind"},
    {tie, 0x10, "quarterFinalOneAll"},
    {tie, 0x20, "quarterFinalManyEach"},
    {tie, 0x40, "quarterFinalGoalless"},
    {tie, 0x80, "semiFinalFirstLeg"},
    {tie, 0x100, "semiFinalAhead"},
    {tie, 0x200, "semiFinalBehind"},
    {tie, 0x400, "semiFinalOneAll"},
    {tie, 0x800, "semiFinalManyEach"},
    {tie, 0x1000, "semiFinalGoalless"},

    // The round of a cup.
    {stage, 0x2, "round"},
    {stage, 0x4, "roundFirstLeg"},
    {stage, 0x8, "roundSecondLeg"},
    {stage, 0x10, "final"},
    {stage, 0x20, "finalFirstLeg"},
    {stage, 0x40, "finalSecondLeg"},
    {stage, 0x80, "finalThirdMatch"},
    {stage, 0x100, "firstMatch"},
    {stage, 0x200, "groupUnderway"},
    {stage, 0x400, "groupMatch"},
    {stage, 0x800, "groupFirstMatch"},
    {stage, 0x1000, "groupLastMatch"},
    {stage, 0x2000, "secondGroupUnderway"},
    {stage, 0x4000, "secondGroupFirstMatch"},
    {stage, 0x8000, "secondGroupLastMatch"},
    {stage, 0x10000, "lastSixteen"},
    {stage, 0x20000, "lastSixteenFirstLeg"},
    {stage, 0x40000, "lastSixteenSecondLeg"},
    {stage, 0x80000, "quarterFinal"},
    {stage, 0x100000, "quarterFinalFirstLeg"},
    {stage, 0x200000, "quarterFinalSecondLeg"},
    {stage, 0x400000, "semiFinal"},
    {stage, 0x800000, "semiFinalFirstLeg"},
    {stage, 0x1000000, "semiFinalSecondLeg"},

    // Defenders and midfielders.
    {formation, 0x1, "3-3"},
    {formation, 0x2, "3-4"},
    {formation, 0x4, "3-5"},
    {formation, 0x8, "4-2"},
    {formation, 0x10, "4-3"},
    {formation, 0x20, "4-4"},
    {formation, 0x40, "4-5"},
    {formation, 0x80, "5-2"},
    {formation, 0x100, "5-3"},
    {formation, 0x200, "5-4"},

    // The last match of a league or group, and what it can still bring.
    {lastGroupMatch, 0x1, "open"},
    {lastGroupMatch, 0x2, "lastIfBeaten"},
    {lastGroupMatch, 0x4, "canStillWin"},
    {lastGroupMatch, 0x8, "canStillBeSecond"},
    {lastGroupMatch, 0x20, "lastWhateverHappens"},
    {lastGroupMatch, 0x40, "canAffordToLose"},
    {lastGroupMatch, 0x80, "secondAtLeast"},

    // The recent results of the side that the commentary follows.
    {run, 0x1, "noUnbeatenRun"},
    {run, 0x2, "unbeaten1"},
    {run, 0x4, "unbeaten2"},
    {run, 0x8, "unbeaten3"},
    {run, 0x10, "unbeaten4"},
    {run, 0x20, "unbeaten5"},
    {run, 0x40, "unbeaten6"},
    {run, 0x80, "unbeaten7"},
    {run, 0x100, "unbeaten8"},
    {run, 0x200, "unbeaten9"},
    {run, 0x400, "unbeaten10"},
    {run, 0x800, "noWinningRun"},
    {run, 0x1000, "won1"},
    {run, 0x2000, "won2"},
    {run, 0x4000, "won3"},
    {run, 0x8000, "won4"},
    {run, 0x10000, "won5"},
    {run, 0x20000, "won6"},
    {run, 0x40000, "won7"},
    {run, 0x80000, "bothRuns"},

    // The places of both sides in the table.
    {table, 0x1, "last"},
    {table, 0x2, "lowerThird"},
    {table, 0x4, "middle"},
    {table, 0x8, "upperThird"},
    {table, 0x10, "first"},
    {table, 0x20, "champion"},
    {table, 0x40, "aboveOther"},
    {table, 0x80, "farAboveOther"},
    {table, 0x200, "neighbours"},
    {table, 0x400, "titleAtStake"},
    {table, 0x800, "farBelowOther"},
    {table, 0x1000, "samePlace"},

    // What a player on the ball does.
    {runKind, 0x1, "beatsMan"},
    {runKind, 0x2, "pressedInOwnBox"},
    {runKind, 0x4, "inOtherBox"},
    {runKind, 0x8, "throughMidfield"},
    {runKind, 0x10, "goodRun"},
    {runKind, 0x20, "unfitCarrier"},
    {runKind, 0x40, "longRun"},
    {runKind, 0x80, "manyMenForward"},
    {runKind, 0x100, "pastDefence"},
    {runKind, 0x200, "roundsKeeper"},
    {runKind, 0x400, "keepsBallInOwnHalf"},
    {runKind, 0x800, "onlyOneManToBeat"},
    {runKind, 0x1000, "standsOnBall"},
    {runKind, 0x2000, "onlyKeeperToBeat"},
    {runKind, 0x10000, "comesInsideFromWing"},
    {runKind, 0x20000, "runAlongWing"},

    // Where his side has kept the ball for some time.
    {runPlace, 0x1, "ownThird"},
    {runPlace, 0x2, "ownHalf"},
    {runPlace, 0x4, "attackingThird"},

    // A shot from outside the penalty area, on its way.
    {longShot, 0x1, "farWide"},
    {longShot, 0x2, "offTarget"},
    {longShot, 0x4, "lessSpin"},
    {longShot, 0x8, "fromFarOut"},
    {longShot, 0x10, "plain"},

    // How a cross is played.
    {crossHeight, 0x1, "lofted"},
    {crossHeight, 0x2, "low"},

    // Whose cross it is.
    {crossSide, 0x1, "home"},
    {crossSide, 0x2, "away"},

    // The wing, as the side that attacks sees it.
    {wing, 0x1, "right"},
    {wing, 0x2, "left"},

    // How a name is spoken.
    {emphasis, 0x1, "calm"},
    {emphasis, 0x2, "excited"},

    // The kind of match in which a name is spoken.
    {nameUse, 0x2, "dreamMatch"},
    {nameUse, 0x1, "ordinary"},

    // The score for the side with the ball.
    {lead, 0x1, "level"},
    {lead, 0x2, "farBehind"},
    {lead, 0x4, "oneBehind"},
    {lead, 0x8, "goalless"},
    {lead, 0x10, "farAhead"},
    {lead, 0x20, "oneAhead"},

    // Sides whose style is spoken of.
    {teamStyle, 0x1, "Portugal"},
    {teamStyle, 0x2, "Nigeria"},
    {teamStyle, 0x4, "Sweden"},
    {teamStyle, 0x8, "Netherlands"},
    {teamStyle, 0x10, "Germany"},
    {teamStyle, 0x20, "Morocco"},
    {teamStyle, 0x40, "UnitedStates"},
    {teamStyle, 0x80, "Chile"},
    {teamStyle, 0x100, "Switzerland"},
    {teamStyle, 0x200, "Uruguay"},
    {teamStyle, 0x400, "Colombia"},
    {teamStyle, 0x800, "Belgium"},
    {teamStyle, 0x1000, "Japan"},
    {teamStyle, 0x2000, "France"},
    {teamStyle, 0x4000, "Spain"},
    {teamStyle, 0x8000, "Brazil"},
    {teamStyle, 0x10000, "Argentina"},
    {teamStyle, 0x20000, "England"},
    {teamStyle, 0x40000, "Denmark"},
    {teamStyle, 0x80000, "Croatia"},

    // The stage that a result decides.
    {resultStage, 0x1, "trophy"},
    {resultStage, 0x2, "group"},
    {resultStage, 0x8, "knockout"},
    {resultStage, 0x10, "final"},
    {resultStage, 0x20, "semiFinal"},
    {resultStage, 0x40, "preliminary"},

    // The result for the side that the commentary follows: draws, defeats and finals.
    {resultLost, 0x1, "finalLost"},
    {resultLost, 0x2, "finalLostByGoldenGoal"},
    {resultLost, 0x4, "finalLostByGoldenOwnGoal"},
    {resultLost, 0x8, "abandonedFinalLost"},
    {resultLost, 0x10, "trophyLifted"},
    {resultLost, 0x20, "shootoutLostByGoal"},
    {resultLost, 0x40, "shootoutLostByMiss"},
    {resultLost, 0x80, "shootoutLostBySave"},
    {resultLost, 0x200, "finalWon"},
    {resultLost, 0x400, "finalWonByGoldenGoal"},
    {resultLost, 0x800, "finalWonByGoldenOwnGoal"},
    {resultLost, 0x8000, "shootoutWonByGoal"},
    {resultLost, 0x10000, "shootoutWonByMiss"},
    {resultLost, 0x20000, "shootoutWonBySave"},
    {resultLost, 0x40000, "goldenGoalLost"},
    {resultLost, 0x80000, "goldenOwnGoalLost"},
    {resultLost, 0x100000, "abandonedUndecided"},
    {resultLost, 0x200000, "abandonedOut"},
    {resultLost, 0x400000, "abandonedThrough"},
    {resultLost, 0x800000, "drawnUndecided"},
    {resultLost, 0x1000000, "drawnOut"},
    {resultLost, 0x10000000, "drawnThrough"},
    {resultLost, 0x20000000, "lostUndecided"},
    {resultLost, 0x40000000, "lostOut"},
    {resultLost, 0x80000000, "lostThrough"},

    // The same for victories.
    {resultWon, 0x1, "goldenGoalWon"},
    {resultWon, 0x2, "goldenOwnGoalWon"},
    {resultWon, 0x4, "abandonedUndecided"},
    {resultWon, 0x8, "abandonedOut"},
    {resultWon, 0x10, "abandonedThrough"},
    {resultWon, 0x20, "wonUndecided"},
    {resultWon, 0x40, "wonOut"},
    {resultWon, 0x400, "wonThrough"},

    // The same in a group whose first places go through.
    {resultGroup, 0x80, "drawnThrough"},
    {resultGroup, 0x100, "drawnAlreadyOut"},
    {resultGroup, 0x200, "drawnStillOpen"},
    {resultGroup, 0x400, "abandonedLostAlreadyThrough"},
    {resultGroup, 0x800, "abandonedLostOut"},
    {resultGroup, 0x1000, "abandonedLostAlreadyOut"},
    {resultGroup, 0x2000, "abandonedLostThrough"},
    {resultGroup, 0x4000, "drawnOut"},
    {resultGroup, 0x8000, "drawnStillThrough"},
    {resultGroup, 0x10000, "lostAlreadyThrough"},
    {resultGroup, 0x20000, "lostAlreadyOut"},
    {resultGroup, 0x40000, "lostStillOpen"},
    {resultGroup, 0x80000, "lostOut"},
    {resultGroup, 0x100000, "lostStillThrough"},
    {resultGroup, 0x200000, "wonAlreadyThrough"},
    {resultGroup, 0x400000, "wonAlreadyOut"},
    {resultGroup, 0x800000, "wonStillOpen"},
    {resultGroup, 0x1000000, "abandonedWonAlreadyThrough"},
    {resultGroup, 0x2000000, "abandonedWonOut"},
    {resultGroup, 0x4000000, "abandonedWonAlreadyOut"},
    {resultGroup, 0x8000000, "abandonedWonThrough"},
    {resultGroup, 0x10000000, "wonOut"},
    {resultGroup, 0x20000000, "wonThrough"},

    // What the drawings on a replay point out.
    {replayDetail, 0x1, "throughPass"},
    {replayDetail, 0x2, "manyPasses"},
    {replayDetail, 0x4, "crossFinished"},
};

// Is not constexpr on purpose: a call at compile time, which an unknown name causes, is then an error.
inline void noSuchMaskBit() {}

constexpr std::uint32_t maskBit(SpeechMask mask, std::string_view name)
{
    for (const MaskBit& entry : kMaskBits)
        if (entry.mask == mask && entry.name == name)
            return entry.bit;
    noSuchMaskBit();
    return 0;
}
} // namespace MaskNames

// Returns the mask with these bits. The names are separated by blanks.
consteval std::uint32_t MASK_of(SpeechMask mask, std::string_view names)
{
    std::uint32_t bits = 0;
    while (!names.empty())
    {
        const std::size_t end = names.find(' ');
        bits |= MaskNames::maskBit(mask, names.substr(0, end));
        names = end == names.npos ? std::string_view() : names.substr(end + 1);
    }
    return bits;
}
