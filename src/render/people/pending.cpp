// Stand-in: waits for the people's render modules.
#include "render/people/appearance.h"
#include "render/people/kit_text.h"
#include "render/people/player_module.h"
#include "render/people/soft_shadows.h"

void RM_buildPlayerAppearance(ScenePlayer&) {}
void RMPLAYER_bindConfig() {}
void RMPLAYER_beginFrame() {}
void RMPLAYER_drawDebug() {}
void RMPLAYER_applyKitDirt(const ScenePlayer&, int) {}
void RMPLAYER_resetKitDirt() {}
void RMPLAYER_loadTeamFonts() {}
void RMPLAYER_freeTeamFonts() {}
void RMPLAYER_updateAllKitText() {}
void RMPLAYER_updateKitTextWithFont(int, const ScenePlayer&, int) {}
void RMSOFTSHADOW_loadShadowFile() {}
void RMSOFTSHADOW_applyConfig() {}
