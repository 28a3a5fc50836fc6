/*
 * Turns a goalkeeper's stop into spoken commentary and keeps the memory that later stops are
 * judged by. COMMENTARY_onSave filters the event, freezes its facts in a SaveView, and passes that
 * to helpers that offer phrases to numbered slots: 1 for how the ball was stopped, 2 for remarks,
 * 4 for the score and 5 for what is at stake. Nothing offered is spoken until the flush at the
 * end, so a later helper can still clear a slot and replace what earlier ones put there. Penalties
 * branch off to a shorter routine with its own flush. The order matters: tallies are raised before
 * the remarks read them, while the time of the attempt and the attack's memory are changed only
 * after the phrases have been chosen.
 */
#include "audio/commentary/saves.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/receive/receive_plan.h"
#include "ai/player/receive/touch.h"
#include "ai/team/decide/shot_kick.h"
#include "audio/commentary/draws.h"
#include "audio/commentary/phrase_slots.h"
#include "audio/commentary/queries.h"
#include "audio/commentary/run_of_play.h"
#include "audio/commentary/stakes.h"
#include "audio/commentary/tallies.h"
#include "match/ball/predict.h"
#include "match/core/movement.h"
#include "match/flow/player_points.h"
#include "match/flow/tracker.h"
#include "match/rules/state.h"

namespace
{

// The facts about a save that the lines depend on.
struct SaveView
{
    // Both players are held by reference, so a view must not outlive the event that it was made
    // for.
    const MatchPlayer& keeper;
    const MatchPlayer& shooter;
    StopKind kind;
    SaveQuality quality;
    PlayPhase phase; // what led to the shot
    float distance;  // of the shot from the goal
    float speed;
    // These are not opposites. Both are false when, for example, an outfield player already has
    // the ball, so test the one that is meant.
    bool held, loose;
    bool wasShot, wasCross;

    bool ofFreeKick() const { return phase == PlayPhase::freeKick; }
    bool ofCorner() const { return phase == PlayPhase::corner; }
    bool fromRange() const
    {
        constexpr float kRange = 1200;
        return wasShot && distance >= kRange;
    }
    // Every hopeful shot is also from range, but not the reverse: 1500 counts as from range only,
    // 2112 as both. Free kicks are left out here, so a distant one keeps its own phrases.
    bool isHopeful() const
    {
        constexpr float kHopeful = 2112;
        return wasShot && !ofFreeKick() && distance >= kHopeful;
    }
};

} // namespace

static void offerStop(PhraseName phrase)
{
    COMMENTARY_addCandidate(1, phrase);
}

static void offerRemark(PhraseName phrase)
{
    COMMENTARY_addCandidate(2, phrase);
}

// --- how he stopped it

// Offers one of three phrases: for a shot from a free kick, from long range, or any other.
static void offerBySource(const SaveView& save, PhraseName freeKick, PhraseName fromRange, PhraseName other)
{
    // The free kick is tested first, so one taken from 1500 gets the free-kick phrase and not the
    // long-range one.
    offerStop(save.ofFreeKick() ? freeKick : save.fromRange() ? fromRange : other);
}

static void describeHeldShot(const SaveView& save)
{
    switch (save.quality)
    {
    case SaveQuality::easy:
        // An easy save from open play and close in gets two candidates, this one and "save.easy";
        // free kicks and long shots get just one.
        if (!save.ofFreeKick() && !save.fromRange())
            offerStop("save.heldComfortably");
        return offerBySource(save, "save.freeKickHeldEasily", "save.fromRangeEasy", "save.easy");
    case SaveQuality::good:
        return offerBySource(save, "save.freeKickHeld", "save.fromRangeGood", "save.good");
    case SaveQuality::great:
        return offerBySource(save, "save.freeKickHeld", "save.fromRangeGreat", "save.great");
    }
}

// Handles shots that are neither hopeful nor from a corner. The switch offers the phrases for the
// kind of stop, and the two tests after it may add more to the same slot, so a powerful volley
// that is held well can collect several candidates.
static void describeSavedShot(const SaveView& save)
{
    constexpr float kPowerful = 35;
    switch (save.kind)
    {
    case StopKind::tippedOver:
        // The loose-ball phrase is an extra candidate beside the ordinary one, whereas a flapped
        // ball below gets one or the other.
        if (save.loose)
            offerStop("save.tippedLoose");
        offerBySource(save, "save.freeKickTippedAway", "save.fromRangeTippedAway", "save.tippedAway");
        if (save.quality == SaveQuality::great)
            offerStop("save.fullStretch");
        break;
    case StopKind::punched:
        if (save.loose)
            offerStop("save.punchedLoose");
        offerBySource(save, "save.freeKickPunched", "save.fromRangePunched", "save.punched");
        break;
    case StopKind::flapped:
        offerStop(save.loose ? PhraseName("save.spilled") : PhraseName("save.fumblesShot"));
        break;
    case StopKind::caught:
        offerStop("save.catchesShot");
        break;
    // Kinds without a case of their own are described by the quality of the save instead.
    default:
        describeHeldShot(save);
    }
    // Either touch flag is enough. The ball must have been held, so a volley that was tipped away
    // does not get this phrase.
    if (save.held && commentary().kicks.kind & (kTouchOverheadKick | kTouchVolley))
        offerStop("save.heldAcrobatic");
    if (save.speed >= kPowerful && save.quality != SaveQuality::easy && !save.ofFreeKick())
        offerStop("save.powerfulShot");
}

// Takes what is left over: balls that were not shots, and shots from a corner. The ball may not
// have been held at all, in which case the phrase is about clearing it, with a special one for
// punching a corner.
static void describeCatch(const SaveView& save)
{
    if (!save.held)
        offerStop(save.ofCorner() && save.kind == StopKind::punched ? PhraseName("save.cornerPunched")
                                                                    : PhraseName("save.clearsWithHands"));
    else if (save.ofCorner())
        offerStop("save.catchesCorner");
    else
        offerStop(save.wasCross ? PhraseName("save.catchesCross") : PhraseName("save.catches"));
}

// Kinds that say enough by themselves return from the switch. The rest fall through to be told
// apart by the shot: hopeful first, then other shots, then catches. The hopeful test must precede
// describeSavedShot, which would otherwise describe these as ordinary long-range shots.
static void describeStop(const SaveView& save)
{
    switch (save.kind)
    {
    case StopKind::atTheFeet:
        // A clear run that is still fresh makes this a duel with the runner. The run is read from
        // the attack's memory, which COMMENTARY_onSave clears only after speaking.
        return offerStop(commentary().possession.sequence.clearRun.isWithin(AttackSequence::kFreshRun)
                             ? PhraseName("save.stopsRunner")
                             : PhraseName("save.atTheFeet"));
    case StopKind::parried:
        return offerBySource(save, "save.freeKickStopped", "save.fromRangeParried", "save.parried");
    case StopKind::withLeg:
    case StopKind::withFeet:
        // A ball that was not a shot gets no phrase here, and the return keeps it from reaching
        // describeCatch, which speaks of hands.
        if (save.wasShot)
            offerStop(save.ofFreeKick() ? PhraseName("save.freeKickStopped") : PhraseName("save.withLegs"));
        return;
    case StopKind::smothered:
    case StopKind::pickedUp:
        if (save.wasCross)
            return offerStop("save.claimsCross");
        return offerStop(save.kind == StopKind::pickedUp ? PhraseName("goalkeeping.collects")
                                                         : PhraseName("save.smothers"));
    default:
        break;
    }
    if (save.isHopeful())
        offerStop(save.held ? PhraseName("save.hopefulShot") : PhraseName("save.hopefulShotPushedAway"));
    else if (save.wasShot && !save.ofCorner())
        describeSavedShot(save);
    else
        describeCatch(save);
}

// Recognises a second save from the rebound of the first. It needs the count already raised for
// this save, and the loose flag as the previous save left it, which is why the caller passes the
// old value in.
static void describeSeries(const SaveView& save, bool looseBefore)
{
    constexpr int kQuick = 250;
    // COMMENTARY_onSave turns away anything within 150 of the last attempt, so in practice the gap
    // must lie between 150 and 250. A save after 300 can still raise the count, but is not called
    // a double save.
    if (commentary().chances.savesInARow < 2 || !looseBefore || !save.wasShot ||
        !commentary().possession.lastAttempt.isWithin(kQuick))
        return;
    // Drops the phrases that describeStop and describePointBlank have just offered, so this has to
    // run after both.
    COMMENTARY_clearSlot(1);
    offerStop(save.loose ? PhraseName("save.doubleSave") : PhraseName("save.savesAgain"));
}

// Adds to the description of the stop instead of replacing it. A shot from exactly 320 still
// counts; easy saves and free kicks do not.
static void describePointBlank(const SaveView& save)
{
    constexpr float kPointBlank = 320;
    if (save.wasShot && !save.ofFreeKick() && save.distance <= kPointBlank &&
        save.quality != SaveQuality::easy)
        offerStop(save.held ? PhraseName("save.heldAtPointBlank") : PhraseName("save.blockedAtPointBlank"));
}

// --- remarks

static void remarkOnShot(const SaveView& save)
{
    constexpr float kBesideGoal = 560, kNearGoalLine = 288;
    const KickMemory& kicks = commentary().kicks;
    const AttackSequence& sequence = commentary().possession.sequence;
    // The shot flags are tested independently, so one shot can earn several remarks, all offered
    // to slot 2.
    if (kicks.shot & kShotLineAtKeeper && save.quality == SaveQuality::easy)
        offerRemark("saveRemark.straightAtKeeper");
    if (kicks.shot & kShotLineAwayFromKeeper)
        offerRemark("saveRemark.awayFromKeeper");
    if (kicks.shot & kShotEventClose)
        offerRemark("saveRemark.fromClose");
    if (kicks.shot & kShotEventLongOrTight)
        offerRemark("saveRemark.fromFarOrTightAngle");
    if (save.held && save.quality == SaveQuality::easy && kicks.shot & kShotEventUnpressed)
        offerRemark("saveRemark.couldHaveDoneBetter");
    if (sequence.clearRun.isWithin(AttackSequence::kFreshRun))
        offerRemark("saveRemark.afterClearRun");
    if (sequence.keepersKickWon.isWithin(AttackSequence::kFreshKick))
        offerRemark("saveRemark.afterKeepersLongKick");
    // Both conditions must hold, at either end and on either side: within 288 of the goal line
    // along z, and at least 560 from the middle along x. A kick from 200 short of the line and 600
    // out qualifies; one from 300 short does not.
    if (std::fabs(kicks.position.z) >= match().pitch.halfLength - kNearGoalLine &&
        std::fabs(kicks.position.x) >= kBesideGoal)
        offerRemark("saveRemark.tightAngle");
}

static void remarkOnShooter(const SaveView& save)
{
    constexpr int kDeniedOften = 4;
    const PlayerTally& player = COMMENTARY_tallyOf(save.shooter);
    if (player.goals == 0 && player.saved >= kDeniedOften)
        offerRemark("saveRemark.playerDeniedAgain");
    // The offset picks one of four consecutive phrases: three goals give +0, four +1, five +2, and
    // six or more +3. The phrases must therefore stay next to each other in that order.
    if (player.goals >= 3)
        offerRemark(PhraseName("saveRemark.byScorerOfThree") + std::min(player.goals - 3, 3));
    if (match().state.clock.period == kSecondHalf && player.attempts() == 1 && !COMMENTARY_isLateInMatch())
        offerRemark("saveRemark.onlyChanceSoFar");
    // The remaining remarks are about the side's first chance, so any other count ends the
    // function here.
    if (COMMENTARY_getTeamChances(save.shooter.team->index) != 1)
        return;
    offerRemark(COMMENTARY_isEarlyInMatch()               ? PhraseName("saveRemark.sidesFirstChanceEarly")
                : match().state.clock.period > kFirstHalf ? PhraseName("saveRemark.sidesFirstChanceLate")
                                                          : PhraseName("saveRemark.sidesFirstChance"));
}

// Compares the keeper's saves with the goals at both ends. The conditions are separate, so several
// remarks may be offered for one save.
static void remarkOnKeeper(const SaveView& save)
{
    constexpr int kBusy = 5, kWell = 3, kManyConceded = 4; // numbers of saves, and of goals
    const int team = save.keeper.team->index, other = 1 - team;
    const int saves = match().statistics.teams[team].saves,
              otherSaves = match().statistics.teams[other].saves;
    const int own = COMMENTARY_goalsOf(team), conceded = COMMENTARY_goalsOf(other);
    const int inARow = commentary().chances.savesInARow;
    // Two saves in a row give +0, three +1, and four or more +2, so three consecutive phrases are
    // needed.
    if (inARow >= 2)
        offerRemark(PhraseName("saveRemark.secondInARow") + std::min(inARow - 2, 2));
    // Both counters must stand at one. The second has already been raised for this save by
    // COMMENTARY_onSave, so calling this earlier would miss the first save.
    const bool isFirst = saves == 1 && commentary().chances.shotsStopped[team] == 1;
    if (isFirst && conceded > 0)
        offerRemark("saveRemark.firstSaveAfterGoal");
    else if (isFirst)
        offerRemark(COMMENTARY_isEarlyInMatch()               ? PhraseName("saveRemark.firstSaveEarly")
                    : match().state.clock.period > kFirstHalf ? PhraseName("saveRemark.firstSaveLate")
                                                              : PhraseName("saveRemark.firstSave"));
    // More than three saves for each goal conceded: with two conceded, six saves are not enough
    // and seven are.
    if (conceded >= 2 && 3 * conceded < saves)
        offerRemark("saveRemark.busyDespiteGoals");
    // For example, three saves with four conceded. A keeper whose tally says that he came on is
    // spared this remark.
    if (conceded >= kManyConceded && saves < conceded && !COMMENTARY_tallyOf(save.keeper).cameOn)
        offerRemark("saveRemark.afterManyConceded");
    // A level score gets neither phrase. At 1-2, five saves against four at the other end give the
    // one for the side that is behind.
    if (saves >= kBusy && saves > otherSaves && own != conceded)
        offerRemark(own < conceded ? PhraseName("saveRemark.busyBehind")
                                   : PhraseName("saveRemark.busyAhead"));
    // Only every third save is mentioned.
    if (saves > 0 && saves % kWell == 0 && conceded == 0 && !COMMENTARY_isEarlyInMatch())
    {
        const bool later = match().state.clock.period > kFirstHalf;
        offerRemark(own > 0 ? later ? PhraseName("saveRemark.shutsOutLaterInLead")
                                    : PhraseName("saveRemark.shutsOutInLead")
                    : later ? PhraseName("saveRemark.shutsOutLater")
                            : PhraseName("saveRemark.shutsOut"));
    }
}

static void remarkOnMatch(const SaveView& save)
{
    constexpr int kFirstSeconds = 20;
    const int men = save.keeper.team->playerCount, others = save.shooter.team->playerCount;
    if (men != others)
        offerRemark(men < others ? PhraseName("saveRemark.withFewerMen")
                                 : PhraseName("saveRemark.withMoreMen"));
    if (match().state.clock.period == kFirstHalf && match().state.clock.periodTime < kFirstSeconds)
        offerRemark("saveRemark.inFirstSeconds");
}

static void offerRemarks(const SaveView& save)
{
    constexpr int kAside = 50;
    ChanceMemory& chances = commentary().chances;
    remarkOnShot(save);
    remarkOnShooter(save);
    remarkOnKeeper(save);
    remarkOnMatch(save);
    // What follows is for great saves that were held; the general remarks offered above stay in
    // place for all others.
    if (save.quality != SaveQuality::great || !save.held)
        return;
    offerRemark("saveRemark.great");
    // The flag is tested before the draw, so no draw is made once the aside has been used. When it
    // is chosen, it replaces all the other remarks in slot 2, including the one just offered.
    if (!chances.saidSaveAside && COMMENTARY_happens(kAside))
    {
        chances.saidSaveAside = true;
        COMMENTARY_clearSlot(2);
        offerRemark("aside.greatSave");
    }
}

// --- the score, and what the save is worth

static std::optional<PhraseName> describeScore(int lead, int saves)
{
    constexpr int kBusy = 3;
    const bool isBusy = saves >= kBusy;
    if (COMMENTARY_isLateInMatch())
        return lead == 0    ? std::optional(PhraseName("saveScore.lateLevel"))
               : lead == -1 ? std::optional(PhraseName("saveScore.lateOneBehind"))
               : lead < 0   ? std::optional(PhraseName("saveScore.lateTwoBehind"))
               : lead == 1  ? std::optional(PhraseName("saveScore.lateOneAhead"))
               : isBusy     ? std::optional(PhraseName("saveScore.lateTwoAhead"))
                            : std::nullopt;
    if (COMMENTARY_isEarlyInMatch() || !isBusy)
        return std::nullopt;
    return lead == 0    ? PhraseName("saveScore.level")
           : lead == -1 ? PhraseName("saveScore.oneBehind")
           : lead < 0   ? PhraseName("saveScore.twoBehind")
           : lead == 1  ? PhraseName("saveScore.oneAhead")
                        : PhraseName("saveScore.twoAhead");
}

// Offers the score to slot 4 and the stakes to slot 5, as a pair in which the stakes depend on the
// score.
static void offerConsequences(const SaveView& save)
{
    // The phrases are worded for a goal that was prevented, matching MissedGoal::againstTeam
    // below. Two of the entries for ties share one phrase on purpose of the table's layout: each
    // situation needs its own entry.
    static constexpr StakesPhrases kStakes = {
        .tieFar = "saveRemark.tieOneGoalShort",
        .tieOneGoalShort = "saveRemark.tieOneGoalShort",
        .tieGoingThrough = "saveRemark.tieGoingThrough",
        .tieWouldBeLevel = "saveRemark.tieWouldBeLevel",
        .behindFirstLeg = "saveRemark.tieBehindFirstLeg",
        .levelFirstLeg = "saveRemark.tieLevel",
        .aheadFirstLeg = "saveRemark.tieAheadFirstLeg",
        .groupOut = "saveRemark.groupGoingOut",
        .groupThrough = "saveRemark.groupGoingThrough",
        .groupSurelyOut = "saveRemark.groupAlreadyOut",
        .groupSurelyThrough = "saveRemark.groupAlreadyThrough",
        .leagueLast = "saveRemark.leagueLastAnyway",
        .leagueChampion = "saveRemark.leagueChampionAnyway",
        .leagueSecond = "saveRemark.leagueSecondAnyway",
        .relegation = "saveRemark.leagueStaysUp",
        .topTwoInReach = "saveRemark.leagueTopTwoInReach",
        .topInReach = "saveRemark.leagueTopInReach",
        .securesTopTwo = "saveRemark.leagueSecuresTopTwo",
        .securesTop = "saveRemark.leagueSecuresTop",
    };
    constexpr int kChance = 50;
    const int team = save.keeper.team->index;
    // Before the first goal there is no score worth mentioning, so neither slot is filled.
    if (COMMENTARY_getScoreHighLow().high == 0)
        return;
    // The stakes must be offered before the score is considered, because a filled slot 5 makes the
    // score certain to be considered, while an empty one leaves it to the draw.
    COMMENTARY_offerStakes(5, team, MissedGoal::againstTeam, kStakes);
    const bool isSpoken = COMMENTARY_happens(kChance) || COMMENTARY_getSlotCount(5) > 0;
    const std::optional<PhraseName> score =
        isSpoken ? describeScore(COMMENTARY_leadOf(team), match().statistics.teams[team].saves)
                 : std::nullopt;
    if (score)
        COMMENTARY_addCandidate(4, *score);
    else
        COMMENTARY_clearSlot(5); // the consequences are mentioned only after the score
}

// --- penalties

static void noteAttempt(const MatchPlayer& keeper)
{
    commentary().possession.lastAttempt.set();
    commentary().possession.lastAttemptTeam = keeper.team->index;
}

static void sayPenaltySave(const SaveView& save)
{
    constexpr int kJustNow = 50;
    // The save that decides a shoot-out is described by the lines about the match's end.
    if (COMMENTARY_isShootout() && match().shootout.losesIfMissed)
    {
        // A decider that is already set is kept. Nothing is spoken and the attempt is not noted on
        // this path.
        if (commentary().story.decider == Decider::none)
            commentary().story.decider = Decider::save;
        return;
    }
    if (commentary().possession.lastAttempt.isWithin(kJustNow))
        return;
    noteAttempt(save.keeper);
    COMMENTARY_clearSlots();
    switch (save.kind)
    {
    case StopKind::tippedOver:
        offerStop("penalty.tippedOver");
        break;
    case StopKind::punched:
        offerStop("penalty.punchedAway");
        break;
    case StopKind::flapped:
        offerStop("penalty.fumbled");
        break;
    case StopKind::caught:
        offerStop("penalty.caught");
        break;
    case StopKind::parried:
        offerStop("penalty.parried");
        break;
    case StopKind::withLeg:
        offerStop("penalty.savedWithLegs");
        break;
    // Kinds without a penalty phrase of their own are told by quality: a good or great save gets
    // one phrase, an easy one two candidates.
    default:
        if (save.quality != SaveQuality::easy)
        {
            offerStop("penalty.greatSave");
            break;
        }
        offerStop("penalty.saved");
        offerStop("penalty.savedToo");
    }
    COMMENTARY_flush();
}

// --- the event

static bool sayBackPass(const MatchPlayer& keeper)
{
    const KickMemory& kicks = commentary().kicks;
    const PlayerRef kicker = kicks.lastKicker;
    if (!kicker || kicker == keeper || kicker->team != keeper.team)
        return false;
    if (kicks.kind & std::uint32_t(KickKind::groundPass) && !FIELD_isInAnyPenaltyArea(kicks.position) &&
        FIELD_isInAnyPenaltyArea(PLAYER_getPosition(keeper)))
        COMMENTARY_say("pass.backToKeeper");
    return true;
}

// Gathers the facts once, before the tallies change. The caller must already have checked that the
// event has a player.
static SaveView viewOf(const PlayEvent& event, const MatchPlayer& shooter)
{
    const CommentaryState& state = commentary();
    const MatchPlayer& keeper = *event.player;
    // The shooter is merely the last opponent to touch the ball. If somebody else has kicked it
    // since, the kick in memory is not his and the stop does not count as one from a shot.
    const bool isLastKicker = state.kicks.lastKicker == shooter;
    const bool held = match().ball.possessor == keeper;
    return {.keeper = keeper,
            .shooter = shooter,
            .kind = StopKind(event.subKind),
            .quality = SaveQuality(std::clamp(event.value, 0, 2)),
            .phase = match().tracker.previousPhase,
            .distance = COMMENTARY_distanceToGoal(shooter),
            .speed = event.speed,
            .held = held,
            .loose = !match().ball.possessor && !BALL_isFirstPathMarkValid(),
            .wasShot = isLastKicker && state.kicks.kind & std::uint32_t(KickKind::shot),
            .wasCross = MATCHTRACK_isCrossIntoBox(shooter, state.kicks.position, event.player)};
}

void COMMENTARY_onSave(const PlayEvent& event)
{
    constexpr int kSinceAttempt = 150, kSeries = 350, kPenaltySaved = 10;
    CommentaryState& state = commentary();
    ChanceMemory& chances = state.chances;
    // Runs before the checks, so even an event that is turned away below ends the streak.
    chances.missStreak = 0;
    if (!event.player)
        return;
    const MatchPlayer& keeper = *event.player;
    const PlayState play = match().state.playState;
    // Teams are numbered 0 and 1, so 1 minus the keeper's index is the opposing side.
    const PlayerRef shooter = match().ball.lastToucher[1 - keeper.team->index];
    // The order counts, because sayBackPass may speak: the tests before it make sure that it is
    // not asked after a goal, a foul or a very recent attempt. The test for a shooter also
    // protects the dereference that follows.
    if (state.goal.team != kNeitherTeam ||
        (play != PlayState::open && play != PlayState::shootoutKickInPlay) || state.challenges.foulCalled ||
        !shooter || state.possession.lastAttempt.isWithin(kSinceAttempt) || !keeper.isKeeper() ||
        sayBackPass(keeper) || BALL_isSecondPathMarkValid())
        return;
    const SaveView save = viewOf(event, *shooter);
    // Either phase will do, so the penalty is recognised whether the tracker still has it as the
    // current phase or has already moved on.
    if (COMMENTARY_isShootout() || save.phase == PlayPhase::penalty ||
        match().tracker.phase == PlayPhase::penalty)
    {
        MATCHTRACK_addPoints(keeper, {.defence = kPenaltySaved});
        COMMENTARY_countPlayerC(*shooter);
        return sayPenaltySave(save);
    }
    if (save.phase == PlayPhase::cleared || shooter->isKeeper())
        return;
    // Has to be worked out before noteAttempt overwrites the time and team.
    const bool inARow = state.possession.lastAttempt.isWithin(kSeries) &&
                        state.possession.lastAttemptTeam == keeper.team->index;
    if (save.wasShot)
    {
        // A save 200 after the last attempt against the same team turns 1 into 2; one 400 after it
        // starts again at 1. Stops that were not shots leave the count alone.
        chances.savesInARow = inARow ? chances.savesInARow + 1 : 1;
        chances.shotsStopped[keeper.team->index]++;
        MATCHTRACK_awardEventPoints(save.kind, keeper, *shooter, save.quality);
        COMMENTARY_countPlayerC(*shooter);
    }
    COMMENTARY_clearSlots();
    describeStop(save);
    describePointBlank(save);
    // The exchange stores this stop's loose flag for the next one and hands over the previous flag
    // in the same step. It happens for crosses too, so the flag always belongs to the latest stop
    // described.
    describeSeries(save, std::exchange(chances.looseAfterSave, save.loose));
    // While the ball is loose only the stop itself is described, without remarks or score.
    if (save.wasShot && !save.loose && !save.ofCorner())
    {
        offerRemarks(save);
        if (!save.isHopeful() && save.quality != SaveQuality::easy)
            offerConsequences(save);
    }
    COMMENTARY_flush();
    // Noted only now, since an earlier call would make describeSeries measure the time from this
    // very save.
    if (save.wasShot)
        noteAttempt(keeper);
    // Must come last, because the stop and the remarks read the attack's clear run and the
    // keeper's long kick.
    COMMENTARY_clearAttack();
}
