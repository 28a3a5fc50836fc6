#include "match/control/sniper_mode.h"

#include "ai/player/receive/kick_starters.h"
#include "ai/player/steering.h"
#include "ai/player/tackle/jostle.h"
#include "ai/player/tasks/tasks.h"
#include "match/assist/kick_request.h"
#include "match/assist/lob_aim.h"
#include "match/assist/pass.h"
#include "match/control/control_state.h"
#include "match/control/queries.h"
#include "match/control/sniper.h"
#include "match/control/stick.h"
#include "match/core/attributes.h"
#include "match/core/hooks.h"
#include "match/core/movement.h"
#include "system/random.h"
#include "system/settings.h"

static constexpr float kLeadSpeed = 9; // at which a running receiver is expected to go on

void SNIPER_start(MatchPlayer& player)
{
    const int frame = match().state.clock.frame;
    match().control.sniper = {.active = true,
                              .candidates = SNIPER_pickCandidates(player),
                              .firstShown = 0,
                              .selected = 0,
                              .owner = player,
                              .startFrame = frame,
                              .selectFrame = frame};
    MATCH_hooks.camera.setShot({.shot = CameraShot::walk,
                                .change = ShotChange::blend,
                                .blendTime = VAR_getint("SNIPER_MODE_START_TIME")});
}

void SNIPER_end()
{
    match().control.sniper = {};
    // At a stoppage the flow has chosen the shot.
    if (MATCH_hooks.camera.shot() == CameraShot::walk)
        MATCH_hooks.camera.setShot({.shot = CameraShot::openPlay,
                                    .change = ShotChange::blend,
                                    .blendTime = VAR_getint("SNIPER_MODE_END_TIME")});
}

void SNIPER_cycleOrEnd()
{
    SniperState& sniper = match().control.sniper;
    if (sniper.steerFrame != SniperState::kNone)
        return SNIPER_end();
    sniper.selectFrame = match().state.clock.frame;
    for (int tries = 0; tries < SniperState::kCandidates; tries++)
    {
        sniper.selected = (sniper.selected + 1) % SniperState::kCandidates;
        if (SNIPER_chosenCandidate())
            return;
    }
    SNIPER_end();
}

void ASSIST_sniperModeAction(MatchPlayer& player)
{
    const bool inTacticsMenu = CONTROL_isAction12Held(player) && CONTROL_isAction13Held(player);
    if (match().state.playState != PlayState::open || match().ball.controlPlayer != player || inTacticsMenu)
        return;
    if (match().control.sniper.active)
        SNIPER_cycleOrEnd();
    else
        SNIPER_start(player);
}

// Only a player in Task::openPlay follows the steered run. One who already goes to meet the pass is left to
// it.
static void freeForSteering(MatchPlayer& candidate)
{
    if (candidate.task == Task::jostleTest)
        AI_endContact(candidate);
    else if (candidate.task != Task::openPlay && candidate.task != Task::receiveBall &&
             !candidate.isKeeper() && !AITASK_isOutOfPlay(candidate.task))
        AITASK_start(candidate, Task::openPlay, {.arguments = {1}});
}

static void steerCandidate(SniperState& sniper, const MatchPlayer& candidate)
{
    constexpr int steerInterval = 8;
    constexpr float runLength = 2700, lineMargin = 48, fullPush = 0.8f, slowest = 3;
    const int frame = match().state.clock.frame;
    const std::optional<StickPolar> stick = CONTROL_getSecondStickPolar(sniper.owner->controller);
    if (!stick || frame - sniper.steerFrame < steerInterval)
        return;
    sniper.steerFrame = frame;
    sniper.aimPoint =
        AI_clampToPitch(PLANE_offset(PLAYER_getPosition(candidate), runLength, stick->angle), lineMargin);
    sniper.runSpeed =
        std::lerp(slowest, AI_maxSpeed(candidate), stick->magnitude > fullPush ? 1 : stick->magnitude);
}

static void ASSIST_updateSniperTarget()
{
    constexpr int longestWithoutSteering = 299;
    SniperState& sniper = match().control.sniper;
    if (const PlayerRef candidate = SNIPER_chosenCandidate();
        candidate && candidate != match().ball.possessor && !candidate->controller)
    {
        freeForSteering(*candidate);
        steerCandidate(sniper, *candidate);
    }
    if (sniper.steerFrame != SniperState::kNone &&
        match().state.clock.frame - sniper.steerFrame > longestWithoutSteering)
        return SNIPER_end();
    AI_postPassTargetMessages();
}

void SNIPER_update()
{
    const SniperState& sniper = match().control.sniper;
    if (!sniper.active)
        return;
    if (match().ball.controlPlayer != sniper.owner || !sniper.owner->controller ||
        match().state.playState != PlayState::open)
        SNIPER_end();
    else
        ASSIST_updateSniperTarget();
}

// Returns the point on the way from the passer to the target whose distance lies within the limits.
static Vector3 withinKickRange(const MatchPlayer& passer, Vector3 target, float shortest, float longest)
{
    return PLANE_offset(PLAYER_getPosition(passer),
                        std::clamp(PLAYER_distanceTo(passer, target), shortest, longest),
                        PLAYER_angleToPoint(passer, target));
}

// Returns where the receiver will be after that many frames on this heading, kept within his own region.
static Vector3 leadReceiver(const MatchPlayer& receiver, float heading, float frames, float leastLead)
{
    match().state.ledPassReceiver = receiver;
    return SNIPER_pullIntoZone(PLANE_offset(PLAYER_getPosition(receiver), kLeadSpeed * frames, heading),
                               receiver, leastLead);
}

void SNIPER_pass(MatchPlayer& passer)
{
    constexpr float leastLead = 240;
    const MatchPlayer& receiver = *SNIPER_chosenCandidate();
    const PassScale scale;
    Vector3 target = PLAYER_getPosition(receiver);
    const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(passer), target);
    const auto frames =
        float(scale.frames(std::clamp((distance - scale.shortest) / scale.extraLength, 0.0f, 1.0f)));
    const bool running = SNIPER_isForwardRun(receiver);
    if (running)
        target = leadReceiver(receiver, ACTOR_of(receiver).getNodeFacing(), frames, leastLead);
    AI_startGroundPass(passer, withinKickRange(passer, target, scale.length(0), scale.length(1)),
                       int(SNIPER_scaleByComposure(passer, frames, ASSIST_gaugePower(passer))), receiver,
                       running ? ReceiverMode::none : ReceiverMode::decide);
}

void SNIPER_lob(MatchPlayer& passer)
{
    constexpr float leastLead = 480, targetHeight = 96, sureDistance = 96;
    PlayerRef receiver = SNIPER_chosenCandidate();
    const LobRange range = ASSIST_lobRange();
    const Vector3 place = PLAYER_getPosition(*receiver);
    const float distance = MATCHMATH_octagonalDistance(PLAYER_getPosition(passer), place);
    const float power =
        std::clamp((distance - range.shortest) / (range.longest - range.shortest), 0.0f, 1.0f);
    LobAim lob = ASSIST_aimUserLob(passer, PLAYER_angleToPoint(passer, place), power);
    const bool running = SNIPER_isForwardRun(*receiver);
    if (running)
        lob.target =
            leadReceiver(*receiver, PLAYER_angleToPoint(*receiver, ACTOR_of(*receiver).getMoveTarget()),
                         float(lob.frames), leastLead);
    lob.target = withinKickRange(passer, lob.target, range.shortest, range.longest);

    const float gauge = ASSIST_gaugePower(passer);
    const float percentOnTarget = float(PLAYER_getAttribute(passer, Attribute::longBalls) / 4) +
                                  100 * sureDistance / PLAYER_distanceTo(passer, lob.target);
    if (!running && float(RAND_percent()) >= percentOnTarget)
    {
        lob.target = SNIPER_leadPoint(lob.target, passer, gauge);
        receiver = nullptr;
    }
    lob.target.y = running ? targetHeight : 0;
    AI_startLoftedKick(passer, lob.target, int(SNIPER_scaleByComposure(passer, float(lob.frames), gauge)), 0,
                       receiver);
}
