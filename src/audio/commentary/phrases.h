// All lines that the commentary requests by name. Each is a speech event with fixed arguments. A name in the
// code, such as "miss.justWide", is checked by the compiler; the texts in content/speech/ use the same names.
//
// Each phrase number has a counter. Of the lines that are offered together, the one that was heard least
// often is spoken (phrase_slots.h). So a new line that is offered beside others needs a number of its own:
// any below kPhrases that no other row has. With kNoPhrase it would never count as heard and would be spoken
// nearly every time; that is only for lines without alternatives. Its arguments must differ from those of the
// event's other rows, or both lines get the same texts.
#pragma once

#include "audio/commentary/speech_events.h"

// The upper limit for phrase numbers, not the number of rows: valid numbers run from 0 to 1886,
// the table leaves gaps between them, and many rows have no number at all. PhraseRecord::useCounts
// has kPhrases + 1 elements and is indexed by the number without a check, so a row with a larger
// number would reach past its end. Raising the limit makes the array grow along with it. It must
// still fit into 16 bits, because kNoPhrase takes the same value.
inline constexpr int kPhrases = 1887;
// One above the last valid number, so it is the index of the extra element at the end of the use
// counts. That element is never raised, which lets choosePhrase look up any phrase without a
// special case and always find 0 for these. If such a phrase is offered beside one that was spoken
// once, the one without a number wins. The same value also stands for "no last phrase" in
// PhraseRecord::lastPhrase.
inline constexpr std::uint16_t kNoPhrase = kPhrases;

// One row of the table. Rows are filled by position, so the order of the members must stay as it
// is in the initializers below. The rows are constant and exist for the whole run of the program,
// which is why the slots, PhraseName and SpokenCall can hold plain pointers to them without owning
// anything. What changes during a match, such as the use count, is kept in PhraseRecord and found
// through the number.
struct Phrase
{
    // The index of the phrase's use counter, and its identity for COMMENTARY_wasLast. Two rows
    // with the same number would share one counter, and either would pass for the other as the
    // last phrase spoken. Numbers don't have to follow the order of the rows: "foul.red" has 860
    // and the next row has 871. Only the position matters for adding to a PhraseName, and only the
    // number matters for counting.
    std::uint16_t number;
    // Decides how many of the arguments are passed on, through SPEECH_infoOf(), and forms the
    // first half of the full name: the row "over" of the event miss is found as "miss.over".
    SpeechEvent event;
    // The part of the full name after the point. The same word may occur under several events:
    // "wide" exists for both miss and penalty, and "1-0" for half-time, for the running score, for
    // a shoot-out and for the result. Within one event a second row with the same name could not
    // be reached by name, because findPhrase stops at the first match. The view refers to a string
    // literal, so it stays valid.
    std::string_view name; // unique among those of the event
    // Elements that a row leaves out are zero, so {4} is stored as 4, 0, 0, 0, 0. speakUncounted
    // passes only the first ones, as many as the event's argumentCount says, and the zeros behind
    // them stay unused. Five is the largest number that any row below gives, as the rows of
    // goalReaction do. An event with more arguments would need a larger array here, because taking
    // the first elements of the span assumes that there are enough of them.
    std::array<std::uint32_t, 5> arguments;
};

namespace PhraseNames
{
using enum SpeechEvent;
// The order of rows matters wherever code adds to a PhraseName. The scores run by the higher
// number of goals and then by the lower one, so a score stands high * (high + 1) / 2 + low rows
// after 0-0: for 3-1 that is 6 + 1 = 7. A row that is inserted, removed or moved inside such a
// list makes the later scores speak the wrong line, and the compiler can't notice it. The
// arguments don't have to ascend: "score.5-0" has a larger value than its neighbours but stands in
// its proper place.
inline constexpr Phrase kPhraseTable[] = {
    // The home crowd, when one of its players is brought down.
    {834, homeCrowd, "angry", {4}},

    // Defenders and interceptions in open play.
    {835, defending, "staysClose", {1, 1}},
    {836, defending, "cleared", {1, 2}},
    {837, defending, "clearedFromBox", {1, 4}},
    {838, defending, "clearedOffLine", {1, 8}},
    {839, defending, "putIntoTouch", {1, 0x10}},
    {840, defending, "crossCutOut", {1, 0x20}},
    {841, defending, "tackleStopsAttack", {1, 0x40}},
    {842, defending, "passCutOut", {1, 0x80}},
    {843, defending, "passCutOutDeep", {1, 0x100}},
    {844, defending, "passCutOutInBox", {1, 0x200}},
    {846, defending, "manyMenBehindBall", {1, 0x800}},
    {847, defending, "shotBlocked", {1, 0x1000}},
    {848, defending, "freeKickBlocked", {1, 0x2000}},
    {849, defending, "lostInMidfield", {1, 0x4000}},
    {850, defending, "wonUpfield", {1, 0x8000}},
    {851, defending, "wonUnderPressure", {1, 0x10000}},
    {852, defending, "wonInOwnBox", {1, 0x20000}},
    {853, defending, "wonInMidfield", {1, 0x40000}},

    // Free kicks without a card.
    {855, foul, "veryHeavy", {1, 1}},
    {881, foul, "freeKickClumsy", {0x20, 0x40}},
    {882, foul, "freeKickFromBehind", {0x20, 0x80}},
    {883, foul, "freeKickInjury", {0x20, 0x100}},
    {886, foul, "freeKick", {0x20, 8}},
    {887, foul, "freeKickSlidingTackle", {0x20, 0x200}},
    {888, foul, "freeKickOffTheBall", {0x20, 0x400}},
    {890, foul, "freeKickBroughtDown", {0x20, 0x1000}},
    {891, foul, "freeKickOnKeeper", {0x20, 0x10}},

    // A foul for which the referee reaches for a card: which one is said later.
    {858, foul, "cardComing", {2, 8}},
    {859, foul, "cardComingForFoulOnKeeper", {2, 0x10}},
    {900, foul, "penaltyAndCardComing", {0x80, 8}},

    // Penalties without a card.
    {903, foul, "penaltyClumsy", {0x200, 0x40}},
    {904, foul, "penaltyFromBehind", {0x200, 0x80}},
    {905, foul, "penaltyInjury", {0x200, 0x100}},
    {908, foul, "penalty", {0x200, 8}},
    {909, foul, "penaltySlidingTackle", {0x200, 0x200}},
    {910, foul, "penaltyOffTheBall", {0x200, 0x400}},
    {911, foul, "penaltyBroughtDown", {0x200, 0x1000}},
    {912, foul, "penaltyByKeeper", {0x200, 0x2000000}},

    // Cards: straight red, second yellow, yellow.
    {860, foul, "red", {4, 0x20}},
    {871, foul, "redShown", {8, 0x2000}},
    {861, foul, "secondYellowClumsy", {4, 0x40}},
    {862, foul, "secondYellowFromBehind", {4, 0x80}},
    {863, foul, "secondYellowInjury", {4, 0x100}},
    {864, foul, "secondYellow", {4, 8}},
    {865, foul, "secondYellowSlidingTackle", {4, 0x200}},
    {866, foul, "secondYellowOffTheBall", {4, 0x400}},
    {868, foul, "secondYellowBroughtDown", {4, 0x1000}},
    {869, foul, "secondYellowOnKeeper", {4, 0x10}},
    {870, foul, "yellowClumsy", {8, 0x40}},
    {872, foul, "yellowFromBehind", {8, 0x80}},
    {873, foul, "yellowInjury", {8, 0x100}},
    {874, foul, "yellow", {8, 8}},
    {875, foul, "yellowSlidingTackle", {8, 0x200}},
    {876, foul, "yellowOffTheBall", {8, 0x400}},
    {877, foul, "yellowBroughtDown", {8, 0x1000}},
    {878, foul, "yellowOnKeeper", {8, 0x10}},

    // Offside, by the attacker's position when the flag went up. The last one means that it wasn't offside
    // and play goes on.
    {894, foul, "offside", {0x40, 8}},
    {895, foul, "offsideFar", {0x40, 0x80000}},
    {896, foul, "offsideNarrow", {0x40, 0x100000}},
    {897, foul, "offsideBallInNet", {0x40, 0x200000}},
    {898, foul, "offsideInBox", {0x40, 0x400000}},
    {893, foul, "onside", {0x40, 0x40000}},

    // The taker of a penalty runs up. The second phrase is for the goal kick after a throw-in that went
    // straight into the goal.
    {901, foul, "penaltyRunUp", {0x100, 0x800000}},
    {kNoPhrase, foul, "throwInWentIn", {0x10, 0x200000}},

    // Added time: one minute and more.
    {1166, clock, "addedOneMinute", {1, 0x20, 0}},
    {1167, clock, "addedTwoMinutes", {1, 0x80, 0}},
    {1168, clock, "addedThreeMinutes", {1, 0x100, 0}},
    {1169, clock, "addedFourMinutes", {1, 0x200, 0}},
    {1171, clock, "addedManyMinutes", {1, 0x8000, 0}},

    // In the last three minutes of a period.
    {1185, clock, "firstHalfClosesOneGoalApart", {1, 0, 0x4000}},
    {1186, clock, "firstHalfClosesLevel", {1, 0, 0x8000}},
    {1188, clock, "firstHalfClosesOneSided", {1, 0, 0x20000}},
    {1189, clock, "firstHalfClosesGoalless", {1, 0, 0x40000}},
    {1178, clock, "matchClosesOneGoalApart", {1, 0, 0x80}},
    {1179, clock, "matchClosesLevel", {1, 0, 0x100}},
    {1183, clock, "matchClosesOneSided", {1, 0, 0x1000}},
    {1184, clock, "matchClosesGoalless", {1, 0, 0x2000}},
    {1159, clock, "tieClosesOnAwayGoals", {8, 0, 0x2000000}},
    {1160, clock, "tieClosesLevel", {8, 0, 0x4000000}},
    {1176, clock, "goldenGoalHalfCloses", {1, 0, 0x20}},
    {1177, clock, "extraTimeCloses", {1, 0, 0x40}},

    // A period ends, and the match goes on.
    {kNoPhrase, clock, "normalTimeEndsTieGoesOn", {8, 0, 0x1000000}},
    {kNoPhrase, clock, "extraTimeFollows", {1, 8, 0}},
    {kNoPhrase, clock, "shootoutFollows", {1, 1, 0}},
    {kNoPhrase, clock, "extraTimeHalfOver", {1, 2, 0}},
    {kNoPhrase, clock, "goldenGoalPeriodOver", {1, 4, 0}},

    // A period is about to begin, and is kicked off.
    {1190, clock, "extraTimeBegins", {1, 0, 0x80000}},
    {1191, clock, "extraTimeSecondHalfBegins", {1, 0, 0x100000}},
    {1192, clock, "secondHalfBegins", {1, 0, 0x200000}},
    {1193, clock, "secondHalfBeginsOneSided", {1, 0, 0x400000}},
    {1194, clock, "shootoutBegins", {1, 0, 0x800000}},
    {1172, clock, "kickOff", {1, 0x40000, 0}},
    {1173, clock, "secondHalfKickOff", {1, 0x80000, 0}},
    {kNoPhrase, clock, "secondHalfKickOffOneSided", {1, 0x80000, 0x400000}},

    // The score at half-time, by the higher and the lower number of goals.
    {kNoPhrase, halfTimeScore, "0-0", {1}},
    {kNoPhrase, halfTimeScore, "1-0", {2}},
    {kNoPhrase, halfTimeScore, "1-1", {4}},
    {kNoPhrase, halfTimeScore, "2-0", {8}},
    {kNoPhrase, halfTimeScore, "2-1", {0x10}},
    {kNoPhrase, halfTimeScore, "2-2", {0x20}},
    {kNoPhrase, halfTimeScore, "3-0", {0x40}},
    {kNoPhrase, halfTimeScore, "3-1", {0x80}},
    {kNoPhrase, halfTimeScore, "3-2", {0x100}},
    {kNoPhrase, halfTimeScore, "3-3", {0x200}},
    {kNoPhrase, halfTimeScore, "4-0", {0x400}},
    {kNoPhrase, halfTimeScore, "4-1", {0x800}},
    {kNoPhrase, halfTimeScore, "4-2", {0x1000}},
    {kNoPhrase, halfTimeScore, "4-3", {0x2000}},
    {kNoPhrase, halfTimeScore, "4-4", {0x4000}},
    {kNoPhrase, halfTimeScore, "5-0", {0x8000}},
    {kNoPhrase, halfTimeScore, "5-1", {0x10000}},
    {kNoPhrase, halfTimeScore, "5-2", {0x20000}},
    {kNoPhrase, halfTimeScore, "5-3", {0x40000}},
    {kNoPhrase, halfTimeScore, "5-4", {0x80000}},
    {kNoPhrase, halfTimeScore, "5-5", {0x100000}},
    {kNoPhrase, halfTimeScore, "manyGoals", {0x400000}},
    {kNoPhrase, halfTimeScore, "manyGoalsOneSided", {0x800000}},

    // The goalkeeper with the ball, and what becomes of his kicks and throws.
    {kNoPhrase, goalkeeping, "upfield", {1, 8}},
    {1281, goalkeeping, "clears", {1, 4}},
    {1283, goalkeeping, "passCutOut", {1, 0x10}},
    {1288, goalkeeping, "collects", {1, 0x200}},
    {kNoPhrase, goalkeeping, "leavesBox", {1, 0x1000}},
    {1292, goalkeeping, "findsMan", {1, 0x2000}},
    {1293, goalkeeping, "longKickCutOut", {1, 0x4000}},
    {1294, goalkeeping, "findsManFarAway", {1, 0x8000}},

    // Introduces a remark about a star player's strength.
    {1344, starLeadIn, "leadIn", {1}},

    // A shot has missed, or has hit the frame of the goal.
    {1348, miss, "soCloseAgain", {1}},
    {1349, miss, "headerOver", {2}},
    {1350, miss, "headerWide", {4}},
    {1351, miss, "wideAndHigh", {8}},
    {1353, miss, "barAndOut", {0x20}},
    {1354, miss, "bar", {0x40}},
    {1355, miss, "postAndOut", {0x80}},
    {1356, miss, "post", {0x100}},
    {1357, miss, "justOver", {0x200}},
    {1358, miss, "justWide", {0x400}},
    {1359, miss, "fromFarOut", {0x800}},
    {1376, miss, "bigChance", {0x80000}},
    {1378, miss, "over", {0x2000}},
    {1379, miss, "farWide", {0x4000}},
    {1380, miss, "wide", {0x8000}},
    {1381, miss, "acrobatic", {0x10000}},
    {1382, miss, "frameAgainAndOut", {0x20000}},
    {1383, miss, "frameAgain", {0x40000}},

    // The score after a miss, for the side that missed. The groups are: after a near miss, late in the match,
    // after a bad miss, and after other misses.
    {1360, missScore, "nearTwoAhead", {1}},
    {1361, missScore, "nearTwoBehind", {2}},
    {1362, missScore, "nearLevel", {4}},
    {1363, missScore, "nearOneBehind", {8}},
    {1364, missScore, "lateOneBehind", {0x10}},
    {1365, missScore, "lateLevel", {0x20}},
    {1366, missScore, "lateAhead", {0x40}},
    {1367, missScore, "lateTwoBehind", {0x80}},
    {1368, missScore, "badTwoAhead", {0x100}},
    {1369, missScore, "badTwoBehind", {0x200}},
    {1370, missScore, "badOneBehind", {0x400}},
    {1371, missScore, "badLevel", {0x800}},
    {1372, missScore, "oneBehind", {0x1000}},
    {1373, missScore, "level", {0x2000}},
    {1374, missScore, "ahead", {0x4000}},
    {1375, missScore, "twoBehind", {0x8000}},

    // Headers and other ways to play the ball.
    {1384, kick, "playersCollide", {1, 1}},
    {1386, kick, "backHeel", {1, 4}},
    {1387, kick, "chestControl", {1, 8}},
    {1388, kick, "divingHeader", {1, 0x10}},
    {1389, kick, "nearlyLosesBall", {1, 0x20}},
    {1390, kick, "headedOnAgain", {1, 0x40}},
    {1391, kick, "headedOn", {1, 0x80}},
    {1392, kick, "headed", {1, 0x100}},
    {1393, kick, "headerInAttack", {1, 0x200}},
    {1394, kick, "headerInBox", {1, 0x400}},
    {1395, kick, "headedStraightBack", {1, 0x800}},
    {1397, kick, "overhead", {1, 0x2000}},
    {1399, kick, "volley", {1, 0x8000}},

    // How many attempts a player or his side has had.
    {1400, attemptCount, "3", {1}},
    {1401, attemptCount, "4", {2}},
    {1402, attemptCount, "5", {4}},
    {1403, attemptCount, "6", {8}},
    {1404, attemptCount, "7", {0x10}},
    {1405, attemptCount, "8", {0x20}},
    {1406, attemptCount, "9", {0x40}},
    {1407, attemptCount, "10", {0x80}},
    {1408, attemptCount, "11", {0x100}},
    {1409, attemptCount, "12", {0x200}},
    {1410, attemptCount, "15", {0x400}},
    {1411, attemptCount, "20", {0x800}},
    {1412, attemptCount, "25", {0x1000}},
    {1413, attemptCount, "30", {0x2000}},
    {1414, attemptCount, "40", {0x4000}},
    {1415, attemptCount, "50", {0x8000}},

    // Corners.
    {kNoPhrase, restart, "corner", {1, 0, 4}},
    {kNoPhrase, restart, "firstCorner", {1, 0, 0x10}},
    {1417, restart, "cornerCleared", {1, 0, 2}},
    {1433, restart, "cornerFindsMan", {1, 0, 0x20000}},

    // Goal kicks, and where they land.
    {kNoPhrase, restart, "goalKick", {4, 0, 4}},
    {1439, restart, "goalKickBeyondHalfway", {4, 1, 0}},
    {1440, restart, "goalKickGoesOut", {4, 2, 0}},
    {1441, restart, "goalKickIntoTouch", {4, 4, 0}},
    {1442, restart, "goalKickShort", {4, 8, 0}},
    {1444, restart, "goalKickToMidfield", {4, 0x20, 0}},
    {1445, restart, "goalKickToMidfieldWing", {4, 0x40, 0}},
    {1446, restart, "goalKickBeyondHalfwayWing", {4, 0x80, 0}},
    {1447, restart, "goalKickShortWing", {4, 0x100, 0}},

    // Throw-ins.
    {1450, restart, "throwInCutOut", {0x10, 0, 2}},
    {1451, restart, "throwIn", {0x10, 0, 4}},
    {1453, restart, "throwInNearCorner", {0x10, 0x800, 0}},
    {1454, restart, "throwInIntoBox", {0x10, 0x1000, 0}},
    {1455, restart, "longThrowIn", {0x10, 0x2000, 0}},

    // Passes that arrive, or nearly.
    {1463, pass, "backToKeeper", {1, 1}},
    {1466, pass, "longFromOwnThird", {1, 8}},
    {1468, pass, "forward", {1, 0x20}},
    {1470, pass, "longForward", {1, 0x80}},
    {1471, pass, "forwardUnderPressure", {1, 0x100}},
    {1472, pass, "goodMove", {1, 0x200}},
    {1473, pass, "intoSpaceUpfield", {1, 0x400}},
    {1474, pass, "upfield", {1, 0x800}},
    {1475, pass, "loftedForward", {1, 0x1000}},
    {1477, pass, "longPassCutOut", {1, 0x4000}},
    {1479, pass, "returned", {1, 0x10000}},
    {1480, pass, "switchOfPlay", {1, 0x20000}},

    // Penalties that miss, are saved and are scored.
    {1487, penalty, "barAndOut", {1, 1}},
    {1488, penalty, "shootoutBar", {1, 2}},
    {1489, penalty, "bar", {1, 4}},
    {1490, penalty, "over", {1, 8}},
    {1491, penalty, "postAndOut", {1, 0x10}},
    {1492, penalty, "shootoutPost", {1, 0x20}},
    {1493, penalty, "post", {1, 0x40}},
    {1494, penalty, "wide", {1, 0x80}},
    {1495, penalty, "parried", {2, 0x100}},
    {1497, penalty, "caught", {2, 0x400}},
    {1498, penalty, "fumbled", {2, 0x800}},
    {1499, penalty, "saved", {2, 0x1000}},
    {1500, penalty, "savedToo", {2, 0x2000}},
    {1501, penalty, "greatSave", {2, 0x4000}},
    {1502, penalty, "savedWithLegs", {2, 0x8000}},
    {1504, penalty, "punchedAway", {2, 0x20000}},
    {1506, penalty, "savedAtFeet", {2, 0x80000}},
    {1508, penalty, "tippedOver", {2, 0x200000}},
    {1509, penalty, "scored", {4, 0x2000}},
    {1510, penalty, "scoredUnderPressure", {4, 0x400000}},
    {1513, penalty, "scoredLowAndHard", {4, 0x2000000}},
    {1514, penalty, "scoredOffBar", {4, 0x4000000}},
    {1515, penalty, "scoredOffKeeper", {4, 0x8000000}},
    {1516, penalty, "scoredOffPost", {4, 0x10000000}},
    {1518, penalty, "scoredInTopCorner", {4, 0x40000000}},

    // What a star player is known for; follows the phrase above that introduces it.
    {1520, starStrength, "heading", {2, 0x800, 0}},
    {1521, starStrength, "passing", {2, 0x1000, 0}},
    {1522, starStrength, "shotPower", {2, 0x2000, 0}},
    {1523, starStrength, "pace", {2, 0x4000, 0}},
    {1524, starStrength, "tackling", {2, 0x8000, 0}},

    // What a replay shows.
    {1557, replay, "offside", {1}},
    {1558, replay, "foul", {2}},
    {kNoPhrase, replay, "goldenGoal", {0x1000}},
    {1571, replay, "save", {0x4000}},
    {1572, replay, "nearMiss", {0x8000}},
    {1573, replay, "offsideAgain", {0x10000}},

    // The goalkeeper stops the ball.
    {1579, save, "fullStretch", {1, 1, 0}},
    {1580, save, "doubleSave", {1, 2, 0}},
    {1581, save, "savesAgain", {1, 4, 0}},
    {1582, save, "catchesCorner", {1, 8, 0}},
    {1583, save, "heldAtPointBlank", {1, 0x10, 0}},
    {1584, save, "blockedAtPointBlank", {1, 0x20, 0}},
    {1585, save, "catches", {1, 0x40, 0}},
    {1586, save, "catchesShot", {1, 0x80, 0}},
    {1589, save, "fumblesShot", {1, 0x400, 0}},
    {1594, save, "claimsCross", {1, 0x8000, 0}},
    {1600, save, "freeKickStopped", {1, 0x200000, 0}},
    {1601, save, "freeKickHeldEasily", {1, 0x400000, 0}},
    {1604, save, "freeKickHeld", {1, 0x2000000, 0}},
    {1607, save, "freeKickPunched", {1, 0x10000000, 0}},
    {1608, save, "freeKickTippedAway", {1, 0x20000000, 0}},
    {1593, save, "spilled", {1, 0x4000, 0}},
    {1609, save, "catchesCross", {1, 0, 1}},
    {1612, save, "heldAcrobatic", {1, 0, 8}},
    {1613, save, "fromRangeParried", {1, 0, 0x10}},
    {1614, save, "fromRangeEasy", {1, 0, 0x20}},
    {1615, save, "fromRangeGood", {1, 0, 0x40}},
    {1616, save, "fromRangeGreat", {1, 0, 0x80}},
    {1617, save, "fromRangePunched", {1, 0, 0x100}},
    {1618, save, "fromRangeTippedAway", {1, 0, 0x200}},
    {1619, save, "good", {1, 0, 0x400}},
    {1620, save, "great", {1, 0, 0x800}},
    {1621, save, "powerfulShot", {1, 0, 0x1000}},
    {1622, save, "parried", {1, 0, 0x2000}},
    {1623, save, "clearsWithHands", {1, 0, 0x4000}},
    {1624, save, "hopefulShot", {1, 0, 0x8000}},
    {1625, save, "hopefulShotPushedAway", {1, 0, 0x10000}},
    {1626, save, "smothers", {1, 0, 0x20000}},
    {1637, save, "withLegs", {1, 0, 0x40000}},
    {1638, save, "punched", {1, 0, 0x80000}},
    {1642, save, "punchedLoose", {1, 0, 0x800000}},
    {1643, save, "cornerPunched", {1, 0, 0x1000000}},
    {1645, save, "heldComfortably", {1, 0, 0x2000000}},
    {1646, save, "easy", {1, 0, 0x4000000}},
    {1647, save, "atTheFeet", {1, 0, 0x8000000}},
    {1648, save, "stopsRunner", {1, 0, 0x10000000}},
    {1649, save, "tippedAway", {1, 0, 0x20000000}},
    {1651, save, "tippedLoose", {1, 0, 0x80000000}},

    // The score after a save, for the keeper's side: first for late in the match, then for earlier.
    {1627, saveScore, "lateOneBehind", {1}},
    {1628, saveScore, "lateTwoBehind", {2}},
    {1629, saveScore, "lateOneAhead", {4}},
    {1630, saveScore, "lateTwoAhead", {8}},
    {1631, saveScore, "lateLevel", {0x10}},
    {1632, saveScore, "twoBehind", {0x20}},
    {1633, saveScore, "oneBehind", {0x40}},
    {1634, saveScore, "oneAhead", {0x80}},
    {1635, saveScore, "twoAhead", {0x100}},
    {1636, saveScore, "level", {0x200}},

    // The score a little after a goal.
    {1652, score, "1-0", {1, 0, 1, 0}},
    {1653, score, "1-1", {1, 0, 2, 0}},
    {1654, score, "2-0", {1, 0, 4, 0}},
    {1655, score, "2-1", {1, 0, 8, 0}},
    {1656, score, "2-2", {1, 0, 0x10, 0}},
    {1657, score, "3-0", {1, 0, 0x20, 0}},
    {1658, score, "3-1", {1, 0, 0x40, 0}},
    {1659, score, "3-2", {1, 0, 0x80, 0}},
    {1660, score, "3-3", {1, 0, 0x100, 0}},
    {1661, score, "4-0", {1, 0, 0x200, 0}},
    {1662, score, "4-1", {1, 0, 0x400, 0}},
    {1663, score, "4-2", {1, 0, 0x800, 0}},
    {1664, score, "4-3", {1, 0, 0x1000, 0}},
    {1665, score, "4-4", {1, 0, 0x2000, 0}},
    {1666, score, "5-0", {1, 0, 0x20000000, 0}},
    {1667, score, "5-1", {1, 0, 0x4000, 0}},
    {1668, score, "5-2", {1, 0, 0x8000, 0}},
    {1669, score, "5-3", {1, 0, 0x10000, 0}},
    {1670, score, "5-4", {1, 0, 0x20000, 0}},
    {1671, score, "5-5", {1, 0, 0x40000, 0}},

    // The same if the side that has just scored is still behind.
    {1672, score, "2-1StillTrails", {1, 0, 0x80000, 0}},
    {1673, score, "3-1StillTrails", {1, 0, 0x100000, 0}},
    {1674, score, "3-2StillTrails", {1, 0, 0x200000, 0}},
    {1675, score, "4-1StillTrails", {1, 0, 0x400000, 0}},
    {1676, score, "4-2StillTrails", {1, 0, 0x800000, 0}},
    {1677, score, "4-3StillTrails", {1, 0, 0x1000000, 0}},
    {1678, score, "5-1StillTrails", {1, 0, 0x2000000, 0}},
    {1679, score, "5-2StillTrails", {1, 0, 0x4000000, 0}},
    {1680, score, "5-3StillTrails", {1, 0, 0x8000000, 0}},
    {1681, score, "5-4StillTrails", {1, 0, 0x10000000, 0}},

    // The match's only goal, by the minute in which it fell.
    {1703, score, "onlyGoalAfterUnder1", {1, 0x200000, 0, 0}},
    {1686, score, "onlyGoalAfter1", {1, 0x10, 0, 0}},
    {1689, score, "onlyGoalAfter2", {1, 0x80, 0, 0}},
    {1692, score, "onlyGoalAfter3", {1, 0x400, 0, 0}},
    {1693, score, "onlyGoalAfter4", {1, 0x800, 0, 0}},
    {1694, score, "onlyGoalAfter5", {1, 0x1000, 0, 0}},
    {1695, score, "onlyGoalAfter6", {1, 0x2000, 0, 0}},
    {1696, score, "onlyGoalAfter7", {1, 0x4000, 0, 0}},
    {1697, score, "onlyGoalAfter8", {1, 0x8000, 0, 0}},
    {1698, score, "onlyGoalAfter9", {1, 0x10000, 0, 0}},
    {1682, score, "onlyGoalAfter10", {1, 1, 0, 0}},
    {1683, score, "onlyGoalAfter12", {1, 2, 0, 0}},
    {1684, score, "onlyGoalAfter14", {1, 4, 0, 0}},
    {1685, score, "onlyGoalAfter17", {1, 8, 0, 0}},
    {1687, score, "onlyGoalAfter20", {1, 0x20, 0, 0}},
    {1688, score, "onlyGoalAfter25", {1, 0x40, 0, 0}},
    {1690, score, "onlyGoalAfter30", {1, 0x100, 0, 0}},
    {1691, score, "onlyGoalAfter35", {1, 0x200, 0, 0}},
    {1700, score, "onlyGoalAfter40", {1, 0x40000, 0, 0}},
    {1699, score, "onlyGoalAfter50", {1, 0x20000, 0, 0}},
    {1702, score, "onlyGoalAfter66", {1, 0x100000, 0, 0}},
    {1701, score, "onlyGoalAfter83", {1, 0x80000, 0, 0}},

    // More than five goals for one side; and after an own goal.
    {kNoPhrase, score, "manyGoalsClose", {1, 0x400000, 0, 0}},
    {kNoPhrase, score, "manyGoalsForTrailingSide", {1, 0x800000, 0, 0}},
    {kNoPhrase, score, "manyGoalsForLeadingSide", {1, 0x1000000, 0, 0}},
    {kNoPhrase, score, "ownGoalLevels", {1, 0x2000000, 0, 0}},
    {kNoPhrase, score, "ownGoalReducesLead", {1, 0x4000000, 0, 0}},
    {kNoPhrase, score, "ownGoalGivesLead", {1, 0x8000000, 0, 0}},
    {kNoPhrase, score, "ownGoalExtendsLead", {1, 0x10000000, 0, 0}},

    // A reminder of the score in a quiet spell.
    {kNoPhrase, score, "reminder0-0", {2, 0, 0, 1}},
    {kNoPhrase, score, "reminder1-0", {2, 0, 0, 2}},
    {kNoPhrase, score, "reminder1-1", {2, 0, 0, 4}},
    {kNoPhrase, score, "reminder2-0", {2, 0, 0, 8}},
    {kNoPhrase, score, "reminder2-1", {2, 0, 0, 0x10}},
    {kNoPhrase, score, "reminder2-2", {2, 0, 0, 0x20}},
    {kNoPhrase, score, "reminder3-0", {2, 0, 0, 0x40}},
    {kNoPhrase, score, "reminder3-1", {2, 0, 0, 0x80}},
    {kNoPhrase, score, "reminder3-2", {2, 0, 0, 0x100}},
    {kNoPhrase, score, "reminder3-3", {2, 0, 0, 0x200}},
    {kNoPhrase, score, "reminder4-0", {2, 0, 0, 0x400}},
    {kNoPhrase, score, "reminder4-1", {2, 0, 0, 0x800}},
    {kNoPhrase, score, "reminder4-2", {2, 0, 0, 0x1000}},
    {kNoPhrase, score, "reminder4-3", {2, 0, 0, 0x2000}},
    {kNoPhrase, score, "reminder4-4", {2, 0, 0, 0x4000}},
    {kNoPhrase, score, "reminder5-0", {2, 0, 0, 0x8000}},
    {kNoPhrase, score, "reminder5-1", {2, 0, 0, 0x10000}},
    {kNoPhrase, score, "reminder5-2", {2, 0, 0, 0x20000}},
    {kNoPhrase, score, "reminder5-3", {2, 0, 0, 0x40000}},
    {kNoPhrase, score, "reminder5-4", {2, 0, 0, 0x80000}},
    {kNoPhrase, score, "reminder5-5", {2, 0, 0, 0x100000}},

    // What a goal means, by the lead of the scorer's side after it, and by its time: in the first half, in
    // the first 70 % of the second half, and later.
    {kNoPhrase, goalReaction, "firstGoalFarBehindFirstHalf", {2, 0x40, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalFarBehindSecondHalf", {2, 0x100, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalFarBehindLate", {2, 0x80, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalFarBehindFirstHalf", {2, 0x200, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalFarBehindSecondHalf", {2, 0x800, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalFarBehindLate", {2, 0x400, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalBehindFirstHalf", {2, 1, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalBehindSecondHalf", {2, 4, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalBehindLate", {2, 2, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalBehindFirstHalf", {2, 8, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalBehindSecondHalf", {2, 0x20, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalBehindLate", {2, 0x10, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalOneBehindFirstHalf", {2, 0x200000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalOneBehindSecondHalf", {2, 0x800000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "firstGoalOneBehindLate", {2, 0x400000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalOneBehindFirstHalf", {2, 0x1000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalOneBehindSecondHalf", {2, 0x20000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "goalOneBehindLate", {2, 0x2000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "levelOneAllFirstHalf", {2, 0, 0x10000, 0, 0}},
    {kNoPhrase, goalReaction, "levelOneAllSecondHalf", {2, 0, 0x40000, 0, 0}},
    {kNoPhrase, goalReaction, "levelOneAllLate", {2, 0, 0x20000, 0, 0}},
    {kNoPhrase, goalReaction, "levelManyGoalsFirstHalf", {2, 0, 0x80000, 0, 0}},
    {kNoPhrase, goalReaction, "levelManyGoalsSecondHalf", {2, 0, 0x200000, 0, 0}},
    {kNoPhrase, goalReaction, "levelManyGoalsLate", {2, 0, 0x100000, 0, 0}},
    {kNoPhrase, goalReaction, "levelFirstHalf", {2, 0, 0x8000, 0, 0}},
    {kNoPhrase, goalReaction, "levelSecondHalf", {2, 0, 0x4000000, 0, 0}},
    {kNoPhrase, goalReaction, "levelLate", {2, 0, 0x400000, 0, 0}},
    {kNoPhrase, goalReaction, "openerFirstHalf", {2, 0, 0, 0, 0x200}},
    {kNoPhrase, goalReaction, "openerSecondHalf", {2, 0, 0, 0, 0x800}},
    {kNoPhrase, goalReaction, "openerLate", {2, 0, 0, 0, 0x400}},
    {kNoPhrase, goalReaction, "takesLeadFirstHalf", {2, 0, 0, 8, 0}},
    {kNoPhrase, goalReaction, "takesLeadSecondHalf", {2, 0, 0, 0x20, 0}},
    {kNoPhrase, goalReaction, "takesLeadLate", {2, 0, 0, 0x10, 0}},
    {kNoPhrase, goalReaction, "extendsLeadToNilFirstHalf", {2, 0, 0, 0, 0x1000}},
    {kNoPhrase, goalReaction, "extendsLeadToNilSecondHalf", {2, 0, 0, 0, 0x4000}},
    {kNoPhrase, goalReaction, "extendsLeadToNilLate", {2, 0, 0, 0, 0x2000}},
    {kNoPhrase, goalReaction, "extendsLeadFirstHalf", {2, 0, 0, 0x40, 0}},
    {kNoPhrase, goalReaction, "extendsLeadSecondHalf", {2, 0, 0, 0x100, 0}},
    {kNoPhrase, goalReaction, "extendsLeadLate", {2, 0, 0, 0x80, 0}},
    {kNoPhrase, goalReaction, "routToNilFirstHalf", {2, 0, 0, 0x800, 0}},
    {kNoPhrase, goalReaction, "routToNilSecondHalf", {2, 0, 0, 0x2000, 0}},
    {kNoPhrase, goalReaction, "routToNilLate", {2, 0, 0, 0x1000, 0}},
    {kNoPhrase, goalReaction, "routFirstHalf", {2, 0, 0, 0x200, 0}},
    {kNoPhrase, goalReaction, "routSecondHalf", {2, 0, 0, 0x4000, 0}},
    {kNoPhrase, goalReaction, "routLate", {2, 0, 0, 0x400, 0}},

    // The same after an own goal, for the side that conceded it.
    {kNoPhrase, goalReaction, "ownGoalFarBehindFirstHalf", {2, 0, 1, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalFarBehindSecondHalf", {2, 0, 4, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalFarBehindLate", {2, 0, 2, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneBehindFirstHalf", {2, 0x4000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneBehindSecondHalf", {2, 0x10000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneBehindLate", {2, 0x8000000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalLevelFirstHalf", {2, 0, 0x800000, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalLevelSecondHalf", {2, 0, 0x2000000, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalLevelLate", {2, 0, 0x1000000, 0, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneAheadFirstHalf", {2, 0, 0, 0x40000, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneAheadSecondHalf", {2, 0, 0, 0x100000, 0}},
    {kNoPhrase, goalReaction, "ownGoalOneAheadLate", {2, 0, 0, 0x80000, 0}},
    {kNoPhrase, goalReaction, "ownGoalFarAheadFirstHalf", {2, 0, 0, 0, 8}},
    {kNoPhrase, goalReaction, "ownGoalFarAheadSecondHalf", {2, 0, 0, 0, 0x20}},
    {kNoPhrase, goalReaction, "ownGoalFarAheadLate", {2, 0, 0, 0, 0x10}},

    // The same after a penalty.
    {kNoPhrase, goalReaction, "penaltyFarBehindFirstHalf", {2, 0, 8, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyFarBehindSecondHalf", {2, 0, 0x20, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyFarBehindLate", {2, 0, 0x10, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyOneBehindFirstHalf", {2, 0x1000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyOneBehindSecondHalf", {2, 0x4000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyOneBehindLate", {2, 0x2000, 0, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyLevelFirstHalf", {2, 0, 0x40, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyLevelSecondHalf", {2, 0, 0x100, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyLevelLate", {2, 0, 0x80, 0, 0}},
    {kNoPhrase, goalReaction, "penaltyOneAheadFirstHalf", {2, 0, 0, 0x8000, 0}},
    {kNoPhrase, goalReaction, "penaltyOneAheadSecondHalf", {2, 0, 0, 0x20000, 0}},
    {kNoPhrase, goalReaction, "penaltyOneAheadLate", {2, 0, 0, 0x10000, 0}},
    {kNoPhrase, goalReaction, "penaltyFarAheadFirstHalf", {2, 0, 0, 0, 1}},
    {kNoPhrase, goalReaction, "penaltyFarAheadSecondHalf", {2, 0, 0, 0, 4}},
    {kNoPhrase, goalReaction, "penaltyFarAheadLate", {2, 0, 0, 0, 2}},

    // Before a kick in a penalty shoot-out: what depends on it, and the score so far.
    {1711, shootoutKick, "suddenDeath", {1}},
    {1712, shootoutKick, "winsIfScored", {2}},
    {1713, shootoutKick, "losesIfMissed", {4}},
    {1714, shootoutKick, "nobodyHasScored", {8}},
    {1727, shootoutKick, "sideHasNotScored", {0x10000}},
    {1716, shootoutKick, "1-0", {0x20}},
    {1717, shootoutKick, "1-1", {0x40}},
    {1718, shootoutKick, "2-0", {0x80}},
    {1719, shootoutKick, "2-1", {0x100}},
    {1720, shootoutKick, "2-2", {0x200}},
    {1721, shootoutKick, "3-1", {0x400}},
    {1722, shootoutKick, "3-2", {0x800}},
    {1723, shootoutKick, "3-3", {0x1000}},
    {1724, shootoutKick, "4-3", {0x2000}},
    {1725, shootoutKick, "4-4", {0x4000}},
    {1726, shootoutKick, "5-5", {0x8000}},

    // Players leave the pitch.
    {1728, playerLeaves, "booked", {1, 1}},
    {1729, playerLeaves, "first", {1, 2}},
    {1730, playerLeaves, "injured", {1, 4}},
    {1731, playerLeaves, "unfit", {1, 8}},
    {1732, playerLeaves, "goalkeeper", {1, 0x10}},
    {1733, playerLeaves, "last", {1, 0x20}},
    {1734, playerLeaves, "bothSidesSeveral", {1, 0x40}},
    {1735, playerLeaves, "several", {1, 0x80}},
    {1736, playerLeaves, "oneOfEach", {1, 0x100}},
    {1737, playerLeaves, "two", {1, 0x200}},
    {1738, playerLeaves, "second", {1, 0x400}},

    // A challenge without a foul.
    {1739, tackle, "clumsy", {1, 1}},
    {1743, tackle, "missed", {1, 0x10}},
    {1744, tackle, "runnerStopped", {1, 0x20}},
    {1745, tackle, "lostInMidfield", {1, 0x40}},
    {1746, tackle, "heavySliding", {1, 0x80}},
    {1747, tackle, "heavy", {1, 0x100}},
    {1748, tackle, "wonInOtherBox", {1, 0x200}},
    {1749, tackle, "wonUpfield", {1, 0x400}},
    {1750, tackle, "wonInMidfield", {1, 0x800}},
    {1751, tackle, "wonInOwnBox", {1, 0x1000}},
    {1752, tackle, "wonNearOwnGoal", {1, 0x2000}},
    {1753, tackle, "wonAtTouchLine", {1, 0x4000}},
    {1755, tackle, "injury", {1, 0x10000}},
    {1756, tackle, "byMarkerMissed", {1, 0x20000}},
    {1757, tackle, "byMarkerClose", {1, 0x40000}},
    {1758, tackle, "byMarkerWon", {1, 0x80000}},
    {1759, tackle, "holderKeepsBall", {1, 0x100000}},
    {1760, tackle, "holderGetsAway", {1, 0x200000}},
    {1761, tackle, "holderUnderPressure", {1, 0x400000}},
    {1762, tackle, "heavyOffTheBallSliding", {1, 0x800000}},
    {1763, tackle, "heavyOffTheBall", {1, 0x1000000}},
    {1764, tackle, "brushedAside", {1, 0x2000000}},
    {1765, tackle, "slips", {1, 0x4000000}},
    {1766, tackle, "runnerDispossessed", {1, 0x8000000}},

    // A player is closely marked in his own third.
    {2, closeMarking, "noWayOut", {4}},
    {3, closeMarking, "mustPlayBack", {8}},

    // A side takes its time with the ball.
    {5, buildUp, "patient", {0x20}},

    // After a red card or a second yellow.
    {7, foulRemark, "badInjury", {2, 0x10, 0}},
    {6, foulRemark, "sillyBooking", {2, 0, 0x40}},
    {8, foulRemark, "harsh", {2, 0, 0x200}},
    {9, foulRemark, "oftenBooked", {2, 0, 0x400}},
    {10, foulRemark, "earlyOftenBooked", {2, 0, 0x800}},
    {11, foulRemark, "atACrucialTime", {2, 0, 0x1000}},
    {12, foulRemark, "early", {2, 0, 0x2000}},
    {13, foulRemark, "everyBookingTwice", {2, 0, 0x4000}},
    {15, foulRemark, "whileBehind", {2, 0, 0x40000}},
    {16, foulRemark, "whileLevel", {2, 0, 0x80000}},
    {17, foulRemark, "whileAhead", {2, 0, 0x100000}},
    {18, foulRemark, "injuredOpponent", {2, 0, 0x200000}},

    // After a yellow card.
    {19, foulRemark, "yellowEarlyAgain", {2, 0, 0x400000}},
    {20, foulRemark, "yellowEarly", {2, 0, 0x800000}},
    {21, foulRemark, "yellowInjuredOpponent", {2, 0, 0x1000000}},
    {22, foulRemark, "yellowOneOfMany", {2, 0, 0x8000000}},
    {23, foulRemark, "yellowSecondOfSide", {2, 0, 0x10000000}},

    // After a free kick.
    {24, foulRemark, "shootingRange", {4, 1, 0}},
    {26, foulRemark, "dangerousPlace", {4, 4, 0}},
    {27, foulRemark, "dangerousPlaceLate", {4, 8, 0}},
    {28, foulRemark, "injuredOpponentFree", {4, 0x20, 0}},
    {29, foulRemark, "badInjuryFree", {4, 0x10, 0}},
    {31, foulRemark, "noNeed", {4, 0x200, 0}},

    // After a penalty.
    {32, foulRemark, "penaltyAtEdge", {8, 0x2000, 0}},
    {33, foulRemark, "penaltyOftenBooked", {8, 0x4000, 0}},
    {34, foulRemark, "penaltyEarly", {8, 0x8000, 0}},
    {35, foulRemark, "penaltyEveryTime", {8, 0x10000, 0}},
    {36, foulRemark, "penaltyAtACrucialTime", {8, 0x20000, 0}},
    {37, foulRemark, "penaltyWhileBehind", {8, 0x40000, 0}},
    {38, foulRemark, "penaltyWhileLevel", {8, 0x80000, 0}},
    {39, foulRemark, "penaltyWhileAhead", {8, 0x100000, 0}},

    // An attack that meets a firm defence.
    {142, attackRemark, "noSpace", {2}},
    {143, attackRemark, "sideStillWithoutGoal", {0x40}},

    // The kind of chance that was missed.
    {598, chance, "afterSkillMove", {1, 2, 0}},
    {599, chance, "afterCornerFarWide", {1, 4, 0}},
    {600, chance, "poor", {1, 8, 0}},
    {603, chance, "firstOfSide", {1, 0x40, 0}},
    {604, chance, "firstOfMatch", {1, 0x80, 0}},
    {605, chance, "firstOfPlayer", {1, 0x100, 0}},
    {606, chance, "afterClearRun", {1, 0x200, 0}},
    {607, chance, "freeKickOffTarget", {1, 0x400, 0}},
    {608, chance, "close", {1, 0x800, 0}},
    {609, chance, "fromCloseIn", {1, 0x1000, 0}},
    {610, chance, "powerful", {1, 0x2000, 0}},
    {611, chance, "unfitShooter", {1, 0x4000, 0}},
    {612, chance, "secondInARow", {1, 0x8000, 0}},
    {613, chance, "afterKeepersLongKick", {1, 0x10000, 0}},
    {614, chance, "manyWithoutGoal", {1, 0x20000, 0}},
    {616, chance, "fromFarOrTightAngle", {1, 0x80000, 0}},
    {617, chance, "hadTime", {1, 0x100000, 0}},
    {619, chance, "alone", {1, 0, 1}},
    {620, chance, "playerNeverOnTarget", {1, 0x400000, 0}},
    {621, chance, "playerStillWithoutGoal", {1, 0x800000, 0}},
    {622, chance, "playersSecondMiss", {1, 0x1000000, 0}},
    {623, chance, "playersThirdMiss", {1, 0x2000000, 0}},
    {624, chance, "playersFifthMiss", {1, 0x4000000, 0}},
    {625, chance, "playersNinthMiss", {1, 0x8000000, 0}},
    {626, chance, "byScorer", {1, 0x10000000, 0}},
    {627, chance, "byScorerOfTwo", {1, 0x20000000, 0}},
    {628, chance, "byScorerOfThree", {1, 0x40000000, 0}},
    {629, chance, "byScorerOfMany", {1, 0x80000000, 0}},
    {650, chance, "tightAngle", {1, 0, 2}},
    {652, chance, "badAgain", {1, 0, 8}},
    {653, chance, "inRainLater", {1, 0, 0x10}},
    {654, chance, "shotFromClose", {1, 0, 0x20}},
    {655, chance, "inRain", {1, 0, 0x40}},
    {656, chance, "lobbed", {1, 0, 0x80}},
    {657, chance, "lobbedFromFar", {1, 0, 0x100}},

    // What the miss may cost in a tie over two legs.
    {630, chance, "tieStillFar", {2, 0, 0x800}},
    {631, chance, "tieOneGoalShort", {2, 0, 0x1000}},
    {632, chance, "tieWouldBeLevel", {2, 0, 0x2000}},
    {637, chance, "tieBehindFirstLeg", {2, 0, 0x4000}},
    {638, chance, "tieLevel", {2, 0, 0x8000}},
    {639, chance, "tieAheadFirstLeg", {2, 0, 0x10000}},

    // In a group whose first places go through.
    {633, chance, "groupGoingOut", {4, 0, 0x20000}},
    {634, chance, "groupWouldGoThrough", {4, 0, 0x40000}},
    {635, chance, "groupAlreadyThrough", {4, 0, 0x80000}},
    {636, chance, "groupAlreadyOut", {4, 0, 0x100000}},

    // In a league.
    {640, chance, "leagueRelegation", {8, 0, 0x200000}},
    {641, chance, "leagueTopTwoInReach", {8, 0, 0x400000}},
    {643, chance, "leagueTopInReach", {8, 0, 0x1000000}},
    {645, chance, "leagueWouldSecureTopTwo", {8, 0, 0x4000000}},
    {646, chance, "leagueWouldSecureTop", {8, 0, 0x8000000}},
    {647, chance, "leagueLastAnyway", {8, 0, 0x10000000}},
    {648, chance, "leagueChampionAnyway", {8, 0, 0x20000000}},
    {649, chance, "leagueSecondAnyway", {8, 0, 0x40000000}},

    // After a penalty.
    {661, penaltyRemark, "scoredAtACrucialTime", {1, 2}},
    {668, penaltyRemark, "scoredOffFrame", {1, 0x100}},
    {669, penaltyRemark, "scoredUnstoppable", {1, 0x200}},
    {671, penaltyRemark, "shootoutWide", {2, 0x800}},
    {672, penaltyRemark, "shootoutOver", {2, 0x1000}},
    {673, penaltyRemark, "frame", {2, 0x2000}},
    {674, penaltyRemark, "frameAndOut", {2, 0x4000}},

    // A star player's strength, and remarks on a close-up after a chance.
    {682, playerRemark, "heading", {1, 2, 0, 0}},
    {683, playerRemark, "passing", {1, 4, 0, 0}},
    {684, playerRemark, "shotPower", {1, 8, 0, 0}},
    {685, playerRemark, "pace", {1, 0x10, 0, 0}},
    {686, playerRemark, "tackling", {1, 0x20, 0, 0}},
    {688, playerRemark, "keeperAfterSave", {2, 0, 0x200000, 0}},
    {691, playerRemark, "shooterAfterMiss", {2, 0, 0x1000000, 0}},

    // The position of the player who has been sent off, and how many players his side has lost.
    {703, playerRemark, "defenderOff", {8, 0, 0, 0x10000}},
    {704, playerRemark, "midfielderOff", {8, 0, 0, 0x20000}},
    {705, playerRemark, "forwardOff", {8, 0, 0, 0x40000}},
    {707, playerRemark, "firstOff", {8, 0, 0, 0x80000}},
    {711, playerRemark, "starDefenderOff", {8, 0, 0, 0x800000}},
    {713, playerRemark, "starMidfielderOff", {8, 0, 0, 0x2000000}},
    {715, playerRemark, "starForwardOff", {8, 0, 0, 0x8000000}},
    {716, playerRemark, "thirdOff", {8, 0, 0, 0x10000000}},
    {717, playerRemark, "secondOff", {8, 0, 0, 0x20000000}},

    // Remarks on the shot, the keeper or the match after a save.
    {750, saveRemark, "shutsOutLater", {1, 1, 0}},
    {751, saveRemark, "shutsOut", {1, 2, 0}},
    {752, saveRemark, "shutsOutLaterInLead", {1, 4, 0}},
    {753, saveRemark, "shutsOutInLead", {1, 8, 0}},
    {755, saveRemark, "sidesFirstChance", {1, 0x20, 0}},
    {756, saveRemark, "sidesFirstChanceEarly", {1, 0x40, 0}},
    {757, saveRemark, "sidesFirstChanceLate", {1, 0x80, 0}},
    {758, saveRemark, "firstSaveAfterGoal", {1, 0x100, 0}},
    {759, saveRemark, "firstSave", {1, 0x200, 0}},
    {760, saveRemark, "firstSaveEarly", {1, 0x400, 0}},
    {761, saveRemark, "firstSaveLate", {1, 0x800, 0}},
    {763, saveRemark, "afterClearRun", {1, 0x2000, 0}},
    {764, saveRemark, "great", {1, 0x4000, 0}},
    {765, saveRemark, "awayFromKeeper", {1, 0x8000, 0}},
    {766, saveRemark, "afterKeepersLongKick", {1, 0x10000, 0}},
    {767, saveRemark, "straightAtKeeper", {1, 0x20000, 0}},
    {768, saveRemark, "withFewerMen", {1, 0x40000, 0}},
    {769, saveRemark, "withMoreMen", {1, 0x80000, 0}},
    {770, saveRemark, "busyDespiteGoals", {1, 0x100000, 0}},
    {771, saveRemark, "busyBehind", {1, 0x200000, 0}},
    {772, saveRemark, "busyAhead", {1, 0x400000, 0}},
    {773, saveRemark, "onlyChanceSoFar", {1, 0x800000, 0}},
    {774, saveRemark, "fromClose", {1, 0x1000000, 0}},
    {775, saveRemark, "playerDeniedAgain", {1, 0x2000000, 0}},
    {776, saveRemark, "byScorerOfThree", {1, 0x4000000, 0}},
    {777, saveRemark, "byScorerOfFour", {1, 0x8000000, 0}},
    {778, saveRemark, "byScorerOfFive", {1, 0x10000000, 0}},
    {779, saveRemark, "byScorerOfMany", {1, 0x20000000, 0}},
    {780, saveRemark, "fromFarOrTightAngle", {1, 0x40000000, 0}},
    {801, saveRemark, "afterManyConceded", {1, 0, 1}},
    {802, saveRemark, "inFirstSeconds", {1, 0, 2}},
    {803, saveRemark, "tightAngle", {1, 0, 4}},
    {804, saveRemark, "couldHaveDoneBetter", {1, 0, 8}},
    {806, saveRemark, "secondInARow", {1, 0, 0x20}},
    {807, saveRemark, "thirdInARow", {1, 0, 0x40}},
    {808, saveRemark, "manyInARow", {1, 0, 0x80}},

    // What the save is worth to the keeper's side in a tie, a group and a league.
    {785, saveRemark, "tieOneGoalShort", {2, 0, 0x100}},
    {786, saveRemark, "tieGoingThrough", {2, 0, 0x200}},
    {787, saveRemark, "tieWouldBeLevel", {2, 0, 0x400}},
    {788, saveRemark, "tieBehindFirstLeg", {2, 0, 0x800}},
    {789, saveRemark, "tieLevel", {2, 0, 0x1000}},
    {790, saveRemark, "tieAheadFirstLeg", {2, 0, 0x2000}},
    {781, saveRemark, "groupGoingOut", {4, 0, 0x4000}},
    {782, saveRemark, "groupGoingThrough", {4, 0, 0x8000}},
    {783, saveRemark, "groupAlreadyThrough", {4, 0, 0x10000}},
    {784, saveRemark, "groupAlreadyOut", {4, 0, 0x20000}},
    {791, saveRemark, "leagueLastAnyway", {8, 0, 0x40000}},
    {792, saveRemark, "leagueChampionAnyway", {8, 0, 0x80000}},
    {793, saveRemark, "leagueSecondAnyway", {8, 0, 0x100000}},
    {794, saveRemark, "leagueStaysUp", {8, 0, 0x200000}},
    {795, saveRemark, "leagueTopTwoInReach", {8, 0, 0x400000}},
    {796, saveRemark, "leagueTopInReach", {8, 0, 0x800000}},
    {799, saveRemark, "leagueSecuresTopTwo", {8, 0, 0x4000000}},
    {800, saveRemark, "leagueSecuresTop", {8, 0, 0x8000000}},

    // Remarks on a challenge.
    {821, challengeRemark, "slipperyPitch", {0x10}},
    {822, challengeRemark, "rough", {0x20}},
    {823, challengeRemark, "oneOfMany", {0x40}},

    // Introduces the number of attempts.
    {809, attemptLeadIn, "player", {4}},
    {810, attemptLeadIn, "side", {8}},

    // Completes the sentence after the number of attempts.
    {811, attemptEnd, "noGoal", {2}},

    // How badly the player is hurt.
    {812, injury, "light", {1}},
    {814, injury, "fair", {4}},
    {815, injury, "bad", {8}},
    {816, injury, "grave", {0x10}},

    // The side with the ball changes how it plays.
    {826, tactics, "attacks", {1}},
    {827, tactics, "defends", {2}},
    {831, tactics, "holdsLead", {0x20}},

    // The result of a match, for the side that the commentary follows.
    {kNoPhrase, result, "finalWhistle", {1, 0}},
    {kNoPhrase, result, "lostByGoldenGoal", {0x100, 0}},
    {kNoPhrase, result, "lostByGoldenOwnGoal", {0x200, 0}},
    {kNoPhrase, result, "wonByGoldenGoal", {0x40000, 0}},
    {kNoPhrase, result, "wonByGoldenOwnGoal", {0x80000, 0}},
    {kNoPhrase, result, "abandonedLost", {0x400, 0}},
    {kNoPhrase, result, "abandonedWon", {0x100000, 0}},
    {kNoPhrase, result, "shootoutLostByGoal", {0x800, 0}},
    {kNoPhrase, result, "shootoutLostByWideMiss", {0x1000, 0}},
    {kNoPhrase, result, "shootoutLostBySave", {0x2000, 0}},
    {kNoPhrase, result, "shootoutLostByFrame", {0x4000, 0}},
    {kNoPhrase, result, "shootoutWonByGoal", {0x400000, 0}},
    {kNoPhrase, result, "shootoutWonByWideMiss", {0x800000, 0}},
    {kNoPhrase, result, "shootoutWonBySave", {0x1000000, 0}},
    {kNoPhrase, result, "shootoutWonByFrame", {0x2000000, 0}},
    {1089, result, "lostClearly", {0x20, 0}},
    {1090, result, "lostHeavily", {0x40, 0}},
    {1091, result, "lostByOne", {0x80, 0}},
    {1099, result, "drawn", {0x8000, 0}},
    {1100, result, "wonClearly", {0x10000, 0}},
    {1101, result, "wonByOne", {0x20000, 0}},
    {1105, result, "wonHeavily", {0x200000, 0}},

    // The final score, by the higher and the lower number of goals.
    {1056, result, "0-0", {0, 1}},
    {1057, result, "1-0", {0, 2}},
    {1058, result, "1-1", {0, 4}},
    {1059, result, "2-0", {0, 8}},
    {1060, result, "2-1", {0, 0x10}},
    {1061, result, "2-2", {0, 0x20}},
    {1062, result, "3-0", {0, 0x40}},
    {1063, result, "3-1", {0, 0x80}},
    {1064, result, "3-2", {0, 0x100}},
    {1065, result, "3-3", {0, 0x200}},
    {1066, result, "4-0", {0, 0x400}},
    {1067, result, "4-1", {0, 0x800}},
    {1068, result, "4-2", {0, 0x1000}},
    {1069, result, "4-3", {0, 0x2000}},
    {1070, result, "4-4", {0, 0x4000}},
    {1071, result, "5-0", {0, 0x8000}},
    {1072, result, "5-1", {0, 0x10000}},
    {1073, result, "5-2", {0, 0x20000}},
    {1074, result, "5-3", {0, 0x40000}},
    {1075, result, "5-4", {0, 0x80000}},
    {1076, result, "5-5", {0, 0x100000}},
    {1077, result, "6-0", {0, 0x200000}},
    {1078, result, "6-1", {0, 0x400000}},
    {1079, result, "6-2", {0, 0x800000}},
    {1080, result, "6-3", {0, 0x1000000}},
    {1081, result, "6-4", {0, 0x2000000}},
    {1082, result, "6-5", {0, 0x4000000}},
    {1083, result, "6-6", {0, 0x8000000}},
    {1086, result, "manyGoals", {4, 0}},
    {1087, result, "manyGoalsLevel", {8, 0}},
    {1088, result, "manyGoalsOneSided", {0x10, 0}},

    // Announces the highlights.
    {1154, highlights, "follow", {1}},

    // Introduces the summary of a half.
    {1254, summaryLeadIn, "leadIn", {1}},

    // How the team that the commentary follows has lost.
    {114, verdict, "over", {1, 0, 0}},
    {40, verdict, "lostAsFavourite", {2, 0, 0}},
    {41, verdict, "lostAfterBigLead", {4, 0, 0}},
    {42, verdict, "lostToEarlyGoal", {8, 0, 0}},
    {43, verdict, "lostAmongEquals", {0x10, 0, 0}},
    {kNoPhrase, verdict, "abandonedLost", {0x20, 0, 0}},
    {45, verdict, "lostShootout", {0x40, 0, 0}},
    {46, verdict, "lostToLateGoal", {0x80, 0, 0}},
    {47, verdict, "lostWithFewerMen", {0x100, 0, 0}},
    {48, verdict, "lostDespitePossession", {0x200, 0, 0}},
    {49, verdict, "lostDespiteChances", {0x400, 0, 0}},
    {50, verdict, "lostToFewerMen", {0x800, 0, 0}},
    {51, verdict, "lostWithLittleOfTheBall", {0x1000, 0, 0}},
    {52, verdict, "lostWithFewChances", {0x2000, 0, 0}},
    {53, verdict, "lostByRout", {0x4000, 0, 0}},
    {54, verdict, "lostToOwnGoal", {0x8000, 0, 0}},
    {55, verdict, "lostToPenalty", {0x10000, 0, 0}},
    {56, verdict, "lostWithoutGoal", {0x20000, 0, 0}},
    {59, verdict, "lostAsOutsider", {0x100000, 0, 0}},
    {kNoPhrase, verdict, "highlightsFollow", {0x200000, 0, 0}},

    // How it has drawn.
    {61, verdict, "drawNobodyGotAway", {0, 1, 0}},
    {62, verdict, "drawnAsFavourite", {0, 2, 0}},
    {63, verdict, "drawAfterComeback", {0, 4, 0}},
    {64, verdict, "drawAfterLostLead", {0, 8, 0}},
    {65, verdict, "drawnAmongEquals", {0, 0x10, 0}},
    {66, verdict, "drawnWithFewerMen", {0, 0x20, 0}},
    {67, verdict, "drawnDespiteLessOfTheBall", {0, 0x40, 0}},
    {68, verdict, "drawnWithFewChances", {0, 0x80, 0}},
    {69, verdict, "drawnWithManyGoals", {0, 0x100, 0}},
    {70, verdict, "drawnAgainstFewerMen", {0, 0x200, 0}},
    {71, verdict, "drawnDespitePossession", {0, 0x400, 0}},
    {72, verdict, "drawnDespiteChances", {0, 0x800, 0}},
    {73, verdict, "drawnGoalless", {0, 0x1000, 0}},
    {74, verdict, "drawnAsOutsider", {0, 0x2000, 0}},

    // How it has won.
    {75, verdict, "wonAsFavourite", {0, 0, 1}},
    {76, verdict, "wonAfterBigDeficit", {0, 0, 2}},
    {77, verdict, "wonByEarlyGoal", {0, 0, 4}},
    {78, verdict, "wonAmongEquals", {0, 0, 8}},
    {kNoPhrase, verdict, "abandonedWon", {0, 0, 0x10}},
    {80, verdict, "wonShootout", {0, 0, 0x20}},
    {81, verdict, "wonByLateGoal", {0, 0, 0x40}},
    {82, verdict, "wonWithFewerMen", {0, 0, 0x80}},
    {83, verdict, "wonWithLessOfTheBall", {0, 0, 0x100}},
    {84, verdict, "wonWithFewChances", {0, 0, 0x200}},
    {85, verdict, "wonAgainstFewerMen", {0, 0, 0x400}},
    {86, verdict, "wonWithPossession", {0, 0, 0x800}},
    {87, verdict, "wonWithMoreChances", {0, 0, 0x1000}},
    {88, verdict, "wonByRout", {0, 0, 0x2000}},
    {89, verdict, "wonByOwnGoal", {0, 0, 0x4000}},
    {90, verdict, "wonByPenalty", {0, 0, 0x8000}},
    {91, verdict, "wonToNil", {0, 0, 0x10000}},
    {94, verdict, "wonAsOutsider", {0, 0, 0x80000}},

    // What the result means for the team that the commentary follows, in its group or tie.
    {95, tieOutcome, "lastGroupMatch", {1}},
    {96, tieOutcome, "groupOut", {2}},
    {97, tieOutcome, "groupThrough", {4}},
    {98, tieOutcome, "secondLegNotWon", {8}},
    {99, tieOutcome, "outOnPenalties", {0x10}},
    {100, tieOutcome, "outInQuarterFinal", {0x20}},
    {101, tieOutcome, "outBeforeFinal", {0x40}},
    {102, tieOutcome, "outNarrowly", {0x80}},
    {103, tieOutcome, "out", {0x100}},
    {104, tieOutcome, "outAfterTurnaround", {0x200}},
    {105, tieOutcome, "outOnAwayGoals", {0x400}},
    {106, tieOutcome, "throughNarrowly", {0x800}},
    {107, tieOutcome, "through", {0x1000}},
    {108, tieOutcome, "throughAfterTurnaround", {0x2000}},
    {109, tieOutcome, "throughOnAwayGoals", {0x4000}},
    {110, tieOutcome, "throughToFinal", {0x8000}},
    {111, tieOutcome, "throughToSemiFinal", {0x10000}},
    {112, tieOutcome, "secondLegWon", {0x20000}},
    {113, tieOutcome, "throughOnPenalties", {0x40000}},

    // How the match has gone so far, and the last words of a period.
    {299, halfTimeSummary, "closeManyChances", {1}},
    {300, halfTimeSummary, "close", {2}},
    {301, halfTimeSummary, "closeOneSideMoreChances", {4}},
    {302, halfTimeSummary, "closeOneSideMorePossession", {8}},
    {303, halfTimeSummary, "littleHappened", {0x10}},
    {304, halfTimeSummary, "keepersBusy", {0x20}},
    {305, halfTimeSummary, "severalSentOff", {0x40}},
    {306, halfTimeSummary, "severalInjuries", {0x80}},
    {307, halfTimeSummary, "severalPenalties", {0x100}},
    {308, halfTimeSummary, "oneSentOff", {0x200}},
    {309, halfTimeSummary, "oneInjury", {0x400}},
    {310, halfTimeSummary, "onePenalty", {0x800}},
    {311, halfTimeSummary, "endToEndManyGoals", {0x1000}},
    {312, halfTimeSummary, "endToEndFewGoals", {0x2000}},
    {313, halfTimeSummary, "endToEndOneSided", {0x4000}},
    {314, halfTimeSummary, "midfieldOneSided", {0x8000}},
    {315, halfTimeSummary, "midfieldManyGoals", {0x10000}},
    {316, halfTimeSummary, "midfieldFewGoals", {0x20000}},
    {kNoPhrase, halfTimeSummary, "highlightsFollow", {0x40000}},
    {318, halfTimeSummary, "nobodyGetsAway", {0x80000}},
    {319, halfTimeSummary, "awayGoalsDecide", {0x100000}},
    {320, halfTimeSummary, "tieDeadLevel", {0x200000}},
    {321, halfTimeSummary, "trailingSideHadChances", {0x400000}},
    {322, halfTimeSummary, "trailingSideHadBall", {0x800000}},
    {323, halfTimeSummary, "leaderHadChances", {0x1000000}},
    {324, halfTimeSummary, "leaderHadBall", {0x2000000}},

    // The same in a single sentence.
    {kNoPhrase, halfTimeStats, "closeManyChances", {1}},
    {kNoPhrase, halfTimeStats, "close", {2}},
    {kNoPhrase, halfTimeStats, "closeOneSideMoreChances", {4}},
    {kNoPhrase, halfTimeStats, "closeOneSideMorePossession", {8}},
    {kNoPhrase, halfTimeStats, "littleHappened", {0x10}},
    {kNoPhrase, halfTimeStats, "keepersBusy", {0x20}},
    {kNoPhrase, halfTimeStats, "nobodyGetsAway", {0x80000}},
    {kNoPhrase, halfTimeStats, "trailingSideHadChances", {0x400000}},
    {kNoPhrase, halfTimeStats, "trailingSideHadBall", {0x800000}},
    {kNoPhrase, halfTimeStats, "leaderHadChances", {0x1000000}},
    {kNoPhrase, halfTimeStats, "leaderHadBall", {0x2000000}},

    // An own goal.
    {kNoPhrase, ownGoal, "cry", {}},

    // A run to the goal line on the wing.
    {kNoPhrase, deepRun, "toGoalLine", {}},

    // A player on the ball is in a position to score.
    {kNoPhrase, scoringRun, "inRange", {}},

    // Extra time begins although one side is ahead; or it ends without a goal in a group match.
    {kNoPhrase, extraTime, "beginsWithLeader", {1}},
    {kNoPhrase, extraTime, "endsGoalless", {2}},

    // A player leaves who wasn't very active.
    {kNoPhrase, departure, "quietMatch", {0x20}},

    // Ironic remarks, each used at most once in a match.
    {kNoPhrase, aside, "clearance", {1, 1}},
    {kNoPhrase, aside, "longRun", {2, 1}},
    {kNoPhrase, aside, "greatSave", {4, 1}},
    {kNoPhrase, aside, "starPasser", {8, 1}},
    {kNoPhrase, aside, "comfortableLead", {0x10, 1}},

    // The ball is out, in a match of the championship. The first phrase is for neutral ground.
    {kNoPhrase, internationalRestart, "neutral", {1}},
    {kNoPhrase, internationalRestart, "home", {2}},

    // What a result means in the championship.
    {kNoPhrase, cupProgress, "quarterFinalWon", {1}},
    {kNoPhrase, cupProgress, "quarterFinalWonByGoldenGoal", {2}},
    {kNoPhrase, cupProgress, "quarterFinalWonOnPenalties", {4}},
    {kNoPhrase, cupProgress, "quarterFinalLost", {0x10000}},
    {kNoPhrase, cupProgress, "semiFinalWon", {0x20000}},
    {kNoPhrase, cupProgress, "semiFinalWonByGoldenGoal", {8}},
    {kNoPhrase, cupProgress, "semiFinalWonOnPenalties", {0x10}},
    {kNoPhrase, cupProgress, "semiFinalLost", {0x40000}},
    {kNoPhrase, cupProgress, "finalWon", {0x40}},
    {kNoPhrase, cupProgress, "finalLost", {0x20}},
    {kNoPhrase, cupProgress, "qualifierWon", {0x80}},
    {kNoPhrase, cupProgress, "laterQualifierWon", {0x100}},
    {kNoPhrase, cupProgress, "qualifierLost", {0x200}},
    {kNoPhrase, cupProgress, "laterQualifierLost", {0x400}},
    {kNoPhrase, cupProgress, "playOffFirstLegWon", {0x800}},
    {kNoPhrase, cupProgress, "playOffSecondLegWon", {0x80000}},
    {kNoPhrase, cupProgress, "playOffFirstLegLost", {0x1000}},
    {kNoPhrase, cupProgress, "playOffSecondLegLost", {0x2000}},
    {kNoPhrase, cupProgress, "finalsMatchWon", {0x4000}},
    {kNoPhrase, cupProgress, "finalsMatchLost", {0x8000}},
};

// Is not constexpr on purpose: a call at compile time, which an unknown name causes, is then an error.
inline void noSuchPhrase() {}

// Returns the index of the phrase's row, or the number of rows if there is none. (It returns no pointer,
// because the sanitized build can't compare one with null at compile time.)
constexpr std::size_t findPhrase(std::string_view fullName)
{
    // Finds the first point, which separates the event from the phrase. Without a point, the
    // search gives npos: the event then becomes the entire string, and so does the name, because
    // npos + 1 wraps round to 0. Such a string finds a row only if an event has a phrase of the
    // same name as itself; otherwise the call ends as an unknown name.
    const std::size_t point = fullName.find('.');
    // Splits "result.2-1" into "result" and "2-1". Both are views into the caller's string, so
    // nothing is copied, which also suits evaluation at compile time. A second point would remain
    // part of the name. The comparison is exact, including upper and lower case.
    const std::string_view event = fullName.substr(0, point), name = fullName.substr(point + 1);
    // First translates the event's name into its enumerator, then looks for a row in which both
    // the event and the name agree. Both tests are needed, since "level" for example belongs to
    // missScore and to saveScore. The rows of an event needn't stand together: those of clock,
    // foul and score are spread over several groups with comments between them. The search goes
    // through the table row by row, but PhraseName runs it while compiling, so it costs nothing
    // during a match.
    for (const SpeechEventInfo& info : SpeechEventNames::kEvents)
        if (info.name == event)
            for (std::size_t row = 0; row < std::size(kPhraseTable); row++)
                if (kPhraseTable[row].event == info.event && kPhraseTable[row].name == name)
                    return row;
    // One past the last valid index, so it can't be mistaken for a row. The caller must compare
    // before it uses the row. Adding this value to the start of the table still gives a valid end
    // pointer, which is why PhraseName can set its member first and test afterwards.
    return std::size(kPhraseTable);
}
} // namespace PhraseNames

// A phrase's name in a call, such as COMMENTARY_say("miss.justWide"). For phrases that are listed by score,
// count or time, adding a number selects a later row of the table: PhraseName("result.0-0") + 3.
class PhraseName
{
public:
    // Must be evaluated while compiling, so the argument has to be a constant; a string that is
    // put together at run time is refused. The constructor isn't explicit, which lets callers pass
    // a literal where a PhraseName is expected. That doesn't work for a choice made at run time:
    // the expression `a ? "x.y" : "x.z"` would be an ordinary pointer that isn't known when
    // compiling. Each branch must therefore be wrapped as PhraseName("..."), as the callers in
    // periods.cpp do.
    consteval PhraseName(const char* fullName)
        : m_phrase(PhraseNames::kPhraseTable + PhraseNames::findPhrase(fullName))
    {
        // The search has no row for a misspelt name, and this branch then calls a function that
        // can't run at compile time, so the build stops at the faulty call. For a known name the
        // branch isn't taken and the call does no harm. Thanks to this, a PhraseName made from a
        // string refers to a real row, and the functions that take one don't need to test for
        // null.
        if (PhraseNames::findPhrase(fullName) == std::size(PhraseNames::kPhraseTable))
            PhraseNames::noSuchPhrase();
    }
    // Gives access to the fields of the row, as in phrase->number. It doesn't test the pointer,
    // and relies on the constructor and on the callers of operator+ to have chosen an existing
    // row.
    constexpr const Phrase* operator->() const { return m_phrase; }
    // Returns the row in the table itself and not a copy. COMMENTARY_addCandidate depends on this:
    // it takes the address of the result and keeps it in a slot after the PhraseName is gone.
    constexpr const Phrase& operator*() const { return *m_phrase; }
    // Moves by rows of the table, not by phrase numbers. "halfTimeScore.0-0" plus 4 is 2-1,
    // because 2 * 3 / 2 + 1 = 4. At run time nothing checks the distance, and a step that is too
    // long lands on a row of another meaning or even of another event. The caller has to keep the
    // limit: sayHalfTime adds only up to five goals, and COMMENTARY_offerScoreLine up to six. It
    // is constexpr and not consteval, since the score is known only during the match.
    constexpr PhraseName operator+(int rows) const { return PhraseName(m_phrase + rows); }

private:
    // Used by operator+ alone. It is private so that other code can't wrap any pointer it likes
    // and get round the check of the name. It is also explicit, so a pointer to a Phrase doesn't
    // turn into a PhraseName unnoticed. Unlike the public constructor it may run during the match,
    // which adding a computed number of rows requires.
    constexpr explicit PhraseName(const Phrase* phrase) : m_phrase(phrase) {}

    // Points to a row of kPhraseTable and doesn't own it. It is the only member, so a PhraseName
    // is as cheap to copy as a pointer and is passed by value. There is no default constructor and
    // thus no empty PhraseName: code that may have nothing to say uses std::optional<PhraseName>,
    // as the helpers for the half-time summary do.
    const Phrase* m_phrase;
};
