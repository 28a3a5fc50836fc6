// Lets game code write the variables of a model's render methods, such as moving texture coordinates:
//
//     const MethodVariable offset = SGR_findMethodVariable(model, "Coordinate4::UVOffset0");
//     for (void* data = SGR_firstMethodVariable(offset); data; data = SGR_nextMethodVariable(offset))
//         static_cast<Vector4*>(data)->y = scroll;
#pragma once

#include "render/scene/model_set.h"

// Stays valid when the model is reloaded, until the renderer deletes its objects. It fits a scene variable.
enum class MethodVariable : std::int32_t
{
    none
};

// The name may hold wildcards. Returns none, with a warning, if the model has no such variable.
MethodVariable SGR_findMethodVariable(const SGR::SceneModel& model, std::string_view name);
// Return the data of each variable that has the name, and then null.
void* SGR_firstMethodVariable(MethodVariable handle);
void* SGR_nextMethodVariable(MethodVariable handle);
std::size_t SGR_countMethodVariables(); // the handles in use

// "*" stands for any run of characters and "?" for one. Case matters.
bool SGR_matchWildcard(std::string_view pattern, std::string_view text);
