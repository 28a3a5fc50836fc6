// Hands light to scene models just before they are drawn. A model with an irradiance block takes its set's
// coefficients. A model with a light block takes three directional lights, whose colours are blended between
// a lit and a shaded set by the stadium's light coverage at the model's position.
#pragma once

#include "qvgl/model/colour.h"
#include "render/scene/model_set.h"

// Gives the set its light for this frame. The strength applies to heads and balls.
void SGR_setModelLight(SGR::ModelSet& set, const IrradianceBlock& coefficients, float strength);

enum class LightSet
{
    shaded, // applies where the coverage is 1
    lit
};
// Slots 0 to 2 are the key, fill and back light; any other is the set's ambient colour.
void SGR_storeLight(LightSet set, int slot, QVGL::Colour4f colour);
void SGR_initDefaultLights();

// While this is on, models that are loaded use their render methods' second slot. It is on at the start.
void SGR_setComputationIndexSwitch(bool on);

// For model sets: chooses the lighting of a model that was just loaded, and applies it before each draw.
void SGR_findModelLight(SGR::SceneModel& model);
void SGR_applyModelLight(SGR::ModelSet& set, SGR::SceneModel& model);
// Has baked lights baked again. A device reset calls it, since that restores the vertex colours.
void SGR_clearDynamicInstances();
