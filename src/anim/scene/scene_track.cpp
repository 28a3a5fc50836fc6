#include "anim/scene/scene_track.h"

#include "system/angle.h"
#include "system/print.h"

namespace Animation
{

Vector3 ScenePlacement::turn(Vector3 direction) const
{
    const auto [sine, cosine] = MATH_sincos(rotation);
    const float x = mirror ? -direction.x : direction.x;
    return {cosine * x + sine * direction.z, direction.y, cosine * direction.z - sine * x};
}

SceneTrack::SceneTrack(const SceneKeys* source, const ScenePlacement& placement) : m_placement(placement)
{
    if (!source)
        return;
    bool tooMany = false;
    for (const SceneKeys::Key& key : source->keys)
    {
        Channel& channel = m_channels[key.channel];
        if (channel.count == kMostKeys)
        {
            tooMany = true;
            continue;
        }
        std::size_t at = channel.count++;
        for (; at > 0 && channel.keys[at - 1]->keyFrame > key.keyFrame; at--)
            channel.keys[at] = channel.keys[at - 1];
        channel.keys[at] = &key;
    }
    if (tooMany)
        PRINT_message("SceneTrack - %s has more than %zu keys in a channel\n", source->name.c_str(),
                      kMostKeys);
}

bool SceneTrack::advance(float frames)
{
    const float before = std::exchange(m_time, m_time + frames);
    for (const Channel& channel : m_channels)
        for (const SceneKeys::Key* key : channel.used())
            if (key->eventFlag && before < key->keyFrame && key->keyFrame <= m_time)
                return true;
    return false;
}

// Cubic Hermite interpolation. At a key's own frame the value is the one that arrives there.
float SceneTrack::Channel::valueAt(float time) const
{
    const auto all = used();
    const auto next = std::ranges::find_if(all, [time](const auto* key) { return time <= key->keyFrame; });
    if (next == all.begin())
        return all.front()->inValue;
    if (next == all.end())
        return all.back()->outValue;

    const SceneKeys::Key &from = *next[-1], &to = **next;
    const float frames = float(to.keyFrame - from.keyFrame), u = (time - from.keyFrame) / frames;
    const float rise = to.inValue - from.outValue;
    const float leaving = frames * from.outTangent, arriving = frames * to.inTangent;
    return from.outValue +
           u * (leaving + u * (u * (leaving + arriving - 2 * rise) + (3 * rise - (arriving + 2 * leaving))));
}

float SceneTrack::evaluate(int channel, float time)
{
    constexpr float kSameTime = 0.0001f;
    // A camera above and behind the origin that looks at it, with a field of view of 45 degrees.
    constexpr std::array<float, kChannels> kWithoutKeys = {0, 500, 1000, 0, 0, 0, 0.7853982f, 0};
    if (m_cachedTime && std::fabs(time - *m_cachedTime) < kSameTime)
        return m_values[channel];

    m_cachedTime = time;
    for (int i = 0; i < kChannels; i++)
        m_values[i] = m_channels[i].count ? m_channels[i].valueAt(time) : kWithoutKeys[i];
    for (float* const xyz : {&m_values[0], &m_values[3]})
    {
        const Vector3 point = m_placement.place({xyz[0], xyz[1], xyz[2]});
        std::ranges::copy(std::array{point.x, point.y, point.z}, xyz);
    }
    return m_values[channel];
}

} // namespace Animation
