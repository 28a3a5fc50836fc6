// Short full-screen animations between two shots: fades, wipes, a logo. Most begin with a copy of the old
// picture, which is folded, wiped or faded away over the new one. They are small animated models
// (data/Effects/*.tvb), made by `forge transitions`.
#pragma once

#include "match/core/presentation.h"

struct SHAPE;

inline constexpr int kTransitionKinds = 21;
// Further kinds, which only data files ask for. A team wipe shows the home team's logo in its first variant
// and the away team's in its second.
inline constexpr auto kCrossFade = Transition(4), kTeamWipe = Transition(7), kHomeWipe = Transition(15),
                      kAwayWipe = Transition(16), kFadeFromWhite = Transition(17),
                      kFadeToWhite = Transition(18);

// Load the files for a match, and release them. Without a file a transition shows nothing.
void TRANSITION_loadTextures();
void TRANSITION_purgeTextures();

// Starts a transition in place of one that runs. Does nothing if the setting DISABLE_TRANSITIONS is set.
void TRANSITION_start(Transition kind, int variant);
// Draws the present frame over the picture. Call while a frame is open.
void TRANSITION_update();
// Draws one frame of a transition that does not run, over the last screen grab.
void TRANSITION_draw(Transition kind, int variant, int frame);
void TRANSITION_stop();

// The picture by which transitions show a side, for others who show it too. Null outside a match.
SHAPE* TRANSITION_getTeamLogo(int side);
