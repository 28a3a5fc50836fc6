#include "audio/commentary/stoppages.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/missed_chance.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/tallies.h"
#include "audio/match_kind.h"
#include "match/core/movement.h"
#include "match/core/search.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/line_up/substitutions.h"
#include "match/rules/state.h"

// --- the ball is out

static void sayInternationalRestart()
{
    if (COMMENTARY_isChampionship() && COMMENTARY_getCompetitionKind() != CompetitionStage::friendly)
        COMMENTARY_sayUncounted(AUDIO_isKnockoutMatch() ? PhraseName("internationalRestart.neutral")
                                                        : PhraseName("internationalRestart.home"));
}

bool COMMENTARY_sayRestart()
{
    if (std::exchange(commentary().stoppages.throwInIntoGoal, false) &&
        std::fabs(match().ball.position.x) <= PitchModel::kGoalMouthHalfWidth)
    {
        COMMENTARY_sayUncounted("foul.throwInWentIn");
        return true;
    }
    if (COMMENTARY_hitWoodwork())
        return true; // woodwork.h has already spoken about it
    if (COMMENTARY_isShootout())
        COMMENTARY_sayShootoutMiss();
    else if (!COMMENTARY_sayBallOutAfterShot())
    {
        sayInternationalRestart();
        COMMENTARY_sayUncounted("restart.goalKick");
    }
    return true;
}

void COMMENTARY_sayRestartKind1()
{
    constexpr float kPressed = 320, kNearCorner = 80;
    const BallState& ball = match().ball;
    const PlayerRef player = ball.possessor           ? ball.possessor
                             : ball.previousPossessor ? ball.previousPossessor
                                                      : ball.lastKicker;
    COMMENTARY_clearSlots();
    if (!player)
        return;
    const MatchTeam& opponents = *player->team->opponent;
    const PlayerRef nearest = TEAM_findNearestPlayer(opponents.index, ball.position);
    const PlayPhase phase = match().tracker.phase;
    if (phase == PlayPhase::shortRestart)
        COMMENTARY_addCandidate(1, "restart.goalKickIntoTouch");
    else if (PLAYER_getThird(*player) == Third::defensive && phase != PlayPhase::freeKick && nearest &&
             PLAYER_distanceTo(*nearest, ball.position) <= kPressed)
    {
        MATCHTRACK_addPoints(*player, {.defence = 2});
        COMMENTARY_addCandidate(1, "defending.putIntoTouch");
        MATCHTRACK_setPhase(PlayPhase::cleared);
    }
    else if (opponents.defendedEnd == int(ball.position.z > 0) &&
             std::fabs(ball.position.z) >= match().pitch.halfLength - kNearCorner)
        COMMENTARY_addCandidate(1, "restart.throwInNearCorner");
    else
    {
        sayInternationalRestart();
        COMMENTARY_addCandidate(1, "restart.throwIn");
    }
    COMMENTARY_flush();
}

bool COMMENTARY_sayCornerAwarded()
{
    bool& said = commentary().stoppages.saidFirstCorner;
    if (COMMENTARY_isEarlyInMatch() && !std::exchange(said, true))
        COMMENTARY_sayUncounted("restart.firstCorner");
    else
        COMMENTARY_sayUncounted("restart.corner");
    return true;
}

// --- penalties

static void offerShootoutScore(int high, int low)
{
    static constexpr struct
    {
        int high, low;
        PhraseName phrase;
    } kScores[] = {{1, 0, "shootoutKick.1-0"}, {1, 1, "shootoutKick.1-1"}, {2, 0, "shootoutKick.2-0"},
                   {2, 1, "shootoutKick.2-1"}, {2, 2, "shootoutKick.2-2"}, {3, 1, "shootoutKick.3-1"},
                   {3, 2, "shootoutKick.3-2"}, {3, 3, "shootoutKick.3-3"}, {4, 3, "shootoutKick.4-3"},
                   {4, 4, "shootoutKick.4-4"}, {5, 5, "shootoutKick.5-5"}};
    for (const auto& score : kScores)
        if (score.high == high && score.low == low)
            COMMENTARY_addCandidate(1, score.phrase);
}

static void sayShootoutKick(const MatchPlayer& kicker)
{
    const ShootoutState& shootout = match().shootout;
    if (shootout.decided)
        return;
    const int kicks = match().statistics.shootoutKicks.count;
    const auto [low, high] = std::minmax(shootout.goals[0], shootout.goals[1]);
    COMMENTARY_clearSlots();
    if (std::exchange(commentary().stoppages.announcedShootoutKick, kicks) != kicks)
    {
        offerShootoutScore(high, low);
        if (shootout.round >= ShootoutState::kKicks)
            COMMENTARY_addCandidate(1, "shootoutKick.suddenDeath");
    }
    if (kicks > 0 && high == 0)
        COMMENTARY_addCandidate(1, "shootoutKick.nobodyHasScored");
    else if (kicks > 1 && shootout.goals[kicker.team->index] == 0)
        COMMENTARY_addCandidate(1, "shootoutKick.sideHasNotScored");
    if (shootout.winsIfScored)
        COMMENTARY_addCandidate(1, "shootoutKick.winsIfScored");
    if (shootout.losesIfMissed)
        COMMENTARY_addCandidate(1, "shootoutKick.losesIfMissed");
    COMMENTARY_addCandidate(1, "foul.penaltyRunUp");
    COMMENTARY_flush();
}

void COMMENTARY_sayPenaltyTaken(PlayerRef kicker)
{
    if (!kicker)
        return;
    if (COMMENTARY_isShootout())
    {
        commentary().goal.team = kNeitherTeam;
        sayShootoutKick(*kicker);
    }
    else if (!COMMENTARY_wasLast({"foul.penaltyRunUp"}))
        COMMENTARY_say("foul.penaltyRunUp");
    MATCHTRACK_setPhase(PlayPhase::penalty);
}

// --- players who leave

void COMMENTARY_notePlayerLeaving(const MatchPlayer& player)
{
    StoppageMemory& stoppages = commentary().stoppages;
    TeamTally& tally = COMMENTARY_tallyOf(*player.team);
    tally.left++;
    tally.leftSinceReport++;
    if (stoppages.leaving)
        return;
    const PlayerStatistics& statistics =
        match().statistics.teams[player.team->index].players[player.sheetIndex];
    stoppages.leaving = player;
    stoppages.leavingPlace = player.sheetIndex;
    stoppages.leavingKind = player.isKeeper()                   ? LeavingKind::keeper
                            : player.flags & kPlayerUnavailable ? LeavingKind::unfit
                            : statistics.cards & kCardBooked    ? LeavingKind::booked
                                                                : LeavingKind::other;
}

static PhraseName phraseForOneLeaving(const MatchPlayer& player)
{
    constexpr int kFewShots = 3;
    const TeamTally& tally = COMMENTARY_tallyOf(*player.team);
    const auto place = std::size_t(commentary().stoppages.leavingPlace);
    const PlayerStatistics& statistics = match().statistics.teams[player.team->index].players[place];
    switch (commentary().stoppages.leavingKind)
    {
    case LeavingKind::keeper:
        return "playerLeaves.goalkeeper";
    case LeavingKind::unfit:
        return "playerLeaves.unfit";
    case LeavingKind::booked:
        return "playerLeaves.booked";
    case LeavingKind::other:
        break;
    }
    if (tally.left == 1)
        return "playerLeaves.first";
    if (tally.left == 2)
        return "playerLeaves.second";
    if (SUBST_getRemaining(player.team->index) == 0)
        return "playerLeaves.last";
    return statistics.shots <= kFewShots && statistics.goals <= statistics.ownGoals
               ? PhraseName("playerLeaves.injured")
               : PhraseName("departure.quietMatch");
}

static PhraseName phraseForSeveralLeaving(int home, int away)
{
    if (home == 1 && away == 1)
        return "playerLeaves.oneOfEach";
    if (home > 0 && away > 0)
        return "playerLeaves.bothSidesSeveral";
    return home + away == 2 ? PhraseName("playerLeaves.two") : PhraseName("playerLeaves.several");
}

bool COMMENTARY_reportLeaving()
{
    constexpr int kFirstMoments = 5; // clock seconds
    CommentaryState& state = commentary();
    StoppageMemory& stoppages = state.stoppages;
    if (!stoppages.leaving)
        return true;
    if (match().state.clock.periodTime < kFirstMoments || match().state.playState == PlayState::beforePeriod)
        return false; // the timer asks again
    const int home = state.tallies[0].leftSinceReport, away = state.tallies[1].leftSinceReport;
    COMMENTARY_clearSlots();
    if (home + away == 1 && stoppages.leaving == stoppages.injured && stoppages.injurySeverity >= 1 &&
        stoppages.injurySeverity <= 4)
    {
        COMMENTARY_addCandidate(1, "playerLeaves.injured");
        COMMENTARY_addCandidate(2, PhraseName("injury.light") + (stoppages.injurySeverity - 1));
    }
    else if (home + away == 1)
        COMMENTARY_addCandidate(1, phraseForOneLeaving(*stoppages.leaving));
    else
        COMMENTARY_addCandidate(1, phraseForSeveralLeaving(home, away));
    COMMENTARY_flush();
    for (TeamTally& tally : state.tallies)
        tally.leftSinceReport = 0;
    stoppages.leaving = stoppages.injured = nullptr;
    stoppages.injurySeverity = 0;
    return true;
}

// --- the clock and the score

static bool isBallInMidfield(float distance)
{
    return std::fabs(match().ball.position.z) <= distance;
}

static void noteReminder()
{
    commentary().stoppages.reminderSeconds = COMMENTARY_matchSeconds();
    commentary().stoppages.reminder.set();
}

void COMMENTARY_sayAddedTime()
{
    constexpr int kSinceClosingLine = 400, kHalf = 2700, kMinute = 60;
    const MatchClock& clock = match().state.clock;
    if (commentary().stoppages.closingLine.isWithin(kSinceClosingLine) || clock.period != kSecondHalf ||
        2 * clock.periodTime <= clock.periodLength || !isBallInMidfield(match().pitch.halfLength / 2) ||
        match().state.playState != PlayState::open)
        return;
    const int seconds = clock.addedTime * kHalf / std::max(clock.periodLength, 1);
    if (seconds < kMinute)
        return;
    const int minutes = (seconds + kMinute / 2) / kMinute;
    COMMENTARY_clearSlots();
    COMMENTARY_addCandidate(1, PhraseName("clock.addedOneMinute") + std::min(minutes - 1, 4));
    COMMENTARY_flush();
}

void COMMENTARY_sayAfterGoalReplay()
{
    if (COMMENTARY_isGoldenGoal())
        COMMENTARY_sayUncounted("replay.goldenGoal");
}

void COMMENTARY_scheduleScoreSummary()
{
    constexpr int kUnit = 50, kLeast = 4, kSpread = 3;
    std::optional<int>& due = commentary().stoppages.scoreSummaryFrame;
    due.reset();
    if (!COMMENTARY_isShootout())
        due = match().state.clock.frame + kUnit * (kLeast + COMMENTARY_randomBelow(kSpread));
}

static PhraseName scoreAfterOwnGoal(const ScoreHighLow& score, bool isAhead)
{
    if (score.isLevel())
        return "score.ownGoalLevels";
    if (!isAhead)
        return "score.ownGoalReducesLead";
    return score.high == score.low + 1 ? PhraseName("score.ownGoalGivesLead")
                                       : PhraseName("score.ownGoalExtendsLead");
}

// Describes the time of the match's only goal, if it was remarkable.
static std::optional<PhraseName> describeFirstGoal()
{
    static constexpr struct
    {
        int from, to; // match seconds
    } kTimes[] = {{0, 50},      {51, 79},     {101, 139},   {161, 199},   {221, 259},   {281, 319},
                  {341, 379},   {401, 439},   {461, 499},   {521, 559},   {581, 619},   {701, 739},
                  {821, 859},   {1001, 1039}, {1181, 1219}, {1481, 1519}, {1781, 1819}, {2081, 2119},
                  {2301, 2499}, {2701, 3299}, {3701, 4299}, {4701, 5299}};
    constexpr int kHalf = 2700;
    const int seconds = commentary().goal.matchTime * kHalf / std::max(match().state.clock.periodLength, 1);
    for (std::size_t i = 0; i < std::size(kTimes); ++i)
        if (seconds >= kTimes[i].from && seconds <= kTimes[i].to)
            return PhraseName("score.onlyGoalAfterUnder1") + int(i);
    return std::nullopt;
}

static PhraseName describeScore(const ScoreHighLow& score, bool isAhead)
{
    constexpr int kMostListed = 5;
    if (score.high > kMostListed)
        return 2 * score.low >= score.high ? PhraseName("score.manyGoalsClose")
               : isAhead                   ? PhraseName("score.manyGoalsForLeadingSide")
                                           : PhraseName("score.manyGoalsForTrailingSide");
    if (!isAhead && !score.isLevel())
        return PhraseName("score.2-1StillTrails") + ((score.high - 2) * (score.high - 1) / 2 + score.low - 1);
    return PhraseName("score.1-0") + (score.row() - 1);
}

void COMMENTARY_checkScoreSummary()
{
    constexpr int kNearHalfTime = 2640;
    CommentaryState& state = commentary();
    const MatchState& now = match().state;
    std::optional<int>& due = state.stoppages.scoreSummaryFrame;
    if (!due || now.playState != PlayState::open || now.clock.frame < *due)
        return;
    due.reset();
    noteReminder();
    if ((now.clock.period == kFirstHalf && COMMENTARY_matchSeconds() >= kNearHalfTime) ||
        state.goal.summaryTeam == kNeitherTeam)
        return;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    const bool isAhead = COMMENTARY_goalsOf(state.goal.summaryTeam) == score.high;
    if (state.goal.ownGoal)
        return COMMENTARY_sayUncounted(scoreAfterOwnGoal(score, isAhead));
    COMMENTARY_clearSlots();
    const std::optional<PhraseName> first =
        score.high == 1 && score.low == 0 ? describeFirstGoal() : std::nullopt;
    COMMENTARY_addCandidate(1, first ? *first : describeScore(score, isAhead));
    COMMENTARY_flush();
    if (const PlayerRef scorer = state.goal.lastScorer; scorer && isAhead)
    {
        const PlayerStatistics& statistics =
            match().statistics.teams[scorer->team->index].players[scorer->sheetIndex];
        if (statistics.goals >= 2 && statistics.ownGoals == 0)
            COMMENTARY_say(SpeechEvent::scorerAgain, {std::uint32_t(scorer->id)});
    }
}

static std::optional<PhraseName> describeClosingMinutes()
{
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    const bool isOneSided = score.low > 0 && score.high > 2 * score.low + 1;
    switch (match().state.clock.period)
    {
    case kFirstHalf:
        if (score.high == 0)
            return PhraseName("clock.firstHalfClosesGoalless");
        if (score.isLevel())
            return PhraseName("clock.firstHalfClosesLevel");
        if (isOneSided)
            return PhraseName("clock.firstHalfClosesOneSided");
        if (score.high - score.low == 1)
            return PhraseName("clock.firstHalfClosesOneGoalApart");
        return std::nullopt;
    case kSecondHalf:
        if (COMMENTARY_getCompetitionKind() == CompetitionStage::knockout && COMMENTARY_isLevelOverBothLegs())
            return MATCHTRACK_getWinner() == kNeitherTeam ? PhraseName("clock.tieClosesLevel")
                                                          : PhraseName("clock.tieClosesOnAwayGoals");
        if (COMMENTARY_hasOtherTieLeader())
            return std::nullopt;
        if (score.high == 0)
            return PhraseName("clock.matchClosesGoalless");
        if (score.isLevel())
            return PhraseName("clock.matchClosesLevel");
        if (isOneSided)
            return PhraseName("clock.matchClosesOneSided");
        if (score.high - score.low == 1)
            return PhraseName("clock.matchClosesOneGoalApart");
        return std::nullopt;
    case kFirstExtraHalf:
        return COMMENTARY_isGoldenGoal() ? std::optional(PhraseName("clock.goldenGoalHalfCloses"))
                                         : std::nullopt;
    case kSecondExtraHalf:
        return PhraseName("clock.extraTimeCloses");
    default:
        return std::nullopt;
    }
}

void COMMENTARY_checkPeriodClosing()
{
    constexpr int kSinceReminder = 1500;                                     // frames
    constexpr int kFrom = 42 * 60, kFromInExtraTime = 12 * 60, kLength = 60; // match seconds
    const MatchState& state = match().state;
    StoppageMemory& stoppages = commentary().stoppages;
    if (stoppages.closingLine.isSet() || state.playState != PlayState::open ||
        !isBallInMidfield(match().pitch.halfLength / 2) || stoppages.reminder.isWithin(kSinceReminder))
        return;
    const int seconds = COMMENTARY_matchSeconds(),
              from = state.clock.period < kFirstExtraHalf ? kFrom : kFromInExtraTime;
    if (seconds < from || seconds > from + kLength)
        return;
    const std::optional<PhraseName> phrase = describeClosingMinutes();
    if (!phrase)
        return;
    COMMENTARY_clearSlots();
    COMMENTARY_addCandidate(1, *phrase);
    COMMENTARY_flush();
    stoppages.closingLine.set();
    noteReminder();
}

void COMMENTARY_checkScoreReminder()
{
    constexpr float kNearHalfway = 320;
    constexpr int kQuiet = 150; // frames
    constexpr int kBetweenReminders = 600, kFrom = 480, kTo = 2220, kFromInExtraTime = 421,
                  kToInExtraTime = 540;
    constexpr int kMostListed = 5; // goals
    const MatchState& state = match().state;
    if (state.playState != PlayState::open || state.clock.period > kSecondExtraHalf ||
        !isBallInMidfield(kNearHalfway) || COMMENTARY_framesSinceLast() < kQuiet)
        return;
    const int seconds = COMMENTARY_matchSeconds();
    const bool isTime = state.clock.period < kFirstExtraHalf
                            ? seconds >= kFrom && seconds <= kTo
                            : seconds >= kFromInExtraTime && seconds <= kToInExtraTime;
    if (!isTime || seconds <= commentary().stoppages.reminderSeconds + kBetweenReminders)
        return;
    if (const ScoreHighLow score = COMMENTARY_getScoreHighLow(); score.high <= kMostListed)
        COMMENTARY_sayUncounted(PhraseName("score.reminder0-0") + score.row());
    noteReminder();
}
