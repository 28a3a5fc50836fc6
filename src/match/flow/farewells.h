// Some substitutions get a cut-scene of the player who leaves. Their captions wait for it, and he looks like
// himself until it ends, although the substitute already has his place in the match.
#pragma once

#include "match/core/events.h"
#include "match/flow/steps.h"

// A scene is due for the player, whose substitution follows now or at the next stoppage.
void FLOW_noteFarewell(PlayerRef leaving);
// Leaves the substitution's captions to its scene or, without one, holds them until another player's scene or
// until the restart is set up. The picture may show somebody else before that, such as a striker who has just
// missed.
void FLOW_captionSubstitution(const LineUpEvent& change);
void FLOW_showHeldCaptions();
// Catches up on captions whose scene has never come.
void FLOW_settleFarewells();
// Tells whether the picture still has to show the player whom this one has replaced.
bool FLOW_isPredecessorShown(PlayerRef substitute);

// Makes the next player the subject of the cut-scene that is chosen afterwards.
bool FLOW_stepNextFarewell(const StepCall& call);
bool FLOW_stepFarewellCaption(const StepCall& call);
bool FLOW_stepEndFarewell(const StepCall& call);
