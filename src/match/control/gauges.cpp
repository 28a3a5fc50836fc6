#include "match/control/gauges.h"

#include "ai/player/keeper/keeper_state.h"
#include "ai/player/receive/reception.h"
#include "match/control/aim.h"
#include "match/control/button_actions.h"
#include "match/control/buttons.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/control/stick.h"
#include "match/control/stick_run.h"
#include "match/core/actors.h"
#include "system/settings.h"

static constexpr float kFillPerRateAndFrame = 75.0f / 32768;
static constexpr int kButtonPressure = 150; // of 255: the buttons are not pressure-sensitive
static constexpr int kGradedDelay = 8;      // frames before the graded gauge starts to fill

static TeamGaugeRecord& gaugeOf(const MatchPlayer& player)
{
    return match().gauges[player.team->index];
}

static int fillRateOf(GaugeKind kind)
{
    constexpr int slowest = 12, fastestForHighBall = 48, fastest = 36;
    if (kind == GaugeKind::shot)
        return VAR_getint("SHOT_POWERUP_RATE");
    const int range = (kind == GaugeKind::highBall ? fastestForHighBall : fastest) - slowest;
    return VAR_getint("OPTIONS/POWERUPSPEED") * range / 100 + slowest;
}

GaugeLevel POWERUP_rate(GaugeKind kind, int charge, int heldFrames)
{
    const float fill = float(fillRateOf(kind) * heldFrames) * kFillPerRateAndFrame;
    const float fraction = heldFrames ? float(charge / heldFrames) / 255 : 0.5f;
    return {std::clamp(fill, 0.0f, 1.0f), std::clamp(fraction, 0.0f, 1.0f)};
}

void POWERUP_markTeamBusy(const MatchTeam& team)
{
    match().gauges[team.index].active = true;
    if (team.opponent->sheetGoalkeeper)
        match().keepers[team.opponent->index].ballReleaseFlag = true;
}

void POWERUP_setTeamGauge(const MatchTeam& team, float value)
{
    TeamGaugeRecord& gauge = match().gauges[team.index];
    gauge.value = gauge.shownValue = value;
    gauge.consumed = false;
    POWERUP_markTeamBusy(team);
}

void POWERUP_resetTeamGauges()
{
    match().gauges = {};
}

void POWERUP_recordKick(const MatchPlayer& player)
{
    if (match().state.playState == PlayState::throwIn)
        return;
    TeamGaugeRecord& gauge = gaugeOf(player);
    gauge.lastKicker = player;
    gauge.lastKickFrame = match().state.clock.frame;
    gauge.lastKickValue = gauge.value;
}

std::optional<float> POWERUP_getRecentKick(const MatchPlayer& player)
{
    constexpr int recentFrames = 100;
    const TeamGaugeRecord& gauge = gaugeOf(player);
    if (gauge.lastKicker != player || match().state.clock.frame - gauge.lastKickFrame > recentFrames)
        return {};
    return gauge.lastKickValue;
}

static GaugeKind kindOf(const ButtonState& button, GaugeKind otherwise)
{
    switch (button.key)
    {
    case ButtonKey::square:
        return GaugeKind::highBall;
    case ButtonKey::circle:
        return GaugeKind::shot;
    case ButtonKey::cross:
    case ButtonKey::triangle:
        return GaugeKind::pass;
    default:
        return otherwise;
    }
}

static void beginGauge(const ButtonState& button)
{
    if (button.heldFrames > 0)
        return;
    GaugeKind& kind = gaugeOf(*button.player).kind;
    kind = kindOf(button, kind);
}

// Keeps the player running as he does, so that the kick goes where he was heading at the press.
static void lockRunDirection(const MatchPlayer& player)
{
    constexpr int lockFrames = 8;
    if (const auto direction = CONTROL_getRunDirection(player.controller);
        direction && VAR_getint("POWERUPHEADINGLOCK"))
        CONTROL_forceDirection(*player.controller, *direction, lockFrames);
}

// Advances the charge by one step and returns the fill, leaving out the first `delay` frames.
static float chargeGauge(ButtonState& button, bool down, int delay)
{
    beginGauge(button);
    lockRunDirection(*button.player);
    if (down)
        button.charge += match().state.clock.framesThisStep * kButtonPressure;
    // With two buttons down, the team's gauge has the kind of the later one, which may fill much faster.
    const GaugeKind kind = kindOf(button, gaugeOf(*button.player).kind);
    return POWERUP_rate(kind, button.charge, std::max(button.heldFrames - delay, 0)).fill;
}

static void releaseKick(const ButtonState& button, float power)
{
    MatchPlayer& player = *button.player;
    POWERUP_setTeamGauge(*player.team, power);
    button.binding.action(player);
    POWERUP_recordKick(player);
}

// Returns the power for a kick that must start now because a pass is about to reach the player.
static std::optional<float> firstTimePower(const MatchPlayer& player, float fill)
{
    constexpr float runningSpeed = 3, standingBonus = 0.1f, weakest = 0.4f, strongest = 0.95f;
    constexpr int runningWindow = 7, standingWindow = 10;
    const BallState& ball = match().ball;
    const auto pass = AI_pendingReception();
    if (ball.controlPlayer != player || ball.possessor || player.task != Task::receiveBall || !pass ||
        pass->receiver != player)
        return {};
    const bool running = PLAYER_getSpeed(player) >= runningSpeed;
    if (pass->arrivalFrame - match().state.clock.frame > (running ? runningWindow : standingWindow))
        return {};
    return std::clamp(fill + (running ? 0 : standingBonus), weakest, strongest);
}

static bool POWERUP_updateGauge(ButtonState& button, bool down)
{
    float power = chargeGauge(button, down, 0);
    if (const auto early = down ? firstTimePower(*button.player, power) : std::nullopt)
    {
        match().control.firstTimeKick = true;
        power = *early;
    }
    else if (down && power < 1)
    {
        POWERUP_setTeamGauge(*button.player->team, power);
        return false;
    }
    const PressVerdict verdict = CONTROL_readyKick(button, CONTROL_getAimHeading(button.player->controller));
    if (verdict == PressVerdict::act)
        releaseKick(button, power);
    return verdict != PressVerdict::wait;
}

static bool hasLostBall(const MatchPlayer& player)
{
    return match().ball.possessor && match().ball.possessor != player;
}

static bool POWERUP_updateGradedGauge(ButtonState& button, bool down)
{
    if (!button.player->controller || hasLostBall(*button.player))
        return true;
    const float power = chargeGauge(button, down, kGradedDelay);
    if (down && power < 1)
    {
        POWERUP_setTeamGauge(*button.player->team, power);
        return false;
    }
    if (button.heldFrames > kGradedDelay)
        releaseKick(button, power);
    return true;
}

bool POWERUP_gaugeHandler(ButtonState& button, bool down)
{
    if (!POWERUP_updateGauge(button, down))
        return false;
    TeamGaugeRecord& gauge = gaugeOf(*button.player);
    gauge.active = false;
    gauge.value = 0;
    if (gauge.consumed)
        gauge.shownValue = 0;
    return true;
}

static void followHighBall(const MatchPlayer& player)
{
    const PlayerRef nearest = CONTROL_findLandingReceiver(player);
    if (player.controller && nearest && !nearest->controller)
        CONTROL_transferControl(*player.controller, *nearest, RunningActions::keep);
}

bool POWERUP_shotGaugeHandler(ButtonState& button, bool down)
{
    if (button.heldFrames > kGradedDelay)
        followHighBall(*button.player);
    return VAR_getint("FLAT_POWERUP") ? POWERUP_updateGauge(button, down)
                                      : POWERUP_updateGradedGauge(button, down);
}

static void sumPenaltyAim(ButtonState& button)
{
    constexpr int fullDeflection = 127;
    constexpr std::int64_t one = 65536;
    if (!button.player->controller)
        return;
    const StickVector stick = CONTROL_getStickVector(*button.player->controller);
    button.aimSumX += std::clamp(stick.x, -fullDeflection, fullDeflection) * one;
    button.aimSumY += std::clamp(stick.y, -fullDeflection, fullDeflection) * one;
}

static PenaltyAim penaltyAimOf(const ButtonState& button, float fill)
{
    constexpr float halfHeight = PitchModel::kCrossbarHeight / 2;
    const auto share = [&](std::int64_t sum)
    { return float(sum / std::max(button.heldFrames, 1)) * fill / 128; };
    const float x = share(button.aimSumX) * PitchModel::kGoalMouthHalfWidth * VAR_getfloat("PK_WIDTH_SCALAR");
    const float y = share(button.aimSumY) * halfHeight * VAR_getfloat("PK_HEIGHT_SCALAR");
    return {match().ball.position.z > 0 ? -x : x, halfHeight + y};
}

bool POWERUP_penaltyGaugeHandler(ButtonState& button, bool down)
{
    MatchPlayer& player = *button.player;
    beginGauge(button);
    if (hasLostBall(player))
        return true;
    const float fill =
        std::min(VAR_getfloat("PK_POWERUP_RATE") * float(button.heldFrames) * kFillPerRateAndFrame, 1.0f);
    POWERUP_setTeamGauge(*player.team, fill);
    if (down && fill < 1)
    {
        sumPenaltyAim(button);
        return false;
    }
    button.binding.aimedAction(player, penaltyAimOf(button, fill));
    return true;
}
