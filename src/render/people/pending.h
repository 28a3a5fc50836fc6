#pragma once
#include "anim/pose/pose.h"
#include "render/scene/match_setup.h"
inline void RM_requestSceneReload() {}
inline void RM_setPoseBlend(float) {}
inline std::uint32_t KitColourTable[64];
inline Animation::Pose (*gPoseHook)(int person, bool faceAndHands) = nullptr;
inline Animation::Pose RM_supplyPose(int n, bool f) { return gPoseHook(n, f); }
#include "system/random.h"
inline Random15 gLooksRandom; inline constexpr int kOfficialsSide = 2;
inline float RM_getActorSpeed(int) {return 0;} inline int RM_getActorIndex(const ScenePlayer&) {return 0;}
inline void RM_loadColourTable() { for (auto& c : KitColourTable) c = 0xFF101010; KitColourTable[1] = 0xFFF0F0F0; }
inline void RM_setShadowFlags() { for (auto& p : gMatchSetup.player) for (int i = 0; i < 4; ++i) p.bDrawShadow[i] = i < gMatchSetup.lighting.shadowLightCount; }
inline Matrix44 RM_shadowProjection(int i, Vector3 p) { Vector3 l = gMatchSetup.lighting.shadowLights[i];
 return Matrix44{{{1,0,0,0},{-l.x/l.y,0,-l.z/l.y,0},{0,0,1,0},{p.x,0,p.z,1}}}; }
inline void RM_fillKit(int team, SceneKit& kit, int) {kit.collarType = team % 5 + 1; kit.font = team % 11; kit.jerseyFontSize = 72; kit.jerseyDoubleDigitFontSize = 64; kit.shortNumberFontSize = 22; kit.numberColour = kit.nameColour = 2; kit.shortNumberColour = 1;}
