// Somebody who presses anything at any time, on the keyboard, the mouse and three pads: the input of `lab
// soak`.
#pragma once

#include "platform/devices.h"
#include "system/random.h"

namespace Lab
{

class RestlessPlayer
{
public:
    explicit RestlessPlayer(std::uint32_t seed);

    enum class Place
    {
        menu,      // in the front end
        overMatch, // a screen over the match
        match
    };
    // Returns the devices for the next frame. A player in a hurry leaves no match before its end, and stays
    // in no menu.
    const DeviceState& advance(Place place, bool inHurry);

private:
    bool oneIn(std::uint32_t chances) { return m_random.next() % chances == 0; }
    void letGo();
    void pressMenuKey(Place place, bool inHurry);
    void clickSomewhere();
    void play(bool inHurry);
    void plugPads();

    Random32 m_random;
    DeviceState m_devices;
    int m_pause = 0, m_lastPad = 0;
};

} // namespace Lab
