// Walking and running at any speed to any side, from the figures in content/motion/gaits.txt.
#pragma once

#include "forge/motion/figure.h"

#include <map>

namespace Motion
{

// What a body does at one speed. The text gives a column of them for each speed; what lies between is mixed.
struct GaitFigures
{
    float speed = 0;
    float cycle = 1;               // seconds for two steps
    float down = 0.6f;             // share of the cycle for which a foot stands
    float height = 0.95f, bob = 0; // of the pelvis; + is higher over the standing foot
    float sway = 0;                // of the pelvis, towards the standing foot
    float apart = 0.05f;           // a foot's place from the middle
    float lead = 0;                // the standing foot's mean place before the pelvis
    float toesOut = 5;
    float landing = 0, leaving = 0; // the foot's pitch, + toes up
    // The ankle on its way forward: a second point whose time is given, one at 65 and one at 84 percent.
    float riseAt = 0.3f, rise = 0.2f, risePitch = 0;
    float pass = 0.15f, passPitch = 0;
    float reach = 0.15f, reachPitch = 0;
    float pelvis = 0, trunk = 0, head = 0; // bent forward
    float hips = 0, drop = 0,
          chest = 0; // hips follow the leg, the free side sinks, the chest turns against them
    float arms = 0, swing = 0, armsOut = 10, armsTurn = 0, elbows = 20, elbowSwing = 0;
    float follow = 0; // to the side: how far the hips turn where he runs, as a share
};

struct Gait
{
    std::vector<GaitFigures> ahead, side, back; // the speeds in rising order
    // Arms that do something else than swing, by a share of 0 to 1, and what is added to the back.
    std::array<ArmPosture, 2> heldArms;
    std::array<float, 2> held = {};
    float palms = 0; // degrees by which both are turned forward
    Bend lean;
    float limp = 0; // 0 to 1: how much he spares the left leg
};
using Gaits = std::map<std::string, Gait, std::less<>>;

Gaits readGaits(std::string_view text, std::string_view file);

// One body in one gait: metres a second, degrees to the left of where he looks.
struct Stride
{
    const Gait* gait = nullptr;
    float speed = 0, way = 0;

    float cycle() const;                             // in seconds
    std::array<bool, 2> standing(float phase) const; // which foot is down
    // Returns the poses, without the root, at so many evenly spaced phases. The left foot lands at phase 0,
    // the right one at 0.5.
    std::vector<ClipFrame> poses(const Body& body, float firstPhase, float phaseStep, int count) const;
};

} // namespace Motion
