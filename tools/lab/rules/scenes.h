// The scenes of `lab rules`: what is played, and what the rules must make of it.
#pragma once

#include "lab/rules/stage.h"

namespace Lab
{

// The next restart after the scene has been played.
struct Verdict
{
    PlayState restart;        // `open` if play must go on
    std::optional<Side> side; // none where either is right
    std::optional<Vector3> spot;
    CardShown card = CardShown::none;
    std::array<int, 2> score{}; // attackers, defenders
};

struct RulesScene
{
    std::string name;
    std::vector<std::string> settings;
    // Called once the first restart has been taken.
    std::function<void(Stage&)> play;
    std::optional<Verdict> verdict; // none for a scene that plays to the end of the match
    bool bothEnds = true;           // false if the scene must begin with the first period
};

std::vector<RulesScene> rulesScenes();

} // namespace Lab
