// The match camera. The game asks for shots by name, the user's style decides what each looks like, and every
// simulation step publishes the view that the renderer, the HUD and the sound read. The camera is part of the
// step, with or without a screen: sticks steer by its heading, and close-ups move players.
//
// It is on from match entry to the match's end. While it is off, calls do nothing and return false or
// nothing.
#pragma once

#include "match/core/presentation.h"
#include "pres/camera/modes.h"

inline constexpr float kCameraStepTime = 65536.0f / 60; // one simulation step, as CAMERA_step() counts time

// Switches the camera on, in the user's style and the open-play shot, and fills the match's camera hooks.
void CAMERA_initForMatch();
void CAMERA_switchOff();
// Advances the camera by `step` 65536ths of a second and publishes its view.
void CAMERA_step(float step);

// Returns the published view, or null.
const CameraView* CAMERA_state();
// Tells whether the camera has cut since the last call, so that a picture must not be interpolated from the
// previous view. For the render driver.
bool CAMERA_takeCutFlag();
// The published K value (render/match/camera_view.h). The cut-scene engine writes it while it is busy.
inline int PRES_kValue = kDefaultKValue;

bool CAMERA_setShot(CameraShot shot, ShotChange how);
std::optional<CameraShot> CAMERA_getShot();
// Stores a choice of stages and selects it as CameraShot::custom.
void CAMERA_setOverride(const CameraOverride& choice, ShotChange how);

// Selects the current shot again in the new style, with a cut.
bool CAMERA_setStyle(CameraStyle style);
std::optional<CameraStyle> CAMERA_getStyle();
// Every style has a zoom level (A) and a height level (B) from 0 to 10; 5 leaves its views as they are.
void CAMERA_setStyleLevelA(CameraStyle style, int level);
void CAMERA_setStyleLevelB(CameraStyle style, int level);
int CAMERA_getStyleLevelA(CameraStyle style);
int CAMERA_getStyleLevelB(CameraStyle style);
// Takes style, height and zoom from the options where they differ.
void CAMERA_applyOptions();

bool CAMERA_setParam(CameraParam param, int value);
int CAMERA_getParam(CameraParam param);
// Moves the user's orbit camera; the changes are in 65536ths of a turn.
void CAMERA_adjustUserView(int angle, int height, int zoom);

// Save and restore the whole camera, around replays. Two states can be saved.
bool CAMERA_pushState();
bool CAMERA_popState();
void CAMERA_clearStateStack();
int CAMERA_getStateDepth();

// Names the point that CloseUpSubject::point shows.
void CAMERA_setCloseUpPoint(Vector3 point);
// Makes every later close-up of this match cut to open play when it ends.
void CAMERA_enableCloseUpFollowUp();
bool CAMERA_isPlayerCamFinished();
// Tells whether the eye is on the far side of the pitch.
bool CAMERA_isBeyondNegativeX();

// A developer's view of one player, from the near side.
void CAMERA_setDebugSubject(PlayerRef player);
void CAMERA_selectDebugSubject(CloseUpSubject kind);
std::optional<CameraView> CAMERA_debugView();
