// Brings the match set-up up to date before each picture: camera, ball, and who stands where. Also supplies
// the people's poses and the matrices of flat shadows to the render modules.
#pragma once

#include "anim/pose/pose.h"
#include "render/match/camera_view.h"
#include "render/scene/match_setup.h"

// Call before RM_render. `fraction` is the part of the next step that has passed, in 65536ths.
void RM_updateScene(std::int32_t fraction);
// Replaces the view that RM_updateScene has chosen.
void RM_setRenderCamera(const CameraView& view);
// Dresses again those players whose records are marked as dirty.
void RM_updateDirtyPlayers();
void RM_showPlayers(bool shown); // false hides all 25 people

// Returns the pose of the person in this record, 0 to 24, relative to the record's transform.
Animation::Pose RM_supplyPose(int person, bool faceAndHands);
// While it is set, the hook supplies all poses in place of the match.
inline Animation::Pose (*gPoseHook)(int person, bool faceAndHands) = nullptr;
// Returns the number of the person's actor in a ReplayFrameState.
int RM_getActorIndex(const ScenePlayer& person);
// The reverse. A player keeps his record but changes his slot when a team-mate is sent off or when he
// changes places with the goalkeeper, so the two numbers can differ.
const ScenePlayer& RM_getPersonOfActor(int actor);

// Returns the matrix that puts a model at the position and flattens it onto the ground, along one of the
// shadow lights. A light that stands too low casts no shadow: its matrix shrinks the model to a point.
Matrix44 RM_shadowProjection(int light, Vector3 position);
// Switches on as many shadows of each person and of the ball as there are shadow lights.
void RM_setShadowFlags();
