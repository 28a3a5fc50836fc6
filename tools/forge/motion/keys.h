// Key poses: content/motion/poses says how the body stands at some moments, part by part; what lies between
// is a smooth line. content/motion/clips/README.md shows the format.
#pragma once

#include "forge/motion/curve.h"
#include "forge/motion/figure.h"
#include "forge/motion/generate.h"

#include <map>

namespace Motion
{

// The place on a part of the body where the ball is met.
enum class Spot
{
    middle, // of the chest, a thigh, the forehead, a hand
    inside,
    outside,
    instep,
    sole,
    heel,
    toe
};

struct KeyedTouch
{
    BallPart part = BallPart::rightFoot;
    Spot spot = Spot::middle;
    float first = 0, last = 0;   // frames
    std::optional<float> height; // of the ball's centre; else where the body meets it
};

class KeyedMotion
{
public:
    float length() const { return m_length; } // frames
    const std::vector<KeyedTouch>& touches() const { return m_touches; }
    Posture at(float frame) const;

private:
    friend class KeysReader;
    static constexpr std::size_t kFigures = sizeof(Posture) / sizeof(float);

    float m_length = 0;
    std::vector<KeyedTouch> m_touches;
    std::array<std::vector<CurvePoint>, kFigures> m_curves;
};
using KeyedMotions = std::map<std::string, KeyedMotion, std::less<>>;

// Adds to what other files gave.
void readKeys(KeyedMotions& motions, std::string_view text, std::string_view file);

} // namespace Motion
