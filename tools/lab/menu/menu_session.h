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

class MenuSession
{
public:
    // Starts on this screen with the default controls; an empty name is the title. Movies load at once, and
    // mappings are saved to a temporary folder.
    explicit MenuSession(const std::string& screen, const std::string& language = "eng",
                         bool overMatch = false);
    ~MenuSession();
    MenuSession(const MenuSession&) = delete;

    void step(int frames = 1);
    void settle(); // until the screen has stopped moving
    void draw();

    // A key is a pad button's name, such as "cross" or "r1". Returns false for an unknown name.
    bool press(std::string_view key, MenuDevice device);
    void pointAt(KivPoint stagePoint);
    void click(KivPoint stagePoint);
    // Plays words such as "down cross 300,200 pad:r1": keys on the keyboard or the pad, and clicks on the
    // stage.
    bool play(const std::string& words);

    std::string screen() const; // the name of the movie that shows

private:
    DeviceState m_devices;
};

} // namespace Lab
