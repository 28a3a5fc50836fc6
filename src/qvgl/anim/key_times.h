// Finds the key that a time falls on, for all channels that store keys.
#pragma once

#include "qvgl/object/loader.h"

namespace QVGLAnim
{

struct KeyPosition
{
    int key = 0;
    float fraction = 0; // of the way to the next key; always 0 at the last key
};

// The times of a record's keys. Key 0 lies at frame 0.
struct KeyTimes
{
    const std::uint16_t* frames; // of the keys 1 and up, ascending; null for one key a frame
    int count;                   // of keys

    int frameOf(int key) const { return frames && key > 0 ? frames[key - 1] : key; }
    // Returns the length in frames.
    float length() const { return float(frameOf(count - 1) + 1); }
    // Times outside the keys are clamped. The search starts at the hint, as a rule the key found last.
    KeyPosition locate(float time, int hint) const;
    // Returns whether there is a key, and the times lie in the file and ascend.
    bool isValid(const DynamicLoader& file) const;
};

} // namespace QVGLAnim
