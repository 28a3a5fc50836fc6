// Plays the menus through the game's own host and input system, with simulated devices and without a screen.
#pragma once

#include "kiv/image/geometry.h"
#include "platform/devices.h"

#include <span>

namespace Lab
{

enum class MenuDevice
{
    keyboard,
    pad,
    mouse
};

// Opens the display and the databases. Without `realGpu` nothing is drawn.
bool startMenus(const std::vector<std::string>& settings, bool realGpu);

void setPictureSize(const std::string& size); // such as "1920x1080"

// The profiles that a session in a temporary save folder begins with: "P 1" and others with the widest names.
inline int gSessionProfiles = 1;

// The season in which a session begins (season_state.h); none if it is empty.
inline std::string gSessionSeason;

std::string currentScreen(); // the name of the movie that shows, also over a match

// Presses or lets go a key, which is a pad button's name such as "cross" or "r1". Returns false for an
// unknown name.
bool holdKey(DeviceState& devices, std::string_view name, MenuDevice device, bool held);

class MenuSession
{
public:
    // Starts on this screen; an empty name is the title. Movies load at once. Unless the settings name a save
    // folder, the session has the default controls and a temporary one.
    explicit MenuSession(const std::string& screen, const std::string& language = "eng",
                         bool overMatch = false);
    ~MenuSession();
    MenuSession(const MenuSession&) = delete;

    void step(int frames = 1);
    void settle(); // until the screen has stopped moving
    void draw();

    // A key is a pad button's name, such as "cross" or "r1". Returns false for an unknown name.
    bool press(std::string_view key, MenuDevice device);
    void plugPad();
    void unplugPad();
    void pointAt(KivPoint stagePoint);
    void click(KivPoint stagePoint);
    // Plays words such as "down cross 300,200 pad:r1 type:Ada": keys on the keyboard or the pad, clicks on
    // the stage, and typed letters.
    bool play(const std::string& words);

    std::string screen() const { return currentScreen(); }

private:
    DeviceState m_devices;
};

} // namespace Lab
