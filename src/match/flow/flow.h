// The match flow runs everything that happens around play: the walk-out, cut-scenes, replays, camera cuts,
// popups and the screens between periods. Match events queue sequences (stoppages.cpp, screens.cpp); a
// sequence is a fixed list of steps (sequences.cpp), each of which waits until its part is done (steps.h).
// The rules do not set up a restart before a sequence has posted GameEvent::stoppageShown.
#pragma once

#include "match/flow/sequences.h"

void FLOW_init();         // at match entry: listens to the match's events and to the link
void FLOW_resetSession(); // at match start
// Once a step, before the simulation, and also while the match stands still.
void FLOW_runSteps(int frames);

enum class Channel
{
    main,
    side // for popups and camera changes that run beside the main sequence
};
// If the queue is full, a sequence that the match needs takes the place of one that only presents something,
// and any other is refused. Both leave a message.
void FLOW_queueSequence(FlowSequence sequence, Channel channel = Channel::main);
bool FLOW_isQueued(FlowSequence sequence, Channel channel = Channel::main); // or running
void FLOW_popSequence(Channel channel);
// Asks the running step of each channel to end early. Only steps that may be skipped do.
void FLOW_skipSteps();

bool FLOW_isChannelActive(); // either of the two
bool FLOW_isChannel0Active();
// Tells whether the match's scene is drawn at all.
bool FLOW_isSceneShown();
// Tells whether the picture shows live play, and not a cut-scene, a replay or the end of a period.
bool FLOW_isPlayShown();
