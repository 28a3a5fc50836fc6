// The views by which the match's picture is judged, each with the lights in which it is taken.
#pragma once

#include "lab/view/shown_match.h"
#include "render/scene/match_setup.h"

namespace Lab
{

struct ReferenceShot
{
    std::string_view name;
    std::vector<LightCode> lights;
    // Returns the view for the match as it stands; nothing stands for the match camera's own.
    std::optional<FixedView> (*view)();
};
const std::vector<ReferenceShot>& referenceShots();
const ReferenceShot* findReferenceShot(std::string_view name); // null if there is none

// Returns the settings that choose the light, followed by `more`.
std::vector<std::string> settingsForLight(LightCode light, const std::vector<std::string>& more = {});

} // namespace Lab
