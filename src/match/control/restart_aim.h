// How a human aims at restarts. At a throw-in the stick either moves a marker over the pitch or turns the
// thrower's aim.
#pragma once

#include "match/control/aim.h"
#include "match/core/player.h"

// Stick and button that are pressed together hardly ever come down in the same frame. What has time, as a
// throw or a penalty does, waits this many frames after the button for the stick.
inline constexpr int kLateStickFrames = 4;

enum class StickSide : std::int8_t
{
    none, // straight ahead or back, or at rest
    left,
    right
};
// Returns to which side of this heading the stick is pushed. Two arrow keys are a push to the side.
StickSide CONTROL_getStickSide(ControllerRef controller, float ahead);

enum class Announce : bool
{
    no,
    yes
};
// Makes the player the restart's taker, brings a human's control to him, and sets up the marker and the aim.
// `heading` is the first aim of a computer taker, in turns. Does nothing unless the restart is being set up.
void CONTROL_setUpHumanRestart(MatchPlayer& player, float heading, Announce announce);
// Lets the stick turn and raise the aim. The throw-in task calls it every frame while the marker is not used.
void CONTROL_updateRestartAim(MatchPlayer& player);
// Lets the stick move the marker. Until it has been moved, the nearest team-mate is the receiver of a
// throw-in, and the marker shows at his feet. Runs once a step, after the controllers.
void CONTROL_updateMarkerCursor();
// Returns the heading of a push that has moved the marker by less than the distance at which team-mates
// usually wait: the person has pointed in a direction, not at a place. Returns nothing without such a push.
std::optional<float> CONTROL_getMarkerPush();
