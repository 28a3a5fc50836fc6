// Culls model sets and chooses their level of detail. A set's size is the number of pixels that one unit
// covers at the centre of its sphere. In each of its groups, one model whose range holds that size is drawn.
#pragma once

#include "render/scene/model_set.h"

// Stands for the size of a set that has no level of detail or whose centre lies behind the camera. Only
// ranges without an upper bound hold it.
inline constexpr float kUnboundedLodSize = -1;

// A radius of 0 is never culled. A negative one also switches the level of detail off.
void SGR_setModelSetLodSphere(SGR::ModelSet& set, SGR::Sphere sphere);
void SGR_setModelSetLodMatrix(SGR::ModelSet& set, const Matrix44* sphereToWorld);
void SGR_setModelLodRange(SGR::SceneModel& model, DetailRange range);

bool SGR_isModelSetOnScreen(const SGR::ModelSet& set);
// Returns the set's size, or nothing if it is not on screen.
std::optional<float> SGR_computeLodSize(const SGR::ModelSet& set);
// Updates the set's visibility and selections, and returns whether it is to be drawn. A selection stays as
// long as its range holds the size, so ranges that overlap give hysteresis.
bool SGR_updateModelSetLod(SGR::ModelSet& set);

// Entries are numbered in the order in which the group's models were created. These two return
// DetailGroup::kNone if there is none.
int SGR_getLodSelection(const SGR::ModelSet& set, int group);
int SGR_findLodEntry(const SGR::ModelSet& set, DetailRange range, int group);
// Does nothing if there is no such entry.
void SGR_setLodEntryRange(SGR::ModelSet& set, int group, int entry, DetailRange range);
void SGR_resetLodSelection(SGR::ModelSet& set);
