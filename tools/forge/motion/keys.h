// Key poses: content/motion/poses says how the body stands at some moments, part by part; what lies between
// is a smooth line. content/motion/clips/README.md shows the format.
#pragma once

#include "forge/motion/curve.h"
#include "forge/motion/figure.h"
#include "forge/motion/generate.h"

#include <map>

namespace Motion
{

struct KeyedTouch
{
    BallPart part = BallPart::rightFoot;
    Spot spot = Spot::middle;
    float first = 0, last = 0;   // frames
    std::optional<float> height; // of the ball's centre; else where the body meets it
};

// A foot that is told to stand.
struct KeyedStand
{
    Span span;
    int side = kLeft;
    std::optional<Vector3> place; // of the ball of the foot, in the axes of the motion's start
};

// A hand that keeps to a place on the body or on the pitch.
struct KeyedHold
{
    Span span;
    int side = kLeft;
    std::optional<int> bone; // none: the place is in the axes of the motion's start
    Vector3 place;           // of the palm, from the bone's joint
    bool leans = false;      // the palm faces the bone, or the ground
};

class KeyedMotion
{
public:
    float length() const { return m_length; } // frames
    Posture at(float frame) const;

    // Returns the motion that lies by a share of 0 to 1 between this one and another: times and figures are
    // interpolated key by key. Returns nothing unless both have the same keys, touches, stands and rests.
    std::optional<KeyedMotion> mixedWith(const KeyedMotion& other, float share) const;

    std::vector<KeyedTouch> touches;
    std::vector<KeyedStand> stands; // none: feet stand wherever they are low and slow
    std::vector<KeyedHold> holds;
    std::vector<Span> rests; // trunk or knees are on the ground

private:
    friend class KeysReader;
    static constexpr std::size_t kFigures = sizeof(Posture) / sizeof(float);

    float m_length = 0;
    std::array<std::vector<CurvePoint>, kFigures> m_curves;
};

struct KeyedMotions
{
    std::map<std::string, KeyedMotion, std::less<>> motions;
    std::map<std::string, KeyedMotion, std::less<>> poses; // of one moment; may leave parts out
};

// Adds to what other files gave; their poses may be used. Fails with file and line.
void readKeys(KeyedMotions& all, std::string_view text, std::string_view file);

} // namespace Motion
