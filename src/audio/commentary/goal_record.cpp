/*
 * Keeps the books on goals and speaks about penalties and golden goals. COMMENTARY_onGoal() resets
 * what the goal has ended, builds a GoalRecord and lets noteGoal() store it, then takes one of
 * three paths: a golden goal gets its verdict, a penalty gets its own lines, and an ordinary goal
 * is only recorded, so that COMMENTARY_onGoalScored() can speak about it. The marks in MatchStory
 * name the team to which a fact belongs, or kNeitherTeam, and a later goal may overwrite or remove
 * them.
 */
#include "audio/commentary/goal_record.h"

#include "audio/commentary/director.h"
#include "audio/commentary/goal_call.h"
#include "audio/commentary/match_end.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/sides.h"
#include "audio/commentary/state.h"
#include "audio/commentary/stoppages.h"
#include "audio/commentary/tallies.h"
#include "match/core/movement.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"

namespace
{

// A goal as it counts for the score: an own goal belongs to the opponents.
struct GoalRecord
{
    // References into the match, so a record is meant to last only while the goal is handled.
    const MatchPlayer &scorer, &keeper;
    const MatchTeam& team; // the team for which it counts
    bool ownGoal;
    int lead; // the lead of that team after the goal
};

// --- penalties

struct PenaltyLine
{
    PhraseName call;
    std::optional<PhraseName> remark;
};

// The first match wins: a ball that touched the frame or the keeper is described by that touch,
// even if it also went into a top corner. The final case is the plain call, which has no remark;
// offerPenaltyLine() relies on both facts.
PenaltyLine penaltyLineOf(const MatchPlayer& keeper)
{
    constexpr float kTopHeight = PitchModel::kCrossbarHeight * 2 / 3,
                    kCorner = PitchModel::kGoalMouthHalfWidth / 2;
    constexpr float kTopSpeed = 10, kLowHeight = 32, kHardSpeed = 20;
    const BallState& ball = match().ball;
    const BallIncident incident = match().tracker.ballIncident;
    const float speed = VEC3_length(ball.velocity);
    if (incident == BallIncident::hitBar)
        return {"penalty.scoredOffBar", PhraseName("penaltyRemark.scoredOffFrame")};
    if (incident == BallIncident::hitPost)
        return {"penalty.scoredOffPost", PhraseName("penaltyRemark.scoredOffFrame")};
    // The last touch counts only while nobody has the ball.
    if (incident == BallIncident::hitKeeper || (!ball.possessor && match().state.lastTouch == keeper))
        return {"penalty.scoredOffKeeper", {}};
    if (ball.position.y >= kTopHeight && std::fabs(ball.position.x) >= kCorner && speed > kTopSpeed)
        return {"penalty.scoredInTopCorner", PhraseName("penaltyRemark.scoredUnstoppable")};
    if (ball.position.y < kLowHeight && speed >= kHardSpeed)
        return {"penalty.scoredLowAndHard", {}};
    return {"penalty.scored", {}};
}

// Always offers at least one call. A plain penalty at a crucial time offers only the line about
// pressure, which replaces the call. A special one keeps its call and adds the remark about the
// crucial time; the line about pressure joins it only if the call has a remark of its own.
void offerPenaltyLine(const GoalRecord& goal)
{
    const auto [call, remark] = penaltyLineOf(goal.keeper);
    const int goals = COMMENTARY_goalsOf(goal.team.index);
    const bool plain = call->name == "scored";
    // The second argument is the opponents' score: with 2 goals and a lead of 1, it is 1.
    const bool crucial = COMMENTARY_isCrunchTime(goals, goals - goal.lead);
    if (!plain || !crucial)
        COMMENTARY_addCandidate(1, call);
    if (remark)
        COMMENTARY_addCandidate(2, *remark);
    if (crucial && (plain || remark))
        COMMENTARY_addCandidate(1, "penalty.scoredUnderPressure");
    if (crucial && !plain)
        COMMENTARY_addCandidate(2, "penaltyRemark.scoredAtACrucialTime");
}

void sayPenaltyGoal(const GoalRecord& goal)
{
    constexpr int kConceded = -1, kScored = 5; // points of the match's tracker
    MATCHTRACK_addPoints(goal.keeper, {.defence = kConceded});
    if (!goal.ownGoal)
        MATCHTRACK_addPoints(goal.scorer, {.attack = kScored});
    const bool shootout = COMMENTARY_isShootout();
    if (shootout && match().shootout.decided)
    {
        // The decider is noted once, so a verdict for which it is already set isn't spoken again
        // here.
        if (commentary().story.decider != Decider::none)
            return;
        commentary().story.decider = Decider::goal;
        return COMMENTARY_sayShootoutVerdict();
    }
    COMMENTARY_clearSlots();
    offerPenaltyLine(goal);
    // In a shootout neither the reaction nor the score follows, only the line about the kick.
    if (!shootout)
        COMMENTARY_sayGoalReaction("goalReaction.penaltyFarBehindFirstHalf", goal.lead);
    COMMENTARY_flush();
    if (!shootout)
        COMMENTARY_sayScoreAfterGoal(goal.team.index);
}

// --- the books

void forget(int& marked, int team)
{
    if (marked == team)
        marked = kNeitherTeam;
}

void noteMargin(const GoalRecord& goal)
{
    MatchStory& story = commentary().story;
    const int other = goal.team.opponent->index;
    story.biggestMargin = std::max(story.biggestMargin, std::abs(goal.lead));
    // The marks go only when the early opener falls behind. If it led 1:0, the equaliser has a
    // lead of 0 and changes nothing; the goal for 1:2 removes its marks.
    if (goal.lead <= 0 || story.earlyOpenerTeam != other)
        return;
    forget(story.earlyOpenerTeam, other);
    forget(story.ownGoalLeadTeam, other);
    forget(story.penaltyGoalTeam, other);
}

// Records how a team got its lead of one goal, for the summary of the match.
void noteLead(const GoalRecord& goal)
{
    MatchStory& story = commentary().story;
    const int team = goal.team.index, players = goal.team.playerCount,
              others = goal.team.opponent->playerCount;
    // A lead of exactly one means that this goal broke a tie. Penalties and golden goals don't get
    // here; COMMENTARY_onGoal() marks penalties itself.
    if (goal.lead != 1)
        return;
    if (goal.ownGoal)
    {
        story.ownGoalLeadTeam = team;
        return;
    }
    if (players < others)
        story.shortHandedGoalTeam = team;
    if (players > others)
        story.extraManGoalTeam = team;
    // One goal and a lead of one can only be 1:0.
    if (COMMENTARY_goalsOf(team) == 1 && match().state.clock.period == kFirstHalf &&
        COMMENTARY_isEarlyInMatch())
        story.earlyOpenerTeam = team;
    if (COMMENTARY_isLateInMatch())
        story.lateGoalTeam = team;
}

void noteGoal(const GoalRecord& goal)
{
    GoalMemory& memory = commentary().goal;
    memory.ownGoal = goal.ownGoal;
    // An own goal leaves no last scorer, though its scorer is still counted below.
    memory.lastScorer = goal.ownGoal ? PlayerRef() : PlayerRef(goal.scorer);
    memory.matchTime = match().state.clock.matchTime;
    memory.team = memory.summaryTeam = goal.team.index;
    noteMargin(goal);
    COMMENTARY_scheduleScoreSummary();
    COMMENTARY_countPlayerA(goal.scorer);
}

} // namespace

// While the taker is remembered, an own goal still belongs to the penalty, for instance off the
// keeper. Otherwise the taker must be the scorer, so a team-mate's goal doesn't count as one.
bool COMMENTARY_isPenaltyGoal(const GoalEvent& goal)
{
    // The penalty's taker is forgotten as soon as anybody controls the ball.
    const MatchState& state = match().state;
    return state.restartKind == PlayState::penaltyKick && state.penaltyTaker &&
           (goal.ownGoal || goal.scorer == state.penaltyTaker);
}

void COMMENTARY_onGoal(const GoalEvent& event)
{
    CommentaryState& state = commentary();
    // These resets come before the checks below, so they happen even if the goal has no known
    // scorer or keeper, or a foul was called.
    state.chances.missStreak = 0;
    state.stoppages.throwInIntoGoal = false;
    state.goal.lastScorer = nullptr;
    COMMENTARY_resetTimers();
    if (!event.scorer || !event.keeper || state.challenges.foulCalled)
        return;
    // Taken from the beaten keeper rather than from the scorer, which gives the right side for own
    // goals too.
    const MatchTeam& team = *event.keeper->team->opponent;
    const GoalRecord goal{.scorer = *event.scorer,
                          .keeper = *event.keeper,
                          .team = team,
                          .ownGoal = event.ownGoal,
                          .lead = COMMENTARY_leadOf(team.index)};
    // Comes before the paths divide, because each of them returns or ends on its own and all goals
    // need their record.
    noteGoal(goal);
    const bool shootout = COMMENTARY_isShootout(),
               golden = match().state.clock.kind == PeriodKind::goldenGoal;
    const bool penalty = shootout || COMMENTARY_isPenaltyGoal(event);
    if (penalty)
    {
        COMMENTARY_tallyOf(team).penaltyGoals++;
        // Kicks of a shootout are tallied but can't mark a team as having taken the lead by a
        // penalty.
        if (!shootout && goal.lead == 1)
            state.story.penaltyGoalTeam = team.index;
    }
    else
        MATCHTRACK_awardGoalPoints(COMMENTARY_distanceToGoal(goal.scorer), goal.scorer, goal.keeper);
    // Tested before the penalty, so a golden goal from the spot gets the verdict and not the
    // penalty's lines.
    if (golden)
    {
        if (!goal.ownGoal)
            COMMENTARY_say(SpeechEvent::scorer, {std::uint32_t(goal.scorer.id)});
        return COMMENTARY_sayGoldenGoalVerdict();
    }
    if (penalty)
        return sayPenaltyGoal(goal);
    COMMENTARY_clearSlots();
    noteLead(goal);
}
