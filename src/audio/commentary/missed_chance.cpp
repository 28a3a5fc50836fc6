#include "audio/commentary/missed_chance.h"

#include "ai/player/receive/receive_plan.h"
#include "ai/player/receive/touch.h"
#include "ai/team/decide/shot_kick.h"
#include "audio/commentary/competition.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/stakes.h"
#include "audio/commentary/tallies.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/pitch/conditions.h"
#include "match/rules/state.h"
#include "system/settings.h"

namespace
{

enum class Miss
{
    justWide,
    wide,
    farWide,
    farWideFromClose,
    over,
    wideAndHigh,
    neither // the ball missed the goal in another way
};

// The facts about a missed shot that the lines depend on.
struct MissView
{
    const MatchPlayer& shooter;
    Miss miss;
    bool isClose;   // whether the ball only just missed the goal
    bool isBig;     // whether it missed by far, or the miss deserves the same words
    float distance; // from the shot to the goal
    float aboveBar;
};

constexpr float kLongRange = 2160, kJustOver = 48;

} // namespace

static const MatchPlayer* attackerOf(const BallState& ball)
{
    const PlayerRef kicker = ball.lastKicker;
    if (!kicker || kicker->isKeeper() || kicker != commentary().kicks.lastKicker ||
        kicker != ball.previousPossessor)
        return nullptr;
    const bool atOtherEnd = kicker->team->defendedEnd != int(ball.position.z > 0);
    return atOtherEnd && !PLAYER_isInOwnHalf(*kicker) ? &*kicker : nullptr;
}

static bool wasShot(const MatchPlayer& shooter)
{
    constexpr float kWideOfBox = 80, kMoving = 4;
    const BallState& ball = match().ball;
    const PlayPhase phase = match().tracker.phase;
    const float across = std::fabs(ball.position.x);
    if (phase == PlayPhase::throwIn || phase == PlayPhase::cleared || phase == PlayPhase::corner ||
        across > PitchModel::kPenaltyAreaHalfWidth + kWideOfBox)
        return false;
    if (phase == PlayPhase::penalty)
        return true;
    if (ball.horizontalSpeed <= kMoving)
        return false;
    if (commentary().kicks.kind & std::uint32_t(KickKind::shot))
        return true;
    const float kickAcross = std::fabs(commentary().kicks.position.x);
    return phase == PlayPhase::freeKick || ((PLAYER_getThird(shooter) != Third::attacking ||
                                             kickAcross <= PitchModel::kPenaltyAreaHalfWidth) &&
                                            across <= PitchModel::kGoalAreaHalfWidth);
}

bool COMMENTARY_sayBallOutAfterShot()
{
    constexpr int kSinceAttempt = 50;
    CommentaryState& state = commentary();
    const BallState& ball = match().ball;
    const MatchPlayer* const shooter = attackerOf(ball);
    if (state.challenges.foulCalled || BALL_isSecondPathMarkValid() || ball.possessor || !shooter ||
        !wasShot(*shooter))
        return false;
    if (state.possession.lastAttempt.isWithin(kSinceAttempt))
        return true;
    COMMENTARY_countPlayerB(*shooter);
    COMMENTARY_clearSlots();
    const bool isPenalty = match().tracker.phase == PlayPhase::penalty;
    if (isPenalty)
        COMMENTARY_offerMissLine(*shooter);
    else
        COMMENTARY_composeMissedChance(*shooter);
    if (!isPenalty && state.chances.nearMissShown)
        COMMENTARY_clearSlots(); // the replay of the miss has its own lines
    else
        COMMENTARY_flush();
    return true;
}

static bool isOverBar()
{
    const Vector3 ball = match().ball.position;
    return std::fabs(ball.x) <= PitchModel::kGoalMouthHalfWidth && ball.y > PitchModel::kCrossbarHeight;
}

void COMMENTARY_offerMissLine(PlayerRef shooter)
{
    constexpr int kMissedPenalty = -15;
    if (shooter)
        MATCHTRACK_addPoints(*shooter, {.attack = kMissedPenalty});
    COMMENTARY_addCandidate(1, isOverBar() ? PhraseName("penalty.over") : PhraseName("penalty.wide"));
}

void COMMENTARY_sayShootoutMiss()
{
    constexpr int kRemark = 20;
    if (match().shootout.decided)
    {
        if (commentary().story.decider == Decider::none)
            commentary().story.decider = Decider::miss;
        return;
    }
    const PlayerRef kicker = commentary().kicks.lastKicker;
    COMMENTARY_clearSlots();
    COMMENTARY_offerMissLine(kicker ? kicker : match().ball.previousPossessor);
    if (COMMENTARY_happens(kRemark))
        COMMENTARY_addCandidate(2, isOverBar() ? PhraseName("penaltyRemark.shootoutOver")
                                               : PhraseName("penaltyRemark.shootoutWide"));
    COMMENTARY_flush();
}

// --- how it missed

namespace
{

// The largest distances from the post at which a shot counts as just wide, and as wide.
struct WideLimits
{
    float justWide, wide;
    Miss farther = Miss::farWide;
};

} // namespace

// Returns smaller limits for shots from close range.
static WideLimits wideLimitsFor(const MatchPlayer& shooter, Vector3 from)
{
    constexpr WideLimits kFarOut{112, 224}, kWing{96, 192}, kCentral{80, 160},
        kBesideGoalMouth{64, 144, Miss::farWideFromClose}, kBeforeGoalMouth{64, 128, Miss::farWideFromClose};
    constexpr float kClose = 576, kVeryClose = 400, kAtGoalLine = 288;
    const float depth = match().pitch.halfLength - std::fabs(from.z), across = std::fabs(from.x);
    if (FIELD_getThird(shooter.team->defendedEnd, from.z) != Third::attacking)
        return kFarOut;
    if (depth <= kClose && across <= PitchModel::kGoalMouthHalfWidth)
        return kBeforeGoalMouth;
    if (depth <= kVeryClose && across <= PitchModel::kGoalAreaHalfWidth)
        return kBesideGoalMouth;
    if (across <= PitchModel::kPenaltyAreaHalfWidth)
        return kCentral;
    return depth >= kAtGoalLine ? kWing : kFarOut;
}

static Miss classifyWide(const MatchPlayer& shooter, float beyondPost)
{
    const WideLimits limits = wideLimitsFor(shooter, commentary().kicks.position);
    return beyondPost <= limits.justWide ? Miss::justWide
           : beyondPost <= limits.wide   ? Miss::wide
                                         : limits.farther;
}

static MissView viewOf(const MatchPlayer& shooter)
{
    const Vector3 ball = match().ball.position;
    const float beyondPost = std::fabs(ball.x) - PitchModel::kGoalMouthHalfWidth,
                aboveBar = ball.y - PitchModel::kCrossbarHeight;
    Miss miss = beyondPost >= 0 ? classifyWide(shooter, beyondPost) : Miss::neither;
    if (aboveBar > 0)
        miss = miss == Miss::neither ? Miss::over : Miss::wideAndHigh;
    const bool isClose = miss == Miss::justWide || (miss == Miss::over && aboveBar <= kJustOver);
    const bool isBig = miss == Miss::farWide || miss == Miss::farWideFromClose || miss == Miss::wideAndHigh;
    return {shooter, miss, isClose, isBig, COMMENTARY_distanceToGoal(shooter), aboveBar};
}

static bool wasHeader()
{
    return AI_isHeader(commentary().kicks.kind);
}

static void offerMiss(const MissView& view)
{
    const bool isFar = view.distance >= kLongRange && match().tracker.phase != PlayPhase::corner;
    const auto offer = [](PhraseName phrase) { COMMENTARY_addCandidate(1, phrase); };
    if (commentary().kicks.kind & (kTouchOverheadKick | kTouchVolley) && view.miss != Miss::neither)
        return offer("miss.acrobatic");
    switch (view.miss)
    {
    case Miss::over:
        if (wasHeader())
            return offer("miss.headerOver");
        if (view.isClose)
            return offer("miss.justOver");
        return offer(isFar ? PhraseName("miss.fromFarOut") : PhraseName("miss.over"));
    case Miss::wideAndHigh:
        return offer(isFar ? PhraseName("miss.fromFarOut") : PhraseName("miss.wideAndHigh"));
    case Miss::neither:
        return;
    case Miss::justWide:
        return offer(wasHeader() ? PhraseName("miss.headerWide") : PhraseName("miss.justWide"));
    default:
        if (wasHeader())
            return offer("miss.headerWide");
        if (isFar)
            return offer("miss.fromFarOut");
        return offer(view.miss == Miss::wide ? PhraseName("miss.wide") : PhraseName("miss.farWide"));
    }
}

// --- what kind of chance it was

void COMMENTARY_offerAttack(const MatchPlayer& shooter, MissClass kind)
{
    constexpr int kSkillMove = 300, kCorner = 300, kOthersAttempt = 300; // frames
    const PossessionMemory& possession = commentary().possession;
    const AttackSequence& sequence = possession.sequence;
    const auto offer = [](PhraseName phrase) { COMMENTARY_addCandidate(2, phrase); };
    if (sequence.alone.isWithin(AttackSequence::kFreshRun))
        offer("chance.alone");
    else if (kind == MissClass::near && COMMENTARY_distanceToGoal(shooter) < kLongRange)
        offer("chance.close");
    if (sequence.clearRun.isWithin(AttackSequence::kFreshRun))
        offer("chance.afterClearRun");
    else if (sequence.beatMan.isWithin(kSkillMove) && kind != MissClass::bad)
        offer("chance.afterSkillMove");
    if (sequence.cornerReceived.isWithin(kCorner) && kind == MissClass::bad)
        offer("chance.afterCornerFarWide");
    if (sequence.keepersKickWon.isWithin(AttackSequence::kFreshKick))
        offer("chance.afterKeepersLongKick");
    if (possession.lastAttempt.isWithin(kOthersAttempt) && possession.lastAttemptTeam != shooter.team->index)
        offer("chance.secondInARow");
}

static void offerShot(const MissView& view)
{
    constexpr float kPowerful = 38, kFromGoalLine = 288, kWideOfGoal = 560;
    const KickMemory& kicks = commentary().kicks;
    const auto offer = [](PhraseName phrase) { COMMENTARY_addCandidate(2, phrase); };
    if (kicks.shot & kShotEventClose)
        offer("chance.shotFromClose");
    if (view.isBig && kicks.shot & kShotEventLongOrTight)
        offer("chance.fromFarOrTightAngle");
    if (kicks.shot & kShotEventUnpressed)
        offer("chance.hadTime");
    if (view.miss == Miss::farWideFromClose)
        offer("chance.fromCloseIn");
    if (view.miss == Miss::farWide)
        offer("chance.poor");
    if (match().ball.horizontalSpeed >= kPowerful && !wasHeader())
        offer("chance.powerful");
    if (view.shooter.flags & kPlayerUnavailable)
        offer("chance.unfitShooter");
    if (!view.isBig && std::fabs(kicks.position.z) >= match().pitch.halfLength - kFromGoalLine &&
        std::fabs(kicks.position.x) >= kWideOfGoal)
        offer("chance.tightAngle");
}

static void offerAttempts(const MissView& view)
{
    constexpr int kAfterOpening = 720;
    const PlayerTally& player = COMMENTARY_tallyOf(view.shooter);
    const int team = view.shooter.team->index, side = COMMENTARY_getTeamChances(team),
              others = COMMENTARY_getTeamChances(1 - team);
    const auto offer = [](PhraseName phrase) { COMMENTARY_addCandidate(2, phrase); };
    if (match().state.clock.period == kFirstHalf && side == 1)
        offer(others > 0 ? PhraseName("chance.firstOfSide") : PhraseName("chance.firstOfMatch"));
    else if (match().state.clock.period == kFirstHalf && player.attempts() == 1 && !view.isBig)
        offer("chance.firstOfPlayer");
    if ((match().state.clock.period > kFirstHalf || COMMENTARY_matchSeconds() > kAfterOpening) &&
        COMMENTARY_goalsOf(team) == 0 && side >= 3)
        offer("chance.manyWithoutGoal");
    if (player.misses == player.attempts() && player.misses >= 3)
        offer("chance.playerNeverOnTarget");
    if (player.goals == 0 && player.attempts() >= 5 && !view.isBig)
        offer("chance.playerStillWithoutGoal");
    if (view.distance >= kLongRange)
        return;
    if (player.misses >= 8)
        offer("chance.playersNinthMiss");
    else if (player.misses >= 4)
        offer("chance.playersFifthMiss");
    else if (player.misses >= 2)
        offer("chance.playersThirdMiss");
    else if (player.attempts() >= 2)
        offer("chance.playersSecondMiss");
    if (player.goals >= 6)
        offer("chance.byScorerOfMany");
    else if (!view.isBig && player.goals > 0)
        offer(player.goals == 1   ? PhraseName("chance.byScorer")
              : player.goals == 2 ? PhraseName("chance.byScorerOfTwo")
                                  : PhraseName("chance.byScorerOfThree"));
}

static void offerWeather(const MissView& view)
{
    constexpr int kMention = 25; // chance in per cent
    constexpr float kLob = 160, kShortest = 480, kFar = 1920;
    if (view.isBig)
        return;
    if (MATCH_isRaining())
        COMMENTARY_addCandidate(2, match().state.clock.period == kFirstHalf
                                       ? PhraseName("chance.inRain")
                                       : PhraseName("chance.inRainLater"));
    else if (COMMENTARY_happens(kMention) && match().ball.apexHeight >= kLob && view.distance >= kShortest)
        COMMENTARY_addCandidate(2, view.distance >= kFar ? PhraseName("chance.lobbedFromFar")
                                                         : PhraseName("chance.lobbed"));
}

// --- how many there have been

static std::optional<PhraseName> countPhrase(int count)
{
    static constexpr int kCounts[] = {3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 15, 20, 25, 30, 40, 50};
    const auto* const found = std::ranges::find(kCounts, count);
    return found == std::end(kCounts) ? std::nullopt
                                      : std::optional(PhraseName("attemptCount.3") + int(found - kCounts));
}

// Returns true if the remark ends with the number of attempts.
static bool offerCount(const MissView& view)
{
    constexpr int kChance = 34, kOfSide = 51, kEnd = 60, kManyOfSide = 7;
    const PlayerTally& player = COMMENTARY_tallyOf(view.shooter);
    if (player.goals > 0 || player.misses < 3 || !view.isBig || !COMMENTARY_happens(kChance))
        return false;
    const int side = COMMENTARY_getTeamCounterB(view.shooter.team->index);
    const bool ofSide = side >= kManyOfSide && COMMENTARY_happens(kOfSide);
    const std::optional<PhraseName> count = countPhrase(ofSide ? side : player.misses);
    if (!count)
        return false;
    COMMENTARY_clearSlot(2);
    COMMENTARY_addCandidate(3,
                            ofSide ? PhraseName("attemptLeadIn.side") : PhraseName("attemptLeadIn.player"));
    COMMENTARY_addCandidate(4, *count);
    if (COMMENTARY_happens(kEnd))
        COMMENTARY_addCandidate(5, "attemptEnd.noGoal");
    return true;
}

// --- the score

static std::optional<PhraseName> describeScore(int lead, MissClass kind)
{
    const auto byLead = [&](PhraseName behind, PhraseName farBehind, PhraseName level,
                            std::optional<PhraseName> ahead) {
        return lead == 0 ? level : lead == -1 ? behind : lead < 0 ? farBehind : ahead;
    };
    if (COMMENTARY_isLateInMatch())
        return byLead("missScore.lateOneBehind", "missScore.lateTwoBehind", "missScore.lateLevel",
                      PhraseName("missScore.lateAhead"));
    const bool isFarAhead = lead >= 2;
    switch (kind)
    {
    case MissClass::near:
        return byLead("missScore.nearOneBehind", "missScore.nearTwoBehind", "missScore.nearLevel",
                      isFarAhead ? std::optional(PhraseName("missScore.nearTwoAhead")) : std::nullopt);
    case MissClass::bad:
        return byLead("missScore.badOneBehind", "missScore.badTwoBehind", "missScore.badLevel",
                      isFarAhead ? std::optional(PhraseName("missScore.badTwoAhead")) : std::nullopt);
    case MissClass::other:
        break;
    }
    return byLead("missScore.oneBehind", "missScore.twoBehind", "missScore.level",
                  PhraseName("missScore.ahead"));
}

void COMMENTARY_offerMissConsequences(const MatchPlayer& shooter, MissClass kind)
{
    static constexpr StakesPhrases kStakes = {
        .tieFar = "chance.tieStillFar",
        .tieOneGoalShort = "chance.tieOneGoalShort",
        .tieGoingThrough = "chance.tieAheadFirstLeg",
        .tieWouldBeLevel = "chance.tieWouldBeLevel",
        .behindFirstLeg = "chance.tieBehindFirstLeg",
        .levelFirstLeg = "chance.tieLevel",
        .aheadFirstLeg = "chance.tieAheadFirstLeg",
        .groupOut = "chance.groupGoingOut",
        .groupThrough = "chance.groupWouldGoThrough",
        .groupSurelyOut = "chance.groupAlreadyOut",
        .groupSurelyThrough = "chance.groupAlreadyThrough",
        .leagueLast = "chance.leagueLastAnyway",
        .leagueChampion = "chance.leagueChampionAnyway",
        .leagueSecond = "chance.leagueSecondAnyway",
        .relegation = "chance.leagueRelegation",
        .topTwoInReach = "chance.leagueTopTwoInReach",
        .topInReach = "chance.leagueTopInReach",
        .securesTopTwo = "chance.leagueWouldSecureTopTwo",
        .securesTop = "chance.leagueWouldSecureTop",
    };
    constexpr int kSilent = 60;
    const int team = shooter.team->index;
    if (COMMENTARY_getScoreHighLow().high == 0)
        return;
    COMMENTARY_offerStakes(5, team, MissedGoal::forTeam, kStakes);
    const bool hasStakes = COMMENTARY_getSlotCount(5) > 0;
    const bool isSpoken = hasStakes || !COMMENTARY_happens(kSilent);
    std::optional<PhraseName> score;
    if (isSpoken && match().state.clock.period < kFirstExtraHalf)
        score = describeScore(COMMENTARY_leadOf(team), kind);
    if (score)
        COMMENTARY_addCandidate(4, *score);
    else
        COMMENTARY_clearSlot(5); // the consequences are mentioned only after the score
}

void COMMENTARY_composeMissedChance(const MatchPlayer& shooter)
{
    ChanceMemory& chances = commentary().chances;
    const int team = shooter.team->index;
    chances.missStreak = std::exchange(chances.missTeam, team) == team ? chances.missStreak + 1 : 1;
    MissView view = viewOf(shooter);
    MATCHTRACK_addPoints(shooter, {.attack = view.isClose ? 1 : view.isBig ? -3 : -1});
    offerMiss(view);
    const AttackSequence& sequence = commentary().possession.sequence;
    if (view.isClose && chances.missStreak >= 2 &&
        (sequence.clearRun.isWithin(AttackSequence::kFreshRun) ||
         sequence.alone.isWithin(AttackSequence::kFreshRun)))
    {
        COMMENTARY_clearSlots();
        COMMENTARY_addCandidate(1, "miss.soCloseAgain");
        view.isBig = true;
    }
    if (match().tracker.phase == PlayPhase::freeKick)
    {
        COMMENTARY_addCandidate(2, view.isClose ? PhraseName("chance.close")
                                                : PhraseName("chance.freeKickOffTarget"));
        return;
    }
    const MissClass kind = view.isBig ? MissClass::bad : view.isClose ? MissClass::near : MissClass::other;
    COMMENTARY_offerAttack(shooter, kind);
    offerShot(view);
    offerAttempts(view);
    if (offerCount(view))
        return;
    if (view.isBig && COMMENTARY_goalsOf(team) <= COMMENTARY_goalsOf(1 - team) && chances.missStreak >= 2)
        COMMENTARY_addCandidate(2, "chance.badAgain");
    offerWeather(view);
    COMMENTARY_offerMissConsequences(shooter, kind);
}
