// The handlers of the options screen. A movie gets all options as its variables, and sends back those that
// have changed: "game_options?HALF_LENGTH=6".

#include "save/options.h"
#include "audio/control.h"
#include "gui/host/display_modes.h"
#include "input/machines.h"
#include "pres/camera/camera.h"
#include "render/frame/configuration.h"
#include "render/frame/renderer.h"
#include "save/picture_options.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "shell/clock.h"
#include "shell/requests/handlers.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

FeReply answerPictureOptions(const FeArgs&)
{
    FeReply reply;
    const std::vector<OfferedDisplayMode> modes = APP_displayModes();
    int count = 0;
    for (std::size_t i = 0; i < modes.size(); ++i)
        if (const OfferedDisplayMode& mode = modes[i]; mode.available)
        {
            std::array<char, 32> size;
            std::snprintf(size.data(), size.size(), "%dx%dx%d", mode.width, mode.height, mode.colourBits);
            FEREPLY_addIndexedString(reply, "resolution", count, size.data());
            FEREPLY_addIndexedInt(reply, "resIndex", count++, int(i));
        }
    FEREPLY_addInt(reply, "numResolutions", count);
    const PictureOptions now = PICTURE_getOptions();
    FEREPLY_addString(reply, "RESOLUTION", std::to_string(now.width) + "x" + std::to_string(now.height));
    FEREPLY_addBool(reply, "FULLSCREEN", now.fullScreen);
    FEREPLY_addInt(reply, "BRIGHTNESS", now.brightness);
    return reply;
}

// Takes the arguments that concern the machine, and the rest is the player's.
void applyPictureOptions(const FeArgs& arguments)
{
    PictureOptions wanted = PICTURE_getOptions();
    const std::vector<OfferedDisplayMode> modes = APP_displayModes();
    if (const auto mode = std::size_t(FEARGS_getIntOr(arguments, "RESOLUTION", -1));
        mode < modes.size() && modes[mode].available)
    {
        wanted.width = modes[mode].width;
        wanted.height = modes[mode].height;
    }
    wanted.fullScreen = FEARGS_getIntOr(arguments, "FULLSCREEN", wanted.fullScreen) != 0;
    wanted.brightness = FEARGS_getIntOr(arguments, "BRIGHTNESS", wanted.brightness);
    PICTURE_setOptions(wanted);
}

// In a match of linked machines, each may still change what only its own player sees and hears.
bool isLockedInMatch(const FeArgs& arguments)
{
    const char* const kOwnBeginnings[] = {
        "CAMERA",       "MUSIC",      "GAMESFX",    "COMMENTARY", "MENUSFX",    "VISUAL",      "TIMEDISPLAY",
        "PLAYERSTATUS", "RESOLUTION", "FULLSCREEN", "QUALITY",    "BRIGHTNESS", "PROFILEDIRTY"};
    return std::ranges::any_of(arguments.pairs,
                               [&](const FeArgs::Pair& pair)
                               {
                                   const std::string_view name = arguments.buffer.c_str() + pair.name;
                                   return std::ranges::none_of(kOwnBeginnings, [&](std::string_view own)
                                                               { return name.starts_with(own); });
                               });
}

void applyOptions(const FeArgs& arguments)
{
    const bool isLinked = CLOCK_islinked();
    if (isLinked &&
        (FE_menuMachine != INPUTSYS_thisMachine || (!FE_inFrontEnd && isLockedInMatch(arguments))))
        return;
    applyPictureOptions(arguments);
    Options::Get().ApplyOptionsList(arguments);
    AUDIO_applyVolumes();
    if (FEARGS_has(arguments, "QUALITY") && SGR_isInitialised())
        RMCONFIG_followQualityOption();
    if (!isLinked) // the host's options are no part of this player's profile
        GUI::ProfileManager::Get().StoreLiveSettings();
    if (!isLinked && FEARGS_getIntOr(arguments, "PROFILEDIRTY", 1) == 1)
    {
        GUI::GUIO::Get().UpdateProfileEntry();
        PICTURE_saveOptions();
    }
    if (FEARGS_getInt(arguments, "SAVETOURN") == 1)
        gStoreMatchOptions();
    if (!FE_inFrontEnd)
        CAMERA_applyOptions();
    if (!isLinked && !FE_inFrontEnd && VAR_getint("IS_ONLINE_FLOW"))
        Options::Get().SaveOnlineOptions();
}

const DataHandler kOptions("data_options",
                           [](const FeArgs&) { return FeReply(Options::Get().BuildOptionsString()); });
const DataHandler kPictureOptions("data_resolution_options", answerPictureOptions);
const CommandHandler kApplyOptions("game_options", applyOptions);

} // namespace
