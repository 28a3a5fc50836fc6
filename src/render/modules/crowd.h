// Animates the spectators. Each side's crowd sways calmly or cheers, as the match's events move it. The scene
// shows the frames by swapping textures; the four phases keep neighbours from moving in step.
#pragma once

#include <array>
#include <optional>

struct CrowdLook
{
    bool empty = false;
    bool warm = false;            // dressed for warm weather
    std::array<int, 2> colours{}; // by side
};
// At match entry: fills the crowd's scene variables and listens to the match's events.
void RM_initCrowd(const CrowdLook& look);
// Once for each picture.
void RM_updateCrowd();

bool RM_isCrowdExcited(int side);
// While it has a value, it decides for both sides whether they cheer. For cut-scenes.
inline std::optional<bool> gCrowdExcitementOverride;
