// The settings of set pieces; content/settings/set_pieces.ini explains them. Times are frames, speeds units a
// frame.
#pragma once

#include <optional>

struct SetPieceTuning
{
    int jostleCountdown = 120, runCountdown = 50;
    int cpuMoveTimer = 45, shoveTimeout = 35;
    float shoveBonus = 2, shoveBonusDecay = 0.04f;
    float cpuAggressionShare = 0.1f;
    float jostleMaxSpeed = 3, jostleMinSpeed = 1.5f;
    float strengthWeight = 0.5f, fulcrum = 3;
    float runMinSpeed = 8;
    float keeperSkillLoss = 0.2f;

    // For tests: where these are set, they replace what the match would decide.
    std::optional<int> receiver, attackerGrade, defenderGrade;
    std::optional<float> strengthDifference;
};

void SETPIECE_loadTuning();
const SetPieceTuning& SETPIECE_tuning();
