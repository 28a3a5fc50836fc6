// Power gauges: a kick's strength grows while its button is held, and the kick starts when the button comes
// up or the gauge is full. The handlers are installed by the bindings; the kicks and the display read the
// team's TeamGaugeRecord.
#pragma once

#include "match/control/button_state.h"
#include "match/control/cues.h"

#include <optional>

struct GaugeLevel
{
    float fill = 0;     // 0 to 1
    float fraction = 0; // the mean pressure on the button, 0 to 1
};
GaugeLevel POWERUP_rate(GaugeKind kind, int charge, int heldFrames);

// Shows the value on the team's gauge and warns the opposing keeper of a kick.
void POWERUP_setTeamGauge(const MatchTeam& team, float value);
// Marks the gauge as busy and warns the keeper, without a new value.
void POWERUP_markTeamBusy(const MatchTeam& team);
void POWERUP_resetTeamGauges();

// Notes the gauge's value as the team's last powered kick. Throw-ins are not noted.
void POWERUP_recordKick(const MatchPlayer& player);
// Returns the power of the team's last kick if this player made it within the last 100 frames.
std::optional<float> POWERUP_getRecentKick(const MatchPlayer& player);

// Button handlers. The plain gauge also releases by itself when a pass is about to reach the player.
bool POWERUP_gaugeHandler(ButtonState& button, bool down);
// For a shot or cross off a loose ball: control moves to the team-mate under a high ball while it charges.
bool POWERUP_shotGaugeHandler(ButtonState& button, bool down);
// The mean deflection of the stick during the charge gives the aim.
bool POWERUP_penaltyGaugeHandler(ButtonState& button, bool down);
