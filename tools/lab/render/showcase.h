// The scene that `lab render` shows and checks: a skinned figure with two shadows, and a sphere in each of
// the six lights. This class plays the match's part: it sets the scene's variables and the camera.
#pragma once

#include "lab/render/exhibit.h"
#include "render/scene/scene.h"

namespace Lab
{

inline constexpr const char* kShowcaseScene = "data/lab/render.cs";

class Showcase
{
public:
    // The renderer must be up, with its render methods.
    explicit Showcase(const std::string& sceneFile = kShowcaseScene);

    SGSM::Scene* scene() const { return m_scene.get(); } // null, with a message, if it could not be loaded

    // Both need an open frame.
    void drawScene(float seconds) const;
    void drawLabelsAndPage() const;

private:
    std::unique_ptr<SGSM::Scene> m_scene;
    mutable std::array<LightingRecord, std::size(kLightNames)> m_lights; // by LightCode
};

} // namespace Lab
