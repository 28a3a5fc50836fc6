// The options of the picture. They belong to the machine and not to a player, so they are kept in the file
// user.ini of the save folder, together with whatever else the player has written there.
#pragma once

#include <string>
#include <string_view>

struct PictureOptions
{
    int width = 0, height = 0; // in pixels
    bool fullScreen = false;
    int brightness = 5; // 0 to 10; 5 shows colours as they were drawn

    bool operator==(const PictureOptions&) const = default;
};

PictureOptions PICTURE_getOptions();
void PICTURE_setOptions(const PictureOptions& options); // the display follows before the next frame
void PICTURE_saveOptions();                             // in the background, if they have changed

// Returns the text of an ini file with the setting's line replaced or, if there is none, added.
std::string PICTURE_replaceSetting(std::string_view iniText, std::string_view name, std::string_view value);
