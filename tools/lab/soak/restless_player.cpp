/*
 * Makes up the input of a player who presses at random, one frame per call of advance(). The
 * devices are kept between calls, so whatever is pressed stays held until a later frame changes
 * it. In menus a press and its release alternate, timed by m_pause; in a match play() changes one
 * device at a time. The choices come from the seeded generator, but they also depend on the place
 * and on the current screen.
 */
#include "lab/soak/restless_player.h"

#include "gui/host/integration.h"
#include "lab/menu/menu_session.h"
#include "render/frame/renderer.h"

namespace Lab
{

RestlessPlayer::RestlessPlayer(std::uint32_t seed)
{
    m_random.seed(seed);
    plugPads();
}

const DeviceState& RestlessPlayer::advance(Place place, bool inHurry)
{
    constexpr std::uint32_t kFramesBetweenUnplugging = 20'000;
    if (oneIn(kFramesBetweenUnplugging))
        m_devices.pads.pop_back();
    // Refilling as soon as the last pad is gone keeps the list from being empty at the next call,
    // which pop_back() above relies on.
    if (m_devices.pads.empty() || oneIn(kFramesBetweenUnplugging))
        plugPads();
    if (place == Place::match)
        play(inHurry);
    else if (--m_pause <= 0)
    {
        constexpr std::uint32_t kLongestPause = 12;
        if (m_devices.mouse.left || m_pause == 0)
            letGo();
        else if (oneIn(12))
            clickSomewhere();
        else
            pressMenuKey(place, inHurry);
        // A press sets 2 to 13 frames. With 2, the next frame counts to 1 and does nothing, and
        // the one after reaches 0 and lets go. The 0 is kept, so the frame after that counts to -1
        // and presses again.
        m_pause = m_pause == 0 ? 0 : 2 + int(m_random.next() % kLongestPause);
    }
    return m_devices;
}

void RestlessPlayer::letGo()
{
    m_devices.keys.fill(0);
    m_devices.typed.clear();
    m_devices.mouse.left = false;
    // Only the identity survives, so a released pad is still the same pad while its buttons and
    // axes return to their defaults.
    for (PadDevice& pad : m_devices.pads)
        pad = {.id = pad.id, .name = pad.name, .standard = true};
}

void RestlessPlayer::pressMenuKey(Place place, bool inHurry)
{
    constexpr std::string_view kOnwards[] = {"cross", "cross", "cross", "cross", "cross",
                                             "up",    "down",  "down",  "left",  "right"};
    constexpr std::string_view kAnything[] = {"cross", "circle", "triangle", "square", "l1",   "r1",   "l2",
                                              "r2",    "select", "up",       "down",   "left", "right"};
    // Down has two of the four entries and is drawn twice as often as up or cross.
    constexpr std::string_view kWays[] = {"up", "down", "down", "cross"};
    // Back to the match, which would otherwise be left in its first minutes.
    const bool back = oneIn(place == Place::overMatch && !inHurry ? 3 : 12);
    // Where the ways part, everything is as likely.
    const bool isCrossroads = place == Place::menu && KIVINTEGRATION_isRunning() &&
                              (currentScreen() == "main/01_main" || currentScreen() == "main/modes");
    // The first case that holds decides. In a menu without hurry, away from the crossroads, that
    // is 3/36 for going back, 11/36 for anything and 22/36 for onwards.
    const std::string_view key = isCrossroads              ? kWays[m_random.next() % std::size(kWays)]
                                 : back                    ? "triangle"
                                 : oneIn(inHurry ? 20 : 3) ? kAnything[m_random.next() % std::size(kAnything)]
                                                           : kOnwards[m_random.next() % std::size(kOnwards)];
    holdKey(m_devices, key, oneIn(3) ? MenuDevice::pad : MenuDevice::keyboard, true);
    if (oneIn(8))
        m_devices.typed = char32_t(m_random.next() % 0x180);
}

void RestlessPlayer::clickSomewhere()
{
    const int width = SGR_getScreenWidth(), height = SGR_getScreenHeight();
    m_devices.mouse = {int(m_random.next() % std::uint32_t(width)),
                       int(m_random.next() % std::uint32_t(height)), width, height};
    // In one case of three the pointer only moves.
    m_devices.mouse.left = !oneIn(3);
}

// Every device changes what it holds a few times a second.
void RestlessPlayer::play(bool inHurry)
{
    constexpr std::uint32_t kFramesHeld = 20, kFramesBetweenPauses = 3000, kPlayingButtons = 0xFF & ~1;
    // Acts in one frame of five. With three pads and the keyboard to choose from, each device
    // changes about every 20 frames.
    if (!oneIn(kFramesHeld / 4))
        return;
    if (oneIn(inHurry ? 30 : kFramesBetweenPauses / (kFramesHeld / 4)))
        holdKey(m_devices, oneIn(2) ? "triangle" : "select", MenuDevice::keyboard, true);
    else if (const std::size_t device = m_random.next() % (m_devices.pads.size() + 1))
    {
        PadDevice& pad = m_devices.pads[device - 1];
        // Combining two draws leaves each bit set in one case of four, and the mask drops bit 0
        // and all above bit 7. Now and then the line below lets a whole draw through instead.
        pad.buttons = m_random.next() & m_random.next() & kPlayingButtons;
        if (oneIn(kFramesBetweenPauses))
            pad.buttons = m_random.next();
        for (std::int16_t& axis : pad.axes)
            axis = oneIn(3) ? 0 : std::int16_t(m_random.next());
        pad.left = oneIn(8);
        pad.up = oneIn(8);
    }
    else
    {
        // Also releases the triangle or select pressed above, which the list below leaves out.
        m_devices.keys.fill(0);
        for (const std::string_view key :
             {"up", "down", "left", "right", "cross", "circle", "square", "l1", "r1", "l2", "r2"})
            holdKey(m_devices, key, MenuDevice::keyboard, oneIn(4));
    }
}

void RestlessPlayer::plugPads()
{
    constexpr std::size_t kPads = 3;
    while (m_devices.pads.size() < kPads)
        m_devices.pads.push_back({.id = ++m_lastPad, .name = "pad", .standard = true});
}

} // namespace Lab
