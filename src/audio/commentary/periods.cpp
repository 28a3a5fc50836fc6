/*
 * Chooses and speaks the lines for the end of a period, the start of the next one and its
 * kick-off, and offers the score line to other callers. At half-time it gives the score, then who
 * leads, then either one remark or a two-part summary, both picked from goals, saves, chances and
 * possession. The helpers that pick a line return an optional, and an empty one lets the next
 * source be tried. COMMENTARY_onPeriodEnd sorts the cases by period and by whether the match goes
 * on, and keeps story.saidMatchEnd up to date. COMMENTARY_onKickOff also clears the memory of the
 * previous possession, at kick-offs after goals too.
 */
#include "audio/commentary/periods.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/match_end.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/sides.h"
#include "audio/commentary/state.h"
#include "audio/commentary/tallies.h"
#include "audio/match_kind.h"
#include "match/flow/tracker.h"
#include "match/rules/result.h"

#include <numeric>

// --- how the half went

namespace
{

// How a half went; the values are indices into kHalfStories.
enum class HalfStory
{
    // Value 0, so it picks row 0 of kHalfStories. A value that is added or moved needs the same
    // change in the table, because the two are tied together by position alone.
    closeManyChances,
    close,
    closeOneSideMoreChances,
    closeOneSideMorePossession,
    // At most one goal for either side, and neither side has pressed.
    littleHappened,
    keepersBusy,
    // Both sides have scored, and the recorded biggest margin is one goal at most.
    nobodyGetsAway,
    // The four stories from here on belong to a lead of two goals or more.
    trailingSideHadChances,
    trailingSideHadBall,
    leaderHadChances,
    leaderHadBall
};

// Two wordings of one story. sayHalfTime speaks the remark alone, while sayMatchSummary puts the
// summary behind a lead-in.
struct HalfStoryLine
{
    PhraseName remark, summary;
};

// The rows follow the order of HalfStory, whose value is cast to the index without a range check.
// The names are checked when compiling, but the order and the number of rows are not.
constexpr HalfStoryLine kHalfStories[] = {
    {"halfTimeStats.closeManyChances", "halfTimeSummary.closeManyChances"},
    {"halfTimeStats.close", "halfTimeSummary.close"},
    {"halfTimeStats.closeOneSideMoreChances", "halfTimeSummary.closeOneSideMoreChances"},
    {"halfTimeStats.closeOneSideMorePossession", "halfTimeSummary.closeOneSideMorePossession"},
    {"halfTimeStats.littleHappened", "halfTimeSummary.littleHappened"},
    {"halfTimeStats.keepersBusy", "halfTimeSummary.keepersBusy"},
    {"halfTimeStats.nobodyGetsAway", "halfTimeSummary.nobodyGetsAway"},
    {"halfTimeStats.trailingSideHadChances", "halfTimeSummary.trailingSideHadChances"},
    {"halfTimeStats.trailingSideHadBall", "halfTimeSummary.trailingSideHadBall"},
    {"halfTimeStats.leaderHadChances", "halfTimeSummary.leaderHadChances"},
    {"halfTimeStats.leaderHadBall", "halfTimeSummary.leaderHadBall"}};

// Returns a reference into the running match's statistics, so the numbers are current at each
// call. The team must be 0 or 1.
const TeamStatistics& statisticsOf(int team)
{
    return match().statistics.teams[team];
}

// Returns the side with the clearly larger amount, or kNeitherTeam.
int clearlyMore(std::array<int, 2> amounts)
{
    // "Clearly" means that the smaller amount is below three quarters of the larger one, tested
    // with products to avoid fractions. For {8, 5}, 20 < 24 gives side 0; for {8, 6}, 24 < 24
    // fails, so neither side has clearly more. Two zeros also give kNeitherTeam, but {1, 0} gives
    // side 0.
    return 4 * amounts[1] < 3 * amounts[0] ? 0 : 4 * amounts[0] < 3 * amounts[1] ? 1 : kNeitherTeam;
}

int sideWithMoreOfTheBall()
{
    // Adds up the frames of all parts of the pitch, since only the total time on the ball counts
    // here.
    const auto framesOf = [](int team)
    {
        const auto& frames = statisticsOf(team).possessionFrames;
        return std::accumulate(frames.begin(), frames.end(), 0);
    };
    return clearlyMore({framesOf(0), framesOf(1)});
}

int sideWithMoreChances()
{
    // The busier side needs at least three chances, as the ratio alone would make much of tiny
    // numbers. {2, 0} gives neither side, {3, 2} gives side 0 because 8 < 9, and {4, 3} gives
    // neither because 12 < 12 fails.
    constexpr int kFew = 2;
    const std::array chances{COMMENTARY_getTeamChances(0), COMMENTARY_getTeamChances(1)};
    return std::ranges::max(chances) > kFew ? clearlyMore(chances) : kNeitherTeam;
}

bool hasPressed(int team)
{
    // The sum must exceed this, so four events are needed: two chances, a corner and a penalty are
    // enough, three chances are not. A penalty is counted from the other side's tally, because
    // that is the side that caused it.
    constexpr int kLittle = 3;
    return COMMENTARY_getTeamChances(team) + statisticsOf(team).corners +
               commentary().tallies[1 - team].penaltiesCaused >
           kLittle;
}

// The tests run from the quietest half to the clearest lead, and later ones rely on what earlier
// ones have ruled out. An empty result means that no story fits, and the callers must cope with
// that.
std::optional<HalfStory> storyOfHalf()
{
    constexpr int kManySaves = 3;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    const bool pressed = hasPressed(0) || hasPressed(1);
    // Covers 0-0, 1-0 and 1-1. After this line, a score with at most one goal a side implies that
    // somebody has pressed.
    if (score.high <= 1 && !pressed)
        return HalfStory::littleHappened;
    // Both keepers must have been busy; three saves by one and two by the other are not enough.
    if (score.high <= 1 && statisticsOf(0).saves >= kManySaves && statisticsOf(1).saves >= kManySaves)
        return HalfStory::keepersBusy;
    // Goalless, with some pressure but without two busy keepers: the stories below all speak of
    // goals or a close score, so none is told.
    if (score.high == 0)
        return {};
    const int withBall = sideWithMoreOfTheBall(), withChances = sideWithMoreChances();
    if (score.high - score.low <= 1)
    {
        // A 2-2 that was once 2-0 has had a margin of two and so goes on to the tests below.
        if (score.low >= 1 && commentary().story.biggestMargin <= 1)
            return HalfStory::nobodyGetsAway;
        if (pressed)
            return withChances == kNeitherTeam ? HalfStory::closeManyChances
                                               : HalfStory::closeOneSideMoreChances;
        // Without pressure, this is reached only with two or more goals for the higher side, both
        // sides on the scoresheet and a biggest margin above one. Possession then decides, as
        // there were few chances to speak of.
        return withBall == kNeitherTeam ? HalfStory::close : HalfStory::closeOneSideMorePossession;
    }
    // The scores differ by at least two here, so there is a leader and no tie to handle.
    const int leader = COMMENTARY_goalsOf(0) > COMMENTARY_goalsOf(1) ? 0 : 1;
    // Possession is asked before chances, and the leader before the trailing side. A leader with
    // more of the ball therefore gets this story even if the other side had more chances.
    if (withBall == leader)
        return HalfStory::leaderHadBall;
    if (withChances == leader)
        return HalfStory::leaderHadChances;
    // The leader was ruled out above, so a side that is found here must be the trailing one. The
    // same holds for the chances below.
    if (withBall != kNeitherTeam)
        return HalfStory::trailingSideHadBall;
    if (withChances != kNeitherTeam)
        return HalfStory::trailingSideHadChances;
    return {};
}

// --- the summary

std::optional<PhraseName> lineOfLevelTie()
{
    // Applies only to a knockout tie whose goals are level over both legs. If the tracker still
    // names a winner, the away goals have made the difference.
    if (COMMENTARY_getCompetitionKind() != CompetitionStage::knockout || !COMMENTARY_isLevelOverBothLegs())
        return {};
    return MATCHTRACK_getWinner() == kNeitherTeam ? PhraseName("halfTimeSummary.tieDeadLevel")
                                                  : PhraseName("halfTimeSummary.awayGoalsDecide");
}

// The order of the list is the order of importance: sendings-off, then penalty goals, then
// injuries. The first with a count above zero is used, so one sending-off hides three injuries.
std::optional<PhraseName> lineOfIncidents()
{
    struct Incident
    {
        int count;
        PhraseName once, often;
    };
    // Binds the tallies of teams 0 and 1 by reference. Only their sums matter here, not which side
    // was concerned.
    const auto& [home, away] = commentary().tallies;
    for (const Incident& incident :
         {Incident{COMMENTARY_countCards(0).sentOff + COMMENTARY_countCards(1).sentOff,
                   "halfTimeSummary.oneSentOff", "halfTimeSummary.severalSentOff"},
          Incident{home.penaltyGoals + away.penaltyGoals, "halfTimeSummary.onePenalty",
                   "halfTimeSummary.severalPenalties"},
          Incident{commentary().challenges.injuries, "halfTimeSummary.oneInjury",
                   "halfTimeSummary.severalInjuries"}})
        if (incident.count > 0)
            return incident.count == 1 ? incident.once : incident.often;
    return {};
}

// Returns the line that says whether the ball was mostly in front of the goals or in midfield, if either is
// true.
std::optional<PhraseName> lineOfPlace()
{
    // Below 45 % in the middle part the play counts as end to end. For midfield play, both end
    // parts must stay below 30 %. With shares of 35, 45 and 20 neither is true, and no line is
    // chosen.
    constexpr int kMiddlePercent = 45, kEndPercent = 30, kSomeChances = 5;
    // Frames for each third of the pitch, with both teams added together.
    std::array<int, 3> frames{};
    for (const TeamStatistics& team : match().statistics.teams)
        for (std::size_t i = 0; i < frames.size(); i++)
            frames[i] += team.possessionFrames[i];
    const int sum = std::accumulate(frames.begin(), frames.end(), 0);
    // Prevents a division by zero in percent() when no possession has been recorded.
    if (sum == 0)
        return {};
    // The product is formed in 64 bits because frames times 100 could exceed an int. The result is
    // rounded down, so 449 of 1000 frames are 44 % and still lie below a limit of 45.
    const auto percent = [&](int part) { return int(std::int64_t(frames[part]) * 100 / sum); };
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    // The losing side must have scored as well, so a win to nil never gets a one-sided line here.
    const bool oneSided = score.low >= 1 && score.isOneSided();
    if (percent(1) < kMiddlePercent)
    {
        // Few goals alone don't prove an open match, so five chances by both sides together are
        // required too.
        if (score.high <= 1 && COMMENTARY_getTeamChances(0) + COMMENTARY_getTeamChances(1) >= kSomeChances)
            return PhraseName("halfTimeSummary.endToEndFewGoals");
        if (score.high >= 3 && oneSided)
            return PhraseName("halfTimeSummary.endToEndOneSided");
        // Both sides need three goals. Scores in between, such as 2-1, match none of these tests
        // and leave the function without a line.
        if (score.low >= 3)
            return PhraseName("halfTimeSummary.endToEndManyGoals");
    }
    else if (percent(0) < kEndPercent && percent(2) < kEndPercent)
    {
        if (score.high <= 1)
            return PhraseName("halfTimeSummary.midfieldFewGoals");
        if (score.high >= 4 && oneSided)
            return PhraseName("halfTimeSummary.midfieldOneSided");
        if (score.low >= 3)
            return PhraseName("halfTimeSummary.midfieldManyGoals");
    }
    return {};
}

// The sources are tried from the most specific to the most general: the tie, incidents, the place
// of play, and at last the story of the half. Each is asked only if those before it found nothing.
// If all are empty, nothing is said, not even the lead-in.
void sayMatchSummary()
{
    std::optional<PhraseName> line = lineOfLevelTie();
    if (!line)
        line = lineOfIncidents();
    if (!line)
        line = lineOfPlace();
    if (!line)
        if (const auto story = storyOfHalf())
            line = kHalfStories[std::size_t(*story)].summary;
    if (!line)
        return;
    // Candidates that are left over from an earlier remark would otherwise compete with these or
    // be spoken after them.
    COMMENTARY_clearSlots();
    COMMENTARY_addCandidate(1, "summaryLeadIn.leadIn");
    COMMENTARY_addCandidate(2, *line);
    COMMENTARY_flush();
}

// --- the end of a period

void sayHalfTime()
{
    // The table lists half-time scores up to 5-5, which is row 20 counted from 0-0. Row 21 is
    // already "manyGoals", so a higher score must not reach the addition below.
    constexpr int kRemarkOnly = 50, kHeavyDefeat = 7, kListedScores = 5;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    // Records the side that is far behind, for later use. At 1-8, team 0 doesn't have the higher
    // score, so 0 is stored.
    if (score.high >= kHeavyDefeat && score.isOneSided())
        commentary().story.heavyDeficitTeam = COMMENTARY_goalsOf(0) == score.high ? 1 : 0;
    // The score comes before everything else, because listeners without a scoreboard wait for it.
    COMMENTARY_say(score.high <= kListedScores ? PhraseName("halfTimeScore.0-0") + score.row()
                   : score.isOneSided()        ? PhraseName("halfTimeScore.manyGoalsOneSided")
                                               : PhraseName("halfTimeScore.manyGoals"));
    COMMENTARY_sayWhoLeadsAtHalfTime();
    // If the draw asks for a remark but no story fits, the summary still follows, since it can
    // also draw on incidents or the place of play.
    if (COMMENTARY_happens(kRemarkOnly))
        if (const auto story = storyOfHalf())
            return COMMENTARY_say(kHalfStories[std::size_t(*story)].remark);
    sayMatchSummary();
}

// Tells what follows if extra time ends level.
PhraseName lineAfterExtraTime()
{
    // A goalless group match is tested first, so this line is used there even when a golden goal
    // was being played for.
    if (COMMENTARY_getScoreHighLow().high == 0 && AUDIO_isGroupMatch())
        return "extraTime.endsGoalless";
    return match().state.clock.kind == PeriodKind::goldenGoal ? PhraseName("clock.goldenGoalPeriodOver")
                                                              : PhraseName("clock.shootoutFollows");
}

bool isOneSidedScore()
{
    // Lower than the limit for a heavy defeat in sayHalfTime, because this one only chooses a
    // wording.
    constexpr int kManyGoals = 5;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    return score.high >= kManyGoals && score.isOneSided();
}

} // namespace

// The early returns matter: each later test assumes that the cases above it are finished. The
// period itself is not changed here.
void COMMENTARY_onPeriodEnd()
{
    const MatchState& state = match().state;
    if (state.gameMode == GameMode::attract)
        return;
    // A reference, so the assignments below reach the shared story record.
    bool& saidMatchEnd = commentary().story.saidMatchEnd;
    // Assigned afresh at every period end outside attract mode, which also removes a value left
    // from an earlier period. If a team is out, nothing more is said here.
    saidMatchEnd = RULES_isTeamOut(0) || RULES_isTeamOut(1);
    if (saidMatchEnd)
        return;
    const int period = state.clock.period;
    const bool goesOn = state.playState == PlayState::anotherPeriod;
    // Half-time is handled before goesOn is looked at, so it doesn't depend on the play state.
    if (period == kFirstHalf)
        return sayHalfTime();
    // A shoot-out without extra time takes the place of its first half. Its result was told after the last
    // kick.
    const bool isShootout = COMMENTARY_isShootout();
    // Must come before the test of goesOn, or a finished shoot-out would get the full-time verdict
    // as well.
    if (period > kSecondExtraHalf || isShootout)
    {
        // The flag is still false at this point, so it becomes true exactly for the period after
        // extra time and for a shoot-out.
        saidMatchEnd |= period == kPeriodAfterExtraTime || isShootout;
        return;
    }
    if (!goesOn)
    {
        saidMatchEnd = true;
        // A match that ends in a golden-goal period gets no verdict from here, but it is marked as
        // ended all the same.
        if (state.clock.kind != PeriodKind::goldenGoal)
            COMMENTARY_sayFullTimeVerdict();
        return;
    }
    // The match goes on after normal time, so the whistle is commented on without a verdict.
    if (period == kSecondHalf)
        return COMMENTARY_sayFinalWhistle();
    COMMENTARY_say(period == kFirstExtraHalf ? PhraseName("clock.extraTimeHalfOver") : lineAfterExtraTime());
}

// --- the start of a period

bool COMMENTARY_sayPeriodStart()
{
    // Periods without a case of their own, such as the first half, are passed over in silence. The
    // result is true in every case, whether or not anything was said.
    switch (match().state.clock.period)
    {
    case kSecondHalf:
        COMMENTARY_say(isOneSidedScore() ? PhraseName("clock.secondHalfBeginsOneSided")
                                         : PhraseName("clock.secondHalfBegins"));
        break;
    case kFirstExtraHalf:
        // The shoot-out is tested first, because it can take the place of this period. Extra time
        // with one side ahead has a line of its own.
        COMMENTARY_say(COMMENTARY_isShootout()                  ? PhraseName("clock.shootoutBegins")
                       : COMMENTARY_getLeader() == kNeitherTeam ? PhraseName("clock.extraTimeBegins")
                                                                : PhraseName("extraTime.beginsWithLeader"));
        break;
    case kSecondExtraHalf:
        COMMENTARY_say("clock.extraTimeSecondHalfBegins");
        break;
    case kPeriodAfterExtraTime:
        COMMENTARY_say("clock.shootoutBegins");
        break;
    default:
        break;
    }
    return true;
}

// The reset comes before the return for later kick-offs, so that passes and tackles from before a
// goal aren't linked to the play after it.
void COMMENTARY_onKickOff()
{
    constexpr int kFirstSeconds = 2; // a later kick-off in the period follows a goal
    PossessionMemory& possession = commentary().possession;
    possession.sequence = {};
    possession.longPass.clear();
    possession.streak = possession.passes = possession.thirdFrames = 0;
    possession.robbedKeeper = possession.wonTackle = nullptr;
    // Ends the commentary's record of the last goal, as play has resumed.
    commentary().goal.team = kNeitherTeam;
    const MatchClock& clock = match().state.clock;
    if (clock.periodTime >= kFirstSeconds)
        return;
    // If the same line was the last one counted, the kick-off isn't announced twice in a row. In
    // the second half, a line from COMMENTARY_sayPeriodStart counts as the announcement too.
    // Periods of extra time get no line at the kick-off.
    if (clock.period == kFirstHalf && !COMMENTARY_wasLast({"clock.kickOff"}))
        COMMENTARY_say("clock.kickOff");
    else if (clock.period == kSecondHalf &&
             !COMMENTARY_wasLast({"clock.secondHalfBegins", "clock.secondHalfBeginsOneSided"}))
        COMMENTARY_say(isOneSidedScore() ? PhraseName("clock.secondHalfKickOffOneSided")
                                         : PhraseName("clock.secondHalfKickOff"));
}

// --- the score

PhraseName COMMENTARY_offerScoreLine()
{
    // One more than at half-time, because this part of the table goes on to 6-6. That is row 27,
    // and row 28 is "manyGoals".
    constexpr int kListedScores = 6;
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    const PhraseName line = score.high <= kListedScores ? PhraseName("result.0-0") + score.row()
                            : score.isLevel()           ? PhraseName("result.manyGoalsLevel")
                            : score.isOneSided()        ? PhraseName("result.manyGoalsOneSided")
                                                        : PhraseName("result.manyGoals");
    // The slot isn't cleared, so the score can compete with phrases that are already there. The
    // line is returned even if the slot was full.
    COMMENTARY_addCandidate(1, line);
    return line;
}
