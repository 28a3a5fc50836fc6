// The events that the commentator can speak about, and the arguments of each. The commentary, forge and the
// texts in content/speech/ share these names.
//
// A call consists of a speech event and up to 18 arguments. Most arguments are masks: each bit stands for a
// fact that is true at this moment, and a line is selected whose required bits are all set. The bits of an
// argument of kind `call` have no meaning of their own; phrases.h names their combinations.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// Data files contain these numbers.
enum class SpeechEvent : std::uint8_t
{
    homeCrowd = 0,
    defending = 1,
    foul = 2,
    clock = 3,
    halfTimeScore = 6,
    goalkeeping = 7,
    starLeadIn = 9,
    miss = 10,
    missScore = 11,
    kick = 12,
    attemptCount = 13,
    restart = 14,
    pass = 15,
    penalty = 16,
    starStrength = 17,
    replay = 19,
    save = 21,
    saveScore = 22,
    score = 23,
    goalReaction = 24,
    shootoutKick = 25,
    playerLeaves = 26,
    tackle = 28,
    teamStyle = 29,
    closeMarking = 32,
    buildUp = 33,
    foulRemark = 34,
    attackRemark = 35,
    chance = 39,
    penaltyRemark = 41,
    playerRemark = 42,
    saveRemark = 45,
    challengeRemark = 47,
    attemptLeadIn = 48,
    attemptEnd = 49,
    injury = 50,
    tactics = 51,
    stageResult = 69,
    result = 71,
    highlights = 74,
    summaryLeadIn = 76,
    verdict = 77,
    tieOutcome = 78,
    halfTimeSummary = 80,
    playerName = 83,
    goal = 84,
    goalAnalysis = 85,
    goalReplay = 86,
    ownGoal = 88,
    goalMeaning = 90,
    ownGoalReplay = 91,
    replayDrawing = 92,
    ownGoalMeaning = 93,
    introduction = 94,
    scene = 96,
    deepRun = 99,
    cross = 100,
    scoringRun = 101,
    run = 102,
    longShot = 103,
    scorerAgain = 105,
    extraTime = 110,
    cupProgress = 111,
    championshipIntroduction = 112,
    departure = 115,
    aside = 116,
    halfTimeStats = 117,
    internationalRestart = 118,
    scorer = 119,
    fixture = 120,
    goalScore = 121,
    halfTimeLeader = 122,
    finalScore = 123,
    winner = 124,
    sideName = 125, // isn't used in calls: the recordings of team names have this number
    halfTimeLevel = 126,
    tieWinner = 127,
};

// The kinds of arguments.
enum class SpeechMask : std::uint8_t
{
    none, // always 0
    call,
    number, // a player's id
    team,   // SPEECH_sideNumber()
    side,
    goalDifference,
    teamGoals,
    time,
    playerGoals,
    playerChances,
    teamChances,
    playerContext,
    goalMouth,
    shotContext,
    ballFlight,
    playerArea,
    shotLine,
    shotDistance,
    position,
    playersOnPitch,
    score,
    standing,
    coin,
    matchUp,
    weather,
    stadium,
    lighting,
    competition,
    championshipRound,
    season,
    tie,
    stage,
    formation,
    lastGroupMatch,
    run,
    table,
    runKind,
    runPlace,
    longShot,
    crossHeight,
    crossSide,
    wing,
    emphasis,
    nameUse,
    lead,
    teamStyle,
    resultStage,
    resultLost,
    resultWon,
    resultGroup,
    replayDetail,
    scene // one bit for each remark that a cut-scene can request, by its number
};

struct SpeechEventInfo
{
    static constexpr int kMostArguments = 18;

    SpeechEvent event;
    std::string_view name;
    int argumentCount;
    std::array<SpeechMask, kMostArguments> arguments;
};

namespace SpeechEventNames
{
using enum SpeechMask;
inline constexpr SpeechEventInfo kEvents[] = {
    {SpeechEvent::homeCrowd, "homeCrowd", 1, {call}},
    {SpeechEvent::defending, "defending", 2, {call, call}},
    {SpeechEvent::foul, "foul", 2, {call, call}},
    {SpeechEvent::clock, "clock", 3, {call, call, call}},
    {SpeechEvent::halfTimeScore, "halfTimeScore", 1, {call}},
    {SpeechEvent::goalkeeping, "goalkeeping", 2, {call, call}},
    {SpeechEvent::starLeadIn, "starLeadIn", 1, {call}},
    {SpeechEvent::miss, "miss", 1, {call}},
    {SpeechEvent::missScore, "missScore", 1, {call}},
    {SpeechEvent::kick, "kick", 2, {call, call}},
    {SpeechEvent::attemptCount, "attemptCount", 1, {call}},
    {SpeechEvent::restart, "restart", 3, {call, call, call}},
    {SpeechEvent::pass, "pass", 2, {call, call}},
    {SpeechEvent::penalty, "penalty", 2, {call, call}},
    {SpeechEvent::starStrength, "starStrength", 3, {call, call, call}},
    {SpeechEvent::replay, "replay", 1, {call}},
    {SpeechEvent::save, "save", 3, {call, call, call}},
    {SpeechEvent::saveScore, "saveScore", 1, {call}},
    {SpeechEvent::score, "score", 4, {call, call, call, call}},
    {SpeechEvent::goalReaction, "goalReaction", 5, {call, call, call, call, call}},
    {SpeechEvent::shootoutKick, "shootoutKick", 1, {call}},
    {SpeechEvent::playerLeaves, "playerLeaves", 2, {call, call}},
    {SpeechEvent::tackle, "tackle", 2, {call, call}},
    {SpeechEvent::teamStyle, "teamStyle", 2, {lead, teamStyle}},
    {SpeechEvent::closeMarking, "closeMarking", 1, {call}},
    {SpeechEvent::buildUp, "buildUp", 1, {call}},
    {SpeechEvent::foulRemark, "foulRemark", 3, {call, call, call}},
    {SpeechEvent::attackRemark, "attackRemark", 1, {call}},
    {SpeechEvent::chance, "chance", 3, {call, call, call}},
    {SpeechEvent::penaltyRemark, "penaltyRemark", 2, {call, call}},
    {SpeechEvent::playerRemark, "playerRemark", 4, {call, call, call, call}},
    {SpeechEvent::saveRemark, "saveRemark", 3, {call, call, call}},
    {SpeechEvent::challengeRemark, "challengeRemark", 1, {call}},
    {SpeechEvent::attemptLeadIn, "attemptLeadIn", 1, {call}},
    {SpeechEvent::attemptEnd, "attemptEnd", 1, {call}},
    {SpeechEvent::injury, "injury", 1, {call}},
    {SpeechEvent::tactics, "tactics", 1, {call}},
    {SpeechEvent::stageResult, "stageResult", 4, {resultStage, resultLost, resultWon, resultGroup}},
    {SpeechEvent::result, "result", 2, {call, call}},
    {SpeechEvent::highlights, "highlights", 1, {call}},
    {SpeechEvent::summaryLeadIn, "summaryLeadIn", 1, {call}},
    {SpeechEvent::verdict, "verdict", 3, {call, call, call}},
    {SpeechEvent::tieOutcome, "tieOutcome", 1, {call}},
    {SpeechEvent::halfTimeSummary, "halfTimeSummary", 1, {call}},
    {SpeechEvent::playerName, "playerName", 3, {number, emphasis, nameUse}},
    {SpeechEvent::goal,
     "goal",
     10,
     {teamGoals, side, goalDifference, time, teamChances, playerContext, score, shotContext, goalMouth,
      playerGoals}},
    {SpeechEvent::goalAnalysis,
     "goalAnalysis",
     15,
     {playerContext, goalDifference, position, playerGoals, teamChances, teamGoals, time, side, playerChances,
      playersOnPitch, goalMouth, shotLine, score, shotContext, ballFlight}},
    {SpeechEvent::goalReplay,
     "goalReplay",
     18,
     {playerContext, goalDifference, time, side, coin, shotContext, goalMouth, position, playerGoals,
      playerArea, shotLine, ballFlight, teamChances, teamGoals, playerChances, shotDistance, playersOnPitch,
      score}},
    {SpeechEvent::ownGoal, "ownGoal", 1, {call}},
    {SpeechEvent::goalMeaning, "goalMeaning", 5, {standing, time, teamGoals, goalDifference, playerContext}},
    {SpeechEvent::ownGoalReplay, "ownGoalReplay", 3, {goalDifference, time, position}},
    {SpeechEvent::replayDrawing, "replayDrawing", 1, {replayDetail}},
    {SpeechEvent::ownGoalMeaning, "ownGoalMeaning", 2, {goalDifference, side}},
    {SpeechEvent::introduction,
     "introduction",
     17,
     {stadium, matchUp, lighting, weather, stage, formation, none, tie, none, none, none, none,
      lastGroupMatch, run, table, competition, season}},
    {SpeechEvent::scene, "scene", 1, {scene}},
    {SpeechEvent::deepRun, "deepRun", 1, {call}},
    {SpeechEvent::cross, "cross", 3, {crossHeight, crossSide, wing}},
    {SpeechEvent::scoringRun, "scoringRun", 1, {call}},
    {SpeechEvent::run, "run", 2, {runKind, runPlace}},
    {SpeechEvent::longShot, "longShot", 1, {longShot}},
    {SpeechEvent::scorerAgain, "scorerAgain", 1, {number}},
    {SpeechEvent::extraTime, "extraTime", 1, {call}},
    {SpeechEvent::cupProgress, "cupProgress", 1, {call}},
    {SpeechEvent::championshipIntroduction,
     "championshipIntroduction",
     6,
     {championshipRound, stadium, matchUp, lighting, weather, formation}},
    {SpeechEvent::departure, "departure", 1, {call}},
    {SpeechEvent::aside, "aside", 2, {call, call}},
    {SpeechEvent::halfTimeStats, "halfTimeStats", 1, {call}},
    {SpeechEvent::internationalRestart, "internationalRestart", 1, {call}},
    {SpeechEvent::scorer, "scorer", 1, {number}},
    {SpeechEvent::fixture, "fixture", 2, {team, team}},
    {SpeechEvent::goalScore, "goalScore", 3, {team, team, score}},
    {SpeechEvent::halfTimeLeader, "halfTimeLeader", 2, {team, team}},
    {SpeechEvent::finalScore, "finalScore", 3, {team, team, score}},
    {SpeechEvent::winner, "winner", 2, {team, team}},
    {SpeechEvent::halfTimeLevel, "halfTimeLevel", 2, {team, team}},
    {SpeechEvent::tieWinner, "tieWinner", 3, {team, team, score}},
};
} // namespace SpeechEventNames

// Returns the number by which recordings refer to a team. It has 16 bits, which some ids exceed; forge checks
// that no two teams share a number.
constexpr std::uint32_t SPEECH_sideNumber(int teamId)
{
    return std::uint32_t(teamId) & 0xFFFF;
}

constexpr const SpeechEventInfo& SPEECH_infoOf(SpeechEvent event)
{
    for (const SpeechEventInfo& info : SpeechEventNames::kEvents)
        if (info.event == event)
            return info;
    return SpeechEventNames::kEvents[0];
}
