#include "pres/hud/button_names.h"

#include "db/texts.h"
#include "input/controllers.h"
#include "input/machines.h"
#include "input/mapping.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "platform/devices.h"
#include "pres/hud/text_atlas.h"

static constexpr int kStartButton = 10;                              // of a pad, as PadDevice numbers it
static constexpr int kEscapeKey = 1, kEnterKey = 28, kSpaceKey = 57; // scan codes

std::optional<int> HUD_findLocalController(PlayerRef player)
{
    const ControllerRef controller = player ? player->controller : ControllerRef();
    const int number = controller.number() - kPadsOfMachine * MATCH_hooks.link.localMachine();
    return controller && number >= 0 && number < kPadsOfMachine ? std::optional(number) : std::nullopt;
}

DeviceButton HUD_findButton(int controller, Button::Mask button, ButtonUse use)
{
    const ControllerInfo device = INPUT_getstate(controller);
    const int deviceClass = device.active ? device.deviceClass : int(kStandardPadClass);
    const auto action = std::size_t(std::ranges::find(kMappedButtons, button) - kMappedButtons.begin());
    const bool isMapped = action < kMappedButtons.size();
    if (deviceClass != kKeyboardClass)
        return {deviceClass, !isMapped ? kStartButton
                             : use == ButtonUse::menu
                                 ? int(action) + 1
                                 : INPUTSYS_getmappings().pads[deviceClass].buttons[action]};
    if (isMapped && use == ButtonUse::play)
        return {kKeyboardClass, INPUTSYS_getmapping(int(action))};
    // Enter and Escape are the last ones in the list, and better known than the letters that do the same.
    const auto isKnown = [&](const KeyBinding& key)
    { return key.button == button && (key.scanCode == kEnterKey || key.scanCode == kEscapeKey); };
    auto key = std::ranges::find_if(kDefaultKeys, isKnown);
    if (key == kDefaultKeys.end())
        key = std::ranges::find(kDefaultKeys, button, &KeyBinding::button);
    return {kKeyboardClass, key == kDefaultKeys.end() ? 0 : key->scanCode};
}

static std::string nameKey(int scanCode)
{
    constexpr std::pair<int, TextId> kTranslated[] = {
        {kEnterKey, TextId{90000201}}, {kEscapeKey, TextId{90000202}}, {kSpaceKey, TextId{90000203}}};
    for (const auto& [translated, text] : kTranslated)
        if (scanCode == translated)
            return DB::GetLocalizedText(text);
    return PLATFORM_keyName(scanCode);
}

std::string HUD_nameButton(DeviceButton button, NameLength length)
{
    constexpr TextId kNotSet{5013}, kNumber{2199};
    // As PadDevice numbers the buttons of a known layout, from 1
    constexpr std::array<std::string_view, 12> kPadNames = {kPadButtonPictures[0],
                                                            kPadButtonPictures[1],
                                                            kPadButtonPictures[2],
                                                            kPadButtonPictures[3],
                                                            "L1",
                                                            "R1",
                                                            "L2",
                                                            "R2",
                                                            "Select",
                                                            "Start",
                                                            "L3",
                                                            "R3"};
    if (button.number == 0)
        return length == NameLength::cap ? std::string() : std::string(DB::GetLocalizedText(kNotSet));
    if (button.deviceClass == kKeyboardClass)
        return nameKey(button.number);
    if (button.deviceClass == kStandardPadClass && button.number <= int(kPadNames.size()))
        return std::string(kPadNames[std::size_t(button.number - 1)]);
    return length == NameLength::cap ? std::to_string(button.number) : FEFMT_langInt(kNumber, button.number);
}

std::string HUD_nameButton(int controller, Button::Mask button)
{
    return HUD_nameButton(HUD_findButton(controller, button, ButtonUse::play));
}

std::string HUD_nameButtonInUse(Button::Mask button)
{
    const int number = FE_lastControllers[std::size_t(INPUTSYS_thisMachine)];
    return HUD_nameButton(INPUT_findcontroller(number).value_or(0), button);
}
