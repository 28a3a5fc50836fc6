// How a human aims a throw-in: the stick either moves a marker over the pitch or turns the thrower's aim.
#pragma once

#include "match/core/player.h"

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
