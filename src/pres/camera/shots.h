// The recipes of the camera's shots, for the camera itself and for tools that list them.
#pragma once

#include "pres/camera/camera.h"

struct ShotRecipe
{
    SubjectMode subject = SubjectMode::none;
    TargetChoice target;
    PlacementMode placement = PlacementMode::blank;
    std::string_view entryA, entryB; // names in the placement library; empty for none
    TransitionChoice transition;
    int fadeTime = 0;          // of a timed cross-fade, in tenths of a second
    std::string_view waypoint; // the entry that ShotChange::blendThroughWaypoint passes through
};

// Returns nothing for CameraShot::custom and for numbers that are no shot.
std::optional<ShotRecipe> CAMERA_findRecipe(CameraStyle style, CameraShot shot);
