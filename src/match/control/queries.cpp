#include "match/control/queries.h"

#include "ai/player/tackle/tackling.h"
#include "match/ball/possession.h"
#include "match/control/control_state.h"
#include "match/control/handover.h"
#include "match/core/match.h"

bool CONTROL_isActionHeld(const MatchPlayer& player, PadAction action)
{
    return player.controller && CONTROL_getActionValue(*player.controller, action) != 0;
}

static bool isHeldByTeam(const MatchPlayer& player, PadAction action)
{
    const PlayerRef human =
        player.controller ? PlayerRef(player) : CONTROL_findControlledPlayer(player.team->index);
    return human && CONTROL_isActionHeld(*human, action);
}

bool CONTROL_teamAction10(const MatchPlayer& player)
{
    return isHeldByTeam(player, PadAction::L2);
}

bool CONTROL_teamAction12(const MatchPlayer& player)
{
    return isHeldByTeam(player, PadAction::L1);
}

bool CONTROL_isKickoffButtonReleased(const MatchPlayer& player)
{
    const auto released = [&](PadAction action)
    { return CONTROL_isActionReleased(*player.controller, action); };
    return player.controller &&
           (released(PadAction::circle) || released(PadAction::cross) || released(PadAction::square));
}

bool CONTROL_isAction8Requested(const MatchPlayer& player)
{
    return player.task == Task::organicDefence && !BALL_isInKeepersHands() &&
           CONTROL_isActionHeld(player, PadAction::cross);
}

bool CONTROL_isAction10Requested(const MatchPlayer& player)
{
    if (!player.controller || BALL_isInKeepersHands() || !AI_keeperInPossession(player))
        return false;
    const PlayerRef control = match().ball.controlPlayer;
    return CONTROL_isAction10Held(player) || (control && control->team != player.team);
}

bool CONTROL_isAction7OrRecent(const MatchPlayer& player)
{
    constexpr int recentFrames = 15;
    return player.controller && (CONTROL_isActionHeld(player, PadAction::circle) ||
                                 match().state.clock.frame - player.tackle.lastLungeFrame < recentFrames);
}

bool CONTROL_checkKeeperPossession(const MatchPlayer&)
{
    return false;
}

bool CONTROL_isRestartActionPressed(const MatchPlayer& player)
{
    const PlayState state = match().state.playState;
    if (!player.controller ||
        (state != PlayState::throwIn && state != PlayState::goalKick && state != PlayState::open))
        return false;
    return match().control.sniper.owner != player && CONTROL_isAction12Held(player) &&
           CONTROL_isAction13Held(player);
}

int CONTROL_getActionAxis(const MatchPlayer& player, StickAxis axis)
{
    constexpr int halfDeflection = 64;
    if (!CONTROL_isRestartActionPressed(player))
        return 0;
    const MatchController& controller = *player.controller;
    const bool horizontal = axis == StickAxis::horizontal;
    PadAction action = horizontal ? PadAction::alternativeX : PadAction::alternativeY;
    if (!CONTROL_isAnalogueAction(controller, action) || !CONTROL_getActionRaw(controller, action))
        action = horizontal ? PadAction::stickX : PadAction::stickY;
    const int value = CONTROL_getActionRaw(controller, action);
    const int threshold = CONTROL_isDigitalAction(controller, action) ? halfDeflection : 0;
    return (value > threshold) - (value < -threshold);
}

// `reach` is how far the zone extends from the penalty area's line towards the halfway line.
static bool isInCrossingZone(Vector3 point, const MatchTeam& team, float reach)
{
    constexpr float insideArea = 160;
    return match().state.playState == PlayState::open && !FIELD_isInHalf(team.defendedEnd, point.z) &&
           std::fabs(point.x) > PitchModel::kPenaltyAreaHalfWidth - insideArea &&
           std::fabs(point.z) > match().pitch.penaltyAreaLine - reach;
}

bool CONTROL_isInCrossingZone(Vector3 point, const MatchTeam& team)
{
    return isInCrossingZone(point, team, 576);
}

bool CONTROL_isInDeepCrossingZone(Vector3 point, const MatchTeam& team)
{
    return isInCrossingZone(point, team, 240);
}
