/*
 * Decides whether a tackle injures, applies the effects, and runs the tasks that hold a hurt or
 * felled player. BODY_rollInjuryOnContact() only draws; the player changes when the result is
 * passed to BODY_injurePlayer(). The functions that start a task and those that run it communicate
 * through integer task arguments, whose order and units must agree on both sides. Each task does
 * its set-up in its first step and ends through AITASK_reset().
 */
#include "match/body/injuries.h"

#include "ai/player/move_groups.h"
#include "ai/player/steering.h"
#include "ai/player/tasks/task_table.h"
#include "ai/player/tasks/tasks.h"
#include "match/ball/possession.h"
#include "match/control/gauges.h"
#include "match/control/stick_run.h"
#include "match/core/attributes.h"
#include "match/core/events.h"
#include "match/rules/state.h"
#include "system/random.h"
#include "system/settings.h"

static constexpr float kAngleSteps = 1024; // to a turn, in a task argument

static int drawPercent()
{
    return RAND_next16() % 100;
}

// Returns 1, 2 or 3: the first two with these chances, in per cent.
static int drawOneOfThree(int first, int second)
{
    // With chances of 40 and 40, draws below 40 give 1, 40 to 79 give 2, and the rest 3.
    const int draw = drawPercent();
    return 1 + (draw >= first) + (draw >= first + second);
}

std::optional<Injury> BODY_rollInjuryOnContact(const MatchPlayer& victim, const MatchPlayer& tackler)
{
    if (victim.isKeeper() || tackler.isKeeper() || victim.flags & kPlayerUnavailable ||
        FIELD_getThird(victim.team->defendedEnd, PLAYER_getPosition(victim).z) == Third::defensive)
        return {};
    // The draw comes before the option is read, so a contact that gets this far uses up a random
    // number even with injuries switched off.
    if (drawPercent() >= VAR_getint("INJURY_PERCENTAGE") || !VAR_getint("OPTIONS/INJURIES"))
        return {};
    // A fresh player is more likely to get off with a knock: a chance of 80 at energy 0.5 leaves
    // draws below 40 for it, and at energy 0 the injury is serious.
    const bool winded = VAR_getfloat("INJURY_CHANCE_OF_WINDING") * victim.energy > float(drawPercent());
    // The length is drawn backwards, so that long ones are rare: class 3 has 5 per cent, class 2
    // has 20 and class 1 has 75.
    return Injury{.severity = winded ? InjurySeverity::knock : InjurySeverity::serious,
                  .kind = drawOneOfThree(40, 40),
                  .lengthClass = 4 - drawOneOfThree(5, 20)};
}

static void applyKnock(MatchPlayer& player)
{
    constexpr float staminaLoss = 0.1f, leastStamina = 0.1f;
    // At least 1, because the length is divided by below.
    const float halfLength = float(std::max(match().state.periods[kFirstHalf].length, 1));
    player.stamina -= staminaLoss;
    // Works on the stamina already reduced above and on the energy before it is halved, so the
    // order of these lines matters.
    player.stamina -= 0.02f / halfLength * (1 - player.energy) * player.stamina;
    STATS_of(player).fitness = player.stamina = std::max(player.stamina, leastStamina);
    player.energy /= 2;
}

static void applySeriousInjury(MatchPlayer& player, const Injury& injury)
{
    constexpr int stumbleFrames = 25;
    player.team->seriousInjuries++;
    player.flags |= kPlayerUnavailable;
    player.replaced = false;
    PLAYER_applyTopSpeed(player);
    CONTROL_setRunDirection(player, 0, stumbleFrames);
    STATS_of(player).injuryKind = injury.kind;
    // Holds the length class from 1 to 3, not a number of days.
    STATS_of(player).injuryDays = injury.lengthClass;
    EVENT_post(GameEvent::playerInjured, PlayEvent{.player = player, .team = player.team->index});
    STATS_recordInjury(player, injury.lengthClass);
}

void BODY_injurePlayer(MatchPlayer& player, const Injury& injury)
{
    // Once the team has three, knocks are refused as well, though they do not add to the count.
    constexpr int mostSeriousInjuries = 3;
    if (!VAR_getint("OPTIONS/INJURIES") || player.flags & kPlayerUnavailable ||
        player.team->seriousInjuries >= mostSeriousInjuries)
        return;
    match().foul.injured = player;
    if (injury.severity == InjurySeverity::knock)
        applyKnock(player);
    else
        applySeriousInjury(player, injury);
    AITASK_start(player, Task::waitInjured, {.arguments = {int(injury.severity)}});
}

void BODY_startKnockDown(MatchPlayer& player, std::uint32_t sequenceId, float heading)
{
    // Arguments are integers, so the heading is cut to 1/1024 of a turn: 0.3 is stored as 307 and
    // read back as 0.2998.
    AITASK_start(player, Task::injuryStoppage, {.arguments = {int(sequenceId), int(heading * kAngleSteps)}});
}

namespace
{

enum class DownStep
{
    begin,
    wait
};

// Returns true in a task's first frame, and moves on to its second step.
bool beginsNow(MatchPlayer& player)
{
    if (AITASK_step<DownStep>(player) != DownStep::begin)
        return false;
    AITASK_goToStep(player, DownStep::wait);
    return true;
}

void AITASK_waitInjured(MatchPlayer& player)
{
    constexpr int waitFrames = 200;
    if (beginsNow(player))
        CONTROL_pickNextPlayer(player);
    AI_standStill(player);
    if (player.subStateFrames > waitFrames)
        AITASK_reset(player);
}

void startFall(MatchPlayer& player)
{
    constexpr float blend = 8;
    // The ball's and the team's references to him are dropped before the sequence is looked up, so
    // they are gone even if the item turns out not to be a sequence and no fall is played.
    BALL_clearPossessor(player);
    if (player.team->designatedReceiver == player)
        player.team->designatedReceiver = nullptr;
    if (match().state.lastTouch == player)
        match().state.lastTouch = nullptr;
    const auto* fall =
        dynamic_cast<const Animation::Sequence*>(Animation::ANIM_getItem(player.taskArguments[0]));
    if (!fall)
        return;
    // The sequence turns the player itself, so its whole turn is taken off the start: to end at
    // 0.25 after turning 0.5, he starts at -0.25.
    const float heading = float(player.taskArguments[1]) / kAngleSteps;
    ACTOR_of(player).playSequence(
        *fall, MATCHMATH_wrapTurn(heading - fall->getTurn(false, 0, fall->length())), blend);
}

void AITASK_injuryStoppage(MatchPlayer& player)
{
    POWERUP_markTeamBusy(*player.team);
    if (beginsNow(player))
        return startFall(player);
    // While the move is locked nothing else happens; after that he stands until the lock frames,
    // which are not counted down here, have run out.
    if (AI_isMoveLocked(player))
        return;
    AI_standStill(player);
    if (player.injuryLockFrames <= 0)
        AITASK_reset(player);
}

// The player stays where he is, or plays his present move out, for the frames in the task's first argument.
void AITASK_holdInPlace(MatchPlayer& player)
{
    POWERUP_markTeamBusy(*player.team);
    if (beginsNow(player))
    {
        // The count is tested in this same frame, so an argument of 0 ends the task at once.
        player.injuryLockFrames = player.taskArguments[0];
        BALL_clearPossessor(player);
    }
    if (player.injuryLockFrames > 0)
        AI_standStill(player);
    else
        AITASK_reset(player);
}

// Constructing these objects ties each task to its function; nothing refers to them by name.
const TaskRegistration kWaitInjuredTask(Task::waitInjured, {.run = AITASK_waitInjured});
const TaskRegistration kKnockDownTask(Task::injuryStoppage, {.run = AITASK_injuryStoppage});
const TaskRegistration kInjuredDownTask(Task::injuredDown, {.run = AITASK_holdInPlace});
const TaskRegistration kKnockedDownTask(Task::knockedDown, {.run = AITASK_holdInPlace});

} // namespace
