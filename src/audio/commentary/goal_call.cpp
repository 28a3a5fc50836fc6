/*
 * Speaks about a goal when it is scored and again during its replay, leaving penalties, golden
 * goals and shootouts to other code. COMMENTARY_onGoalScored() compares the goals of both sides,
 * picks a reaction and keeps the masks of the moment in GoalMemory. The two replay handlers speak
 * from that copy, so they describe the situation in which the ball went in. The team that one of
 * them checks there is set by COMMENTARY_onGoal(), which has to run first.
 */
#include "audio/commentary/goal_call.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/goal_record.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/sides.h"
#include "audio/commentary/state.h"

// --- what the goal means

void COMMENTARY_sayGoalReaction(PhraseName firstHalf)
{
    constexpr float kLate = 0.7f; // share of the half that has been played
    const MatchClock& clock = match().state.clock;
    // After the first half, most of these lines foretell the winner, who may be another one in a second leg.
    if (clock.period > kFirstHalf && COMMENTARY_hasOtherTieLeader())
        return;
    const bool second = clock.period == kSecondHalf || clock.period == kSecondExtraHalf;
    // With a `periodLength` of 1000, a goal at 600 in a second half takes offset 1, and one at 800
    // takes offset 2. In other periods the offset is 0, however late it is.
    const bool late = float(clock.periodTime) > kLate * float(clock.periodLength);
    COMMENTARY_say(firstHalf + (!second ? 0 : late ? 2 : 1));
}

void COMMENTARY_sayGoalReaction(PhraseName farBehind, int lead)
{
    // Five leads with three phrases each make 15 consecutive phrases. One ahead gives (1 + 2) * 3
    // = 9; five ahead is clamped to 2 and gives 12. The other overload then adds 0 to 2, so the
    // order of the phrases must not change.
    constexpr int kFar = 2, kTimes = 3;
    COMMENTARY_sayGoalReaction(farBehind + (std::clamp(lead, -kFar, kFar) + kFar) * kTimes);
}

namespace
{

struct LeadReaction
{
    int greatestLead;
    PhraseName special; // for a side's first goal, or for a lead to nil
    PhraseName usual;
};

// The rows must stay sorted by `greatestLead`, because they are searched by bisection. The last
// row accepts any lead, so the search can't run past the end.
constexpr LeadReaction kReactions[] = {
    {-4, "goalReaction.firstGoalFarBehindFirstHalf", "goalReaction.goalFarBehindFirstHalf"},
    {-2, "goalReaction.firstGoalBehindFirstHalf", "goalReaction.goalBehindFirstHalf"},
    {-1, "goalReaction.firstGoalOneBehindFirstHalf", "goalReaction.goalOneBehindFirstHalf"},
    {0, "goalReaction.levelOneAllFirstHalf", "goalReaction.levelFirstHalf"},
    {1, "goalReaction.openerFirstHalf", "goalReaction.takesLeadFirstHalf"},
    {3, "goalReaction.extendsLeadToNilFirstHalf", "goalReaction.extendsLeadFirstHalf"},
    {INT_MAX, "goalReaction.routToNilFirstHalf", "goalReaction.routFirstHalf"}};

} // namespace

static PhraseName reactionTo(int goals, int otherGoals)
{
    constexpr int kManyGoals = 4;
    const int lead = goals - otherGoals;
    if (lead == 0 && goals >= kManyGoals)
        return "goalReaction.levelManyGoalsFirstHalf";
    // At 1:4 the lead is -3, which falls in the row for -2, and as the side's first goal it takes
    // the special phrase. At 2:5 the same row gives the usual one.
    const auto* const reaction = std::ranges::lower_bound(kReactions, lead, {}, &LeadReaction::greatestLead);
    return (lead > 0 ? otherGoals == 0 : goals == 1) ? reaction->special : reaction->usual;
}

// --- the call and the replay

// Returns false for goals that other lines describe: the goal that ends the match (match_end.h), and
// penalties (goal_record.h).
static bool isGoalCalled()
{
    const PeriodKind kind = match().state.clock.kind;
    return commentary().goal.called && kind != PeriodKind::goldenGoal && kind != PeriodKind::shootout;
}

void COMMENTARY_onGoalScored(const GoalEvent& goal)
{
    GoalMemory& memory = commentary().goal;
    // Set before isGoalCalled() is asked, since that function reads it, also later for the replay.
    memory.called = goal.scorer && !COMMENTARY_isPenaltyGoal(goal);
    if (!isGoalCalled())
        return;
    const int team = goal.scorer->team->index;
    // After an own goal, `team` is the side that conceded it. At 0:0 an own goal thus gives a lead
    // of -1, while the score is announced for the other side.
    const int goals = COMMENTARY_goalsOf(team), otherGoals = COMMENTARY_goalsOf(1 - team);
    memory.calledOwnGoal = goal.ownGoal;
    memory.moment = COMMENTARY_buildMomentContext(*goal.scorer, goal.byTeam0, goal.ownGoal);
    if (goal.ownGoal)
    {
        COMMENTARY_say("ownGoal.cry");
        COMMENTARY_sayGoalReaction("goalReaction.ownGoalFarBehindFirstHalf", goals - otherGoals);
        return COMMENTARY_sayScoreAfterGoal(1 - team);
    }
    memory.moment.say(SpeechEvent::goal);
    COMMENTARY_say(SpeechEvent::scorer, {std::uint32_t(goal.scorer->id)});
    COMMENTARY_sayGoalReaction(reactionTo(goals, otherGoals));
    COMMENTARY_sayScoreAfterGoal(team);
}

void COMMENTARY_onGoalReplayed()
{
    if (!isGoalCalled())
        return;
    const MaskSet& moment = commentary().goal.moment;
    if (commentary().goal.calledOwnGoal)
    {
        moment.say(SpeechEvent::ownGoalReplay);
        return moment.say(SpeechEvent::ownGoalMeaning);
    }
    moment.say(COMMENTARY_getCompetitionKind() == CompetitionStage::friendly ? SpeechEvent::goalReplay
                                                                             : SpeechEvent::goalMeaning);
    moment.say(SpeechEvent::goalAnalysis);
}

void COMMENTARY_onReplayDrawing()
{
    const GoalMemory& memory = commentary().goal;
    if (!isGoalCalled() || memory.calledOwnGoal || memory.team == kNeitherTeam)
        return;
    const std::uint32_t context = memory.moment[SpeechMask::playerContext];
    const std::uint32_t shot = memory.moment[SpeechMask::shotContext];
    // Translates bits of two masks into a third one with its own layout. Several details can be
    // set together, and the line is requested with 0 if none applies.
    std::uint32_t detail = 0;
    if (context & MASK_of(SpeechMask::playerContext, "afterThroughPass"))
        detail |= MASK_of(SpeechMask::replayDetail, "throughPass");
    if (context & MASK_of(SpeechMask::playerContext, "afterManyPasses"))
        detail |= MASK_of(SpeechMask::replayDetail, "manyPasses");
    if (shot & MASK_of(SpeechMask::shotContext, "crossFinished"))
        detail |= MASK_of(SpeechMask::replayDetail, "crossFinished");
    COMMENTARY_say(SpeechEvent::replayDrawing, {detail});
}
