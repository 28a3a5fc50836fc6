/*
 * Chooses what the player on the ball does next, spreading the work over successive calls. Each
 * call of CPUAI_decide builds the options of one phase, scores them and keeps the best so far in
 * match().decision; after the last phase the winner is carried out if it is worth more than 0.
 * That state is shared by the whole match, so it is started afresh when the holder changes or the
 * best option is too old. First touches go through the same phases with a narrower set of options.
 */
#include "ai/team/decide/decide.h"

#include "ai/team/decide/dribbles.h"
#include "ai/team/decide/execute.h"
#include "ai/team/decide/ground_pass.h"
#include "ai/team/decide/long_balls.h"
#include "ai/team/decide/shot_option.h"
#include "ai/team/levels.h"
#include "ai/team/tuning.h"
#include "match/ball/predict.h"
#include "match/core/attributes.h"
#include "match/core/match.h"
#include "match/core/movement.h"
#include "system/random.h"
#include "system/settings.h"

namespace
{

// A first touch is under pressure with the challenger this near.
constexpr float kPressedFirstTouch = 400;

void addLongBalls(const OptionContext& context, OptionList& options)
{
    // During a bad dribble spell only the shot, the crosses and holding the ball remain here;
    // holding depends on no setting.
    const bool alert = !match().decision.badDribbleSpell;
    if (alert && VAR_getint("CPULOBPASS"))
        options.add(CPUAI_buildLobPassOptions(context));
    if (alert && VAR_getint("CPUTHROUGHPASSES"))
        options.add(CPUAI_buildThroughBallOptions(context.holder, false));
    if (alert && VAR_getint("CPUCLEARANCE"))
        options.add(CPUAI_buildClearanceOption(context));
    if (VAR_getint("CPUSHOTS"))
        options.add(CPUAI_buildShotOption(context));
    if (VAR_getint("CPUCROSS"))
        CPUAI_buildCrossOptions(context, options);
    options.add(CPUAI_buildHoldOption(context));
    if (alert)
        options.add(CPUAI_buildKnockOption(context));
}

// A player who has time prefers to control the ball.
std::optional<CpuOption> buildFirstTimePass(const OptionContext& context, bool contested)
{
    constexpr float shortest = 200, longest = 1000;
    const bool hasTime = !contested && context.challengerDistance >= kPressedFirstTouch;
    const bool low = BALL_getMaxHeight() <= kHighBallHeight;
    // With time on the ball, a low ball in his own half yields no first-time pass at all.
    // Elsewhere it is still offered, at a quarter of its score.
    if (!VAR_getint("CPUKEEPAWAY") || (hasTime && low && PLAYER_isInOwnHalf(context.holder)))
        return {};
    auto pass = CPUAI_buildGroundPassOption(context, shortest, longest, contested);
    if (pass && hasTime && low)
        pass->score /= 4;
    // Taken off after the division, so the penalty for returning the ball counts in full: 800
    // becomes 200, and the whole penalty comes off that.
    if (pass && hasTime && pass->receiver == match().ball.previousPossessor)
        pass->score -= kReturnPassPenalty;
    return pass;
}

CpuOption buildFirstTimeDribble(const OptionContext& context)
{
    constexpr float tightlyMarked = 200;
    // The sprint is tried only with a challenger nearer than 400 and may yield nothing; the
    // ordinary dribble then takes its place. Nearer than 200, either one is cut to a quarter
    // below.
    const auto sprint = context.challengerDistance < kPressedFirstTouch
                            ? CPUAI_buildSprintDribbleOption(context)
                            : std::nullopt;
    CpuOption dribble = sprint ? *sprint : CPUAI_buildDribbleOptions(context);
    if (context.challengerDistance < tightlyMarked || BALL_getMaxHeight() > kHighBallHeight)
        dribble.score /= 4;
    return dribble;
}

bool considersFirstTimeShot(const OptionContext& context)
{
    constexpr float challengerNear = 600, keeperNear = 800;
    const PlayerRef guard = context.view.shot.guard;
    // Without a guard the shot is always considered. With one, both distances must be short: a
    // challenger at 500 and the guard at 700 pass, but a guard at 900 does not.
    return !guard || (context.challengerDistance < challengerNear &&
                      context.view.opponents[guard->slot].distance < keeperNear);
}

void forgetBestOption(const MatchPlayer& player)
{
    // Only the score is reset; the other fields of the old option stay. With a maximum of 1000 it
    // becomes -100000, so ordinary options beat it, while the tests for a score above 0 treat it
    // as no option.
    match().decision.best.score =
        -100 * OptionScore(match().tuning[player.team->index].values.maxOptionValue);
}

bool CPUAI_rollBadDribble(const MatchPlayer& player)
{
    // The order matters to the random sequence: no number is drawn for a keeper or a player with
    // the greed trait.
    return !player.isKeeper() && !PLAYER_hasTrait(player, Attribute::greed) &&
           RAND_percent() < DIFFICULTY_value(DifficultyColumn::cpuBadDribblePercent, player.team->index);
}

bool CPUAI_rollFlair(const MatchPlayer& player)
{
    // The two attributes are added, not averaged: 30 and 25 succeed on a draw below 55.
    return RAND_percent() < PLAYER_getAttribute(player, Attribute::strength) +
                                PLAYER_getAttribute(player, Attribute::ballControl);
}

// A decision starts afresh for a new holder, and when its best option has grown stale.
void restartIfOutdated(const MatchPlayer& player)
{
    constexpr int staleFrames = 50, blockedShotPercent = 20;
    CpuDecisionState& state = match().decision;
    const int now = match().state.clock.frame;
    // The decision goes on only for the same holder, and not on the frame in which possession
    // changed, even if he won it back himself. A best option from frame 1000 lasts through 1050
    // and is dropped at 1051; one that scores 0 or less never goes stale.
    if (state.holder == player && match().ball.possessionChangeFrame != now &&
        (state.best.score <= 0 || now - state.bestFrame <= staleFrames))
        return;
    forgetBestOption(player);
    state.holder = player;
    state.phase = DecisionPhase::longBalls;
    state.badDribbleSpell = CPUAI_rollBadDribble(player);
    state.flair = !state.badDribbleSpell && CPUAI_rollFlair(player);
    state.triesBlockedShot = RAND_percent() < blockedShotPercent;
}

void keepBestOption(const MatchPlayer& player, OptionList options)
{
    CpuDecisionState& state = match().decision;
    const bool bySkill = VAR_getint("PLAYER_ATTR_CPU_EFFECT_ON");
    for (CpuOption& option : options)
    {
        // The adjustment must come before the comparison, so that the stored best score is on the
        // same scale as later ones.
        if (bySkill)
            CPUAI_applyAttributeEffect(player, option);
        // A tie keeps the earlier option and its frame.
        if (option.score > state.best.score)
        {
            state.best = option;
            state.bestFrame = match().state.clock.frame;
        }
    }
}

} // namespace

OptionList CPUAI_buildOptions(const OptionContext& context, DecisionPhase phase)
{
    OptionList options;
    if (phase == DecisionPhase::longBalls)
        addLongBalls(context, options);
    else if (phase == DecisionPhase::groundPasses)
    {
        if (VAR_getint("CPUKEEPAWAY"))
            options.add(CPUAI_buildGroundPassOption(context, float(context.values.minPassDistance),
                                                    float(context.values.maxPassDistance), false));
        if (!match().decision.badDribbleSpell)
            options.add(CPUAI_buildSprintDribbleOption(context));
    }
    else if (phase == DecisionPhase::dribbles && VAR_getint("CPUDRIBBLE"))
        options.add(CPUAI_buildDribbleOptions(context));
    return options;
}

OptionList CPUAI_buildFirstTimeOptions(const OptionContext& context, DecisionPhase phase, bool contested)
{
    OptionList options;
    // Outside the attacking third this phase adds nothing on a first touch, and the decision
    // simply moves on to the next.
    if (phase == DecisionPhase::longBalls && context.third == Third::attacking &&
        VAR_getint("CPUTHROUGHPASSES"))
        options.add(CPUAI_buildThroughBallOptions(context.holder, true));
    else if (phase == DecisionPhase::groundPasses)
        options.add(buildFirstTimePass(context, contested));
    else if (phase == DecisionPhase::dribbles)
    {
        const bool inDanger =
            context.challengerDistance < kPressedFirstTouch && context.third == Third::defensive;
        if (!contested && VAR_getint("CPUDRIBBLE"))
            options.add(buildFirstTimeDribble(context));
        // A keeper may clear at once wherever the challenger is; others need one nearer than 400
        // in their defensive third.
        if ((inDanger || context.holder.isKeeper()) && VAR_getint("CPUCLEARANCE"))
            options.add(CPUAI_buildFirstTimeClearance(context));
        if (considersFirstTimeShot(context) && VAR_getint("CPUSHOTS"))
            options.add(CPUAI_buildShotOption(context));
    }
    return options;
}

void CPUAI_applyAttributeEffect(const MatchPlayer& holder, CpuOption& option)
{
    const auto own = [&](Attribute attribute) { return PLAYER_getAttribute(holder, attribute); };
    // Kinds not handled below keep this rating and have no limit, so their score is multiplied by
    // 0.75 + 40 / 200 = 0.95.
    int rating = 40;
    std::optional<int> leastAffected;
    if (option.kind == OPTION_DRIBBLE)
    {
        rating = own(Attribute::ballControl);
        leastAffected = VAR_getint("TEAM_ATTACKSTYLE_GOOD_DRIBBLE_LIMIT");
    }
    else if (option.kind == OPTION_SHOT)
    {
        rating = own(Attribute::shotAccuracy);
        leastAffected = VAR_getint("TEAM_ATTACKSTYLE_GOOD_SHOT_LIMIT");
    }
    else if (option.kind == OPTION_GROUND_PASS)
    {
        // Passes need a receiver, who is dereferenced here. His control counts as much as the
        // holder's passing: 70 and 50 give 60.
        rating =
            (PLAYER_getAttribute(*option.receiver, Attribute::ballControl) + own(Attribute::passing)) / 2;
        leastAffected = VAR_getint("TEAM_ATTACKSTYLE_GOOD_PASS_LIMIT");
    }
    else if (option.kind == OPTION_THROUGH_BALL)
        rating = (PLAYER_getAttribute(*option.receiver,
                                      option.lofted ? Attribute::heading : Attribute::ballControl) +
                  own(Attribute::passing) + own(Attribute::awareness)) /
                 3;
    // Rating 50 leaves a score as it is, 0 takes off a quarter and 100 adds one; rating 80 turns
    // 1000 into about 1150. Where a kind has a limit, scores below it are left unadjusted.
    if (!leastAffected || option.score >= *leastAffected)
        option.score = CPUAI_toScore(double(option.score) * (0.75 + rating / 200.0));
}

Decision CPUAI_decide(MatchPlayer& player, bool attacking, int touchCount, PlayerRef contestPartner)
{
    constexpr int bothTeams = 2, longestSpell = 200;
    CpuDecisionState& state = match().decision;
    if (const int reloaded = VAR_getint("RIREZARA_CONTROL_TEAM");
        reloaded == bothTeams || reloaded == player.team->index)
        CPUAI_loadTeamOptions(player.team->index);
    // Returns before the shared decision state is touched, so a round in progress is kept.
    if (player.possessionCounter != 0)
        return Decision::dribble;
    restartIfOutdated(player);

    const bool firstTime = touchCount <= 1;
    // After 200 frames in possession a bad spell ends, which lets the dropped options back in.
    if (!firstTime && match().state.clock.frame - match().ball.possessionChangeFrame >= longestSpell)
        state.badDribbleSpell = false;
    // lastWasKick changes only when an option is carried out, so while these conditions hold each
    // call ends in the branch below and builds nothing.
    if (!firstTime && !attacking && state.lastWasKick && VAR_getint("CPUKEEPAWAY"))
        state.phase = DecisionPhase::idle;
    if (state.phase == DecisionPhase::idle)
    {
        forgetBestOption(player);
        state.phase = DecisionPhase::longBalls;
        return Decision::kickOrWait;
    }

    const OptionContext context(player, firstTime);
    // A new round must not compete with the winner of the last one.
    if (state.phase == DecisionPhase::longBalls)
        forgetBestOption(player);
    keepBestOption(player, firstTime ? CPUAI_buildFirstTimeOptions(context, state.phase, bool(contestPartner))
                                     : CPUAI_buildOptions(context, state.phase));
    // Relies on the order of the DecisionPhase values: idle has to follow the last phase that
    // builds options.
    state.phase = DecisionPhase(int(state.phase) + 1);
    // If the round ends with nothing worth doing, or in a task other than these two, the phase
    // stays idle and the next call clears the result.
    if (state.phase != DecisionPhase::idle || state.best.score <= 0 ||
        (player.task != Task::receiveBall && player.task != Task::shield))
        return Decision::kickOrWait;

    // A copy, so the return value below does not depend on what happens to state.best while the
    // option is carried out.
    const CpuOption chosen = state.best;
    state.phase = DecisionPhase::longBalls;
    state.lastWasKick = chosen.kind != OPTION_DRIBBLE;
    CPUAI_executeOption(player, context, chosen);
    return chosen.kind == OPTION_DRIBBLE ? Decision::dribble : Decision::kickOrWait;
}
