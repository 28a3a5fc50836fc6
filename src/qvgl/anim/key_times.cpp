/*
 * Turns a time into a key and a fraction by walking from a hint, and checks the ascending order
 * that this walk relies on.
 */
#include "qvgl/anim/key_times.h"

#include "qvgl/anim/channel.h"

namespace QVGLAnim
{

KeyPosition KeyTimes::locate(float time, int hint) const
{
    const int last = count - 1;
    // Written as a negation so that NaN also ends at key 0.
    if (!(time > 0))
        return {};
    if (time >= float(frameOf(last)))
        return {last, 0};
    const int frame = QVGLANIM_roundTime(time);
    int key = frames ? std::clamp(hint, 0, last) : frame;
    while (frameOf(key) > frame)
        --key;
    while (key < last && frameOf(key + 1) <= frame)
        ++key;
    if (key == last)
        return {last, 0};
    // Between keys at frames 10 and 20, time 14 gives 0.4.
    return {key, (time - float(frameOf(key))) / float(frameOf(key + 1) - frameOf(key))};
}

bool KeyTimes::isValid(const DynamicLoader& file) const
{
    if (count < 1 || (frames && !file.holds(frames, std::uint64_t(count - 1))))
        return false;
    for (int key = 1; key < count; ++key)
        if (frameOf(key) <= frameOf(key - 1))
            return false;
    return true;
}

} // namespace QVGLAnim
