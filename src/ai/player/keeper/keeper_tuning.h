// The goalkeeper's settings (content/settings/keeper.ini), read once at match entry. Distances have been
// converted to units, angles to turns and percentages to fractions.
#pragma once

#include "match/core/player.h"

#include <optional>

// A rectangle in front of a goal, centred on it.
struct GoalBox
{
    float width = 0, depth = 0;
};

struct KeeperTuning
{
    // His place.
    float nearThirdDistance = 0, middleThirdDistance = 0, farThirdDistance = 0;
    float deadZoneX = 0, deadZoneAngle = 0; // the angle is that to the goal line
    float anchorHalfWidth = 0, anchorBallAngle = 0;
    float anchorAnticipation = 0, targetAnticipation = 0;
    float predictRange = 0, predictFrames = 0;
    int idleTeams = 0; // a bit for each team whose keeper stands still

    // Coming out.
    bool userAutoCharge = false;
    float userChargeScale = 0;
    GoalBox alwaysBox, maxBox, stripBox;
    float chargeRange = 0, stopRange = 0, stripRange = 0;
    int commitFrames = 0, amnestyFrames = 0;
    float stripAngle = 0, tackleHalfAngle = 0;
    float threatWidth = 0, primaryThreatWidth = 0, secondaryThreatWidth = 0;

    // Saves.
    bool perfect = false, allowBackPassPickUp = false;
    std::array<std::optional<bool>, 2> bad, flamboyant; // by team; nothing: his attributes decide
    int badReflexes = 0, flamboyantAggression = 0;

    // Distribution. Speeds are units a frame.
    struct Launch
    {
        float speed = 0, rise = 0;
    };
    int cpuHoldFrames = 0, longestHoldFrames = 0;
    float runForward = 0, runSideways = 0;
    float throwThreshold = 0;
    Launch lowThrow, overheadThrow, roll, dropKick, punt;
};

void GOALIE_readTuning();
const KeeperTuning& GOALIE_tuning();

// A bad keeper flaps at fast balls. A flamboyant one comes far for them, and distributes without delay.
bool GOALIE_isBad(const MatchPlayer& keeper);
bool GOALIE_isFlamboyant(const MatchPlayer& keeper);
