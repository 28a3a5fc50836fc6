#include "audio/commentary/masks.h"

#include "ai/player/receive/touch.h"
#include "ai/team/decide/shot_kick.h"
#include "audio/commentary/competition.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/tallies.h"
#include "audio/match_kind.h"
#include "db/select.h"
#include "match/ball/predict.h"
#include "match/core/actors.h"
#include "match/flow/tracker.h"
#include "match/line_up/positions.h"
#include "match/pitch/conditions.h"
#include "pres/replay/highlight_events.h"
#include "system/settings.h"

static constexpr std::uint32_t when(bool condition, std::uint32_t bits)
{
    return condition ? bits : 0;
}

// Returns the bit for a count up to `most`, or 0 for a larger one.
static constexpr std::uint32_t countBit(int count, int most)
{
    return count <= most ? 1u << count : 0;
}

// --- score and time

std::uint32_t COMMENTARY_scoreMask()
{
    constexpr int kMostListed = 6;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    if (score.high <= kMostListed)
        return 1u << score.row();
    return score.isOneSided() ? MASK_of(SpeechMask::score, "manyGoalsOneSided")
                              : MASK_of(SpeechMask::score, "manyGoalsClose");
}

std::uint32_t COMMENTARY_teamGoalsMask(int team)
{
    constexpr int kMostListed = 15, kMany = 3;
    const int goals = COMMENTARY_goalsOf(team);
    if (goals == 0)
        return 0;
    return when(goals > kMostListed, MASK_of(SpeechMask::teamGoals, "moreThan15")) |
           countBit(goals, kMostListed) |
           when(goals >= kMany, MASK_of(SpeechMask::teamGoals, "threeOrMore")) |
           when(goals == 1 && COMMENTARY_goalsOf(1 - team) == 0,
                MASK_of(SpeechMask::teamGoals, "onlyGoalOfMatch"));
}

static consteval std::uint32_t differenceBits(std::string_view names)
{
    return MASK_of(SpeechMask::goalDifference, names);
}

std::uint32_t COMMENTARY_goalDifferenceMask(int team)
{
    constexpr int kMost = 3;
    constexpr std::array<std::uint32_t, 2 * kMost + 1> kByLead = {
        differenceBits("threeBehind"),
        differenceBits("twoBetween twoBehind wellBehind"),
        differenceBits("oneBetween oneBehind"),
        differenceBits("level levelOrOneAhead"),
        differenceBits("oneBetween oneAhead levelOrOneAhead"),
        differenceBits("twoBetween twoAhead wellAhead"),
        differenceBits("threeAhead")};
    const int lead = COMMENTARY_leadOf(team);
    return kByLead[std::clamp(lead, -kMost, kMost) + kMost];
}

static consteval std::uint32_t timeBits(std::string_view names)
{
    return MASK_of(SpeechMask::time, names);
}

namespace
{

struct PeriodBits
{
    std::uint32_t always, opening, firstPart, secondPart, lastMinutes, addedTime;
};

} // namespace

std::uint32_t COMMENTARY_timeMask()
{
    constexpr int kFiveMinutes = 300, kTenMinutes = 600;
    constexpr PeriodBits kPeriodBits[] = {
        {timeBits("firstHalf"), timeBits("firstHalfOpening"), timeBits("firstHalfEarly"),
         timeBits("firstHalfLate"), timeBits("firstHalfLastMinutes firstHalfClosing"),
         timeBits("firstHalfAddedTime firstHalfClosing")},
        {timeBits("afterFirstHalf"), timeBits("secondHalfOpening"), timeBits("secondHalfEarly"),
         timeBits("secondHalfLate"), timeBits("lastMinutes closing"), timeBits("addedTime closing")},
        {timeBits("afterFirstHalf extraTimeFirstHalf"), timeBits("extraTimeOpening"), 0, 0,
         timeBits("extraTimeHalfLastMinutes"), timeBits("extraTimeHalfAddedTime")},
        {timeBits("afterFirstHalf extraTimeSecondHalf"), timeBits("extraTimeSecondHalfOpening"), 0, 0,
         timeBits("extraTimeLastMinutes"), timeBits("extraTimeAddedTime")}};
    const MatchClock& clock = match().state.clock;
    if (clock.period >= std::ssize(kPeriodBits))
        return timeBits("afterFirstHalf");
    const PeriodBits& bits = kPeriodBits[clock.period];
    const int length = match().state.periods[clock.period].minutes * 60;
    const int elapsed = clock.periodLength ? clock.periodTime * length / clock.periodLength : 0;
    const int remaining = length - elapsed;
    const std::uint32_t always = bits.always | when(clock.period == kSecondHalf && remaining <= kTenMinutes,
                                                    timeBits("lastTenMinutes"));
    return always | (remaining < 0               ? bits.addedTime
                     : remaining <= kFiveMinutes ? bits.lastMinutes
                     : elapsed <= kFiveMinutes   ? bits.opening
                     : 2 * elapsed <= length     ? bits.firstPart
                                                 : bits.secondPart);
}

// --- teams and players

std::uint32_t COMMENTARY_playersOnPitchMask(int team)
{
    constexpr int kFull = 11, kFewest = 8;
    constexpr std::array<std::uint32_t, 3> kAgainstEleven = {
        MASK_of(SpeechMask::playersOnPitch, "tenAgainstEleven"),
        MASK_of(SpeechMask::playersOnPitch, "nineAgainstEleven"),
        MASK_of(SpeechMask::playersOnPitch, "eightAgainstEleven")};
    const int own = match().teams[team].playerCount;
    const int other = match().teams[1 - team].playerCount;
    std::uint32_t bits = own >= kFewest && own <= kFull ? 1u << (kFull - own) : 0;
    if (other == kFull && own < kFull && own >= kFewest)
        bits |= kAgainstEleven[kFull - 1 - own];
    return bits | when(own > other, MASK_of(SpeechMask::playersOnPitch, "moreThanOther")) |
           when(own < other, MASK_of(SpeechMask::playersOnPitch, "fewerThanOther"));
}

std::uint32_t COMMENTARY_sideMask(bool byHome, bool ownGoal)
{
    const std::uint32_t base =
        ownGoal ? MASK_of(SpeechMask::side, "ownGoal") : MASK_of(SpeechMask::side, "goal");
    if (AUDIO_isKnockoutMatch())
        return base;
    if (byHome)
        return base | MASK_of(SpeechMask::side, "home") |
               when(ownGoal, MASK_of(SpeechMask::side, "ownGoalForHome"));
    return base | MASK_of(SpeechMask::side, "away") |
           when(ownGoal, MASK_of(SpeechMask::side, "ownGoalForAway"));
}

std::uint32_t COMMENTARY_matchUpMask()
{
    constexpr int kUnequal = 3, kEqual = 1;
    const int gap = std::abs(TEAMSHEET_get(0).overallSkill - TEAMSHEET_get(1).overallSkill);
    const bool rivals =
        DB::Select(
            "teamrivalry",
            DB::Condition("hometeamid", TEAMSHEET_get(0).teamId).And("awayteamid", TEAMSHEET_get(1).teamId))
            .Count() > 0;
    return when(rivals, MASK_of(SpeechMask::matchUp, "rivals")) |
           when(gap >= kUnequal, MASK_of(SpeechMask::matchUp, "unequal")) |
           when(gap <= kEqual, MASK_of(SpeechMask::matchUp, "equal"));
}

std::uint32_t COMMENTARY_playerGoalsMask(const MatchPlayer& player)
{
    constexpr int kMostListed = 8;
    const int goals = STATS_of(player).goals;
    return countBit(goals, kMostListed) |
           when(goals > kMostListed, MASK_of(SpeechMask::playerGoals, "nineOrMore")) |
           when(goals >= 2, MASK_of(SpeechMask::playerGoals, "twoOrMore")) |
           when(goals >= 4, MASK_of(SpeechMask::playerGoals, "fourOrMore"));
}

std::uint32_t COMMENTARY_playerCountClass(const MatchPlayer& player)
{
    const TeamSheetPlayer& record = TEAMSHEET_findById(player.team->index, player.id);
    const int position = record.lineupMark == kNoLineupMark ? record.position : record.lineupMark;
    switch (LINEUP_groupOf(position))
    {
    case PositionGroup::goalkeeper:
        return MASK_of(SpeechMask::position, "keeper");
    case PositionGroup::defence:
        return MASK_of(SpeechMask::position, "outfield defender");
    case PositionGroup::midfield:
        return MASK_of(SpeechMask::position, "outfield midfielder");
    case PositionGroup::attack:
        return MASK_of(SpeechMask::position, "outfield forward");
    }
    return 0;
}

std::uint32_t COMMENTARY_playerAreaMask(const MatchPlayer& player)
{
    constexpr float kFar = 2160, kClose = 720;
    const KickMemory& kicks = commentary().kicks;
    const Vector3 point = kicks.lastKicker == player ? kicks.position : PLAYER_getPosition(player);
    const float distance = COMMENTARY_distanceToGoal(player);
    return when(distance >= kFar, MASK_of(SpeechMask::playerArea, "farOut")) |
           when(distance <= kClose, MASK_of(SpeechMask::playerArea, "close")) |
           (FIELD_isInGoalArea(point)         ? MASK_of(SpeechMask::playerArea, "goalArea")
            : FIELD_isInAnyPenaltyArea(point) ? MASK_of(SpeechMask::playerArea, "penaltyArea")
                                              : 0);
}

std::uint32_t COMMENTARY_kickFlagClassA()
{
    const std::uint32_t shot = commentary().kicks.lastShot;
    return shot & kShotLineAwayFromKeeper ? MASK_of(SpeechMask::shotLine, "awayFromKeeper")
           : shot & kShotLineAtKeeper     ? MASK_of(SpeechMask::shotLine, "atKeeper")
                                          : 0;
}

std::uint32_t COMMENTARY_kickFlagClassB()
{
    const std::uint32_t shot = commentary().kicks.lastShot;
    return shot & kShotEventLongOrTight ? MASK_of(SpeechMask::shotDistance, "longOrTight")
           : shot & kShotEventClose     ? MASK_of(SpeechMask::shotDistance, "close")
                                        : 0;
}

std::uint32_t COMMENTARY_teamChancesMask(int team)
{
    constexpr int kMostListed = 15, kMany = 2;
    const int own = COMMENTARY_getTeamChances(team), other = COMMENTARY_getTeamChances(1 - team);
    const std::uint32_t bits = countBit(own, kMostListed) |
                               when(own > kMostListed, MASK_of(SpeechMask::teamChances, "moreThan15")) |
                               when(own > kMany, MASK_of(SpeechMask::teamChances, "threeOrMore")) |
                               when(2 * COMMENTARY_goalsOf(team) > match().statistics.teams[1 - team].saves,
                                    MASK_of(SpeechMask::teamChances, "moreGoalsThanSaves"));
    if (own == 1 && other == 0)
        return bits | MASK_of(SpeechMask::teamChances, "firstOfMatch");
    return bits | when(own && 2 * own >= 3 * other, MASK_of(SpeechMask::teamChances, "manyMoreThanOther"));
}

std::uint32_t COMMENTARY_playerChancesMask(const MatchPlayer& player)
{
    constexpr int kMostListed = 8, kManyMissed = 2;
    const int chances = COMMENTARY_getPlayerChances(player), goals = STATS_of(player).goals;
    return countBit(chances, kMostListed) |
           when(chances > kMostListed, MASK_of(SpeechMask::playerChances, "nineOrMore")) |
           when(chances >= 2, MASK_of(SpeechMask::playerChances, "twoOrMore")) |
           when(chances == goals, MASK_of(SpeechMask::playerChances, "allScored")) |
           when(chances > goals + kManyMissed, MASK_of(SpeechMask::playerChances, "manyMissed"));
}

bool COMMENTARY_isRunOfPlayRole(const MatchPlayer& player)
{
    const Carrier& run = commentary().carrier;
    return player == run.dribbler || player == run.longRunner || player == run.skillPlayer ||
           player == run.breakPlayer;
}

// --- the ball

std::uint32_t COMMENTARY_ballFlightMask()
{
    constexpr float kRest = 4, kMoving = 20, kFast = 35; // speeds in units per frame
    constexpr float kGround = 16, kKnee = 32, kWaist = 48, kUnderBar = 16;
    const BallState& ball = match().ball;
    const float speed = ball.horizontalSpeed, height = ball.position.y, highest = BALL_getMaxHeight();
    std::uint32_t bits = 0;
    if (speed <= kRest && highest < kKnee && height < kGround)
        bits = MASK_of(SpeechMask::ballFlight, "slow");
    else if (speed > kFast)
        bits = MASK_of(SpeechMask::ballFlight, "fast");
    if (speed < kMoving)
        return bits;
    if (highest <= kWaist && height <= kKnee)
        return bits | MASK_of(SpeechMask::ballFlight, "low");
    return bits |
           when(height >= PitchModel::kCrossbarHeight - kUnderBar, MASK_of(SpeechMask::ballFlight, "high"));
}

std::uint32_t COMMENTARY_goalMouthMask()
{
    constexpr float kFirm = 12, kNearFrame = 32;
    const BallState& ball = match().ball;
    const float height = ball.position.y, across = std::fabs(ball.position.x);
    const bool beatsKeeper = across >= PitchModel::kGoalMouthHalfWidth / 2 && ball.horizontalSpeed > kFirm;
    switch (match().tracker.ballIncident)
    {
    case BallIncident::hitPost:
        return MASK_of(SpeechMask::goalMouth, "offPost");
    case BallIncident::hitBar:
        return MASK_of(SpeechMask::goalMouth, "offBar");
    case BallIncident::hitKeeper:
        return MASK_of(SpeechMask::goalMouth, "offKeeper");
    case BallIncident::blocked:
        return MASK_of(SpeechMask::goalMouth, "offDefender");
    case BallIncident::none:
        break;
    }
    if (beatsKeeper && height >= PitchModel::kCrossbarHeight * 2 / 3)
        return MASK_of(SpeechMask::goalMouth, "topCorner");
    if (beatsKeeper && height <= PitchModel::kCrossbarHeight / 4)
        return MASK_of(SpeechMask::goalMouth, "lowCorner");
    if (height > PitchModel::kCrossbarHeight - kNearFrame)
        return MASK_of(SpeechMask::goalMouth, "underBar");
    return when(across > PitchModel::kGoalMouthHalfWidth - kNearFrame,
                MASK_of(SpeechMask::goalMouth, "insidePost"));
}

// --- what led to the shot

std::uint32_t COMMENTARY_shotContextMask(const MatchPlayer& player)
{
    constexpr float kWide = PitchModel::kGoalAreaHalfWidth + 80, kPowerful = 35;
    constexpr int kCarried = 49, kQuickFinish = 150; // frames
    const KickMemory& kicks = commentary().kicks;
    const bool shot = kicks.lastKicker == player;
    const PlayPhase phase = match().tracker.phase;
    const BallState& ball = match().ball;
    const int carried = commentary().carrier.frames;
    const auto bit = [](bool condition, std::uint32_t bits) { return when(condition, bits); };
    return bit((shot && AI_isHeader(kicks.kind)) || phase == PlayPhase::header,
               MASK_of(SpeechMask::shotContext, "header")) |
           bit(phase == PlayPhase::freeKick, MASK_of(SpeechMask::shotContext, "freeKick")) |
           bit(phase == PlayPhase::penalty, MASK_of(SpeechMask::shotContext, "penalty")) |
           bit(shot && std::fabs(kicks.position.x) >= kWide &&
                   std::fabs(kicks.position.z) >= match().pitch.goalAreaLine,
               MASK_of(SpeechMask::shotContext, "tightAngle")) |
           bit(ball.possessor == player && carried > kCarried,
               MASK_of(SpeechMask::shotContext, "afterCarrying")) |
           bit(phase == PlayPhase::crossReceived && carried <= kQuickFinish,
               MASK_of(SpeechMask::shotContext, "crossFinished")) |
           bit(ball.horizontalSpeed > kPowerful, MASK_of(SpeechMask::shotContext, "powerful"));
}

static bool hasHighlight(int side, std::uint32_t kinds, int frames)
{
    return std::ranges::any_of(HIGHLIGHT_events().events(),
                               [&](const HighlightEvent& event) {
                                   return event.side == side && event.hasAny(kinds) &&
                                          match().state.clock.frame - event.frame < frames;
                               });
}

static consteval std::uint32_t contextBit(std::string_view names)
{
    return MASK_of(SpeechMask::playerContext, names);
}

// Returns what the list of events for replays contains about this attack.
static std::uint32_t attackBits(int team)
{
    constexpr int kAttack = 1000, kRebound = 500, kLongAgo = 1250; // frames
    constexpr std::uint32_t kSaves = maskOf(MomentKind::parry, MomentKind::wildSave, MomentKind::catchOfBall);
    if (hasHighlight(team, maskOf(MomentKind::crossFromSetPiece), kAttack))
        return contextBit("afterCorner");
    if (hasHighlight(team, maskOf(MomentKind::freeKick), kAttack))
        return contextBit("afterFreeKick");
    if (hasHighlight(team, maskOf(MomentKind::passForward, MomentKind::chance), kAttack))
        return contextBit("afterThroughPass");
    return hasHighlight(1 - team, kSaves, kRebound)   ? contextBit("afterSave longAfterSave")
           : hasHighlight(1 - team, kSaves, kLongAgo) ? contextBit("longAfterSave")
                                                      : 0;
}

static int ownGoalsOf(int team)
{
    int sum = 0;
    for (const PlayerStatistics& player : match().statistics.teams[team].players)
        sum += player.ownGoals;
    return sum;
}

std::uint32_t COMMENTARY_playerContextMask(const MatchPlayer& player)
{
    constexpr int kFirstMinutes = 20 * 60; // match seconds
    constexpr int kHit = 200, kStreak = 350, kLongPass = 250, kAttempt = 1250, kJustNow = 250; // frames
    const PossessionMemory& possession = commentary().possession;
    const Carrier& run = commentary().carrier;
    const int team = player.team->index;
    const bool attempted = possession.lastAttemptTeam == team && possession.lastAttempt.isWithin(kAttempt);
    std::uint32_t bits = attackBits(team);
    const auto add = [&](bool condition, std::uint32_t more) { bits |= condition ? more : 0; };
    add(STATS_getMatchClock().seconds < kFirstMinutes, contextBit("firstMinutes"));
    add(COMMENTARY_tallyOf(player).cameOn, contextBit("substitute"));
    add(ownGoalsOf(team) > 1, contextBit("severalOwnGoals"));
    add(possession.barHit.isWithin(kHit), contextBit("afterBar"));
    add(possession.postHit.isWithin(kHit), contextBit("afterPost"));
    add(possession.streak > 1 && possession.streakMark.isWithin(kStreak), contextBit("afterManyPasses"));
    add(possession.longPass.isWithin(kLongPass), contextBit("afterLongPass"));
    add(attempted, contextBit("afterAttempt"));
    add(attempted && possession.lastAttempt.isWithin(kJustNow), contextBit("rightAfterAttempt"));
    add(player == run.dribbler, contextBit("onDribble"));
    add(player == run.skillPlayer, contextBit("afterSkillMove"));
    add(player == run.breakPlayer, contextBit("roundedKeeper"));
    add(player == run.longRunner, contextBit("onLongRun"));
    add(run.longRunner && run.longRunner != player, contextBit("afterLongRunOfOther"));
    add(possession.sequence.keepersKickWon.isWithin(kLongPass), contextBit("afterKeepersLongKick"));
    if (possession.robbedKeeper == player)
        bits |= contextBit("robbedKeeper");
    else
        add(possession.wonTackle == player, contextBit("wonTackle"));
    add(player.flags & kPlayerUnavailable, contextBit("unfit"));
    return bits;
}

// --- weather and stadium

std::uint32_t COMMENTARY_weatherMask()
{
    constexpr std::array<std::uint32_t, 4> kByLight = {
        // by Lighting
        MASK_of(SpeechMask::weather, "sunny"), MASK_of(SpeechMask::weather, "cloudy"),
        MASK_of(SpeechMask::weather, "night"), MASK_of(SpeechMask::weather, "evening")};
    const int light = VAR_getint("LIGHTING");
    if (MATCH_isRaining())
        return MASK_of(SpeechMask::weather, "rain");
    return light >= 0 && light < std::ssize(kByLight) ? kByLight[light] : 0;
}

std::uint32_t COMMENTARY_stadiumMask()
{
    return VAR_getint("PARTIAL_STADIUM") ? MASK_of(SpeechMask::stadium, "partlyFilled")
                                         : MASK_of(SpeechMask::stadium, "full");
}

std::uint32_t COMMENTARY_lightingMask()
{
    constexpr int kNight = 2, kEvening = 3; // LIGHTING
    const int light = VAR_getint("LIGHTING");
    return light == kNight     ? MASK_of(SpeechMask::lighting, "floodlights")
           : light == kEvening ? MASK_of(SpeechMask::lighting, "dusk")
                               : MASK_of(SpeechMask::lighting, "day");
}

// --- a goal

void MaskSet::say(SpeechEvent event) const
{
    const SpeechEventInfo& info = SPEECH_infoOf(event);
    std::array<std::uint32_t, SpeechEventInfo::kMostArguments> arguments{};
    for (int i = 0; i < info.argumentCount; i++)
        arguments[i] = (*this)[info.arguments[i]];
    COMMENTARY_say(event, std::span(arguments).first(std::size_t(info.argumentCount)));
}

MaskSet COMMENTARY_buildMomentContext(const MatchPlayer& scorer, bool byHome, bool ownGoal)
{
    constexpr int kHeads = 20;
    const int team = byHome ? 0 : 1;
    MaskSet context;
    context[SpeechMask::side] = COMMENTARY_sideMask(byHome, ownGoal);
    context[SpeechMask::goalDifference] = COMMENTARY_goalDifferenceMask(team);
    context[SpeechMask::teamGoals] = COMMENTARY_teamGoalsMask(team);
    context[SpeechMask::time] = COMMENTARY_timeMask();
    context[SpeechMask::playerGoals] = COMMENTARY_playerGoalsMask(scorer);
    context[SpeechMask::playerChances] = COMMENTARY_playerChancesMask(scorer);
    context[SpeechMask::teamChances] = COMMENTARY_teamChancesMask(team);
    context[SpeechMask::playerContext] = COMMENTARY_playerContextMask(scorer);
    context[SpeechMask::goalMouth] = COMMENTARY_goalMouthMask();
    context[SpeechMask::shotContext] = COMMENTARY_shotContextMask(scorer);
    context[SpeechMask::ballFlight] = COMMENTARY_ballFlightMask();
    context[SpeechMask::playerArea] = COMMENTARY_playerAreaMask(scorer);
    context[SpeechMask::shotLine] = COMMENTARY_kickFlagClassA();
    context[SpeechMask::shotDistance] = COMMENTARY_kickFlagClassB();
    context[SpeechMask::position] = COMMENTARY_playerCountClass(scorer);
    context[SpeechMask::playersOnPitch] = COMMENTARY_playersOnPitchMask(team);
    context[SpeechMask::score] = COMMENTARY_scoreMask();
    context[SpeechMask::standing] = COMMENTARY_standingMask(team);
    context[SpeechMask::coin] = COMMENTARY_happens(kHeads);
    return context;
}
