// Which cut-scene fits the moment. The flow asks for a kind; the state of the match gives the key, which is
// the variant of that kind; of the library's scripts with both, one of the least shown is drawn.
#pragma once

#include "match/core/presentation.h"

// Returns null if the library has no script that fits.
const CutSceneEntry* FLOW_findCutScene(CutSceneKind kind);
int FLOW_cutSceneKey(CutSceneKind kind);
const CutSceneEntry* NIS_chooseCutScene(CutSceneKind kind, int key);
// Ignores the case of letters. Returns null for an unknown name.
const CutSceneEntry* NIS_findCutSceneByName(std::string_view name);
