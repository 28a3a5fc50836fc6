// Plays the keys of a SceneKeys item as eight smooth channels. Cut-scenes and cameras read a camera from
// them: channels 0 to 2 and 3 to 5 are two points, channel 6 is an angle in radians, channel 7 is free.
#pragma once

#include "anim/bank/bank_item.h"

namespace Animation
{

// Where a scene is staged: it is mirrored in x, then turned about the vertical, then moved to the origin.
struct ScenePlacement
{
    Vector3 origin;
    float rotation = 0; // turns
    bool mirror = false;

    Vector3 turn(Vector3 direction) const;
    Vector3 place(Vector3 point) const { return origin + turn(point); }
};

class SceneTrack
{
public:
    static constexpr int kChannels = 8;
    static constexpr std::size_t kMostKeys = 20; // of one channel; further ones are left out, with a message

    // The source may be null: all channels then have their default values. It must outlive the track.
    explicit SceneTrack(const SceneKeys* source = nullptr, const ScenePlacement& placement = {});

    float time() const { return m_time; } // frames
    // Advances the clock. Returns true when it has passed or reached a key that is marked as an event.
    bool advance(float frames);
    // Returns a channel's value at a time. All channels are computed together and cached for that time.
    float evaluate(int channel, float time);

private:
    struct Channel
    {
        std::array<const SceneKeys::Key*, kMostKeys> keys{}; // in order of time
        std::size_t count = 0;

        std::span<const SceneKeys::Key* const> used() const { return {keys.data(), count}; }
        float valueAt(float time) const;
    };

    std::array<Channel, kChannels> m_channels;
    ScenePlacement m_placement;
    float m_time = 0;
    std::optional<float> m_cachedTime;
    std::array<float, kChannels> m_values{};
};

} // namespace Animation
