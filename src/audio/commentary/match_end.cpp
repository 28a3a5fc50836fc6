/*
 * Chooses and speaks the closing commentary when a match ends, or when normal time ends and the
 * tie goes on. Three of the verdict functions first build an Outcome, a snapshot of score, tie and
 * round, then try the most specific lines first: championship progress or the stage, then the
 * plain result. COMMENTARY_sayWinner follows, then a remark on the tie or on why the match went
 * that way, and perhaps the highlights. Helpers that return bool report whether they spoke, or for
 * the score whether it was told, so that callers can fall back. The flag story.saidFinalLine links
 * the steps: once a line about a final or a title is due, later remarks are shortened or dropped.
 */
#include "audio/commentary/match_end.h"

#include "audio/commentary/competition.h"
#include "audio/commentary/periods.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/sides.h"
#include "audio/commentary/tallies.h"
#include "match/core/hooks.h"
#include "match/core/periods.h"
#include "match/flow/tracker.h"
#include "system/settings.h"

#include <numeric>

namespace
{

// The facts that the lines at a match's end depend on. "They" are the team that the commentary follows.
struct Outcome
{
    // Members are initialized in the order of their declaration, so team must stay ahead of other,
    // and both ahead of the goals that are looked up with them. The values are taken once, when
    // the Outcome is built, and lines spoken afterwards do not change them.
    int team = COMMENTARY_getFocusTeam(), other = 1 - team;
    int leader = COMMENTARY_getLeader(), tieLeader = COMMENTARY_getTieLeader();
    int goals = COMMENTARY_goalsOf(team), otherGoals = COMMENTARY_goalsOf(other);
    RoundType round = COMMENTARY_getRound();
    CompetitionStage stage = COMMENTARY_getCompetitionKind();

    // If the scores are level, leader is kNeitherTeam and both won() and lost() are false. Code
    // that tests won() alone therefore treats a draw like a defeat.
    bool won() const { return leader == team; }
    bool lost() const { return leader == other; }
    // As long as nobody leads the tie, goesThrough() and isOut() are both false. The stage lines
    // use this third case for "undecided".
    bool goesThrough() const { return tieLeader == team; }
    bool isOut() const { return tieLeader == other; }
    // Returns whether they win the tie, of which this may be the second leg, or else the match.
    bool wonOverall() const { return tieLeader == kNeitherTeam ? won() : goesThrough(); }
    // Positive if the followed team is the stronger one. Ratings of 80 against 74 give 6, which
    // counts as favourite by kFavourite.
    int skillGap() const { return TEAMSHEET_get(team).overallSkill - TEAMSHEET_get(other).overallSkill; }
    // Negative if the followed team has fewer players: 10 against 11 gives -1. It is read when
    // called, so it reflects the end of the match and not the moment of a goal.
    int extraPlayers() const { return match().teams[team].playerCount - match().teams[other].playerCount; }
};

// The masks for SpeechEvent::stageResult, by how the match ended.
struct StageMasks
{
    // Each field belongs to the mask kind whose names fill it, not strictly to the result: lines
    // about a won final, a draw or a won shoot-out also go into lost. A field that stays 0 selects
    // nothing of its kind.
    std::uint32_t lost = 0, won = 0, group = 0;
};

} // namespace

// Because this is consteval, the name must be a constant. A choice at run time therefore has to be
// made between two calls, not inside the argument.
static consteval std::uint32_t lostBit(std::string_view name)
{
    return MASK_of(SpeechMask::resultLost, name);
}
// The same name can exist in several kinds, such as "wonThrough" here and in groupBit. The bit
// must go into the StageMasks field of its own kind, or it would select a different line.
static consteval std::uint32_t wonBit(std::string_view name)
{
    return MASK_of(SpeechMask::resultWon, name);
}
static consteval std::uint32_t groupBit(std::string_view name)
{
    return MASK_of(SpeechMask::resultGroup, name);
}

// Only tests whether a player is entered as the scorer of an own goal. It is asked after golden
// goals, where the last goal is also the deciding one.
static bool decidedByOwnGoal()
{
    return bool(match().state.ownGoalPlayer);
}

// Returns whether there are lines for this stage: in cups of several rounds, and in the second leg of a
// tournament's tie, which has no stage of its own.
static bool hasStageLine(const Outcome& outcome)
{
    return outcome.stage == CompetitionStage::knockout &&
           !(MATCH_hooks.competition.form() == CompetitionForm::tournament &&
             COMMENTARY_getLeg() == Leg::second);
}

// Speaks the stage line from four masks, whose order in the list has to match what stageResult
// expects: stage, lost, won, group.
static void sayStage(RoundType round, const StageMasks& masks)
{
    // The preliminary round is tested before the group round, so it wins if both apply. Rounds
    // without a name here, such as the quarter-final, count as "knockout".
    const std::uint32_t stage =
        round == RoundType::preliminary ? MASK_of(SpeechMask::resultStage, "preliminary")
        : COMMENTARY_isGroupRound()     ? MASK_of(SpeechMask::resultStage, "group")
        : round == RoundType::semiFinal ? MASK_of(SpeechMask::resultStage, "semiFinal")
        : round == RoundType::final     ? MASK_of(SpeechMask::resultStage, "final")
                                        : MASK_of(SpeechMask::resultStage, "knockout");
    COMMENTARY_say(SpeechEvent::stageResult, {stage, masks.lost, masks.won, masks.group});
    // The |= keeps a flag that was set earlier. After a final it makes the verdict functions cut
    // the closing remarks short.
    commentary().story.saidFinalLine |= round == RoundType::final;
}

// --- what the result means for the stage; false if there is nothing to say

constexpr int kNoPlaces = 99; // the value of OPTIONS/TEAMSTOGOTHROUGH if no team qualifies

// After the group's last match its table is final, although the outlook may not tell who is through: it only
// compares points, and goals decide between teams that are level.
static bool isGroupOver(const TeamSheet& sheet)
{
    // Two teams share a match, hence the division by 2. Four teams with three matches each play 3
    // * 4 / 2 = 6 matches, so the group is over if five were played before this one.
    const int matchesBefore = TEAMSHEET_store().groupWord;
    return matchesBefore + 1 == sheet.groupMatches * sheet.groupSize / 2;
}

// Compares the number of places that go through with the worst and best place the team can still
// reach. With two places, a worst place of 2 means through and a best place of 3 means out.
// Returns false if nothing can be said, and at full time the score is then spoken instead.
static bool sayGroupStatus(const Outcome& outcome)
{
    constexpr int kLastMatches = 2;
    const int places = VAR_getint("OPTIONS/TEAMSTOGOTHROUGH");
    if (places == kNoPlaces)
        return false;
    const TeamSheet& sheet = TEAMSHEET_get(outcome.team);
    // These ask whether the result mattered at all: the team is already through if even a defeat
    // would have left it in a qualifying place, and already out if even a win would not have been
    // enough.
    const bool alreadyThrough = places >= COMMENTARY_getWorstPlaceIfBeaten(outcome.team),
               alreadyOut = places < COMMENTARY_getBestPlaceIfWinning(outcome.team);
    // Picks the bit for the result. A draw is what remains when the team has neither won nor lost.
    const auto byResult = [&](std::uint32_t won, std::uint32_t drawn, std::uint32_t lost) {
        return outcome.won() ? won : outcome.lost() ? lost : drawn;
    };
    std::uint32_t bits = 0;
    // The three cases exclude one another: certainly through, certainly out, still open. The open
    // case is mentioned only near the end of the group. groupPlayed does not count this match yet,
    // so with three matches the line can come from the second one on. isGroupOver keeps it from
    // being spoken when no match is left.
    if (places >= COMMENTARY_getWorstGroupPlace(outcome.team))
        bits = alreadyThrough ? byResult(groupBit("wonAlreadyThrough"), groupBit("drawnThrough"),
                                         groupBit("lostAlreadyThrough"))
                              : byResult(groupBit("wonThrough"), groupBit("drawnStillThrough"),
                                         groupBit("lostStillThrough"));
    else if (places < COMMENTARY_getBestGroupPlace(outcome.team))
        bits = alreadyOut ? byResult(groupBit("wonAlreadyOut"), groupBit("drawnAlreadyOut"),
                                     groupBit("lostAlreadyOut"))
                          : byResult(groupBit("wonOut"), groupBit("drawnOut"), groupBit("lostOut"));
    else if (sheet.groupPlayed >= sheet.groupMatches - kLastMatches && !isGroupOver(sheet))
        bits = byResult(groupBit("wonStillOpen"), groupBit("drawnStillOpen"), groupBit("lostStillOpen"));
    // Zero means that no case applied. Speaking then would give a stage line without any result.
    if (bits)
        sayStage(outcome.round, {.group = bits});
    return bits != 0;
}

// Chooses the line from two facts, the result of this match and the state of the tie, since a team
// can win the match and still go out. Outside group rounds it always speaks and returns true.
static bool sayStageStatus(const Outcome& outcome)
{
    if (COMMENTARY_isGroupRound())
        return sayGroupStatus(outcome);
    StageMasks masks;
    // A decided final has its own lines, both of the resultLost kind. A final without a tie leader
    // falls through to the general cases below.
    if (outcome.round == RoundType::final && outcome.tieLeader != kNeitherTeam)
        masks.lost = outcome.goesThrough() ? lostBit("finalWon") : lostBit("finalLost");
    else if (outcome.won())
        masks.won = outcome.goesThrough() ? wonBit("wonThrough")
                    : outcome.isOut()     ? wonBit("wonOut")
                                          : wonBit("wonUndecided");
    else if (outcome.lost())
        masks.lost = outcome.goesThrough() ? lostBit("lostThrough")
                     : outcome.isOut()     ? lostBit("lostOut")
                                           : lostBit("lostUndecided");
    else
        masks.lost = outcome.goesThrough() ? lostBit("drawnThrough")
                     : outcome.isOut()     ? lostBit("drawnOut")
                                           : lostBit("drawnUndecided");
    sayStage(outcome.round, masks);
    return true;
}

// Group rounds have no golden goal lines for the stage, so false sends the caller to the plain
// result. wonOverall() is used because the goal may settle a tie over two legs rather than just
// this match.
static bool sayGoldenGoalStage(const Outcome& outcome)
{
    if (COMMENTARY_isGroupRound())
        return false;
    const bool ownGoal = decidedByOwnGoal(), isFinal = outcome.round == RoundType::final;
    StageMasks masks;
    if (isFinal && outcome.wonOverall())
        masks.lost = ownGoal ? lostBit("finalWonByGoldenOwnGoal") : lostBit("finalWonByGoldenGoal");
    else if (isFinal)
        masks.lost = ownGoal ? lostBit("finalLostByGoldenOwnGoal") : lostBit("finalLostByGoldenGoal");
    else if (outcome.wonOverall())
        masks.won = ownGoal ? wonBit("goldenOwnGoalWon") : wonBit("goldenGoalWon");
    else
        masks.lost = ownGoal ? lostBit("goldenOwnGoalLost") : lostBit("goldenGoalLost");
    sayStage(outcome.round, masks);
    return true;
}

// Both outcomes use resultLost bits, chosen by how the shoot-out was decided. Anything other than
// a goal or a miss counts as a save.
static bool sayShootoutStage(const Outcome& outcome)
{
    if (COMMENTARY_isGroupRound())
        return false;
    const Decider decider = commentary().story.decider;
    const std::uint32_t won = decider == Decider::goal   ? lostBit("shootoutWonByGoal")
                              : decider == Decider::miss ? lostBit("shootoutWonByMiss")
                                                         : lostBit("shootoutWonBySave"),
                        lost = decider == Decider::goal   ? lostBit("shootoutLostByGoal")
                               : decider == Decider::miss ? lostBit("shootoutLostByMiss")
                                                          : lostBit("shootoutLostBySave");
    // There is no case for a draw, so the leader must already be the winner of the shoot-out. If
    // nobody led, the line for a defeat would be spoken.
    sayStage(outcome.round, {.lost = outcome.won() ? won : lost});
    return true;
}

// In group rounds an abandoned match is treated like a finished one. Elsewhere, a lost final comes
// first, and a level score shares the lines of a defeat.
static bool sayAbandonedStage(const Outcome& outcome)
{
    if (COMMENTARY_isGroupRound())
        return sayGroupStatus(outcome);
    const bool isLostFinal = outcome.round == RoundType::final && outcome.isOut();
    StageMasks masks;
    if (isLostFinal)
        masks.lost = lostBit("abandonedFinalLost");
    else if (outcome.won())
        masks.won = outcome.goesThrough() ? wonBit("abandonedThrough")
                    : outcome.isOut()     ? wonBit("abandonedOut")
                                          : wonBit("abandonedUndecided");
    else
        masks.lost = outcome.goesThrough() ? lostBit("abandonedThrough")
                     : outcome.isOut()     ? lostBit("abandonedOut")
                                           : lostBit("abandonedUndecided");
    sayStage(outcome.round, masks);
    return true;
}

// --- the championship

static bool isChampionshipMatch()
{
    return COMMENTARY_isChampionship() && COMMENTARY_getCompetitionKind() != CompetitionStage::friendly;
}

// Speaks the championship's own line about the round. False means that there is none, because the
// match is not part of a championship, is level, or belongs to a round without such lines. The
// full-time and abandoned verdicts then go on with the general lines, while after true they add
// just the winner.
static bool sayCupProgress(const Outcome& outcome, bool onPenalties)
{
    if (!isChampionshipMatch() || outcome.leader == kNeitherTeam)
        return false;
    const bool won = outcome.won(), isSecondLeg = COMMENTARY_getLeg() == Leg::second;
    // A period of extra time is not enough, because a shoot-out can follow it. Penalties are
    // therefore ruled out explicitly.
    const bool byGoldenGoal = MATCHTRACK_isExtraTimePeriod() && !onPenalties;
    // Returns true so that each case below can speak and report success in one statement.
    const auto say = [](PhraseName phrase)
    {
        COMMENTARY_sayUncounted(phrase);
        return true;
    };
    switch (outcome.round)
    {
    case RoundType::group:
        // The option comes before the leg: if it is set, the match counts as one of the finals,
        // and the lines about qualifiers are not considered.
        if (VAR_getint("OPTIONS/QUOR_ROUND_16"))
            return say(won ? PhraseName("cupProgress.finalsMatchWon")
                           : PhraseName("cupProgress.finalsMatchLost"));
        if (isSecondLeg)
            return say(won ? PhraseName("cupProgress.laterQualifierWon")
                           : PhraseName("cupProgress.laterQualifierLost"));
        return say(won ? PhraseName("cupProgress.qualifierWon") : PhraseName("cupProgress.qualifierLost"));
    case RoundType::playOffs:
        if (!isSecondLeg)
            return say(won ? PhraseName("cupProgress.playOffFirstLegWon")
                           : PhraseName("cupProgress.playOffFirstLegLost"));
        // After losing 0-2 and then winning 1-0, the team leads the match but not the tie, so a
        // line about a won play-off would mislead. The same applies if the tie has no leader.
        if (outcome.leader != outcome.tieLeader)
            return false; // the lines about a stage tell of a winner who is out all the same
        return say(won ? PhraseName("cupProgress.playOffSecondLegWon")
                       : PhraseName("cupProgress.playOffSecondLegLost"));
    case RoundType::quarterFinal:
        return say(!won           ? PhraseName("cupProgress.quarterFinalLost")
                   : onPenalties  ? PhraseName("cupProgress.quarterFinalWonOnPenalties")
                   : byGoldenGoal ? PhraseName("cupProgress.quarterFinalWonByGoldenGoal")
                                  : PhraseName("cupProgress.quarterFinalWon"));
    case RoundType::semiFinal:
        return say(!won           ? PhraseName("cupProgress.semiFinalLost")
                   : onPenalties  ? PhraseName("cupProgress.semiFinalWonOnPenalties")
                   : byGoldenGoal ? PhraseName("cupProgress.semiFinalWonByGoldenGoal")
                                  : PhraseName("cupProgress.semiFinalWon"));
    case RoundType::final:
        // Needed because this path does not go through sayStage, which otherwise sets the flag for
        // a final.
        commentary().story.saidFinalLine = true;
        return say(won ? PhraseName("cupProgress.finalWon") : PhraseName("cupProgress.finalLost"));
    default:
        return false;
    }
}

// --- the result alone

// Returns true if the line contains the score, and false if it only describes the result.
static bool sayFinalScore(const Outcome& outcome)
{
    // A win is heavy if the winner has more than three goals and the score is one-sided, and clear
    // if the margin is at least two, or at least three once the winner has more than seven. So 3-1
    // is clear, but 8-6 takes the narrow phrase. Heavy is tested first, since such a score is
    // usually clear as well.
    constexpr int kHeavy = 3, kManyGoals = 7;
    if (COMMENTARY_hasOtherTieLeader()) // "They've done it!" would be wrong
    {
        COMMENTARY_sayUncounted("result.finalWhistle");
        return false;
    }
    // The slots must be empty before the candidates are added, or earlier ones could be spoken.
    COMMENTARY_clearSlots();
    const ScoreHighLow score = COMMENTARY_getScoreHighLow();
    const bool isHeavy = score.high > kHeavy && score.isOneSided();
    const bool isClear = score.high - score.low > (score.high > kManyGoals ? 2 : 1);
    if (score.isLevel())
        COMMENTARY_addCandidate(1, "result.drawn");
    else if (outcome.goals > outcome.otherGoals)
        COMMENTARY_addCandidate(1, isHeavy   ? PhraseName("result.wonHeavily")
                                   : isClear ? PhraseName("result.wonClearly")
                                             : PhraseName("result.wonByOne"));
    else
        COMMENTARY_addCandidate(1, isHeavy   ? PhraseName("result.lostHeavily")
                                   : isClear ? PhraseName("result.lostClearly")
                                             : PhraseName("result.lostByOne"));
    // The score line competes with the descriptive phrase. Which of them was spoken is known only
    // after the flush, so the question to COMMENTARY_wasLast must come last.
    const PhraseName scoreLine = COMMENTARY_offerScoreLine();
    COMMENTARY_flush();
    return COMMENTARY_wasLast({scoreLine});
}

// Gives the result without the stage. A miss is split further, into shots against the frame of the
// goal and shots that went wide. The default case covers saves.
static void sayShootoutResult(const Outcome& outcome)
{
    switch (commentary().story.decider)
    {
    case Decider::goal:
        return COMMENTARY_sayUncounted(outcome.won() ? PhraseName("result.shootoutWonByGoal")
                                                     : PhraseName("result.shootoutLostByGoal"));
    case Decider::miss:
        if (COMMENTARY_hitWoodwork())
            return COMMENTARY_sayUncounted(outcome.won() ? PhraseName("result.shootoutWonByFrame")
                                                         : PhraseName("result.shootoutLostByFrame"));
        return COMMENTARY_sayUncounted(outcome.won() ? PhraseName("result.shootoutWonByWideMiss")
                                                     : PhraseName("result.shootoutLostByWideMiss"));
    default:
        return COMMENTARY_sayUncounted(outcome.won() ? PhraseName("result.shootoutWonBySave")
                                                     : PhraseName("result.shootoutLostBySave"));
    }
}

// Judges by wonOverall(), like sayGoldenGoalStage, so that in a second leg the tie counts and not
// this match alone.
static void sayGoldenGoalResult(const Outcome& outcome)
{
    const bool ownGoal = decidedByOwnGoal();
    if (outcome.wonOverall())
        COMMENTARY_sayUncounted(ownGoal ? PhraseName("result.wonByGoldenOwnGoal")
                                        : PhraseName("result.wonByGoldenGoal"));
    else
        COMMENTARY_sayUncounted(ownGoal ? PhraseName("result.lostByGoldenOwnGoal")
                                        : PhraseName("result.lostByGoldenGoal"));
}

// --- what decided the match: each returns the first phrase that is true

using MaybePhrase = std::optional<PhraseName>;

// Adds up the frames of all thirds of the pitch. The sums are only compared with each other, so
// they need no conversion into percentages.
static int possessionOf(int team)
{
    const auto& thirds = match().statistics.teams[team].possessionFrames;
    return std::accumulate(thirds.begin(), thirds.end(), 0);
}

// Returns whether the first number is clearly smaller than the second.
static bool isClearlyLess(int first, int second)
{
    // True below three quarters of the second number, in whole numbers so that nothing is lost by
    // rounding. For 5 and 7, 20 < 21 holds; for 6 and 8, 24 < 24 does not. Two zeros give false.
    return 4 * first < 3 * second;
}

// One side needs at least three chances, so that 0 against 1 does not count as a difference. 2
// against 3 does, because 8 < 9.
static bool hasFewerChances(int team)
{
    constexpr int kEnough = 3;
    const int own = COMMENTARY_getTeamChances(team), others = COMMENTARY_getTeamChances(1 - team);
    return std::max(own, others) >= kEnough && isClearlyLess(own, others);
}

// Returns whether one side has scored many goals and the other less than half as many.
static bool isRout(int goals, int otherGoals)
{
    constexpr int kMany = 6;
    // 6-2 is a rout, because 4 < 6, but 6-3 is not, because 6 < 6 is false.
    return goals >= kMany && 2 * otherGoals < goals;
}

// A gap of 2 to 4 is neither, so the comparisons of strength say nothing about it.
static constexpr int kFavourite = 5, kEqual = 1; // differences between the teams' strengths

// The order is the priority, because several reasons can be true at once: rare events of the match
// come first, then chances and strength, then general statistics. Moving a test changes which line
// is heard.
static MaybePhrase whyWon(const Outcome& outcome)
{
    const MatchStory& story = commentary().story;
    const int team = outcome.team, other = outcome.other, gap = outcome.skillGap();
    if (story.heavyDeficitTeam == team)
        return PhraseName("verdict.wonAfterBigDeficit");
    if (story.ownGoalLeadTeam == team)
        return PhraseName("verdict.wonByOwnGoal");
    // The margin of one goal makes sure that the penalty made the difference. At 3-1 the win would
    // have stood without it.
    if (story.penaltyGoalTeam == team && outcome.goals == outcome.otherGoals + 1)
        return PhraseName("verdict.wonByPenalty");
    // Both conditions are needed: the team must still be short of players at the end and must have
    // scored while it was.
    if (outcome.extraPlayers() < 0 && story.shortHandedGoalTeam == team)
        return PhraseName("verdict.wonWithFewerMen");
    // An early goal explains a win by one or two goals. From a margin of three on, the search goes
    // on to other reasons.
    if (story.earlyOpenerTeam == team && outcome.goals - outcome.otherGoals < 3)
        return PhraseName("verdict.wonByEarlyGoal");
    if (story.lateGoalTeam == team)
        return PhraseName("verdict.wonByLateGoal");
    if (hasFewerChances(team))
        return PhraseName("verdict.wonWithFewChances");
    if (gap <= -kFavourite)
        return PhraseName("verdict.wonAsOutsider");
    if (outcome.extraPlayers() > 0 && story.extraManGoalTeam == team)
        return PhraseName("verdict.wonAgainstFewerMen");
    if (gap >= kFavourite)
        return PhraseName("verdict.wonAsFavourite");
    if (outcome.otherGoals == 0)
        return PhraseName("verdict.wonToNil");
    if (isRout(outcome.goals, outcome.otherGoals))
        return PhraseName("verdict.wonByRout");
    if (isClearlyLess(possessionOf(other), possessionOf(team)))
        return PhraseName("verdict.wonWithPossession");
    if (hasFewerChances(other))
        return PhraseName("verdict.wonWithMoreChances");
    if (isClearlyLess(possessionOf(team), possessionOf(other)))
        return PhraseName("verdict.wonWithLessOfTheBall");
    // The explicit MaybePhrase gives both branches a common type, which a PhraseName and
    // std::nullopt do not have.
    return std::abs(gap) <= kEqual ? MaybePhrase(PhraseName("verdict.wonAmongEquals")) : std::nullopt;
}

// Here strength comes right after the comebacks, so a draw between unequal teams is explained by
// that before chances or possession are looked at.
static MaybePhrase whyDrawn(const Outcome& outcome)
{
    const MatchStory& story = commentary().story;
    const int team = outcome.team, other = outcome.other, gap = outcome.skillGap();
    const int extra = outcome.extraPlayers();
    if (story.heavyDeficitTeam == other)
        return PhraseName("verdict.drawAfterLostLead");
    if (story.heavyDeficitTeam == team)
        return PhraseName("verdict.drawAfterComeback");
    if (gap <= -kFavourite)
        return PhraseName("verdict.drawnAsOutsider");
    if (gap >= kFavourite)
        return PhraseName("verdict.drawnAsFavourite");
    // The score is level here, so no goals for one team means 0-0.
    if (outcome.goals == 0)
        return PhraseName("verdict.drawnGoalless");
    // With more players than the opponents, a draw is told this way if the opponents scored while
    // short of players or if the followed team used its advantage. The next test is the mirror
    // image.
    if (extra > 0 && (story.shortHandedGoalTeam == other || story.extraManGoalTeam == team))
        return PhraseName("verdict.drawnAgainstFewerMen");
    if (extra < 0 && (story.extraManGoalTeam == other || story.shortHandedGoalTeam == team))
        return PhraseName("verdict.drawnWithFewerMen");
    if (hasFewerChances(other))
        return PhraseName("verdict.drawnDespiteChances");
    if (hasFewerChances(team))
        return PhraseName("verdict.drawnWithFewChances");
    if (isClearlyLess(possessionOf(other), possessionOf(team)))
        return PhraseName("verdict.drawnDespitePossession");
    if (isClearlyLess(possessionOf(team), possessionOf(other)))
        return PhraseName("verdict.drawnDespiteLessOfTheBall");
    // Nobody was ever two goals ahead. This must stay behind the 0-0 test, which would otherwise
    // lose its phrase to this one.
    if (story.biggestMargin < 2)
        return PhraseName("verdict.drawNobodyGotAway");
    if (outcome.goals >= 7)
        return PhraseName("verdict.drawnWithManyGoals");
    return std::abs(gap) <= kEqual ? MaybePhrase(PhraseName("verdict.drawnAmongEquals")) : std::nullopt;
}

// Not a mirror of whyWon: better chances and more possession are tested before strength, so a
// defeat is first explained by what the team failed to use. An early goal by the opponents counts
// here whatever the margin.
static MaybePhrase whyLost(const Outcome& outcome)
{
    const MatchStory& story = commentary().story;
    const int team = outcome.team, other = outcome.other, gap = outcome.skillGap();
    if (story.heavyDeficitTeam == other)
        return PhraseName("verdict.lostAfterBigLead");
    if (story.ownGoalLeadTeam == other)
        return PhraseName("verdict.lostToOwnGoal");
    if (outcome.extraPlayers() > 0 && story.shortHandedGoalTeam == other)
        return PhraseName("verdict.lostToFewerMen");
    if (story.penaltyGoalTeam == other && outcome.otherGoals == outcome.goals + 1)
        return PhraseName("verdict.lostToPenalty");
    if (story.earlyOpenerTeam == other)
        return PhraseName("verdict.lostToEarlyGoal");
    if (story.lateGoalTeam == other)
        return PhraseName("verdict.lostToLateGoal");
    if (hasFewerChances(other))
        return PhraseName("verdict.lostDespiteChances");
    if (isClearlyLess(possessionOf(other), possessionOf(team)))
        return PhraseName("verdict.lostDespitePossession");
    if (gap >= kFavourite)
        return PhraseName("verdict.lostAsFavourite");
    if (outcome.extraPlayers() < 0 && story.extraManGoalTeam == other)
        return PhraseName("verdict.lostWithFewerMen");
    if (gap <= -kFavourite)
        return PhraseName("verdict.lostAsOutsider");
    if (outcome.goals == 0)
        return PhraseName("verdict.lostWithoutGoal");
    if (isRout(outcome.otherGoals, outcome.goals))
        return PhraseName("verdict.lostByRout");
    if (hasFewerChances(team))
        return PhraseName("verdict.lostWithFewChances");
    if (isClearlyLess(possessionOf(team), possessionOf(other)))
        return PhraseName("verdict.lostWithLittleOfTheBall");
    return std::abs(gap) <= kEqual ? MaybePhrase(PhraseName("verdict.lostAmongEquals")) : std::nullopt;
}

// Returns what the result means for the competition, or nothing, in which case the caller looks
// for a reason in the match itself.
static MaybePhrase tieOutcome(const Outcome& outcome)
{
    if (COMMENTARY_isGroupRound())
    {
        const TeamSheet& sheet = TEAMSHEET_get(outcome.team);
        const int places = VAR_getint("OPTIONS/TEAMSTOGOTHROUGH");
        // groupPlayed leaves out this match, so in a group of three matches the last one is
        // reached at 2. Before that the table is not mentioned here.
        if (sheet.groupPlayed + 1 != sheet.groupMatches)
            return std::nullopt;
        if (places == kNoPlaces)
            return commentary().story.saidFinalLine ? std::nullopt
                                                    : MaybePhrase(PhraseName("tieOutcome.lastGroupMatch"));
        return places >= COMMENTARY_getWorstGroupPlace(outcome.team) ? PhraseName("tieOutcome.groupThrough")
               : places < COMMENTARY_getBestGroupPlace(outcome.team)
                   ? PhraseName("tieOutcome.groupOut")
                   : PhraseName("tieOutcome.lastGroupMatch");
    }
    if (outcome.tieLeader == kNeitherTeam)
        return std::nullopt;
    constexpr int kTurnaround = 3;
    const bool through = outcome.goesThrough(), hasFirstLeg = COMMENTARY_getLeg() == Leg::second;
    // Without a first leg both values are 0, so the sum below is just the lead in this match.
    const int before = hasFirstLeg ? TEAMSHEET_get(outcome.team).firstLegGoals : 0,
              otherBefore = hasFirstLeg ? TEAMSHEET_get(outcome.other).firstLegGoals : 0;
    // After a first leg lost 1-2, a 2-0 win gives a lead of 2 and a sum of 2 + 1 - 2 = 1, which
    // counts as narrow further down.
    const int lead = outcome.goals - outcome.otherGoals, sum = lead + before - otherBefore;
    if (outcome.round == RoundType::semiFinal)
        return through ? PhraseName("tieOutcome.throughToFinal") : PhraseName("tieOutcome.outBeforeFinal");
    if (outcome.round == RoundType::quarterFinal)
        return through ? PhraseName("tieOutcome.throughToSemiFinal")
                       : PhraseName("tieOutcome.outInQuarterFinal");
    // The tie has a leader although the total is level, so away goals must have decided it.
    if (hasFirstLeg && sum == 0)
        return through ? PhraseName("tieOutcome.throughOnAwayGoals")
                       : PhraseName("tieOutcome.outOnAwayGoals");
    // The team behind after the first leg must win this one by at least four goals. A 0-3 followed
    // by a 4-0 qualifies: 0 < 3 and 4 > 3. For a team that goes out, the same is tested with the
    // signs reversed.
    if (through ? before < otherBefore && lead > kTurnaround : before > otherBefore && -lead > kTurnaround)
        return through ? PhraseName("tieOutcome.throughAfterTurnaround")
                       : PhraseName("tieOutcome.outAfterTurnaround");
    if (outcome.round == RoundType::preliminary)
        return through ? PhraseName("tieOutcome.through") : PhraseName("tieOutcome.out");
    // Larger totals get no phrase, so that the course of the match is described instead.
    if (std::abs(sum) <= 1)
        return through ? PhraseName("tieOutcome.throughNarrowly") : PhraseName("tieOutcome.outNarrowly");
    return std::nullopt;
}

// --- the verdicts

static PhraseName verdictOnTie(const Outcome& outcome)
{
    return outcome.wonOverall() ? PhraseName("tieOutcome.secondLegWon")
                                : PhraseName("tieOutcome.secondLegNotWon");
}

// Speaks a single phrase through the slots, which are emptied first. The result of the flush goes
// back to the callers, who announce the highlights only if it is true.
static bool sayVerdict(PhraseName phrase)
{
    COMMENTARY_clearSlots();
    COMMENTARY_addCandidate(1, phrase);
    return COMMENTARY_flush();
}

// Looks for a phrase from the particular to the general: the tie or group, then a tie led by
// another team than the match, then the reasons for the result, and at last a plain closing
// phrase. False means that nothing more should follow.
static bool sayMatchVerdict(const Outcome& outcome)
{
    MaybePhrase phrase;
    const bool isSecondLegOfTournament =
        MATCH_hooks.competition.form() == CompetitionForm::tournament && COMMENTARY_getLeg() == Leg::second;
    if (!isSecondLegOfTournament && outcome.stage == CompetitionStage::knockout)
    {
        // A final that is decided needs no further verdict. Setting the flag and returning false
        // also keeps the highlights from being announced.
        if (outcome.round != RoundType::final)
            phrase = tieOutcome(outcome);
        else if (outcome.tieLeader != kNeitherTeam)
        {
            commentary().story.saidFinalLine = true;
            return false;
        }
    }
    // Winning the league is treated like winning a final: no ordinary verdict about the match may
    // follow.
    if (!isSecondLegOfTournament && outcome.stage == CompetitionStage::league &&
        COMMENTARY_clinchesTopPlace(outcome.team))
    {
        commentary().story.saidFinalLine = true;
        return false;
    }
    // Runs only if tieOutcome was skipped or found nothing, so its more exact phrases take
    // precedence.
    if (!phrase && COMMENTARY_hasOtherTieLeader())
        phrase = verdictOnTie(outcome);
    if (!phrase)
        phrase = outcome.won() ? whyWon(outcome) : outcome.lost() ? whyLost(outcome) : whyDrawn(outcome);
    return sayVerdict(phrase.value_or(PhraseName("verdict.over")));
}

// After a golden goal, only the teams' strengths are mentioned, not how the match went.
static MaybePhrase whyWonByGoldenGoal(const Outcome& outcome)
{
    const MatchStory& story = commentary().story;
    const int gap = outcome.skillGap(), extra = outcome.extraPlayers();
    if (story.heavyDeficitTeam == outcome.team)
        return PhraseName("verdict.wonAfterBigDeficit");
    if (extra < 0 && story.shortHandedGoalTeam == outcome.team)
        return PhraseName("verdict.wonWithFewerMen");
    if (gap <= -kFavourite)
        return PhraseName("verdict.wonAsOutsider");
    if (extra > 0 && story.extraManGoalTeam == outcome.team)
        return PhraseName("verdict.wonAgainstFewerMen");
    if (gap >= kFavourite)
        return PhraseName("verdict.wonAsFavourite");
    return std::abs(gap) <= kEqual ? MaybePhrase(PhraseName("verdict.wonAmongEquals")) : std::nullopt;
}

// Strength is tested before the extra man here too, but a goal scored by a side with fewer players
// comes before both.
static MaybePhrase whyLostByGoldenGoal(const Outcome& outcome)
{
    const MatchStory& story = commentary().story;
    const int gap = outcome.skillGap(), extra = outcome.extraPlayers();
    if (story.heavyDeficitTeam == outcome.other)
        return PhraseName("verdict.lostAfterBigLead");
    if (extra > 0 && story.shortHandedGoalTeam == outcome.other)
        return PhraseName("verdict.lostToFewerMen");
    if (gap >= kFavourite)
        return PhraseName("verdict.lostAsFavourite");
    if (extra < 0 && story.extraManGoalTeam == outcome.other)
        return PhraseName("verdict.lostWithFewerMen");
    if (gap <= -kFavourite)
        return PhraseName("verdict.lostAsOutsider");
    return std::abs(gap) <= kEqual ? MaybePhrase(PhraseName("verdict.lostAmongEquals")) : std::nullopt;
}

static bool sayFocusResult(const Outcome& outcome)
{
    if (outcome.stage == CompetitionStage::knockout && COMMENTARY_getLeg() == Leg::second)
        return sayVerdict(verdictOnTie(outcome));
    // The result line has already told of the own goal, so neither a reason nor the highlights
    // follow.
    if (decidedByOwnGoal())
        return false;
    const MaybePhrase phrase =
        outcome.wonOverall() ? whyWonByGoldenGoal(outcome) : whyLostByGoldenGoal(outcome);
    return phrase && sayVerdict(*phrase);
}

// Has a phrase for either outcome, unlike sayFocusResult. Whoever does not lead is treated as the
// loser.
static bool sayShootoutFocusResult(const Outcome& outcome)
{
    if (outcome.stage == CompetitionStage::knockout && COMMENTARY_getLeg() == Leg::second)
        return sayVerdict(outcome.won() ? PhraseName("tieOutcome.throughOnPenalties")
                                        : PhraseName("tieOutcome.outOnPenalties"));
    return sayVerdict(outcome.won() ? PhraseName("verdict.wonShootout") : PhraseName("verdict.lostShootout"));
}

// --- the four ways in which a match ends

void COMMENTARY_sayHighlightsIntro()
{
    constexpr int kSilentModes[] = {36, 37}; // OPTIONS/GAMEMODE
    if (!MATCH_hooks.highlights.first() || MATCHTRACK_isExtraTimePeriod() ||
        commentary().challenges.toldMatchHighlights)
        return;
    if (std::ranges::find(kSilentModes, VAR_getint("OPTIONS/GAMEMODE")) == std::end(kSilentModes))
        COMMENTARY_say("highlights.follow");
    commentary().challenges.toldMatchHighlights = true;
}

void COMMENTARY_sayFullTimeVerdict()
{
    // Built before anything is spoken, so that all lines below rest on the same facts.
    const Outcome outcome;
    if (sayCupProgress(outcome, false))
        return COMMENTARY_sayWinner(false);
    const bool saidStage = hasStageLine(outcome) && sayStageStatus(outcome);
    // The argument tells whether the score has already been spoken. Because of the &&,
    // sayFinalScore does not run after a stage line, which would otherwise be followed by a second
    // result.
    COMMENTARY_sayWinner(!saidStage && sayFinalScore(outcome));
    // The verdict must run first, because it can set the flag that is tested after it.
    if (sayMatchVerdict(outcome) && !commentary().story.saidFinalLine)
        COMMENTARY_sayHighlightsIntro();
}

// Speaks when normal time ends without ending the tie, or before the player has decided about
// that. A leader at this point has won the match but not the tie, so neither extra time nor
// penalties are named.
void COMMENTARY_sayFinalWhistle()
{
    const MatchState& state = match().state;
    if (MATCH_getTieMode() == TieMode::askForDecider)
    {
        // A menu is about to ask whether the match goes on at all.
        COMMENTARY_sayUncounted("result.finalWhistle");
        COMMENTARY_sayWinner(false);
    }
    else if (COMMENTARY_getLeader() != kNeitherTeam)
        COMMENTARY_sayUncounted("clock.normalTimeEndsTieGoesOn");
    else
        COMMENTARY_sayUncounted(state.periods[kFirstExtraHalf].kind == PeriodKind::shootout
                                    ? PhraseName("clock.shootoutFollows")
                                    : PhraseName("clock.extraTimeFollows"));
}

// Speaks the final remark, unless a line about a final has said everything.
static void sayLast(bool (*verdict)(const Outcome& outcome), const Outcome& outcome)
{
    if (commentary().story.saidFinalLine)
        COMMENTARY_say("verdict.over");
    else if (verdict(outcome))
        COMMENTARY_sayHighlightsIntro();
}

void COMMENTARY_sayGoldenGoalVerdict()
{
    const Outcome outcome;
    commentary().story.saidMatchEnd = true;
    // Tests the stage itself instead of hasStageLine, so the second leg of a tournament's tie can
    // get a stage line here. The plain result is spoken if there is none, as in group rounds.
    if (outcome.stage != CompetitionStage::knockout || !sayGoldenGoalStage(outcome))
        sayGoldenGoalResult(outcome);
    COMMENTARY_sayWinner(false);
    sayLast(sayFocusResult, outcome);
}

void COMMENTARY_sayShootoutVerdict()
{
    const Outcome outcome;
    commentary().story.saidMatchEnd = true;
    if (isChampionshipMatch())
    {
        // The return value is not used: in a championship the winner follows in any case, and the
        // general shoot-out lines are left out.
        sayCupProgress(outcome, true);
        return COMMENTARY_sayWinner(false);
    }
    if (!hasStageLine(outcome) || !sayShootoutStage(outcome))
        sayShootoutResult(outcome);
    COMMENTARY_sayWinner(false);
    sayLast(sayShootoutFocusResult, outcome);
}

// Follows the order of the full-time verdict, but with its own phrases and without looking for
// reasons. A level score takes the phrases for a defeat.
void COMMENTARY_sayAbandonedVerdict()
{
    const Outcome outcome;
    commentary().story.saidMatchEnd = true;
    if (sayCupProgress(outcome, false))
        return COMMENTARY_sayWinner(false);
    if (!hasStageLine(outcome) || !sayAbandonedStage(outcome))
        COMMENTARY_sayUncounted(outcome.won() ? PhraseName("result.abandonedWon")
                                              : PhraseName("result.abandonedLost"));
    COMMENTARY_sayWinner(false);
    // After a final or title line the closing phrase stays neutral. Unlike in sayLast, the
    // highlights may still be announced afterwards.
    COMMENTARY_sayUncounted(commentary().story.saidFinalLine ? PhraseName("verdict.over")
                            : outcome.won()                  ? PhraseName("verdict.abandonedWon")
                                                             : PhraseName("verdict.abandonedLost"));
    COMMENTARY_sayHighlightsIntro();
}
